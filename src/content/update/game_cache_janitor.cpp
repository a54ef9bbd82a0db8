/*
 * Deletes cached files that are no longer referred to, and moves some of them to where a kept
 * release can use them. For assets, a Sweep first plans steps for the whole cache and then carries
 * them out, so the counters can show processed against planned. For a bank, it collects the
 * referenced hashes from the manifest and its packages before it deletes files of that generation
 * by name. Both ways end in Delete, which looks at each file again and spares links and, except in
 * outdated bank folders, recently written files. A disk fault skips a file, while a cancellation
 * ends the sweep.
 */
#include "content/update/game_cache_janitor.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <optional>

#include "content/delivery/chunked_file_assembler.h"
#include "content/release/media_bank.h"
#include "runtime/clock.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr UtcTicks FreshTicks = 120 * UtcTicks{10'000'000};
// As the limit in Delete, this lets every write time pass, so fresh files go too.
constexpr UtcTicks AnyAge = std::numeric_limits<UtcTicks>::max();
constexpr std::string_view AssemblyTrees[] = {"content", "databases"};
constexpr std::int64_t MaxBankDocumentBytes = 64 * Mebibyte;

using Hashes = std::set<std::string>;

// The only parts of a bank's manifests and packages that matter here.
struct HashReference {
  std::string sha256;
};
void Fields(auto& json, HashReference& reference) { json("sha256", reference.sha256); }

struct Payload {
  HashReference blob;
};
void Fields(auto& json, Payload& payload) { json("blob", payload.blob); }

struct BankDocument {
  std::vector<HashReference> packages;
  std::vector<Payload> textures, files;
};

// Returns a list of the document. Where a package lists its textures or files, a manifest has only their number, which
// counts as an empty list.
template <class T>
std::vector<T> ListOf(const JsonValue& document, std::string_view name) {
  const std::optional<JsonValue> member = document.Find(name);
  return member && member->Kind() != JsonKind::Integer ? FromJsonValue<std::vector<T>>(*member) : std::vector<T>();
}

std::string NameOf(const FileInfo& info) { return info.path.filename().string(); }
// A link is neither a folder nor a file here, so the sweep does not descend into links or delete
// them.
bool IsFolder(const FileInfo& info) { return info.folder && !info.link; }
bool IsFile(const FileInfo& info) { return !info.folder && !info.link; }

// Returns the folder's content; empty when it is missing, not a folder, or a link.
std::vector<FileInfo> Inside(const FilePath& folder, bool deep = false) {
  const auto info = InfoOf(folder);
  return info && IsFolder(*info) ? ListFolder(folder, deep) : std::vector<FileInfo>();
}

// True when the file's name is a hash followed by `suffix`, and the hash is not to be kept.
bool IsUnreferenced(const FileInfo& file, std::string_view suffix, const Hashes& keep) {
  const std::string name = NameOf(file);
  if (!IsFile(file) || !name.ends_with(suffix)) return false;
  // With the suffix ".lz4" the last four characters are cut off and the rest must be a hash; with
  // an empty suffix the whole name must be one.
  const std::string hash = name.substr(0, name.size() - suffix.size());
  return IsHash(hash) && !keep.contains(hash);
}

// Returns the unreferenced files in the folders of two hexadecimal digits below `top`.
std::vector<FilePath> Unreferenced(const FilePath& top, std::string_view suffix, const Hashes& keep,
                                   const CancelToken& token) {
  std::vector<FilePath> paths;
  for (const FileInfo& shard : Inside(top)) {
    // The name has to fit one byte, as 3f does. ToLower lets 3F count as well.
    if (Byte digits[1]; !ParseLowerHex(ToLower(NameOf(shard)), digits)) continue;
    for (const FileInfo& file : Inside(shard.path)) {
      token.ThrowIfCancelled();
      if (IsUnreferenced(file, suffix, keep)) paths.push_back(file.path);
    }
  }
  return paths;
}

