#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "runtime/format.h"

namespace orvessa::packets {

// Translates a text of the sample game, or a page with tags, into the player's language. Unknown texts stay unchanged.
std::string Spoken(std::string_view text);

// Translates a pattern and fills in its values, as Format does.
template <class... A>
  requires(sizeof...(A) > 0)
std::string Spoken(std::string_view pattern, const A&... values) {
  return runtime::Format(runtime::Culture::Invariant(), Spoken(pattern), values...);
}

// Returns an amount of money as text: "1,400 ostra".
std::string Ostra(std::int64_t amount);

// Returns whether `given` is the Russian name `russian` or its translation.
bool IsNamed(std::string_view russian, std::string_view given);

}  // namespace orvessa::packets
