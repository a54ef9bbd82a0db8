/*
 * Builds the content of the raid window, with one tab each for bosses, the player's records and
 * hunting zones, and keeps its countdowns running between builds. Build clears the stored element
 * references, creates the tab row and hands the page to the builder of the selected tab. The
 * builders register in view the elements that change with time, and Tick updates just those once a
 * second. Button handlers mostly change members such as tab, band and selected, which Key
 * includes, so the next build shows the new choice. BuildBosses also corrects band and selected
 * before it creates elements that depend on them.
 */
#include <algorithm>

#include "activities/raids/raid_texts.h"
#include "activities/raids/raid_window.h"
#include "activities/shared/list_row.h"
#include "activities/teleports/teleport_window.h"
#include "data/tables/validated_catalog.h"
#include "state/packet_checks.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Each number is the lowest level of a band, which ends one level below the next number.
// PinnedBand is 7, one past the last valid index. It stands for the pinned bosses and must not be
// used to index BandFloors.
constexpr int BandFloors[] = {0, 30, 40, 50, 60, 70, 80}, PinnedBand = std::size(BandFloors);
// A zone whose maximum reaches this value is shown without an upper level, so 40 to 999 becomes
// "40+".
constexpr int NoHighestLevel = 999;
constexpr double TickSeconds = 1;

// Searches from the highest band down. Level 45 is below 80, 70, 60 and 50 but not below 40, so it
// gets band 2. Band 0 ends the search, so level 0, used when there is no player, is accepted too.
int BandOf(int level) {
  int band = PinnedBand - 1;
  while (band > 0 && level < BandFloors[band]) --band;
  return band;
}

// Derives the upper level from the next floor: band 1 becomes "30–39" and band 6 becomes "80+".
// The pinned band must be handled first, and the last band separately, because neither has a next
// floor to read.
std::string BandTitle(int band) {
  if (band >= PinnedBand) return "★";
  // The floor of this band is 0, but the title starts at level 1, giving "1–29".
  if (band == 0) return Concat("1–", BandFloors[1] - 1);
  return band == PinnedBand - 1 ? Concat(BandFloors[band], '+')
                                : Concat(BandFloors[band], "–", BandFloors[band + 1] - 1);
}

void Fact(Parent facts, std::string_view key, std::string_view value) {
  const Ref<Element> row = ToolkitUI::Box(facts, "tooltip-stat raid-fact");
  ToolkitUI::Text(row, key, "tooltip-stat-key raid-fact-key");
  ToolkitUI::Text(row, value, "raid-fact-value");
}

// The value is added to the tile before its caption, in the opposite order of the parameters.
void Tile(Parent row, std::string_view caption, std::string_view value) {
  const Ref<Element> tile = ToolkitUI::Box(row, "modal-notice raid-tile");
  ToolkitUI::Text(tile, value, "raid-tile-value");
  ToolkitUI::Text(tile, caption, "dim raid-tile-caption");
}

}  // namespace

WindowFrame RaidWindow::Frame() const {
  return {.title = L::T("Рейды и зоны"), .sheet = "MobileInterface/RaidTimers", .classes = "raid-window"};
}

// Holds the state that decides which elements a build creates. The remaining seconds are left out
// on purpose: Tick changes those in place, and adding them would give a different key every
// second. State newly used by a builder has to be added here or accompanied by a higher revision.
void RaidWindow::Key(ViewKey& key) const {
  key.Add(revision, tab, band, selected, list.Pending(), zoneAction.current, notice, PlayerLevel(), timers.ZoneOnHud(),
          CurrentCatalog<RaidCatalog>() != nullptr);
}

// Pinning does not remove a boss from the band of its level, so a pinned boss is listed in both
// bands.
bool RaidWindow::InBand(const RaidBossEntry& boss) {
  return band == PinnedBand ? timers.watch.IsPinned(boss.id) : BandOf(boss.level) == band;
}

