// Work in shares for the core's threads.
#pragma once

#include <algorithm>
#include <cstdint>

#include "common/integers.h"
#include "qvx/dft_descriptor.h"

namespace qvx::dft {

// Calls body(first, count) for shares of 0 ... total - 1 and returns when all are done: 0 if each
// answered 0.
template <class Body>
std::int32_t in_shares(const dft_descriptor* d, i64 total, const Body& body) {
  const auto run = d->service_hooks->parallel_for;
  const i64 threads = std::min<i64>(d->threads, total);
  if (threads < 2 || !run) return body(0, total);
  struct work {
    const Body& body;
    i64 total;
  } all{body, total};
  return run(
      threads,
      [](i64 index, i64 count, void* argument) {
        const work& all = *static_cast<const work*>(argument);
        const i64 first = all.total * index / count, end = all.total * (index + 1) / count;
        return first < end ? all.body(first, end - first) : std::int32_t(success);
      },
      &all);
}

}  // namespace qvx::dft
