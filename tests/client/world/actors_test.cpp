/*
 * Plays packets about other characters to a client with the sample game and watches the avatars
 * that result: their clips, places, clothes, mounts and memory. Hear applies a packet at once, and
 * LiveUntil then runs frames and moves the clock until the avatar has caught up, because models
 * and clips load over many frames. The network between client and host can lose or damage chosen
 * files. What the tests ask for is that a fault stays with one actor, that loading recovers by
 * itself, and that crowds keep within fixed limits.
 */
#include <gmock/gmock.h>

#include "actors/actor_features.h"
#include "actors/animation/avatar_animation.h"
#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/avatar_equipment.h"
#include "actors/dressing/equipment_part_pool.h"
#include "actors/presence/npc_logical_anchor.h"
#include "engine/device/device.h"
#include "engine/scene/scene.h"
#include "models/catalogs/external_model_content.h"
#include "sample_game/cast.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/world/population.h"
#include "support/allocations.h"
#include "support/client/lossy_network.h"
#include "support/client/window_rig.h"
#include "support/engine/near.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

using testing::StartsWith;

class Actors : public testing::Test {
 protected:
  // Waits for the clip bank and for the player's own actor, so that a test does not measure the
  // start of the client.
  Actors() {
    rig.Until([&] { return actors.skillClips.IsOpen() && state.Find(world.PlayerId()); });
  }

  RigOptions Options() {
    return {.prepare = [](Device& device) { device.facts.memoryMb = 8192; },
            .configureHost = LossyNetwork::Delivering(network),
            .sampleGame = true};
  }
  // Applies a packet without a frame, and without the servers' knowledge.
  void Hear(const Bytes& packet) { rig.features.packets.ApplyWorldPacket({packet, rig.clock.Now()}); }
  int Announce(const sandbox::Actor& actor) {
    Hear(sandbox::InfoPacket(actor));
    return actor.Id();
  }
  // Runs frames until `done` holds, and advances the clock with them.
  void LiveUntil(const std::function<bool()>& done) {
    // The condition is checked before the clock moves, so time stands still from the moment it
    // holds. Each further attempt adds 0.02 seconds.
    rig.Until([&] { return done() || (rig.clock.Advance(0.02), false); });
  }
  // Empty while the actor is not shown or has no animation, so it can be polled right after the
  // announcement.
  std::string_view ClipOf(int id) const {
    const ShownActor* shown = state.Find(id);
    return shown && shown->view.animation ? shown->view.animation->LastClip() : "";
  }
  void AwaitClip(int id, std::string_view prefix) {
    SCOPED_TRACE(prefix);
    LiveUntil([&] { return NameStarts(ClipOf(id), prefix); });
  }
  // Armour and equipment load separately, and both have to be finished.
  bool IsDressed(int id) const {
    const ShownActor* shown = state.Find(id);
    return shown && shown->view.armor->Phase() == AvatarAppearancePhase::Ready &&
           shown->view.equipment->Phase() == AvatarAppearancePhase::Ready;
  }

  // Must stay above the rig: Options passes this pointer on while the rig is being built.
  std::shared_ptr<LossyNetwork> network = std::make_shared<LossyNetwork>();
  WindowRig rig{Options()};
  ActorFeatures& actors = *rig.features.actorFeatures;
  ActorState& state = actors.state;
  const WorldState& world = rig.client.stores.world;
};

