/*
 * Makes the files of one collision cell available locally and returns their paths by file name.
 * The names come from the cell's environment fragments and from the catalog's selection for its
 * actors. They are looked up in the delivery job before the first file is requested, then ensured
 * one after another, with progress reported after each.
 */
#include "diagnostics/inspection/collision_cell_files.h"

#include "content/delivery/content_delivery_session.h"

namespace orvessa {

Task<CollisionCellFiles::Paths> CollisionCellFiles::Ensure(std::shared_ptr<ContentDeliverySession> session,
                                                           std::string jobID, std::string indexRelative,
                                                           Snapshot<CollisionStreamingIndex> index,
                                                           Snapshot<CollisionActorCatalog> catalog, int cellIndex,
                                                           CollisionActorRepresentation representation,
                                                           CancelToken token,
                                                           std::function<void(CollisionCellProgress)> progress) {
  Demand(session && session->Role() == "collision" && catalog && ContentDeliveryIndex::SafePath(indexRelative) &&
             indexRelative.ends_with(CollisionStreamingData::IndexSuffix),
         "Invalid collision cell delivery binding");
  // Comes before the cell and its fragments are used as indices.
  CollisionStreamingData::Validate(*index);
  Demand(cellIndex >= 0 && cellIndex < std::ssize(index->cells), "Collision cell outside index");

  const CollisionStreamingCell& cell = index->cells[cellIndex];
  // Keeps the final slash, so "a/b/index" gives "a/b/". Without a slash, `npos` + 1 wraps to 0 and
  // the folder is empty.
  const std::string folder = indexRelative.substr(0, indexRelative.rfind('/') + 1);
  Paths paths;
  // The names are entered with empty paths for now. A file used by several fragments or actors
  // gets one entry, so it is requested and counted once.
  for (const int fragment : *cell.environmentFragments) paths[(*index->environmentFragments)[fragment].file];
  for (const auto& instance : catalog->Select(cell.sourceActors, representation)) paths[instance->file];

  token.ThrowIfCancelled();
  const Snapshot<ContentJobIndex> job = co_await session->LoadJob(jobID, token);
  job->File(indexRelative);
  for (const auto& [name, path] : paths) job->File(folder + name);

  // The first report is sent before any work: three files give 0, 1, 2 and 3 of 3.
  CollisionCellProgress files{0, int(paths.size())};
  if (progress) progress(files);
  // Fills in the existing entries by reference; adding or removing names here would disturb the
  // loop and the total.
  for (auto& [name, path] : paths) {
    token.ThrowIfCancelled();
    path = (co_await session->EnsureFile(jobID, folder + name, token)).string();
    ++files.readyFiles;
    if (progress) progress(files);
  }
  co_return paths;
}

}  // namespace orvessa
