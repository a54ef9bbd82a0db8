/*
 * Checks what the player is told and asked on the way out: the report of a visit's gains, the
 * window that leads to the lobby or out of the game, and the prompt that Escape opens outside the
 * world. SessionReport is fed packets directly through a PacketChain. The window and the prompt
 * are driven through a rig, with faults armed on the Return step to make the server refuse or stay
 * silent. UntilQuit ends the tests that really close the game.
 */
#include <gtest/gtest.h>

#include "entry_rig.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

InventoryItem Item(int objectId, int itemId, std::int64_t count, std::uint8_t type = 0) {
  return {.objectId = objectId, .itemId = itemId, .count = count, .type = type};
}

Bytes Got(const InventoryItem& item) { return packets::InventoryUpdate({{ItemChange::Added, item}}); }

Bytes ExperienceIs(int playerId, std::int64_t value) {
  return packets::StatusUpdate(playerId, {{StatusAttribute::Experience, value}});
}

// Step returns false once the engine is to stop, and that ends the rig's loop.
void UntilQuit(ClientRig& rig) {
  rig.Until([&] { return !rig.engine.Step(); });
}

TEST(SessionReport, CountsGainsOnlyAndNothingThatWasThereBefore) {
  ManualClock clock;
  ClientState client(clock);
  SessionReport report(client);
  PacketChain chain;
  client.stores.Join(chain);
  chain.Set(PacketObserver::ExitReport, [&](const WorldPacket& packet) { report.ObserveExitReport(packet.bytes); });
  WorldEntity hero(7);
  hero.name = "Мирта";
  hero.level = 1;
  hero.characterStats.experience = 1000;
  const Bytes selected = packets::CharacterSelected(hero, 0);
  WireReader reader(ByteSpan(selected).subspan(1));
  client.stores.world.Selected(reader);
  report.Begin();

  const struct {
    Bytes packet;
    // Running totals after the packet, not what the packet itself adds.
    std::int64_t experience, ostra, trophies;
  } steps[] = {
      {Got(Item(1, 100, 5)), 0, 0, 0},  // before the first list
      {Got(Item(1, 100, 8)), 0, 0, 0},
      {packets::ItemListStart(1), 0, 0, 0},
      {packets::ItemList({Item(1, 100, 10)}), 0, 0, 0},
      {packets::QuestItemList({Item(2, 200, 4, InventoryItem::QuestItemType)}), 0, 0, 0},
      {packets::Currency(500, 1), 0, 0, 0},
      {Got(Item(1, 100, 13)), 0, 0, 3},
      {Got(Item(1, 100, 6)), 0, 0, 3},  // sold
      {Got(Item(1, 100, 7)), 0, 0, 4},
      {Got(Item(3, 57, 900)), 0, 0, 4},  // money is no trophy
      {packets::Currency(900, 2), 0, 400, 4},
      {packets::Currency(100, 2), 0, 400, 4},
      {packets::Currency(150, 2), 0, 450, 4},
      {ExperienceIs(7, 1250), 250, 450, 4},
      {ExperienceIs(7, 900), 250, 450, 4},  // died
      {ExperienceIs(7, 1000), 350, 450, 4},
  };
  // A total grows by the rise over the last amount seen, and a fall just lowers that mark.
  // Trophies: 10 to 13 adds 3, the sale down to 6 adds nothing, 6 to 7 makes 4. Money: 500 is the
  // start, 900 adds 400, 100 adds nothing, 150 adds 50. Experience starts at the hero's 1000, so
  // 1250 adds 250, and 900 to 1000 adds 100 more.
  for (int i = 0; const auto& [packet, experience, ostra, trophies] : steps) {
    chain.ApplyWorldPacket({packet});
    EXPECT_EQ(std::tuple(report.Experience(), report.Ostra(), report.Trophies()),
              std::tuple(experience, ostra, trophies))
        << "step " << i++;
  }

  clock.Advance(90);
  EXPECT_EQ(report.Seconds(), 90);
  report.ClearExitCounters();
  // Clearing keeps the last amount seen: from 150 to 160 is 10, not 160.
  chain.ApplyWorldPacket({packets::Currency(160, 2)});
  EXPECT_EQ(std::tuple(report.Experience(), report.Ostra(), report.Trophies(), report.Seconds()),
            std::tuple(0, 10, 0, 0));
}

TEST(ExitWindow, ReportsTheVisitAndLeadsBackToTheLobby) {
  EntryRig rig;
  rig.Enter();
  rig.OpenExitWindow();
  EXPECT_EQ(rig.player.Text("#exit-report-ostra"), "0");
  // Added to the present purse, since a Currency packet carries the whole amount and not the gain.
  rig.servers.Send(packets::Currency(rig.client.stores.inventorySkills.Ostra() + 12500, 1));
  rig.Until([&] { return rig.player.Text("#exit-report-ostra") == "12\u00a0500"; });
  rig.Play("tap #exit-report-reset");
  EXPECT_EQ(rig.player.Text("#exit-report-ostra"), "0");

  rig.Play("key Escape\n gone #exit-game-window");
  EXPECT_FALSE(rig.Sees("#close-game-confirmation"));
  rig.OpenExitWindow();
  rig.Play("tap #exit-to-lobby\n see .lobby-enter\n gone #exit-game-window");
  EXPECT_FALSE(rig.world.open || rig.client.stores.world.Player());
  EXPECT_EQ(rig.features.exit.report.Seconds(), 0);

  // The purse arrives anew on the second entry, yet it is a starting amount and no gain.
  rig.Enter();
  EXPECT_FALSE(rig.Sees("#exit-game-window"));
  EXPECT_EQ(rig.features.exit.report.Ostra(), 0);
}

