#include "common/export.h"
#include "pde/trig/trig.h"

namespace qvx::trig {
namespace {

template <class R>
void init_entry(const i64* n, const i64* type, trig_transform* t, R* numbers, i64* status) {
  init(*n, *type, *t, numbers);
  *status = success;
}

template <class R>
void commit_entry(R* f, dft_descriptor** handle, trig_transform* t, R* numbers, i64* status) {
  *status = commit(f, handle, *t, numbers);
}

template <class R, bool Forward>
void run_entry(R* f, dft_descriptor** handle, trig_transform* t, R* numbers, i64* status) {
  *status = run(Forward, f, handle, *t, numbers);
}

void free_entry(dft_descriptor** handle, trig_transform* t, i64* status) {
  *status = free(handle, *t);
}

}  // namespace

// Every name has a twin with another underscore.
#define EXPORT_BOTH(name, ...)                                   \
  QVX_EXPORT(qvx_pdett_tq9_##name, signature::trig::__VA_ARGS__) \
  QVX_EXPORT(qvx_pdett_tq9__##name, signature::trig::__VA_ARGS__)

#define EXPORTS(R, letter)                                                 \
  EXPORT_BOTH(letter##_init_trig_transform, init<R>, init_entry)           \
  EXPORT_BOTH(letter##_commit_trig_transform, run<R>, commit_entry)        \
  EXPORT_BOTH(letter##_forward_trig_transform, run<R>, run_entry<R, true>) \
  EXPORT_BOTH(letter##_backward_trig_transform, run<R>, run_entry<R, false>)
EXPORTS(float, s)
EXPORTS(double, d)
EXPORT_BOTH(free_trig_transform, free, free_entry)

}  // namespace qvx::trig
