#pragma once

#include "activities/raids/raid_timers.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class TeleportWindow;

// The raid bosses with the times of their return, the player's record, and the hunting zones with limited time.
class RaidWindow final : public GameWindow {
 public:
  enum class Tab { Bosses, Records, Zones };

  static constexpr double ListRefreshSeconds = 20, RefreshCooldownSeconds = 5, ReplySeconds = 8, ZoneActionSeconds = 6;
  static constexpr double PinPollSeconds = 300, PinFirstPollSeconds = 15;

  RaidWindow(WindowSlot& slot, TeleportWindow& teleports);

  void OpenTab(Tab wanted, int bossId);

  RaidTimers timers;
  std::function<bool()> showsExample;  // returns true while the HUD is being arranged; may be empty

 private:
  static constexpr int Exit = -1;  // value of `zoneAction` for leaving a zone

  // The elements that each tick updates.
  struct LiveView {
    std::vector<RaidLiveRow> rows;
    Ref<Label> zoneTime;
    Ref<Element> zoneFill;
    int zoneTotal = 1, zoneShown = -1;
    Ref<Element> refresh;
  };

  bool Apply(const WorldPacket& packet) override;
  void Rejected() override;
  void Observe() override;
  void Open() override;
  void Reset() override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return list.Pending() || zoneAction.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  int PlayerLevel() const;
  bool IsOpen() const { return slot.Window() == GameWindowKind::RaidTimers; }
  bool RefreshReady() const { return !list.Pending() && Now() - listAt >= RefreshCooldownSeconds; }
  void SelectTab(Tab wanted);
  void TogglePin(int bossId);
  Task<> RequestList(bool forced);
  Task<> RequestTab();
  Task<> RequestZones();
  Task<> EnterZone(int zoneId);
  Task<> LeaveZone();
  Task<> AskExactTimes();
  // Waits until a request is sent. A failure becomes the notice, and ends the wait for the list.
  Task<> Sent(Task<std::optional<std::string>> sending);

  void Tick();
  void BuildBosses(ToolkitUI::Parent page);
  void BuildBands(ToolkitUI::Parent pane);
  void BuildBoss(ToolkitUI::Parent rows, const RaidBossEntry& boss);
  void BuildDetail(ToolkitUI::Parent layout, const RaidBossEntry* boss);
  void BuildFacts(ToolkitUI::Parent detail, const RaidBossEntry& boss);
  void BuildRecords(ToolkitUI::Parent page);
  void BuildZones(ToolkitUI::Parent page);
  void BuildZone(ToolkitUI::Parent cards, const TimedHuntingZone& zone);
  void BuildZoneTime(ToolkitUI::Parent card, const TimedHuntingZone& zone);
  void BuildZoneActions(ToolkitUI::Parent card, const TimedHuntingZone& zone);
  bool InBand(const RaidBossEntry& boss);

  TeleportWindow& teleports;
  Tab tab = Tab::Bosses;
  int band = -1;  // index of the band of levels; -1: not chosen yet
  int selected = 0;
  Outstanding<bool> list{ReplySeconds};
  double listAt = -INFINITY, pollAt = INFINITY;
  bool followed = false;                           // polling has started for this sign-in
  bool recordsAsked = false, zonesAsked = false;   // requested since the window was opened
  Outstanding<int> zoneAction{ZoneActionSeconds};  // the zone that is entered, or Exit
  std::string notice;
  std::int64_t revision = 0;
  LiveView view;
};

}  // namespace orvessa
