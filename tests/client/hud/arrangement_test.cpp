/*
 * Tests the HUD on a running client: whether its blocks fit on the displays, when it is kept or
 * built anew, how a player moves, sizes and hides blocks, and how such arrangements are stored. A
 * HudRig plays sandbox commands and taps, and the tests measure the rectangles that result. Those
 * that go through many screens change a setting or the size, rebuild, and only then measure. The
 * editor works on a draft that is dropped or saved as a named profile, for one character or for
 * all; the store tests work on the preferences document itself.
 */
#include <set>

#include "data/languages/localization_service.h"
#include "engine/render/camera.h"
#include "hud/editor/hud_edit.h"
#include "hud_rig.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "runtime/zip.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/message_packets.h"
#include "settings/controls/control_settings.h"
#include "settings/interface/interface_settings.h"
#include "support/client/cut_parts.h"
#include "support/engine/scripted_services.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

using testing::HasSubstr;

// Blocks overlap when they share more than 0.6 units both across and down. One that ends at 100
// and one that begins at 99.5 share 0.5 and count as touching; for blocks that are apart the
// difference is negative.
bool Overlap(const Rect& a, const Rect& b) {
  constexpr float Rounding = 0.6f;
  return std::min(a.MaxX(), b.MaxX()) - std::max(a.x, b.x) > Rounding &&
         std::min(a.MaxY(), b.MaxY()) - std::max(a.y, b.y) > Rounding;
}

// True for blocks that may overlap: the pet may stand in the hero's card, and the squares round the ring's discs meet
// at their corners.
bool BelongTogether(std::string_view a, std::string_view b) {
  const auto round = [](std::string_view name) {
    return name.starts_with("#hud-ring-slot") || name == "#hud-primary-action";
  };
  // ExpectApart passes the names in sorted order. '#' sorts before '.', so the pet is always a and
  // the hero's card b, and the pair need not be tested the other way round.
  return (a == "#hud-pet" && b == ".hero") || (round(a) && round(b));
}

// Checks the blocks that are on the screen now; hidden ones are left out, so the caller must first
// bring about the state it wants to measure. With middleFree, the middle of the screen must be
// clear as well.
void ExpectApart(HudRig& rig, bool middleFree) {
  std::vector<std::pair<std::string, Rect>> blocks;
  for (const char* selector : {".hero",
                               ".chat",
                               "#hud-party-list",
                               ".target",
                               ".map",
                               "#hud-toolbar",
                               "#hud-quick-row",
                               "#hud-status",
                               ".shortcut-stack",
                               "#auto-supplies-bar",
                               "#hud-primary-action",
                               "#hud-cancel-action",
                               ".hud-autofarm",
                               "#hud-joystick",
                               "#hud-ring-slot-1",
                               "#hud-ring-slot-2",
                               "#hud-ring-slot-3",
                               "#hud-ring-slot-4",
                               "#hud-ring-slot-5",
                               "#hud-pet",
                               "#hud-nearby-targets",
                               ".hud-swim",
                               "#hud-loot",
                               "#hud-ring-profiles"}) {
    if (rig.Sees(selector)) blocks.emplace_back(selector, rig.Where(selector));
  }
  const Rect screen = rig.Where("#hud");
  for (const auto& [name, box] : blocks) {
    EXPECT_TRUE(box.x >= 0 && box.y >= 0 && box.MaxX() <= screen.width + 1 && box.MaxY() <= screen.height + 1) << name;
    // Comparing the names takes each pair once and keeps a block from being tested against itself.
    for (const auto& [other, otherBox] : blocks)
      EXPECT_FALSE(name < other && Overlap(box, otherBox) && !BelongTogether(name, other)) << name << ' ' << other;
  }
  if (!middleFree) return;
  // In the middle third of the screen, the top belongs to the target and the bottom to the shortcuts.
  const Rect middle{screen.width / 3, 80, screen.width / 3, screen.height - 200};
  // On 800 by 360 units the middle reaches from 267 to 533 across and from 80 to 240 down.
  for (const auto& [name, box] : blocks) EXPECT_FALSE(Overlap(box, middle)) << name;
}

// Width and height in pixels, and pixels per unit.
constexpr std::tuple<int, int, float> Screens[] = {{800, 360, 1},  {854, 480, 1},  {960, 540, 1},
                                                   {1024, 768, 1}, {1280, 720, 1}, {2400, 1080, 2.4f}};

