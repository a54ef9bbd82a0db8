#pragma once

#include "diagnostics/inspection/inspection_panel.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "runtime/collections.h"

namespace orvessa {

class MaterialContentSession;

// Shows the textures of the captured materials, each with all its mips.
class MaterialTextureInspection final : public InspectionPanel {
 public:
  explicit MaterialTextureInspection(InspectionPlace place);

  // Configures the texture bank that this device can show.
  void ConfigureCompatibleDelivery(const std::optional<Uri>& astcOrigin, const std::optional<Uri>& etc2Origin,
                                   const AssetReleaseKey& key);
  // Moves the selection by `delta`, with wrap-around.
  Task<> Select(int delta);

 private:
  // Content of a prepared folder.
  struct Folder {
    MaterialTextureCatalog catalog;
    MaterialGraphSet graphs;
  };

  Task<> OpenLocal(CancelToken token) override;
  Task<> OpenRelease(std::shared_ptr<ReleaseFetcher> releases, std::shared_ptr<AssetReleaseStore> store, bool offline,
                     CancelToken token) override;
  Task<> LoadSelected(CancelToken token);
  Task<MaterialTextureRecord> EnsureSelected(CancelToken token);
  void Drop() override;
  Task<> ReleaseDelivery() override;
  void DrawControls() override;

  Snapshot<Folder> folder;
  std::shared_ptr<MaterialContentSession> session;
  std::vector<MaterialTextureRecord> records;
  int selected = 0;
};

}  // namespace orvessa
