/*
 * Puts a coloured label on the radar and compares it with the zone code four times a second. Text
 * and colour are set again only when the code differs from the one last shown.
 */
#include "hud/status/zone_label.h"

#include <algorithm>

#include "protocol/localization.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.25;

struct CompassZoneLook {
  std::int32_t code;
  const char* text;
  float red, green, blue;
};
constexpr CompassZoneLook Looks[] = {{CompassZoneStore::Siege, L::N("Зона осады"), 255, 165, 64},
                                     {CompassZoneStore::Peace, L::N("Мирная зона"), 120, 222, 120},
                                     {CompassZoneStore::ThreeBanners, L::N("Зона Трёх Знамений"), 196, 156, 255},
                                     {CompassZoneStore::PvP, L::N("Зона PvP"), 255, 96, 80},
                                     {CompassZoneStore::General, L::N("Обычная зона"), 210, 210, 210}};

// Returns `code`.
std::int32_t ShowZone(const Ref<Label>& label, std::int32_t code) {
  const auto look = std::ranges::find(Looks, code, &CompassZoneLook::code);
  label->Show(look != std::end(Looks));
  // An unknown code hides the label but is still returned, so the poll remembers it and does not
  // search the table again.
  if (look == std::end(Looks)) return code;
  label->SetText(L::T(look->text));
  // The table holds 0 to 255 and the style wants 0 to 1, so 255, 165, 64 becomes about 1, 0.65,
  // 0.25.
  label->Set(style::TextColor, Color{look->red / 255, look->green / 255, look->blue / 255, 1});
  return code;
}

}  // namespace

void BuildCompassZone(const Ref<Element>& layer, const CompassZoneStore& zone) {
  const Ref<Element> radar = layer->Find("#radar-viewport");
  if (!radar) return;
  const Ref<Label> label = ToolkitUI::Ignored(ToolkitUI::Text(radar, "", "compass-zone"));
  label->SetName("compass-zone");
  // The first ShowZone runs while the timer is being set up, so the label is right at once. `zone`
  // is held by reference and must outlive the label.
  label->Every(RefreshSeconds, [label, &zone, shown = ShowZone(label, zone.Code())]() mutable {
    if (shown != zone.Code()) shown = ShowZone(label, zone.Code());
  });
}

}  // namespace orvessa
