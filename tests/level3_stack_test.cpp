// The routines leave most of a small stack to their caller.
#ifdef __linux__
#include <pthread.h>

#include "level3_support.h"

namespace {

using namespace qvx;
using namespace qvx::test;

// Runs `work` on a thread whose stack is full of a pattern, and tells how many bytes it took.
template <class Work>
i64 stack_of(Work work) {
  struct task {
    Work& work;
    std::vector<char> stack;
    i64 used;
  } task{work, std::vector<char>(1 << 20), 0};
  const auto body = [](void* argument) -> void* {
    auto& [work, stack, used] = *static_cast<struct task*>(argument);
    char* const here = static_cast<char*>(__builtin_frame_address(0));
    std::fill(stack.data(), here - 1024, 'x');  // The call below needs the rest.
    work();
    used = here - std::find_if(stack.data(), here, [](char c) { return c != 'x'; });
    return nullptr;
  };
  pthread_attr_t attributes;
  pthread_t thread;
  pthread_attr_init(&attributes);
  pthread_attr_setstack(&attributes, task.stack.data(), task.stack.size());
  EXPECT_EQ(pthread_create(&thread, &attributes, body, &task), 0);
  pthread_join(thread, nullptr);
  return task.used;
}

template <class T>
class Level3Stack : public testing::Test {};
TYPED_TEST_SUITE(Level3Stack, all_types);

TYPED_TEST(Level3Stack, IsNeverLongerThan128KB) {
#ifdef QVX_SANITIZE
  GTEST_SKIP() << "the sanitizers need more";
#endif
  using T = TypeParam;
  const i64 ld = 300;
  std::vector<T> a(ld * ld), b = a, c = a;
  for (i64 i = 0; i < ld; i++) a[i * (ld + 1)] = T(1);
  const T half(0.5);
  const std::string prefix = std::string("qvx_blas_tq9_x") + letter<T>;
  const auto check = [&](const char* name, const char* side, i64 m, i64 n, auto* routine,
                         auto... arguments) {
    EXPECT_LT(stack_of([&] { routine(arguments...); }), 128 << 10)
        << name << side << ' ' << m << 'x' << n;
  };
  for (const i64 m : {1, 7, 12, 30, 300})
    for (const i64 n : {1, 7, 50, 300})
      for (const char* side : {"L", "R"}) {
        for (const char* name : {"trsm", "trmm"})
          check(name, side, m, n, entry<blas::trmm<T>>(prefix + name), side, "L", "N", "N", &m, &n,
                &half, a.data(), &ld, b.data(), &ld);
        if constexpr (!is_complex<T>)
          check("ptrmm", side, m, n, entry<blas::ptrmm<T>>(prefix + "ptrmm"), side, "L", "N", "N",
                &m, &n, &half, a.data(), b.data(), &ld);
        check("symm", side, m, n, entry<blas::symm<T>>(prefix + "symm"), side, "L", &m, &n, &half,
              a.data(), &ld, b.data(), &ld, &half, c.data(), &ld);
      }
}

}  // namespace
#endif
