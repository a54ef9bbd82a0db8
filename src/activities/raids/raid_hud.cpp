/*
 * Shows the time left in a hunting zone and the timers of pinned bosses as rows under a head that
 * folds them. Tick rebuilds the rows when timers.hudRevision or the example mode changes, and on
 * every pass renews the times. The folded state lives in the preferences: a press on the head
 * writes it there, and ShowCollapsed reads it back.
 */
#include "activities/raids/raid_hud.h"

#include <algorithm>

#include "activities/raids/raid_texts.h"
#include "data/tables/validated_catalog.h"
#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

RaidHud::RaidHud(RaidTimers& shown, Owner its) : timers(shown), owner(std::move(its)) {
  SetName("hud-timers");
  AddClass("raid-hud glass");
  SetPickable(false);
  AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/RaidTimers"));
  const Ref<Element> self(*this);
  head = ToolkitUI::HudButton(self, "",
                              [this] {
                                Prefs().Set(CollapsedKey, int(Prefs().GetInt(CollapsedKey) == 0));
                                Prefs().Save();
                                ShowCollapsed();
                              },
                              {.name = "hud-timers-head"});
  head->RemoveClass("dialog-action");
  head->AddClass("raid-hud-head");
  const Ref<Element> clock = ToolkitUI::Ignored(ToolkitUI::Box(head, "raid-clock"));
  ToolkitUI::Ignored(ToolkitUI::Box(clock, "raid-clock-minute"));
  ToolkitUI::Ignored(ToolkitUI::Box(clock, "raid-clock-hour"));
  ToolkitUI::Ignored(ToolkitUI::Text(head, L::T("Таймеры"), "raid-hud-caption"));
  chip = ToolkitUI::Ignored(ToolkitUI::Text(head, "", "raid-hud-chip"));
  more = ToolkitUI::Ignored(ToolkitUI::Text(head, "", "raid-hud-more"));
  fold = ToolkitUI::Ignored(head->Add<ToolkitGlyph>("chevron-up"));
  fold->AddClass("raid-hud-fold");
  body = ToolkitUI::Scroll(self, "raid-hud-rows");
  // Fills the rows at once instead of after TickSeconds. It uses the head's labels and the body,
  // so these must exist by now.
  Tick();
  Every(TickSeconds, [this] { Tick(); });
}

void RaidHud::Tick() {
  const bool wantsExample = owner.showsExample && owner.showsExample();
  // The exchange stands left of || so that the revision is stored even when the example mode
  // changes in the same pass. Otherwise the next pass would rebuild once more.
  if (std::exchange(shownRevision, timers.hudRevision) != timers.hudRevision || wantsExample != example) {
    example = wantsExample;
    Rebuild();
  }
  ShowCollapsed();
  for (RaidLiveRow& row : bosses) row.Update(timers);
  if (zoneTime) {
    const int seconds = timers.ZoneSeconds();
    if (std::exchange(zoneShown, seconds) != seconds) zoneTime->SetText(RaidClock(seconds));
    zoneTime->ToggleClass("raid-low", seconds < RaidTimers::ZoneLowSeconds);
  }
  // Comes after the rows were renewed, as the chip repeats the time of the first row.
  chip->SetText(FirstTime());
  Show(body->Count() > 0);
}

std::string_view RaidHud::FirstTime() const {
  if (body->Count() == 0) return {};
  return body->Child(0)->Find<Label>(".raid-hud-time")->Text();
}

void RaidHud::Rebuild() {
  body->Clear();
  // These refer to rows that Clear has just removed. Resetting zoneShown makes Tick fill the new
  // label even when the seconds are the same as before.
  bosses.clear();
  zoneTime = nullptr;
  zoneShown = -1;
  if (example) {
    AddExample(L::T("Охотничья зона"), "32:10");
    AddExample(L::T("Рейд-босс"), "1:24:05");
  } else {
    if (timers.ZoneOnHud() && timers.store.ActiveZoneId() != 0)
      zoneTime = AddRow("raid-hud-row raid-hud-zone", RaidZoneName(timers.store.ActiveZoneId()), "", 0)
                     ->Find<Label>(".raid-hud-time");
    std::vector<const RaidBossEntry*> pinned;
    if (const RaidCatalog* catalog = CurrentCatalog<RaidCatalog>()) {
      for (const RaidBossEntry& boss : catalog->Bosses()) {
        if (timers.watch.IsPinned(boss.id)) pinned.push_back(&boss);
      }
    }
    // Taken once, so that the bosses are compared at the same moment. Equal ones keep the
    // catalog's order, and the rows are not sorted again until the next rebuild.
    const std::int64_t now = timers.UnixNow();
    std::ranges::stable_sort(pinned, {},
                             [&](const RaidBossEntry* boss) { return timers.watch.TimerOf(*boss, now).HudOrder(); });
    for (const RaidBossEntry* boss : pinned) {
      const Ref<Element> row = AddRow("raid-hud-row", boss->name, "", boss->id);
      bosses.push_back({.boss = boss,
                        .element = row,
                        .time = row->Find<Label>(".raid-hud-time"),
                        .name = row->Find<Label>(".raid-hud-name")});
    }
  }
  // The chip already stands for the first row, so 4 rows give "+3" and a single row gives nothing.
  more->SetText(!example && body->Count() > 1 ? Concat('+', body->Count() - 1) : "");
}

Ref<Element> RaidHud::AddRow(std::string_view classes, std::string_view name, std::string_view time, int bossId) {
  // The id 0 stands for the hunting zone. The press calls owner.open without a check, so the owner
  // must set it.
  const Ref<ui::Button> row = ToolkitUI::HudButton(
      body, "", [this, bossId] { owner.open(bossId); },
      {.name = bossId == 0 ? "hud-timer-zone" : Concat("hud-timer-", bossId),
       .hint = bossId == 0 ? L::T("Оставшееся время в охотничьей зоне") : L::T("Таймер рейд-босса")});
  row->RemoveClass("dialog-action");
  row->AddClass(classes);
  ToolkitUI::Ignored(ToolkitUI::Box(row, "raid-dot"));
  ToolkitUI::Ignored(ToolkitUI::Text(row, name, "raid-hud-name"));
  ToolkitUI::Ignored(ToolkitUI::Text(row, time, "raid-hud-time"));
  return row;
}

void RaidHud::AddExample(std::string_view name, std::string_view time) {
  // Cannot be pressed, as its id 0 would open the hunting zones.
  AddRow("raid-hud-row raid-waiting hud-demo", name, time, 0)->SetPickable(false);
}

void RaidHud::ShowCollapsed() {
  const bool collapsed = Prefs().GetInt(CollapsedKey) != 0;
  // An empty shownCollapsed equals neither true nor false, so the first call always sets the
  // class, the glyph and the tooltip.
  if (std::exchange(shownCollapsed, collapsed) == collapsed) return;
  ToggleClass("collapsed", collapsed);
  fold->SetKind(collapsed ? "chevron-down" : "chevron-up");
  head->tooltip = collapsed ? L::T("Развернуть таймеры") : L::T("Свернуть таймеры");
}

}  // namespace orvessa
