// Processor information, messages, threads and the way to the kernel library.
#include <atomic>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "core/core.h"

#ifdef _WIN32
#include <windows.h>
#else
#include <dlfcn.h>
#include <pthread.h>
#endif

namespace {

std::mutex message_mutex;
std::string message;

void report(const char* routine, std::int32_t length) {
  const std::lock_guard lock(message_mutex);
  message.assign(routine, std::size_t(length));
}

#ifdef _WIN32
void* find(const char* name) {
  static const HMODULE kernels = LoadLibraryA("qvx_tq9.dll");
  return kernels ? reinterpret_cast<void*>(GetProcAddress(kernels, name)) : nullptr;
}
#else
// The kernel library lies beside this one.
void* load_kernels() {
  Dl_info self{};
  dladdr(reinterpret_cast<void*>(&load_kernels), &self);
  std::string path = self.dli_fname;
  path.erase(path.rfind('/') + 1);
  return dlopen((path + "libqvx_tq9.so").c_str(), RTLD_NOW);
}

void* find(const char* name) {
  static void* const kernels = load_kernels();
  return kernels ? dlsym(kernels, name) : nullptr;
}
#endif

}  // namespace

void qvx_serv_cache_info(qvx_cache_record* record) {
  const auto& processor = qvx::core::processor();
  *record = {processor.cache_known, {}, processor.cache_size, {}};
}

std::int32_t qvx_serv_get_cache_size(std::int32_t) {
  return qvx::core::processor().cache_size;
}

std::int32_t qvx_serv_get_microarchitecture() {
  return qvx::core::processor().microarchitecture;
}

std::int32_t qvx_serv_check_ptr_and_warn(const void* block, const char* routine,
                                         std::int32_t length) {
  if (!block) report(routine, length);
  return block == nullptr;
}

void qvx_serv_xerbla(const char* routine, const std::int64_t*, std::int32_t length) {
  report(routine, length);
}

std::int32_t qvx_serv_get_version_string_c(char* text, std::int32_t size) {
  std::strncpy(text, "qvx_core stand-in", std::size_t(size));
  return 0;
}

namespace qvx::core {
namespace {

// Threads that stay, since starting them costs as much as many a kernel's work.
class crew {
 public:
  // False while they are busy: with another caller's work, or with what this call is part of.
  bool run(int count, const std::function<void(int)>& body) {
    if (busy_.test_and_set()) return false;
    std::unique_lock lock(mutex_);
    for (; size_ < count; size_++) std::thread(&crew::work, this, size_, round_).detach();
    body_ = &body;
    count_ = count;
    left_ = count - 1;
    round_++;
    lock.unlock();
    wake_.notify_all();
    if (count > 0) body(0);
    lock.lock();
    done_.wait(lock, [&] { return left_ <= 0; });
    busy_.clear();
    return true;
  }

 private:
  void work(int index, std::uint64_t seen) {
    std::unique_lock lock(mutex_);
    for (;;) {
      wake_.wait(lock, [&] { return round_ != seen; });
      seen = round_;
      if (index >= count_) continue;
      lock.unlock();
      (*body_)(index);
      lock.lock();
      if (--left_ == 0) done_.notify_one();
    }
  }

  std::atomic_flag busy_;
  std::mutex mutex_;
  std::condition_variable wake_, done_;
  int size_ = 1, count_ = 0, left_ = 0;  // the caller is the first one
  std::uint64_t round_ = 0;
  const std::function<void(int)>* body_ = nullptr;
};

}  // namespace

void* find_entry(const char* name) {
  return find(name);
}

processor_settings& processor() {
  static processor_settings settings;
  return settings;
}

thread_settings& threads() {
  static thread_settings settings;
  return settings;
}

std::string take_message() {
  const std::lock_guard lock(message_mutex);
  return std::exchange(message, {});
}

void parallel_for(int count, const std::function<void(int)>& body) {
  // Never released: its threads sleep until the process ends.
  static crew* all = new crew;
#ifndef _WIN32
  // A child process has none of them.
  [[maybe_unused]] static const int handler = pthread_atfork({}, {}, [] { all = new crew; });
#endif
  if (all->run(count, body)) return;
  std::vector<std::thread> others;
  for (int i = 1; i < count; i++) others.emplace_back(body, i);
  if (count > 0) body(0);
  for (auto& thread : others) thread.join();
}

}  // namespace qvx::core
