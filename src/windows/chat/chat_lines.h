#pragma once

#include "runtime/event.h"
#include "windows/chat/chat_rules.h"
#include "windows/chat/screen_texts.h"
#include "windows/frame/game_window.h"
#include "windows/shared/message_texts.h"

namespace orvessa {

// What the chat's window and its block on the HUD share: it takes the lines that come, and sends the player's.
class ChatLines final : public WindowFeature {
 public:
  static constexpr int MaximumScreenAnnouncements = 3, MaximumScreenMessages = 4;

  using WindowFeature::WindowFeature;

  // Nothing when the line has left; else the text for the player.
  Task<std::optional<std::string>> SayWithOverhead(OutgoingChat line);
  bool Sending() const { return sending; }
  // Whether a send can begin now on this channel.
  bool CanSay(std::int32_t channel) const { return Online() && !sending && ChatChannelAvailable(Stores(), channel); }

  // A word of the client itself: it stays in the chat, and stands over the world for a while.
  void Tell(std::string text);

  // They expire by themselves.
  const ScreenTextList& ScreenAnnouncements() const { return announcements; }
  const ScreenTextList& ScreenMessages() const { return screenMessages; }

  Event<const MainChatMessage&, double> LineReceived;  // with the age of its packet
  Event<> LocationAsked;                               // the answer will be a line of the system

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const MainSystemMessage& message) override;
  void Observe() override;
  void Reset() override;

  void Announce(const Snapshot<MainChatMessage>& line);
  void ShowScreenMessage(const ScreenMessage& message);
  ScreenText ScreenTextOf(const Snapshot<MainChatMessage>& line, double seconds) const;

  ScreenTextList announcements{MaximumScreenAnnouncements}, screenMessages{MaximumScreenMessages};
  double packetAge = 0;  // of the packet that is being applied
  MessageTexts::NamesKey names;
  bool sending = false;
};

}  // namespace orvessa
