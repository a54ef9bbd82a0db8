#pragma once

#include <string>
#include <string_view>

namespace orvessa::packets {

// What the sample game says, in the language that the player has chosen: a whole text, or a page with its tags. All
// else stays as it is.
std::string Spoken(std::string_view text);

}  // namespace orvessa::packets
