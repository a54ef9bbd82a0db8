#pragma once

#include <string>

#include "data/labels/game_window_labels.h"
#include "state/messages/chat.h"

namespace orvessa {

// Composes the text and colour of chat lines and system messages. The result is always plain text.
class MessageTexts {
 public:
  explicit MessageTexts(const WorldState& world) : world(world) {}

  // Includes the markers of GameWindowLabels before the names of items. The text is stored in the line until the key
  // changes.
  const std::string& MessageText(const ChatMessage& line);
  std::string PlainMessageText(const ChatMessage& line) {
    return GameWindowLabels::StripItemMarkers(MessageText(line));
  }
  std::string PlainMessageText(const SystemMessage& message) { return labels.System(message, &world).text; }
  engine::Color ChatColor(const ChatMessage& line);
  // Changes with the language, and when the catalog has answered a look-up.
  static std::int64_t MessageLabelKey();
  // Also changes when the world has learnt the name of an NPC: views then have to read the texts again.
  using NamesKey = std::pair<std::int64_t, std::size_t>;
  NamesKey Names() const;

  GameWindowLabels labels;

 private:
  const WorldState& world;
};

}  // namespace orvessa
