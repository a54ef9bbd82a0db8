/*
 * Checks what the client settles at its start, namely display scale, font and data folder, and
 * then how the controller enters and leaves a world. The Controller fixture signs in through the
 * real screens into an open world that the tests can alter. From there they disconnect, walk or
 * feed in packets, and look at the session, the stores and the log. EnterWorld has to come first
 * in each of those tests.
 */
#include <gmock/gmock.h>

#include "engine/draw/fonts.h"
#include "sandbox/packets/inventory_packets.h"
#include "state/messages/chat.h"
#include "support/client/client_rig.h"
#include "support/client/open_world.h"
#include "ui/shell/display_scale.h"

namespace orvessa {
namespace {

TEST(DisplayScale, FollowsTheKindOfDisplay) {
  // Columns are phone, dpi, window height and expected scale. Where a phone knows its dpi, the
  // scale is dpi / 160: 420 gives 2.625 and 64 gives 0.4. Elsewhere both values count: at a height
  // of 1080, 96 dpi gives 1.5 and 200 dpi gives 2. A dpi of 0 stands for an unknown one.
  const std::tuple<bool, float, int, float> table[] = {
      {false, 0, 600, 1.25f},    {false, 0, 200, 0.5f}, {true, 0, 200, 0.5f},    {true, 64, 200, 0.4f},
      {true, 420, 1080, 2.625f}, {false, 93, 720, 1},   {false, 96, 1080, 1.5f}, {false, 200, 720, 1.5f},
      {false, 200, 1080, 2},     {false, 192, 400, 1}};
  for (const auto& [phone, dpi, height, scale] : table)
    EXPECT_FLOAT_EQ(DisplayScale({.isPhone = phone, .height = height, .dpi = dpi}), scale) << dpi << " " << height;
}

TEST(InterfaceFont, IsTheOneThatTheApplicationNames) {
  std::shared_ptr<const Font> font;
  ClientRig rig({.configureHost = [&](HostConfiguration& host) {
    host.ConfigureFont(font = Engine::Current().fonts.Load(std::array{std::string("Fonts/NotoSans-Bold")}, {}));
  }});
  // Compares pointers, so it must be the very font object that was handed over, not an equal one.
  EXPECT_EQ(rig.features.document.version->Resolved(style::Font), font);
}

TEST(DataFolder, IsNobodyElsesUnlessItWasThereBefore) {
  namespace fs = std::filesystem;
  const support::TempFolder folder;
  fs::create_directory(folder / "present");
  // Set explicitly, because the rights that create_directory gives depend on the umask of the
  // process. A folder that was there keeps its 0755; one that the client creates is closed to
  // others.
  fs::permissions(folder / "present", fs::perms(0755));
  for (const auto& [name, rights] : {std::pair("present", 0755), std::pair("new", 0700)}) {
    ClientRig rig({.dataFolder = folder / name});
    EXPECT_EQ(fs::status(folder / name).permissions(), fs::perms(rights)) << name;
  }
}

class Controller : public testing::Test {
 protected:
  void EnterWorld() {
    rig.Play("tap #auth-login\ntext devyard\ntap #auth-enter\ntap .lobby-enter");
    // Waits for more than one entity, so that a test which expects the store to be emptied has
    // something to see vanish.
    rig.Until([&] { return rig.client.InWorld() && rig.client.stores.world.Entities().size() > 1; });
  }

  // Declared before the rig, which takes its address: members are built in this order and
  // destroyed in reverse.
  OpenWorld world;
  ClientRig rig{{.world = &world}};
};

TEST_F(Controller, AStepOfADisconnectThatFailsStopsNoOther) {
  EnterWorld();
  // A second owner of the session. The client drops its own pointer during the disconnect, and the
  // stage is still asked for afterwards.
  const std::shared_ptr<GameSession> session = rig.client.session;
  // Makes one step of the disconnect throw. It must be logged once, while the session, the world
  // and the stores are cleared all the same.
  const auto failing = rig.client.worldEntry.emplace().Token().OnCancel([] { throw DataError("stuck"); });
  rig.app.Client().Disconnect({});

  EXPECT_EQ(rig.log.Count("cancel world entry failed: DataError: stuck"), 1);
  EXPECT_EQ(session->Stage(), SessionStage::Disconnected);
  EXPECT_FALSE(rig.client.session || world.open || rig.client.stores.world.Player());
  // Now there is no session left to end, and the login screen must still come up.
  rig.app.Client().Disconnect({});
  rig.Play("see #auth-login");
}

TEST_F(Controller, ADisconnectKeepsWhatItIsAskedToKeep) {
  EnterWorld();
  rig.app.Client().Disconnect({.session = true, .world = true});
  EXPECT_EQ(rig.client.Stage(), SessionStage::InWorld);
  EXPECT_TRUE(world.open);
  // The session and the world stay, but what the stores knew of the world's entities goes
  // regardless.
  EXPECT_TRUE(rig.client.stores.world.Entities().empty());
}

TEST_F(Controller, WhoComesToTheEdgeOfTheWorldIsToldWhyHeStops) {
  EnterWorld();
  world.ground.unavailable = "Дальше ещё ничего нет";
  rig.Play("hold W\n see Дальше ещё ничего нет");
}

TEST_F(Controller, TheOwnCharacterWearsWhatTheInventorySays) {
  EnterWorld();
  WorldStores& stores = rig.client.stores;
  rig.Play("sandbox say 0 готово");  // this line arrives after all packets about his gear
  rig.Until([&] {
    return std::ranges::any_of(stores.chat.Messages(), [](const auto& line) { return line->text == "готово"; });
  });
  constexpr int weapon = 7;
  // Puts an equipment packet straight into the client, runs one frame, and returns the item shown
  // in the weapon slot with the second augmentation.
  const auto wear = [&](std::vector<EquippedSlot> worn) {
    rig.features.packets.ApplyWorldPacket({packets::Equipment(stores.world.PlayerId(), worn)});
    rig.player.Frame();
    return std::tuple(stores.world.Player()->equipment->Effective(weapon), stores.world.Player()->weaponVariation2);
  };
  // The visual item 30 wins over the display item 20.
  EXPECT_EQ(wear({{.index = weapon, .objectId = 1, .displayItemId = 20, .augmentation2 = 5, .visualItemId = 30}}),
            std::tuple(30, 5));
  // An empty slot must reset both values; nothing of the previous weapon may linger.
  EXPECT_EQ(wear({{.index = weapon}}), std::tuple(0, 0));
}

}  // namespace
}  // namespace orvessa
