#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Valid names of releases and of their folders on a content server.
namespace orvessa {

inline constexpr std::string_view GameKind = "game";
inline constexpr std::string_view ArchiveIndexKind = "download";

// The roles that a game release may name.
bool IsChildRole(std::string_view name);
// The kinds that are fetched by name and kept in a release store: all but ArchiveIndexKind.
bool IsStoredReleaseKind(std::string_view kind);

// Digits only, no leading zero, not 0.
std::optional<std::uint64_t> ParseSequence(std::string_view text);

// "releases/ROLE/VERSION/SEQUENCE/": the folder of a role's release, which never changes once it is published.
std::string ScopePrefix(std::string_view role, std::string_view version, std::uint64_t sequence);
// Accepts such a folder, and the empty text for the root of the origin.
void ValidateScopePrefix(std::string_view scope);

// "KIND.release.json"
std::string ReleaseFileName(std::string_view kind);

inline constexpr int MaxChannelArchives = 4096;
// "client-0001.zip" to "client-4096.zip": names that stay when the content behind them changes.
std::string StableArchivePath(int number);
bool IsStableArchivePath(std::string_view path);
// "packs/HASH.zip"
std::string PackArchivePath(std::string_view sha256);
bool IsPackArchivePath(std::string_view path);

}  // namespace orvessa
