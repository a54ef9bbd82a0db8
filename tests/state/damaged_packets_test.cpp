// Every decoder gets its own valid packets cut, lengthened and mutated. It may decline one, take it or throw a
// DataError; unless it took the packet, its store must be exactly as before.
#include "samples.h"
#include "sandbox/packets/handshake_packets.h"
#include "state/combat/combat_opcodes.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_store.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/lobby/character_lobby.h"
#include "state/lobby/character_selection_prompt.h"
#include "state/lobby/lobby_opcodes.h"
#include "state/messages/message_opcodes.h"
#include "state/messages/npc_dialogue.h"
#include "state/packet_checks.h"
#include "state/world/compass_zone.h"
#include "state/world/world_opcodes.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;
using Packets = std::vector<Bytes>;

// One thing that packets are offered to. Apply returns whether the packet was taken, and may
// throw; Remember keeps a copy of the present state, and IsAsRemembered compares with that copy.
class Subject {
 public:
  virtual ~Subject() = default;
  virtual bool Apply(ByteSpan packet) = 0;
  virtual void Remember() = 0;
  virtual bool IsAsRemembered() const = 0;
};

// A store that is a value, or a decoder without a store.
template <class Store>
class ValueSubject : public Subject {
 public:
  // The store starts as its own baseline. Since apply takes the store as its first argument, it
  // can be a lambda or a pointer to a member function, as long as the result converts to bool.
  ValueSubject(Store store, std::function<bool(Store&, ByteSpan)> apply) : store(store), before(store), apply(apply) {}
  bool Apply(ByteSpan packet) override { return apply(store, packet); }
  void Remember() override { before = store; }
  bool IsAsRemembered() const override { return store == before; }

 private:
  Store store, before;
  std::function<bool(Store&, ByteSpan)> apply;
};

// Entities() hands out pointers, so the entities are copied out: comparing pointers would tell
// only whether they are the same objects. std::tuple deduces values rather than references, which
// keeps the picture unchanged when the world goes on.
auto Picture(const WorldState& world) {
  std::vector<WorldEntity> actors;
  actors.reserve(world.Entities().size());
  for (const auto& [id, actor] : world.Entities()) actors.push_back(*actor);
  return std::tuple(std::move(actors), world.Actors().PendingTitles(), world.Actors().NpcNames(), world.Vehicles(),
                    world.lifecycle, world.pet, world.doorConfirmation, world.PlayerId(), world.GameMinuteOfDay());
}

// The world and everything that builds on it, in the order of a frame.
class WorldSubject : public Subject {
 public:
  bool Apply(ByteSpan packet) override {
    now += 0.05;
    if (WirePacket::Opcode(packet) == LobbyOpcode::CharacterSelected) {
      WireReader reader = BodyOf(packet);
      world.Selected(reader);
      return true;
    }
    const bool taken = combat.Apply(packet) || world.Apply(packet, now);
    // Observe stands on the left of && because it has to see the packet whether or not it was
    // taken, after the stores have been updated. A packet is declined here only when combat, world
    // and presentation have all declined it.
    if (!presentation.Observe(world, &combat, packet, now, 0.01) && !taken) return false;
    // Passengers move on only after a packet was taken. Doing so before the return above could
    // change the world on a declined packet, and IsAsRemembered would fail.
    world.AdvancePassengers(now);
    return true;
  }
  void Remember() override { before = State(); }
  bool IsAsRemembered() const override { return State() == before; }

 private:
  using All = std::tuple<decltype(Picture(std::declval<WorldState>())), CombatStore, int>;
  // The presentation takes part with its number of pending cues only, and the advancing time is
  // left out, as it moves on declined packets too.
  All State() const { return {Picture(world), combat, presentation.PendingCues()}; }

  // Members are initialized in the order of their declaration, so the clock must stay above the
  // world that is built from it.
  ManualClock clock;
  WorldState world = PopulatedWorld(clock);
  CombatStore combat{Me};
  CombatPresentation presentation;
  double now = 1;
  // Empty until the first Remember, and an empty optional equals no state, so IsAsRemembered is
  // false until then.
  std::optional<All> before;
};

