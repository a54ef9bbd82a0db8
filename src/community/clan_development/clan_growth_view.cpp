// The missions and the masteries of the clan.
#include <algorithm>

#include "community/clan_development/clan_development_window.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "state/clan_development/clan_progression_catalog.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Catalog = ClanProgressionCatalog;
using Mission = Catalog::Mission;
using Progress = ClanMissionProgress;

// Only printed in the heading; no countdown is worked out from it.
constexpr const char* MissionResetTime = "6:30";
constexpr std::int32_t DaySeconds = 24 * 60 * 60;

// The raid bosses of the isle, the pass, the reef and the old lighthouse.
const L::Strings& RaidTargetNames() {
  // Built once, on the first call. TargetsOf takes the current language's names at each use.
  static const L::Strings names = {L::N("Белый волк"), L::N("Ледяной ворон"), L::N("Рифовый страж"),
                                   L::N("Смотритель без огня")};
  return names;
}

// Rank for sorting: claimable missions come first, then running, then unavailable ones. Claimed
// missions and unknown states share the last place.
int Order(std::int32_t status) {
  return status == Progress::Ready ? 0 : status == Progress::InProgress ? 1 : status == Progress::Unavailable ? 2 : 3;
}

std::string TitleOf(const Mission* m, std::int32_t id) {
  using enum Catalog::MissionEvent;
  // The server may list a mission the catalog does not have; it is then shown by its number alone.
  if (!m) return L::F("Задание №{0}", id);
  switch (m->event) {
    case Monster: return L::F("Победить монстров: {0}", m->required);
    case Raid:
      // Without targets the mission is worded for raid bosses in general; with targets it speaks
      // of the great ones, whose names TargetsOf supplies.
      return m->targets.empty() ? L::F("Победить рейдовых боссов: {0}", m->required)
                                : L::F("Победить великих боссов: {0}", m->required);
    case Fish: return L::F("Поймать рыбу: {0}", m->required);
    case Augment: return L::F("Провести аугментацию: {0}", m->required);
    case OlympiadFight: return L::F("Сразиться на Олимпиаде: {0}", m->required);
    case OlympiadWin: return L::F("Победить на Олимпиаде: {0}", m->required);
    case ItemUse: return L::F("Использовать предметы из списка: {0}", m->required);
    case SiegeAttack: return L::T("Участвовать в осаде замка как нападающий");
    case SiegeDefence: return L::T("Участвовать в осаде замка как защитник");
    case Hero: return L::T("Получить статус героя");
  }
  return L::F("Задание №{0}", id);
}

std::string TargetsOf(ItemViews& items, const Mission* m) {
  if (!m || m->targets.empty()) return "";
  // Raid targets are named from the fixed list above, not by their ids, so a change to the raid
  // targets in the catalog needs a matching change there.
  if (m->event == Catalog::MissionEvent::Raid) return Join(RaidTargetNames().Current(), ", ");
  std::vector<std::string> names;
  // For the other events the ids are looked up as item labels.
  for (const std::int32_t id : m->targets) names.push_back(items.labels.Item(id));
  return Join(names, ", ");
}

// Splits off whole days and formats the rest. 90061 seconds leave 3661 after one day, which gives
// 01:01:01 with a 1 for the day in front; below 86400 the day part is left out.
std::string Countdown(std::int32_t seconds) {
  const std::int32_t day = seconds % DaySeconds;
  const std::string time = Format(Culture::Invariant(), "{0:00}:{1:00}:{2:00}", day / 3600, day % 3600 / 60, day % 60);
  return seconds < DaySeconds ? time : L::F("{0} д. {1}", seconds / DaySeconds, time);
}

}  // namespace

// ---- Missions

