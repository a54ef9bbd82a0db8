#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/text.h"

// Clip names are compared without regard to case. Functions return a view into the list, empty when nothing matches.
namespace orvessa {

using ClipNames = std::span<const std::string>;

// Actions of an actor, as used in the names of clips.
namespace ActorAction {
inline constexpr std::string_view Wait = "wait", Walk = "walk", Run = "run", Falling = "Falling", Death = "Death";
inline constexpr std::string_view Attack = "atk", Cast = "Cast", AtkWait = "AtkWait";
inline constexpr std::string_view Swim = "Swim", SwimWait = "SwimWait", SwimDeath = "SwimDeath";
inline constexpr std::string_view Strider = "Strider", Wyvern = "wyvern";
}  // namespace ActorAction

inline bool NameStarts(std::string_view name, std::string_view prefix) {
  return EqualsNoCase(name.substr(0, prefix.size()), prefix);
}
inline bool NameEnds(std::string_view name, std::string_view suffix) {
  return name.size() >= suffix.size() && EqualsNoCase(name.substr(name.size() - suffix.size()), suffix);
}
inline bool NameHolds(std::string_view name, std::string_view part) { return FindNoCase(name, part) != name.npos; }

template <class F>
std::string_view FirstClip(ClipNames names, F fits) {
  const auto found = std::ranges::find_if(names, fits);
  return found == names.end() ? std::string_view() : *found;
}
inline std::string_view ExactClip(ClipNames names, std::string_view wanted) {
  return FirstClip(names, [&](std::string_view name) { return EqualsNoCase(name, wanted); });
}
// Returns an empty name for an empty prefix.
inline std::string_view ClipWithPrefix(ClipNames names, std::string_view prefix) {
  return FirstClip(names, [&](std::string_view name) { return !prefix.empty() && NameStarts(name, prefix); });
}

inline bool IsGaitClip(std::string_view name) {
  return NameStarts(name, ActorAction::Run) || NameStarts(name, ActorAction::Walk);
}

}  // namespace orvessa
