/*
 * Gives the performance switches text keys, so that they can be set, read and listed by name. One
 * table ties each key either to a flag in memory or to a stored preference, and overloads of Read
 * and Write, chosen through std::visit, hide the difference from the public methods. The startup
 * file goes through the same Set as other callers, so its values are limited and announced in the
 * same way. A runtime reset puts the flags back to their first values but leaves the preferences
 * as stored.
 */
#include "measure/perf_flags.h"

#include <algorithm>
#include <variant>
#include <vector>

#include "runtime/numbers.h"
#include "runtime/preferences.h"
#include "runtime/reset.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Upper limit for every int flag in the table: setting one to 7 stores 2, and -3 stores 0.
constexpr int HighestMode = 2;
constexpr std::size_t LargestStartupFile = 1 << 20;

// A setting kept in Prefs() under its own key. `first` is what Read gives while nothing is stored;
// `highest` is the largest value Write accepts, where 1 makes it an on/off switch.
struct Preference {
  const char* key;
  int first, highest;
};

// One row of the table. The alternative held in `place` decides which Read and Write overload
// runs, so a new kind of place needs both.
struct Entry {
  std::string_view key;
  std::variant<PerfFlags::Flag<bool>*, PerfFlags::Flag<int>*, Preference> place;
  std::string_view description;  // empty: not listed
};