void ClanDevelopmentWindow::BuildMissions(Parent page) {
  // Empty until the counter arrives. The heading then shows a plain title, and no daily limit is
  // applied on this page.
  const auto& count = Records().missionCount;
  const Ref<Element> head = ToolkitUI::Box(page, "row commerce-pane-heading");
  ToolkitUI::Text(head,
                  count ? L::F("Наград получено сегодня: {0} / {1}", count->done, count->limit) : L::T("Задания клана"),
                  "grow commerce-heading");
  ToolkitUI::Text(head, L::F("Обновление в {0}", MissionResetTime), "dim");
  const Ref<Element> list = ToolkitUI::Scroll(page, "grow board-list");
  // A missing list means the answer is still awaited; an empty one means the server has no
  // missions to show.
  if (!Records().missions) {
    ToolkitUI::Loading(list);
    return;
  }
  if (Records().missions->empty())
    ToolkitUI::EmptyState(list, L::T("Заданий нет"), "quest", L::T("Сервер не выдал заданий клана."));
  // Copied so that the missions can be sorted by state without touching the stored records.
  std::vector<std::pair<std::int32_t, Progress>> missions(Records().missions->begin(), Records().missions->end());
  // Equal states are ordered by id, which keeps rows in place between rebuilds. A claimed 3 and
  // the ready 9 and 5 come out as 5, 9, 3.
  std::ranges::sort(missions, {}, [](const auto& each) { return std::pair(Order(each.second.status), each.first); });
  for (const auto& [id, mission] : missions) BuildMission(list, id, mission);
  if (count && count->done >= count->limit) boards::Hint(page, L::T("Дневной лимит наград за задания исчерпан."));
}

void ClanDevelopmentWindow::BuildMission(Parent list, std::int32_t id, const Progress& mission) {
  // Null for a mission outside the catalog. Such a row still gets its state or claim button, but
  // no requirements, meter or rewards.
  const Mission* m = Catalog::FindMission(id);
  const std::string targets = TargetsOf(slot.items, m), title = TitleOf(m, id);
  const Ref<Element> row =
      boards::Row(slot.toolkit, list, {.name = Concat("clan-mission-", id), .title = title, .detail = targets});
  row->AddClass("board-mission");
  row->ToggleClass("board-locked", mission.status == Progress::Claimed || mission.status == Progress::Unavailable);
  const Ref<Element> text = boards::TextOf(row);
  // The tip's text is made after this method has returned, so the strings are captured by value.
  if (!targets.empty()) slot.toolkit.Tip(text, [title, targets] { return TooltipText{title, targets}; });

  if (m && mission.status == Progress::Unavailable) {
    const WorldEntity* player = Stores().world.Player();
    std::vector<std::string> missing;
    // With no player entity the character's level cannot be confirmed, so the requirement is
    // listed. An unknown clan level of -1 has the same effect on the next line.
    if (!player || player->level < m->level) missing.push_back(L::F("уровень персонажа {0}", m->level));
    if (Level() < m->clanLevel) missing.push_back(L::F("уровень клана {0}", m->clanLevel));
    if (m->mastery > 0) missing.push_back(L::F("мастерство №{0}", m->mastery));
    ToolkitUI::Text(text, missing.empty() ? L::T("Сейчас недоступно") : L::F("Нужно: {0}", Join(missing, ", ")),
                    "board-row-detail commerce-short");
  }
  // A goal of one step has no partial progress to draw, and a claimed mission no longer needs a
  // meter.
  if (m && m->required > 1 && mission.status != Progress::Claimed)
    ToolkitUI::Meter(text, "", mission.progress, m->required, "board-meter");

  if (m) {
    std::vector<std::string> gains;
    if (m->reputation > 0) gains.push_back(L::F("+{0} репутации", ServiceAmount(m->reputation)));
    if (m->fame > 0) gains.push_back(L::F("+{0} славы", ServiceAmount(m->fame)));
    ToolkitUI::Text(row, Join(gains, "\n"), "gain board-reward");
    for (const auto& [item, amount] : m->rewards) {
      const Ref<Element> icon = slot.items.Icon(row, item);
      if (amount > 1) ToolkitUI::Ignored(ToolkitUI::Text(icon, Concat("×", amount), "badge count"));
    }
  }

  const Ref<Element> side = ToolkitUI::Box(row, "board-side");
  // Only a ready mission gets past this block to the claim button; the others end with a label for
  // their state.
  if (mission.status != Progress::Ready) {
    ToolkitUI::Text(side,
                    mission.status == Progress::Claimed      ? L::T("Получено")
                    : mission.status == Progress::InProgress ? L::T("В процессе")
                                                             : L::T("Недоступно"),
                    "dim board-state");
    return;
  }
  const auto& count = Records().missionCount;
  // The id is sent in the request and also kept as the target, whose status Decide checks when the
  // counter comes back. With an unknown counter the button stays usable; at 5 of 5 it is disabled.
  slot.toolkit.Request(
      side, L::T("Получить"),
      [this, id] { return Send(Action::MissionClaim, [id] { return Requests::MissionReward(id); }, id); },
      {.name = Concat("clan-mission-claim-", id), .enabled = Ready() && !(count && count->done >= count->limit)});
}

