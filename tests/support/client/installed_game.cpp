/*
 * Keeps the result of a first start on disk, so that tests can copy it instead of repeating the
 * start. WithInstalledGame returns at once when the folder already has an asset cache. Otherwise
 * Installation looks for a folder named after the hash of the release file, and lets StartOnce run
 * the application when there is none.
 */
#include "support/client/installed_game.h"

#include "app/application.h"
#include "content/cache/cache_files.h"
#include "content/trust/sha256_digest.h"
#include "models/catalogs/model_metadata_cache.h"
#include "sandbox/sandbox_content.h"

namespace orvessa {
namespace {

constexpr double PatienceSeconds = 300;
constexpr std::string_view Contents[] = {GameStoragePaths::AssetCache, GameStoragePaths::ReleaseState,
                                         GameStoragePaths::DerivedCache};

void StartOnce(const FilePath& dataFolder) {
  Application app({.engine = {.graphics = Graphics::None}, .dataFolder = dataFolder});
  const ContentHost& host = app.Client().Features().host;
  MainThread::RunUntil(host.StartupEnded(), PatienceSeconds);
  // Start-up can end without content. The exception leaves the folder under its private name, so a
  // failed start is not taken for an installation.
  if (!host.GameContentReady()) throw InvalidOperationError(host.GameContentNotice());
  // This cache is written only after the start.
  MainThread::RunUntil(
      [&] { return InfoOf(dataFolder / GameStoragePaths::DerivedCache / ModelMetadataCache::FileName).has_value(); });
}

// Several test programs may install the game at once: the first to finish wins.
FilePath Installation() {
  const FilePath tree = SandboxContent::BuiltTree(), shelf = tree.parent_path() / "installed";
  const FilePath finished = shelf / FastSha256::Hash(ReadFile(tree / "game.release.json", Mebibyte)).Hex();
  if (InfoOf(finished)) return finished;

  const FilePath own = WithSuffix(finished, "-" + NewId());
  StartOnce(own);
  std::error_code lost;
  // The rename fails when another program has already filled `finished`; the error is ignored, and
  // the copy that lost is deleted.
  std::filesystem::rename(own, finished, lost);
  DeleteTree(own);
  for (const FileInfo& other : ListFolder(shelf)) {
    // The prefix spares `finished` and also the suffixed folders of programs still installing this
    // release.
    if (!other.path.string().starts_with(finished.string())) std::filesystem::remove_all(other.path, lost);
  }
  return finished;
}

}  // namespace

FilePath WithInstalledGame(const FilePath& dataFolder) {
  if (InfoOf(dataFolder / GameStoragePaths::AssetCache)) return dataFolder;
  const FilePath installation = Installation();
  MakeFolders(dataFolder);
  // Copies, because the caches refuse links.
  for (const std::string_view name : Contents)
    std::filesystem::copy(installation / name, dataFolder / name, std::filesystem::copy_options::recursive);
  return dataFolder;
}

}  // namespace orvessa
