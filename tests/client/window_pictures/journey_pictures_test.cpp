// Keeps the windows of quests, raids, teleports and matches in build/pictures, for people to look at.
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

// Each test gets a rig of its own, so quests taken or raids slain in one do not show in the
// pictures of another.
struct JourneyPictures : testing::Test {
  WindowRig rig{{.graphics = Graphics::Offscreen}, /*inhabitants=*/24};
};

TEST_F(JourneyPictures, Quests) {
  // The two quests come from different characters, so each talk must come right before the quest
  // taken from it.
  rig.Command("talk Корт");
  rig.Visit("quest_take 101");
  rig.Command("talk Тильда");
  rig.Visit("quest_take 103");
  rig.Advance(1);
  rig.Open(GameWindowKind::Quests);
  rig.Picture("quests");
  rig.Tap("#quest-journal-row-10101");
  rig.Picture("quests-details");
  // Opens the question about giving the quest up and then goes back without confirming, so the
  // quest is kept.
  rig.Tap("#quest-journal-abort-open");
  rig.Picture("quests-abort");
  rig.Tap("#quest-journal-back");
  // No quest has been completed in this test, so this is the picture of the empty list.
  rig.Tap("#quest-tab-completed");
  rig.Picture("quests-none");
  rig.Tap("#quest-tab-offers");
  rig.Picture("quests-offers");
  rig.Tap("#quest-offer-row-104");
  rig.Picture("quests-offer");
}

TEST_F(JourneyPictures, Raids) {
  // The raid slain here is starred below, which gives the window something to wait for.
  rig.Command("slay 60005");
  rig.Open(GameWindowKind::RaidTimers);
  rig.Picture("raids");
  for (const char* step : {"#raid-star-60108", "#raid-band-1", "#raid-star-60005"}) rig.Tap(step);
  rig.Picture("raids-waiting");
  rig.Tap("#raid-tab-records");
  rig.Picture("raids-no-records");
  rig.Tap("#raid-tab-zones");
  rig.Picture("raids-zones");
  rig.Tap("#raid-zone-enter-1");
  // Time to arrive in the zone. The next picture is taken before the window is opened again.
  rig.Advance(2);
  rig.Picture("raids-timers");
  rig.Open(GameWindowKind::RaidTimers);
  rig.Picture("raids-zone");
}

TEST_F(JourneyPictures, Olympiad) {
  rig.Open(GameWindowKind::Olympiad);
  // Taken before anyone has been asked about the matches, so the window has nothing to list yet.
  rig.Picture("olympiad-unknown");
  rig.Command("talk Ярек");
  rig.Tap("Какие бои идут на арене?");
  rig.Picture("olympiad");
  rig.Tap("#olympiad-watch-0");
  rig.Advance(2);
  rig.Picture("olympiad-match");
}

// The picture lacks the map itself, which comes with the game.
TEST_F(JourneyPictures, Teleports) {
  rig.Open(GameWindowKind::Teleport);
  rig.Tap("#teleport-row-2");
  // Without a star the favourites pictured below would be empty.
  rig.Tap("#teleport-star-2");
  rig.Picture("teleports");
  rig.Tap("#teleport-favorites");
  rig.Picture("teleports-favourites");
}

}  // namespace
}  // namespace orvessa
