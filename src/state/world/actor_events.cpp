/*
 * Turns packets about a single actor into changes of its WorldEntity. ApplyActorEvent finds a
 * member function by packet key and runs it on a temporary ActorEvent that holds the reader, the
 * actor table and the time. Apart from Title and StartRotation, the handlers read their fields and
 * pass a verdict on them to Finish, which checks the packet and looks up the actor. A valid packet
 * for an unknown actor is normally dropped, yet still counts as handled.
 */
#include "state/world/actor_events.h"

#include "state/inventory/inventory_opcodes.h"
#include "state/packet_checks.h"
#include "state/world/movement.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

namespace {

// Applies one packet to one actor. Every function reads and checks the whole packet before it writes.
class ActorEvent {
 public:
  ActorEvent(ByteSpan packet, ActorTable& actors, double now)
      : packet(packet), reader(BodyOf(packet)), actors(actors), now(now) {}

  void SocialAction() {
    // Looks at the action without moving the reader: one opcode byte and the 4-byte id come before
    // it. LevelUp can therefore start reading at the id.
    if (WirePacket::Int32At(packet, 5) == LevelUpAction) return LevelUp();
    const std::int32_t id = reader.D(), action = reader.D(), reserved = reader.D();
    WorldEntity* actor = Finish(id, action >= 0 && reserved == 0, "SocialAction fields");
    if (!actor) return;
    actor->BeginSpecialAction(ActorSpecialAction::None, now);
    actor->socialActionId = action;
    actor->actionFromChair = false;
    // Counts each packet, so the same action twice in a row is still visible as a change.
    ++actor->socialEchoes;
  }

  void MoveType() {
    const std::int32_t id = reader.D(), type = reader.D(), reserved = reader.D();
    WorldEntity* actor = Finish(id, Between(type, 0, 1) && reserved == 0, "ChangeMoveType fields");
    if (actor) actor->running = type == 1;
  }

  void WaitType() {
    const std::int32_t id = reader.D(), type = reader.D();
    const WorldPosition position = WorldPosition::Read(reader);
    WorldEntity* actor = Finish(id, Between(type, Posture::Sit, Posture::FakeDeathEnds), "ChangeWaitType fields");
    if (!actor) return;
    // Tests the old fakeDeath, so it must come before that field is overwritten below. An actor
    // that was not feigning stays dead.
    if (type == Posture::FakeDeathEnds && actor->fakeDeath) actor->dead = false;
    if (type == Posture::Stand && !actor->isNpc) actor->ObserveStoreEnded();
    // Taken before the action is cleared, so that it tells where the actor was when this packet
    // came.
    const bool fromChair = actor->chairId != 0;
    actor->ClearActorAction();
    actor->actionFromChair = fromChair;
    actor->postureAction = type;
    actor->sitting = type == Posture::Sit;
    // Any other posture ends a feigned death.
    actor->fakeDeath = type == Posture::FakeDeath;
    actor->actionStarted = now;
    actor->StopAt(position);
    actor->InterruptCombatAction();
  }

  void Relation() {
    // The fields are read in one fixed layout, so another mask is refused instead of being
    // misread.
    Demand(reader.C() == 2, "RelationChanged update mask");
    const std::int32_t id = reader.D();
    const std::int64_t relation = reader.Q();
    const std::int32_t attackable = reader.C(), reputation = reader.D(), pvpFlag = reader.C();
    WorldEntity* actor = Finish(id, attackable <= 1 && pvpFlag <= WorldEntity::LastPvpFlag, "RelationChanged fields");
    if (!actor) return;
    actor->relation = relation;
    actor->reputation = reputation;
    actor->pvpFlag = pvpFlag;
    actor->attackable = attackable == 1;
    // Tells a relation that was received as zero from one that never came.
    actor->relationKnown = true;
  }