void RaidWindow::Build(const ToolkitWindow& window) {
  window.body->AddClass("raid-body");
  // Must come before the builders run. Otherwise Tick would go on updating the rows of the
  // previous build along with the new ones.
  view = {};
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      window.body, {L::T("Рейд-боссы"), L::T("Мои рекорды"), L::T("Охотничьи зоны")}, int(tab),
      [this](int index) { SelectTab(Tab(index)); }, "raid-tabs");
  tabs->Header(int(Tab::Bosses))->SetName("raid-tab-bosses");
  tabs->Header(int(Tab::Records))->SetName("raid-tab-records");
  tabs->Header(int(Tab::Zones))->SetName("raid-tab-zones");
  const Ref<Element> page = ToolkitUI::Box(window.body, "raid-page");
  if (tab == Tab::Bosses) BuildBosses(page);
  if (tab == Tab::Records) BuildRecords(page);
  if (tab == Tab::Zones) BuildZones(page);
  // The time labels of the boss rows are created empty. This call fills them at once instead of
  // after the first interval.
  Tick();
  page->Every(TickSeconds, [this] { Tick(); });
}

// Updates the countdowns in place, between two builds.
void RaidWindow::Tick() {
  for (RaidLiveRow& row : view.rows) row.Update(timers);
  // Set only when the zones tab was built with an active zone. The fill and the total are stored
  // together with it, so this one test covers all three.
  if (view.zoneTime) {
    const int seconds = timers.ZoneSeconds();
    // Stores the new number and compares it with the previous one in a single step, so the text is
    // set only when the second has changed.
    if (std::exchange(view.zoneShown, seconds) != seconds) view.zoneTime->SetText(RaidClock(seconds));
    view.zoneTime->ToggleClass("raid-low", seconds < RaidTimers::ZoneLowSeconds);
    // With 900 of 3600 seconds left the bar is 25 percent wide. The clamp keeps it within its
    // frame if the time left exceeds the total from the last build.
    view.zoneFill->Set(style::Width, Percent(100 * std::clamp(float(seconds) / float(view.zoneTotal), 0.0f, 1.0f)));
  }
  // Present only on the bosses tab. Whether a refresh is allowed depends on the time passed, which
  // Key does not contain, so the button has to be checked here.
  if (view.refresh) view.refresh->SetEnabled(RefreshReady());
}

// ---- The bosses

void RaidWindow::BuildBosses(Parent page) {
  const RaidCatalog* catalog = CurrentCatalog<RaidCatalog>();
  if (!catalog) {
    ToolkitUI::EmptyState(page, L::T("Список рейд-боссов недоступен"), "target");
    return;
  }
  // Looked up in the whole catalog, not in the current band, because the level of the boss may be
  // needed to find the band.
  const RaidBossEntry* chosen = catalog->Find(selected);
  // OpenTab sets the band to -1 to have it chosen here: from the level of the selected boss, or
  // from the player's level if no such boss exists.
  if (!Between(band, 0, PinnedBand)) band = BandOf(chosen ? chosen->level : PlayerLevel());
  std::vector<const RaidBossEntry*> bosses;
  for (const RaidBossEntry& boss : catalog->Bosses()) {
    if (InBand(boss)) bosses.push_back(&boss);
  }
  // If the selected boss is not in this band, the first one listed takes its place. This also
  // covers a null pointer, which the list never contains. An empty band leaves nothing chosen.
  if (std::ranges::count(bosses, chosen) == 0) chosen = bosses.empty() ? nullptr : bosses.front();
  // Must be stored before the rows are built, since BuildBoss compares each id with it to mark the
  // selected row.
  selected = chosen ? chosen->id : 0;

  const Ref<Element> layout = ToolkitUI::Box(page, "raid-layout"), pane = ToolkitUI::Box(layout, "raid-list-pane");
  BuildBands(pane);
  const Ref<Element> rows = ToolkitUI::Scroll(pane, "commerce-scroll raid-list");
  rows->SetName(Concat("raid-list-", band));
  for (const RaidBossEntry* boss : bosses) BuildBoss(rows, *boss);
  if (bosses.empty() && band == PinnedBand)
    ToolkitUI::EmptyState(rows, L::T("Нет закреплённых боссов"), "star",
                          L::T("Нажмите звезду у босса — его таймер появится на экране."));
  if (bosses.empty() && band != PinnedBand) ToolkitUI::EmptyState(rows, L::T("Боссов этих уровней нет"), "target");
  BuildDetail(layout, chosen);
}

