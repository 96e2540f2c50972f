#include "pde/trig/messages.h"

#include "pde/message_block.h"

namespace qvx::trig {
namespace {

// What fills the gap in a line.
enum class shown : char { nothing, word, one, text, tolerance, standard_tolerance };

struct gap {
  std::int32_t line;
  shown value;
  i64 trig_transform::*word = nullptr;
};

struct entry {
  message code;
  std::int32_t first, last;  // lines in the catalogue
  gap gaps[2];
};

constexpr entry entries[] = {
    {message::commit_at_wrong_stage, 449, 450, {{449, shown::word, &trig_transform::status}}},
    {message::size_too_small, 451, 452, {{451, shown::word, &trig_transform::size}}},
    {message::unknown_type, 453, 456, {{453, shown::word, &trig_transform::type}}},
    {message::zero_in_table, 457, 459, {}},
    {message::run_at_wrong_stage, 460, 463, {{461, shown::word, &trig_transform::status}}},
    {message::size_lost, 464, 466, {{465, shown::word, &trig_transform::size}}},
    {message::negative_tolerance,
     467,
     471,
     {{467, shown::tolerance}, {471, shown::standard_tolerance}}},
    {message::dst1_first_not_zero, 472, 474, {{472, shown::text}, {473, shown::tolerance}}},
    {message::dst1_last_not_zero, 475, 477, {{475, shown::text}, {476, shown::tolerance}}},
    {message::dct3_last_not_zero, 478, 480, {{478, shown::text}, {479, shown::tolerance}}},
    {message::negative_threads,
     481,
     483,
     {{481, shown::word, &trig_transform::threads}, {483, shown::one}}},
    {message::dst3_first_not_zero, 484, 486, {{484, shown::text}, {485, shown::tolerance}}},
    {message::core_failed, 487, 487, {{487, shown::text}}},
};

constexpr const char* log_file = "QVX_Trig_Transforms_Log.txt";

bool is_warning(message code) {
  return code >= message::negative_tolerance && code <= message::dst3_first_not_zero;
}

}  // namespace

template <class R>
void report(message code, const trig_transform& t, R tolerance, const char* text) {
  const auto where = is_warning(code) ? t.warning_messages : t.error_messages;
  if (!where) return;
  // The catalogue has every line four times, by precision and by message set.
  const std::int32_t offset = (sizeof(R) == 8 ? 0 : 78) - (t.message_set ? 0 : 39);

  message_block block("\n");
  block.add_line(396);
  block.add_line(is_warning(code) ? 398 : 397);
  const entry& e = *std::find_if(std::begin(entries), std::end(entries),
                                 [&](const entry& e) { return e.code == code; });
  for (std::int32_t line = e.first; line <= e.last; line++) {
    const gap& g = e.gaps[line == e.gaps[1].line];
    const std::int32_t number = line + offset;
    switch (line == g.line ? g.value : shown::nothing) {
      case shown::nothing:
        block.add_line(number);
        break;
      case shown::word:
        block.add_line(number, 1, decimal(t.*g.word).text);
        break;
      case shown::one:
        block.add_line(number, 1, "1");
        break;
      case shown::text:
        block.add_line(number, 1, text);
        break;
      case shown::tolerance:
        block.add_line(number, 1, double(tolerance));
        break;
      case shown::standard_tolerance:
        block.add_line(number, 1, double(t.size) * (sizeof(R) == 8 ? 1e-12 : 1e-5));
        break;
    }
  }
  block.add("\n");
  if (block.publish(where > 0, log_file)) return;
  qvx_serv_print(1, 0, 0);
  qvx_serv_print(1, 408, 1, log_file);
  qvx_serv_print(1, 409, 0);
  std::fflush(nullptr);
}

template void report(message, const trig_transform&, float, const char*);
template void report(message, const trig_transform&, double, const char*);

}  // namespace qvx::trig
