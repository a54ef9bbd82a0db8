/*
 * Translates texts of the sample game from Russian and leaves the markup around them as it is.
 * IsNamed builds on this to accept a name in either language.
 */
#include "sandbox/packets/spoken.h"

#include "protocol/localization.h"
#include "runtime/text.h"
#include "sample_game/speech.h"

namespace orvessa::packets {

std::string Spoken(std::string_view text) {
  if (L::Language() == "ru") return std::string(text);
  std::string spoken;
  // Each round looks up the piece before the next delimiter and then copies the delimiter itself,
  // so the text shrinks every time and the loop ends.
  while (!text.empty()) {
    // Translatable texts are found between tags, and between the quotes of their attributes.
    const std::string_view piece = text.substr(0, text.find_first_of("<>\""));
    const std::string_view words = Trim(piece), english = sample::InEnglish(words);
    // words is a view into piece, so the difference of the pointers is the length of the leading
    // space, which is kept.
    const std::size_t start = words.empty() ? 0 : words.data() - piece.data();
    if (english.empty())
      spoken += piece;
    else
      spoken.append(piece.substr(0, start)).append(english).append(piece.substr(start + words.size()));
    text.remove_prefix(piece.size());
    if (text.empty()) break;
    spoken += text.front();
    text.remove_prefix(1);
  }
  return spoken;
}

std::string Ostra(std::int64_t amount) { return runtime::Culture::Current().Number(amount, "N0") + Spoken(" остр"); }

bool IsNamed(std::string_view russian, std::string_view given) {
  return EqualsNoCase(russian, given) || EqualsNoCase(Spoken(russian), given);
}

}  // namespace orvessa::packets