TEST(ExitWindow, NamesDaysOnlyWhenThereAreSome) {
  ManualClock clock;
  ClientRig rig({.clock = &clock});
  rig.features.exit.report.Begin();
  // The clock runs on between the two: 86,399 s is one second short of a day, and 3,901 more make
  // 90,300 s, which is 1 day, 1 hour and 5 minutes.
  for (const auto& [seconds, text] : {std::pair(86'399, "23 ч. 59 мин."), {3'901, "1 д. 1 ч. 5 мин."}}) {
    clock.Advance(seconds);
    rig.features.document.modal->Clear();
    rig.features.exit.BuildExitWindow(rig.features.document.modal);
    EXPECT_EQ(rig.player.Text("#exit-report-time"), text);
  }
}

TEST(ExitWindow, WaitsForTheServerWhichMayRefuse) {
  EntryRig rig;
  rig.Enter();
  rig.OpenExitWindow();
  rig.servers.Fail(SandboxStep::Return, SandboxFault::Refuse());
  rig.Play("tap #exit-quit\n see Завершите бой");
  EXPECT_TRUE(rig.Enabled("#exit-quit") && rig.Enabled("#exit-to-lobby") && rig.client.InWorld());

  rig.servers.Fail(SandboxStep::Return, SandboxFault::Silence());
  // While the answer is awaited, Escape leaves the window up with both exits disabled, and the
  // message of the earlier refusal is gone.
  rig.Play("tap #exit-quit\n see Ожидание ответа сервера\n key Escape");
  EXPECT_FALSE(rig.Enabled("#exit-quit") || rig.Enabled("#exit-to-lobby") || rig.Sees(".modal-close"));
  EXPECT_FALSE(rig.Sees("Завершите бой"));

  const auto session = rig.client.session;
  // The refused request was the first and the silent one is the second; the server resumes after
  // it has received that one.
  rig.Until([&] { return rig.servers.Reached(SandboxStep::Return) == 2; });
  rig.servers.Resume();
  UntilQuit(rig);
  EXPECT_EQ(session->Stage(), SessionStage::Disconnected);
}

TEST(ExitWindow, TheSandboxIsLeftWithoutAsking) {
  OpenWorld world;
  ClientRig rig({.world = &world});
  SubmitCredentials(rig, Deployment::Current().sandboxAccessWord, "");
  rig.Play("tap .lobby-enter");
  rig.Until([&] { return rig.client.InWorld(); });
  // Opens the window by its flag; the dirty mark makes the interface build it.
  rig.features.ui.open.exitWindow = rig.features.ui.toolkitDirty = true;
  rig.Play("tap #exit-to-lobby\n see #auth-login");
  EXPECT_EQ(rig.features.sandbox.Servers()->Reached(SandboxStep::Return), 0);
}

TEST(CloseGamePrompt, BackOpensAndClosesItAndOnlyItsButtonQuits) {
  ClientRig rig;
  for (const char* dismissal : {"key Escape", "tap #close-game-cancel", "tap .modal-close"}) {
    rig.Play(Concat("key Escape\n see Закрыть игру?\n", dismissal));
    rig.player.Wait(0.1);
    EXPECT_FALSE(rig.Sees("#close-game-confirmation")) << dismissal;
  }

  // One press does one thing: here it closes the list.
  rig.Play("tap Настройки\n tap #auth-language\n see .drop-down-list\n key Escape\n gone .drop-down-list");
  EXPECT_FALSE(rig.Sees("#close-game-confirmation"));

  rig.Play("key Escape\n see #close-game-confirm");
  // Sent straight to the button; the steps that follow belong to UntilQuit, which expects one of
  // them to return false.
  rig.player.Get("#close-game-confirm")->Send<Click>();
  UntilQuit(rig);
}

TEST(CloseGamePrompt, BackBelongsToTheKeyboardWhileThatIsUp) {
  ClientRig rig({.prepare = [](Device& device) { PutScripted<ScriptedKeyboard>(device.keyboard); }});
  rig.Play("tap #auth-login");
  rig.Until([&] { return rig.engine.device.keyboard->State() == KeyboardState::Open; });
  rig.player.PressKey(Key::Escape);
  EXPECT_FALSE(rig.features.ui.closeGamePrompt);
}

TEST(CloseGamePrompt, TheWorldClosesIt) {
  EntryRig rig;
  rig.HoldOnLoadingScreen();
  rig.Play("key Escape\n see #close-game-confirmation");
  // Letting the world finish takes the prompt down, and Escape inside the world must not bring it
  // back.
  rig.world.held = false;
  rig.Play("gone #close-game-confirmation\n key Escape");
  EXPECT_FALSE(rig.features.ui.closeGamePrompt);
}

}  // namespace
}  // namespace orvessa
