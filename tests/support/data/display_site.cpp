/*
 * Publishes catalogs and icon atlases to a content server and opens them as a client would.
 * Publishing icons also sets hasIcons, which decides whether Activate opens an icon session beside
 * the catalog session. Activate joins the sessions in a provider and puts it into the overlay,
 * where Settled looks for answers. So content has to be published before Activate is called.
 */
#include "support/data/display_site.h"

#include "data/catalog/catalog_content_session.h"
#include "data/catalog/ui_content_session.h"
#include "runtime/resources.h"
#include "support/await.h"

namespace support {

using namespace orvessa;

// The overlay is reached through static calls, so a provider left there would outlast this site.
// It is taken out and retired while the clock and the stores still exist.
DisplaySite::~DisplaySite() {
  if (const auto last = MobileDisplayOverlay::Activate(nullptr)) Await(last->Retire());
}

void DisplaySite::PublishCatalog(std::span<const modelling::CatalogRow> rows) {
  modelling::WriteCatalogRole(site.source / "catalog", rows);
  site.maker.PublishStandalone("catalog", {site.source / "catalog"});
}

void DisplaySite::PublishAtlas(std::span<const modelling::AtlasPage> pages) {
  modelling::WriteUiRole(site.source / "ui", pages);
  site.maker.PublishStandalone("ui", {site.source / "ui"});
  hasIcons = true;
}

// A new page starts at each id that `perPage` divides, so `perPage` must not be 0. With count 5
// and perPage 2, pages start at items 0, 2 and 4, and the catalog gets six rows, the last with id
// 5.
void DisplaySite::PublishItems(int count, int perPage) {
  constexpr int Side = 12;
  std::vector<modelling::CatalogRow> rows;
  std::vector<modelling::AtlasPage> pages;
  for (int id = 0; id < count; ++id) {
    if (id % perPage == 0) {
      std::vector<std::uint8_t> rgba;
      // The green value differs from page to page (0, 5, 10 and so on), so no two of the first 256
      // pages have the same pixels.
      const std::uint8_t own = std::uint8_t(pages.size() * 5), full = 255, none = 0;
      for (int pixel = 0; pixel < Side * Side; ++pixel) {
        const bool above = pixel < Side * Side / 2;
        rgba.insert(rgba.end(), {above ? full : none, own, above ? none : full, full});
      }
      pages.push_back({{Side, Side, rgba}, {}});
    }
    rows.push_back({"item", "ru", id, 0, Concat("Вещь ", id), "", "", Concat("icon.", id)});
    // All icons of a page get the same place and size, so only their names tell them apart.
    pages.back().sprites.push_back({Concat("icon.", id), 0, 0, Side});
  }
  rows.push_back({"item", "ru", count, 0, "Без картинки", "", "", "icon.absent"});
  PublishCatalog(rows);
  PublishAtlas(pages);
}

void DisplaySite::PublishSampleGame() {
  const FilePath made = ResourceFolder().parent_path() / "sample_game";
  site.maker.PublishStandalone("catalog", {made / "catalog/names"});
  site.maker.PublishStandalone("ui", {made / "ui/icons"});
  hasIcons = true;
}

std::shared_ptr<CatalogContentSession> DisplaySite::OpenCatalog() {
  return Await(CatalogContentSession::Open(releases, store, false, {}));
}

std::shared_ptr<UIContentSession> DisplaySite::OpenIcons() {
  return Await(UIContentSession::Open(releases, store, false, {}));
}

std::shared_ptr<MobileDisplayDataProvider> DisplaySite::Activate(const std::string& locale) {
  const auto provider = std::make_shared<MobileDisplayDataProvider>(std::string(64, 'a'), locale, OpenCatalog(),
                                                                    hasIcons ? OpenIcons() : nullptr, clock);
  // The new provider is already current when the old one retires, so the overlay has no gap
  // between them.
  if (const auto before = MobileDisplayOverlay::Activate(provider)) Await(before->Retire());
  return provider;
}

DisplayAnswer DisplaySite::Settled(std::string_view kind, int id, int level) {
  DisplayAnswer answer;
  // The condition stores each answer that it looks at, so the one returned is the one that ended
  // the wait.
  MainThread::RunUntil([&] { return (answer = MobileDisplayOverlay::Find(kind, id, level)).IsFinal(); }, 60);
  return answer;
}

}  // namespace support
