// Passes of transforms in shares, one for each thread.
#pragma once

#include <algorithm>
#include <vector>

#include "core/dft.h"

namespace qvx::core {

// Calls body(first, count, work) for shares of 0 ... total - 1 on the descriptor's threads, each
// with a work area of `bytes`. The first status that isn't 0 is the answer.
template <class Body>
std::int32_t in_shares(const dft_descriptor* d, std::uint64_t bytes, std::int64_t total,
                       const Body& body) {
  const std::int64_t threads = std::min<std::int64_t>(d->threads, total);
  std::vector<std::int32_t> results(std::size_t(std::max<std::int64_t>(threads, 0)));
  parallel_for(int(threads), [&](int t) {
    const std::int64_t first = total * t / threads, end = total * (t + 1) / threads;
    void* const work = qvx_serv_allocate(bytes, 64);
    results[std::size_t(t)] = work ? body(first, end - first, work) : dft::no_memory;
    if (work) qvx_serv_deallocate(work);
  });
  const auto failed = std::find_if(results.begin(), results.end(), [](auto s) { return s != 0; });
  return failed == results.end() ? dft::success : *failed;
}

}  // namespace qvx::core