TEST_F(Actors, AWalkerGoesOverTheGroundLooksAheadAndFallsWhereHeIsSeen) {
  // A slope that rises by 1 for every 10 along z. At z = 1482.6 the floor is at -34.7 + 0.06 =
  // -34.64, the height expected below.
  rig.world.ground.floor = [](Vec3 at) { return -34.7f + (at.z - 1482) / 10; };
  sandbox::Actor walker = sandbox::CrowdMember(1);  // with a two-handed sword
  walker.body.position = SandboxSquare;
  const int id = Announce(walker);
  AwaitClip(id, "Wait_2HS_");
  // World units are hundredths of a metre, and world y becomes z in the engine: 60 units move him
  // from 1482 to 1482.6.
  const WorldPosition goal{SandboxSquare.x, SandboxSquare.y + 60, SandboxSquare.z};
  Hear(packets::MoveToLocation(id, goal, SandboxSquare));
  AwaitClip(id, "Walk_2HS_");
  AwaitClip(id, "Wait_2HS_");
  const SceneObject& avatar = *state.Avatar(id);
  EXPECT_TRUE(Near(avatar.Position(), {-825.5f, -34.64f, 1482.6f}, 0.025f));
  EXPECT_TRUE(Near(avatar.Forward(), {0, 0, 1}));

  // He stops although no packet has said that he has arrived. The clock stands from here on, because a clip that comes
  // too late is not played.
  LiveUntil([&] { return state.Find(id)->view.animation->MovementMetresPerSecond() == 0; });
  Hear(packets::SocialAction(id, 7));
  rig.Until([&] { return NameStarts(ClipOf(id), "Social_bow_"); });

  Hear(packets::MoveType(id, true));
  Hear(packets::MoveToLocation(id, {goal.x, goal.y + 5000, goal.z}, goal));
  LiveUntil([&] { return avatar.Position().z > 1483; });
  EXPECT_THAT(std::string(ClipOf(id)), StartsWith("Run_2HS_"));
  const float seenAt = avatar.Position().z;
  // The goal is still far away. He must fall where he was last seen and not jump along his path.
  Hear(packets::Die({.objectId = id}));
  AwaitClip(id, "Death_");
  EXPECT_NEAR(avatar.Position().z, seenAt, 1e-3);

  Hear(packets::Teleport(id, SandboxSquare, 0));
  EXPECT_NEAR(avatar.Position().z, 1482, 1e-3) << "in the same frame";
}

