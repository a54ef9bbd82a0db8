/*
 * Keeps for each player the names of friends, blocked people and contacts, and plays the
 * companions' side of these relations. The lists hold names, not bodies: FindCompanion turns a
 * name into the companion's present state whenever level, class or presence is needed. Invitations
 * end in Befriend from both sides, after a pause when the player invites and through Answer when a
 * companion does. Messages get a reply after the same pause.
 */
#include <algorithm>
#include <map>

#include "runtime/text.h"
#include "sandbox/community/companions.h"
#include "sandbox/packets/relation_packets.h"
#include "sandbox/packets/spoken.h"
#include "state/friends/relation_requests.h"
#include "state/friends/social_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

constexpr double ThinkingSeconds = 1;
constexpr int MessageLimit = 300;

// A list in order of entry whose names are compared without regard to case. It does not refuse
// duplicates itself: whoever adds a name first removes it or checks with Has.
struct NoCaseSet : std::vector<std::string> {
  bool Has(std::string_view name) const {
    return std::ranges::any_of(*this, [name](const auto& each) { return EqualsNoCase(each, name); });
  }
  void Remove(std::string_view name) {
    std::erase_if(*this, [name](const auto& each) { return EqualsNoCase(each, name); });
  }
};

// Friends, their messages, the block list and the contacts. Commands: "invite-friend [NAME]" and "friend-says TEXT".
class Friends final : public Feature {
 public:
  explicit Friends(World& world) : Feature(world) {
    world.On(SocialRequest::Friends, [this](Request r) { TellFriends(r.player); });
    world.On(SocialRequest::InviteFriend, [this](Request r) { InviteCompanion(r); });
    world.On(SocialRequest::AnswerFriend, [this](Request r) { Answer(r); });
    world.On(SocialRequest::RemoveFriend, [this](Request r) { Remove(r); });
    world.On(RelationRequest::FriendSay, [this](Request r) { Say(r); });
    world.On(RelationRequest::Block, [this](Request r) { Block(r); });
    world.On(RelationRequest::ShowContacts, [this](Request r) { TellContacts(r.player); });
    world.On(RelationRequest::AddContact, [this](Request r) { AddContact(r); });
    // Deleting a contact sends no answer, and a name that is not listed changes nothing.
    world.On(RelationRequest::DeleteContact,
             [this](Request r) { lists[r.player.Id()].contacts.Remove(r.fields.S(MaximumPlayerNameLength)); });
    world.OnCommand("invite-friend", [this, &world](const Command& c) {
      const auto companion = FindCompanion(world, c.Word(0, Companions(world).front().name));
      if (!companion) throw ArgumentError("No such companion");
      // Remembers who asked, because Answer takes the name from here and not from the player's
      // reply. A later invitation replaces this one.
      lists[c.player.Id()].inviter = companion->name;
      c.player.Tell(packets::FriendInvitation(companion->name));
    });
    world.OnCommand("friend-says", [&world](const Command& c) {
      c.player.Tell(packets::FriendMessage({0, c.player.body.name, Companions(world).front().name, c.Rest(0)}));
    });
  }

 private:
  struct Lists {
    NoCaseSet friends, blocked, contacts;
    std::string inviter;
  };

  // A companion who is not in the world is shown as offline, with `worldId` 0, but keeps his id,
  // level and class.
  Friend RecordOf(const WorldEntity& body) const {
    const bool online = world.Find(body.objectId) != nullptr;
    return {.id = body.objectId,
            .worldId = online ? body.objectId : 0,
            .level = body.level,
            .classId = body.classId,
            .name = body.name,
            .online = online};
  }

  void TellFriends(Actor& player) {
    std::vector<Friend> records;
    // Each name is looked up again, so the list shows the present level and presence. A name that
    // fits no companion now is left out of the answer but stays stored.
    for (const std::string& name : lists[player.Id()].friends)
      if (const auto companion = FindCompanion(world, name)) records.push_back(RecordOf(*companion));
    player.Tell(packets::FriendList(records));
  }

  // Removes the friend, who may be listed under his name in the other language.
  bool Forget(NoCaseSet& friends, std::string_view name) const {
    const auto gone = FindCompanion(world, name);
    return std::erase_if(friends, [&](const std::string& each) {
             const auto companion = FindCompanion(world, each);
             return EqualsNoCase(each, name) || (gone && companion && companion->objectId == gone->objectId);
           }) > 0;
  }

  // Forgetting the companion first keeps him from being listed twice and replaces an entry in the
  // other language by his present name.
  void Befriend(Actor& player, const WorldEntity& companion) {
    NoCaseSet& friends = lists[player.Id()].friends;
    Forget(friends, companion.name);
    friends.push_back(companion.name);
    player.Tell(packets::FriendAdded(true, RecordOf(companion)));
  }

