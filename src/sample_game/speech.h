#pragma once

#include <string_view>

namespace orvessa::sample {

// Returns the English version of a text or name, which must be a complete text of the cast, of the journeys, or of the
// servers. Empty for any other.
std::string_view InEnglish(std::string_view russian);
// Returns whether `text` contains the English version of any phrase whose Russian version contains that piece.
bool SaysInEnglish(std::string_view text, std::string_view russianPiece);

}  // namespace orvessa::sample
