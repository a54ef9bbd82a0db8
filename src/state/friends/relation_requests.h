/*
 * Builds requests about other players as byte buffers and leaves the sending to the caller. A
 * function begins a packet with its opcode and appends the fields in wire order. Player names pass
 * through Name(), so an invalid one ends in an exception and no packet is returned. No state is
 * kept between calls.
 */
#pragma once

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/player_name.h"

namespace orvessa {

struct RelationRequest {
  enum : int {
    FriendSay = 0x6B,
    Block = 0xA9,
    DuelStart = Extended(0x001B),
    DuelAnswer = Extended(0x001C),
    DuelSurrender = Extended(0x0042),
    AddContact = Extended(0x0082),
    DeleteContact = Extended(0x0083),
    ShowContacts = Extended(0x0084),
  };
};

// Requests about other players: blocking, contacts, messages to friends, and duels. Errors about names and texts carry
// a message for the player.
struct RelationRequests {
  static constexpr int MaximumFriendMessage = 300, MaximumContactName = 24;
  // The order matters: RequestBlock sends the number itself, accepts 0 to 4 and treats those up to
  // Unblock (0 and 1) as the types with a name.
  enum BlockType : int { Block, Unblock, BlockList, BlockAll, UnblockAll };

  // Returns the trimmed name. Throws ArgumentError when it is invalid.
  static std::string_view Name(std::string_view name, int maximumLength = MaximumPlayerNameLength) {
    // The result is a view into the caller's text, so that text must outlive it.
    name = Trim(name);
    if (name.empty() || !IsSingleLine(name, maximumLength)) throw ArgumentError(L::T("Введите имя игрока"), "name");
    return name;
  }

  // `name` is used only by the first two types.
  static Bytes RequestBlock(int type, std::string_view name = {}) {
    RequireArgument(Between(type, Block, UnblockAll), "type");
    WireWriter writer = BeginRequest(RelationRequest::Block);
    writer.D(type);
    if (type <= Unblock) writer.S(Name(name));
    return writer.Bytes();
  }
  static Bytes FriendSay(std::string_view recipient, std::string_view message) {
    message = Trim(message);
    // The length is taken after trimming: 300 units pass, 301 do not. A zero character is refused
    // wherever it stands.
    if (message.empty() || Length16(message) > MaximumFriendMessage || message.find('\0') != message.npos)
      throw ArgumentError(L::F("Введите сообщение до {0} символов", MaximumFriendMessage), "message");
    // The message precedes the recipient on the wire, in reverse of the parameters.
    return BeginRequest(RelationRequest::FriendSay).S(message).S(Name(recipient)).Bytes();
  }

  static Bytes AddContact(std::string_view name) {
    return BeginRequest(RelationRequest::AddContact).S(Name(name, MaximumContactName)).Bytes();
  }
  static Bytes DeleteContact(std::string_view name) {
    return BeginRequest(RelationRequest::DeleteContact).S(Name(name, MaximumContactName)).Bytes();
  }
  static Bytes ShowContacts() { return BeginRequest(RelationRequest::ShowContacts).Bytes(); }

  static Bytes DuelStart(std::string_view target, bool party) {
    return BeginRequest(RelationRequest::DuelStart).S(Name(target)).D(party).Bytes();
  }
  static Bytes DuelAnswer(bool party, bool accepted) {
    // The answer comes after a fixed 0: accepting a party duel writes 1, 0, 1.
    return BeginRequest(RelationRequest::DuelAnswer).D(party).D(0).D(accepted).Bytes();
  }
  static Bytes DuelSurrender() { return BeginRequest(RelationRequest::DuelSurrender).Bytes(); }
};

}  // namespace orvessa