void RaidWindow::BuildBands(Parent pane) {
  const Ref<Element> row = ToolkitUI::Box(pane, "row raid-bands");
  // The loop includes PinnedBand, so the button with the star follows those of the seven level
  // bands.
  for (int each = 0; each <= PinnedBand; ++each) {
    // The click changes only the band. The next BuildBosses call replaces a selection that does
    // not belong to it.
    const Ref<ui::Button> button = slot.toolkit.Button(
        row, BandTitle(each), [this, each] { band = each; },
        {.name = Concat("raid-band-", each),
         .classes = each == PinnedBand ? "raid-band raid-band-pins" : "raid-band",
         .hint = each == PinnedBand ? L::T("Закреплённые на экране") : L::F("Уровни {0}", BandTitle(each))});
    button->ToggleClass("selected", each == band);
  }
  // Kept in view so that Tick can enable or disable it without a rebuild.
  view.refresh = slot.toolkit.Request(row, "", [this] { return RequestList(/*forced=*/true); },
                                      {.name = "raid-refresh",
                                       .classes = "close raid-refresh",
                                       .enabled = RefreshReady(),
                                       .glyph = "refresh",
                                       .hint = L::T("Обновить состояние боссов")});
}

void RaidWindow::BuildBoss(Parent rows, const RaidBossEntry& boss) {
  // The handlers of the row capture the id of the boss, not a reference to its catalog entry.
  const Ref<Element> row = ListRow(slot.toolkit, rows, [this, id = boss.id] { selected = id; },
                                   {Concat("raid-row-", boss.id), "raid-row", boss.id == selected});
  // The selected row needs no press, because its handler would only select the same boss again.
  if (boss.id == selected) IgnorePresses(row);
  ToolkitUI::Ignored(ToolkitUI::Box(row, "raid-dot"));
  const Ref<Element> words = ToolkitUI::Ignored(ToolkitUI::Box(row, "raid-row-words"));
  const Ref<Label> name = ToolkitUI::Ignored(ToolkitUI::Text(words, boss.name, "commerce-item-name raid-row-name"));
  ToolkitUI::Ignored(ToolkitUI::Text(words, L::F("ур. {0}", boss.level), "commerce-item-count raid-row-level"));
  const Ref<Label> time = ToolkitUI::Ignored(ToolkitUI::Text(row, "", "raid-row-time"));
  const bool pinned = timers.watch.IsPinned(boss.id);
  RowStar(slot.toolkit, row, pinned, Concat("raid-star-", boss.id),
          pinned ? L::T("Убрать таймер с экрана") : L::T("Показывать таймер на экране"),
          [this, id = boss.id] { TogglePin(id); });
  // Hands the row to Tick, which fills the time. The boss pointer refers to the entry in the
  // catalog, so the catalog must stay in place while this row is in view. The caption stays null,
  // as list rows have none.
  view.rows.push_back({.boss = &boss, .element = row, .time = time, .name = name});
}

