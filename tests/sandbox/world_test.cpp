/*
 * Tests the sandbox world directly, without servers or a connection: commands and request packets
 * go straight into World, and its replies come back through the player's tell callback. Visitor
 * holds the clock, the world and the last reply, and its Live moves time and the world forward
 * together. Nothing happens between calls, so a test decides exactly how much time passes. Several
 * tests replace tell to feed a client-side store or to count packets, after which heard and read
 * stay as they were.
 */
#include "sample_game/items.h"
#include "sample_game/journeys.h"
#include "sample_game/skills.h"
#include "sandbox/community/companions.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/trade/keepers.h"
#include "sandbox/world/loot.h"
#include "sandbox/world/skills.h"
#include "sandbox_stage.h"
#include "state/combat/combat_opcodes.h"
#include "state/combat/target_requests.h"
#include "state/duel/duel_store.h"
#include "state/fishing/fishing_store.h"
#include "state/freight/freight_requests.h"
#include "state/friends/relation_requests.h"
#include "state/friends/social_store.h"
#include "state/inventory/automation.h"
#include "state/inventory/inventory_requests.h"
#include "state/mail/mail_requests.h"
#include "state/messages/chat.h"
#include "state/multisell/multisell_store.h"
#include "state/opcodes.h"
#include "state/party/party_store.h"
#include "state/pets/pet_opcodes.h"
#include "state/shop/commerce_requests.h"
#include "state/world/world_opcodes.h"

namespace orvessa::sandbox {
namespace {

using namespace testing;

// A player in a world without servers, who remembers the kind of the last packet and the last text on his screen.
struct Visitor {
  // The inhabitants are left out unless a test needs somebody to talk to, to fight or to write to.
  explicit Visitor(int inhabitants = 0) : world(inhabitants, clock) {}

  void Enter() {
    CharacterSlot character = SandboxCharacter("Новичок", 1);
    character.objectId = Id;
    Actor player = PlayerFrom(character);
    // The callback keeps a pointer to this Visitor, so he must stay where he is in memory while
    // his player is in the world.
    player.tell = [this](const Bytes& packet) {
      heard = PacketKey(packet);
      // Only a screen message replaces the text; other packets change heard alone.
      if (const auto text = ScreenMessage::Parse(packet)) read = text->text;
    };
    world.Enter(std::move(player));
  }
  // Needs the player to be in the world, that is after Enter and before Leave.
  Actor& Self() { return *world.Find(Id); }
  // Goes in half-second steps, with a tick after each, so that nothing due in between is jumped
  // over. The time is rounded up to whole steps: 0.75 becomes two ticks and one full second.
  void Live(double seconds) {
    for (double passed = 0; passed < seconds; passed += 0.5) {
      clock.Advance(0.5);
      world.Tick();
    }
  }

