// Handles as objects: what creation makes, what hints change, what destruction gives back.
#include "sparse_handles.h"

namespace {

using namespace qvx;
using namespace qvx::test;
using namespace qvx::signature::sparse;

template <class Types>
class SparseHandle : public SparseTest<Types> {
 protected:
  using typename SparseTest<Types>::T, typename SparseTest<Types>::I,
      typename SparseTest<Types>::handle;

  static constexpr auto copy_of = [](const handle* source, handle** made) {
    const sparse_matrix_descr ignored = {26, 40, 50};
    return routine_of<copy, I>("copy")(source, &ignored, made);
  };
};
TYPED_TEST_SUITE(SparseHandle, all_kernels);

TYPED_TEST(SparseHandle, CreationFillsTheRecord) {
  USE_TYPES;
  for (const storage& how : all_storages()) {
    SCOPED_TRACE(testing::PrintToString(how));
    sample<T, I> a(how, 5, 4);
    const auto made = a.handle();
    const bool is_coo = how.format == sparse::coo;
    EXPECT_EQ(made->value_type, std::string("dszc").find(letter<T>));
    EXPECT_EQ(made->format, how.format);
    EXPECT_EQ(made->index_base, how.base);
    EXPECT_EQ(made->rows, 5);
    EXPECT_EQ(made->cols, 4);
    EXPECT_EQ(made->nnz, is_coo ? a.nnz() : -1);
    EXPECT_EQ(made->memory_hint, 81u);
    EXPECT_EQ(made->mv_descr.type, 20u);
    EXPECT_EQ(made->diag_sv_descr.type, 24u);
    EXPECT_EQ(made->upper_sv_t_descr.fill_mode, 41u);
    EXPECT_EQ(made->lower_sv_descr.diag, 50u);
    EXPECT_EQ(made->mv_operation + made->sv_operation, 20u);
    EXPECT_EQ(made->sv_plain_expected, 1);
    for (const I calls :
         {made->mv_calls, made->mm_calls, made->mm_size, made->diag_sv_calls, made->upper_sv_calls,
          made->upper_sv_t_calls, made->lower_sv_calls, made->lower_sv_t_calls, made->sm_calls})
      EXPECT_EQ(calls, -1);
    if (is_coo) {
      const auto& arrays = *static_cast<sparse_coo_block<I>*>(made->arrays);
      EXPECT_EQ(arrays.row_indx, a.starts.data());
      EXPECT_EQ(arrays.col_indx, a.indices.data());
      EXPECT_EQ(arrays.values, a.values.data());
    } else {
      const auto& arrays = *static_cast<sparse_bsr_block<I>*>(made->arrays);
      EXPECT_EQ(arrays.rows_start, a.starts.data());
      EXPECT_EQ(arrays.rows_end, a.rows_end());
      EXPECT_EQ(arrays.col_indx, a.indices.data());
      EXPECT_EQ(arrays.values, a.values.data());
      if (how.format == sparse::bsr) {
        EXPECT_EQ(arrays.block_size, how.size);
        EXPECT_EQ(arrays.block_layout, how.block_layout() != 60);
      }
    }
  }
}

TYPED_TEST(SparseHandle, CreationRefuses) {
  USE_TYPES;
  const struct {
    std::uint32_t base, layout;
    I rows, cols, nnz;
    std::uint32_t coo, csr, bsr;  // the statuses
  } cases[] = {{0, 60, 0, 0, 0, 0, 0, 0},  {2, 60, 1, 1, 1, 3, 3, 3},  {0, 60, -1, 1, 1, 3, 3, 3},
               {1, 61, 1, -1, 1, 3, 3, 3}, {0, 60, 1, 1, -1, 3, 0, 0}, {0, 61, 1, 1, 1, 0, 0, 6},
               {1, 60, 1, 1, 1, 0, 0, 6},  {1, 60, -1, 1, 1, 3, 3, 3}, {0, 62, 1, 1, 1, 0, 0, 0},
               {1, 0, 1, 1, 1, 0, 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto expect = [](std::uint32_t expected, auto create) {
      handle* made = nullptr;
      EXPECT_EQ(create(&made), expected);
      EXPECT_EQ(made != nullptr, expected == 0);
      const owned_handle<I> owner(made);
    };
    expect(c.coo, [&](handle** made) {
      return routine_of<create_coo, T, I>("create_coo")(made, c.base, c.rows, c.cols, c.nnz,
                                                        nullptr, nullptr, nullptr);
    });
    for (const char* name : {"create_csr", "create_csc"})
      expect(c.csr, [&](handle** made) {
        return routine_of<create_csr, T, I>(name)(made, c.base, c.rows, c.cols, nullptr, nullptr,
                                                  nullptr, nullptr);
      });
    expect(c.bsr, [&](handle** made) {
      return routine_of<create_bsr, T, I>("create_bsr")(made, c.base, c.layout, c.rows, c.cols, 2,
                                                        nullptr, nullptr, nullptr, nullptr);
    });
  }
}

// A handle whose arrays' block was refused can be destroyed; a copy is made whole or not at all.
TYPED_TEST(SparseHandle, RefusedMemoryLeavesNothingBehind) {
  USE_TYPES;
  for (const storage& how : all_storages()) {
    sample<T, I> a(how, 5, 4);
    for (const int request : {1, 2}) {
      handle* made = nullptr;
      core::refuse_requests(request, 1);
      EXPECT_EQ(a.create(&made), sparse::no_memory);
      ASSERT_EQ(made != nullptr, request == 2);
      const owned_handle<I> owner(made);
      EXPECT_TRUE(!made || !made->arrays);
    }
    const auto source = a.handle();
    for (int request = 1; request <= 5; request++) {
      handle* made = nullptr;
      core::refuse_requests(request, 1);
      EXPECT_EQ(this->copy_of(source.get(), &made), sparse::no_memory);
      EXPECT_EQ(made, nullptr);
    }
    core::refuse_requests(1, 0);
  }
}

// Whatever the core hung from a handle of any format goes with it.
TYPED_TEST(SparseHandle, DestructionReleasesEverySlot) {
  USE_TYPES;
  const auto array = [] { return qvx_serv_malloc(24, 128); };
  const auto record = [](auto fields) {
    auto* to = static_cast<decltype(fields)*>(qvx_serv_malloc(sizeof fields, 128));
    *to = fields;
    return to;
  };
  for (const storage& how : all_storages()) {
    sample<T, I> a(how, 5, 4);
    const auto made = a.handle();
    const auto solve = [&] {
      return record(sparse_trsv_record<I>{
          1, {array(), array()}, {1, 1, 1}, array(), 1, {array(), array(), nullptr}});
    };
    const auto integers = [&] { return static_cast<I*>(array()); };
    made->esb_form = record(sparse_esb_form<I>{4, 1, integers(), integers(), array()});
    I* const pointers = integers();
    made->internal_block =
        record(sparse_bsr_block<I>{2, 0, pointers, pointers + 1, integers(), array()});
    for (void*& work : made->mv_work) work = array();
    for (auto** slot : {&made->diag_sv_data, &made->upper_sv_data[0], &made->upper_sv_data[1],
                        &made->lower_sv_data[0], &made->lower_sv_data[1], &made->sm_data})
      *slot = solve();
    for (auto*& pair : made->pair_data) pair = record(sparse_array_pair{{array(), nullptr}});
  }
}

TYPED_TEST(SparseHandle, DestructionRefuses) {
  USE_TYPES;
  const auto whole = routine_of<destroy, I>("destroy");
  const auto block = routine_of<destroy_bsr_matrix, I>("destroy_bsr_matrix");
  const auto form = routine_of<destroy_esb_matrix, I>("destroy_esb_matrix");
  EXPECT_EQ(whole(nullptr), 1u);
  EXPECT_EQ(block(nullptr, 1), 1u);
  EXPECT_EQ(form(nullptr), 1u);
  sample<T, I> a({}, 5, 4);
  const auto made = a.handle();
  const std::uint32_t type = std::exchange(made->value_type, 9);
  EXPECT_EQ(whole(made.get()), 5u);
  made->value_type = type;
}

TYPED_TEST(SparseHandle, CopiesStandAlone) {
  USE_TYPES;
  for (const storage& how : all_storages())
    for (const i64 rows : {5, 1, 0}) {
      SCOPED_TRACE(testing::PrintToString(how));
      sample<T, I> a(how, rows, 4);
      handle* made = nullptr;
      {
        const auto source = a.handle();
        source->memory_hint = 80;
        source->mv_descr = {23, 41, 51};
        source->mv_calls = 7;
        ASSERT_EQ(this->copy_of(source.get(), &made), sparse::success);
      }
      const owned_handle<I> owner(made);
      std::fill(a.values.begin(), a.values.end(), nan_value<T>());
      std::fill(a.indices.begin(), a.indices.end(), I(-1));
      std::fill(a.starts.begin(), a.starts.end(), I(-1));
      EXPECT_TRUE(meaning_of<T>(*made) == a.meaning);
      EXPECT_EQ(made->format, how.format);
      EXPECT_EQ(made->owns_arrays, 1);
      EXPECT_EQ(made->memory_hint, 80u);
      EXPECT_EQ(made->mv_descr.type, 23u);
      EXPECT_EQ(made->mv_calls, -1);
      if (how.format == sparse::coo || rows < 2) continue;
      const auto& arrays = *static_cast<sparse_bsr_block<I>*>(made->arrays);
      EXPECT_EQ(arrays.rows_end == arrays.rows_start + 1, !how.gaps);
    }
  sample<T, I> a({}, 5, 4);
  const auto source = a.handle();
  handle* made = nullptr;
  EXPECT_EQ(this->copy_of(nullptr, &made), 1u);
  const auto type = std::exchange(source->value_type, 4);
  EXPECT_EQ(this->copy_of(source.get(), &made), 5u);
  source->value_type = type;
  void* const arrays = std::exchange(source->arrays, nullptr);
  EXPECT_EQ(this->copy_of(source.get(), &made), 1u);
  source->arrays = arrays;
}

// As many rows as 32 bits can count have a pointer more.
TEST(SparseHandleCopies, HaveRoomForEveryPointer) {
  i32 pointers[2] = {};
  sparse_csr_block<i32> arrays{0, 0, pointers, pointers + 1, nullptr, nullptr};
  const sparse_matrix_handle<i32> source{
      .format = sparse::csr, .rows = std::numeric_limits<i32>::max(), .arrays = &arrays};
  sparse_matrix_handle<i32>* made = nullptr;
  core::take_largest_request();
  core::refuse_requests(1, 1);
  EXPECT_EQ((routine_of<copy, i32>("copy")(&source, nullptr, &made)), sparse::no_memory);
  EXPECT_EQ(core::take_largest_request(), i64(1) << 33);
  core::refuse_requests(1, 0);
}

// Such a line is empty, whatever becomes of the matrix. The two arrays of pointers of a single one
// become neighbours in a copy.
TEST(SparseHandleCopies, OfLinesThatEndBeforeTheyBegin) {
  i32 columns[] = {0, 1};
  double entries[] = {5, 7};
  for (const auto format : {sparse::csr, sparse::csc, sparse::bsr})
    for (const std::uint32_t operation : {sparse::plain, sparse::transposed})
      for (std::vector<i32> given : {std::vector{1, 0}, {2, 0, 2}}) {
        SCOPED_TRACE(testing::Message() << format << ' ' << operation << ' ' << given.size());
        const i32 lines = i32(given.size()) - 1, stored = given.back();
        sparse_csr_block<i32> arrays{1, 0, given.data(), given.data() + 1, columns, entries};
        const sparse_matrix_handle<i32> source{
            .format = format, .rows = lines, .cols = lines, .arrays = &arrays};
        const auto expect_same = [&](std::uint32_t operation, const auto& found) {
          EXPECT_TRUE(meaning_of<double>(found) == op(operation, meaning_of<double>(source)));
        };
        sparse_matrix_handle<i32>*made = nullptr, *rows = nullptr, *blocks = nullptr;
        ASSERT_EQ((routine_of<copy, i32>("copy")(&source, nullptr, &made)), sparse::success);
        const owned_handle<i32> first(made);
        expect_same(sparse::plain, *made);
        ASSERT_EQ((routine_of<convert_csr, i32>("convert_csr")(made, operation, &rows)),
                  sparse::success);
        const owned_handle<i32> second(rows);
        expect_same(operation, *rows);
        ASSERT_EQ((routine_of<convert_bsr, i32>("convert_bsr")(made, 1, sparse::by_rows, operation,
                                                               &blocks)),
                  sparse::success);
        const owned_handle<i32> third(blocks);
        expect_same(operation, *blocks);

        i32 m, n, borrowed, *pointers, *indices;
        double* values;
        ASSERT_EQ((routine_of<export_csr_data, double, i32>("export_csr_data")(
                      made, operation, &m, &n, &pointers, &indices, &values, &borrowed)),
                  sparse::success);
        EXPECT_EQ(borrowed, format == sparse::csr && operation == sparse::plain);
        if (borrowed) continue;
        EXPECT_TRUE(std::is_sorted(pointers, pointers + lines + 1));
        EXPECT_EQ(pointers[lines] - pointers[0], stored);
        qvx_serv_free(pointers), qvx_serv_free(indices), qvx_serv_free(values);
      }
}

// Every place of the matrix is set once; those that aren't stored are refused.
TYPED_TEST(SparseHandle, ValuesAreSetInPlace) {
  USE_TYPES;
  const auto set = routine_of<set_value, T, I>("set_value");
  for (const storage& how : all_storages()) {
    SCOPED_TRACE(testing::PrintToString(how));
    sample<T, I> a(how, 5, 4);
    const auto made = a.handle();
    std::fill(a.values.begin(), a.values.end(), T(1));
    const auto places = meaning_of<T>(*made).cells;
    std::fill(a.values.begin(), a.values.end(), T(0));
    auto expected = meaning_of<T>(*made);
    const I base = I(how.base), size = I(how.size);
    int stored = 0;
    for (I i = -1; i <= 5 * size; i++)
      for (I j = -1; j <= 4 * size; j++) {
        const T value = T(real_of<T>(100 * i + j + 1000));
        const auto answer = set(made.get(), i + base, j + base, pass(value));
        if (answer == sparse::success) {
          stored++;
          expected(i, j) = value;
        } else {
          EXPECT_EQ(answer, sparse::invalid_value);
        }
      }
    EXPECT_TRUE(meaning_of<T>(*made) == expected);
    EXPECT_EQ(stored + std::count(places.begin(), places.end(), T(0)), 20 * size * size);
    void* const arrays = std::exchange(made->arrays, nullptr);
    EXPECT_EQ(set(made.get(), base, base, pass(T(1))), 5u);
    made->arrays = arrays;
  }
  EXPECT_EQ(set(nullptr, 0, 0, pass(T(1))), 1u);

  // A block beyond the last column, although it is stored.
  sample<T, I> a({sparse::bsr, 0, 2}, 1, 1);
  a.starts = {0, 1};
  a.indices = {1};
  EXPECT_EQ(set(a.handle().get(), 0, 2, pass(T(1))), 3u);
}

TYPED_TEST(SparseHandle, ExportsItsArrays) {
  USE_TYPES;
  for (const storage& how : all_storages()) {
    SCOPED_TRACE(testing::PrintToString(how));
    sample<T, I> a(how, 5, 4);
    const auto made = a.handle();
    std::uint32_t base = 9, layout = 9;
    I rows, cols, size, *start, *end, *indices;
    T* values;
    const auto as_csr = [&](const handle* from) {
      return routine_of<export_csr, T, I>("export_csr")(from, &base, &rows, &cols, &start, &end,
                                                        &indices, &values);
    };
    const auto as_bsr = [&](const handle* from) {
      return routine_of<export_bsr, T, I>("export_bsr")(from, &base, &layout, &rows, &cols, &size,
                                                        &start, &end, &indices, &values);
    };
    EXPECT_EQ(as_csr(nullptr), 1u);
    EXPECT_EQ(as_bsr(nullptr), 1u);
    EXPECT_EQ(as_csr(made.get()), how.format == sparse::csr ? 0u : 3u);
    EXPECT_EQ(as_bsr(made.get()), how.format == sparse::bsr ? 0u : 3u);
    if (how.format != sparse::csr && how.format != sparse::bsr) {
      EXPECT_EQ(base, 9u);
      continue;
    }
    EXPECT_EQ(base, how.base);
    EXPECT_EQ(rows, 5);
    EXPECT_EQ(cols, 4);
    EXPECT_EQ(start, a.starts.data());
    EXPECT_EQ(end, a.rows_end());
    EXPECT_EQ(indices, a.indices.data());
    EXPECT_EQ(values, a.values.data());
    if (how.format == sparse::bsr) {
      EXPECT_EQ(layout, how.block_layout() == 60 ? 60u : 61u);
      EXPECT_EQ(size, how.size);
    }
    void* const arrays = std::exchange(made->arrays, nullptr);
    EXPECT_EQ(how.format == sparse::csr ? as_csr(made.get()) : as_bsr(made.get()), 5u);
    made->arrays = arrays;
  }
}

// The hints don't depend on the element type.
template <class Integer>
class SparseHints : public testing::Test {};
using integers = testing::Types<i32, i64>;
TYPED_TEST_SUITE(SparseHints, integers);

TYPED_TEST(SparseHints, AreKeptInTheHandle) {
  using I = TypeParam;
  sample<double, I> a({}, 5, 4), b({sparse::bsr, 0, 2}, 5, 4);
  const auto csr = a.handle(), bsr = b.handle();
  const sparse_matrix_descr descr = {23, 41, 51}, diagonal = {24, 40, 50}, blocks = {26, 42, 50};
  const auto same = [](const sparse_matrix_descr& x, const sparse_matrix_descr& y) {
    return std::memcmp(&x, &y, sizeof x) == 0;
  };

  const auto mv = routine_of<set_mv_hint, I>("set_mv_hint");
  EXPECT_EQ(mv(nullptr, 10, &descr, 5), 1u);
  EXPECT_EQ(mv(csr.get(), 12, &descr, 5), 0u);
  EXPECT_TRUE(same(csr->mv_descr, descr));
  EXPECT_EQ(csr->mv_calls, 5);
  EXPECT_EQ(csr->mv_operation, 12u);

  const auto mm = routine_of<set_mm_hint, I>("set_mm_hint");
  EXPECT_EQ(mm(nullptr, 10, &descr, 60, 3, 5), 1u);
  EXPECT_EQ(mm(csr.get(), 10, &descr, 60, 3, 5), 6u);
  EXPECT_EQ(mm(bsr.get(), 11, &descr, 60, 3, 5), 6u);
  EXPECT_EQ(bsr->mm_layout_60 + bsr->mm_layout_other, 0);
  EXPECT_EQ(mm(bsr.get(), 10, &descr, 60, 3, 5), 0u);
  EXPECT_EQ(bsr->mm_layout_60 + bsr->mm_layout_other, 1);
  EXPECT_EQ(mm(bsr.get(), 10, &descr, 61, 4, 6), 0u);
  EXPECT_EQ(bsr->mm_layout_60 + bsr->mm_layout_other, 2);
  EXPECT_TRUE(same(bsr->mm_descr, descr));
  EXPECT_EQ(bsr->mm_size, 4);
  EXPECT_EQ(bsr->mm_calls, 6);

  const auto sv = routine_of<set_sv_hint, I>("set_sv_hint");
  EXPECT_EQ(sv(nullptr, 10, &descr, 5), 1u);
  csr->sv_plain_expected = 0;
  EXPECT_EQ(sv(csr.get(), 10, &diagonal, 1), 0u);
  EXPECT_TRUE(same(csr->diag_sv_descr, diagonal) && same(csr->lower_sv_descr, diagonal));
  EXPECT_EQ(csr->diag_sv_calls + csr->lower_sv_calls, 2);
  EXPECT_EQ(csr->sv_plain_expected, 1);
  EXPECT_EQ(csr->sv_transposed_expected, 0);
  EXPECT_EQ(sv(csr.get(), 11, &diagonal, 2), 0u);
  EXPECT_EQ(csr->lower_sv_t_calls, 2);
  EXPECT_EQ(csr->sv_transposed_expected, 1);
  EXPECT_EQ(sv(csr.get(), 12, &descr, 3), 0u);
  EXPECT_TRUE(same(csr->upper_sv_t_descr, descr));
  EXPECT_EQ(csr->upper_sv_t_calls, 3);
  EXPECT_EQ(sv(csr.get(), 10, &descr, 4), 0u);
  EXPECT_EQ(csr->upper_sv_calls, 4);
  const auto before = *csr;
  EXPECT_EQ(sv(csr.get(), 12, &blocks, 9), 0u);
  EXPECT_EQ(csr->sv_operation, 12u);
  csr->sv_operation = before.sv_operation;
  EXPECT_EQ(std::memcmp(csr.get(), &before, sizeof before), 0);

  const auto sm = routine_of<set_sm_hint, I>("set_sm_hint");
  EXPECT_EQ(sm(nullptr, 10, &blocks, 60, 3, 5), 1u);
  EXPECT_EQ(sm(csr.get(), 10, &diagonal, 60, 3, 5), 6u);
  EXPECT_EQ(sm(csr.get(), 12, &blocks, 61, 3, 5), 0u);
  EXPECT_TRUE(same(csr->sm_descr, blocks));
  EXPECT_EQ(csr->sm_calls, 5);
  EXPECT_EQ(csr->sm_layout_other - csr->sm_layout_60, 1);

  const auto memory = routine_of<set_memory_hint, I>("set_memory_hint");
  EXPECT_EQ(memory(nullptr, 80), 1u);
  EXPECT_EQ(memory(csr.get(), 80), 0u);
  EXPECT_EQ(memory(csr.get(), 82), 3u);
  EXPECT_EQ(csr->memory_hint, 80u);
  const auto verbose = routine_of<set_verbose_mode, I>("set_verbose_mode");
  EXPECT_EQ(verbose(1), 6u);
}

// Names that the core binds for every type, although real matrices have no use for them.
TEST(SparseNames, OfConjugateFormsDoNothingForRealMatrices) {
  double untouched[] = {1, 2, 3, 4};
  for (const std::string width : {"_i4_tq9", "_i8_tq9"})
    for (const std::string precision : {"s", "d"}) {
      const std::string prefix = "qvx_sparse_" + precision + "_";
      for (const char* layout : {"rowmajor", "colmajor"})
        entry<void(void*, void*, void*)>(prefix + "triangular_block_conj_trans_mv_a_" + layout +
                                         width)(untouched, untouched, nullptr);
      EXPECT_EQ(entry<sparse::status(void*, void*)>(prefix + "csr_ctd_sv_ker" + width)(untouched,
                                                                                       nullptr),
                sparse::success);
    }
  EXPECT_EQ(untouched[0] + untouched[1] + untouched[2] + untouched[3], 10);
}

}  // namespace