// Shows the chosen boss beside the list, or a hint when the band is empty and the pointer is null.
void RaidWindow::BuildDetail(Parent layout, const RaidBossEntry* boss) {
  const Ref<Element> detail = ToolkitUI::Scroll(layout, "raid-detail");
  if (!boss) {
    ToolkitUI::EmptyState(detail, L::T("Выберите босса"), "target");
    return;
  }
  const Ref<Label> name = ToolkitUI::Text(detail, boss->name, "raid-detail-name");
  const std::string level = L::F("Уровень {0}", boss->level);
  ToolkitUI::Text(detail, boss->place.empty() ? level : Concat(level, " · ", boss->place), "dim raid-detail-meta");
  const Ref<Element> state = ToolkitUI::Box(detail, "modal-notice raid-detail-state");
  const Ref<Label> caption = ToolkitUI::Text(state, "", "raid-detail-caption"),
                   clock = ToolkitUI::Text(state, "", "raid-detail-clock");
  // The chosen boss has a second live row here besides the one in the list. Both are updated by
  // the same code, but only this one has a caption for the phase.
  view.rows.push_back({.boss = boss, .element = state, .time = clock, .caption = caption, .name = name});
  BuildFacts(detail, *boss);

  const Ref<Element> actions = ToolkitUI::Box(detail, "row wrap raid-detail-actions");
  const bool pinned = timers.watch.IsPinned(boss->id);
  slot.toolkit.Button(actions, pinned ? L::T("Убрать с экрана") : L::T("На экран"),
                      [this, id = boss->id] { TogglePin(id); },
                      {.name = "raid-pin", .classes = pinned ? "raid-pin on" : "raid-pin"});
  // Needs both a teleport id and a loaded teleport catalog, otherwise the button is left out
  // altogether.
  if (boss->teleport > 0 && CurrentCatalog<TeleportCatalog>())
    slot.toolkit.Button(actions, L::T("Телепорт рядом"), [this, id = boss->teleport] { teleports.OpenAt(id); },
                        {.name = "raid-teleport",
                         .kind = ButtonKind::Primary,
                         .classes = "raid-teleport",
                         .hint = L::T("Открыть телепорт к ближайшему месту")});
  // Sends a chat command through AskExactTimes. It does not change the times that the watch has
  // calculated.
  slot.toolkit.Request(actions, L::T("Точное время"), [this] { return AskExactTimes(); },
                       {.name = "raid-exact",
                        .classes = "raid-exact",
                        .enabled = Online(),
                        .hint = L::T("Список рейдов сервера с точным временем возрождения")});
  ToolkitUI::Text(
      detail,
      L::T("Окно считается от момента, когда клиент увидел босса живым, а потом мёртвым. Закреплённые боссы "
           "проверяются раз в 5 минут."),
      "dim raid-detail-hint");
}

void RaidWindow::BuildFacts(Parent detail, const RaidBossEntry& boss) {
  // Two death times up to 59 seconds apart are shown as one. From 60 seconds on, both ends of the
  // interval are shown.
  constexpr int SameMinute = 59;
  const Ref<Element> facts = ToolkitUI::Box(detail, "raid-detail-facts");
  // Without a random part there is a single respawn time. Otherwise the shortest and the longest
  // delay after the death are given.
  if (boss.respawn > 0)
    Fact(facts, L::T("Возрождение"),
         boss.random < 1
             ? L::F("через {0} после гибели", RaidHours(boss.respawn))
             : L::F("{0} – {1} после гибели", RaidHours(boss.EarliestRespawn()), RaidHours(boss.LatestRespawn())));
  const RaidSighting* seen = timers.watch.Find(boss.id);
  // A known death takes precedence over the last living sighting. RaidWatch::Observe clears the
  // death times when the boss is seen alive or fighting, so a death found here is the later event.
  if (seen && seen->deadTo > 0) {
    const std::string to = RaidLocalTime(seen->deadTo);
    Fact(facts, L::T("Гибель"),
         seen->deadTo - seen->deadFrom > SameMinute ? Concat(RaidLocalTime(seen->deadFrom), " – ", to) : to);
  } else if (seen && seen->aliveAt > 0) {
    Fact(facts, L::T("Замечен живым"), RaidLocalTime(seen->aliveAt));
  }
}

// ---- The player's record