  void Title() {
    const std::int32_t id = ReadId(reader, IdentityRule);
    std::string title = reader.S(1024);
    reader.End();
    if (WorldEntity* actor = actors.Find(id)) actor->title = std::move(title);
  }

  void ChairSit() {
    const std::int32_t id = ReadId(reader, IdentityRule), chair = reader.D();
    WorldEntity* actor = Finish(id, chair >= 1, "ChairSit static identity");
    // The packet is checked in full even for a dead actor, which is then left as it is.
    if (!actor || actor->dead) return;
    actor->ClearActorAction();
    // WaitType reads this later to learn that the change of posture began on a chair.
    actor->chairId = chair;
    actor->actionFromChair = actor->sitting = true;
    actor->moving = false;
    // Without this the actor would keep a destination that it no longer walks to.
    actor->destination = actor->position;
    actor->InterruptCombatAction();
  }

  void FlyToLocation() {
    // Types 0 and 1 also start a knockback, while 2 and 3 only move the actor.
    constexpr int LastThrow = 1, LastType = 3;
    const std::int32_t id = ReadId(reader, IdentityRule);
    const WorldPosition destination = WorldPosition::Read(reader);
    reader.Skip(WorldPosition::WireSize);  // the origin
    const std::int32_t type = reader.D();
    bool valid = Between(type, 0, LastType);
    // The reads happen even when the type is already bad, so the reader stands at the end of the
    // packet for Finish. Joining them with && would skip them.
    for (int i = 0; i < 3; ++i) valid &= reader.D() >= 0;
    WorldEntity* actor = Finish(id, valid, "FlyToLocation fields");
    if (!actor || actor->dead) return;
    Displace(*actor, destination);
    if (type <= LastThrow) actor->BeginSpecialAction(ActorSpecialAction::Knockback, now);
  }

  void StartRotation() {
    const WorldRotation rotation = WorldRotation::Read(reader);
    if (WorldEntity* actor = actors.Find(rotation.objectId)) rotation.Apply(*actor);
  }

  void RotationEnd() {
    const std::int32_t id = reader.D(), heading = reader.D();
    // Any heading is accepted; only the id and the length are checked.
    WorldEntity* actor = Finish(id, true, "ExRotation actor");
    if (!actor) return;
    actor->SetHeading(heading);
    actor->rotation.Stop(0);
  }

  void InventoryWeight() {
    const std::int32_t id = reader.D(), load = reader.D(), maximum = reader.D();
    // Called for its checks alone. The stats are reached through Entity, so a null from the lookup
    // plays no part here.
    Finish(id, load >= 0 && maximum >= 0, "ExUserInfoInvenWeight fields");
    CharacterStatsState& stats = actors.Entity(id).characterStats;
    stats.currentLoad = load;
    stats.maximumLoad = maximum;
    stats.Changed();
  }

  void Ride() {
    const std::int32_t id = reader.D(), mounting = reader.D(), type = reader.D(), npc = reader.D();
    const WorldPosition position = WorldPosition::Read(reader);
    // When dismounting, the NPC value may be the bare offset, which stands for no NPC. When
    // mounting, it must be a real id.
    const bool valid = Between(mounting, 0, 1) && Between(type, 0, WorldEntity::LastMountType) &&
                       (IsWireNpcId(npc) || (npc == NpcIdOffset && !mounting));
    WorldEntity* actor = Finish(id, valid, "Ride fields");
    if (!actor) return;
    // The offset is taken off: NpcIdOffset + 5 gives 5. A dismount passes 0, whatever NPC the
    // packet names.
    actor->ObserveMount(type, mounting ? npc - NpcIdOffset : 0);
    Displace(*actor, position);
  }

  void Dice() {
    const std::int32_t id = reader.D(), item = reader.D(), number = reader.D();
    const WorldPosition position = WorldPosition::Read(reader);
    WorldEntity* actor = Finish(id, item >= 1 && Between(number, 1, 6), "Dice fields");
    if (!actor) return;
    actor->diceItemId = item;
    actor->diceNumber = number;
    actor->dicePosition = position;
    actor->diceStarted = now;
    // Lets a second throw with the same number be told from the first.
    ++actor->diceRevision;
  }

