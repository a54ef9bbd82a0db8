/*
 * Plays quests, a hunt and a long fight directly on a World, with no servers or network between.
 * Commands go in as text, and what the player is told comes back through his tell callback, which
 * Helper turns into the last page and a count of notices. A "link" command is answered by the NPC
 * of the current talk, so the tests send "talk" first.
 */
#include "protocol/wire_reader.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/world/world.h"
#include "sandbox_stage.h"
#include "state/messages/message_opcodes.h"
#include "state/opcodes.h"

namespace orvessa::sandbox {
namespace {

using namespace testing;

// A player in a world without servers, who remembers the last page that an NPC has shown.
struct Helper {
  explicit Helper(int level) : character(SandboxCharacter("Новичок", level)) {
    // Must be set before Enter, which builds the actor from this slot; Kill and the tests find the
    // player by this number.
    character.objectId = Id;
    Enter();
  }

  void Enter() {
    Actor player = PlayerFrom(character);
    // The callback holds a pointer to this Helper, so the Helper must stay where it was built.
    player.tell = [this](const Bytes& packet) {
      notices += ScreenMessage::Parse(packet).has_value();
      if (PacketKey(packet) != MessageOpcode::NpcPage) return;
      WireReader fields(packet);
      // Skips the opcode byte and a 32-bit field, five bytes in all, to reach the text.
      fields.Skip(1 + sizeof(std::int32_t));
      page = fields.S(WireWriter::MaxStringLength);
    };
    world.Enter(std::move(player));
  }

  void Kill(int templateId, std::int32_t killer = Id) {
    // The dead are passed over, so two calls in a row kill two different wolves. A living actor of
    // the template must exist, as the result is used without a check.
    const auto victim = std::ranges::find_if(world.Actors(), [=](const auto& entry) {
      return entry.second.body.templateId == templateId && !entry.second.body.dead;
    });
    world.Hurt(victim->second, victim->second.body.hp, world.Find(killer));
  }
  void DoKortsQuests() {
    world.RunCommand("talk Корт");
    world.RunCommand("link quest_take 101");
    Kill(sample::npcs::Crab);
    world.RunCommand("link quest_done 101");
    world.RunCommand("link quest_take 102");
    for (int wolf = 0; wolf < 2; ++wolf) Kill(sample::npcs::Wolf);
    world.RunCommand("link quest_done 102");
  }

  static constexpr int Id = 1001;
  support::JumpingClock clock;
  World world{SandboxOptions::AllInhabitants, clock};
  CharacterSlot character;
  std::string page;
  int notices = 0;  // on the screen
};

TEST(SandboxQuests, AfterHisLastOneKortNamesWhoElseHasWorkOrWhatToSee) {
  // Builds a matcher for the whole hint: a name must be absent when its flag is false, and the
  // forest is mentioned exactly when neither name is.
  const auto tells = [](bool tilda, bool olm) {
    return AllOf(Conditional(tilda, HasSubstr("Тильда"), Not(HasSubstr("Тильда"))),
                 Conditional(olm, HasSubstr("Ольм"), Not(HasSubstr("Ольм"))),
                 Conditional(tilda || olm, Not(HasSubstr("Серый лес")), HasSubstr("Серый лес")));
  };
  const struct {
    int level;
    bool tilda, olm;
  } cases[] = {{1, false, false}, {5, true, false}, {20, true, true}};
  for (const auto& [level, tilda, olm] : cases) {
    SCOPED_TRACE(level);
    Helper helper(level);
    helper.DoKortsQuests();
    EXPECT_THAT(helper.page, AllOf(HasSubstr("Спасибо"), tells(tilda, olm)));
    if (tilda) {
      helper.world.RunCommand("talk Тильда");
      helper.world.RunCommand("link quest_take 103");
      helper.world.RunCommand("talk Корт");
    }
    helper.world.RunCommand("link quests");
    // With Тильда's quest taken, Корт stops naming her: at level 5 the forest takes her place, at
    // level 20 Ольм alone is left.
    EXPECT_THAT(helper.page, tells(false, olm));
  }
}

TEST(SandboxQuests, WhatAPetKillsCountsForItsOwner) {
  Helper helper(1);
  const Actor& self = *helper.world.Find(Helper::Id);
  const std::int64_t before = *self.body.characterStats.experience;
  helper.world.RunCommand("pet");
  const auto pet = std::ranges::find_if(
      helper.world.Actors(), [](const auto& entry) { return entry.second.body.summonOwnerId == Helper::Id; });
  ASSERT_NE(pet, helper.world.Actors().end());
  helper.world.RunCommand("talk Корт");
  helper.world.RunCommand("link quest_take 101");
  // The pet's id is passed as the killer, so the thanks and the experience below show that its
  // owner was credited.
  helper.Kill(sample::npcs::Crab, pet->first);
  helper.world.RunCommand("link quest_done 101");
  EXPECT_THAT(helper.page, HasSubstr("Спасибо"));
  EXPECT_GT(*self.body.characterStats.experience, before);
}

TEST(SandboxQuests, TheMasterOfTheIsleFallsToOnePlayerWithAGoodWeaponAndPotions) {
  constexpr int Weapon = sample::item::Greatsword;
  for (const int level : {20, 25}) {
    SCOPED_TRACE(level);
    Helper helper(level);
    World& world = helper.world;
    Actor& self = *world.Find(Helper::Id);
    Bag& bag = world.Get<Bag>();
    bag.Give(self, Weapon);
    bag.Wear(self, std::ranges::find(self.items, Weapon, &InventoryItem::itemId)->objectId);
    bag.Give(self, sample::item::HealingPotion, 20);
    world.RunCommand("teleport isle");
    const Actor& wolf = world.Named("Белый волк", self);
    const double start = world.Now();
    // Fight is called once; after that each pass drinks if needed, moves the clock by one tick and
    // lets the world act on it. With a maxHp of 1000 he drinks at 499 but not at 500.
    for (world.Fight(self, wolf); !wolf.body.dead && !self.body.dead; world.Tick()) {
      if (self.body.hp < self.body.maxHp / 2) bag.consume(self, sample::item::HealingPotion);
      helper.clock.Advance(World::TickSeconds);
    }
    EXPECT_FALSE(self.body.dead);
    EXPECT_THAT(world.Now() - start, AllOf(Ge(100), Le(200)));
  }
}

TEST(SandboxQuests, WhoHasBegunToTalkIsNotAnsweredByTheBeastThatHisHuntHasChosen) {
  Helper helper(1);
  helper.world.RunCommand("talk Корт");
  helper.world.RunCommand("target Береговой краб");
  const int beast = helper.world.Find(Helper::Id)->targetId;
  helper.world.RunCommand("link quests");
  EXPECT_THAT(helper.page, HasSubstr("bypass -h quest 101"));
  // The page came from Корт although the target is the beast, and asking for it left the target
  // alone.
  EXPECT_EQ(helper.world.Find(Helper::Id)->targetId, beast);
}

TEST(SandboxQuests, ANewcomerIsToldOnceWhereToBegin) {
  Helper helper(1);
  for (int visit = 0; visit < 2; ++visit) {
    helper.clock.Advance(15);
    helper.world.Tick();
    // The count runs on over both visits, so a second notice after coming back would make it 2.
    EXPECT_EQ(helper.notices, 1);
    helper.world.Leave(Helper::Id);
    helper.Enter();
  }
}

}  // namespace
}  // namespace orvessa::sandbox