struct Family {
  const char* name;
  std::function<std::unique_ptr<Subject>()> make;
  std::function<Packets()> valid;  // ordered so that each packet finds the objects that it is about
};

std::unique_ptr<Subject> World() { return std::make_unique<WorldSubject>(); }

template <class Store, class Apply>
auto Of(Apply apply) {
  // Each call makes a new default-constructed store, so no round inherits damage from an earlier
  // one. Copying apply into the lambda keeps it alive after Of has returned.
  return [=] { return std::make_unique<ValueSubject<Store>>(Store(), apply); };
}

template <class Store>
auto Of() {
  return Of<Store>(&Store::Apply);
}

template <class Store>
auto OfEffects() {
  return Of<Store>([](Store& store, ByteSpan packet) { return store.ApplyAt(packet, 100, 0.5); });
}

// A decoder that keeps nothing: it is enough that it returns or throws a DataError.
template <class Decode>
auto OfDecoder(Decode decode) {
  return Of<std::monostate>([=](std::monostate&, ByteSpan packet) {
    decode(packet);
    return true;
  });
}

constexpr WorldPosition Here{100, 200, -300}, There{-4000, 5000, 60};

Packets Players() {
  // The rider gets a mount, cubics and abnormal effects. Its CharInfo comes before its store sign,
  // while 900 gets the sign first, so both orders are met.
  WorldEntity rider = Player(Other);
  rider.ObserveMount(1, 12526);
  rider.ObserveCubics(IdList{3, 4}, 5);
  rider.CombatVisuals().SetAbnormalEffects(IdList{21, 22});
  return {CharacterSelected(Player(Me), 700),
          UserInfo(Player(Me)),
          UserInfo(Player(Me), {1, 7, 15}),
          CharInfo(rider),
          StoreSign({900, true, false, "Куплю"}),
          CharInfo(Player(900)),
          StoreSign({Other, false, true, "Кузня"}),
          Begin(WorldOpcode::PackageSign).D(Me).S("Оптом").Bytes(),
          StatusUpdate(Me, {{StatusAttribute::Hp, 5}, {StatusAttribute::Level, 41}, {StatusAttribute::Experience, 9}})};
}

Packets Creatures() {
  WorldEntity pet = Npc(302);
  pet.summonType = orvessa::PetInfo::PetKind;
  const DoorPacket door{.objectId = Gate, .permanentId = 24, .hp = 5, .maxHp = 9, .closed = true};
  return {NpcInfo(Npc(Wolf)), SummonInfo(Npc(301)), SummonInfo(pet),       ServerObjectInfo(Npc(303)),
          StaticObject(door), DoorStatus(door),     DoorBinding(Gate, 25), Confirmation({1140}, 0, Gate)};
}

Packets Movements() {
  return {MoveToLocation(Wolf, There, Here),
          MoveToTarget(Wolf, Me, 40, Here, There),
          ValidateLocation(Me, Here, 1),
          StopMove(Wolf, There, 2),
          StartRotation(Me, 3, 1, 4),
          StopRotation(Me, 5, 6),
          RotationEnd(Me, 7),
          FlyToLocation(Other, There, Here, 1),
          Teleport(Me, There, 8)};
}

// The ship has to come first, as the rest refers to it. Other gets off again but Me does not, so
// the closing deletion takes away a ship with a passenger on deck.
Packets Voyages() {
  return {VehicleInfo(Ship, Here, 100),
          GetOnVehicle(Me, Ship, {1, 2, 3}),
          GetOnVehicle(Other, Ship, {}),
          VehicleDeparture(Ship, 300, 10, There),
          MoveOnDeck(Me, Ship, {50, 60, 3}, {1, 2, 3}),
          PositionOnDeck(Me, Ship, {5, 6, 3}, 9),
          StopOnDeck(Me, Ship, {7, 8, 3}, 10),
          VehiclePosition(Ship, Here, 11),
          VehicleRunState(Ship, 0),
          GetOffVehicle(Other, Ship, There),
          DeleteObject(Ship)};
}

