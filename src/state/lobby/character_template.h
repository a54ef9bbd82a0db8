#pragma once

#include <array>

namespace orvessa {

// A race and class that a new character may have. The six stats stand in the server's order.
struct CharacterTemplate {
  static constexpr int StatCount = 6;

  int race = 0;
  int classId = 0;
  std::array<int, StatCount> stats{};
  std::array<int, StatCount> minimum{};
  std::array<int, StatCount> maximum{};

  bool operator==(const CharacterTemplate&) const = default;
};

}  // namespace orvessa
