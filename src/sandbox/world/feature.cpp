/*
 * Sends the answer to a refused request and reads a command's words as text, numbers or the rest
 * of the line.
 */
#include "sandbox/world/feature.h"

#include "runtime/text.h"
#include "sandbox/packets/combat_packets.h"

namespace orvessa::sandbox {

void Request::Refuse() const { player.Tell(packets::ActionFailed()); }

std::string_view Command::Word(std::size_t index, std::optional<std::string_view> otherwise) const {
  if (index < words.size()) return words[index];
  if (!otherwise) throw ArgumentError("The command needs more words");
  return *otherwise;
}

int Command::Number(std::size_t index, std::optional<int> otherwise) const {
  if (index >= words.size() && otherwise) return *otherwise;
  // Word throws when the word is missing, so `words[index]` in the message below is in range.
  const std::optional<int> number = ParseInteger<int>(Word(index));
  if (!number) throw ArgumentError(Concat("'", words[index], "' is no whole number"));
  return *number;
}

std::string Command::Rest(std::size_t index) const {
  // The limit keeps the start of the span valid; an index past the last word gives an empty text.
  return Join(std::span(words).subspan(std::min(index, words.size())), " ");
}

}  // namespace orvessa::sandbox
