// Exported products: y += alpha*op(A)*x, and C := alpha*op(A)*B + beta*C.
#include "spblas/coo/names.h"
#include "spblas/coo/product.h"
#include "spblas/vectors.h"

namespace qvx::spblas::coo {
namespace {

// A slice of the entries. Some kernels get it as arrays of its own, the others as places in the
// whole, counted from 1. A unit diagonal counts in every call.
template <kernel_name name, class T, class I>
void mvout_par(const I* first, const I* last, const I* m, const void*, const T* alpha,
               const T* values, const I* rows, const I* columns, const I* count, const T* x, T* y) {
  constexpr bool own_arrays = name.kind == 't' || (name.kind == 'g' && name.base == '0');
  constexpr int base = name.first_index();
  const i64 begin = own_arrays ? 0 : *first - i64(1), end = own_arrays ? *count : *last;
  if (begin < end)  // else there may be no alpha
    add_to_vector<entry_roles(name), T, I>({values, rows, columns, base}, begin, end, *alpha,
                                           x - base, y - base);
  if constexpr (name.unit())
    if (*m > 0) add_multiple<T>(*alpha, x, *m, y);
}

// A diagonal matrix.
template <kernel_name name, class T, class I>
void mvout_seq(const I* m, const void*, const T* alpha, const T* values, const I* rows,
               const I* columns, const I* count, const T* x, T* y) {
  constexpr int base = name.first_index();
  if ((name.unit() ? *m : *count) < 1) return;
  if constexpr (name.unit())
    add_multiple<T>(*alpha, x, *m, y);
  else
    add_to_vector<entry_roles(name), T, I>({values, rows, columns, base}, 0, *count, *alpha,
                                           x - base, y - base);
}

// The type of add_to_vector.
template <class T, class I>
using vector_product = void(const coordinates<const T, const I>& a, i64 begin, i64 end, T alpha,
                            const T* x, T* y);

// C := alpha*op(A)*B + beta*C for the columns from `first` on, `end` excluded. C has `rows` rows,
// and the diagonal `units` ones that aren't stored. A single column is a vector.
template <bool RowsContiguous, bool Mirrors, class T, class I>
void multiply_columns(entry_roles roles, vector_product<T, I>* add_to_vector,
                      coordinates<const T, const I> a, i64 count, T alpha,
                      dense_matrix<const T, RowsContiguous> b, T beta,
                      dense_matrix<T, RowsContiguous> c, i64 first, i64 end, i64 rows, i64 units) {
  each_line(
      a.base, rows, first, end, [=](i64 n, T* y) { scale(n, beta, y); }, c);
  constexpr int size = RowsContiguous ? (Mirrors ? 4 : 8) * width<T> : 8;
  if (end - first == 1 && (!RowsContiguous || (b.ld == 1 && c.ld == 1)))
    add_to_vector(a, 0, count, alpha, b.at(0, first), c.at(0, first));
  else
    in_blocks<size>(
        end,
        [&]<int Columns>(constant<Columns>, i64 column) {
          const auto add = [&](const entry_roles& roles) QVX_INLINE {
            add_entries<Columns, Mirrors, T, I>(roles, a, 0, count, alpha, b.from(column),
                                                c.from(column));
          };
          if (are_few<Columns, RowsContiguous, T> && !Mirrors && roles.which.all())
            add({{}, roles.own});  // without a look at where an entry is
          else
            add(roles);
        },
        first);
  each_line(
      a.base, units, first, end, [=](i64 n, const T* x, T* y) { add_multiple(alpha, x, n, y); }, b,
      c);
}

// The columns from first to last, counted from 1.
template <kernel_name name, class T, class I>
void mmout_par(const I* first, const I* last, const I* m, const I* k, const T* alpha,
               const T* values, const I* rows, const I* columns, const I* count, const T* b,
               const I* ldb, T* c, const I* ldc, const T* beta) {
  if (*last < *first) return;
  constexpr bool by_rows = name.layout == 'c';
  constexpr int base = name.first_index();
  const bool only_units = name.kind == 'd' && name.unit();  // without a look at the entries
  multiply_columns<by_rows, name.mirrors(), T, I>(
      entry_roles(name), &add_to_vector<entry_roles(name), T, I>, {values, rows, columns, base},
      only_units ? 0 : *count, *alpha, dense_matrix<const T, by_rows>(b, *ldb, base), *beta,
      dense_matrix<T, by_rows>(c, *ldc, base), *first - i64(1), *last, name.kind == 't' ? *k : *m,
      name.unit() ? *m : 0);
}

// Adds alpha*A*B into the columns from first to last of `sums`, whose rows are contiguous and end
// with the last column. Then all its columns go to `result`, one after the other.
template <class T, class I>
void general_by_rows(const I* first, const I* last, const I* m, const I* k, const T* alpha,
                     const T* values, const I* rows, const I* columns, const I* count, const T* b,
                     const I* ldb, const void*, const void*, T* result, T* sums) {
  const i64 height = std::max(*m, *k), width = *last;
  const dense_matrix<const T, false> from(b, *ldb, 1);
  const dense_matrix<T, true> to(sums, width, 1);
  in_blocks<4 * qvx::width<T>>(
      width,
      [&]<int Columns>(constant<Columns>, i64 column) {
        add_entries<Columns, false, T, I>(entry_roles("1ng__f"), {values, rows, columns, 1}, 0,
                                          *count, *alpha, from.from(column), to.from(column));
      },
      *first - i64(1));
  // A few columns at a time: each would read most of the sums' memory anew.
  for (i64 column = 0; column < width; column += 8)
    for (i64 i = 0; i < height; i++)
      for (i64 j = column; j < std::min(column + 8, width); j++)
        result[i + j * height] = sums[i * width + j];
}

}  // namespace
}  // namespace qvx::spblas::coo

#define PRODUCTS(operation, diagonal)              \
  COO(ng__, operation)                             \
  COO_COMPLEX(sg__, operation)                     \
  QVX_TRIANGLES(COO, nt, operation)                \
  QVX_TRIANGLES(COO_COMPLEX, st, operation)        \
  QVX_TRIANGLES(COO, ns, operation)                \
  QVX_TRIANGLES(COO_COMPLEX, ss, operation)        \
  QVX_TRIANGLES(COO_COMPLEX, nh, operation)        \
  QVX_STRICT_TRIANGLES(COO, na, operation)         \
  QVX_STRICT_TRIANGLES(COO_COMPLEX, sa, operation) \
  COO(nd_n, diagonal)                              \
  COO(nd_u, diagonal)                              \
  COO_COMPLEX(sd_n, diagonal)

PRODUCTS(mvout_par, mvout_seq)
PRODUCTS(mmout_par, mmout_par)
QVX_SPARSE_ROUTINES(coo1ng__c__mmout_par, coo::general_by_rows, qvx::spblas::coo::general_by_rows)
