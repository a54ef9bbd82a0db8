/*
 * Turns raid timers, phases, time spans and ids into the texts and style classes that the
 * interface shows. Words go through the localization, while clock times use the invariant culture.
 * Names fall back to a built-in or numbered one when the catalogs have none.
 */
#include "activities/raids/raid_texts.h"

#include <algorithm>

#include "activities/shared/npc_name.h"
#include "data/tables/validated_catalog.h"
#include "protocol/localization.h"
#include "runtime/format.h"

namespace orvessa {
namespace {

constexpr std::int64_t Day = 86400, Hour = 3600, Minute = 60;
// ShowRaidPhase uses the value of RaidPhase as the index, so the order here must follow the enum.
constexpr std::string_view PhaseClasses[] = {"raid-unknown", "raid-alive", "raid-fighting", "raid-dead",
                                             "raid-waiting", "raid-open",  "raid-overdue"};

}  // namespace

std::string RaidClock(std::int64_t seconds) {
  // A time that has passed shows as "00:00".
  seconds = std::max<std::int64_t>(0, seconds);
  // From a day up, minutes and seconds are dropped: 93,784 seconds give 1 day and 02 hours.
  if (seconds >= Day) return L::F("{0} д {1:00} ч", seconds / Day, seconds % Day / Hour);
  const std::int64_t minutes = seconds % Hour / Minute;
  if (seconds >= Hour)
    return Format(Culture::Invariant(), "{0}:{1:00}:{2:00}", seconds / Hour, minutes, seconds % Minute);
  return Format(Culture::Invariant(), "{0:00}:{1:00}", minutes, seconds % Minute);
}

std::string RaidPhaseShort(const RaidTimer& timer) {
  switch (timer.phase) {
    case RaidPhase::Alive: return L::T("жив");
    case RaidPhase::Fighting: return L::T("в бою");
    case RaidPhase::Dead: return L::T("мёртв");
    case RaidPhase::Waiting:
    // Both phases show a bare countdown. RaidPhaseCaption tells whether it runs to the opening or
    // the closing of the window.
    case RaidPhase::Window: return RaidClock(timer.seconds);
    case RaidPhase::Overdue: return L::T("скоро");
    default: return "—";
  }
}

std::string RaidPhaseCaption(RaidPhase phase) {
  switch (phase) {
    case RaidPhase::Alive: return L::T("Босс жив");
    case RaidPhase::Fighting: return L::T("Босс жив, идёт бой");
    case RaidPhase::Dead: return L::T("Босс мёртв, время гибели неизвестно");
    case RaidPhase::Waiting: return L::T("Окно возрождения откроется через");
    case RaidPhase::Window: return L::T("Окно открыто, закроется через");
    case RaidPhase::Overdue: return L::T("Окно прошло — босс вот-вот появится");
    default: return L::T("Нет данных — обновите список");
  }
}

std::string RaidHours(std::int64_t seconds) {
  // Days are used just for whole days: 172,800 seconds give 2 days, but 129,600 give 36 hours and
  // 5,400 give 90 minutes. The check for more than 0 makes an empty span 0 hours instead of 0
  // days.
  if (seconds > 0 && seconds % Day == 0) return L::F("{0} д", seconds / Day);
  return seconds % Hour != 0 ? L::F("{0} мин", seconds / Minute) : L::F("{0} ч", seconds / Hour);
}

std::string RaidLocalTime(std::int64_t unixSeconds) { return FormatTime(FromUnix(unixSeconds), "dd.MM HH:mm"); }

std::string RaidBossName(const RaidBossEntry& boss, bool& loading) {
  const CatalogNpcName known = CatalogNpcName::Of(boss.id);
  // Set on each call, also to false. The built-in name may be returned while loading, so the
  // caller should ask again until this is false.
  loading = known.loading;
  return known.text.empty() ? boss.name : known.text;
}

std::string RaidZoneName(int zoneId) {
  const RaidCatalog* catalog = CurrentCatalog<RaidCatalog>();
  const std::string_view place = catalog ? catalog->ZonePlace(zoneId) : std::string_view();
  return place.empty() ? L::F("Зона {0}", zoneId) : std::string(place);
}

void ShowRaidPhase(engine::ui::Element& element, RaidPhase phase) {
  // Goes through the whole list, so the class of the previous phase disappears without being
  // remembered.
  for (std::size_t i = 0; i < std::size(PhaseClasses); ++i)
    element.ToggleClass(PhaseClasses[i], i == std::size_t(phase));
}

}  // namespace orvessa