Packets Events() {
  return {SocialAction(Me, 3),     SocialAction(Me, 2122), MoveType(Me, false),       ChairSit(Me, 8),
          WaitType(Me, 1, Here),   Title(Me, "Герой"),     Relation(Player(Other)),   Ride(Other, 1, 12526, Here),
          Dice(Me, 4625, 6, Here), Cubics(Me, {1, 2}, 3),  InventoryWeight(Me, 5, 10)};
}

// Holds one argument of each of six kinds, as they fill different fields. It serves the
// confirmation in Lives and the SystemMessages family.
orvessa::SystemMessage EveryArgument() {
  using A = SystemMessageArgument;
  return {35,
          {{.type = A::Text, .text = "Волк"},
           {.type = A::Number, .number = -1},
           {A::Npc, 5},
           {A::Item, 57},
           {A::Skill, 3, 2, 1},
           {.type = A::Position, .position = Here}}};
}

// Item 700 is picked up again while 701 stays on the ground. Wolf dies before it is revived, and
// Other is deleted last because the confirmation before it names Other.
Packets Lives() {
  return {ItemOnGround({700, 57, 0, 1, 5}),
          ItemOnGround({701, 57, Wolf, 1, 5}),
          PickUp(Me, 700, Here),
          Die({Wolf, 7, true}),
          Revive(Wolf),
          Confirmation(EveryArgument(), 5000, Other),
          DeleteObject(Other)};
}

Packets Companions() {
  return {packets::PetInfo(Pet()),
          PetShow(Pet()),
          PetItemList({Item(1), Item(2)}),
          PetInventoryUpdate({{ItemChange::Removed, Item(1)}, {ItemChange::Added, Item(3)}}),
          PetStatus(Pet()),
          StatusUpdate(Companion, {{StatusAttribute::Hp, 5}, {StatusAttribute::Level, 3}}),
          packets::PetInfo(Pet(401, orvessa::PetInfo::SummonKind)),
          SummonTime(100, 50),
          PetRemoved(Pet(401, orvessa::PetInfo::SummonKind))};
}

Packets Fights() {
  return {TargetSelected(Me, Wolf, Here),
          OwnTarget(Wolf, -2),
          AttackStance(Me, true),
          Attack({Me, Here, There, {{Wolf, 10, 12, 3}, {Other, 0, 1}}}),
          SkillUse({Me, Wolf, 1177, 2, 4000}),
          Gauge({Me, 0, 1000, 3000}),
          SkillLaunch({Me, 1177, 2, {Wolf, Me}}),
          SkillCancel(Me),
          SkillUse({Me, Me, 2039, 1}),
          AbnormalVisuals(Wolf, {21, 4}),
          Begin(CombatOpcode::AbnormalVisuals).D(Me).D(0).H(1).H(5).Bytes(),
          ActionFailed(1),
          TargetRemoved(Me, Here)};
}

Packets Items() {
  // An augmented record is longer than a plain one, so the list holds records of both lengths. The
  // update then removes item 1, which the list has brought.
  InventoryItem augmented = Item(2), quest = Item(3);
  augmented.augmentation1 = 5;
  quest.type = InventoryItem::QuestItemType;
  return {ItemListStart(2),
          ItemList({Item(1), augmented}),
          QuestItemList({quest}),
          InventoryUpdate({{ItemChange::Removed, Item(1)}, {ItemChange::Added, Item(4)}}),
          Equipment(Me, {{7, 2, 57}}),
          Currency(1000, 3),
          InventoryLimits(80, 100, 50, 60),
          AutoShot(1463, true, 1),
          ItemReuse({57, 1, 2, 3})};
}

Packets Abilities() {
  // Slots 1 and 2 tie the packets together: auto use is switched on for slot 1, the skill, and the
  // deletion empties slot 2, the item. Likewise macro 2 arrives with the snapshot and is deleted
  // at the end.
  const KnownShortcut skill{ShortcutKind::Skill, 1, 3, false, true, 2}, item{ShortcutKind::Item, 2, 1};
  const GameMacro first{1, 2, "Бой", "", "Б", {{1, 1, 3}, {2, 0, 0, 0, "/attack"}}}, second{2, 0, "Сесть"};
  const Packets macros = MacroSnapshot({first, second});
  return {SkillList({{3, 2}, {4, 1, 0, 0, true}}, 3),
          SkillCooldowns({{3, 2, 10, 5}}),
          BasicActions({0, 2, 5}),
          ShortcutList({skill, item, {ShortcutKind::Action, 3}}),
          ShortcutRegistered(skill),
          ShortcutRegistered(item),
          ShortcutAutoUse(1, true),
          ShortcutDeleted(2),
          macros[0],
          macros[1],
          MacroSaved(first),
          MacroDeleted(2)};
}

