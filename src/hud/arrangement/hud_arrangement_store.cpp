/*
 * Keeps the player's named HUD profiles, the one used for all characters and the bindings of
 * single characters as one JSON text in the preferences. Each change reads that text again, edits
 * `data` and writes everything back through Commit. Commit also advances the revision, by which
 * HudArrangement notices that its cached placements are outdated.
 */
#include "hud/arrangement/hud_arrangement_store.h"

#include <algorithm>

#include "runtime/json.h"
#include "runtime/preferences.h"
#include "runtime/text.h"

namespace orvessa {

using Store = HudArrangementStore;

// The key names are the stored format, so a renamed key no longer matches text that was saved
// before.
static void Fields(auto& json, Store::Offset& offset) {
  json("key", offset.key);
  json("x", offset.x);
  json("y", offset.y);
  json("s", offset.s);
  json("w", offset.w);
  json("h", offset.h);
  json("a", offset.a);
  json("hidden", offset.hidden);
}

static void Fields(auto& json, Store::Profile& profile) {
  json("name", profile.name);
  json("v", profile.v);
  json("offsets", profile.offsets);
}

static void Fields(auto& json, Store::Binding& binding) {
  json("character", binding.character);
  json("profile", binding.profile);
}

static void Fields(auto& json, Store::Data& data) {
  json("profiles", data.profiles);
  json("all", data.all);
  json("characters", data.characters);
}

namespace {

float Hundredths(float value) { return RoundEven(value * 100) / 100; }

float Factor(float stored, float ofSkin) { return Hundredths((stored > 0 ? stored : 1) / ofSkin); }

float FiniteOrZero(float value) { return std::isfinite(value) ? value : 0; }

}  // namespace

Store HudArrangementStore::Load() {
  Store store;
  store.Read();
  return store;
}

std::string HudArrangementStore::CleanName(std::string_view name) {
  return std::string(Cut16(Trim(name), MaxNameLength));
}

HudPlacements HudArrangementStore::Placements(const Profile* profile, const HudLayout& layout) {
  HudPlacements placements;
  if (!profile) return placements;
  for (const Offset& stored : profile->offsets) {
    if (stored.key.empty()) continue;
    // Only profiles older than ProfileVersion hold totals that include the skin's factors. For
    // newer ones, and for blocks that the layout doesn't know, the divisor stays 1.
    const HudLayout::Movable* block = profile->v < ProfileVersion ? layout.FindMovable(stored.key) : nullptr;
    HudPlacement place{.offset = {FiniteOrZero(stored.x), FiniteOrZero(stored.y)}, .hidden = stored.hidden};
    place.SetScale(Factor(stored.s, block ? block->scale : 1));
    place.SetWidth(Factor(stored.w, block ? block->width : 1));
    place.SetHeight(Factor(stored.h, block ? block->height : 1));
    if (stored.a > 0) place.SetOpacity(stored.a);
    placements[stored.key] = place;
  }
  return placements;
}

// The pointer leads into `data.profiles`, so it must not be kept across a change or another read.
// An empty name finds nothing.
const Store::Profile* HudArrangementStore::Find(std::string_view name) const {
  const auto found = std::ranges::find(data.profiles, name, &Profile::name);
  return name.empty() || found == data.profiles.end() ? nullptr : &*found;
}

// No value means that the character has no binding. An empty string is a binding too, to no
// profile.
std::optional<std::string> HudArrangementStore::BoundTo(int character) const {
  const auto found = std::ranges::find(data.characters, character, &Binding::character);
  if (found == data.characters.end()) return std::nullopt;
  return found->profile;
}

// A profile set for all counts as serving others, even if no other character is known here.
bool HudArrangementStore::ServesOthers(int character, std::string_view name) const {
  const auto serves = [=](const Binding& each) { return each.character != character && each.profile == name; };
  return Find(name) && (data.all == name || std::ranges::any_of(data.characters, serves));
}

bool HudArrangementStore::Save(std::string_view name, const HudPlacements& placements) {
  ReadAgain();
  Profile profile{CleanName(name), ProfileVersion, {}};
  const auto old = std::ranges::find(data.profiles, profile.name, &Profile::name);
  // The limit applies only to new names: with the list full, an existing profile can still be
  // overwritten.
  if (profile.name.empty() || (old == data.profiles.end() && std::ssize(data.profiles) >= MaxProfiles)) return false;
  for (const auto& [key, place] : placements) {
    // A block without an entry keeps its default placement, so nothing needs to be stored for it.
    if (place.IsDefault()) continue;
    profile.offsets.push_back({key, RoundEven(place.offset.x), RoundEven(place.offset.y), Hundredths(place.scale),
                               Hundredths(place.width), Hundredths(place.height), Hundredths(place.opacity),
                               place.hidden});
  }
  (old == data.profiles.end() ? data.profiles.emplace_back() : *old) = std::move(profile);
  Commit();
  return true;
}

// Takes a copy of the name, because reading again replaces `data` and would invalidate a reference
// into it. Characters bound to the profile lose their binding altogether.
void HudArrangementStore::Delete(std::string name) {
  ReadAgain();
  std::erase_if(data.profiles, [&](const Profile& profile) { return profile.name == name; });
  std::erase_if(data.characters, [&](const Binding& binding) { return binding.profile == name; });
  if (data.all == name) data.all.clear();
  Commit();
}

void HudArrangementStore::UseForAll(std::string name) {
  ReadAgain();
  // An unknown name clears the setting rather than leaving the previous one.
  data.all = Find(name) ? name : "";
  Commit();
}

void HudArrangementStore::UseForCharacter(int character, std::optional<std::string> name) {
  ReadAgain();
  // Removing the old binding first keeps at most one per character. Without a name, or with an
  // unknown one, the character ends up unbound, while an empty name is stored as a binding.
  std::erase_if(data.characters, [&](const Binding& binding) { return binding.character == character; });
  if (name && (name->empty() || Find(*name))) data.characters.push_back({character, *name});
  Commit();
}

void HudArrangementStore::Read() {
  try {
    data = FromJson<Data>(Prefs().GetText(Key, "{}"));
  } catch (const FormatError&) {
    data = {};  // the unreadable text stays stored until the next change
  }
}

// Another running client may have saved arrangements meanwhile, and a change writes all of them.
void HudArrangementStore::ReadAgain() {
  Prefs().Refresh(Key);
  Read();
}

void HudArrangementStore::Commit() {
  ++revision;
  Prefs().Set(Key, ToJson(data));
  Prefs().Save();
}

}  // namespace orvessa