// Compact and Describe list the rows in this order. A key must be unique, since Find stops at the
// first match. A row without a description can still be set and read by its key.
constexpr Entry entries[] = {
    {"bench", &PerfFlags::bench, "session: ignore the in-game battery saver frame cap while measuring"},
    {"loadpriority", &PerfFlags::cameraLoadPriority, "camera-weighted NPC load order + far/off-view import gate"},
    {"groundcache", &PerfFlags::sharedGroundCache, "far actors share floor heights per 0.35 m cell"},
    {"lazyclips", &PerfFlags::lazyClips, "in-world imports fill idle/gait clips at once, others on first play"},
    {"slimimports", &PerfFlags::slimImports, "actor template imports drop glTF JSON/accessor data after registration"},
    {"compactcatalog", &PerfFlags::compactCatalog,
     "startup default: model catalog keeps no decode-time copies (switching affects only a catalog opened later)"},
    {"compactmeta", &PerfFlags::compactMeta, "texture indexes drop unused PNG mip identities (indexes opened later)"},
    {"bodyfirst", &PerfFlags::bodyFirst, "world entry: the waited-for character body imports ahead of world chunks"},
    {"primaryfirst", &PerfFlags::primaryFirst,
     "own map's passes keep the turn while its near view has holes (no neighbour alternation)"},
    {"mergelater", &PerfFlags::mergeLater,
     "near-view holes: chunk draw merge and detail culling deferred until the holes close"},
    {"dircache", &PerfFlags::dirCache,
     "asset cache: checked directory chains are not re-stat'ed for 2 min (FUSE syscalls per file)"},
    {"ensurememo", &PerfFlags::ensureMemo,
     "asset cache: files verified within 30 s skip the lease and stats; ledger match replaces the file probe"},
    {"prefetchwide", &PerfFlags::prefetchWide, "pass file prefetch with 12 workers instead of 6"},
    {"packneighbourslater", &PerfFlags::packNeighboursLater,
     "region packs: neighbours build after the own region, loading screen does not wait for them"},
    {"holeburst", &PerfFlags::holeBurst,
     "after entry/teleport: 12 ms import window while the near view has holes (<=45 s)"},
    {"lobbywarm", &PerfFlags::lobbyWarm, "startup: last lobby character body+gear warmed before the character list"},
    {"panel", &PerfFlags::showSandboxPanel, "session: sandbox panel shown (1) or hidden for measurements (0)"},
    {"sharematerials", &PerfFlags::shareMaterials, "shared WorldLit materials between chunks (new chunks)"},
    {"mergedisable", &PerfFlags::mergeDisableSources,
     "merged chunk sources are disabled instead of being excluded from rendering (new chunks)"},
    {"densejoin", &PerfFlags::denseJoinsGroups, "dense props join existing merge groups (new chunks)"},
    {"crowd", Preference{"mobile.graphics.crowdgpu", 0, 2}, "GPU crowd tier: 0 off, 1 NPCs, 2 NPCs + players"},
    {"platesmesh", Preference{"mobile.ui.platesmesh", 1, 1}, "nameplates drawn as one mesh"},
    {"foliage", &PerfFlags::foliageShading, "region-pack foliage shading (crown normals, light through leaves, sway)"},
    {"groundprefilter", &PerfFlags::groundPrefilter, "ground queries skip chunks whose cached bounds miss the point"},
    {"packmerge", &PerfFlags::packMerge, "region packs merge opaque draws per material (next region build)"},
    {"packnames", &PerfFlags::packMaterialNames,
     "region-pack materials keep source names: canopy clipping, water (next region build)"},
    {"terrainfast", &PerfFlags::terrainFast,
     "terrain weights packed 4 per texel, layers blended top-down with early-out (regions loaded from now on)"},
    {"treefade", &PerfFlags::treeCrossFade, "pack trees cross-fade tree <-> impostor (next region build)"},
    {"canopybranches", &PerfFlags::canopyBranches, "canopy clipping also hides generated branches"},
    {"fogglow", &PerfFlags::fogGlow, "glowing air towards the low sun + sun rays in the sky"},
    {"cloudshadows", &PerfFlags::cloudShadows, "cloud shadows drifting over the ground"},
    {"glows", &PerfFlags::glows, "light halos around fires, magic and enchanted weapons"},
    {"slicedteardown", &PerfFlags::slicedTeardown,
     "closed regions and released chunks are destroyed over several frames (1.5-4 ms each)"},
    {"mergescratch", &PerfFlags::mergeScratchPool, "draw-merge scratch lists pooled across chunks (less garbage)"},
    {"groundsync", &PerfFlags::rollingGroundSync,
     "ground index re-reads chunk matrices only after world changes (rolling 1/16 otherwise)"},
    {"cheapmasks", &PerfFlags::cheapMasks,
     "HUD without redundant clip masks (quick-bar cells, hero/target meters); same pixels"},
    {"groundmemo", &PerfFlags::groundMemo,
     "owned ground queries reuse the answer for the same point while its 64 m ground cell is unchanged"},
    {"mergeinview", &PerfFlags::mergeInView,
     "deferred chunk merges wait while the chunk is beyond the camera far plane (+64 m)"},
    {"wetshade", &PerfFlags::wetShade, "A/B: wet ground shading under rain (0 = rain over dry-looking ground)"},
    {"bbcolor", &PerfFlags::backbufferColorDiscard, "skip loading the old back buffer colour before the final blit"},
    {"bbdepth", &PerfFlags::backbufferDepthDiscard,
     "back buffer depth before the UI overlay: 0 loaded, 1 discarded + cleared, 2 discarded"},
    {"ringonce", &PerfFlags::ringOnce, "foot probe ring gathers candidate ground chunks once per ring (0 = per probe)"},
    {"actorlit", &PerfFlags::actorLit,
     "plain character materials use the light ActorLit shader instead of the glTF PBR graph (new imports)"},
    {"atlasmerge", &PerfFlags::atlasMerge,
     "pack draw merge per texture array (slice/tint per vertex) + mixed blend and mirrored renderers (new cells)"},
    {"serverpacks", &PerfFlags::serverPacks},
};

template <class T>
int Read(const PerfFlags::Flag<T>* flag) {
  // Bools and modes both come out as an int, so a flag that is on reads as 1.
  return T(*flag);
}
// The stored number is returned as it is; limits are applied only when writing.
int Read(const Preference& preference) { return Prefs().GetInt(preference.key, preference.first); }
int Read(const Entry& entry) {
  return std::visit([](const auto& place) { return Read(place); }, entry.place);
}

// Any value but 0 switches the flag on, negative ones included.
void Write(PerfFlags::Flag<bool>* flag, int value) { flag->now = value != 0; }
void Write(PerfFlags::Flag<int>* flag, int value) { flag->now = Clamp(value, 0, HighestMode); }
void Write(const Preference& preference, int value) {
  // An on/off preference turns every value but 0 into 1, so -1 stores 1, where clamping would give
  // 0. With a highest value of 2, 5 stores 2 and -1 stores 0.
  Prefs().Set(preference.key, preference.highest == 1 ? int(value != 0) : Clamp(value, 0, preference.highest));
  // Saved with each change, so a preference set once, even from the startup file, still holds when
  // its line is gone.
  Prefs().Save();
}

