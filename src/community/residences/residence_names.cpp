/*
 * Turns residence ids and siege dates into the texts shown to the player. A clan hall's id becomes
 * an index into two parallel tables, one of names and one of town numbers, and ClanHallTownIndex
 * makes the range check for both. A castle or hall outside the tables still gets a name with its
 * number in it. Nothing here keeps state; the caller passes in the current time.
 */
#include "community/residences/residence_names.h"

#include "protocol/localization.h"
#include "runtime/format.h"

namespace orvessa {
namespace {

constexpr std::int32_t Day = 24 * 60 * 60, Hour = 60 * 60, Minute = 60;

// Castle ids start at 1, so these are castles 1 to 9.
const L::Strings CastleNames = {L::N("Дунмарский замок"), L::N("Соляная башня"),  L::N("Каменный Мол"),
                                L::N("Вороний утёс"),     L::N("Белый маяк"),     L::N("Старая переправа"),
                                L::N("Зимний двор"),      L::N("Рыжая крепость"), L::N("Тихая гавань")};

// HallTowns stores positions in this list, so new towns belong at the end.
const L::Strings Towns = {L::N("Вересна"),   L::N("Каменка"),    L::N("Дунмар"),
                          L::N("Солевар"),   L::N("Ольхов"),     L::N("Туманный Брод"),
                          L::N("Ветроград"), L::N("Старый Мол"), L::N("Северная Коса")};

// Names of the halls, starting with the first id.
const L::Strings HallNames = {
    L::N("Дом Фонарей"),   L::N("Дом Вереска"),    L::N("Льняной дом"),     L::N("Дом у мельницы"),
    L::N("Дом Яблонь"),    L::N("Каменный дом"),   L::N("Дом Кузнецов"),    L::N("Дом у обрыва"),
    L::N("Дом Ласточек"),  L::N("Серый дом"),      L::N("Дом у причала"),   L::N("Дом Ракушек"),
    L::N("Канатный дом"),  L::N("Дом у брода"),    L::N("Ольховый дом"),    L::N("Дом Тумана"),
    L::N("Дом Цапли"),     L::N("Дом Плотогонов"), L::N("Дом Ивы"),         L::N("Камышовый дом"),
    L::N("Дом Паромщика"), L::N("Дом Солеваров"),  L::N("Белый дом"),       L::N("Дом Коптильни"),
    L::N("Дом Бочаров"),   L::N("Дом у варницы"),  L::N("Дом Ветров"),      L::N("Дом Флюгеров"),
    L::N("Дом Парусов"),   L::N("Дом Стрижей"),    L::N("Дом Якоря"),       L::N("Дом Лоцманов"),
    L::N("Смоляной дом"),  L::N("Дом Чаек"),       L::N("Дом у волнореза"), L::N("Дом Сетей"),
    L::N("Дом Прилива"),   L::N("Дом Китобоев"),   L::N("Ледяной дом"),     L::N("Дом Полярной звезды"),
    L::N("Дом Сугробов"),  L::N("Дом Змеев"),      L::N("Дом Ракушек"),     L::N("Дом Фонарей")};

// Runs parallel to HallNames, with 44 entries in both. ClanHallName checks an id against this
// table alone, so an entry added here needs a name there too.
constexpr std::uint8_t HallTowns[] = {2, 0, 0, 0, 0, 1, 1, 1, 1, 1, 2, 2, 2, 5, 4, 5, 5, 5, 5, 5, 5, 3,
                                      3, 3, 3, 3, 6, 6, 6, 6, 7, 7, 7, 7, 7, 7, 7, 8, 8, 8, 8, 6, 7, 7};

// The result of WeekdayOf is the index, with Sunday as 0.
const L::Strings Weekdays = {L::N("Вс"), L::N("Пн"), L::N("Вт"), L::N("Ср"), L::N("Чт"), L::N("Пт"), L::N("Сб")};

}  // namespace

std::string CastleName(std::int32_t id) {
  return id >= 1 && id <= CastleNames.Count() ? CastleNames[id - 1] : L::F("Замок #{0}", id);
}

// Hall 35 has index 35 - 21 = 14, where the entry 4 stands for Ольхов. The last hall in the table
// is 64.
int ClanHallTownIndex(std::int32_t id) {
  return IsClanHallId(id) && id - FirstClanHallId < std::ssize(HallTowns) ? HallTowns[id - FirstClanHallId] : -1;
}

std::string ClanHallName(std::int32_t id) {
  return ClanHallTownIndex(id) < 0 ? L::F("Кланхолл #{0}", id) : HallNames[id - FirstClanHallId];
}

std::string ClanHallTownName(std::int32_t id) {
  const int town = ClanHallTownIndex(id);
  return town < 0 ? "" : Towns[town];
}

std::string SiegeDateText(std::int32_t date) {
  if (date < 1) return L::T("не назначена");
  const UtcTicks time = FromUnix(date);
  return Concat(Weekdays[WeekdayOf(time, Zone::Local)], ' ', FormatTime(time, "dd.MM HH:mm"));
}

// Shows two units and drops the remainder: 93600 seconds give 1 day and 2 hours, 5400 give 1 hour
// and 30 minutes.
std::string SiegeCountdown(std::int32_t date, std::int64_t now) {
  const std::int64_t left = date - now;
  if (date < 1 || left <= 0) return "";
  if (left >= Day) return L::F("через {0} д {1} ч", left / Day, left % Day / Hour);
  // With less than a minute left the division gives 0, which is raised to 1.
  if (left < Hour) return L::F("через {0} мин", std::max<std::int64_t>(1, left / Minute));
  return L::F("через {0} ч {1} мин", left / Hour, left % Hour / Minute);
}

}  // namespace orvessa