TEST_F(Actors, NothingIsAllocatedForThoseWhoWalkOn) {
  std::vector<int> ids;
  for (int number = 0; number < 40; ++number) {
    const sandbox::Actor walker = sandbox::CrowdMember(number * 14);  // all with the same body
    ids.push_back(Announce(walker));
    // The goal is 500 metres away, so nobody arrives during the two seconds that are measured.
    Hear(packets::MoveToLocation(walker.Id(), {walker.home.x + 50'000, walker.home.y, walker.home.z}, walker.home));
  }
  // Loads and fades allocate by themselves and have to be over before the counting starts.
  LiveUntil([&] {
    return std::ranges::all_of(ids, [&](int id) { return NameStarts(ClipOf(id), "Walk_"); }) &&
           actors.templates.LoadsRunning() + actors.fades.Active() + actors.skillClips.LoadingCount() == 0;
  });
  rig.features.actorPass.Run();
  const float before = state.Avatar(ids.back())->Position().x;
  std::int64_t allocated = 0;
  for (int frame = 0; frame < 100; ++frame) {
    rig.clock.Advance(0.02);
    // Created after the clock has moved, so it counts the actor work of this frame alone.
    const support::Allocations allocations;
    actors.UpdateAttachments();
    actors.selection.SelectVisibleActors();
    rig.features.actorPass.Run();
    actors.FaceTargets();
    allocated += allocations.Count();
  }
  EXPECT_EQ(allocated, 0);
  // Shows that the crowd was really walking. Standing actors would make the zero above worthless.
  EXPECT_LT(state.Avatar(ids.back())->Position().x, before);
}

TEST_F(Actors, AClipOfTheBankComesWhenTheNetworkIsBack) {
  const int id = Announce(sandbox::CrowdMember(4));
  LiveUntil([&] { return IsDressed(id); });
  // The clothes are already there, so the loss hits the sitting clip, which is fetched when it is
  // first needed.
  network->Lose("blobs/");
  Hear(packets::WaitType(id, Posture::Sit, world.Find(id)->position));
  rig.Until([&] { return rig.log.Count("OVSkillClip SitWait_MElf unavailable") > 0; });
  EXPECT_THAT(std::string(ClipOf(id)), StartsWith("Wait_"));
  network->Lose("");
  // No new packet is sent: the clip that failed has to be requested again by itself.
  AwaitClip(id, "SitWait_MElf");
  Hear(packets::WaitType(id, Posture::Stand, world.Find(id)->position));
  AwaitClip(id, "Stand_MElf");
  AwaitClip(id, "Wait_");
}

TEST_F(Actors, ARiderSitsOnHisMountAndGetsDownAgain) {
  const int id = Announce(sandbox::CrowdMember(0));
  // Changed footwear can alter the height of the body, so it has to be settled before the height
  // on foot is taken.
  LiveUntil([&] { return IsDressed(id) && !state.Find(id)->view.armor->FeetChanged(); });
  const ShownActor& rider = *state.Find(id);
  const Vec3 onFoot = rider.body->LocalPosition();
  const std::tuple<int, int, const char*> mounts[] = {{1, sample::npcs::SaddledBoar, "Strider_"},
                                                      {2, sample::npcs::GreatGull, "wyvern_"}};
  for (const auto& [type, npc, clip] : mounts) {
    // The second mount comes without getting down from the first, so it has to replace it.
    Hear(packets::Ride(id, type, npc, world.Find(id)->position));
    AwaitClip(id, clip);
    LiveUntil([&] { return rider.view.attachments->NativeMount(); });
    EXPECT_GT(rider.body->LocalPosition().y, onFoot.y + 0.05f);
  }

  // An effect that cannot be created yet is requested again.
  struct Effect : CubicVisual {
    bool Sample(Vec3, Quat, float, double) override { return true; }
  };
  int asked = 0;
  // Gives nothing at the first request and an effect from the second on, so the wait below ends
  // only if the client asks again.
  actors.attachments.sources.makeCubic = [&](int, int) { return ++asked > 1 ? std::make_unique<Effect>() : nullptr; };
  Hear(packets::Cubics(id, {4}, sample::npcs::TameGull));
  LiveUntil([&] { return rider.view.attachments->HasAgathion() && !rider.avatar->AtPath("Cubic 4")->IsActive(); });

  Hear(packets::Die({.objectId = id}));
  // Death takes away the mount and the companions. One child is left under the avatar, and the
  // body is back at its height on foot.
  LiveUntil([&] { return rider.avatar->ChildCount() == 1; });
  EXPECT_EQ(rider.body->LocalPosition(), onFoot);
}

TEST_F(Actors, ABadModelAffectsItsOwnWearerOnly) {
  // An actor without an anchor gives an empty reason, so this can be polled before the actor is
  // shown.
  const auto reasonOf = [&](int id) {
    const ShownActor* shown = state.Find(id);
    return shown && shown->view.anchor ? shown->view.anchor->Reason() : "";
  };
  // These models are missing, damaged, unavailable for now, and without any skeleton.
  sandbox::Actor unknown = sandbox::Inhabitant(8);
  unknown.body.templateId = 777;
  network->Lose(rig.features.host.Lookup().ExternalModels()->Geometry("npc-60001").sha256);
  sandbox::Actor spoiled = sandbox::Inhabitant(9);
  spoiled.body.templateId = 60002;
  network->Damage(rig.features.host.Lookup().ExternalModels()->Geometry("npc-60002").sha256);
  const int crab = Announce(spoiled);
  SceneObject& boneless = SceneObject::Create("boneless", state.avatars.Get());
  boneless.SetActive(false);
  // Put into the template cache before the elf is announced, so that he is built from the model
  // without a skeleton.
  state.templates[actors.templates.ResolveModel("character-melf")] = boneless;
  const int missing = Announce(unknown), wolf = Announce(sandbox::Inhabitant(0));
  const int elf = Announce(sandbox::CrowdMember(4)), sound = Announce(sandbox::CrowdMember(5));

  LiveUntil([&] { return reasonOf(crab) == "model-load-failed"; });
  // One retry is waiting, the one for the wolf, whose file could not be fetched. The missing and
  // the damaged model are not asked for again.
  LiveUntil([&] { return IsDressed(sound) && actors.templates.RetriesWaiting() == 1 && state.Find(elf); });
  EXPECT_EQ(reasonOf(missing), "model-not-published");
  EXPECT_EQ(reasonOf(wolf), "model-loading");
  EXPECT_THAT(std::string(ClipOf(sound)), StartsWith("Wait_"));
  network->Lose("");
  AwaitClip(wolf, "wait");
}

TEST_F(Actors, AThousandComeAndGoAndLeaveNothing) {
  constexpr int AtOnce = 100;
  int mostRemoved = 0, removed = 0;
  // Counts an actor only if the world has lost him as well.
  const Subscription removals = state.ActorRemoved.Subscribe([&](int id) { removed += !world.Find(id); });
  // Called at each check of a wait, so the limits are tested all along the way and not just at the
  // end. It also closes the count of removals for that step, and returns true so that it can stand
  // in a condition.
  const auto withinLimits = [&] {
    mostRemoved = std::max(mostRemoved, std::exchange(removed, 0));
    EXPECT_LE(actors.spawner.Budget().Published(), 8);
    EXPECT_LE(actors.fades.Active(), 48);
    EXPECT_LE(actors.templates.bodies.IdleCount(), 24);
    EXPECT_LE(EquipmentPartPool::IdleCount(), 64);
    EXPECT_LE(actors.prefetch.ReceiptCount(), 256);
    return true;
  };
  const auto isShown = [&](int id) { return state.Find(id) != nullptr; };
  for (int first = 0; first < 1000; first += AtOnce) {
    std::vector<int> ids;
    for (int number = first; number < first + AtOnce; ++number) {
      sandbox::Actor member = sandbox::CrowdMember(number);
      // Each group takes the places of the first hundred: number 250 stands where number 50 stood.
      // So no group is out of sight.
      member.body.position = sandbox::CrowdMember(number % AtOnce).body.position;
      ids.push_back(Announce(member));
    }
    LiveUntil([&] { return withinLimits() && std::ranges::all_of(ids, isShown); });
    // The actors change their clothes while the first ones are still loading.
    for (const int id : ids) {
      sandbox::Actor changed{.body = *world.Find(id)};
      changed.body.equipment = sandbox::CrowdMember(id % 1000 + 7).body.equipment;
      Announce(changed);
    }
    // One dressed actor is enough. The removal that follows then also meets actors whose parts are
    // still loading.
    LiveUntil([&] { return withinLimits() && std::ranges::any_of(ids, [&](int id) { return IsDressed(id); }); });
    if (first + AtOnce == 1000) break;  // the last actors stay until the disconnect
    for (const int id : ids) Hear(packets::DeleteObject(id));
    LiveUntil([&] { return withinLimits() && std::ranges::none_of(ids, isShown); });
  }
  // A hundred deletions arrive together, but at most eight actors may go in one step.
  EXPECT_LE(mostRemoved, 8);

  rig.Disconnect();
  LiveUntil([&] { return actors.templates.LoadsRunning() == 0; });
  EXPECT_TRUE(state.visible.empty());
  // None of these counts can be negative, so a sum of zero means that each of them is zero.
  EXPECT_EQ(actors.templates.bodies.KnownCount() + EquipmentPartPool::TrackedCount() + actors.fades.Active(), 0);
  std::vector<AvatarAnimation*> avatars;
  rig.engine.scene.Collect(avatars, Include::Everything);
  EXPECT_TRUE(avatars.empty());
  // Templates are kept for a while after their last use. The clock has to pass that time before
  // the trim may drop them.
  rig.clock.Advance(ActorTemplates::GraceSeconds + 1);
  actors.templates.TrimTemplateCache();
  EXPECT_LE(state.templates.size(), 40u);
}

}  // namespace
}  // namespace orvessa
