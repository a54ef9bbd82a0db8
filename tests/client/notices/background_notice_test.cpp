/*
 * Runs a whole client against sandbox servers and checks which calls reach the device's notice and
 * permission services when the application pauses, resumes, loses its connection or is torn down.
 * The scripted services and the storage folder belong to the fixture, so they outlast each client
 * that SignIn builds. A test signs in, enters the world and pauses, then waits in real time for
 * the calls, in their order.
 */
#include <gmock/gmock.h>

#include <thread>

#include "sandbox/packets/actor_packets.h"
#include "support/client/open_world.h"
#include "support/client/signing_in.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

class BackgroundNoticeTest : public testing::Test {
 protected:
  // Destroys the former client before its servers are replaced. Called again, it acts as a restart
  // of the app over the same storage and services.
  void SignIn() {
    rig.reset();
    const auto prepare = [this](Device& device) {
      device.connectionNotice = notice;
      device.permissions = permissions;
    };
    rig.emplace(RigOptions{.prepare = prepare, .dataFolder = storage.Path(), .world = &world});
    SignInTo(*rig, servers.emplace(SandboxOptions{.inhabitants = 0}));
  }

  void Enter() {
    rig->Play("tap .lobby-enter");
    rig->Until([&] { return rig->client.InWorld() && rig->client.stores.inventorySkills.Ostra() > 0; });
    rig->player.Frame();
  }

  void SetPaused(bool paused) {
    rig->engine.SetPaused(paused);
    rig->Until([&] { return rig->client.applicationPaused == paused; });
  }

  // True once the notice gets a call that contains `piece`. Waits without frames, as behind another app, and looks only
  // at calls after the last one found.
  bool Hears(std::string_view piece) {
    for (const double end = Clock::System().Now() + 60; Clock::System().Now() < end;) {
      const std::vector<std::string> calls = notice->Calls();
      while (heard < calls.size())
        if (calls[heard++].find(piece) != std::string::npos) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
  }

  // Members are destroyed in reverse order, so the client in rig goes before the world it points
  // to, the servers and this folder.
  support::TempFolder storage;
  std::optional<SandboxServers> servers;
  OpenWorld world;
  std::shared_ptr<ScriptedNotice> notice = std::make_shared<ScriptedNotice>();
  std::shared_ptr<ScriptedPermissions> permissions = std::make_shared<ScriptedPermissions>();
  std::optional<ClientRig> rig;
  std::size_t heard = 0;
};

TEST_F(BackgroundNoticeTest, FollowsTheCharacterWhileThePlayerIsAway) {
  SignIn();
  SetPaused(true);
  SetPaused(false);
  Enter();
  // The pause before Enter must leave no call at all, since there was no character to tell about.
  EXPECT_THAT(notice->Calls(), testing::IsEmpty());

  const int id = rig->client.stores.world.PlayerId();
  SetPaused(true);
  ASSERT_TRUE(Hears("SetStatus Мирта · ур. 76 Жив"));
  servers->Send(packets::StatusUpdate(id, {{StatusAttribute::MaxHp, 1000}, {StatusAttribute::Hp, 250}}));
  ASSERT_TRUE(Hears("HP 25% HP 250/1000"));
  servers->Send(packets::Die({.objectId = id}));
  ASSERT_TRUE(Hears("Alert Персонаж погиб"));
  SetPaused(false);
  // Hears moves past what it finds, so ClearAlert has to come after ClearStatus.
  ASSERT_TRUE(Hears("ClearStatus") && Hears("ClearAlert"));

  // Without this wait the second pause could begin before the client knows of the death, and would
  // then alert a second time.
  rig->Until([&] { return rig->client.stores.world.lifecycle.Deaths().Contains(id); });
  SetPaused(true);
  ASSERT_TRUE(Hears("Погиб — нужно воскрешение"));
  servers->CutConnections();
  ASSERT_TRUE(Hears("Alert Связь с сервером потеряна"));
  rig.reset();
  EXPECT_TRUE(Hears("ClearStatus"));
  EXPECT_THAT(notice->Calls(), testing::Contains(testing::StartsWith("Alert Персонаж")).Times(1));
}

TEST_F(BackgroundNoticeTest, AsksForAMissingPermissionOnceAndOnlyInTheWorld) {
  permissions->answer = Permissions::Answer::Denied;
  permissions->granted = {Permission::Notifications};
  SignIn();
  Enter();

  permissions->granted.clear();
  SignIn();
  EXPECT_THAT(permissions->Calls(), testing::IsEmpty());
  Enter();
  EXPECT_THAT(permissions->Calls(), testing::ElementsAre("Request Notifications"));

  // A third client over the same storage: the denial given to the second one still counts, so the
  // total stays at one.
  SignIn();
  Enter();
  EXPECT_EQ(permissions->Calls().size(), 1u);
}

TEST_F(BackgroundNoticeTest, ADeviceWithoutTheServicesPausesQuietly) {
  notice.reset();
  permissions.reset();
  SignIn();
  Enter();
  SetPaused(true);
  SetPaused(false);
  EXPECT_EQ(rig->log.Count("notice") + rig->log.Count("notification"), 0);
}

}  // namespace
}  // namespace orvessa
