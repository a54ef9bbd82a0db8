#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/collections.h"
#include "state/messages/system_message.h"

namespace orvessa {

struct ChatChannel {
  enum : std::int32_t {
    System = -2,  // the client's own mark for a line that carries a system message
    Say = 0,
    Shout = 1,
    Whisper = 2,
    Party = 3,
    Clan = 4,
    Staff = 5,
    Trade = 8,
    Alliance = 9,
    Announcement = 10,
    Hero = 17,
    Alert = 18,
    World = 25,
  };
};

// One line of the chat.
struct ChatMessage {
  std::int32_t objectId = 0, channel = 0;
  std::int32_t systemMessageId = 0;  // shown instead of a text
  std::int32_t castleId = 0, sharedLocationId = 0, backgroundStyle = 0, speakerLevel = 0;
  std::string name{}, text{};
  bool playerSpeaker = false, gmSpeaker = false;
  std::optional<SystemMessage> system{};

  // Cache of the chat view: the line as it is displayed, and the key of the labels used for it.
  mutable std::optional<std::string> rendered{};
  mutable std::int64_t renderedKey = 0;

  static ChatMessage Decode(ByteSpan packet);
};

// The newest lines of the chat, oldest first.
class ChatStore {
 public:
  static constexpr std::size_t MaximumLines = 200;

  // Both return the line that they have added. It appears only on the tab of its channel, which is usually closed.
  // ChatLines::Tell shows a message of the client over the world, too.
  Snapshot<ChatMessage> Apply(ByteSpan packet);
  Snapshot<ChatMessage> Append(ChatMessage message);
  Snapshot<SystemMessage> ApplySystem(ByteSpan packet);
  void Reset();

  const std::deque<Snapshot<ChatMessage>>& Messages() const { return messages; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ChatStore&) const = default;

 private:
  std::deque<Snapshot<ChatMessage>> messages;
  std::int64_t revision = 0;
};

struct ChatRequests {
  static constexpr int MaximumTextLength = 100, MaximumRecipientLength = 32;

  static bool IsLocationCommand(std::string_view text);
  // A dot and a letter begin a command to the server.
  static bool IsVoicedCommand(std::string_view text);

  static Bytes Location();
  // `recipient` is used only for a whisper. Errors about the text and the recipient carry a message for the player.
  static Bytes Say(std::string_view text, std::int32_t channel, std::string_view recipient = {});
};

}  // namespace orvessa
