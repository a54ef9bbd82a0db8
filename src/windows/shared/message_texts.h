#pragma once

#include <string>

#include "data/labels/game_window_labels.h"
#include "state/messages/chat.h"

namespace orvessa {

// What a line of the chat or a system message reads as, and in which colour. Always plain text.
class MessageTexts {
 public:
  explicit MessageTexts(const WorldState& world) : world(world) {}

  // With the markers of GameWindowLabels before the names of items. It is kept in the line until the key changes.
  const std::string& MessageText(const MainChatMessage& line);
  std::string PlainMessageText(const MainChatMessage& line) {
    return GameWindowLabels::StripItemMarkers(MessageText(line));
  }
  std::string PlainMessageText(const MainSystemMessage& message) { return labels.System(message, &world).text; }
  // Of a message that refuses a deal: not each of them has a text.
  std::string RefusalText(const MainSystemMessage& message);
  engine::Color ChatColor(const MainChatMessage& line);
  // Changes with the language, and when the catalog has answered.
  static std::int64_t MessageLabelKey();
  // Changes also when the world has learnt the name of an NPC: whoever shows texts then reads them again.
  using NamesKey = std::pair<std::int64_t, std::size_t>;
  NamesKey Names() const;

  GameWindowLabels labels;

 private:
  const WorldState& world;
};

}  // namespace orvessa