// Removes folders without files. Files that were skipped, or written since the plan was made, keep the folders above
// them.
void RemoveEmptyFolders(const FilePath& folder) {
  // Works from the inside out: once the inner folders are gone, their parent may be empty too. The
  // final remove fails on a folder that still has content, and exactly this failure keeps it, so
  // the error code is ignored.
  IgnoringDiskFaults([&] {
    for (const FileInfo& inner : Inside(folder)) {
      if (IsFolder(inner)) RemoveEmptyFolders(inner.path);
    }
  });
  std::error_code notEmpty;
  std::filesystem::remove(folder, notEmpty);
}

// Returns false when the source is gone or a link, when the target is temporary or reached through
// a link, and when a disk fault interrupts the move. The caller then tries to delete the file
// instead.
bool CarryOver(const FilePath& path, const FilePath& target) {
  bool moved = false;
  IgnoringDiskFaults([&] {
    const auto source = InfoOf(path);
    if (!source || !IsFile(*source) || ChunkedFileAssembler::IsTemporary(target) || HasLink(target)) return;
    MakeFolders(target.parent_path());
    MoveFile(path, target, Existing::Keep);
    moved = true;
  });
  return moved;
}

std::optional<BankDocument> ReadBankDocument(const FilePath& folder, const std::string& hash) {
  // The hash may come from a document and becomes part of a path, so its form is checked first.
  const auto info = IsHash(hash) ? InfoOf(folder / (hash + ".json")) : std::nullopt;
  if (!info || info->folder) return std::nullopt;
  // An exception from reading or parsing is not caught here. It leaves SweepGeneration before the
  // first deletion in that folder, so an incomplete set of hashes is never used.
  const Bytes bytes = ReadFile(info->path, MaxBankDocumentBytes);
  const JsonDocument document(SkipMark(AsText(bytes)));
  const JsonValue root = document.Root();
  return BankDocument{ListOf<HashReference>(root, "packages"), ListOf<Payload>(root, "textures"),
                      ListOf<Payload>(root, "files")};
}

}  // namespace

// The state of a single sweep. Each public call creates a new one, so the plan, the result and the
// cutoff start afresh, while the progress counters belong to the janitor and must outlive it.
class GameCacheJanitor::Sweep {
 public:
  Sweep(GameCacheJanitor& counters, CancelToken token) : counters(counters), token(std::move(token)) {}

  Result Assets(AssetBlobDownloader& downloader, const AssetKeep& keep) {
    cache = downloader.CacheRoot();
    roots = &keep.roots;
    for (FilePath& blob : Unreferenced(cache / "blobs", "", keep.blobs, token)) steps.push_back({std::move(blob)});
    for (const std::string_view tree : AssemblyTrees) PlanRoots(std::string(tree));
    // At least 1 even for an empty plan, so that processed / planned never divides by zero.
    counters.planned = std::max(1, static_cast<int>(steps.size()));

    for (const Step& step : steps) {
      token.ThrowIfCancelled();
      const bool moved = step.target && CarryOver(step.path, *step.target);
      result.moved += moved;
      // The age is tested again in Delete, because the file may have been rewritten since the plan
      // was made.
      if (moved || Delete(step.path, cutoff)) {
        // The path is now empty, so what was recorded about its old file must not vouch for a
        // later one.
        downloader.VerifiedFiles().Forget(step.path);
        ChunkedFileAssembler::ForgetEnsured(step.path);
      }
      // Counts skipped files too, so a sweep that runs to its end reaches the number of planned
      // steps.
      ++counters.processed;
    }
    for (const FilePath& tree : oldTrees) RemoveEmptyFolders(tree);
    downloader.SaveVerificationIndex();
    return result;
  }

