/*
 * Puts a modal with an item name, a creature name and an item icon into the running interface, and
 * waits until all three have arrived. It then switches the language and expects the same window,
 * which is not reopened, to show the new names and still have its picture.
 */
#include <gmock/gmock.h>

#include "data/catalog/display_data_provider.h"
#include "data/labels/entity_names.h"
#include "data/labels/game_labels.h"
#include "data/languages/localization_service.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "support/client/client_rig.h"

namespace orvessa {
namespace {

TEST(Names, AndIconsReachAnOpenWindowAndFollowTheLanguage) {
  ClientRig rig({.sampleGame = true});
  MobileGameLabels labels;
  Ref<ui::Image> icon;
  // Runs again whenever the layer is rebuilt, so `icon` points to the newest image.
  const auto build = [&](const Ref<Element>& layer) {
    const GameLabel label = labels.TryItem(sample::item::Bread);
    // A label that is not final yet is left out. The name then appears only if the data's arrival
    // causes a rebuild.
    if (label.isFinal && MobileDisplayOverlay::Current()) ToolkitUI::Text(layer, label.name);
    ToolkitUI::Text(layer, NpcTemplateName(sample::npcs::Wolf));
    rig.features.document.toolkit.itemIcon(icon = layer->Add<ui::Image>(), sample::item::Bread);
  };
  rig.features.uiPass.modals.push_back({"names", [] { return true; }, build});

  const sample::Text &bread = sample::FindItem(sample::item::Bread)->name,
                     &wolf = sample::FindNpc(sample::npcs::Wolf)->name;
  rig.Until([&] { return rig.Sees(bread.ru) && rig.Sees(wolf.ru) && icon->HasPicture(); });
  LocalizationService::SetLanguage("en");
  rig.Until([&] { return rig.Sees(bread.en) && rig.Sees(wolf.en) && icon->HasPicture(); });
}

}  // namespace
}  // namespace orvessa
