/*
 * Turns a player's packets into calls on the world or into direct replies. ReadRequestOpcode takes
 * the opcode off the reader, then AnswerPlayer finds that number in a table and hands the matching
 * function a Request. The functions read their fields from the shared reader in wire order, so
 * both the order of reads and the order of these two calls matter.
 */
#include "sandbox/world/player_requests.h"

#include <algorithm>

#include "runtime/format.h"
#include "runtime/log.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "state/opcodes.h"

// To teach the sandbox a request: a function here, its line in Handlers, and a builder in sandbox/packets.
namespace orvessa::sandbox {
namespace {

// How far a client's idea of its position may be from ours before it is corrected.
constexpr double PositionTolerance = 300;
constexpr double LongestWalk = 10'000;

// Passed by value, but it holds references, so a helper that reads `fields` moves the reader on
// for its caller too.
struct Request {
  World& world;
  Actor& player;
  WireReader& fields;

  void Refuse() const { player.Tell(packets::ActionFailed()); }
};

// An entry with this function in Handlers keeps a request that needs no answer out of the log.
void Accept(Request) {}

void CheckPosition(Request r) {
  const WorldEntity& body = r.player.body;
  if (SquaredDistance(WorldPosition::Read(r.fields), body.position) <= PositionTolerance * PositionTolerance) return;
  r.player.Tell(packets::ValidateLocation(body.objectId, body.position, body.heading));
}

void Move(Request r) {
  // Read before CheckPosition, which takes the next fields, the client's own position, from the
  // same reader.
  const WorldPosition destination = WorldPosition::Read(r.fields);
  CheckPosition(r);
  if (r.player.body.dead || HorizontalDistance(r.player.body.position, destination) > LongestWalk) return r.Refuse();
  r.world.Walk(r.player, destination);
}

void StopMoving(Request r) { r.world.Stop(r.player); }

// The level difference is the player's minus the target's: level 20 against level 25 sends -5.
void Target(Request r, const Actor* target) {
  if (!target) return r.Refuse();
  r.player.targetId = target->Id();
  r.player.Tell(packets::OwnTarget(target->Id(), r.player.body.level - target->body.level, target->body.dead));
}

void SelectOnly(Request r) { Target(r, r.world.Find(r.fields.D())); }

void Attack(Request r) {
  const Actor* foe = r.world.Find(r.fields.D());
  if (!foe || !foe->body.attackable || foe->body.dead || r.player.body.dead) return r.Refuse();
  if (r.player.targetId != foe->Id()) Target(r, foe);
  r.world.Fight(r.player, *foe);
}

// Choosing the target again attacks it.
void Select(Request r) { WireReader(r.fields).D() == r.player.targetId ? Attack(r) : SelectOnly(r); }

// A running fight is stopped in either case; the target itself is dropped only when the field is
// not zero.
void CancelTarget(Request r) {
  const bool dropsTarget = r.fields.H() != 0;
  if (r.player.foeId != 0) r.world.Stop(r.player);
  if (!dropsTarget) return;
  r.player.targetId = 0;
  r.player.Tell(packets::TargetRemoved(r.player.Id(), r.player.body.position));
}

void Say(Request r) {
  MainChatMessage line{.objectId = r.player.Id(), .name = r.player.body.name, .playerSpeaker = true};
  line.text = r.fields.S(MainChatRequests::MaximumTextLength);
  line.channel = r.fields.Count(ChatChannel::World);
  if (line.channel != ChatChannel::Whisper) return r.world.TellAll(packets::Chat(line));
  r.fields.Skip(1);
  const std::string recipient = r.fields.S(MainChatRequests::MaximumRecipientLength);
  // The listener is told before `line.name` changes, because he must see the sender's name. The
  // sender then gets the same line back under "->" and the recipient.
  if (const Actor* listener = r.world.FindPlayer(recipient)) listener->Tell(packets::Chat(line));
  line.name = "->" + recipient;
  r.player.Tell(packets::Chat(line));
}

void ListItems(Request r) {
  for (const Bytes& packet : InventoryPackets(r.player)) r.player.Tell(packet);
}

void ListSkills(Request r) { r.player.Tell(packets::SkillList({})); }

void Restart(Request r) { r.player.body.dead ? r.world.Revive(r.player) : r.Refuse(); }

struct Handler {
  int opcode;
  void (*answer)(Request);
};

constexpr Handler Handlers[] = {
    {ClientOpcode::Hello, Accept},
    {ClientOpcode::Appearing, Accept},
    {ClientOpcode::Move, Move},
    {ClientOpcode::StopMoving, StopMoving},
    {ClientOpcode::ValidatePosition, CheckPosition},
    {ClientOpcode::Select, Select},
    {ClientOpcode::SelectOnly, SelectOnly},
    {ClientOpcode::Attack, Attack},
    {ClientOpcode::CancelTarget, CancelTarget},
    {ClientOpcode::Say, Say},
    {ClientOpcode::Inventory, ListItems},
    {ClientOpcode::Skills, ListSkills},
    {ClientOpcode::RestartPoint, Restart},
};

}  // namespace

// A second value is read only after the ClientExtended marker, and Extended turns it into the
// number that Handlers uses.
int ReadRequestOpcode(WireReader& request) {
  const int opcode = request.C();
  return opcode == WirePacket::ClientExtended ? Extended(request.H()) : opcode;
}

void AnswerPlayer(World& world, Actor& player, int opcode, WireReader& request) {
  // The table is searched from the top, so the first entry with an opcode wins over a later one.
  const Handler* handler = std::ranges::find(Handlers, opcode, &Handler::opcode);
  if (handler != std::end(Handlers)) return handler->answer({world, player, request});
  LogInfo(Format(Culture::Invariant(), "[Sandbox] no answer to request 0x{0:x2}", opcode));
}

}  // namespace orvessa::sandbox
