#pragma once

#include "content/delivery/ui_delivery_data.h"
#include "diagnostics/inspection/inspection_panel.h"
#include "runtime/collections.h"

namespace orvessa {

class UIContentSession;
struct UIAtlasSelection;

// Shows the pages of the interface's atlases, each in its full size.
class UIAtlasInspection final : public InspectionPanel {
 public:
  explicit UIAtlasInspection(InspectionPlace place);

  int AtlasCount() const;
  const std::string& AtlasID() const;
  // Both move the selection by `delta`, with wrap-around.
  Task<> SelectAtlas(int delta);
  Task<> SelectPage(int delta);

 private:
  Task<> OpenLocal(CancelToken token) override;
  Task<> OpenRelease(std::shared_ptr<ReleaseFetcher> releases, std::shared_ptr<AssetReleaseStore> store, bool offline,
                     CancelToken token) override;
  Task<> LoadAtlas(CancelToken token);
  Task<> LoadPage(CancelToken token);
  Task<Bytes> ReadBlob(DeliveredFile blob, CancelToken token);
  void Drop() override;
  Task<> ReleaseDelivery() override;
  void DrawControls() override;

  // Set for a local folder.
  UIDeliveryManifest manifest;
  BlobTable blobs;
  // Set for a release.
  std::shared_ptr<UIContentSession> session;
  Snapshot<UIAtlasSelection> selection;

  std::optional<UIAtlasDescriptor> atlas;
  int selectedAtlas = 0, selectedPage = 0;
};

}  // namespace orvessa
