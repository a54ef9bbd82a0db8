#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <vector>

namespace engine::ui {

// A type, name or class as selectors compare it: its 64-bit hash. 0 stands for none.
using Word = std::uint64_t;

constexpr Word WordOf(std::string_view text) {
  Word hash = 0xcbf29ce484222325;
  for (char c : text) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001b3;
  return text.empty() ? 0 : hash;
}

// Calls `take` with each word of a list that has blanks between them.
template <class F>
void ForEachWord(std::string_view list, F take) {
  while (!list.empty()) {
    const std::size_t length = std::min(list.find(' '), list.size());
    if (length > 0) take(list.substr(0, length));
    list.remove_prefix(std::min(length + 1, list.size()));
  }
}

struct State {
  static constexpr std::uint8_t Hover = 1, Active = 2, Focus = 4, Disabled = 8, Checked = 16;
};

// The properties of an element that selectors can test, or those that a step of a selector requires.
struct Traits {
  Word type = 0, name = 0;
  std::vector<Word> classes;  // sorted
  std::uint8_t states = 0;

  bool operator==(const Traits&) const = default;
  bool HasAllButStatesOf(const Traits& wanted) const {
    return (!wanted.type || wanted.type == type) && (!wanted.name || wanted.name == name) &&
           std::includes(classes.begin(), classes.end(), wanted.classes.begin(), wanted.classes.end());
  }
  bool HasAllOf(const Traits& wanted) const { return (wanted.states & ~states) == 0 && HasAllButStatesOf(wanted); }
};

struct Selector {
  struct Step {
    Traits wanted;
    bool child = false;  // directly below the step before it
  };
  std::vector<Step> steps;
  std::uint64_t weight = 0;  // names, then classes and states, then types
};

}  // namespace engine::ui
