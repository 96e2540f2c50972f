#include "pde/poisson/messages.h"

#include <array>

#include "pde/message_block.h"
#include "pde/poisson/export.h"

namespace qvx::poisson {
namespace {

// One of a message's lines may have gaps: for integers of the problem, or for one of its numbers.
struct entry {
  i64 code;
  std::int32_t first, count;  // lines in the catalogue
  std::int32_t line;          // with the gaps
  std::array<signed char, 7> integers = {};
  signed char number = -1;
};

constexpr entry entries[] = {
    {0, 13, 5, 13, {10}},
    {1, 18, 5, 18, {11}},
    {2, 38, 4, 38, {10}},
    {3, 54, 5, 54, {}, 0},
    {4, 59, 5, 59, {}, 1},
    {5, 79, 4, 79, {3}},
    {6, 87, 4, 87, {4}},
    {7, 91, 4, 91, {5}},
    {8, 95, 4, 95, {6}},
    {9, 99, 4, 99, {7}},
    {10, 115, 3, 115, {3, 4, 5, 6, 7}},
    {11, 33, 5, 33, {12}},
    {12, 121, 3, 0},
    {13, 127, 2, 127, {3}},
    {14, 151, 2, 152, {46}},
    {15, 162, 3, 162, {}, 1},
    {16, 165, 2, 0},
    {17, 50, 4, 50, {11}},
    {18, 74, 5, 74, {}, 2},
    {19, 83, 4, 83, {3}},
    {20, 107, 4, 107, {8}},
    {21, 111, 4, 111, {9}},
    {22, 118, 3, 118, {3, 4, 5, 6, 7, 8, 9}},
    {23, 129, 2, 130, {46}},
    {24, 133, 2, 134, {46}},
    {25, 145, 2, 146, {46}},
    {26, 156, 2, 0},
    {27, 158, 2, 0},
    {28, 160, 2, 0},
    {29, 131, 2, 132, {66}},
    {30, 135, 2, 136, {66}},
    {31, 148, 3, 149, {46, 66}},
    {32, 153, 3, 154, {46, 66}},
    {900, 167, 2, 0},
    {903, 169, 2, 0},
    {904, 171, 3, 171, {}, 3},
    {10000, 23, 5, 23, {10}},
    {10001, 28, 5, 28, {11}},
    {10002, 46, 4, 46, {10}},
    {10003, 64, 5, 64, {}, 0},
    {10004, 69, 5, 69, {}, 1},
    {10009, 103, 4, 103, {2}},
    {10012, 124, 3, 0},
    {10014, 174, 2, 175, {46}},
    {10015, 185, 3, 185, {}, 1},
    {10016, 188, 2, 0},
    {10020, 1183, 6, 1183, {8, 9}},
    {10023, 137, 2, 138, {46}},
    {10024, 141, 2, 142, {46}},
    {10026, 179, 2, 0},
    {10027, 181, 2, 0},
    {10028, 183, 2, 0},
    {10029, 139, 2, 140, {66}},
    {10030, 143, 2, 144, {66}},
    {10032, 176, 3, 177, {46, 66}},
    {10067, 1171, 6, 1171, {4, 5}},
    {10089, 1177, 6, 1177, {6, 7}},
    {10202, 42, 4, 42, {10}},
    {10900, 190, 2, 0},
    {10903, 192, 2, 0},
    {10904, 194, 3, 194, {}, 3},
};
constexpr entry unlisted = {-1, 197, 4, 0};

bool is_warning(i64 code) {
  return code < 0 || (code >= 900 && code < 10000) || code >= 10900;
}

// The second set of the catalogue has the same lines at other numbers.
std::int32_t in_set(bool second, std::int32_t line) {
  return line + (!second ? 0 : line < 1171 ? 193 : 18);
}

template <class R>
void print(i64 code, const poisson_problem& p, const R* numbers, bool second_set) {
  const entry* e = std::find_if(std::begin(entries), std::end(entries),
                                [&](const entry& e) { return e.code == code; });
  const bool listed = e != std::end(entries);
  if (!listed) e = &unlisted;

  message_block block(" ");
  block.add_line(in_set(second_set, 10));
  block.add_line(in_set(second_set, listed && !is_warning(code) ? 11 : 12));
  for (std::int32_t line = e->first; line < e->first + e->count; line++) {
    const std::int32_t number = in_set(second_set, line);
    if (line != e->line) {
      block.add_line(number);
    } else if (e->number >= 0) {
      block.add_line(number, 1, double(numbers[e->number]));
    } else {
      const auto* const integers = reinterpret_cast<const i64*>(&p);
      const auto text = [&](int i) { return decimal(integers[e->integers[std::size_t(i)]]); };
      const auto count = std::find(e->integers.begin(), e->integers.end(), 0);
      block.add_line(number, std::int32_t(count - e->integers.begin()), text(0).text, text(1).text,
                     text(2).text, text(3).text, text(4).text, text(5).text, text(6).text);
    }
  }
  const i64 where = is_warning(code) ? p.warning_messages : p.error_messages;
  if (block.publish(where > 0, "QVX_Poisson_Library_Log.txt")) return;
  qvx_serv_print(1, 0, 0);
  qvx_serv_print(1, in_set(second_set, 201), 0);
  qvx_serv_print(1, in_set(second_set, 202), 0);
  std::fflush(nullptr);
}

template <class R, bool SecondSet>
void print_entry(const i64* code, const poisson_problem* p, const R* numbers, const char*, i64) {
  print(*code, *p, numbers, SecondSet);
}

}  // namespace

template <class R>
void report(i64 code, const poisson_problem& p, const R* numbers) {
  if (is_warning(code) ? p.warning_messages : p.error_messages)
    print(code, p, numbers, !p.message_set);
}
template void report(i64, const poisson_problem&, const float*);
template void report(i64, const poisson_problem&, const double*);

POISSON(s_pl_print_diagnostics_c, print<float>, print_entry<float, false>)
POISSON(s_pl_print_diagnostics_f, print<float>, print_entry<float, true>)
POISSON(d_pl_print_diagnostics_c, print<double>, print_entry<double, false>)
POISSON(d_pl_print_diagnostics_f, print<double>, print_entry<double, true>)

}  // namespace qvx::poisson
