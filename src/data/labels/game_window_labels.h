#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "data/labels/game_labels.h"
#include "engine/math.h"

namespace orvessa {

struct SystemMessage;
struct SystemMessageArgument;
class WorldState;

// The texts of the server's system messages and the names of quests, in the language of the game data. Main thread.
class GameWindowLabels {
 public:
  // These enclose an item's id, which precedes its name.
  static constexpr std::string_view ItemMarkerOpen = "\uE000", ItemMarkerClose = "\uE001";
  enum class ItemMarkers { Without, With };
  struct Formatted {
    std::string text;    // plain
    bool stable = true;  // false: a name was not loaded yet, so format the text again later
  };

  // Returns the text of a message. `world` supplies the names of NPCs that were seen, and may be null.
  Formatted System(const SystemMessage& message, const WorldState* world, ItemMarkers markers = ItemMarkers::Without);
  // Returns the template with its placeholders.
  std::string SystemName(int id);
  engine::Color SystemColor(int id);

  // Searches for the id as given, then for the server's id of that quest.
  std::string QuestName(int clientId);
  // Searches only for the server's id.
  std::string Main520QuestName(int clientQuestId);

  static std::string StripItemMarkers(std::string_view text);
  // For texts written by players: removes signs that could pass for a marker, and so show an icon.
  static std::string WithoutMarkerSigns(std::string_view text);

 private:
  void Load();
  // Returns false for a type without a text.
  bool AppendArgument(Formatted& result, const SystemMessageArgument& argument, const WorldState* world,
                      ItemMarkers markers);

  std::string_view loadedLocale;
  std::unordered_map<int, std::string> messages, quests;
  std::unordered_map<int, engine::Color> messageColors;
  MobileGameLabels game;
};

}  // namespace orvessa