  // Invites a companion, who always accepts. Other players cannot be invited.
  void InviteCompanion(Request r) {
    const std::string name = r.fields.S(MaximumPlayerNameLength);
    const auto companion = FindCompanion(world, name);
    if (!companion) {
      r.player.Tell(packets::FriendAdded(false, {.id = 1, .name = name}));
      return r.player.Tell(MessageId::NobodyOfThatName);
    }
    // Only the name is carried over the pause; the companion is looked up again afterwards, as he
    // may have entered or left the world and his body would be out of date.
    world.After(ThinkingSeconds, r.player, [this, name = companion->name](Actor& player) {
      Befriend(player, FindCompanion(world, name).value());
    });
  }

  void Answer(Request r) {
    r.fields.Skip(1);
    // The inviter is cleared whatever the answer, so one invitation can make a friend only once. A
    // yes without an invitation is ignored.
    const std::string inviter = std::exchange(lists[r.player.Id()].inviter, "");
    if (r.fields.D() == 1 && !inviter.empty()) Befriend(r.player, FindCompanion(world, inviter).value());
  }

  void Remove(Request r) {
    const std::string name = r.fields.S(MaximumPlayerNameLength);
    // The answer repeats the name as the player sent it and tells whether a friend was removed.
    r.player.Tell(packets::FriendRemoved(Forget(lists[r.player.Id()].friends, name), name));
  }

  // The player's text comes before the recipient, so it has to be read although the reply does not
  // depend on it. A recipient who is unknown, or blocked by the player himself, gives code 1 with
  // an empty text; otherwise the message comes back with code 0 in the companion's name.
  void Say(Request r) {
    r.fields.S(MessageLimit);
    const std::string recipient = r.fields.S(MaximumPlayerNameLength);
    const auto companion = FindCompanion(world, recipient);
    if (!companion || lists[r.player.Id()].blocked.Has(recipient))
      return r.player.Tell(packets::FriendMessage({1, r.player.body.name, recipient, ""}));
    world.After(ThinkingSeconds, r.player, [name = companion->name](Actor& player) {
      player.Tell(packets::FriendMessage(
          {0, player.body.name, name, packets::Spoken("Спасибо за весточку. Увидимся у маяка.")}));
    });
  }

  // The type decides what follows: only blocking and unblocking carry a name. An unknown type is
  // refused.
  void Block(Request r) {
    Lists& own = lists[r.player.Id()];
    switch (const std::int32_t type = r.fields.D()) {
      case RelationRequests::Block:
      case RelationRequests::Unblock: {
        const std::string name = r.fields.S(MaximumPlayerNameLength);
        const bool block = type == RelationRequests::Block;
        // Removing the name before adding it keeps a single entry when somebody is blocked twice,
        // with the latest spelling. The name need not belong to a companion.
        own.blocked.Remove(name);
        if (block) own.blocked.push_back(name);
        return r.player.Tell(block ? MessageId::Blocked : MessageId::Unblocked, {{.text = name}});
      }
      case RelationRequests::BlockList: return r.player.Tell(packets::BlockList(own.blocked));
      case RelationRequests::BlockAll: return r.player.Tell(MessageId::BlockingAll);
      case RelationRequests::UnblockAll: return r.player.Tell(MessageId::NotBlockingAll);
      default: return r.Refuse();
    }
  }

  void TellContacts(Actor& player) { player.Tell(packets::ContactList(lists[player.Id()].contacts)); }

  // Adds a companion who is not yet listed while there is room; at Capacity entries the next one
  // is refused. The list takes the companion's own spelling, so "ANNA" would be stored as "Anna".
  // Both answers are sent in either case: the first with the companion's spelling if there is one,
  // the second with the name as typed.
  void AddContact(Request r) {
    const std::string name = r.fields.S(MaximumPlayerNameLength);
    NoCaseSet& contacts = lists[r.player.Id()].contacts;
    const auto companion = FindCompanion(world, name);
    const bool added = companion && !contacts.Has(name) && contacts.size() < ContactsStore::Capacity;
    if (added) contacts.push_back(companion->name);
    r.player.Tell(packets::ContactAdded(companion ? companion->name : name, added));
    r.player.Tell(added ? MessageId::ContactAdded : MessageId::ContactRefused, {{.text = name}});
  }

  // A player's entry is created empty at first use, so no method has to check for it. Nothing here
  // removes it when he leaves.
  std::map<std::int32_t, Lists> lists;  // by player
};

}  // namespace

void AddFriends(World& world) { world.Add<Friends>(); }

}  // namespace orvessa::sandbox
