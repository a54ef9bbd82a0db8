/*
 * Puts a cache before a version decoder, keyed by role and manifest hash and kept in a small text
 * file. The decoder from Wrap asks the table first, and on a miss runs the real decoder and adds
 * its result. The table reads its file at the first Find and rewrites it after a change. Disk
 * faults are ignored, so they cost a repeated decoding and not the start.
 */
#include "content/release/role_version_memo.h"

#include <algorithm>

#include "content/cache/cache_files.h"
#include "content/split.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr std::size_t MaxEntries = 128, MaxVersionLength = 256, HashLength = 64;
constexpr std::string_view Separators = "\t\r\n";

// Applied before adding and again on loading, because a tab or line end inside a version would
// shift the fields of its line.
bool FitsFile(std::string_view version) {
  return !version.empty() && version.size() <= MaxVersionLength && version.find_first_of(Separators) == version.npos;
}

}  // namespace

class RoleVersionMemo::Table {
 public:
  Table(FilePath path, std::string header) : path(std::move(path)), header(std::move(header)) {}

  std::optional<std::string> Find(const std::string& key) {
    const std::lock_guard lock(gate);
    // The flag is set before loading, so a failed read is not tried again. Add relies on an
    // earlier Find, as in Wrap: a later load would replace what it had added.
    if (!std::exchange(loaded, true)) IgnoringDiskFaults([&] { known = Load(); });
    const auto found = known.find(key);
    return found == known.end() ? std::nullopt : std::optional(found->second);
  }

  void Add(const std::string& key, const std::string& version) {
    const std::lock_guard lock(gate);
    // A full table is emptied as a whole, so the 129th entry starts a new one.
    if (known.size() >= MaxEntries) known.clear();
    if (std::exchange(known[key], version) != version) IgnoringDiskFaults([&] { Save(); });
  }

 private:
  using Versions = std::map<std::string, std::string>;  // by role, tab, hash of the manifest

  Versions Load() const {
    if (SizeOf(path) > Mebibyte) return {};
    const Bytes bytes = ReadFile(path, Mebibyte);
    std::string_view text = AsText(bytes);
    // A file cut within its last line lacks the final LF and is dropped entirely, as is one with a
    // single malformed line.
    if (!text.ends_with('\n') || TakeLine(text) != header) return {};
    Versions versions;
    while (!text.empty()) {
      const auto fields = SplitExactly<3>(TakeLine(text), '\t');
      if (!fields || (*fields)[1].size() != HashLength || !FitsFile((*fields)[2])) return {};
      versions[Concat((*fields)[0], "\t", (*fields)[1])] = (*fields)[2];
    }
    return versions;
  }

  void Save() const {
    std::string text = header + "\n";
    for (const auto& [key, version] : known) text += Concat(key, "\t", version, "\n");
    MakeFolders(path.parent_path());
    WriteFileSafely(path, text);
  }

  const FilePath path;
  const std::string header;
  std::mutex gate;
  Versions known;
  bool loaded = false;
};

RoleVersionMemo::RoleVersionMemo(FilePath path, std::string build) {
  // A line end in the build name would split the header, which would then never match the first
  // line read back.
  std::ranges::replace_if(build, [](char c) { return Separators.find(c) != Separators.npos; }, ' ');
  table = std::make_shared<Table>(FullPath(path), "OVROLEVERSION1\t" + build);
}

RoleVersionDecoder RoleVersionMemo::Wrap(RoleVersionDecoder decoder) const {
  return [table = table, decoder = std::move(decoder)](const std::string& role, ByteSpan manifest) {
    const std::string key = role + "\t" + FastSha256::Hash(manifest).Hex();
    // Nobody could enter the world with a wrong version, so a damaged entry must not count.
    if (const auto known = table->Find(key); known && AsText(manifest).find(*known) != std::string_view::npos)
      return *known;
    // Runs outside the table's lock, so two threads may decode the same new manifest at once; both
    // then add the same key.
    std::string version = decoder(role, manifest);
    if (FitsFile(version)) table->Add(key, version);
    return version;
  };
}

}  // namespace orvessa
