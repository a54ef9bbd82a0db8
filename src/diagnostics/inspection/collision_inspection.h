#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "diagnostics/inspection/collision_actor_catalog.h"
#include "diagnostics/inspection/collision_streaming.h"
#include "engine/scene/scene_object.h"
#include "import/pacing/loaded_import.h"
#include "runtime/bytes.h"
#include "runtime/task.h"

namespace orvessa {

class ContentDeliverySession;

// Shows the collision geometry of a region, one cell at a time. It is only visible: nothing collides with it. The
// viewer opens it and shows its status. While it is busy, requests are ignored.
class CollisionInspection final : public Component {
 public:
  using Representation = CollisionActorRepresentation;

  CollisionInspection();

  // Reads the region, and shows the cell with geometry that is nearest to `focus`, or the first one. Without a session,
  // `indexUri` is the path or address of the index, with all other files beside it; with one, the index is the file
  // `indexRelative` of a job.
  Task<> Open(std::string indexUri, std::optional<Vec3> focus, std::shared_ptr<ContentDeliverySession> session,
              std::string jobID, std::string indexRelative);
  // The current cell stays visible until the new one is complete.
  Task<> ShowCell(int cellIndex);
  Task<> SetRepresentation(Representation value);
  void ResetRegion();

  const std::string& Status() const { return status; }
  int CellCount() const { return region ? int(region->index->cells.size()) : 0; }
  int SelectedCell() const { return selectedCell; }  // -1: none
  // The root of the visible cell; null if there is none.
  Ref<SceneObject> Shown() const { return root; }
  bool IsBusy() const { return request.has_value(); }

  void OnDestroy() override;

 private:
  struct Region {
    Snapshot<CollisionStreamingIndex> index;
    Snapshot<CollisionActorCatalog> actors;
    std::string directory;                            // on the device
    std::shared_ptr<ContentDeliverySession> session;  // null: all files are in `directory`
    std::string job, jobDirectory;
  };
  // Tells where the geometry of a cell is stored.
  struct Files {
    std::string PathOf(const std::string& file) const {
      return directory.empty() ? fetched.at(file) : directory + "/" + file;
    }
    std::string directory;
    std::map<std::string, std::string> fetched;
  };
  struct CellLoad;

  Task<Region> ReadRegion(Region opened, std::string indexUri, std::string indexRelative, CancelToken token);
  static Task<Bytes> Metadata(std::string file, Region from, CancelToken token);
  Task<> LoadCell(Region from, int cellIndex, Representation shownAs, CancelToken token);
  Task<Files> FilesOf(Region from, int cellIndex, Representation shownAs, CancelToken token);
  Task<> AddPiece(CellLoad* load, std::string file, Ref<SceneObject> parent);
  void Forget();
  void Unload();
  void Fail(const std::exception& error);

  std::string status;
  std::optional<Region> region;
  int selectedCell = 0;
  Representation representation = Representation::Both;
  std::optional<CancelSource> request;  // set while an operation runs
  std::vector<LoadedImport> loaded;
  Owned<SceneObject> root;  // declared after the imports, so that it is destroyed first
};

}  // namespace orvessa