// ---- Masteries

void ClanDevelopmentWindow::BuildMastery(Parent page) {
  const auto& masteries = Records().masteries;
  // BuildMasteryCards reads these records without a check of its own, so it must not be reached
  // before they have arrived.
  if (!masteries) {
    ToolkitUI::Loading(page);
    return;
  }
  // Clamped, so that 7 used of 5 in total shows 0 free points and not -2.
  const int freePoints = std::max(0, masteries->total - masteries->used);
  const Ref<Element> head = ToolkitUI::Box(page, "row commerce-pane-heading");
  ToolkitUI::Text(head, L::F("Очки мастерства: {0} из {1}", freePoints, masteries->total), "commerce-heading");
  ToolkitUI::Text(head, L::F("Репутация: {0}", ServiceAmount(Reputation())), "dim grow");
  // A reset needs at least one used point. Decide takes zero used points as success, so a reset
  // with nothing learned would look successful whatever the server did.
  if (Leads())
    ArmedButton(head, L::F("Сбросить · {0}", ServiceAmount(Catalog::MasteryResetCost)), "mastery-reset",
                [this] { return Send(Action::MasteryReset, Requests::MasteryReset); },
                {.name = "clan-mastery-reset",
                 .enabled = Ready() && masteries->used >= 1 && Reputation() >= Catalog::MasteryResetCost});
  const Ref<Element> list = ToolkitUI::Scroll(page, "grow board-list");
  if (!Leads()) boards::Hint(list, L::T("Изучает мастерство и включает умения клана только лидер."));
  BuildMasteryCards(list, freePoints);
  BuildTimedSkills(list);
}

void ClanDevelopmentWindow::SkillIcon(Parent parent, std::int32_t skillId, std::int32_t level) {
  const Ref<Element> icon = slot.items.SkillIcon(parent, skillId, level);
  // The text is looked up when the tip is shown. The tooltips are held by reference, so they must
  // outlive the icon, while the ids are copied.
  slot.toolkit.Tip(icon,
                   [&tips = slot.items.tooltips, skillId, level] {
                     return TooltipText{Concat(tips.SkillName(skillId, level), " · ", L::F("ур. {0}", level)),
                                        tips.SkillLevelDescription(skillId, level)};
                   },
                   {.showOnTap = true});
}

