#pragma once

#include <functional>

#include "activities/raids/raid_timers.h"

namespace orvessa {

class ToolkitGlyph;

// The HUD's timers of the pinned bosses, and the time left in a hunting zone. The element updates itself.
class RaidHud final : public Element {
 public:
  static constexpr double TickSeconds = 1;
  static constexpr std::string_view CollapsedKey = "mobile.hud.timers-collapsed";

  struct Owner {
    std::function<void(int bossId)> open;  // 0: the hunting zones
    std::function<bool()> showsExample;    // true while the HUD is being arranged; may be empty
  };
  RaidHud(RaidTimers& timers, Owner owner);

 private:
  void Tick();
  void Rebuild();
  void ShowCollapsed();
  Ref<Element> AddRow(std::string_view classes, std::string_view name, std::string_view time, int bossId);
  void AddExample(std::string_view name, std::string_view time);
  std::string_view FirstTime() const;

  RaidTimers& timers;
  Owner owner;
  Ref<Element> head, body;
  Ref<Label> chip, more;
  Ref<ToolkitGlyph> fold;
  std::vector<RaidLiveRow> bosses;
  Ref<Label> zoneTime;
  int zoneShown = -1;
  bool example = false;
  std::int64_t shownRevision = -1;
  std::optional<bool> shownCollapsed;
};

}  // namespace orvessa
