#pragma once

#include <string_view>

// The sample game is described here once. The sandbox fills its world from it, and the makers write the release and the
// built-in tables from it. It uses the standard library alone.
namespace orvessa::sample {

// What a player reads, in both languages.
struct Text {
  std::string_view ru, en;
};

}  // namespace orvessa::sample
