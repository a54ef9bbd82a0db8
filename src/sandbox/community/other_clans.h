/*
 * Holds a fixed table of clans and finds an entry by id or by name. Both searches run through the
 * table in order and return a pointer into it, so a result stays valid for the whole run and needs
 * no release.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string_view>

#include "sandbox/packets/spoken.h"

namespace orvessa::sandbox {

// A clan that the player is not in.
struct OtherClan {
  std::int32_t id;
  // Point to string literals in the table below, so copies of an entry may share them freely.
  const char *name, *leader;
  int level, members, points;
  int style;
  const char *advert, *details;
};

// Names for ids in the table; each must match exactly one row.
inline constexpr std::int32_t TarClan = 502, RowersClan = 503, MinersClan = 504, HuntersClan = 505;

inline constexpr OtherClan OtherClans[] = {
    {TarClan, "Смолокуры", "Прохор", 6, 31, 2'640'000, 1, "Варим смолу, чиним лодки.",
     "Ходим на крабов по вечерам. Новичкам даём фонарь и совет."},
    {RowersClan, "Гребцы", "Даната", 7, 44, 3'010'000, 2, "Ищем тех, кто не бросит весло.",
     "Осады по воскресеньям. Нужны лучники и те, кто умеет ждать."},
    {MinersClan, "Рудокопы", "Бруно", 4, 18, 640'000, 0, "Руда, молот и песни.",
     "Спускаемся в старые копи, делимся по справедливости."},
    {HuntersClan, "Белый след", "Ирма", 8, 52, 4'820'000, 3, "Охота на великих зверей.",
     "Белого волка берём вдесятером. Приходи с седьмого десятка уровней."},
    {506, "Сёстры Прилива", "Аглая", 3, 12, 180'000, 1, "Тихий клан для тихих вечеров.", "Рыбачим и болтаем."},
};

// Returns null for an unknown clan.
inline const OtherClan* FindClan(std::int32_t id) {
  // Takes the first match, so a duplicate id would hide the later row.
  const auto found = std::ranges::find(OtherClans, id, &OtherClan::id);
  return found == std::end(OtherClans) ? nullptr : &*found;
}
inline const OtherClan* FindClan(std::string_view name) {
  // Leaves the comparison to IsNamed, so what counts as the same name is decided there. Null means
  // that no clan matches.
  const auto found =
      std::ranges::find_if(OtherClans, [&](const OtherClan& clan) { return packets::IsNamed(clan.name, name); });
  return found == std::end(OtherClans) ? nullptr : &*found;
}

}  // namespace orvessa::sandbox
