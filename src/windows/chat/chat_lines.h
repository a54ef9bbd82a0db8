#pragma once

#include "runtime/event.h"
#include "windows/chat/chat_rules.h"
#include "windows/chat/screen_texts.h"
#include "windows/frame/game_window.h"
#include "windows/shared/message_texts.h"

namespace orvessa {

// Shared by the chat's window and its block on the HUD: receives the lines, and sends those of the player.
class ChatLines final : public WindowFeature {
 public:
  static constexpr int MaximumScreenAnnouncements = 3, MaximumScreenMessages = 4;

  using WindowFeature::WindowFeature;

  // Returns nullopt when the line was sent, else the reason as a text for the player.
  Task<std::optional<std::string>> SayWithOverhead(OutgoingChat line);
  bool Sending() const { return sending; }
  // Whether the channel's party or clan has ended. After a lost connection, this is false for some seconds, until the
  // server has told of it again.
  bool HasEnded(std::int32_t channel) const;
  // Whether a line can be sent on this channel now.
  bool CanSay(std::int32_t channel) const { return Online() && !sending && ChatChannelAvailable(Stores(), channel); }

  // Shows a message of the client itself: it stays in the chat, and is shown over the world for a while.
  void Tell(std::string text);

  // The lines of both lists expire by themselves.
  const ScreenTextList& ScreenAnnouncements() const { return announcements; }
  const ScreenTextList& ScreenMessages() const { return screenMessages; }

  Event<const ChatMessage&, double> LineReceived;  // with the age of the line's packet
  Event<> LocationAsked;  // the player has asked for the location; a line of the system will answer

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Reset() override;

  void Announce(const Snapshot<ChatMessage>& line);
  void ShowScreenMessage(const ScreenMessage& message);
  ScreenText ScreenTextOf(const Snapshot<ChatMessage>& line, double seconds) const;

  ScreenTextList announcements{MaximumScreenAnnouncements}, screenMessages{MaximumScreenMessages};
  double packetAge = 0;  // age of the packet that is being applied
  MessageTexts::NamesKey names;
  bool sending = false;
  double awaitsUntil = 0;  // the time until which the server may tell of the party and the clan
};

}  // namespace orvessa
