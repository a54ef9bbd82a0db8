#pragma once

#include <compare>

namespace orvessa {

// Identifies the item or skill whose icon is wanted.
struct IconKey {
  static IconKey Item(int id) { return {id, false}; }
  static IconKey Skill(int id, int level, int sublevel = 0) { return {id, true, level, sublevel}; }

  int id = 0;
  bool skill = false;
  int level = 0, sublevel = 0;

  const char* Kind() const { return skill ? "skill" : "item"; }
  auto operator<=>(const IconKey&) const = default;
};

}  // namespace orvessa