// The blocks appear some frames after the commands. Each is awaited, or a measurement could miss
// it and pass.
void BeginFight(HudRig& rig) {
  for (const char* command : {"party 8", "pet", "effect 7011", "foe 60005", "target Белый", "drop 57 1250"})
    rig.Command(command);
  for (const char* block : {".party-member", "#hud-pet", ".player-effect", ".target", ".loot-entry"}) rig.See(block);
}

TEST(HudArrangement, NothingOverlapsOnAnyScreenForEitherHand) {
  HudRig rig({.graphics = Graphics::Offscreen, .sampleGame = true});
  // The states build on each other: loot is the fight with two more drops, and then the middle
  // need not be free.
  for (const std::string_view state : {"idle", "fight", "loot"}) {
    if (state == "fight") BeginFight(rig);
    if (state == "loot") {
      for (const char* more : {"drop 9102", "drop 9010 12"}) rig.Command(more);
    }
    for (const auto& [width, height, scale] : Screens) {
      for (const bool left : {false, true}) {
        SCOPED_TRACE(Concat(width, 'x', height, " left=", left, ' ', state));
        ControlSettings::leftHanded.Set(left);
        rig.Resize(width, height, scale);
        rig.Rebuild();
        ExpectApart(rig, /*middleFree=*/state != "loot");
        rig.ClientRig::Picture(Concat("hud-", width, 'x', height, left ? "-left-" : "-right-", state));
        // Shows that the setting took effect: for the left hand, the joystick lies to the right of
        // the primary action.
        EXPECT_EQ(rig.Where("#hud-joystick").x > rig.Where("#hud-primary-action").x, left);
      }
    }
  }
}

TEST(HudArrangement, NothingOverlapsWithSeveralRowsOfShortcutsAtAnyScale) {
  HudRig rig;
  for (const std::string_view state : {"idle", "fighting", "swimming"}) {
    if (state == "fighting") BeginFight(rig);
    if (state == "swimming") {
      rig.client.stores.world.Player()->movementMedium = WorldEntity::WaterMedium;
      rig.See("#hud-swim-down");
    }
    for (int rows = 1; rows <= 4; ++rows) {
      if (rows > 1) rig.Tap("#shortcut-add-row");
      std::set<std::string> seen;  // several scales end at the same number of units
      for (const auto& [width, height, scale] : Screens) {
        for (const float size : {0.75f, 1.f, 1.3f}) {
          for (const bool left : {false, true}) {
            ControlSettings::leftHanded.Set(left);
            InterfaceSettings::interfaceScale.Set(size);
            rig.Resize(width, height, scale);
            const Vec2 units = rig.Where("#hud").Size();
            const std::string what =
                Concat(state, ' ', rows, " rows, ", int(units.x), 'x', int(units.y), " left=", left);
            // The name of the case is also its key, so a layout of the same size in units, for the
            // same hand, is measured once.
            if (!seen.insert(what).second) continue;
            SCOPED_TRACE(what);
            rig.Rebuild();
            ExpectApart(rig, /*middleFree=*/false);
          }
        }
      }
    }
    // The next state has to begin as this one did, at the default scale and with one row: three
    // were added, so three are taken away.
    InterfaceSettings::interfaceScale.Set(InterfaceSettings::interfaceScale.defaultValue);
    rig.Rebuild();
    for (int rows = 4; rows > 1; --rows) rig.Tap("#shortcut-remove-row");
  }
}

TEST(HudArrangement, NoButtonOfTheTargetTheFisherOrTheLootIsCutAtAnyScale) {
  HudRig rig({}, SandboxOptions::AllInhabitants);
  for (const char* loot : {"drop 57 12500", "drop 9102", "drop 9010 12"}) rig.Command(loot);
  rig.Command("target Эйра");
  rig.Tap("#hud-target-menu");
  rig.See("#hud-target-block");
  // The player's id as the packet writer lays it out, so that the packet below names him.
  const std::string id = Hex(WireWriter().D(rig.client.stores.world.PlayerId()).Bytes());
  for (const char* language : {"en", "ru"}) {
    LocalizationService::SetLanguage(language);
    for (const auto& [width, height, scale] : Screens) {
      for (const float size : {0.75f, 1.f, 1.1f, 1.3f}) {
        SCOPED_TRACE(Concat(language, ' ', width, 'x', height, " at ", size));
        InterfaceSettings::interfaceScale.Set(size);
        rig.Resize(width, height, scale);
        rig.Rebuild();
        rig.Receive(Concat("fe 1e00", id, "00 00000000 00000000 00000000 00"));  // his line is cast
        ASSERT_TRUE(rig.Sees("#fishing-toggle") && rig.Sees("#hud-target-block") && rig.Sees(".loot-entry"));
        for (const char* block : {"#fishing-context", "#hud-target-social", "#hud-loot"})
          EXPECT_THAT(CutParts(rig.player.Get(block)), testing::IsEmpty());
      }
    }
  }
  InterfaceSettings::interfaceScale.Set(InterfaceSettings::interfaceScale.defaultValue);
}

