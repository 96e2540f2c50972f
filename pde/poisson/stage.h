// What the stages of all shapes share.
#pragma once

#include "pde/poisson/grid.h"
#include "pde/poisson/messages.h"
#include "pde/trig/trig.h"

namespace qvx::poisson {

// Whether a commit has placed the tables.
inline bool has_tables(const poisson_problem& p) {
  return p.spectra[0].first;
}

template <class R>
struct stage {
  poisson_problem& p;
  R* numbers;
  R* f;

  // Of a failure, which ends the stage: its message, then its status for the caller.
  i64 refuse(i64 message, i64 status) const {
    report(message, p, numbers);
    return status;
  }

  R* table(poisson_table t) const { return numbers + t.first - 1; }

  // Commits a transform of a line of n + 1 numbers, which may be overwritten.
  bool commit_transform(int block, poisson_table place, i64 n, i64 type, R* line,
                        dft_descriptor** handle) const {
    trig_transform& t = p.blocks[block].transform;
    trig::init(n, type, t, table(place));
    t.error_messages = p.error_messages, t.warning_messages = p.warning_messages;
    t.message_set = p.message_set, t.threads = p.threads;
    line[0] = line[n] = 0;
    return trig::commit(line, handle, t, table(place)) == trig::success;
  }
};

// A stage of a rectangle or box, with the values of its sides.
template <class R>
struct grid_stage : stage<R> {
  grid g;
  const R* sides[6];
  dft_descriptor** handles[2];
};

// A stage of a sphere. Only one that is periodic has a second transform.
template <class R>
struct sphere_stage : stage<R> {
  bool periodic;
  dft_descriptor** handles[2];
};

// Each gives the stage's status and leaves one in the problem.
template <class R>
i64 commit_grid(const grid_stage<R>&);
template <class R>
i64 solve_grid(const grid_stage<R>&);
template <class R>
i64 commit_sphere(const sphere_stage<R>&);
template <class R>
i64 solve_sphere(const sphere_stage<R>&);

// The steps of a commit. Each decimal 9 of the stage code skips one.
struct commit_steps {
  bool valid, tables, boundary, scaling;

  explicit commit_steps(i64 code)
      : valid(code >= 0 && code < 1000),
        tables(take(code, 1)),
        boundary(take(code, 10)),
        scaling(take(code, 100)) {}

  bool none() const { return !tables && !boundary && !scaling; }

 private:
  bool take(i64 code, i64 unit) {
    const i64 digit = code / unit % 10;
    if (digit != 0 && digit != 9) valid = false;
    return digit == 0;
  }
};

}  // namespace qvx::poisson
