/*
 * Cuts the connection to the sandbox servers at chosen moments and checks where the player ends
 * up. Each case is a lambda run on a fresh rig. In the world, the client must reconnect by itself
 * and return with the same character; on the way in or out, it must fall back to the sign-in
 * screen with a message. Some cases cut at once through Cut, others arm a fault on a step and then
 * do what reaches that step.
 */
#include <gtest/gtest.h>

#include <thread>

#include "entry_rig.h"
#include "session/senders/movement_senders.h"

namespace orvessa {
namespace {

// The player has been in the world with the first of his characters, and now chooses the second.
struct SecondChoice : EntryRig {
  // One round into the world and back comes first, so the second choice differs from the character
  // last played.
  SecondChoice() {
    Enter();
    Leave("#exit-to-lobby");
    Play(Concat("see .lobby-enter\n tap ", client.characters->at(1).name));
  }
  void Leave(std::string_view button) {
    OpenExitWindow();
    Play(Concat("tap ", button));
  }
  // Cuts the connections, and waits without frames until the session has noticed.
  void Cut() {
    // A copy of the pointer, so that the loop watches the session that was cut even if the client
    // takes another.
    const std::shared_ptr<GameSession> session = client.session;
    servers.CutConnections();
    while (session->Stage() != SessionStage::Failed) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  bool InWorldAs(int row) const {
    return client.InWorld() && !client.busy && !client.reconnecting &&
           client.stores.world.Player()->name == client.characters->at(row).name;
  }
};

TEST(CutConnection, InTheWorldTheChosenCharacterComesBack) {
  const struct {
    const char* moment;
    std::function<void(SecondChoice&)> cut;
  } cases[] = {
      {"the entry",
       [](SecondChoice& rig) {
         rig.HoldOnLoadingScreen();
         rig.world.held = false;
         // Waits for the session's stage alone, not for client.InWorld(), so the cut may fall
         // while the entry is still being finished.
         rig.Until([&] { return rig.client.Stage() == SessionStage::InWorld; });
         rig.Cut();
       }},
      {"the first step",
       [](SecondChoice& rig) {
         rig.Enter();
         rig.servers.Fail(SandboxStep::Other, SandboxFault::Cut());
         const WorldPosition place = rig.client.stores.world.Player()->position;
         senders::Move(*rig.client.session, {place.x + 100, place.y, place.z}, place).Detach();
       }},
  };
  for (const auto& [moment, cut] : cases) {
    SCOPED_TRACE(moment);
    SecondChoice rig;
    // A reference to the client's own pointer, so it shows the replacement. `lost` below is a
    // copy, which also keeps the old session alive and its address from being reused.
    const std::shared_ptr<GameSession>& session = rig.client.session;
    cut(rig);
    rig.Until([&, lost = session] { return session != lost && !rig.client.reconnecting; });
    rig.Until([&] { return !rig.client.busy; });
    EXPECT_TRUE(rig.InWorldAs(1)) << rig.client.message;
  }
}

TEST(CutConnection, OutsideTheWorldThePlayerReadsWhyAtTheSignIn) {
  const struct {
    const char* moment;
    std::function<void(SecondChoice&)> cut;
  } cases[] = {
      {"the choice",
       [](SecondChoice& rig) {
         rig.servers.Fail(SandboxStep::Select, SandboxFault::Cut());
         rig.PressEnter();
       }},
      {"the loading of the world",
       [](SecondChoice& rig) {
         rig.HoldOnLoadingScreen();
         rig.Cut();
       }},
      {"the way back to the list",
       [](SecondChoice& rig) {
         rig.Enter();
         rig.servers.Fail(SandboxStep::Return, SandboxFault::Cut());
         rig.Leave("#exit-to-lobby");
       }},
      {"the way out of the game",
       [](SecondChoice& rig) {
         rig.Enter();
         rig.servers.Fail(SandboxStep::Return, SandboxFault::Cut());
         rig.Leave("#exit-quit");
       }},
  };
  for (const auto& [moment, cut] : cases) {
    SCOPED_TRACE(moment);
    SecondChoice rig;
    cut(rig);
    rig.AwaitSignInScreen();
    rig.Play("see Соединение");
    EXPECT_FALSE(rig.client.reconnecting || rig.client.stores.world.Player());
    // The one credentials step is the sign-in of the rig's constructor; none was repeated after
    // the cut.
    EXPECT_EQ(rig.servers.Reached(SandboxStep::Credentials), 1);
  }
}

}  // namespace
}  // namespace orvessa
