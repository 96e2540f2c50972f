// Problems of all shapes as the tests call them.
#pragma once

#include "qvx/poisson.h"
#include "support.h"

namespace qvx::test {

// Arrays of just the length that the problem needs, full of garbage at first.
template <class R>
class poisson_arrays {
 public:
  poisson_arrays(std::size_t integers, i64 numbers)
      : integers_(std::vector<i64>(integers, 0x7373737373737373)),
        numbers(std::vector<R>(std::size_t(numbers), std::numeric_limits<R>::infinity())) {}

  poisson_problem& operator*() { return *reinterpret_cast<poisson_problem*>(integers_.data()); }
  poisson_problem* operator->() { return &**this; }
  i64 word(i64 i) { return integers_[i]; }

 private:
  guarded<i64> integers_;

 public:
  guarded<R> numbers;
  dft_descriptor* handles[2] = {};
  i64 status = 0x73;
};

template <class Signature>
Signature* poisson_entry(const std::string& name) {
  return entry<Signature>("qvx_pdepl_tq9_" + name);
}

// A rectangle or box with all its data, where the side i has the values sides[i].
template <class R>
struct grid_problem {
  std::vector<i64> sizes;
  std::string letters;  // two for each direction
  R q = 0;
  std::vector<R> lengths = {R(1.5), 1, R(1.25)};

  std::vector<R> f;
  std::vector<std::vector<R>> sides;
  poisson_arrays<R> arrays;

  grid_problem(std::vector<i64> n, std::string letters, R q)
      : sizes(n), letters(letters), q(q), arrays(n.size() == 2 ? 91 : 111, numbers_needed()) {
    const std::string name = letter_ + "init_helmholtz_" + shape_;
    const R zero = 0, *const l = lengths.data();
    if (n.size() == 2)
      poisson_entry<signature::poisson::init_2d<R>>(name)(&zero, l, &zero, l + 1, &n[0], &n[1],
                                                          letters.data(), &q, &*arrays,
                                                          arrays.numbers.data(), &arrays.status);
    else
      poisson_entry<signature::poisson::init_3d<R>>(name)(
          &zero, l, &zero, l + 1, &zero, l + 2, &n[0], &n[1], &n[2], letters.data(), &q, &*arrays,
          arrays.numbers.data(), &arrays.status);
    new_data(1);
  }
  ~grid_problem() {
    if (arrays.handles[0]) free();
  }

  void new_data(unsigned seed) {
    f = values(-1, seed);
    sides.clear();
    for (std::size_t i = 0; i < letters.size(); i++)
      sides.push_back(values(int(i / 2), seed + unsigned(i) + 1));
  }

  i64 commit() { return run("commit_"); }
  i64 solve() { return run(""); }
  i64 free() {
    auto& a = arrays;
    if (sizes.size() == 2)
      poisson_entry<signature::poisson::free_one>("free_helmholtz_2d")(&a.handles[0], &*a,
                                                                       &a.status);
    else
      poisson_entry<signature::poisson::free_two>("free_helmholtz_3d")(&a.handles[0], &a.handles[1],
                                                                       &*a, &a.status);
    return a.status;
  }

 private:
  bool periodic(std::size_t d) const { return letters[2 * d] == 'p'; }

  // The last place that the tables of a problem fill.
  i64 numbers_needed() const {
    const bool box = sizes.size() == 3;
    i64 end = box ? sizes[0] + sizes[1] + 7 : periodic(0) ? sizes[0] + sizes[1] + 9 : sizes[0] + 6;
    for (std::size_t d = 0; d + 1 < sizes.size(); d++)
      end += periodic(d) ? 2 * (3 * sizes[d] / 4) + 2 : 3 * sizes[d] / 2 + 1 + box;
    return end;
  }

