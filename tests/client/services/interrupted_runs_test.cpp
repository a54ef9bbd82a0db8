/*
 * Checks that four kinds of runs, each of which uses up items, send nothing more after a
 * disconnect and a new sign-in. A table gives for each run how to prepare it, which request spends
 * and which button starts it. One rig serves all four in turn, so a run begins in the session that
 * the one before it signed in to.
 */
#include "sample_game/items.h"
#include "support/client/signing_in.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::IsEmpty;
using testing::SizeIs;
using namespace sample::item;

// A run that spends the player's things is not taken up again after a disconnect.
TEST(InterruptedRuns, SpendNothingAfterTheNextSignIn) {
  WindowRig rig;
  for (const int weapon : {Greatsword, TideBlade}) rig.Command(Concat("give ", weapon));
  for (const int crystal : {CrystalC, CrystalA}) rig.Command(Concat("give ", crystal, " 90"));
  for (const int stack : {WeaponScroll, LifeStone, Parcel}) rig.Command(Concat("give ", stack, " 30"));
  rig.Command("give 57 900000");
  const struct {
    const char *name, *spends;
    std::function<void()> open;
    // Starting is kept apart from opening so that the spending request can be muted between the
    // two.
    const char* start;
  } runs[] = {{"a few items", "5f",
               [&] {
                 rig.Open(GameWindowKind::ItemEnchant);
                 rig.Tap(Concat(".item-enchant-tile.item-of-", Greatsword));
                 rig.Tap("#item-enchant-auto");
               },
               "#item-enchant-prompt-accept"},
              {"many items", "d03102",
               [&] {
                 rig.Open(GameWindowKind::ItemEnchant);
                 rig.Tap("#item-enchant-mode-mass");
                 rig.Tap("#item-enchant-mass-all");
                 // The start button of the mass mode is off until the selection has been checked,
                 // so the check gets a second to be answered.
                 rig.Advance(1);
                 rig.Tap("#item-enchant-mass-start");
               },
               "#item-enchant-mass-prompt-accept"},
              {"life stones", "d03e",
               [&] {
                 rig.Visit("augment");
                 rig.Tap("#augment-select-all");
               },
               "#augment-go"},
              {"boxes", "d04502",
               [&] {
                 rig.Open(GameWindowKind::ItemAutoPeel);
                 rig.Tap(Concat(".item-of-", Parcel));
               },
               "#auto-peel-start"}};
  for (const auto& run : runs) {
    SCOPED_TRACE(run.name);
    run.open();
    rig.Mute(run.spends);
    rig.Tap(run.start);
    // Proves that the run was really under way and takes its first request out of the count below.
    ASSERT_THAT(rig.Sent(run.spends), SizeIs(1));
    rig.Disconnect();
    // Requests are answered again before the sign-in, so a run that was taken up again could go on
    // and be noticed.
    rig.Mute("");

    SignInTo(rig, rig.servers);
    rig.Play("tap .lobby-enter");
    // Time is counted from the moment the player is in the world, because a run could not go on
    // before that.
    rig.Until([&] { return rig.client.InWorld(); });
    rig.Advance(12);
    EXPECT_THAT(rig.Sent(run.spends), IsEmpty());
    EXPECT_FALSE(rig.windows.IsOpen());
  }
}

}  // namespace
}  // namespace orvessa
