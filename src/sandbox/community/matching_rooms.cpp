/*
 * Simulates rooms for gathering a party, holding at most one room per player, keyed by the
 * player's id. The list offers a single room run by the first two companions, and joining it
 * builds a private copy with the player added. A player can also open a room and invite
 * companions, who join after a short delay if the room still exists. Once a player has a room, the
 * list request shows that room instead.
 */
#include <algorithm>
#include <map>

#include "sandbox/community/companions.h"
#include "sandbox/packets/gathering_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "state/matching/matching_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

constexpr double ThinkingSeconds = 1;
// Tell the client whether the member in a change message has come or gone.
constexpr int AddedMode = 0, RemovedMode = 2;
constexpr std::int32_t CompanionsRoom = 1, OwnRoom = 2;

MatchingRoomMember RecordOf(const WorldEntity& body, bool owner) {
  return {.id = body.objectId,
          .classId = body.classId,
          .level = body.level,
          .status = owner ? MatchingRoomMember::Owner : MatchingRoomMember::Ordinary,
          .name = body.name};
}

// Party rooms. The first two companions have a room, the others wait for one. Command: "invite-room".
class MatchingRooms final : public Feature {
 public:
  explicit MatchingRooms(World& world) : Feature(world) {
    world.On(MatchingRequest::List, [this](Request r) { List(r.player); });
    // The companions' room is the only one that can be joined by id; any other number is refused.
    world.On(MatchingRequest::Join,
             [this](Request r) { r.fields.D() == CompanionsRoom ? Join(r.player) : r.Refuse(); });
    world.On(MatchingRequest::Manage, [this](Request r) { Manage(r); });
    world.On(MatchingRequest::Leave, [this](Request r) { Close(r.player); });
    world.On(MatchingRequest::Dismiss, [this](Request r) { Close(r.player); });
    world.On(MatchingRequest::Kick, [this](Request r) { Kick(r); });
    // Registered with an empty body, so the request is accepted and changes nothing.
    world.On(MatchingRequest::ExitWaiting, [](Request) {});
    world.On(MatchingRequest::Waiting, [this](Request r) {
      std::vector<MatchingWaiter> waiters;
      for (const WorldEntity& body : Waiting()) waiters.push_back({body.name, body.classId, body.level});
      r.player.Tell(packets::MatchingWaiters(waiters));
    });
    world.On(MatchingRequest::Invite, [this](Request r) { Invite(r); });
    world.On(MatchingRequest::Answer, [this](Request r) {
      // Any answer other than 1 declines, and nothing is sent.
      if (r.fields.D() == 1) Join(r.player);
    });
    world.OnCommand("invite-room", [this](const Command& c) {
      // Only sends the invitation and stores nothing. Accepting it comes back as an Answer
      // request, which leads to Join.
      c.player.Tell(packets::MatchingInvitation(Hosts().front().name, CompanionsTitle));
    });
  }

 private:
  static constexpr const char* CompanionsTitle = "К маяку, нужен лекарь";
  struct Room {
    MatchingRoom details;
    std::vector<MatchingRoomMember> members;
  };

  // The 2 here and the offset in Waiting must agree, or a companion would be both host and
  // waiting, or neither.
  std::vector<WorldEntity> Hosts() const { return Companions(world, 2); }
  std::vector<WorldEntity> Waiting() const {
    std::vector<WorldEntity> all = Companions(world);
    // Needs at least two companions, since the range starts at the third.
    return {all.begin() + 2, all.end()};
  }

  void List(Actor& player) {
    if (const auto own = rooms.find(player.Id()); own != rooms.end()) return Tell(player, own->second);
    const std::vector<WorldEntity> hosts = Hosts();
    // The level range and capacity appear again in Join, so the two must be changed together.
    MatchingRoomSummary room{.id = CompanionsRoom,
                             .minLevel = 20,
                             .maxLevel = 85,
                             .capacity = 5,
                             .title = CompanionsTitle,
                             .leaderName = hosts.front().name};
    for (const WorldEntity& body : hosts) room.members.push_back({body.name, body.classId});
    player.Tell(packets::MatchingRooms({&room, 1}));
  }

  static void Tell(const Actor& player, const Room& room) {
    player.Tell(packets::MatchingRoomDetails(room.details));
    player.Tell(packets::MatchingRoster(room.members));
  }

  void Join(Actor& player) {
    Room room{{CompanionsRoom, 5, 20, 85, 1, 0, CompanionsTitle}};
    // The member list is still empty when the first host is recorded, so that host becomes the
    // owner and the second an ordinary member. With the player added below, the room holds three.
    for (const WorldEntity& body : Hosts()) room.members.push_back(RecordOf(body, room.members.empty()));
    room.members.push_back(RecordOf(player.body, false));
    // Assignment replaces any room the player had before, and the stored copy is what gets shown.
    Tell(player, rooms[player.Id()] = std::move(room));
  }

  // Opens a room or edits the present one. The first number is skipped, since the room gets the
  // same id whatever was sent.
  void Manage(Request r) {
    r.fields.Skip(sizeof(std::int32_t));
    // The four numbers are read from left to right, as braces guarantee, and the title must be
    // read after them.
    MatchingRoom details{OwnRoom, r.fields.D(), r.fields.D(), r.fields.D(), r.fields.D(), 0};
    details.title = r.fields.S(PartyMatchingRequests::MaximumTitleLength);
    Room& room = rooms[r.player.Id()];
    room.details = std::move(details);
    // A room that the map has just created has no members, so the player goes in as owner. On a
    // later edit the members stay as they are.
    if (room.members.empty()) room.members.push_back(RecordOf(r.player.body, true));
    Tell(r.player, room);
  }

  // Serves both leaving and dismissing. Without a room the erasure does nothing and the player
  // still gets the closing message.
  void Close(Actor& player) {
    rooms.erase(player.Id());
    player.Tell(packets::Words(MatchingOpcode::Closed, {}));
  }

  void Kick(Request r) {
    std::vector<MatchingRoomMember>& members = rooms[r.player.Id()].members;
    const auto member = std::ranges::find(members, r.fields.D(), &MatchingRoomMember::id);
    if (member == members.end()) return r.Refuse();
    // The message must go out before the erasure, which invalidates the iterator.
    r.player.Tell(packets::MatchingMemberChanged(RemovedMode, *member));
    members.erase(member);
  }

  void Invite(Request r) {
    const auto companion = FindCompanion(world, r.fields.S(MaximumPlayerNameLength));
    if (!companion) return r.player.Tell(MessageId::NobodyOfThatName);
    // The companion's record is copied now, but the room is looked up when the timer fires,
    // because the player may close it or leave within that second.
    world.After(ThinkingSeconds, r.player, [this, member = RecordOf(*companion, false)](Actor& player) {
      const auto room = rooms.find(player.Id());
      if (room == rooms.end()) return;
      // The companion may have been invited twice.
      if (std::ranges::count(room->second.members, member.id, &MatchingRoomMember::id) > 0) return;
      room->second.members.push_back(member);
      player.Tell(packets::MatchingMemberChanged(AddedMode, member));
    });
  }

  // Drops the room with its owner, so a returning player starts from the list again.
  void Leaving(Actor& player) override { rooms.erase(player.Id()); }

  std::map<std::int32_t, Room> rooms;  // by player
};

}  // namespace

void AddMatchingRooms(World& world) { world.Add<MatchingRooms>(); }

}  // namespace orvessa::sandbox
