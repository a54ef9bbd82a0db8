#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "runtime/format.h"

namespace orvessa::packets {

// What the sample game says, in the language that the player has chosen: a whole text, or a page with its tags. All
// else stays as it is.
std::string Spoken(std::string_view text);

// The same for a whole sentence with the holes of Format.
template <class... A>
  requires(sizeof...(A) > 0)
std::string Spoken(std::string_view pattern, const A&... values) {
  return runtime::Format(runtime::Culture::Invariant(), Spoken(pattern), values...);
}

// "1,400 ostra"
std::string Ostra(std::int64_t amount);

// Whether a player who writes `given` means who or what the sample game calls so in Russian.
bool IsNamed(std::string_view russian, std::string_view given);

}  // namespace orvessa::packets