void ClanDevelopmentWindow::BuildMasteryCards(Parent list, int freePoints) {
  const Ref<Element> grid = ToolkitUI::Box(list, "row wrap board-grid");
  for (const Catalog::Mastery& mastery : Catalog::Masteries()) {
    const std::int32_t state = Records().masteries->StateOf(mastery.id), id = mastery.id;
    const Ref<Element> card = ToolkitUI::Box(grid, "board-card");
    card->SetName(Concat("clan-mastery-", id));
    card->ToggleClass("commerce-chosen", state == ClanMasteries::Learned);
    card->ToggleClass("board-locked", state == ClanMasteries::Locked);
    const Ref<Element> top = ToolkitUI::Box(card, "row");
    ToolkitUI::Text(top, L::F("Мастерство №{0}", id), "grow board-row-title");
    if (state == ClanMasteries::Learned) {
      ToolkitUI::Text(top, L::T("изучено"), "gain board-row-detail");
    } else {
      // The required level is marked as short while the clan is below it, which includes the time
      // when its level is still unknown.
      ToolkitUI::Text(top, L::F("ур. {0}", mastery.level),
                      Level() < mastery.level ? "commerce-short board-row-detail" : "dim board-row-detail");
    }
    const Ref<Element> skills = ToolkitUI::Box(card, "row board-skills");
    for (const auto& [skill, level] : mastery.skills) SkillIcon(skills, skill, level);
    std::string price = L::F("{0} репутации", ServiceAmount(mastery.reputation));
    // Zero means there is no earlier mastery to learn. With an alternate, either of the two is
    // named as enough: previous 2 and alternate 3 read as "after 2 or 3".
    if (mastery.previous != 0)
      price += " · " + (mastery.alternate != 0 ? L::F("после №{0} или №{1}", mastery.previous, mastery.alternate)
                                               : L::F("после №{0}", mastery.previous));
    ToolkitUI::Text(card, price, "board-row-detail");
    // Open is the only state that can be learned from. The button also needs a free point and
    // enough reputation; unknown reputation counts as 0 and blocks a positive price.
    if (state == ClanMasteries::Open && Leads())
      ArmedButton(card, L::T("Изучить"), Concat("mastery-", id),
                  [this, id] { return Send(Action::MasteryLearn, [id] { return Requests::MasteryLearn(id); }, id); },
                  {.name = Concat("clan-mastery-learn-", id),
                   .classes = "board-card-action",
                   .enabled = Ready() && freePoints >= 1 && Reputation() >= mastery.reputation});
  }
}

void ClanDevelopmentWindow::BuildTimedSkills(Parent list) {
  ToolkitUI::Text(list, L::T("Умения клана на 15 дней"), "section");
  for (const Catalog::TimedSkill& skill : Catalog::TimedSkills()) {
    const std::int32_t id = skill.id;
    const auto known = Records().timedSkills.find(id);
    // Each skill is answered separately, so one without a record yet is drawn from a default
    // state. The copy also lets the countdown below keep its own data.
    const ClanTimedSkillState state = known == Records().timedSkills.end() ? ClanTimedSkillState() : known->second;
    const bool active = state.status == ClanTimedSkillState::Active;
    const Ref<Element> row = boards::Row(
        slot.toolkit, list,
        {.name = Concat("clan-timed-skill-", id),
         .title = slot.items.tooltips.SkillName(id, 1),
         .detail = L::F("Нужно мастерство №{0} · {1} репутации", skill.mastery, ServiceAmount(skill.reputation)),
         .chosen = active});
    SkillIcon(row, id, 1);
    // The icon was appended behind the row's text, so the last child is moved to the front.
    row->Child(row->Count() - 1)->MoveTo(0);
    if (active) {
      const Ref<Label> left = ToolkitUI::Text(row, "", "gain board-state");
      const auto show = [this, left, state] {
        // The remaining time is worked out from the clock on each run, not counted down, so a
        // delayed tick causes no drift.
        left->SetText(L::F("Осталось {0}", Countdown(state.RemainingAt(Now()))));
      };
      // Fills the label at once, so it does not stay blank until the timer runs.
      show();
      left->Every(1, show);
    } else {
      ToolkitUI::Text(row, state.status == ClanTimedSkillState::Available ? L::T("Можно включить") : L::T("Недоступно"),
                      "dim board-state");
    }
    if (!Leads() || state.status == ClanTimedSkillState::Locked) continue;
    // One request serves both directions, so the status drawn here is passed along as the earlier
    // state, and Decide checks that it has flipped. Reputation is required only for switching on.
    ArmedButton(
        row, active ? L::T("Отключить") : L::T("Включить"), Concat("skill-", id),
        [this, id, status = state.status] {
          return Send(Action::SkillToggle, [id] { return Requests::SkillActivate(id); }, id, status);
        },
        {.name = Concat("clan-skill-toggle-", id), .enabled = Ready() && (active || Reputation() >= skill.reputation)});
  }
}

}  // namespace orvessa