// Restores the flags without raising Changed, so subscribers are not told of it.
void ResetFlags() {
  for (const Entry& entry : entries) {
    std::visit(
        [](const auto& place) {
          // A Preference has no `now`, so this branch is dropped for it at compile time and the
          // stored choice survives the reset.
          if constexpr (requires { place->now; }) place->now = place->first;
        },
        entry.place);
  }
}

// Looks for the exact key, case included. The result points into the constant table and stays
// valid; it is null for an unknown key.
const Entry* Find(std::string_view key) {
  const auto found = std::ranges::find(entries, key, &Entry::key);
  return found == std::end(entries) ? nullptr : found;
}

// Applies one line of the form "key number". Lines with another number of words, a value that is
// no integer or an unknown key are passed over without a message, so "bench=1" does nothing, being
// a single word.
void ApplyStartupLine(std::string_view line) {
  // The words are views into this string, so it has to live as long as they do.
  const std::string blanked = Replace(TrimEnd(line), "\t", " ");
  std::vector<std::string_view> words = Split(blanked, ' ');
  // Runs of blanks leave empty words behind. Without them "bench", a tab, two spaces and "1" still
  // count as two words.
  std::erase(words, "");
  const auto value = words.size() == 2 ? ParseInteger<int>(words[1]) : std::nullopt;
  // The log shows the number from the file, which can differ from the one stored after limiting.
  if (value && PerfFlags::Set(words[0], *value)) LogInfo("OVPerf startup ", words[0], '=', *value);
}

}  // namespace

// Returns false for an unknown key and changes nothing. Otherwise the value is limited and
// written, not refused, and the result is true.
bool PerfFlags::Set(std::string_view key, int value) {
  const Entry* entry = Find(key);
  if (!entry) return false;
  AddRuntimeReset(ResetFlags);
  std::visit([&](const auto& place) { Write(place, value); }, entry->place);
  // Raised after the write, so that subscribers read the new value, and also when the value is the
  // same as before. It passes the table's key, which outlives the caller's text.
  Changed().Raise(entry->key);
  return true;
}

// Gives "?" for an unknown key, which no number can be mistaken for. Rows without a description
// are answered too.
std::string PerfFlags::Value(std::string_view key) {
  const Entry* entry = Find(key);
  return entry ? Concat(Read(*entry)) : "?";
}

// Joins the listed rows into one line such as "bench=1 loadpriority=0", with no blank at either
// end.
std::string PerfFlags::Compact() {
  std::string text;
  for (const Entry& entry : entries)
    if (!entry.description.empty()) text += Concat(text.empty() ? "" : " ", entry.key, '=', Read(entry));
  return text;
}

// Same rows as Compact, but one to a line, with the description in brackets and a line break after
// each, the last included.
std::string PerfFlags::Describe() {
  std::string text;
  for (const Entry& entry : entries)
    if (!entry.description.empty()) text += Concat(entry.key, '=', Read(entry), " (", entry.description, ")\n");
  return text;
}

void PerfFlags::LoadStartupFlags(const FilePath& dataFolder) {
  try {
    const FilePath file = dataFolder / "perf-startup.txt";
    // The file is optional: without it the flags keep their values and nothing is logged.
    if (!InfoOf(file)) return;
    // Kept in a local because the lines split from it are views into it.
    const std::string text = DecodeUtf8Lossy(ReadFile(file, LargestStartupFile));
    // Lines are applied from top to bottom, so the last one for a key wins.
    for (std::string_view line : Split(SkipMark(text), '\n')) ApplyStartupLine(line);
  } catch (const Error& error) {
    // An Error ends the loading with a warning and does not reach the caller. Lines applied before
    // it keep their effect.
    LogWarning("OVPerf startup flags: ", error.Message());
  }
}

Event<std::string_view>& PerfFlags::Changed() {
  // Created on first use and never destroyed, so it can still be reached while other static
  // objects are being torn down.
  static auto& event = *new Event<std::string_view>;
  return event;
}

}  // namespace orvessa