TEST(HudArrangement, TheWholeMenuCanBeReachedWhereverTheToolbarIsAndHoweverLarge) {
  HudRig rig;
  HudArrangementStore& store = rig.hud.Editing().arrangement.store;
  for (const auto& [width, height, scale] : Screens) {
    rig.Resize(width, height, scale);
    const Rect screen = rig.Where("#hud");
    for (const float across : {0.f, 0.5f, 1.f}) {
      for (const float down : {0.f, 0.5f, 1.f}) {
        for (const float size : {1.f, 2.f}) {
          SCOPED_TRACE(Concat(width, 'x', height, " at ", across, ',', down, " size ", size));
          // The offset is a move from the toolbar's usual place. On a screen of 800 by 360 units,
          // across 0 and down 1 give -800 and 360; across 1 and down 0 leave it where it is.
          store.Save("moved", {{"toolbar", {.offset = screen.Size() * Vec2(across - 1, down), .scale = size}}});
          store.UseForAll("moved");
          rig.Rebuild();
          rig.Tap("#hud-global-menu");
          const Ref<ScrollView> list = rig.player.Get<ScrollView>("#hud-global-menu-scroll");
          const Rect menu = rig.Where("#hud-global-menu-panel");
          EXPECT_TRUE(menu.x > -1 && menu.y > -1 && menu.MaxX() < screen.width + 1 && menu.MaxY() < screen.height + 1);
          for (const Ref<Element>& entry : list->FindAll(".global-menu-item")) {
            // Entries beyond the edge of the list can't be tapped, so it is scrolled first. What
            // is picked at the middle of the entry must then be the entry or a part of it;
            // anything that covers it would be picked instead.
            list->Reveal(entry);
            rig.player.Frame();
            EXPECT_TRUE(entry->Contains(rig.player.GetPanel()->Pick(entry->PanelRect().Center()))) << entry->Name();
          }
          EXPECT_TRUE(rig.features.ui.joystickArea.IsEmpty() || !Overlap(rig.Where("#hud-joystick"), menu));
          // Closes the menu, so that the tap in the next round opens it.
          rig.Tap("#hud-global-menu");
        }
      }
    }
  }
}

TEST(HudLayer, WaitsUnderAWindowAndComesBackUnlessSomethingChanged) {
  HudRig rig;
  // This reference becomes null when the card is destroyed, which tells a HUD that was kept from
  // one that was built anew.
  const Ref<Element> card = rig.player.Get(".hero");
  rig.Open(GameWindowKind::Chat);
  EXPECT_EQ(rig.hud.layer.Decision(), "kept-hidden");
  EXPECT_FALSE(rig.Sees(".hero"));
  EXPECT_TRUE(rig.features.ui.joystickArea.IsEmpty());
  rig.Tap(".modal-close");
  EXPECT_EQ(rig.hud.layer.Decision(), "reused");
  EXPECT_TRUE(card && card->IsVisible());

  rig.Open(GameWindowKind::Chat);
  // Changed while the HUD is hidden, so it can't be used again as it is.
  ControlSettings::leftHanded.Set(true);
  rig.Tap(".modal-close");
  EXPECT_EQ(rig.hud.layer.Decision(), "scope state");
  EXPECT_FALSE(card);
  EXPECT_TRUE(rig.Sees(".hero"));

  rig.Open(GameWindowKind::Chat);
  rig.player.Get("#hud-chat")->Remove();
  rig.Tap(".modal-close");
  EXPECT_EQ(rig.hud.layer.Decision(), "chat-unbound");
  EXPECT_TRUE(rig.Sees("#hud-chat"));

  rig.Tap("#hud-global-menu");
  rig.Tap("#hud-exit");
  EXPECT_FALSE(rig.Sees(".hero"));
  rig.Tap(".modal-close");
  EXPECT_TRUE(rig.Sees(".hero"));

  rig.features.panel->Show(PanelTab::Inventory);
  rig.Settle();
  EXPECT_EQ(rig.features.document.hud->Count(), 0);
}

