/*
 * Checks how a pet or summon lives in the world state and which requests may be sent to it.
 * Encoded server packets go through WorldState::Apply into the pet store and the world's entities,
 * and the tests then read both. The epoch taken after the pet's packet ties later requests to that
 * pet and its owner. Request builders are run through Outcome, so an accepted request and a
 * refusal are compared as plain text.
 */
#include "samples.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/pets/pet_requests.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;
using R = PetRequests;

class Pets : public testing::Test {
 protected:
  // ASSERT_TRUE leaves only Take when it fails, so the test that called it runs on.
  void Take(const Bytes& packet) { ASSERT_TRUE(world.Apply(packet, 1)) << Hex(packet); }
  // Returns the request in hexadecimal, or why there is none.
  static std::string Outcome(const std::function<Bytes()>& build) {
    try {
      return Hex(build());
    } catch (const InvalidOperationError& error) {
      return error.Message();
    }
  }

  // Must stay above pet, because members are initialised in order and pet refers into world.
  WorldState world = PopulatedWorld();
  PetStore& pet = world.pet;
  // PetInfo is qualified because packets::PetInfo, a function, is visible here as well.
  const orvessa::PetInfo summon = Pet(401, orvessa::PetInfo::SummonKind);
};

TEST_F(Pets, TheCompanionIsAlsoAnActor) {
  orvessa::PetInfo sent = Pet();
  sent.name = "Клык";
  // The first letter is U+041A, sent low byte first, so 0x1A marks the start of the name.
  EXPECT_EQ(packets::PetInfo(sent).at(99), 0x1A);  // where its name begins
  // A status alone creates neither a pet nor an actor. The full info has to come first.
  Take(PetStatus(sent));
  EXPECT_FALSE(pet.Active() || world.Find(Companion));
  Take(packets::PetInfo(sent));
  EXPECT_EQ(*pet.Info(), sent);
  const WorldEntity& actor = *world.Find(Companion);
  EXPECT_EQ(std::tuple(actor.name, actor.summonOwnerId, actor.destination, actor.hp),
            std::tuple("Клык", Me, sent.position, sent.hp));

  Take(SummonInfo(Npc(Companion)));
  EXPECT_EQ(actor.runSpeed, sent.runSpeed);  // the speed in the packet, not that of the table

  // Held across the next status to show that an update leaves info handed out earlier unchanged:
  // its hp stays 36, the value from Pet().
  const auto before = pet.Info();
  sent.hp = 5, sent.level = 99, sent.title = "Старый";
  Take(PetStatus(sent));
  EXPECT_EQ(*pet.Info(), sent);
  EXPECT_EQ(actor.level, 99);
  EXPECT_NE(before->hp, 5);
  // Six thousand million does not fit in 32 bits, so hp must stay 64 bits wide from the packet to
  // the pet's info.
  Take(StatusUpdate(Companion, {{StatusAttribute::Hp, 6'000'000'000}}));
  Take(Die({Companion}));
  EXPECT_TRUE(pet.Info()->hp == 6'000'000'000 && pet.Info()->dead);
  Take(DeleteObject(Companion));
  EXPECT_FALSE(pet.Active());
}

TEST_F(Pets, ANewCompanionReplacesTheOldOneWithItsInventory) {
  Take(packets::PetInfo(Pet()));
  const auto epoch = pet.Epoch();
  // A change that arrives before the full item list is accepted but has nothing to apply to.
  Take(PetInventoryUpdate({{ItemChange::Added, Item(9)}}));
  EXPECT_TRUE(pet.Items()->empty());
  Take(PetItemList({Item(1), Item(2)}));
  Take(PetInventoryUpdate({{ItemChange::Removed, Item(1)}}));
  // The same object id again is a refresh: the epoch and the one remaining item survive.
  // SummonTime changes nothing while the companion is of PetKind, and packets naming 401 are
  // ignored while 400 is current.
  Take(packets::PetInfo(Pet()));
  Take(SummonTime(1, 1));
  Take(PetShow(Pet()));
  Take(PetShow(summon));
  Take(PetRemoved(summon));
  EXPECT_EQ(std::tuple(*pet.Info(), pet.Items()->size(), pet.Epoch(), pet.ShowEpoch(), pet.ShowRevision()),
            std::tuple(Pet(), 1, epoch, epoch, 1));

  Take(packets::PetInfo(summon));
  // A summon has no inventory, so even a full item list leaves it unknown.
  Take(PetItemList({Item(1)}));
  Take(SummonTime(100, -5));
  EXPECT_FALSE(world.Find(Companion) || pet.InventoryKnown() || pet.IsCurrent(Me, epoch));
  EXPECT_EQ(pet.Info()->currentFed, -5);
  Take(PetRemoved(summon));
  EXPECT_FALSE(world.Find(401) || world.OwnSummonId());

  // Without a player of its own the world takes the packet but creates no entity.
  WorldState nobody;
  EXPECT_TRUE(nobody.Apply(packets::PetInfo(Pet()), 1));
  EXPECT_TRUE(nobody.Entities().empty());
}

TEST_F(Pets, WrongPacketsAreRefusedByName) {
  const Bytes info = packets::PetInfo(Pet());
  orvessa::PetInfo starved = Pet();
  starved.currentFed = -5;
  Take(info);
  // The companion is already present and no item list has come. An unknown change kind such as 4
  // is still refused, though a valid change would merely be ignored. With<Byte> overwrites a
  // single byte, while the plain int cases overwrite four.
  ExpectRefusals([&](ByteSpan packet) { world.Apply(packet, 1); },
                 {
                     {packets::PetInfo(Pet(Me)), "Pet cannot be local player"},
                     {packets::PetInfo(Pet(0)), "Pet object id"},
                     {PetShow(Pet(0)), "Pet show id"},
                     {PetRemoved(Pet(1, 3)), "Pet summon type"},
                     {With(info, 6, 1000000), "Pet template id"},
                     {With(info, 90, 1), "?Pet unsupported component"},
                     {With<Byte>(info, -13, 0x42), "Pet status mask"},
                     {With(info, -4, 0), "?Pet evolution metadata unsupported"},
                     {packets::PetInfo(starved), "Pet negative statistic"},
                     {StatusUpdate(Companion, {{StatusAttribute::Level, 0}}), "Pet negative statistic"},
                     {PetItemList({Item(1), Item(1)}), "Pet duplicate item"},
                     {PetInventoryUpdate({{4, Item(1)}}), "Pet inventory change"},
                 });
}

TEST_F(Pets, RequestsHoldOnlyForWhatThePlayerSaw) {
  InventorySkillsStore bag;
  bag.Apply(ItemList({Item(7, 2)}));
  Take(packets::PetInfo(Pet()));
  const auto epoch = pet.Epoch();
  // The lambdas hold the store by reference but the epoch as first read, so each call judges the
  // old epoch against the present state.
  const auto use = [&] { return R::Use(pet, Me, epoch, 1); };
  const auto give = [&] { return R::Give(pet, Me, epoch, bag, 7, 2); };
  const auto take = [&] { return R::Take(pet, Me, epoch, 1, 3); };
  EXPECT_EQ(Outcome(use), "Pet inventory has not been received");
  Take(PetItemList({Item(1, 3)}));
  EXPECT_EQ(Outcome(use), "9401000000");
  EXPECT_EQ(Outcome([&] { return R::Take(pet, Me, epoch, 1, 4); }), "Item or quantity is no longer available");
  EXPECT_EQ(Outcome(give), "Player inventory owner has not been confirmed");
  // The bag accepts items before it knows whose they are. Equipment for Me supplies the owner that
  // Give requires.
  bag.Apply(Equipment(Me, {}));
  EXPECT_EQ(Outcome(give), "95070000000200000000000000");
  EXPECT_EQ(Hex(R::Name(pet, Me, epoch, "Я")), "932f040000");
  EXPECT_EQ(ParameterOf([&] { R::Name(pet, Me, epoch, std::string(17, 'a')); }), "name");

  // Death blocks Use but not Take, so items can still be fetched from a dead pet.
  Take(Die({Companion}));
  EXPECT_EQ(Outcome(use), "Pet is dead");
  EXPECT_EQ(Outcome(take), "2c01000000030000000000000000000000");
  // Teleporting the owner ends the epoch, so a request prepared earlier is refused.
  Take(Teleport(Me, {}, 0));
  EXPECT_EQ(Outcome(take), "Pet owner or session changed");
}

TEST_F(Pets, CommandsAreTheActionsOfTheirKind) {
  InventorySkillsStore actions;
  actions.Apply(BasicActions({21, 22}));
  Take(packets::PetInfo(summon));
  const auto command = [&](PetCommand which) {
    // The last argument is true for each command, yet only Attack carries it: 01000000 follows its
    // id 0x16 (22), while Follow, 0x15 (21), has zeros.
    return Outcome([&] { return R::Command(pet, Me, pet.Epoch(), actions, which, true); });
  };
  EXPECT_EQ(command(PetCommand::Attack), "56160000000100000000");
  EXPECT_EQ(command(PetCommand::Follow), "56150000000000000000");
  EXPECT_EQ(command(PetCommand::Stop), "Pet action was not advertised by server");
  EXPECT_EQ(command(PetCommand::Mount), "Pet is not mountable");
  // The id depends on the kind as well as the command: Attack is 16 for a pet and 22 for a summon.
  EXPECT_EQ(R::CommandId(Pet(), PetCommand::Attack), 16);
  EXPECT_EQ(ParameterOf([] { R::CommandId(Pet(), PetCommand{5}); }), "command");
}

}  // namespace
}  // namespace orvessa
