// The end of a problem: its transforms are released.
#include "pde/poisson/export.h"
#include "pde/poisson/stage.h"

namespace qvx::poisson {
namespace {

i64 release(dft_descriptor** handle, poisson_problem& p, int block) {
  return trig::free(handle, p.blocks[block].transform);
}

void finish(poisson_problem* p, i64 failed, i64 message, i64* status) {
  if (failed) report(message, *p);
  *status = p->status = failed ? transform_failed : success;
}

template <i64 Message>
void free_one(dft_descriptor** handle, poisson_problem* p, i64* status) {
  finish(p, release(handle, *p, 0), Message, status);
}

void free_helmholtz_3d(dft_descriptor** x, dft_descriptor** y, poisson_problem* p, i64* status) {
  const i64 failed = release(x, *p, 0);
  finish(p, release(y, *p, 1) | failed, box_not_released, status);
}

void free_sph_p(dft_descriptor** first, dft_descriptor** second, poisson_problem* p, i64* status) {
  if (const i64 failed = release(first, *p, 0))
    return finish(p, failed, sphere_not_released, status);
  // The second release uses a block that no other stage writes.
  auto& t = p->blocks[1].transform;
  t.error_messages = p->error_messages;
  t.message_set = p->message_set;
  finish(p, release(second, *p, 1), periodic_sphere_not_released, status);
}

}  // namespace

POISSON(free_helmholtz_2d, free_one, free_one<rectangle_not_released>)
POISSON(free_helmholtz_3d, free_two, free_helmholtz_3d)
POISSON(free_sph_np, free_one, free_one<sphere_not_released>)
POISSON(free_sph_p, free_two, free_sph_p)

}  // namespace qvx::poisson
