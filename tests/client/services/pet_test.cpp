/*
 * Checks the pet window: naming, moving things between the two bags, feeding, dressing and sending
 * the pet away, as well as the figures it computes for display. The fixture gives a collar and
 * visits the pets page, after which the window shows the pet. Tests act through the window and
 * read the outcome from the pet store.
 */
#include "sample_game/items.h"
#include "sandbox/packets/pet_packets.h"
#include "services/pet/pet_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct PetWindowTest : testing::Test {
  PetWindowTest() {
    rig.Command(Concat("give ", int(sample::item::CubCollar)));
    rig.Visit("pets");
  }
  const PetStore& pet() { return rig.client.stores.world.pet; }
  static std::string Cell(int itemId) { return Concat(".item-", itemId); }
  WindowRig rig;
};

TEST_F(PetWindowTest, APetIsNamedFedAndDressed) {
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Pet);
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Type("#pet-name", "Клык");
  rig.Tap("#pet-name-go");
  EXPECT_EQ(pet().Info()->name, "Клык");
  EXPECT_FALSE(rig.Sees("#pet-name"));

  rig.Tap("#pet-tab-bag");
  rig.Tap(Cell(sample::item::Herring));
  rig.Type("#pet-amount", "0");
  rig.Sent();
  rig.Tap("#pet-give");
  // An amount of zero is refused in the window itself, with a message and no request.
  EXPECT_TRUE(rig.Sees("Введи целое положительное количество.") && rig.Sent("95").empty());
  rig.Type("#pet-amount", "3");
  rig.Tap("#pet-give");
  rig.Tap("#pet-tab-own");
  rig.Tap(Cell(sample::item::Herring));
  rig.Type("#pet-amount", "2");
  rig.Tap("#pet-take");
  // Three herrings were given and two taken back, so this tap fetches the one that is left: 3 - 2
  // - 1 = 0.
  rig.Tap("#pet-take");  // the last one
  EXPECT_THAT(*pet().Items(), SizeIs(0));
  rig.Tap("#pet-tab-bag");
  rig.Tap(Cell(sample::item::Herring));
  rig.Tap("#pet-give");
  rig.Tap(Cell(sample::item::CubCollar));
  rig.Tap("#pet-give");
  EXPECT_THAT(*pet().Items(), SizeIs(2));

  rig.Tap("#pet-tab-own");
  // Both values are copied before anything is used, since the store changes with the food and the
  // collar.
  const int hungry = pet().Info()->currentFed, bare = pet().Info()->physicalDefense;
  rig.Tap(Cell(sample::item::Herring));
  rig.Tap("#pet-use");
  EXPECT_GT(pet().Info()->currentFed, hungry);
  rig.Tap(Cell(sample::item::CubCollar));
  rig.Tap("#pet-use");
  EXPECT_TRUE(pet().Info()->physicalDefense > bare && rig.Sees("Снять"));
}

TEST_F(PetWindowTest, ItsButtonsActOnNobodyElse) {
  rig.Tap("#pet-action-17");
  EXPECT_THAT(rig.Sent("56"), ElementsAre("56110000000000000000"));
  rig.Tap("#pet-action-19");
  // Unlike action 17, this one sends nothing by itself; the pet returns once the question is
  // answered.
  EXPECT_THAT(rig.Sent("56"), IsEmpty());
  rig.Tap("#pet-return-yes");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Closed);
  EXPECT_FALSE(pet().Active());
  rig.Open(GameWindowKind::Pet);
  EXPECT_TRUE(rig.Sees("Питомец не призван"));
}

TEST(PetFigures, AreExactAtAnySize) {
  // The result is the share of the level in thousandths: (557 - 100) / (1100 - 100) gives 457.
  // Values outside the level are held at 0 and 1000, a level of no length gives 0, and 1 of 3 is
  // cut to 333. The INT64_MAX row shows that multiplying by 1000 first in 64 bits would overflow.
  const struct {
    std::int64_t from, now, to;
    int permille;
  } cases[] = {{100, 557, 1100, 457},
               {100, 50, 1100, 0},
               {100, 2000, 1100, 1000},
               {100, 100, 100, 0},
               {0, INT64_MAX / 2, INT64_MAX, 500},
               {0, 1, 3, 333}};
  for (const auto& one : cases)
    EXPECT_EQ(
        PetWindow::GrowthPermille({.experience = one.now, .levelExperience = one.from, .nextLevelExperience = one.to}),
        one.permille);
  // The time is in milliseconds: 83'000 is 83 seconds, or 1:23. A negative time is shown as zero.
  EXPECT_EQ(PetWindow::PetClock(83'000), "1:23");
  EXPECT_EQ(PetWindow::PetClock(-5), "0:00");
}

}  // namespace
}  // namespace orvessa
