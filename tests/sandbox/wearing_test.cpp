/*
 * Follows what the player's two hand slots show as a spear and then a lantern are taken up, first
 * in his own equipment store and then in the lobby's character list.
 */
#include "sample_game/items.h"
#include "sandbox_stage.h"
#include "session/senders/inventory_senders.h"

namespace orvessa {
namespace {

namespace item = sample::item;

TEST(SandboxWearing, BothHandsPushOutTheLanternAndTheLobbyRemembersIt) {
  SandboxStage stage;
  SandboxPlayer& player = stage.player;
  stage.ReachWorld();
  // Catches up before reading, so it sees the outcome of whatever was sent before. Empty slots are
  // left out, so one entry means a free hand or a two-handed weapon.
  const auto hands = [&] {
    Await(player.CatchUp());
    std::vector<int> held;
    for (const auto& [slot, worn] : *player.Stores().inventorySkills.Equipment())
      if ((slot == 7 || slot == 8) && worn.displayItemId > 0) held.push_back(worn.displayItemId);
    return held;
  };
  EXPECT_THAT(hands(), testing::ElementsAre(item::HarbourSword, item::Lantern));
  stage.servers.RunCommand("wear 9106");
  EXPECT_THAT(hands(), testing::ElementsAre(item::Spear));

  // The use request needs the object id, so the lantern is searched for by its item id.
  for (const auto& [id, carried] : *player.Stores().inventorySkills.Items())
    if (carried->itemId == item::Lantern) senders::UseInventoryItem(player.Session(), id).Ignore();
  EXPECT_THAT(hands(), testing::ElementsAre(item::Lantern));

  Await(player.ReturnToLobby());
  // The lantern has pushed out the spear and the sword has not come back, hence 0 in slot 7.
  const EquipmentAppearance& listed = *player.FindCharacter("Мирта")->equipment;
  EXPECT_THAT((std::array{listed.Display(7), listed.Display(8), listed.Display(13)}),
              testing::ElementsAre(0, item::Lantern, item::SeaCloak));
}

}  // namespace
}  // namespace orvessa
