#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "state/opcodes.h"

namespace orvessa {

struct RelationOpcode {
  enum : int {
    FriendMessage = 0x78,
    BlockList = 0xD5,
    ContactAdded = Extended(0x00D4),
    ContactList = Extended(0x00D5),
  };
};

// The players whose messages the character does not receive.
class BlockListStore {
 public:
  static constexpr int MaximumRows = 1000;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  // Returns whether the system message was about the switch that blocks everybody.
  bool ObserveSystem(std::int32_t id);
  void Reset();

  const std::vector<std::string>& Names() const { return names; }  // sorted
  bool Contains(std::string_view name) const;
  bool Received() const { return received; }
  bool BlockingAll() const { return blockingAll; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const BlockListStore&) const = default;

 private:
  std::vector<std::string> names;
  bool received = false, blockingAll = false;
  std::int64_t revision = 0;
};

// The character's address book, which the server keeps. Main thread.
class ContactsStore {
 public:
  static constexpr int Capacity = 100, MaximumRows = 400;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();

  const std::vector<std::string>& Names() const { return names; }  // in the server's order
  bool Contains(std::string_view name) const;
  bool Received() const { return received; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ContactsStore&) const = default;

 private:
  std::vector<std::string> names;
  bool received = false;
  std::int64_t revision = 0;
};

// A message from a friend or, with a `failure`, the notice that he does not accept the character's messages.
struct FriendMessage {
  std::int32_t failure = 0;
  std::string receiver, sender, text;

  static FriendMessage Decode(ByteSpan packet);
};

}  // namespace orvessa