Packets Pages() {
  // Mixes what a page parser has to cope with: a comment and a script, named and numeric entities,
  // quoted and bare attribute values, and cells without end tags.
  const std::string html =
      "<html><title>T</title><!-- c --><table><tr><td width='5'>a&amp;&#57;<br><a action=\"bypass x $n\">go</a><td>"
      "<edit var=n value=1><combobox var=c list='a;b'></table><script>x</script><button value=ok action='link a.htm'/>";
  return {NpcPage(Wolf, html), Begin(MessageOpcode::QuestPage).D(1).S("<p>q").D(2).Bytes(),
          Begin(MessageOpcode::PremiumPage).D(1).S("<p>p").D(2).D(0).Bytes()};
}

// Gives the lobby the equality that ValueSubject needs. The revision is among the fields, so a
// declined packet may not even raise a counter.
struct ComparableLobby : CharacterLobby {
  auto Fields() const {
    return std::tuple(Slots(), Templates(), MaximumSlots(), CreationLocked(), LastOpcode(), Error(), Revision());
  }
  bool operator==(const ComparableLobby& other) const { return Fields() == other.Fields(); }
};

Packets LobbyAnswers() {
  return {CharacterList(std::vector{Slot(1), Slot(2)}),
          Templates(std::vector<CharacterTemplate>{{.race = 0, .classId = 10}, {.race = 1, .classId = 18}}),
          CreationAccepted(),
          CreationRefused(2),
          DeletionAccepted(),
          DeletionRefused(3)};
}

const EffectList Buffs{{1204, 2, 0, 3, 60}, {1068, 1, 0, 4, -1}, {1040, 1, 0, 5, 40000}};

std::function<Packets()> Just(Packets all) {
  return [all] { return all; };
}

// Built on the first call and kept to the end, which lets the tests hold a reference to a row. The
// names go into test names, so they must be unique and consist of letters, digits or underscores.
// Where a decoder returns a pointer, a lambda turns that into yes or no.
const std::vector<Family>& Families() {
  static const std::vector<Family> all{
      {"Players", World, Players},
      {"Creatures", World, Creatures},
      {"Movements", World, Movements},
      {"Voyages", World, Voyages},
      {"Events", World, Events},
      {"Lives", World, Lives},
      {"Companions", World, Companions},
      {"Fights", World, Fights},
      {"Items", Of<InventorySkillsStore>(), Items},
      {"Abilities", Of<InventorySkillsStore>(), Abilities},
      {"Automation", Of<AutomationStore>(), Just({packets::AutoPlaySettings({})})},
      {"Compass", Of<CompassZoneStore>(), Just({CompassZone(11)})},
      {"Conditions", Of<PlayerConditionsStore>(), Just({Conditions(2, true, 1, true)})},
      {"Effects", OfEffects<PlayerEffectsStore>(), Just({PlayerEffects(Buffs), ShortBuff(Buffs[0])})},
      {"PartyEffects", OfEffects<PartyEffectsStore>(), Just({PartyEffects(1, Other, Buffs)})},
      {"Weather", Of<WeatherTimeline>([](auto& into, ByteSpan p) { return WeatherProtocol::TryRead(p, into); }),
       Just({Weather(Forecast())})},
      {"Routes", Of<MoveRoute>([](auto& into, ByteSpan p) { return MoveRouteProtocol::TryRead(p, into); }),
       Just({Route(There, {Here, There})})},
      {"Chat", Of<ChatStore>([](auto& chat, ByteSpan p) { return chat.Apply(p) != nullptr; }),
       Just({Chat({.objectId = Wolf, .name = "Волк", .text = "Р-р"}), Chat({.channel = 4, .systemMessageId = 5}),
             Chat({Me, 2, 0, 1, 7, 3, 40, "Аэлин", "Привет", true})})},
      {"SystemMessages", Of<ChatStore>([](auto& chat, ByteSpan p) { return chat.ApplySystem(p) != nullptr; }),
       Just({packets::SystemMessage(EveryArgument())})},
      {"ScreenMessages", OfDecoder(ScreenMessage::Parse), Just({ScreenText({.text = "Осада"})})},
      {"Sounds", OfDecoder(orvessa::PlaySound::Decode), Just({packets::PlaySound({1, "town_theme"})})},
      {"Cinema", OfDecoder(orvessa::CinemaFrame::TryRead), [] { return Packets{packets::CinemaFrame(Broadcast())}; }},
      {"Pages", OfDecoder(NpcDialogue::Decode), Pages},
      {"Lobby", Of<ComparableLobby>(), LobbyAnswers},
      {"Prompts", OfDecoder([](ByteSpan packet) { CharacterSelectionPrompt::Decode(packet, 501); }),
       Just({NpcPage(0,
                     "<a action='bypass -h char_login confirm 7 501'>Войти</a>"
                     "<a action='bypass -h char_login cancel 7'>Отмена</a>")})},
  };
  return all;
}