TEST(HudLayer, ANewTargetsCardLiesBelowTheOpenMenu) {
  HudRig rig{{}, /*inhabitants=*/12};
  rig.Command("target Эйра");
  rig.Tap("#hud-global-menu");
  const auto& actors = rig.client.stores.world.Entities();
  const auto other = std::ranges::find_if(actors, [](const auto& entry) { return entry.second->name == "Торвин"; });
  rig.ClientRig::Receive(packets::OwnTarget(other->first, 0));  // without waiting until the HUD is built anew
  EXPECT_LT(rig.player.Get("#hud-target")->Index(), rig.player.Root()->Find<GlobalMenuBar>()->Index());
}

TEST(HudLayer, LeavesTheKeysToTheWorld) {
  HudRig rig{{}, /*inhabitants=*/12};
  const auto expectNoFocus = [&rig] {
    const Ref<Element> focused = rig.player.GetPanel()->Focused();
    // The name is read only if the check fails, when there is a focused element.
    EXPECT_FALSE(focused) << focused->Name();
  };
  // The second member joins while the HUD already shows the first.
  for (const std::size_t others : {1, 2}) {
    rig.Command(Concat("party ", others));
    rig.Until([&] { return rig.player.Root()->FindAll(".party-member").size() == others; });
    rig.Settle();
    rig.player.PressKey(Key::Tab);
    expectNoFocus();
    rig.player.Tap(rig.player.Root()->FindAll(".party-member").back());
    expectNoFocus();
  }
}

TEST(HudLayer, TheChatsLineStaysWhileThePlayerTypesAlthoughOthersNeedItsRoom) {
  HudRig rig{{.graphics = Graphics::Offscreen, .width = 800, .height = 360}};
  rig.Command("party 1");
  rig.See("#hud-chat-input");
  rig.player.Tap("#hud-chat-input");
  // The effect comes while the line has the focus, and asks for room on a small screen. The line
  // has to stay and keep its focus.
  rig.Command("effect 7011 60");
  rig.See("#player-effect-7011");
  rig.Settle();
  EXPECT_TRUE(rig.player.Get("#hud-chat-input")->HasFocus());
}

TEST(HudLayer, AChatOfAnotherHeightStillFollowsNewLines) {
  HudRig rig{{.graphics = Graphics::Offscreen, .width = 800, .height = 360}};
  rig.Command("party 1");
  rig.Play(R"(tap #hud-global-menu
              tap #hud-menu
              tap #menu-hud-editor
              press #hud-edit-frame-chat
              release)");
  constexpr const char* Lines[] = {"Брам говорит, что его кузница не остынет до самой зимы, и это правда",
                                   "Волки за западными воротами бродят каждую ночь, берегись их, друг", "Короткая",
                                   "Паром отходит через десять секунд, кто со мной на остров за травами", "Последняя"};
  rig.Play("tap #hud-edit-height-more");
  for (int step = 0; step < 8; ++step) {
    // The bits of step say after which of the first three lines a frame runs. Step 5 is 101 in
    // binary: a frame after the first and the third, but none after the second. Eight steps cover
    // all mixtures of these three; the last two lines come without a frame between them in each
    // step.
    for (int i = 0; const char* line : Lines) {
      rig.ClientRig::Receive(packets::Chat({.channel = 0, .name = "Торвин", .text = line}));
      if (step >> i++ & 1) rig.player.Frame();  // others come in the same frame
    }
    rig.Settle();
    const std::vector<Ref<Element>> lines = rig.player.Get(".chat-scroll")->FindAll(".chat-line");
    EXPECT_TRUE(lines.back()->PanelRect().Overlaps(rig.Where(".chat-scroll"))) << step;
  }
}

