#pragma once

#include <string_view>

// The only description of the sample game. The sandbox fills its world from it, and the makers write the release and
// the built-in tables from it. It uses only the standard library.
namespace orvessa::sample {

// A text for the player, in both languages.
struct Text {
  std::string_view ru, en;
};

}  // namespace orvessa::sample
