#pragma once

#include <string_view>

namespace orvessa::sample {

// What is said, and who and what is named, in English: a whole text of the cast, of the journeys, or of
// those that the servers speak. Empty for any other.
std::string_view InEnglish(std::string_view russian);
// Whether a text holds the English of something in whose Russian that piece stands.
bool SaysInEnglish(std::string_view text, std::string_view russianPiece);

}  // namespace orvessa::sample