void RaidWindow::BuildRecords(Parent page) {
  const RaidStore& store = timers.store;
  // Separates a reply that has not arrived, shown as loading, from a reply without records, which
  // is handled below.
  if (!store.RecordsReceived()) {
    ToolkitUI::Loading(page);
    return;
  }
  const Ref<Element> score = ToolkitUI::Box(page, "row raid-score");
  // A rank below 1 means that the player has no place, so a dash is shown instead of the number.
  Tile(score, L::T("Место в рейтинге"), store.Ranking() < 1 ? "—" : ServiceAmount(store.Ranking()));
  Tile(score, L::T("Очки рейда"), ServiceAmount(store.TotalPoints()));
  Tile(score, L::T("Боссов"), Concat(store.Records().size()));
  if (store.Records().empty()) {
    ToolkitUI::EmptyState(page, L::T("Очков рейда пока нет"), "attack",
                          L::T("Очки дают за участие в победе над рейд-боссом."));
    return;
  }
  // Sorted as a copy, leaving the order in the store untouched. Highest points come first, and the
  // stable sort keeps records with equal points in their stored order.
  std::vector<RaidBossRecord> records = store.Records();
  std::ranges::stable_sort(records, std::greater(), &RaidBossRecord::points);
  const Ref<Element> rows = ToolkitUI::Scroll(page, "commerce-scroll raid-records");
  const RaidCatalog* catalog = CurrentCatalog<RaidCatalog>();
  for (const RaidBossRecord& record : records) {
    // Without a catalog, or for a boss it does not know, the record is still listed, with the
    // number of the boss as its name and no level.
    const RaidBossEntry* boss = catalog ? catalog->Find(record.npcId) : nullptr;
    const Ref<Element> row = ToolkitUI::Box(rows, "row commerce-item-row raid-record");
    // Required by the call below; its result is not used on this tab.
    bool loading = false;
    ToolkitUI::Text(row, boss ? RaidBossName(*boss, loading) : L::F("Босс №{0}", record.npcId),
                    "grow raid-record-name");
    if (boss) ToolkitUI::Text(row, L::F("ур. {0}", boss->level), "dim raid-row-level");
    ToolkitUI::Text(row, ServiceAmount(record.points), "commerce-price raid-record-points");
  }
}

// ---- The hunting zones

void RaidWindow::BuildZones(Parent page) {
  if (!timers.store.ZonesReceived()) {
    ToolkitUI::Loading(page);
    return;
  }
  if (timers.store.Zones().empty()) {
    ToolkitUI::EmptyState(page, L::T("Охотничьих зон нет"), "target");
    return;
  }
  const Ref<Element> cards = ToolkitUI::Scroll(page, "commerce-scroll raid-zones");
  for (const TimedHuntingZone& zone : timers.store.Zones()) BuildZone(cards, zone);
}

void RaidWindow::BuildZone(Parent cards, const TimedHuntingZone& zone) {
  // The level decides only the colour class of the chip here. BuildZoneActions makes the same test
  // again to enable the button.
  const bool active = zone.zoneId == timers.store.ActiveZoneId(),
             fits = Between(PlayerLevel(), zone.minLevel, zone.maxLevel);
  const Ref<Element> card = ToolkitUI::Box(cards, "modal-notice raid-zone");
  card->ToggleClass("active", active);
  card->SetName(Concat("raid-zone-", zone.zoneId));
  const Ref<Element> head = ToolkitUI::Box(card, "row raid-zone-head");
  ToolkitUI::Text(head, RaidZoneName(zone.zoneId), "grow modal-notice-title raid-zone-name");
  ToolkitUI::Text(head,
                  zone.maxLevel >= NoHighestLevel ? L::F("ур. {0}+", zone.minLevel)
                                                  : L::F("ур. {0}–{1}", zone.minLevel, zone.maxLevel),
                  fits ? "raid-chip fit" : "raid-chip misfit");
  ToolkitUI::Text(head, zone.daily ? L::T("на день") : L::T("на неделю"), "raid-chip")->tooltip =
      zone.daily ? L::T("Время восстанавливается каждый день") : L::T("Время восстанавливается каждую неделю");
  BuildZoneTime(card, zone);
  // A zone may be marked as having a fee and still have an amount of zero; then no price is shown.
  if (zone.hasFee && zone.entryFee > 0)
    ToolkitUI::RichText(
        card, L::F("Вход: {0} × {1}", ServiceAmount(zone.entryFee), slot.items.labels.ItemTitle(zone.entryItemId)),
        "dim raid-zone-fee");
  BuildZoneActions(card, zone);
}

