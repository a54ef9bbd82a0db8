#pragma once

#include <memory>
#include <span>
#include <string>

#include "data/catalog/display_data_provider.h"
#include "game_data/atlas_writer.h"
#include "game_data/catalog_writer.h"
#include "support/content/content_site.h"

namespace support {

// A catalog and an atlas on a content server, and the providers that a client makes of them.
class DisplaySite {
 public:
  ~DisplaySite();

  void PublishCatalog(std::span<const modelling::CatalogRow> rows);
  void PublishAtlas(std::span<const modelling::AtlasPage> pages);
  // Publishes items 0 to count - 1: item N is "Вещь N" with the icon "icon.N". One more item has an icon that no atlas
  // holds. Each page of the atlas holds `perPage` icons, red above and blue below.
  void PublishItems(int count, int perPage);
  // Publishes the sample game's catalog and atlas, as the build has made them. The test program depends on
  // sample_catalog_names and sample_ui_icons.
  void PublishSampleGame();

  std::shared_ptr<orvessa::CatalogContentSession> OpenCatalog();
  std::shared_ptr<orvessa::UIContentSession> OpenIcons();
  // Opens a provider, makes it the current one, and retires the previous one.
  std::shared_ptr<orvessa::MobileDisplayDataProvider> Activate(const std::string& locale = "ru");
  // Runs frames until the current provider has an answer.
  static orvessa::DisplayAnswer Settled(std::string_view kind, int id, int level = 0);

  runtime::ManualClock clock;
  ContentSite site;

 private:
  bool hasIcons = false;
  const std::shared_ptr<orvessa::ReleaseFetcher> releases =
      std::make_shared<orvessa::ReleaseFetcher>(site.NewClient().downloader);
  const std::shared_ptr<orvessa::AssetReleaseStore> store =
      std::make_shared<orvessa::AssetReleaseStore>(site.storage / "releases", site.signer.PublicKey());
};

}  // namespace support
