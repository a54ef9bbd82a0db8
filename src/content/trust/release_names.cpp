/*
 * Builds the names of releases and archives and recognises them again. Recognition always covers
 * the whole text, against fixed lists, a hash or a number with one spelling. ReleaseFileName,
 * StableArchivePath and PackArchivePath do not check their argument, so their callers must pass a
 * valid one, while ScopePrefix puts its result through the validator.
 */
#include "content/trust/release_names.h"

#include <algorithm>
#include <span>

#include "content/split.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr std::string_view ChildRoles[] = {"world",     "models",   "catalog", "ui",
                                           "collision", "material", "texture", "audio"};
constexpr std::string_view StandaloneKinds[] = {GameKind, "hud", "skillclips", "worldmap", "effects", "apk"};
constexpr std::size_t StableDigits = 4;

bool Lists(std::span<const std::string_view> names, std::string_view name) {
  return std::ranges::find(names, name) != names.end();
}

// Returns the text between `prefix` and ".zip"; empty when the path has another form.
std::string_view ArchiveStem(std::string_view path, std::string_view prefix) {
  constexpr std::string_view suffix = ".zip";
  // Neither prefix in use ends with the beginning of ".zip", so a path that passes both tests is
  // at least as long as the two together and the length below cannot wrap.
  if (!path.starts_with(prefix) || !path.ends_with(suffix)) return {};
  return path.substr(prefix.size(), path.size() - prefix.size() - suffix.size());
}

}  // namespace

bool IsChildRole(std::string_view name) { return Lists(ChildRoles, name); }

bool IsStoredReleaseKind(std::string_view kind) { return IsChildRole(kind) || Lists(StandaloneKinds, kind); }

std::optional<std::uint64_t> ParseSequence(std::string_view text) {
  // Refusing the leading zero gives each number one spelling: "12" is accepted, "012" and "0" are
  // not. Otherwise one release could be named by several folders.
  return text.starts_with('0') ? std::nullopt : ParseDigits<std::uint64_t>(text);
}

std::string ScopePrefix(std::string_view role, std::string_view version, std::uint64_t sequence) {
  std::string scope = Concat("releases/", role, "/", version, "/", std::to_string(sequence), "/");
  // Catches an unknown role, a version that is not a hash and a sequence of 0.
  ValidateScopePrefix(scope);
  return scope;
}

void ValidateScopePrefix(std::string_view scope) {
  if (scope.empty()) return;
  // The closing slash yields an empty fifth piece, so "releases/ui/HASH/12" without it has only
  // four and is refused. A slash inside a part gives too many.
  const auto pieces = SplitExactly<5>(scope, '/');
  Demand(pieces && (*pieces)[0] == "releases" && IsChildRole((*pieces)[1]) && IsHash((*pieces)[2]) &&
             ParseSequence((*pieces)[3]) && (*pieces)[4].empty(),
         "Invalid immutable asset scope");
}

std::string ReleaseFileName(std::string_view kind) { return Concat(kind, ".release.json"); }

std::string StableArchivePath(int number) {
  // 7 becomes "0007". A longer number is not cut, so 12345 gives a path that IsStableArchivePath
  // refuses.
  std::string digits = std::to_string(number);
  if (digits.size() < StableDigits) digits.insert(0, StableDigits - digits.size(), '0');
  return "client-" + digits + ".zip";
}

bool IsStableArchivePath(std::string_view path) {
  const std::string_view digits = ArchiveStem(path, "client-");
  // Text that is no number becomes 0 and fails the lower bound. The digit count also rules out "7"
  // and "00007".
  const int number = ParseDigits<int>(digits).value_or(0);
  return digits.size() == StableDigits && number >= 1 && number <= MaxChannelArchives;
}

std::string PackArchivePath(std::string_view sha256) { return Concat("packs/", sha256, ".zip"); }

bool IsPackArchivePath(std::string_view path) { return IsHash(ArchiveStem(path, "packs/")); }

}  // namespace orvessa