TEST(HudLayer, OnAPhoneOneCanWriteInTheChatsLine) {
  // Set by prepare while the rig is being built, so it can be used as soon as that is done.
  ScriptedKeyboard* phones = nullptr;
  HudRig rig{{.graphics = Graphics::Offscreen, .width = 800, .height = 360, .prepare = [&](Device& device) {
                phones = &PutScripted<ScriptedKeyboard>(device.keyboard);
              }}};
  ScriptedKeyboard& keyboard = *phones;
  keyboard.area = {0, 0, 800, 190};
  rig.See("#hud-chat-input");
  rig.Settle();
  rig.player.Tap("#hud-chat-input");
  rig.Until([&] { return keyboard.state == KeyboardState::Open; });
  keyboard.Type("привет");
  const Ref<ui::TextField> line = rig.player.Get<ui::TextField>("#hud-chat-input");
  rig.Until([&] { return line->Value() == "привет"; });
  rig.Settle();
  EXPECT_EQ(keyboard.state, KeyboardState::Open);
  // The keyboard takes 190 of the 360, which leaves 170 above it.
  EXPECT_LE(rig.Where("#hud-chat-input").MaxY(), 170);
  EXPECT_TRUE(rig.features.ui.joystickArea.IsEmpty());
  rig.ClientRig::Picture("hud-phone-writing");

  // A second member makes the HUD build itself anew in the middle of typing. The text so far and
  // the open keyboard have to pass over to the new field, so that "!" is added to what was there.
  const int builds = rig.hud.layer.BuildCount();
  rig.Command("party 2");
  rig.Until([&] { return rig.hud.layer.BuildCount() > builds; });
  rig.Settle();
  ASSERT_EQ(keyboard.state, KeyboardState::Open);
  keyboard.Type("!");
  rig.Until([&] { return rig.player.Get<ui::TextField>("#hud-chat-input")->Value() == "привет!"; });

  // The tap that sends the text also puts the keyboard away.
  rig.player.Press("#hud-chat-send");
  // The finger stays down for some frames, in which the layout may change under it; the release
  // must still send.
  for (int frame = 0; frame < 5; ++frame) rig.player.Frame();
  rig.player.Release();
  rig.Until([&] { return rig.player.Get<ui::TextField>("#hud-chat-input")->Value().empty(); });
  rig.Until([&] { return !rig.features.document.hud->HasClass("hud-chat-writing"); });
}

TEST(HudLayer, OnAPhoneAnAmountOrAMacroIsInSightWhileItIsTyped) {
  ScriptedKeyboard* phones = nullptr;
  HudRig rig{{.width = 800, .height = 360, .prepare = [&](Device& device) {
                phones = &PutScripted<ScriptedKeyboard>(device.keyboard);
              }}};
  ScriptedKeyboard& keyboard = *phones;
  keyboard.area = {0, 0, 800, 190};
  // Taps a field, waits for the keyboard and checks that the field ends above it, within 170, and
  // doesn't reach below a scrolled view that it lies in. The keyboard is closed again, so the next
  // field starts from the same state.
  const auto type = [&](const char* name) {
    rig.See(name);
    rig.Tap(name);
    rig.Until([&] { return keyboard.state == KeyboardState::Open; });
    rig.Settle();
    const Ref<ui::TextField> field = rig.player.Get<ui::TextField>(name);
    EXPECT_LE(field->PanelRect().MaxY(), 170) << name;
    if (const Ref<ui::ScrollView> view = field->Closest<ui::ScrollView>())
      EXPECT_LE(field->PanelRect().MaxY(), view->PanelRect().MaxY()) << name;
    keyboard.Close();
    rig.Settle();
  };
  rig.Command("give 1539 30");
  rig.features.panel->Show(PanelTab::Inventory);
  rig.Settle();
  rig.Tap(".item-of-1539");
  type("#inventory-item-detail-quantity");
  rig.Tap("#tooltip-close");
  rig.features.panel->Show(PanelTab::Macros);
  rig.Settle();
  rig.Tap("#macro-create");
  type("#macro-line-1");
}

TEST(HudLayer, TheOldestLineThatCameUnderAWindowIsMarked) {
  HudRig rig;
  // There must be a single mark after the second window too, so the first has to go.
  for (const std::string text : {"раз", "два"}) {
    rig.Open(GameWindowKind::Mail);
    for (const std::string& line : {text, text + " и"})
      rig.Receive(packets::Chat({.objectId = 8, .name = "Эйра", .text = line, .playerSpeaker = true}));
    rig.Tap(".modal-close");
    const std::vector<Ref<Element>> marked = rig.player.Root()->FindAll(".chat-unread-start");
    ASSERT_EQ(marked.size(), 1u);
    // Tells the two lines apart: "раз и" does not end with "раз".
    EXPECT_THAT(RefAs<Label>(marked[0])->Text(), testing::EndsWith(text));
  }
}

TEST(WorldCamera, RestsBehindAnErrorButNotWhileReconnecting) {
  HudRig rig;
  const auto draws = [&] {
    rig.player.Frame();
    return rig.features.view.Orbit().View().IsEnabled();
  };
  EXPECT_TRUE(draws());
  rig.client.worldLoadError = "no ground";
  EXPECT_FALSE(draws());
  rig.client.reconnecting = true;
  EXPECT_TRUE(draws());
  rig.client.reconnecting = false;
  rig.client.worldLoadError.clear();
  EXPECT_TRUE(draws());
}