  Result Bank(const MediaBank& bank, std::vector<Payload> BankDocument::* payloads, const FilePath& mediaRoot,
              const std::string& manifestHash) {
    // Without a valid hash nothing is known to be in use, so even the outdated generations stay.
    if (!IsHash(manifestHash)) return result;
    for (const FileInfo& generation : Inside(mediaRoot)) {
      const std::string name = NameOf(generation);
      if (!IsFolder(generation) || !name.starts_with(bank.cacheFamily)) continue;
      if (name == bank.cacheFolder) {
        SweepGeneration(generation.path, payloads, manifestHash);
        continue;
      }
      for (const FileInfo& file : Inside(generation.path, true)) Delete(file.path, AnyAge);
      RemoveEmptyFolders(generation.path);
    }
    return result;
  }

 private:
  struct Step {
    FilePath path;
    std::optional<FilePath> target;  // destination, if the file is moved instead of deleted
  };

  std::vector<std::string> RootsBelow(const std::string& relative) const {
    std::vector<std::string> below;
    std::ranges::copy_if(*roots, std::back_inserter(below),
                         [&](auto& root) { return root.starts_with(relative + "/"); });
    return below;
  }

  // Plans a folder that contains a kept root at some depth.
  void PlanRoots(const std::string& relative) {
    for (const FileInfo& entry : Inside(cache / relative)) {
      token.ThrowIfCancelled();
      const std::string inner = relative + "/" + NameOf(entry);
      if (IsFile(entry) && entry.written <= cutoff) steps.push_back({entry.path});
      if (!IsFolder(entry) || roots->contains(inner)) continue;
      // With the only root "content/r/2/h", "content/r" and "content/r/2" are searched further,
      // "content/r/1" is planned as a whole, and "content/r/2/h" itself was passed over above.
      RootsBelow(inner).empty() ? PlanTree(inner) : PlanRoots(inner);
    }
  }

  // Plans a folder without a kept root. While it has a recently changed file, it may be in use, and stays whole.
  void PlanTree(const std::string& relative) {
    std::vector<FileInfo> files = Inside(cache / relative, true);
    std::erase_if(files, std::not_fn(IsFile));
    if (std::ranges::any_of(files, [this](const FileInfo& file) { return file.written > cutoff; })) return;
    const auto carry = CarryOf(relative);
    for (const FileInfo& file : files) {
      token.ThrowIfCancelled();
      steps.push_back({file.path});
      // If content/r/1/h is carried to content/r/2/k, its file x/y goes to content/r/2/k/x/y.
      // Files outside `from` get no target and are deleted.
      if (carry && IsBelow(file.path, carry->from))
        steps.back().target = carry->to / file.path.lexically_relative(carry->from);
    }
    // Reached only for trees that were planned; Assets clears their empty folders after the last
    // step.
    oldTrees.push_back(cache / relative);
  }

  struct Carry {
    FilePath from, to;
  };

  // Returns a move only between two assembly folders of one role, and only when both are unambiguous.
  std::optional<Carry> CarryOf(const std::string& relative) const {
    // Counted in path parts: "content/r/1" has three, "content/r/1/h" has four.
    constexpr std::size_t VersionDepth = 3, ManifestDepth = 4;
    const auto names = Split(relative, '/');
    if ((names.size() != VersionDepth && names.size() != ManifestDepth) || names[0] != "content") return std::nullopt;
    const std::vector<std::string> kept = RootsBelow(Concat("content/", names[1]));
    // With several kept roots for the role the destination would be a guess, and with none there
    // is no destination.
    if (kept.size() != 1) return std::nullopt;
    Carry carry{cache / relative, cache / kept[0]};
    if (names.size() == ManifestDepth) return carry;

    std::vector<FileInfo> manifests = Inside(carry.from);
    std::erase_if(manifests, [](const FileInfo& entry) { return !IsFolder(entry) || !IsHash(NameOf(entry)); });
    if (manifests.size() > 1) return std::nullopt;
    // A single manifest folder becomes the source, so its name does not end up in the target
    // paths. Without one, the version folder itself is the source.
    if (!manifests.empty()) carry.from = manifests[0].path;
    return carry;
  }

