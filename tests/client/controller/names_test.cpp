#include <gmock/gmock.h>

#include "data/labels/game_labels.h"
#include "data/languages/localization_service.h"
#include "support/client/client_rig.h"
#include "support/data/display_site.h"

namespace orvessa {
namespace {

TEST(Names, ReachAnOpenWindowWhenTheCatalogAnswersAndWhenTheLanguageChanges) {
  ClientRig rig;
  support::DisplaySite display;
  const modelling::CatalogRow rows[] = {{"item", "ru", 5, 0, "Якорь"}, {"item", "en", 5, 0, "Anchor"}};
  display.PublishCatalog(rows);
  MobileGameLabels labels;
  rig.features.uiPass.modals.push_back({"name", [] { return true; }, [&](const Ref<Element>& layer) { ToolkitUI::Text(layer, labels.Item(5)); }});
  rig.features.ui.toolkitDirty = true;
  rig.Until([&] { return rig.Sees("Предмет #5"); });

  display.Activate("ru");
  rig.Until([&] { return rig.Sees("Якорь"); });

  // The content host answers another language with another provider.
  LocalizationService::SetLanguage("en");
  display.Activate("en");
  rig.Until([&] { return rig.Sees("Anchor"); });
}

}  // namespace
}  // namespace orvessa
