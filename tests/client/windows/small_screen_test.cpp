// Every window on small screens, with a full bag.
#include "data/languages/localization_service.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "support/client/cut_parts.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using Kind = GameWindowKind;

struct Screen {
  const char* language;
  int width, height;
};

class SmallScreen : public testing::TestWithParam<Screen> {
 protected:
  // The rig is a member and exists by now. The large amounts give the windows long numbers to fit
  // in.
  SmallScreen() {
    LocalizationService::SetLanguage(GetParam().language);
    for (const char* command : {"everything 1234567", "give 57 1234567890", "pet"}) rig.Command(command);
  }

  // Looks at the visible window frames. A part that has been reported once is not reported again,
  // so a fault shared by many tabs gives one failure under the first name that showed it.
  void ExpectWhole(const std::string& name) {
    for (const Ref<Element>& window : rig.player.Root()->FindAll(".modal-frame")) {
      for (const std::string& part : CutParts(window))
        if (found.insert(part).second) ADD_FAILURE() << name << ": " << part;
    }
  }
  // Checks a window and everything that its tabs lead to.
  void ExpectAllWhole(const std::string& name) {
    ExpectWhole(name);
    // Searched anew at each use, because a tap on a tab can replace the bars. Bars that appear
    // later are visited too, as the loop asks for the size again each time.
    const auto bars = [&] { return rig.player.Root()->FindAll<TabBar>(); };
    for (std::size_t bar = 0; bar < bars().size(); ++bar) {
      // A missing header marks the end of the bar.
      for (int tab = 0; bar < bars().size() && bars()[bar]->Header(tab); ++tab) {
        const Ref<ui::Button> header = bars()[bar]->Header(tab);
        if (!header->IsVisible() || !header->IsEnabledInTree()) continue;
        // Copied before the tap, after which this header may no longer belong to the window.
        const std::string title = header->Text();
        ScrollIntoView(header);
        rig.player.Frame();
        // A late answer may have rebuilt the window.
        if (bar >= bars().size() || !bars()[bar]->Header(tab)) continue;
        // Looked up again, since the frame after scrolling may have put another header in its
        // place.
        rig.player.Tap(bars()[bar]->Header(tab));
        rig.Settle();
        ExpectWhole(Concat(name, ", ", title));
      }
    }
  }

  WindowRig rig{{.width = GetParam().width, .height = GetParam().height, .sampleGame = true}, /*inhabitants=*/24};
  std::set<std::string> found;
};
// The smallest phone, and the units that a large interface leaves on a small monitor.
INSTANTIATE_TEST_SUITE_P(, SmallScreen,
                         testing::Values(Screen{"ru", 800, 360}, Screen{"en", 800, 360}, Screen{"ru", 853, 480},
                                         Screen{"ru", 1024, 576}, Screen{"ru", 677, 380}, Screen{"ru", 640, 360},
                                         Screen{"en", 640, 360}, Screen{"ru", 745, 418}),
                         [](const auto& info) { return Concat(info.param.language, info.param.width); });

TEST_P(SmallScreen, CutsNothingThatAPlayerHasToRead) {
  // Membership in a clan and a party gives their windows something to show.
  for (const char* community : {"clan 2", "party 8"}) rig.Command(community);
  for (int number = 1; number <= int(Kind::Last); ++number) {
    const Kind kind{number};
    if (!rig.windows.Has(kind)) continue;
    rig.Open(kind);
    ExpectAllWhole(std::string(NameOf(kind)));
  }
  for (const char* service :
       {"augment", "augment_remove", "class_tree", "deposit",          "emblem",           "enchant_skills",
        "freight", "henna",          "manor_buy",  "manor_next_crops", "manor_sell",       "multisell",
        "notices", "olympiad",       "pets",       "recipes",          "register",         "residences",
        "shop",    "try_on",         "withdraw",   "learn_skills",     "learn_clan_skills"}) {
    rig.Visit(service);
    ExpectAllWhole(service);
    // A service may answer with a dialogue page, which is closed separately before the game
    // window. Otherwise it would remain for the next service.
    if (rig.Sees("#npc-html-close")) rig.Tap("#npc-html-close");
    rig.windows.Close();
  }
  rig.Open(Kind::PrivateStores);
  rig.Tap("#private-store-choice-10");
  // The second row is used, so at least two items have to be on offer here.
  rig.Tap(Concat('#', rig.player.Root()->FindAll(".commerce-row-rest")[1]->Name()));  // a stack
  ExpectWhole("own store");
  rig.windows.Close();
  // Counts through the enumeration, so a tab placed outside these two ends is not checked.
  for (int tab = int(PanelTab::Inventory); tab <= int(PanelTab::CombatRing); ++tab) {
    rig.features.panel->Show(PanelTab(tab));
    rig.Settle();
    ExpectAllWhole(std::string(NameOf(PanelTab(tab))));
  }
}

}  // namespace
}  // namespace orvessa