  void SweepGeneration(const FilePath& folder, std::vector<Payload> BankDocument::* payloads,
                       const std::string& manifestHash) {
    const auto manifest = ReadBankDocument(folder, manifestHash);
    // A missing manifest leaves the folder untouched, since with no hashes to keep all its
    // payloads would look unreferenced.
    if (!manifest) return;
    Hashes documents{manifestHash}, blobs;
    const auto keepPayloads = [&](const BankDocument& document) {
      for (const Payload& payload : document.*payloads) blobs.insert(payload.blob.sha256);
    };
    keepPayloads(*manifest);
    for (const HashReference& reference : manifest->packages) {
      token.ThrowIfCancelled();
      // `documents` serves twice: a package listed again is not read again, and the .json files
      // named in it are kept below.
      if (!documents.insert(reference.sha256).second) continue;
      if (const auto package = ReadBankDocument(folder, reference.sha256)) keepPayloads(*package);
    }

    for (const FileInfo& file : Inside(folder)) {
      if (IsUnreferenced(file, ".json", documents)) Delete(file.path, cutoff);
    }
    // Inside would notice a link only at "blobs" itself, so its parent folder needs a check of its
    // own.
    if (const auto top = InfoOf(folder / "payloads"); top && IsFolder(*top)) {
      for (const FilePath& path : Unreferenced(top->path / "blobs", "", blobs, token)) Delete(path, cutoff);
    }
    // These files carry the hash of their blob, so the same set decides about them.
    for (const FilePath& path : Unreferenced(folder / "lz4", ".lz4", blobs, token)) Delete(path, cutoff);
  }

  bool Delete(const FilePath& path, UtcTicks writtenUntil) {
    token.ThrowIfCancelled();
    std::optional<FileInfo> info;
    bool gone = false;
    IgnoringDiskFaults([&] {
      info = InfoOf(path);
      // `info` is read before the deletion, as the size can't be asked for afterwards. If a step
      // throws, `gone` stays false and nothing is counted.
      gone = info && IsFile(*info) && info->written <= writtenUntil && DeleteFile(path);
    });
    if (!gone) return false;
    ++result.files;
    result.bytes += info->size;
    ++counters.deleted;
    return true;
  }

  GameCacheJanitor& counters;
  const CancelToken token;
  // Fixed when the sweep begins, so files written while it runs count as fresh, however long it
  // takes.
  const UtcTicks cutoff = Clock::System().Utc() - FreshTicks;
  Result result;
  FilePath cache;
  const std::set<std::string>* roots = nullptr;
  std::vector<Step> steps;
  std::vector<FilePath> oldTrees;
};

std::string GameCacheJanitor::Result::ToString() const {
  return Concat(files, " files, ", bytes / Mebibyte, " MB", moved > 0 ? Concat(", carried over ", moved) : "");
}

GameCacheJanitor::Result GameCacheJanitor::SweepAssets(AssetBlobDownloader& downloader, const AssetKeep& keep,
                                                       const CancelToken& token) {
  return Sweep(*this, token).Assets(downloader, keep);
}

GameCacheJanitor::Result GameCacheJanitor::SweepTextureBank(const FilePath& mediaRoot, std::string_view manifestSha256,
                                                            const CancelToken& token) {
  // The member pointer selects the list whose hashes are kept: `textures` here, `files` for audio.
  // The rest of the sweep is shared.
  return Sweep(*this, token).Bank(TextureMediaBank, &BankDocument::textures, mediaRoot, std::string(manifestSha256));
}

GameCacheJanitor::Result GameCacheJanitor::SweepAudioBank(const FilePath& mediaRoot, std::string_view manifestSha256,
                                                          const CancelToken& token) {
  return Sweep(*this, token).Bank(AudioMediaBank, &BankDocument::files, mediaRoot, std::string(manifestSha256));
}

}  // namespace orvessa