  // Random values at all nodes, or at those of a side across a direction. The first and the last
  // node of a periodic direction are the same.
  std::vector<R> values(int across, unsigned seed) const {
    std::vector<R> result = {0};
    std::mt19937 random(seed);
    const auto fill = [&](auto&& self, int d) -> std::vector<R> {
      if (d < 0) return {random_value<R>(random)};
      if (d == across) return self(self, d - 1);
      std::vector<std::vector<R>> layers;
      for (i64 i = 0; i <= sizes[std::size_t(d)]; i++) layers.push_back(self(self, d - 1));
      if (periodic(std::size_t(d))) layers.back() = layers.front();
      std::vector<R> all;
      for (const auto& layer : layers) all.insert(all.end(), layer.begin(), layer.end());
      return all;
    };
    return fill(fill, int(sizes.size()) - 1);
  }

  i64 run(const std::string& stage) {
    const std::string name = letter_ + stage + "helmholtz_" + shape_;
    auto& a = arrays;
    const auto side = [&](std::size_t i) { return letters[i] == 'p' ? nullptr : sides[i].data(); };
    if (sizes.size() == 2)
      poisson_entry<signature::poisson::run_2d<R>>(name)(f.data(), side(0), side(1), side(2),
                                                         side(3), &a.handles[0], &*a,
                                                         a.numbers.data(), &a.status);
    else
      poisson_entry<signature::poisson::run_3d<R>>(name)(
          f.data(), side(0), side(1), side(2), side(3), side(4), side(5), &a.handles[0],
          &a.handles[1], &*a, a.numbers.data(), &a.status);
    return a.status;
  }

  const std::string letter_ = std::string(1, letter<R>) + "_";
  const std::string shape_ = sizes.size() == 2 ? "2d" : "3d";
};

// A sphere or a part of one: phi from 0 to a length, theta between two angles.
template <class R>
struct sphere_problem {
  bool periodic;
  i64 np, nt;
  R phi, theta_a, theta_b;
  std::vector<R> f;
  poisson_arrays<R> arrays;

  sphere_problem(bool periodic, i64 np, i64 nt, R phi, R theta_a, R theta_b, R q)
      : periodic(periodic),
        np(np),
        nt(nt),
        phi(phi),
        theta_a(theta_a),
        theta_b(theta_b),
        f(std::size_t((np + 1) * (nt + 1))),
        arrays(periodic ? 91 : 51, np + nt + (periodic ? 11 + 2 * (3 * np / 4) : 10 + 3 * np / 2)) {
    const R zero = 0;
    poisson_entry<signature::poisson::init_sphere<R>>(name("init_"))(
        &zero, &phi, &theta_a, &theta_b, &np, &nt, &q, &*arrays, arrays.numbers.data(),
        &arrays.status);
  }
  ~sphere_problem() {
    if (arrays.handles[0]) free();
  }

  // Sets f(phi, theta) at every node.
  template <class F>
  void set(F value) {
    each_node([&](R& node, double p, double t) { node = R(value(p, t)); });
  }
  // body(node, phi, theta)
  template <class Body>
  void each_node(Body body) {
    for (i64 j = 0; j <= nt; j++)
      for (i64 i = 0; i <= np; i++)
        body(f[std::size_t(j * (np + 1) + i)], double(phi) * double(i) / double(np),
             double(theta_a) + double(theta_b - theta_a) * double(j) / double(nt));
  }

  i64 commit() { return run("commit_"); }
  i64 solve() { return run(""); }
  i64 free() {
    auto& a = arrays;
    if (periodic)
      poisson_entry<signature::poisson::free_two>("free_sph_p")(&a.handles[0], &a.handles[1], &*a,
                                                                &a.status);
    else
      poisson_entry<signature::poisson::free_one>("free_sph_np")(&a.handles[0], &*a, &a.status);
    return a.status;
  }

 private:
  std::string name(const std::string& stage) const {
    return std::string(1, letter<R>) + "_" + stage + (periodic ? "sph_p" : "sph_np");
  }
  i64 run(const std::string& stage) {
    auto& a = arrays;
    if (periodic)
      poisson_entry<signature::poisson::run_sph_p<R>>(name(stage))(
          f.data(), &a.handles[0], &a.handles[1], &*a, a.numbers.data(), &a.status);
    else
      poisson_entry<signature::poisson::run_sph_np<R>>(name(stage))(f.data(), &a.handles[0], &*a,
                                                                    a.numbers.data(), &a.status);
    return a.status;
  }
};

}  // namespace qvx::test