TEST(HudArrangement, ASkillOfTheRingThatIsPutBesideThePartyLeavesItWhereItIs) {
  HudRig rig;
  rig.Command("party 3");
  rig.See(".party-member");
  rig.hud.Editing().OpenHudEditor();
  rig.See("#hud-edit-frame-ring1");
  const Rect party = rig.Where("#hud-party-list");
  const Vec2 beside(party.MaxX() + 60, party.y + 10);
  // An offset counts from where the block stands, so it is the wanted place less the present one.
  rig.hud.Editing().SetHudDraft("ring1", {.offset = beside - rig.Where("#hud-ring-slot-1").Position()});
  rig.Settle();
  EXPECT_NEAR(rig.Where("#hud-ring-slot-1").x, beside.x, 2);
  EXPECT_EQ(rig.Where("#hud-party-list").Position(), party.Position());
}

TEST(HudEditor, AMovedListOfTargetsIsStillThereAfterAWindow) {
  HudRig rig({}, SandboxOptions::AllInhabitants);
  rig.Command("teleport pasture");
  rig.See("#hud-nearby-target-0");
  const float before = rig.Where("#hud-nearby-targets").x;
  rig.hud.Editing().OpenHudEditor();
  rig.See("#hud-edit-frame-nearby");
  const Vec2 from = rig.Where("#hud-edit-frame-nearby").Center();
  // A drag of 200 to the left. It is checked twice below: after saving, and after a window has
  // hidden the HUD.
  rig.player.Drag(from, from - Vec2(200, 0));
  rig.Tap("#hud-edit-to-save");
  rig.Type("#hud-edit-name", "Бой");
  rig.Tap("#hud-edit-for-one");
  rig.Tap("#hud-edit-confirm");
  rig.See("#hud-nearby-target-0");
  rig.Settle();
  EXPECT_NEAR(rig.Where("#hud-nearby-targets").x, before - 200, 4);
  rig.Open(GameWindowKind::Friends);
  rig.Tap("#window-close");
  rig.See("#hud-nearby-target-0");
  rig.Settle();
  EXPECT_NEAR(rig.Where("#hud-nearby-targets").x, before - 200, 4);
}

TEST(HudEditor, AMovedBlockStaysOnlyWhenItIsSaved) {
  HudRig rig;
  const Rect before = rig.Where(".hero");
  const auto moveHero = [&] {
    rig.hud.Editing().OpenHudEditor();
    rig.See("#hud-edit-frame-hero");
    const Vec2 from = rig.Where("#hud-edit-frame-hero").Center();
    // The editor rounds the move: 301 by 99 lands on 300 by 100.
    rig.player.Drag(from, from + Vec2(301, 99));
    rig.Settle();
    EXPECT_EQ(rig.Where(".hero").Position(), before.Position() + Vec2(300, 100));
  };
  moveHero();
  EXPECT_TRUE(rig.Sees(".hud-demo"));
  rig.Tap("#hud-edit-leave");
  EXPECT_EQ(rig.Where(".hero").Position(), before.Position());

  moveHero();
  EXPECT_FALSE(rig.Sees("#hud-edit-hide-toolbar")) << "nobody would find back";
  rig.Tap("#hud-edit-hide-joystick");
  rig.Tap("#hud-edit-to-save");
  rig.Type("#hud-edit-name", "  Бой ");
  rig.Tap("#hud-edit-for-one");
  rig.Tap("#hud-edit-confirm");
  EXPECT_FALSE(rig.Sees("#hud-edit-layer"));
  EXPECT_EQ(rig.Where(".hero").Position(), before.Position() + Vec2(300, 100));
  EXPECT_TRUE(rig.features.ui.joystickArea.IsEmpty());

  // Read from the preferences again, so this shows what was stored and not what the HUD holds. The
  // name has lost the spaces that were typed round it, and character 1 gets no arrangement from
  // it.
  const HudArrangementStore stored = HudArrangementStore::Load();
  EXPECT_EQ(stored.BoundTo(rig.client.stores.world.PlayerId()), "Бой");
  EXPECT_EQ(stored.Active(1), nullptr);
}