class DamagedPackets : public testing::TestWithParam<std::size_t> {
 protected:
  // Returns whether the subject has taken the packet.
  static bool Offer(Subject& subject, const Bytes& packet) {
    // A DataError leaves this false, so a throwing decoder must have kept its store intact just
    // like one that returned false. Another exception fails the test.
    bool taken = false;
    try {
      taken = subject.Apply(packet);
    } catch (const DataError&) {
    } catch (const std::exception& error) {
      ADD_FAILURE() << DescribeError(error) << " for " << Hex(packet);
    }
    if (taken) {
      // What was taken becomes the new baseline; otherwise the next declined packet would be
      // compared with a state from before this one.
      subject.Remember();
    } else {
      EXPECT_TRUE(subject.IsAsRemembered()) << Hex(packet);
    }
    return taken;
  }

  const Family& family = Families()[GetParam()];
};

TEST_P(DamagedPackets, LeaveTheStoreAsItWasOrAreTaken) {
  constexpr int Rounds = 300, BlowsPerRound = 8;
  const Packets valid = family.valid();
  Vandal vandal;
  // A full run makes 300 rounds of nine offers per packet: the 9 packets of Movements give 81
  // offers a round and 24,300 in all. The first round with a failure is the last.
  for (int round = 0; round < Rounds && !HasFailure(); ++round) {
    OnSmallStack([&] {
      // Damage that was taken stays for the rest of the round, so that later packets meet odd states too.
      const auto subject = family.make();
      subject->Remember();
      for (const Bytes& packet : valid) {
        for (int blow = 0; blow < BlowsPerRound; ++blow) Offer(*subject, vandal.Damage(packet));
        // The intact packet follows its damaged copies to bring in the objects that later packets
        // are about. Whether it is taken is not checked, as earlier damage may give good reason to
        // decline it.
        Offer(*subject, packet);
      }
    });
  }
}

TEST_P(DamagedPackets, AreSurvivedAtEveryLength) {
  const auto subject = family.make();
  subject->Remember();
  for (const Bytes& packet : family.valid()) {
    // Offers each shorter length, from the empty packet to one byte less than the whole; a 20-byte
    // packet is cut in 20 ways. A cut packet may still be taken.
    for (auto end = packet.begin(); end != packet.end() && !HasFailure(); ++end) Offer(*subject, {packet.begin(), end});
    // The whole packet goes to Apply directly, because Offer would let it be declined. That also
    // skips Offer's Remember, so it follows by hand.
    EXPECT_NO_THROW(EXPECT_TRUE(subject->Apply(packet)) << Hex(packet));
    subject->Remember();
  }
}

INSTANTIATE_TEST_SUITE_P(, DamagedPackets, testing::Range<std::size_t>(0, Families().size()),
                         [](const auto& info) { return Families()[info.param].name; });

}  // namespace
}  // namespace orvessa
