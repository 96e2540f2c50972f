// What makes a name visible outside its library.
#pragma once

#ifdef _WIN32
#define QVX_API __declspec(dllexport)
#else
#define QVX_API __attribute__((visibility("default")))
#endif

// For the core's routines, which the kernels import.
#if defined(_WIN32) && !defined(QVX_BUILDS_CORE)
#define QVX_CORE_API
#else
#define QVX_CORE_API QVX_API
#endif