TEST(HudEditor, WhoSavesForOneCharacterChangesNoOther) {
  HudRig rig;
  HudArrangementStore& store = rig.hud.Editing().arrangement.store;
  store.Save("Общий", {{"chat", {.offset = {40, 40}}}});
  store.UseForAll("Общий");
  rig.hud.Editing().OpenHudEditor();
  rig.See("#hud-edit-reset-all");
  // He clears everything while the profile in use is the one for all. Saving for one has to make a
  // profile of his own: "Общий" keeps its one offset, and his is there but empty.
  rig.Tap("#hud-edit-reset-all");
  rig.Tap("#hud-edit-to-save");
  rig.Tap("#hud-edit-for-one");
  rig.Tap("#hud-edit-confirm");
  EXPECT_EQ(store.Find("Общий")->offsets.size(), 1u);
  EXPECT_TRUE(store.Active(rig.client.stores.world.PlayerId())->offsets.empty());

  // Nor when others use even the profile that bears his name.
  store.UseForAll(rig.client.stores.world.Player()->name);
  rig.hud.Editing().OpenHudEditor();
  rig.See("#hud-edit-to-save");
  rig.Tap("#hud-edit-to-save");
  rig.Tap("#hud-edit-for-one");
  // Confirming would change a profile that others use, so the button is off.
  EXPECT_FALSE(rig.Enabled("#hud-edit-confirm"));
}

TEST(HudEditor, AHandleKeepsTheOppositeSideInPlace) {
  const BlockShape shape{{100, 100, 200, 100}, {100, 100, 200, 100}};
  // The top left corner is pulled out by 100 and 50: 200 by 100 becomes 300 by 150, a scale of
  // 1.5. The offset of -100, -50 keeps the bottom right corner at 300, 200.
  const HudPlacement zoomed = HudGrab{HudGrip::Zoom, {-1, -1}, {}, shape}.After({-100, -50}, 4);
  EXPECT_EQ(std::tuple(zoomed.scale, zoomed.offset), std::tuple(1.5f, Vec2(-100, -50)));
  // The left side is pushed 900 to the right, far past the right one. The width stops at half, 100
  // units, and the offset of 100 keeps the right side at 200 + 100 = 300.
  const HudPlacement narrowed = HudGrab{HudGrip::StretchX, {-1, 0}, {}, shape}.After({900, 0}, 4);
  EXPECT_EQ(std::tuple(narrowed.width, narrowed.offset), std::tuple(0.5f, Vec2(100, 0)));
  EXPECT_EQ(HudSizeText({.scale = 1.2f, .width = 1.5f, .opacity = 0.7f}), "120% · 150×100% · прозрачность 30%");
}

TEST(HudArrangementStore, RoundsWhatItSavesAndHasRoomForTwenty) {
  HudArrangementStore store = HudArrangementStore::Load();
  ASSERT_TRUE(
      store.Save("A", {{"chat", {.offset = {10.5f, 11.5f}, .scale = 1.125f}}, {"map", {.offset = {0.05f, 0.05f}}}}));
  // Halves go to the even neighbour: 10.5 becomes 10, 11.5 becomes 12 and 1.125 becomes 1.12. The
  // map's move of 0.05 rounds to nothing, so it isn't stored at all and the list ends after the
  // chat.
  EXPECT_THAT(
      Prefs().GetText("mobile.hud.arrangement.v1"),
      HasSubstr(R"("offsets":[{"key":"chat","x":10.0,"y":12.0,"s":1.12,"w":1.0,"h":1.0,"a":1.0,"hidden":false}])"));
  // With "A" these make twenty, so a new name is refused, while saving "A" again replaces it and
  // needs no room.
  for (int i = 1; i < 20; ++i) ASSERT_TRUE(store.Save(Concat(i), {}));
  EXPECT_FALSE(store.Save("one more", {}));
  EXPECT_FALSE(store.Save("  ", {}));
  EXPECT_TRUE(store.Save("A", {}));

  store.UseForAll("A");
  store.UseForCharacter(7, "");
  EXPECT_EQ(store.Active(7), nullptr);
  // std::nullopt takes away the character's own choice, and he follows the one for all again.
  store.UseForCharacter(7, std::nullopt);
  EXPECT_EQ(store.Active(7), store.Find("A"));
  store.Delete("A");
  EXPECT_EQ(store.AllCharacters(), "");
}

TEST(HudArrangementStore, KeepsWhatAnotherClientSavesMeanwhile) {
  const support::TempFolder folder;
  Prefs().Open(folder / "preferences.json");
  HudArrangementStore store = HudArrangementStore::Load();
  ASSERT_TRUE(store.Save("ours", {}));
  // The file must hold "ours" before it is altered behind the store's back. Save then has to read
  // it again before it writes, or "theirs" would be lost.
  Prefs().Flush();
  folder.Write("preferences.json", Replace(folder.ReadText("preferences.json"), "ours", "theirs"));
  ASSERT_TRUE(store.Save("new", {}));
  EXPECT_TRUE(store.Find("theirs") && store.Find("new"));
}

