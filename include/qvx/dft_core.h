// What transforms call in the core.
#pragma once

#include <cstdint>

#include "qvx/core.h"
#include "qvx/dft_descriptor.h"

extern "C" {

// Builds the chain of nodes for the committed dimensions and calls the library's commit of the same
// kind.
#define QVX_DFT_KINDS(kind)                                                                 \
  kind(d_c2c_1d) kind(d_c2c_md) kind(d_r2c_1d) kind(d_r2c_md) kind(s_c2c_1d) kind(s_c2c_md) \
      kind(s_r2c_1d) kind(s_r2c_md)
#define QVX_COMMIT_NODE(kind) \
  QVX_CORE_API std::int32_t qvx_dft_commit_node_##kind##_omp(qvx::dft_descriptor*);
QVX_DFT_KINDS(QVX_COMMIT_NODE)
#undef QVX_COMMIT_NODE

// Run all transforms of a descriptor on several threads. Real data are named by their letter alone
// when their spectrum is packed, and by both letters when it is complex.
#define QVX_DFT_PACKED(driver, ...)                                                                \
  driver(forward, z, __VA_ARGS__) driver(backward, z, __VA_ARGS__) driver(forward, c, __VA_ARGS__) \
      driver(backward, c, __VA_ARGS__) driver(forward, d, __VA_ARGS__)                             \
          driver(backward, d, __VA_ARGS__) driver(forward, s, __VA_ARGS__)                         \
              driver(backward, s, __VA_ARGS__)
#define QVX_DFT_HALF(driver, ...)                                    \
  driver(forward, dz, __VA_ARGS__) driver(backward, zd, __VA_ARGS__) \
      driver(forward, sc, __VA_ARGS__) driver(backward, cs, __VA_ARGS__)

#define QVX_DFT_IN_PLACE(direction, letters, ...)                                                \
  QVX_CORE_API std::int32_t qvx_dft_compute_##direction##_##letters##_par(qvx::dft_descriptor**, \
                                                                          void* data, void* work);
#define QVX_DFT_TWO_VIEWS(direction, letters, out)                              \
  QVX_CORE_API std::int32_t qvx_dft_compute_##direction##_##letters##out##_par( \
      qvx::dft_descriptor**, void* input, void* output, void* work);
QVX_DFT_PACKED(QVX_DFT_IN_PLACE)
QVX_DFT_PACKED(QVX_DFT_TWO_VIEWS, _out)
QVX_DFT_HALF(QVX_DFT_TWO_VIEWS, )
QVX_DFT_HALF(QVX_DFT_TWO_VIEWS, _out)
#undef QVX_DFT_IN_PLACE
#undef QVX_DFT_TWO_VIEWS
}
