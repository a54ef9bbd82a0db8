/*
 * Receives chat lines and screen messages from packets and sends the player's own lines. A chat
 * line goes into the store first, then to the overhead chat, to the announcements if its channel
 * calls for it, and to those who listen to LineReceived. Texts over the world pass through
 * ScreenTextOf, which sets their end from the age of the packet, and Observe removes them when it
 * has come. SayWithOverhead holds `sending` while it waits, which makes CanSay false for the
 * window and the HUD alike.
 */
#include "windows/chat/chat_lines.h"

#include "runtime/numbers.h"
#include "session/senders/message_senders.h"
#include "state/messages/message_ids.h"
#include "state/messages/message_opcodes.h"
#include "state/messages/overhead_chat.h"

namespace orvessa {
namespace {

constexpr double ScreenAnnouncementSeconds = 7, DefaultScreenMessageSeconds = 5, AwaitSeconds = 5;
constexpr double MinimumScreenMessageSeconds = 1.5, MaximumScreenMessageSeconds = 30;
constexpr Color ScreenMessageColor{1, 229 / 255.f, 153 / 255.f, 1};
constexpr int LastTopPosition = 3, LastMiddlePosition = 6;

}  // namespace

bool ChatLines::Apply(const WorldPacket& packet) {
  // Set before anything is shown, since ScreenTextOf reads it. A negative age would prolong the
  // text, so it counts as 0.
  packetAge = std::max(0.0, packet.age);
  if (const auto message = ScreenMessage::Parse(packet.bytes)) {
    ShowScreenMessage(*message);
    return true;
  }
  if (PacketKey(packet.bytes) != MessageOpcode::Chat) return false;
  const Snapshot<ChatMessage> line = Stores().chat.Apply(packet.bytes);
  Stores().overheadChat.Receive(*line, Now(), packetAge);
  if (line->channel == ChatChannel::Announcement || line->channel == ChatChannel::Alert) Announce(line);
  LineReceived.Raise(*line, packetAge);
  return true;
}

void ChatLines::ServerMessage(const SystemMessage& message) {
  // The message's line must already be the last one in the store.
  if (message.id == MessageId::Announced) Announce(Stores().chat.Messages().back());
}

// The name of a player who speaks is left out.
ScreenText ChatLines::ScreenTextOf(const Snapshot<ChatMessage>& line, double seconds) const {
  // Spoken text is final and keeps no source. Other lines are composed from a message and keep it,
  // so that Observe can render them anew when more names are known.
  const bool spoken = !line->system && line->systemMessageId <= 0 && !IsBlank(line->text);
  // With 7 seconds and a packet 2 seconds old, the text stays for another 5.
  return {.text = spoken ? GameWindowLabels::WithoutMarkerSigns(line->text) : slot.messages.PlainMessageText(*line),
          .until = Now() + seconds - packetAge,
          .color = slot.messages.ChatColor(*line),
          .source = spoken ? nullptr : line};
}

void ChatLines::Announce(const Snapshot<ChatMessage>& line) {
  announcements.Push(ScreenTextOf(line, ScreenAnnouncementSeconds), Now());
}

void ChatLines::Tell(std::string text) {
  // No packet lies behind this text; the age of the last one would shorten its time.
  packetAge = 0;
  Announce(Stores().chat.Append({.channel = ChatChannel::System, .text = std::move(text)}));
}

void ChatLines::ShowScreenMessage(const ScreenMessage& message) {
  // Clears only this list; announcements stay.
  if (message.hide) return screenMessages.Reset();
  ChatMessage line{.text = GameWindowLabels::StripItemMarkers(message.text)};
  if (IsBlank(line.text) && message.systemMessageId > 0) line.system = SystemMessage{.id = message.systemMessageId};
  // Without a time it is 5 seconds; 500 ms are raised to 1.5 seconds, and 60000 ms are cut to 30.
  const double seconds = message.timeMilliseconds < 1 ? DefaultScreenMessageSeconds
                                                      : Clamp(message.timeMilliseconds / 1000.0,
                                                              MinimumScreenMessageSeconds, MaximumScreenMessageSeconds);
  ScreenText text = ScreenTextOf(std::make_shared<const ChatMessage>(std::move(line)), seconds);
  text.color = ScreenMessageColor;
  // Positions up to 3 are at the top and higher ones in the middle; from 7 on, the text joins the
  // announcements instead.
  text.group = message.position > LastTopPosition ? ScreenMessageGroup::Middle : ScreenMessageGroup::Top;
  text.small = message.small;
  (message.position > LastMiddlePosition ? announcements : screenMessages).Push(std::move(text), Now());
}

bool ChatLines::HasEnded(std::int32_t channel) const {
  return !ChatChannelAvailable(Stores(), channel) && Now() >= awaitsUntil;
}

void ChatLines::Observe() {
  // Reset sets infinity while reconnecting, and the first pass afterwards turns that into a
  // deadline. The minimum keeps it from sliding: at 100 it becomes 105, and at 101 it is still
  // 105. A value of 0 stays 0.
  if (!slot.client.reconnecting) awaitsUntil = std::min(awaitsUntil, Now() + AwaitSeconds);
  const MessageTexts::NamesKey known = slot.messages.Names();
  const bool newLabels = std::exchange(names, known) != known;
  for (ScreenTextList* list : {&announcements, &screenMessages}) {
    list->Expire(Now());
    if (newLabels) list->RenderAnew([this](const ChatMessage& line) { return slot.messages.PlainMessageText(line); });
  }
}

void ChatLines::Reset() {
  announcements.Reset();
  screenMessages.Reset();
  sending = false;
  awaitsUntil = slot.client.reconnecting ? INFINITY : 0;
}

Task<std::optional<std::string>> ChatLines::SayWithOverhead(OutgoingChat line) {
  // Does not ask CanSay itself; the caller has to do so first.
  sending = true;
  const auto failure = co_await FailureOf(senders::Say, line.message, line.channel, line.recipient);
  sending = false;
  // If the connection has gone without a failure, this returns nullopt and shows nothing over the
  // player.
  if (failure || !Online()) co_return failure;
  if (ChatRequests::IsLocationCommand(line.message)) {
    LocationAsked.Raise();
  } else if (line.channel != ChatChannel::Whisper && !ChatRequests::IsVoicedCommand(line.message)) {
    const std::int32_t own = Stores().world.PlayerId();
    // Shows the player's own line over his head at once, with an age of 0 since it comes from no
    // packet.
    Stores().overheadChat.Receive(
        {.objectId = own, .channel = line.channel, .text = line.message, .playerSpeaker = true}, Now(), 0);
  }
  co_return std::nullopt;
}

}  // namespace orvessa
