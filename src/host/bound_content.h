#pragma once

#include <memory>

#include "host/job_list.h"
#include "runtime/collections.h"
#include "settings/base.h"

namespace orvessa {

class AudioBank;
class CatalogContentSession;
class ContentDeliverySession;
class ExternalModelContent;
class GameReleaseSnapshot;
class LocalArmorCatalog;
class LocalModelCatalog;
class MobileBundleResources;
class MobileDisplayDataProvider;
class TextureBank;
class UIContentSession;
class WorldLocationCatalog;
class WorldNPCCatalog;

// The jobs of one kind. Without a session their files are packaged.
struct RoleContent {
  JobList jobs;
  std::shared_ptr<ContentDeliverySession> session;
};

// The content in use: one game release, or the packaged content. A new one is prepared separately and replaces it in
// one step, so code that waits must keep the pointers that it needs, not a reference to this. Missing parts are null.
struct BoundContent {
  Snapshot<GameReleaseSnapshot> gameSnapshot;
  RoleContent models, regions, collisions;
  bool contentUsesASTC = false, contentASTCYFlip = false;

  std::shared_ptr<ExternalModelContent> externalModels;
  std::shared_ptr<TextureBank> gameTextureBank;
  std::shared_ptr<AudioBank> gameAudioBank;
  std::shared_ptr<MobileBundleResources> mobileVisuals;
  bool mobileCrowdReady = false;
  Snapshot<WorldNPCCatalog> worldNPCs;
  Snapshot<WorldLocationCatalog> worldLocations;

  std::shared_ptr<CatalogContentSession> gameCatalog;
  std::shared_ptr<UIContentSession> gameUI;
  std::shared_ptr<MobileDisplayDataProvider> gameDisplay;

  // Packaged content only.
  std::shared_ptr<LocalModelCatalog> modelCatalog;
  std::shared_ptr<LocalArmorCatalog> armorBindings;
};

}  // namespace orvessa
