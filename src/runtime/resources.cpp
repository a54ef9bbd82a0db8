/*
 * Serves read-only files from one folder through an index of their relative names. The index is
 * built at the first lookup and shared as an immutable snapshot, so lookups go on without the lock
 * while SetResourceFolder replaces it. Reading, testing and listing all go through this index, and
 * only reading then opens a file.
 */
#include "runtime/resources.h"

#include <limits>
#include <memory>
#include <mutex>
#include <set>

#include "runtime/errors.h"
#include "runtime/reset.h"
#include "runtime/text.h"

namespace runtime {

namespace {

// The list of all resource files. Only files listed here are ever opened, so no path leads out of the folder.
struct ResourceIndex {
  // Kept with the names, so a reader joins them to the folder they were listed from even if
  // another is set meanwhile.
  FilePath folder;
  std::set<std::string, std::less<>> files;
};

std::shared_ptr<const ResourceIndex> MakeIndex(const FilePath& folder) {
  auto index = std::make_shared<ResourceIndex>(folder);
  try {
    for (const FileInfo& info : ListFolder(folder, true)) {
      if (!info.folder) index->files.insert(info.path.lexically_relative(folder).generic_string());
    }
  } catch (const NotFoundError&) {
    // A program without resources.
  }
  return index;
}

class ResourceStore {
 public:
  static ResourceStore& Get() {
    static ResourceStore* const store = [] {
      AddRuntimeReset([] { Get().SetFolder({}); });
      return new ResourceStore;
    }();
    return *store;
  }

  FilePath Folder() {
    const std::lock_guard lock(mutex);
    return FolderInUse();
  }

  void SetFolder(FilePath folder) {
    const std::lock_guard lock(mutex);
    // Going from the default folder to the default folder keeps the index, so a reset doesn't
    // cause a new listing when no folder was chosen.
    if (!folder.empty() || !chosen.empty()) index.reset();
    chosen = std::move(folder);
  }

  std::shared_ptr<const ResourceIndex> Index() {
    const std::lock_guard lock(mutex);
    // Listing under the lock makes threads that arrive together wait for one listing instead of
    // each making their own.
    if (!index) index = MakeIndex(FolderInUse());
    return index;
  }

 private:
  // The caller holds the mutex. For an executable /opt/app/bin/game this gives /opt/app/resources.
  FilePath FolderInUse() const {
    return chosen.empty() ? RealPath("/proc/self/exe").parent_path().parent_path() / "resources" : chosen;
  }

  std::mutex mutex;
  FilePath chosen;
  std::shared_ptr<const ResourceIndex> index;
};

std::string FileNameOf(std::string_view path, std::string_view kind) {
  return kind.empty() ? std::string(path) : std::string(path).append(".").append(kind);
}

ResourceName NameOf(const std::string& file) {
  // Searching for both characters keeps a dot in a folder name from counting: "v1.2/readme" stops
  // at the slash and has no kind, while "a/b.tar.gz" gives "a/b.tar" and "gz".
  const std::size_t dot = file.find_last_of("./");
  if (dot == file.npos || file[dot] == '/') return {file, ""};
  return {file.substr(0, dot), file.substr(dot + 1)};
}

}  // namespace

std::optional<Bytes> ReadResource(std::string_view path, std::string_view kind) {
  const auto index = ResourceStore::Get().Index();
  const std::string file = FileNameOf(path, kind);
  if (!index->files.contains(file)) return std::nullopt;
  try {
    return ReadFile(index->folder / file, std::numeric_limits<std::size_t>::max());
  } catch (const NotFoundError&) {
    return std::nullopt;
  }
}

std::optional<std::string> ReadTextResource(std::string_view path, std::string_view kind) {
  const std::optional<Bytes> bytes = ReadResource(path, kind);
  if (!bytes) return std::nullopt;
  const std::string text = DecodeUtf8(*bytes);
  return std::string(SkipMark(text));
}

bool HasResource(std::string_view path, std::string_view kind) {
  return ResourceStore::Get().Index()->files.contains(FileNameOf(path, kind));
}

std::vector<ResourceName> ListResources(std::string_view folder, bool deep) {
  std::string prefix(folder);
  // The slash keeps "Mobile" from also matching "MobileOld/x.json".
  if (!prefix.empty() && !prefix.ends_with('/')) prefix += '/';
  const auto index = ResourceStore::Get().Index();
  std::vector<ResourceName> names;
  // The set is sorted, so names with the same prefix stand together and the loop can stop at the
  // first that differs. An empty prefix runs through all of them.
  for (auto at = index->files.lower_bound(prefix); at != index->files.end() && at->starts_with(prefix); ++at) {
    if (deep || at->find('/', prefix.size()) == at->npos) names.push_back(NameOf(*at));
  }
  return names;
}

FilePath ResourceFolder() { return ResourceStore::Get().Folder(); }

void SetResourceFolder(FilePath folder) { ResourceStore::Get().SetFolder(std::move(folder)); }

}  // namespace runtime