  // Fixed, so that a second Enter brings back the same player and not a stranger.
  static constexpr int Id = 1001;
  // Declared before the world, which is given it on construction and is destroyed first.
  support::JumpingClock clock;
  World world;
  int heard = 0;
  std::string read;
};

TEST(SandboxFeatures, OneThatFailsStopsNeitherTheOthersNorTheTime) {
  struct Broken final : Feature {
    using Feature::Feature;
    // Shared by all the hooks and by the timed action below, so each way into a feature meets an
    // exception.
    static void Fail() { throw InvalidOperationError("broken"); }
    void Populate() override { Fail(); }
    void Entered(Actor&) override { Fail(); }
    void Leaving(Actor&) override { Fail(); }
    void Tick() override { Fail(); }
  };
  struct Healthy final : Feature {
    using Feature::Feature;
    void Populate() override { seen += "populated "; }
    void Entered(Actor&) override { seen += "entered "; }
    void Leaving(Actor&) override { seen += "left "; }
    void Tick() override { seen += "ticked "; }
    std::string seen;
  };
  Visitor visitor;
  World& world = visitor.world;
  world.Add<Broken>();
  // Added after the broken one, so an exception that got out of a hook would keep this one from
  // its turn.
  world.Add<Healthy>();
  visitor.Enter();
  world.After(0, visitor.Self(), [](Actor&) { Broken::Fail(); });
  world.Tick();
  world.Leave(Visitor::Id);
  // Each hook has run exactly once and in this order, although the other feature threw every time.
  EXPECT_EQ(world.Get<Healthy>().seen, "populated entered ticked left ");
  EXPECT_EQ(world.Players(), 0);
}

TEST(SandboxWorld, IsAsThePlayerHasLeftItWhenHeReturns) {
  Visitor visitor(SandboxOptions().inhabitants);
  visitor.Enter();
  World& world = visitor.world;
  // Counts the player too. The same number after his return means that he is not there twice and
  // that no inhabitant was lost or added.
  const std::size_t actors = world.Actors().size();
  visitor.Self().skillSteps[sample::skill::Whirl] = 3;
  world.Get<Loot>().Drop(visitor.Self(), Bag::Record(0, sample::item::Lantern, 1));
  world.Leave(Visitor::Id);
  // Time passes here without a tick, as the world stands still while he is away.
  visitor.clock.Advance(30);
  visitor.Enter();
  EXPECT_EQ(world.Actors().size(), actors);
  EXPECT_EQ(visitor.Self().skillSteps[sample::skill::Whirl], 3);
  EXPECT_TRUE(world.Get<Loot>().PickUpNearest(visitor.Self(), 500));
}

TEST(SandboxStalls, NobodyOpensOneInTheSaddleOrInTheWaterAndLearnsWhy) {
  constexpr int SellAction = 10;
  // The first case shows that the request itself is good: on foot it opens the setup and brings no
  // text. The other two can then fail only because of the saddle or the water.
  const struct {
    const char* before;
    std::int32_t then;
    const char* reason;
  } cases[] = {{"stand", StoreOperation::SellSetup, ""},
               {"ride", StoreOperation::None, "Сначала нужно спешиться"},
               {"teleport 83020 150400", StoreOperation::None, "В воде лавку не открыть"}};
  for (const auto& [before, then, reason] : cases) {
    Visitor visitor;
    visitor.Enter();
    visitor.world.RunCommand(before);
    visitor.world.Answer(visitor.Self(), WireWriter().C(WorldRequestOpcode::UseAction).D(SellAction).Bytes());
    EXPECT_EQ(visitor.Self().body.operationType, then) << before;
    EXPECT_EQ(visitor.read, reason) << before;
  }
}

TEST(SandboxStalls, WhoAsksForAMountOverHisOpenStoreIsAnswered) {
  Visitor visitor;
  visitor.Enter();
  OpenStall(visitor.world, visitor.Self(), StoreOperation::Sell, "Рыба");
  visitor.world.RunCommand("link mounts");
  EXPECT_FALSE(visitor.Self().body.Mounted());
  // It is not enough that he stays on foot: a refusal must also reach the client as a packet.
  EXPECT_EQ(visitor.heard, CombatOpcode::ActionFailed);
}

TEST(SandboxFerry, TellsOfItsDepartureUnlessThePlayerWantsSilence) {
  for (const bool silent : {false, true}) {
    Visitor visitor;
    visitor.Enter();
    visitor.world.RunCommand("teleport 82550 151340 -3680");
    if (silent) visitor.world.RunCommand("link cfg news");
    // That is 170 ticks. With a stay of 90 seconds this is after the ten-second warning and before
    // the departure, so the warning is still the last text.
    visitor.Live(85);
    EXPECT_EQ(visitor.read, silent ? "" : "Паром отчалит через 10 секунд");
  }
}

TEST(SandboxFerry, SaysThatItSailsSoonOnlyUntilItSails) {
  constexpr double Stay = 90;
  Visitor visitor;
  visitor.Enter();
  double said = 0, until = 0;
  // Takes the place of the usual callback and notes when the text came and when it leaves the
  // screen; timeMilliseconds is turned into seconds of the same clock.
  visitor.Self().tell = [&](const Bytes& packet) {
    const auto text = ScreenMessage::Parse(packet);
    if (!text || text->text != "Паром скоро отчалит") return;
    said = visitor.clock.Now();
    until = said + text->timeMilliseconds / 1000.0;
  };
  visitor.world.RunCommand("teleport 82550 151000 -3680");
  const double sails = visitor.clock.Now() + Stay;
  // He waits elsewhere until five seconds before the departure and only then walks up, so the text
  // has to come late and be cut short.
  visitor.Live(Stay - 5);
  visitor.world.RunCommand("walk 82900 151000");
  visitor.Live(4);
  // Also fails if the text never came, because said is then still 0.
  EXPECT_GT(said, sails - 5);
  // If the ferry sails at 90 and the text comes at 87, it may stay for 3000 milliseconds at most.
  EXPECT_LE(until, sails);
}

TEST(SandboxAngling, OffersItOnlyWhereThePlayerStillStands) {
  Visitor visitor;
  visitor.Enter();
  // A client's store fed with the world's packets, so the checks show what the player is offered
  // on his screen.
  FishingStore fishing(visitor.clock);
  visitor.Self().tell = [&](const Bytes& packet) { fishing.Apply(packet, Visitor::Id, 0); };
  visitor.world.RunCommand("teleport 82550 151340 -3680");
  visitor.Live(3);
  EXPECT_TRUE(fishing.AtFishingWater());
  visitor.world.RunCommand("teleport 82550 150500 -3680");
  // A single tick after he has left, the offer must already be withdrawn.
  visitor.Live(0.5);
  EXPECT_FALSE(fishing.AtFishingWater());
}

TEST(SandboxAngling, TellsWhatWasCaughtAndWhatGotAway) {
  Visitor visitor;
  visitor.Enter();
  for (const char* command : {"teleport 82530 151340 -3680", "wear 9109", "give 9011 20"})
    visitor.world.RunCommand(command);
  visitor.world.Answer(visitor.Self(), FishingRequests::AutoFish(true));
  std::set<std::string> told;
  // Visitor keeps only the last text, so it is collected every second. Within a minute both a
  // catch and a loss must turn up; other texts do no harm.
  for (int second = 0; second < 60; ++second) {
    visitor.Live(1);
    told.insert(visitor.read);
  }
  EXPECT_THAT(told, IsSupersetOf({"Улов: сельдь", "Рыба сорвалась"}));
}

TEST(SandboxInvitations, NobodyIsInvitedToWhatHeBelongsTo) {
  Visitor visitor;
  visitor.Enter();
  int invitations = 0;
  visitor.Self().tell = [&](const Bytes& packet) {
    const int kind = PacketKey(packet);
    invitations += kind == PartyOpcode::Invitation || kind == SocialOpcode::ClanInvitation;
  };
  // Counts afresh on each call. The whisper asks for both a party and a clan, and the two seconds
  // leave time for the answer.
  const auto ask = [&] {
    invitations = 0;
    visitor.world.Answer(visitor.Self(), ChatRequests::Say("группа, клан", ChatChannel::Whisper, "Эйра"));
    visitor.Live(2);
    return invitations;
  };
  EXPECT_EQ(ask(), 2);
  for (const auto& [joins, invites] : {std::pair("party 2", "invite-party"), {"clan 1", "invite-clan"}}) {
    visitor.world.RunCommand(joins);
    // Once he belongs to one, even the command that forces an invitation is refused, and the error
    // comes out of RunCommand.
    EXPECT_THROW(visitor.world.RunCommand(invites), ArgumentError);
  }
  // The same whisper that brought two invitations now brings none.
  EXPECT_EQ(ask(), 0);
}

TEST(SandboxDuels, NobodyFightsWhoIsOutOfCall) {
  Visitor visitor(SandboxOptions().inhabitants);
  visitor.Enter();
  for (const auto& [place, begins] : {std::pair("isle", false), {"square", true}}) {
    visitor.world.RunCommand(Concat("teleport ", place));
    visitor.world.RunCommand("invite-duel");
    // Cleared so that a packet from the teleport or the invitation cannot pass for the answer.
    // Only the last packet is kept, so UserInfo must be the final one after he accepts.
    visitor.heard = 0;
    visitor.world.Answer(visitor.Self(), RelationRequests::DuelAnswer(/*party=*/false, /*accepted=*/true));
    EXPECT_EQ(visitor.heard == DuelOpcode::UserInfo, begins) << place;
  }
}

TEST(SandboxDuels, KillNobodyAndLeaveNobodyFighting) {
  for (const int level : {1, 20}) {  // the rival's first blow could kill a beginner
    Visitor visitor(SandboxOptions().inhabitants);
    visitor.Enter();
    Actor& self = visitor.Self();
    self.body.level = level;
    GrowWithLevel(self);
    // Almost dead on purpose: that he has full health once the rival stands against him shows that
    // the duel restored it.
    self.body.hp = 1;
    visitor.world.RunCommand("teleport square");
    visitor.world.RunCommand("invite-duel");
    visitor.world.Answer(self, RelationRequests::DuelAnswer(/*party=*/false, /*accepted=*/true));
    // An inhabitant can be attacked only while the duel lasts, so this finds the rival from its
    // start to its end and nobody afterwards.
    const auto isRival = [](const auto& entry) { return !entry.second.body.isNpc && entry.second.body.attackable; };
    const auto rival = [&] { return std::ranges::find_if(visitor.world.Actors(), isRival); };
    const auto none = visitor.world.Actors().end();
    // Waits up to 50 seconds for the duel to begin.
    for (int i = 0; i < 100 && rival() == none; ++i) visitor.Live(0.5);
    ASSERT_NE(rival(), none);
    // Kept as a reference, because rival() no longer finds him after the duel and his health is
    // still to be checked.
    Actor& foe = rival()->second;
    EXPECT_EQ(self.body.hp, self.body.maxHp);

    // The last blow of each is still under way when the duel ends.
    visitor.world.Fight(self, foe);
    for (int i = 0; i < 100 && rival() != none; ++i) {
      visitor.Live(0.5);
      // At level 20 he gives up at a moment when both are in the middle of a blow. At level 1 the
      // duel runs until it ends by itself.
      if (level > 1 && self.busyUntil > visitor.world.Now() && foe.busyUntil > visitor.world.Now())
        visitor.world.Answer(self, RelationRequests::DuelSurrender());
    }
    ASSERT_EQ(rival(), none);
    const double left = self.body.hp, foeLeft = foe.body.hp;
    visitor.Live(10);
    EXPECT_FALSE(self.body.dead || foe.body.dead) << level;
    // A blow that landed after the end would lower the health of one of them within these ten
    // seconds; recovering is allowed.
    EXPECT_TRUE(self.body.hp >= left && foe.body.hp >= foeLeft) << level;
    EXPECT_TRUE(self.foeId == 0 && foe.foeId == 0) << level;
  }
}

TEST(SandboxFights, GoOnAfterASkillThatIsUsedInTheRun) {
  Visitor visitor;
  visitor.Enter();
  visitor.world.RunCommand("foe");
  Actor& self = visitor.Self();
  const std::int32_t foe = self.foeId;
  ASSERT_NE(foe, 0);
  // Set by hand, so that the cast surely finds him running.
  self.body.moving = true;
  visitor.world.RunCommand(Concat("cast ", sample::skill::Whirl));
  // The cast must end the run, yet keep the foe, without whom the fight could not go on.
  EXPECT_TRUE(!self.body.moving && self.castingUntil > visitor.world.Now());
  EXPECT_EQ(self.foeId, foe);
}

TEST(SandboxSkills, AMentorTeachesAFightersSparkLevelByLevel) {
  Visitor visitor;
  visitor.Enter();
  Actor& self = visitor.Self();
  self.body.level = 20;
  // Gives 0 when the skill is not among those he knows, which is the state before the first
  // lesson.
  const auto spark = [&] {
    const std::vector<KnownSkill> known = Skills::KnownTo(self);
    const auto found = std::ranges::find(known, sample::skill::Bolt, &KnownSkill::id);
    return found == known.end() ? 0 : int(found->level);
  };
  EXPECT_EQ(spark(), 0);
  for (const int taught : {1, 2, 3}) {
    // Written straight into the actor in place of a lesson, so only the reading of what was
    // learned is tested here.
    self.learnedSkills[sample::skill::Bolt] = taught;
    EXPECT_EQ(spark(), taught);
  }
}

TEST(SandboxHunting, APlayerLearnsThatATeleportHasEndedIt) {
  Visitor visitor;
  visitor.Enter();
  visitor.world.Answer(visitor.Self(), AutomationRequests::AutoPlay({.active = true, .pickup = true}));
  // Removes whatever the switching on may have shown.
  visitor.read.clear();
  for (const char* text : {"Автоохота выключена", ""}) {
    // He is sent to the very place where he stands: a teleport ends the hunt even if it moves
    // nobody. The second one finds no hunt to end and must stay silent.
    visitor.world.Teleport(visitor.Self(), visitor.Self().body.position);
    EXPECT_EQ(std::exchange(visitor.read, ""), text);
  }
}

TEST(SandboxTalk, EndsTheWalkThatWouldLeadThePlayerAway) {
  Visitor visitor(SandboxOptions().inhabitants);
  visitor.Enter();
  visitor.world.RunCommand("talk Корт");
  Actor& player = visitor.Self();
  // Puts him right beside his partner, so that no walk up to him is needed and the only walk is
  // the one leading away.
  player.body.position = visitor.world.Find(player.targetId)->body.position;
  WorldPosition away = player.body.position;
  away.x -= 2000;
  visitor.world.Walk(player, away);
  ASSERT_TRUE(player.body.moving);
  visitor.world.Answer(player, TargetRequests::Select(player.targetId, player.body.position, false));
  EXPECT_FALSE(player.body.moving);
}

TEST(SandboxLoot, SwimmersLearnThatTheyCannotReachTheQuay) {
  Visitor visitor;
  visitor.Enter();
  visitor.world.RunCommand("teleport 83000 149850");
  // Ids are handed out in sequence: if this call gets 5000, the thing dropped next is 5001.
  // Nothing else may ask for an id in between.
  const std::int32_t thing = visitor.world.NewObjectId() + 1;
  visitor.world.RunCommand("drop 57");
  const auto pickUp = [&](const char* from) {
    visitor.world.RunCommand(from);
    // Forgets the teleport's packets, so that what is returned answers the selection.
    visitor.heard = 0;
    visitor.world.Answer(visitor.Self(), TargetRequests::Select(thing, visitor.Self().body.position, false));
    return visitor.heard;
  };
  EXPECT_EQ(pickUp("teleport 83000 150100"), CombatOpcode::ActionFailed);
  // He is not left with an errand that he could never finish.
  EXPECT_EQ(visitor.Self().goal, std::nullopt);
  // On the quay the same request, from 200 units away, is answered with a walk to the thing.
  EXPECT_EQ(pickUp("teleport 83200 149850"), WorldOpcode::MoveToLocation);
}

TEST(SandboxBag, AnEnchantedWeaponComesBackAsItWas) {
  constexpr int Enchantment = 7;
  Visitor visitor(SandboxOptions().inhabitants);
  visitor.Enter();
  World& world = visitor.world;
  Actor& self = visitor.Self();
  const auto answer = [&](const Bytes& request) { world.Answer(self, request); };
  // Without a spear this gives an empty item whose object id is 0, which is how the loop below
  // sees that it has really left the bag.
  const auto carried = [&] {
    const auto found = std::ranges::find(self.items, sample::item::Spear, &InventoryItem::itemId);
    return found == self.items.end() ? InventoryItem() : *found;
  };
  world.Get<Bag>().Give(self, sample::item::Spear);
  world.Get<Bag>().Rework(self, carried().objectId, [](InventoryItem& item) { item.enchant = Enchantment; });
  // The pet must be there before the way that hands the spear to it.
  world.RunCommand("pet");

  // The ground and the pet give the spear a new id, so it is predicted just before the handover,
  // as the one after the next free id.
  std::int32_t elsewhere = 0;  // its id there
  const struct {
    const char* way;
    std::function<void(const InventoryItem&)> give;
    std::function<void()> back;
  } ways[] = {
      {"the ground",
       [&](const InventoryItem& item) {
         elsewhere = world.NewObjectId() + 1;
         answer(InventoryItemActions::Drop(item, 1, self.body.position));
       },
       [&] { answer(TargetRequests::Select(elsewhere, self.body.position, false)); }},
      {"the pet",
       [&](const InventoryItem& item) {
         elsewhere = world.NewObjectId() + 1;
         answer(BeginRequest(PetRequestOpcode::GivePetItem).D(item.objectId).Q(1).Bytes());
       },
       [&] { answer(BeginRequest(PetRequestOpcode::TakePetItem).D(elsewhere).Q(1).D(0).Bytes()); }},
      {"a letter",
       [&](const InventoryItem& item) {
         const MailSelection chosen{item.objectId, 1};
         answer(MailRequests::Send(Companions(world).back().name, "Копьё", "", false, 0, {&chosen, 1}));
       },
       [&] { answer(MailRequests::CancelSent(1)); }},
      {"a parcel",
       [&](const InventoryItem& item) {
         const FreightSelection chosen{item.objectId, 1};
         answer(FreightRequests::Send(self.Id(), {&chosen, 1}));
       },
       [&] {
         // The parcel is addressed to himself and is handed over on entering, so his entry is
         // repeated for each feature without his leaving the world.
         for (const auto& feature : world.Features()) feature->Entered(self);
       }},
  };
  // The ways share one spear: each starts with what the previous one brought back, so an
  // enchantment lost on one way would be missing on all that follow.
  for (const auto& [way, give, back] : ways) {
    give(carried());
    EXPECT_EQ(carried().objectId, 0) << way;
    back();
    visitor.Live(1);
    EXPECT_EQ(carried().enchant, Enchantment) << way;
  }
}

TEST(SandboxWays, AnInterruptedTeleportNeitherMovesNorCosts) {
  constexpr int Quay = 2;
  for (const bool interrupted : {false, true}) {
    Visitor visitor;
    visitor.Enter();
    Actor& self = visitor.Self();
    // One level above the free teleports, so that the journey has a price and the money can tell
    // whether it was made.
    self.body.level = sample::FreeTeleportLevel + 1;
    const std::int64_t money = Bag::Count(self, Bag::Money);
    const WorldPosition from = self.body.position;
    visitor.world.RunCommand(Concat("link depart ", Quay));
    // Sent before any time has passed, while the teleport is still being prepared.
    if (interrupted) visitor.world.Answer(self, BeginRequest(CombatRequestOpcode::CancelTarget).H(0).Bytes());
    visitor.Live(2);
    // Both comparisons work in two directions: interrupted, he keeps his place and his money;
    // otherwise he must have moved and paid.
    EXPECT_EQ(HorizontalDistance(self.body.position, from) == 0, interrupted);
    EXPECT_EQ(Bag::Count(self, Bag::Money) == money, interrupted);
  }
}

TEST(SandboxBarter, TakesThePlainSwordAndLeavesTheEnchantedOne) {
  Visitor visitor;
  visitor.Enter();
  Actor& self = visitor.Self();
  Bag& bag = visitor.world.Get<Bag>();
  bag.Give(self, sample::item::HarbourSword, 2);
  bag.Give(self, sample::item::IronOre, 100);
  bag.Give(self, sample::item::CrystalD, 100);
  const auto precious = std::ranges::find_if(self.items, [](const InventoryItem& item) {
    return item.itemId == sample::item::HarbourSword && !item.equipped;
  });
  // The id is copied before Rework, which may change the list that the iterator points into.
  const std::int32_t id = precious->objectId;
  bag.Rework(self, id, [](InventoryItem& item) { item.enchant = 7; });

  MultiSellStore offers;
  // The offers are read as a client reads them, and the choice below is built from what the store
  // holds.
  self.tell = [&](const Bytes& packet) { offers.Apply(packet); };
  visitor.world.RunCommand("link multisell");
  const auto forSwords = std::ranges::find_if(*offers.Entries(), [](const Snapshot<ExchangeEntry>& entry) {
    return entry->ingredients.front().itemId == sample::item::HarbourSword;
  });
  ASSERT_NE(forSwords, offers.Entries()->end());
  visitor.world.Answer(self, offers.Choose((*forSwords)->id, 1));
  // The exchange took 20 of the 100 ore, so it did go through; without that, the sword still being
  // there would mean nothing.
  EXPECT_EQ(Bag::Count(self, sample::item::IronOre), 80);
  EXPECT_NE(Bag::Loose(self, id), nullptr);
}

TEST(SandboxShop, SellsNothingWhenOneOfTheItemsIsNoLongerThere) {
  Visitor visitor;
  visitor.Enter();
  Actor& self = visitor.Self();
  visitor.world.Get<Bag>().Give(self, sample::item::IronOre, 5);
  // Takes the object id of an item he holds but any count, so a row can claim more than there is.
  const auto row = [&self](std::int32_t itemId, std::int64_t count) {
    const auto held = std::ranges::find(self.items, itemId, &InventoryItem::itemId);
    return TransactionQuantity{.id = held->objectId, .count = count, .itemId = itemId};
  };
  const std::int64_t bread = Bag::Count(self, sample::item::Bread);
  // The bread can be sold, but the second row asks for 6 of 5 ore. Selling row by row would take
  // the bread before the lack is noticed.
  const std::array rows = {row(sample::item::Bread, bread), row(sample::item::IronOre, 6)};
  visitor.world.Answer(self, CommerceRequests::Sell(CommerceRequests::DirectSellListId, rows));
  // With no bread at the start, an unchanged count would prove nothing.
  EXPECT_GT(bread, 0);
  EXPECT_EQ(Bag::Count(self, sample::item::Bread), bread);
  EXPECT_EQ(visitor.heard, CombatOpcode::ActionFailed);
}

}  // namespace
}  // namespace orvessa::sandbox
