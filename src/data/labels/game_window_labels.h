#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "data/labels/game_labels.h"
#include "engine/math.h"

namespace orvessa {

struct MainSystemMessage;
struct SystemMessageArgument;
class WorldState;

// The texts of the server's system messages and the names of quests, in the language of the game data. Main thread.
class GameWindowLabels {
 public:
  // Around the id of an item, before its name.
  static constexpr std::string_view ItemMarkerOpen = "\uE000", ItemMarkerClose = "\uE001";
  enum class ItemMarkers { Without, With };
  struct Formatted {
    std::string text;    // plain
    bool stable = true;  // false: a name was not there yet; format it again later
  };

  // `world` knows the names of NPCs that were seen. It may be null.
  Formatted System(const MainSystemMessage& message, const WorldState* world,
                   ItemMarkers markers = ItemMarkers::Without);
  // The template, with its placeholders.
  std::string SystemName(int id);
  // Whether the game data has a text for it.
  bool HasSystem(int id);
  engine::Color SystemColor(int id);

  // By the id as it stands, else by the server's id for it.
  std::string QuestName(int clientId);
  // By the server's id alone.
  std::string Main520QuestName(int clientQuestId);

  static std::string StripItemMarkers(std::string_view text);
  // For what others wrote: it cannot pass for a marker, and so ask for an icon.
  static std::string WithoutMarkerSigns(std::string_view text);

 private:
  void Load();
  // False for a type that has no text.
  bool AppendArgument(Formatted& result, const SystemMessageArgument& argument, const WorldState* world,
                      ItemMarkers markers);

  std::string_view loadedLocale;
  std::unordered_map<int, std::string> messages, quests;
  std::unordered_map<int, engine::Color> messageColors;
  MobileGameLabels game;
};

}  // namespace orvessa
