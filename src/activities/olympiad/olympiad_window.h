#pragma once

#include "activities/olympiad/combat_world.h"

namespace orvessa {

struct WatchedArena {
  int arena = -1;

  bool operator==(const WatchedArena&) const = default;
};

// The list of matches that can be watched, from the master of the arena.
class OlympiadWindow final : public GameWindow {
 public:
  static constexpr double RequestSeconds = 6, WatchSeconds = 6;

  OlympiadWindow(WindowSlot& slot, CombatWorld& world);

 private:
  void Observe() override;
  void Open() override;
  void Close() override { notice.clear(); }
  void Reset() override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return request.Pending() || watch.Pending() || world.ExitPending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // Returns the command behind a link of the master's page.
  static std::string ManagerCommand(std::int32_t npc, std::string_view action);
  bool TakePage(std::int32_t npc, std::string_view html);
  void TakeList(std::int32_t npc, std::string_view html);
  void ObservationChanged();
  bool CanRefresh() const;
  Task<> Refresh();
  Task<> RequestList(std::int32_t npc);
  Task<> WatchArena(int arena);
  Task<> AskSeason();
  Task<> TalkToManager(std::int32_t npc);
  void EndRequest(std::string text);

  void BuildStatus(ToolkitUI::Parent body);
  void BuildArenas(ToolkitUI::Parent body);
  void BuildArena(ToolkitUI::Parent rows, const OlympiadArena& arena);
  void BuildActions(ToolkitUI::Parent body);

  CombatWorld& world;
  std::vector<OlympiadArena> arenas;
  bool listKnown = false;
  std::int32_t listNpc = 0;      // NPC that sent the list; 0: it arrived while the player was watching
  std::int32_t managerPage = 0;  // NPC whose main page, with the link to the list, was seen last
  std::int32_t backNpc = 0;      // NPC whose list has a link back to such a page
  std::int32_t silentNpc = 0;    // NPC whose main page was requested without showing it to the player
  Outstanding<bool> request{RequestSeconds};
  Outstanding<WatchedArena> watch{WatchSeconds};
  std::string notice;
  std::int64_t revision = 0;
};

}  // namespace orvessa
