/*
 * Sets a crowd and beasts around a player by server commands and waits until the fight shows in
 * the player's own view of the world.
 */
#include "sandbox_stage.h"

namespace orvessa {
namespace {

TEST(SandboxCrowd, FightsThePackThatIsSetAroundThePlayer) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  const auto someBeast = [&](bool dead) {
    return std::ranges::any_of(stage.player.Stores().world.Entities(), [dead](const auto& entry) {
      return entry.second->attackable && entry.second->dead == dead;
    });
  };
  for (const char* line : {"crowd 4", "wander off", "mobs 2 60", "shots on", "fight on"})
    stage.servers.RunCommand(line);
  stage.LiveUntil([&] { return someBeast(/*dead=*/true); });
  stage.servers.RunCommand("mobs clear");
  // Neither dead nor living beasts may remain, so the clearing has reached the client as well.
  stage.LiveUntil([&] { return !someBeast(true) && !someBeast(false); });
  EXPECT_THAT(Thrown([&] { stage.servers.RunCommand("fight maybe"); }), "ArgumentError: It is either on or off");
}

}  // namespace
}  // namespace orvessa
