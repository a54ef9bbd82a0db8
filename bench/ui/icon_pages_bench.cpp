// Measures the memory of the process before and after a window has shown the icons of sixty pages, as many as an
// operator's game may have. With the software driver this includes the memory that a graphics card would use.
#include <benchmark/benchmark.h>

#include "engine/device/device.h"
#include "engine/device/memory.h"
#include "support/data/display_site.h"
#include "support/engine/panel_tester.h"
#include "ui/icons/icon_atlas.h"
#include "ui/icons/icon_viewport.h"

namespace orvessa {
namespace {

// A page takes 2048 * 2048 * 4 bytes, which is 16 MiB, so the sixty come to 960 MiB. Thirty icons
// of 64 pixels side by side need 1920 of the 2048 pixels, so one row holds them.
constexpr int Pages = 60, PageSide = 2048, IconsOnPage = 30, IconSide = 64;

// The ids count on from page to page, so page 2 holds the icons 60 to 89. The benchmark relies on
// this when it computes ids from the page and the place.
void PublishPages(support::DisplaySite& site) {
  std::vector<modelling::CatalogRow> rows;
  std::vector<modelling::AtlasPage> pages;
  for (int page = 0; page < Pages; ++page) {
    const std::vector<std::uint8_t> grey(std::size_t{4} * PageSide * PageSide, std::uint8_t(page + 100));
    pages.push_back({{PageSide, PageSide, grey}, {}});
    for (int place = 0; place < IconsOnPage; ++place) {
      const int id = int(rows.size());
      const std::string icon = Concat("icon.", id);
      rows.push_back({"item", "ru", id, 0, Concat("Вещь ", id), "", "", icon});
      pages.back().sprites.push_back({icon, place * IconSide, 0, IconSide});
    }
  }
  site.PublishCatalog(rows);
  site.PublishAtlas(pages);
}

void IconPagesShown(benchmark::State& state) {
  ui::PanelTester tester({1280, 720}, Graphics::Offscreen);
  support::DisplaySite site;
  PublishPages(site);
  site.Activate();
  MobileIconAtlas atlas;
  const auto viewport = atlas.CreateToolkitViewport(IconsOnPage);
  std::vector<Ref<ui::Image>> images;
  for (int place = 0; place < IconsOnPage; ++place) {
    images.push_back(tester.Root()->Add<ui::Image>());
    images.back()->Set(style::Width, 40).Set(style::Height, 20);
  }
  tester.Frame();
  // Calls GiveBack before each reading, so that both counters are taken in the same way.
  const auto residentMb = [&] {
    tester.GetEngine().device.memory->GiveBack();
    return double(tester.GetEngine().device.memory->Figures().value().resident) / Mebibyte;
  };
  state.counters["before_mb"] = residentMb();
  int page = 0;
  // Runs once for each page, as the fixed number of iterations equals Pages. A further iteration
  // would ask for ids past the end of the catalog.
  for (auto _ : state) {
    for (int place = 0; place < IconsOnPage; ++place)
      viewport->Bind(images[place], IconKey::Item(page * IconsOnPage + place));
    // An iteration lasts as many frames as pass until all images report a picture.
    while (!std::ranges::all_of(images, [](const auto& image) { return image->HasPicture(); })) {
      viewport->Refresh();
      tester.Frame();
    }
    ++page;
  }
  state.counters["after_mb"] = residentMb();
}
BENCHMARK(IconPagesShown)->Unit(benchmark::kMillisecond)->Iterations(Pages)->UseRealTime();

}  // namespace
}  // namespace orvessa
