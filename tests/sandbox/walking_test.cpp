#include "sample_game/skills.h"
#include "sandbox_stage.h"
#include "session/senders/automation_senders.h"
#include "session/senders/inventory_senders.h"

namespace orvessa {
namespace {

TEST(SandboxWalking, ASkillForAPlaceIsCastAlsoWhenTheWayLeadsRoundALampPost) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  stage.servers.RunCommand("teleport 82100 147800");
  const double mp = stage.player.Self().mp;
  senders::CastSkillAtGround(stage.player.Session(), sample::skill::GroundFire, {83000, 147800, -3470}, false, false)
      .Ignore();
  stage.LiveUntil([&] { return stage.player.Self().mp < mp; });
}

TEST(SandboxWalking, WhoHuntsOnTheQuayStaysThere) {
  constexpr int Attack = 2;
  SandboxStage stage;
  stage.ReachWorld();
  stage.servers.RunCommand("teleport quay");
  senders::RegisterAutoHuntAction(stage.player.Session(), 0, Attack, true).Ignore();
  senders::SetAutoPlay(stage.player.Session(), {.active = true, .pickup = true}).Ignore();
  Await(stage.player.CatchUp());
  const int quay = stage.player.Self().position.z;
  const double end = stage.clock.Now() + 600;
  stage.LiveUntil([&] { return stage.clock.Now() > end || stage.player.Self().position.z != quay; });
  EXPECT_EQ(stage.player.Self().position.z, quay);
  EXPECT_GT(stage.log.Count("Мирта hits"), 20);
}

}  // namespace
}  // namespace orvessa