void RaidWindow::BuildZoneTime(Parent card, const TimedHuntingZone& zone) {
  const bool active = zone.zoneId == timers.store.ActiveZoneId();
  // Widened before the addition, so that the sum of two large values cannot overflow an int.
  const std::int64_t most = std::int64_t{zone.initialSeconds} + zone.maxAddedSeconds;
  // At least 1, because it is used as a divisor, and at least the time left, so that the bar
  // cannot be more than full. With 3600 initial seconds, 1800 that can be added and 2700 left, the
  // total is 5400 and the bar is half full.
  const std::int64_t total = std::max({std::int64_t{1}, most, std::int64_t{zone.remainingSeconds}});
  // Only the active zone counts down, so its time is calculated for this moment. Other zones show
  // the value in the store.
  const int seconds = active ? timers.ZoneSeconds() : zone.remainingSeconds;
  const Ref<Element> fill = ToolkitUI::Box(ToolkitUI::Box(card, "raid-zone-meter"), "raid-zone-fill");
  fill->Set(style::Width, Percent(100 * std::clamp(float(seconds) / float(total), 0.0f, 1.0f)));
  const Ref<Element> line = ToolkitUI::Box(card, "row raid-zone-line");
  ToolkitUI::Text(line, active ? L::T("Вы в зоне · осталось") : L::T("Осталось"), "dim");
  const Ref<Label> time = ToolkitUI::Text(line, RaidClock(seconds), "raid-zone-time");
  time->ToggleClass("raid-low", seconds < RaidTimers::ZoneLowSeconds);
  ToolkitUI::Text(line, L::F("из {0}", RaidClock(total)), "dim");
  // Zones that are not active have a fixed time and need no updates from Tick.
  if (!active) return;
  view.zoneTime = time;
  view.zoneFill = fill;
  view.zoneTotal = int(total);
}

void RaidWindow::BuildZoneActions(Parent card, const TimedHuntingZone& zone) {
  const Ref<Element> actions = ToolkitUI::Box(card, "row raid-zone-actions");
  // 0 means that the player is in no timed zone.
  const int active = timers.store.ActiveZoneId();
  const bool fits = Between(PlayerLevel(), zone.minLevel, zone.maxLevel);
  // The active zone offers leaving and the HUD switch instead of entering, and returns before the
  // reasons below.
  if (zone.zoneId == active) {
    const bool shown = timers.ZoneOnHud();
    slot.toolkit.Button(actions, shown ? L::T("На экране") : L::T("Не на экране"), [this] { timers.ToggleZoneOnHud(); },
                        {.name = "raid-zone-pin",
                         .classes = shown ? "raid-pin on" : "raid-pin",
                         .hint = L::T("Показывать оставшееся время в виджете таймеров")});
    ToolkitUI::Box(actions, "grow");
    slot.toolkit.Request(actions, L::T("Покинуть"), [this] { return LeaveZone(); },
                         {.name = "raid-zone-leave",
                          .kind = ButtonKind::Weighty,
                          .classes = "raid-zone-go",
                          .enabled = Online() && !zoneAction.Pending()});
    return;
  }
  std::string reason;
  // Only the first reason that applies is shown, so being in another zone hides an unsuitable
  // level or used-up time. The text stays empty when nothing stands in the way.
  if (active != 0) {
    reason = L::T("Вы уже в другой зоне.");
  } else if (!fits) {
    reason = L::T("Не подходит уровень.");
  } else if (zone.remainingSeconds < 1) {
    reason = zone.daily ? L::T("Время на сегодня закончилось.") : L::T("Время на эту неделю закончилось.");
  } else if (!zone.canEnterNow) {
    reason = L::T("Войти можно из мирной зоны, вне боя.");
  }
  ToolkitUI::Text(actions, reason, "dim grow raid-zone-reason");
  // The conditions match the reasons above except for canEnterNow, which adds a hint but does not
  // disable the button. While a request is pending, the buttons of all zones are disabled and the
  // requested one changes its caption.
  slot.toolkit.Request(
      actions, zoneAction.current == zone.zoneId ? L::T("Переносим…") : L::T("Войти"),
      [this, id = zone.zoneId] { return EnterZone(id); },
      {.name = Concat("raid-zone-enter-", zone.zoneId),
       .kind = ButtonKind::Primary,
       .classes = "raid-zone-go",
       .enabled = Online() && !zoneAction.Pending() && active == 0 && fits && zone.remainingSeconds > 0});
}

}  // namespace orvessa
