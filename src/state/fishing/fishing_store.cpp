/*
 * Tracks who is fishing, and whether the own character can fish where he stands, from server
 * packets. Apply copies the known actor or makes a new one, lets one reader function per packet
 * kind change the copy, and stores it only after the body has been read to its end. Times are
 * moved back by the age of the packet, so motions start when they happened and not when they were
 * handled.
 */
#include "state/fishing/fishing_store.h"

#include <array>
#include <cmath>

#include "state/packet_checks.h"
#include "state/requests.h"

namespace orvessa {
namespace {

using Motion = FishingMotion;

int Field(WireReader& reader, int highest) {
  const int value = reader.C();
  Demand(value <= highest, "Invalid fishing field");
  return value;
}

bool Flag(WireReader& reader) {
  const int value = reader.C();
  Demand(value <= 1, "Invalid fishing boolean");
  return value;
}

// Restarts the motion's time even when the motion stays the same, as with two pumps in a row.
void Begin(FishingActor& actor, Motion motion, double at) {
  actor.motion = motion;
  actor.motionSeconds = at;
}

void ReadCast(WireReader& reader, FishingActor& actor, double at) {
  reader.Skip(1);
  actor.bait = WorldPosition::Read(reader);
  Field(reader, 2);
  actor.outcome = FishingOutcome::None;
  actor.lineCast = actor.sessionObserved = true;
  Begin(actor, Motion::Cast, at);
}

// The field chooses the outcome: 0 lost, 1 caught, 2 stopped. Only a stop ends the session; after
// a loss or a catch the line is in but the session goes on.
void ReadEnd(WireReader& reader, FishingActor& actor, double at) {
  using enum FishingOutcome;
  actor.outcome = std::array{Lost, Caught, Stopped}[Field(reader, 2)];
  actor.lineCast = false;
  if (actor.outcome == Stopped) actor.sessionObserved = false;
  Begin(actor, Motion::End, at);
}

void ReadFight(WireReader& reader, FishingActor& actor, bool update, double at) {
  actor.timeSeconds = reader.D();
  actor.fishHp = reader.D();
  Demand(actor.timeSeconds >= 0 && actor.fishHp >= 0, "Invalid fishing combat values");
  Field(reader, 1);
  Field(reader, 2);
  // The start of a fight carries no motion field and means waiting. In an update 0 is waiting, 1
  // pumping and 2 reeling, and the field must be read before the penalty that follows it.
  Begin(actor, std::array{Motion::Wait, Motion::Pump, Motion::Reel}[update ? Field(reader, 2) : 0], at);
  if (update) Demand(reader.D() >= 0, "Invalid fishing penalty");
  Flag(reader);
}

void ReadLine(WireReader& reader, FishingActor& actor, double at) {
  const bool cast = Flag(reader);
  actor.bait = WorldPosition::Read(reader);
  // The old state is compared before it is overwritten, so a repeated report of a cast line does
  // not restart the motion.
  if (cast && !actor.lineCast) Begin(actor, Motion::Wait, at);
  actor.lineCast = cast;
  actor.sessionObserved |= cast;
}

}  // namespace

Bytes FishingRequests::AutoFish(bool start) { return BeginRequest(AutoFishOpcode).C(start).Bytes(); }

bool FishingStore::Apply(ByteSpan packet, std::int32_t playerId, double ageSeconds) {
  using Opcode = FishingOpcode;
  const int key = PacketKey(packet);
  if (key != Opcode::LineCast && key != Opcode::Ended && key != Opcode::FightBegins && key != Opcode::FightUpdate &&
      key != Opcode::LineState && key != Opcode::WaterCheck)
    return false;
  Demand(std::isfinite(ageSeconds) && ageSeconds >= 0, "Invalid fishing packet age");
  // With the clock at 100 and a packet 2 seconds old, the event is dated 98.
  const double at = Now() - ageSeconds;
  WireReader reader = BodyOf(packet);
  if (key == Opcode::WaterCheck) {
    CheckWater(reader, playerId, at);
    return true;
  }

  const std::int32_t id = ReadId(reader, "Invalid fishing actor");
  const FishingActor* known = Actor(id);
  FishingActor next = known ? *known : FishingActor{.objectId = id};
  switch (key) {
    case Opcode::LineCast: ReadCast(reader, next, at); break;
    case Opcode::Ended: ReadEnd(reader, next, at); break;
    case Opcode::LineState: ReadLine(reader, next, at); break;
    default: ReadFight(reader, next, key == Opcode::FightUpdate, at);
  }
  reader.End();
  ++next.revision;
  if (id == playerId && key != Opcode::FightBegins && key != Opcode::FightUpdate) ++ownLineRevision;
  // At the limit a newcomer is dropped, while known actors and the own character are still
  // updated.
  if (known || id == playerId || actors.size() < MaximumActors) actors[id] = next;
  ++revision;
  return true;
}

// The server offers the water again when the own character's fishing is over.
void FishingStore::CheckWater(WireReader& reader, std::int32_t playerId, double at) {
  const bool eligible = Flag(reader);
  reader.End();
  water = {true, eligible, at};
  ++revision;
  const auto own = actors.find(playerId);
  // The exchange stands last, so the session flag is cleared only when the other conditions hold,
  // and the actor's revision rises only if the flag was set.
  if (eligible && own != actors.end() && !own->second.lineCast && std::exchange(own->second.sessionObserved, false))
    ++own->second.revision;
}

const FishingActor* FishingStore::Actor(std::int32_t id) const {
  const auto found = actors.find(id);
  return found == actors.end() ? nullptr : &found->second;
}

void FishingStore::InvalidateWater() {
  water = {};
  ++revision;
}

// The revisions are not set back, so readers notice the reset.
void FishingStore::Reset() {
  actors.clear();
  InvalidateWater();
}

}  // namespace orvessa