  void Cubics() {
    const std::int32_t id = reader.D(), count = reader.H();
    // The count is checked before it decides how many ids are read.
    Demand(id >= 1 && count <= WorldEntity::MaximumCubics, "Cubic fields");
    const IdList cubics = ReadIdList(reader, count);
    Demand(!HasDuplicates(cubics), "Duplicate cubic");
    const std::int32_t agathion = reader.D();
    if (WorldEntity* actor = Finish(id, agathion >= 0, "Agathion identity")) actor->ObserveCubics(cubics, agathion);
  }

 private:
  static constexpr const char* IdentityRule = "Actor action identity";

  void LevelUp() {
    // The accepted form is three 4-byte values, 12 bytes in all.
    if (reader.Remaining() != 3 * 4) return;  // another form of the packet, which shows nothing
    const std::int32_t id = reader.D();
    // Skips the action, which SocialAction has already looked at.
    reader.Skip(4);
    // The last value is read while the arguments are evaluated, so it is consumed before Finish
    // checks for the end.
    WorldEntity* actor = Finish(id, reader.D() == 0, "Level-up event");
    if (!actor) return;
    actor->levelUpStarted = now;
    ++actor->levelUpRevision;
    ++actor->socialEchoes;
  }

  // Checks that the packet ends here, with a valid id and valid fields. Returns null when the actor is not known.
  WorldEntity* Finish(std::int32_t id, bool valid, const char* rule) {
    // Both checks come before the lookup, so a malformed packet throws even when its actor is
    // unknown.
    reader.End();
    Demand(id >= 1 && valid, rule);
    return actors.Find(id);
  }

  // For packets that put an actor somewhere at once: whatever it was doing ends, and it stands
  // still at the new position.
  static void Displace(WorldEntity& actor, WorldPosition position) {
    actor.ClearActorAction();
    actor.InterruptCombatAction();
    actor.StopAt(position);
  }

  // Kept beside the reader for the look ahead in SocialAction.
  ByteSpan packet;
  WireReader reader;
  ActorTable& actors;
  double now;
};

using Handler = void (ActorEvent::*)();

// Null marks a key that is not handled here. A new handler needs a case in this switch to be
// reached.
Handler HandlerOf(int key) {
  // clang-format off
  switch (key) {
    case WorldOpcode::SocialAction: return &ActorEvent::SocialAction;
    case WorldOpcode::MoveType: return &ActorEvent::MoveType;
    case WorldOpcode::WaitType: return &ActorEvent::WaitType;
    case WorldOpcode::Relation: return &ActorEvent::Relation;
    case WorldOpcode::Title: return &ActorEvent::Title;
    case WorldOpcode::ChairSit: return &ActorEvent::ChairSit;
    case WorldOpcode::FlyToLocation: return &ActorEvent::FlyToLocation;
    case WorldOpcode::StartRotation: return &ActorEvent::StartRotation;
    case WorldOpcode::RotationEnd: return &ActorEvent::RotationEnd;
    case InventoryOpcode::InventoryWeight: return &ActorEvent::InventoryWeight;
    case WorldOpcode::Ride: return &ActorEvent::Ride;
    case WorldOpcode::Dice: return &ActorEvent::Dice;
    case WorldOpcode::Cubics: return &ActorEvent::Cubics;
    default: return nullptr;
  }
  // clang-format on
}

}  // namespace

bool ApplyActorEvent(ByteSpan packet, ActorTable& actors, double now) {
  // Looked up first, so that no reader is made for a packet that belongs elsewhere.
  const Handler handler = HandlerOf(PacketKey(packet));
  if (!handler) return false;
  (ActorEvent(packet, actors, now).*handler)();
  return true;
}

}  // namespace orvessa