TEST(HudArrangementStore, ReadsOldAndDamagedDocuments) {
  Prefs().Set(
      "mobile.hud.arrangement.v1",
      R"({"all":"old","profiles":[{"name":"old","offsets":[{"key":"map","s":0.65,"a":0.05},{"key":"hero","s":3}]}]})");
  const HudArrangementStore old = HudArrangementStore::Load();
  const HudPlacements read = HudArrangementStore::Placements(old.Active(1), *HudLayout::Default());
  // Values out of range are changed on reading: 0.65 becomes 1 and 0.05 becomes 0.1 for the map,
  // and 3 becomes 2 for the hero.
  EXPECT_EQ(std::tuple(read.at("map").scale, read.at("map").opacity, read.at("hero").scale), std::tuple(1, 0.1f, 2));
  for (const char* damaged : {"", "{\"profiles\":", "[]", "{\"profiles\":7}"}) {
    Prefs().Set("mobile.hud.arrangement.v1", damaged);
    EXPECT_TRUE(HudArrangementStore::Load().Profiles().empty());
  }
}

TEST(HudSkin, TheSampleGameDeliversOne) {
  HudRig rig({.sampleGame = true});
  rig.Until([&] { return rig.hud.state.skin->Remote(); });
  rig.Settle();
  EXPECT_THAT(rig.hud.state.skin->source, testing::StartsWith("hud#"));
  EXPECT_TRUE(rig.Sees(".hero") && rig.Sees("#knob"));
}

TEST(HudSkin, ADamagedBundleIsRefused) {
  HudRig rig;
  const auto text = [](std::string_view words) { return Bytes(words.begin(), words.end()); };
  // Packs the entries, opens them as a skin and returns the text of the error, or an empty string
  // if the bundle was accepted. Frames have to run until the task has ended; Wait then throws what
  // it failed with.
  const auto refusal = [&](std::vector<ZipSource> entries) {
    WriteZip(rig.folder.Path() / "skin", entries);
    Task opening = HudSkin::OpenBundle(rig.folder.Path() / "skin", HudLayout::Default(), "hud#1", {});
    rig.Until([&] { return opening.IsCompleted(); });
    try {
      opening.Wait();
    } catch (const Error& error) {
      return std::string(error.what());
    }
    return std::string();
  };
  const ZipSource about{"bundle.json", text(R"({"format":1,"engine":"1.0"})")};
  const ZipSource stick{"HudJoystick.xml", text("<box/>")}, slot{"HudActionSlot.xml", text("<box/>")};
  // In turn: no bundle.json, then no HudJoystick.xml, then a style property that doesn't exist;
  // the last bundle is whole.
  EXPECT_EQ(refusal({stick}), "HUD bundle is not loadable by this APK");
  EXPECT_EQ(refusal({about, {"HudSkin.css", {}}, slot}), "HUD bundle lacks required skin assets");
  EXPECT_THAT(refusal({about, {"HudSkin.css", text(".a { colour: red; }")}, stick, slot}), HasSubstr("HudSkin"));
  EXPECT_EQ(refusal({about, {"HudSkin.css", {}}, stick, slot}), "");
}

TEST(GlobalMenuBar, AHeldEntryIsDraggedToAnotherCategoryAndStaysThere) {
  HudRig rig;
  // A stored layout may hold names and parts that the menu can't use. It must still show the
  // entries it knows in the stored order, and hud-gone has to survive the next save.
  Prefs().Set("mobile.menu.layout", "character:hud-book,hud-gone,hud-bag;;nonsense");
  rig.Rebuild();
  rig.Tap("#hud-global-menu");
  EXPECT_LT(rig.Where("#hud-book").x, rig.Where("#hud-bag").x);
  rig.player.Press("#hud-bag");
  rig.See("#global-menu-ghost");
  // A little left of the middle of hud-exit, so that the entry lands before it.
  rig.player.Move(rig.Where("#hud-exit").Center() - Vec2(10, 0));
  rig.player.Release();
  rig.Settle();
  // The release ends a drag and must not count as a tap, which would open a panel.
  EXPECT_FALSE(rig.features.panel->IsOpen());
  EXPECT_EQ(rig.player.Get("#hud-bag")->Parent()->Name(), "hud-global-menu-system-items");
  EXPECT_THAT(Prefs().GetText("mobile.menu.layout"),
              testing::AllOf(testing::StartsWith("character:hud-book,hud-gone,"), HasSubstr("hud-bag,hud-exit")));

  rig.Tap(".hero-name");
  EXPECT_FALSE(rig.Sees("#hud-exit"));
}

}  // namespace
}  // namespace orvessa
