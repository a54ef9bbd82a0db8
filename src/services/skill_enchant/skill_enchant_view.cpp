/*
 * Draws the skill enchantment window: on the left the player's skills or the routes on offer, on
 * the right the chosen step with its mode, effects, cost and buttons. Building only reads the
 * store, the bag and the window's fields. Changes happen in the callbacks of rows and buttons,
 * which set a field such as type or confirms, or start one of the window's requests. BuildDetail
 * decides whether the stored details fit the chosen step and mode, and passes them on as null if
 * they do not, so that the cost and the buttons never speak of another choice.
 */
#include <algorithm>

#include "protocol/localization.h"
#include "runtime/text.h"
#include "services/skill_enchant/skill_enchant_window.h"
#include "ui/toolkit/back_key.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

struct Mode {
  std::int32_t type;
  const char *label, *hint;
};
// A new enchantment type needs a row here, because BuildModes and BuildActions look up the current
// type in this table and use the row they find. The order of the rows is the order of the buttons.
constexpr Mode Modes[] = {
    {SkillEnchantType::Normal, L::N("Обычное"), L::N("При неудаче улучшение навыка сбрасывается до базового уровня.")},
    {SkillEnchantType::Blessed, L::N("Благословенное"),
     L::N("При неудаче текущее улучшение сохраняется. Нужна книга благословенного улучшения.")},
    {SkillEnchantType::Immortal, L::N("Бессмертное"),
     L::N("Успех гарантирован, SP не тратится. Нужен кодекс бессмертного улучшения.")},
};

// Both limits are inclusive: 50 is already a gain, 4 is still short, and 5 to 49 lie between.
std::string_view ChanceClass(int chance) {
  constexpr int High = 50, Low = 4;
  return chance >= High ? "gain" : chance <= Low ? "commerce-short" : "skill-enchant-chance-medium";
}

}  // namespace

WindowFrame SkillEnchantWindow::Frame() const {
  return {.title = L::T("Улучшение навыков"),
          .sheet = "MobileInterface/SkillEnchant",
          .name = "npc-skill-enchantment-service"};
}

void SkillEnchantWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns bench skill-enchant-layout");
  const Ref<Element> list = ToolkitUI::Box(columns, "commerce-available skill-enchant-list");
  const Ref<Element> detail = ToolkitUI::Box(columns, "commerce-offers skill-enchant-detail");
  list->SetName("skill-enchant-list");
  detail->SetName("skill-enchant-detail");
  // The targets alone decide which list is shown, so the way back to the skills is to reset the
  // store.
  store.Targets().empty() ? BuildSkills(list) : BuildRoutes(list);
  BuildDetail(detail);
}

int SkillEnchantWindow::CurrentSubLevel(std::int32_t skillId) const {
  // The server's routes go before the bag if they are about this skill. The result is 0 for a
  // skill that is not enchanted and for one that the bag does not have.
  if (store.Routes() && store.Routes()->skillId == skillId) return store.Routes()->subLevel;
  const KnownSkill* skill = Bag().FindSkill(skillId);
  return skill ? skill->subLevel : 0;
}

std::string SkillEnchantWindow::RouteName(const Target& step) const {
  const std::string name = slot.items.tooltips.SkillEnchant(step.skillId, step.level, step.subLevel).name;
  // Without a name in the tooltips the numbers stand in for it: route 2 at step 3 reads "Путь 2
  // +3".
  return name.empty() ? L::F("Путь {0} +{1}", EnchantRouteOf(step.subLevel), EnchantStepOf(step.subLevel)) : name;
}

std::vector<EffectLine> SkillEnchantWindow::EffectsOf(const Target& step) const {
  const auto texts = slot.items.tooltips.SkillEnchant(step.skillId, step.level, step.subLevel);
  // The name is passed as the title, so a line that merely repeats the heading above the effects
  // is left out.
  return EnchantEffectLines(texts.description, texts.name);
}

// ---- The list

Ref<Element> SkillEnchantWindow::Row(Parent list, const std::string& name, bool chosen, ToolkitUI::Press tap) {
  // The button has no label of its own; the callers fill the returned row with an icon and texts.
  // All rows are disabled while an answer is awaited.
  const Ref<Element> row =
      slot.toolkit.Button(list, "", std::move(tap),
                          {.name = name, .classes = "row commerce-item-row skill-enchant-row", .enabled = !Waiting()});
  row->RemoveClass("dialog-action");
  row->ToggleClass("selected commerce-chosen", chosen);
  return row;
}

void SkillEnchantWindow::BuildSkills(Parent list) {
  ToolkitUI::Text(ToolkitUI::Box(list, "row commerce-pane-heading"), L::T("Навыки для улучшения"),
                  "commerce-heading skill-enchant-heading");
  const Ref<Element> scroll = ToolkitUI::Scroll(list, "commerce-scroll skill-enchant-scroll");
  std::vector<KnownSkill> skills;
  for (const auto& [id, skill] : *Bag().Skills()) {
    if (skill.enchantable) skills.push_back(skill);
  }
  // Sorted by id, so that the order of the rows does not depend on how the bag keeps its skills.
  std::ranges::sort(skills, {}, &KnownSkill::id);
  for (const KnownSkill& skill : skills) {
    // RequestRoutes sets routeSkill at once, so the row is marked before the routes arrive. The
    // callback holds its own copy of the skill, because the local vector is gone by the time of a
    // tap.
    const Ref<Element> row = Row(scroll, Concat("skill-enchant-skill-", skill.id), skill.id == routeSkill,
                                 [this, skill] { RequestRoutes(skill).Detach(); });
    // Level 0 is raised to 1 for the icon only; the texts below show the level as it is.
    slot.items.SkillIcon(row, skill.id, std::max<int>(1, skill.level), skill.subLevel);
    const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text skill-enchant-row-text");
    ToolkitUI::Text(text, slot.items.labels.Skill(skill.id, skill.level), "commerce-item-name skill-enchant-row-title");
    ToolkitUI::Text(text,
                    skill.subLevel == 0 ? L::F("Уровень {0} · без улучшения", skill.level)
                                        : RouteName({skill.id, skill.level, skill.subLevel}),
                    "commerce-item-count skill-enchant-row-meta");
  }
  if (skills.empty()) ToolkitUI::EmptyState(scroll, L::T("Нет навыков для улучшения"), "book");
}

void SkillEnchantWindow::BuildRoutes(Parent list) {
  // Build calls this only when there are targets, so there is a first one.
  const Target& first = store.Targets().front();
  // The targets may belong to several skills. With one skill, the heading shows it and the rows
  // need only the route; with several, each row has to carry the icon and the name of its skill,
  // and there is no button back.
  const bool single = std::ranges::all_of(store.Targets(), [&](const Target& t) { return t.skillId == first.skillId; });
  const Ref<Element> head = ToolkitUI::Box(list, "row commerce-pane-heading skill-enchant-skill");
  if (single) {
    const int now = CurrentSubLevel(first.skillId);
    slot.items.SkillIcon(head, first.skillId, first.level, now);
    const Ref<Element> text = ToolkitUI::Box(head, "commerce-item-text skill-enchant-row-text");
    ToolkitUI::Text(text, slot.items.labels.Skill(first.skillId, first.level),
                    "commerce-item-name skill-enchant-skill-name");
    ToolkitUI::Text(text,
                    now < 1 ? L::F("Уровень {0} · без улучшения", first.level)
                            : L::T("Сейчас: ") + RouteName({first.skillId, first.level, now}),
                    "commerce-item-count skill-enchant-row-meta");
    // Clears the route and an open question along with the store, as both refer to targets that
    // are being left. routeSkill stays, so the skill is still marked in the list of skills.
    const auto back = [this] {
      store.Reset();
      route = 0;
      confirms = false;
    };
    slot.toolkit.Button(head, L::T("Навыки"), back,
                        {.name = "skill-enchant-back", .classes = "skill-enchant-back", .enabled = !Waiting()});
  } else {
    ToolkitUI::Text(head, L::T("Пути улучшения"), "commerce-heading skill-enchant-heading");
  }
  const Ref<Element> scroll = ToolkitUI::Scroll(list, "commerce-scroll skill-enchant-scroll");
  for (const Target& step : store.Targets()) {
    const int number = EnchantRouteOf(step.subLevel);
    // The skill is compared as well as the route, since two skills in the list can have routes of
    // the same number. Selected() applies the same test. The step is copied into the callback, so
    // a tap does not depend on the list still being in the store.
    const Ref<Element> row =
        Row(scroll, Concat("skill-enchant-route-", step.skillId, '-', step.subLevel),
            step.skillId == routeSkill && number == route, [this, step] { RequestDetails(step).Detach(); });
    if (!single) slot.items.SkillIcon(row, step.skillId, step.level, step.subLevel);
    const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text skill-enchant-row-text");
    const std::string name = RouteName(step);
    ToolkitUI::Text(text, single ? name : Concat(slot.items.labels.Skill(step.skillId, step.level), " · ", name),
                    "commerce-item-name skill-enchant-row-title");
    // A row has room for the first effect only, such as "Power: 5", or just the key if there is no
    // value. BuildEffects shows the rest.
    if (const std::vector<EffectLine> effects = EffectsOf(step); !effects.empty()) {
      const auto& [key, value] = effects.front();
      ToolkitUI::Text(text, value.empty() ? key : Concat(key, ": ", value),
                      "commerce-item-count skill-enchant-row-meta");
    }
    ToolkitUI::Text(row, L::F("Путь {0}", number), "dim skill-enchant-row-route");
  }
}

// ---- The chosen step

void SkillEnchantWindow::BuildDetail(Parent pane) {
  const SkillEnchantDetails* told = store.Details().get();
  const Target* selected = Selected();
  // Details alone are enough to show a step, even if no target is selected. Only when both are
  // absent does the pane ask for a choice, of a route if there are targets and otherwise of a
  // skill.
  if (!selected && !told) {
    const bool any = !store.Targets().empty();
    ToolkitUI::EmptyState(pane, any ? L::T("Выберите путь улучшения") : L::T("Выберите навык"), "book",
                          any ? L::T("Слева — все пути: что именно усиливает каждый.") : "");
    if (Waiting()) ToolkitUI::Loading(pane);
    return;
  }
  // The selection goes first, as the details may still be those of the step chosen before it.
  const Target step = selected ? *selected : Target{told->skillId, told->level, told->subLevel};
  const int now = CurrentSubLevel(step.skillId), number = EnchantRouteOf(step.subLevel);
  const Ref<Element> title = ToolkitUI::Box(pane, "row skill-enchant-title");
  slot.items.SkillIcon(title, step.skillId, step.level, step.subLevel);
  const Ref<Element> text = ToolkitUI::Box(title, "commerce-item-text skill-enchant-row-text");
  ToolkitUI::Text(text, RouteName(step), "commerce-heading skill-enchant-title-name")->SetName("skill-enchant-title");
  // Steps count within one route. A skill at step 5 of route 1 therefore shows "+0 → +1" for the
  // first step of route 2, and "+5 → +6" for the next step of its own route.
  ToolkitUI::Text(text,
                  Concat(slot.items.labels.Skill(step.skillId, step.level), " · ", L::F("Путь {0}", number), " · +",
                         EnchantRouteOf(now) == number ? EnchantStepOf(now) : 0, " → +", EnchantStepOf(step.subLevel)),
                  "commerce-item-count skill-enchant-row-meta");
  BuildModes(pane);
  BuildEffects(pane, step);

  // The type has to match too: after a change of mode the store still holds the details of the old
  // one until the answer arrives, and their chance and cost would be wrong for the new mode.
  const bool matches =
      told && told->skillId == step.skillId && told->subLevel == step.subLevel && told->enchantType == type;
  const SkillEnchantDetails* details = matches ? told : nullptr;
  // The cost is built before the actions because it finds out whether the player can pay, which
  // the buttons need.
  const bool affordable = BuildCost(pane, details);
  BuildActions(pane, details, affordable);
}

void SkillEnchantWindow::BuildModes(Parent pane) {
  const Ref<Element> row = ToolkitUI::Box(pane, "row wrap skill-enchant-modes");
  const Mode* chosen = std::ranges::find(Modes, type, &Mode::type);
  for (const Mode& mode : Modes) {
    // The exchange stores the new type and returns the old one, so a tap on the current mode ends
    // here. The type must be set before RequestDetails, which sends it. An open question is
    // withdrawn, since it named the chance of the old mode.
    const auto choose = [this, next = mode.type] {
      if (std::exchange(type, next) == next) return;
      confirms = false;
      if (const Target* target = Selected()) RequestDetails(*target).Detach();
    };
    slot.toolkit.Button(row, L::T(mode.label), choose,
                        {.name = Concat("skill-enchant-mode-", mode.type),
                         .classes = &mode == chosen ? "skill-enchant-mode selected" : "skill-enchant-mode",
                         .enabled = !Waiting()});
  }
  ToolkitUI::Text(pane, L::T(chosen->hint), "dim skill-enchant-mode-hint");
}

void SkillEnchantWindow::BuildEffects(Parent pane, const Target& step) {
  const Ref<Element> scroll = ToolkitUI::Scroll(pane, "commerce-scroll skill-enchant-scroll skill-enchant-effects");
  ToolkitUI::Text(scroll, L::T("Эффект улучшения"), "section skill-enchant-section");
  const int now = CurrentSubLevel(step.skillId);
  // Old values are comparable only within the same route. A skill that is not enchanted, or is on
  // another route, has nothing to compare with, so its lines show just the new values.
  const bool onRoute = now > 0 && EnchantRouteOf(now) == EnchantRouteOf(step.subLevel);
  const std::vector<EffectLine> before =
      onRoute ? EnchantEffectLines(slot.items.tooltips.SkillEnchant(step.skillId, step.level, now).description, "")
              : std::vector<EffectLine>{};
  const std::vector<EffectLine> effects = EffectsOf(step);
  if (effects.empty())
    ToolkitUI::Text(scroll, L::T("Клиент не содержит описания этого шага."), "dim skill-enchant-basic");
  for (const auto& [key, value] : effects) {
    const Ref<Element> row = ToolkitUI::Box(scroll, "row tooltip-stat skill-enchant-line");
    ToolkitUI::Text(row, value.empty() ? key : key + ":", "tooltip-stat-key skill-enchant-line-key");
    // With "Power: 10" before and "Power: 12" now, the row reads 10 → 12. An equal value, a new
    // key or an old line without a value gives no arrow.
    const auto old = std::ranges::find(before, key, &EffectLine::key);
    const bool changed = old != before.end() && !old->value.empty() && old->value != value;
    if (changed) {
      ToolkitUI::Text(row, old->value, "dim skill-enchant-line-old");
      ToolkitUI::Text(row, "→", "dim skill-enchant-line-arrow");
    }
    if (!value.empty())
      ToolkitUI::Text(row, value,
                      changed ? "tooltip-stat-value skill-enchant-line-new gain changed"
                              : "tooltip-stat-value skill-enchant-line-new");
  }
  // SkillDescription is asked without a sub-level, so its text describes the skill without the
  // enchantment. It is left out for a skill already on this route, where the old values above show
  // the present state.
  if (onRoute) return;
  const std::string base =
      std::string(Trim(Replace(slot.items.tooltips.SkillDescription(step.skillId, step.level), "\n\n", "\n")));
  if (base.empty()) return;
  ToolkitUI::Text(scroll, L::T("Навык сейчас"), "section skill-enchant-section");
  ToolkitUI::Text(scroll, base, "dim skill-enchant-basic");
}

bool SkillEnchantWindow::BuildCost(Parent pane, const SkillEnchantDetails* details) {
  const Ref<Element> cost = ToolkitUI::Box(pane, "skill-enchant-cost");
  cost->SetName("skill-enchant-cost");
  if (!details) {
    if (Waiting()) ToolkitUI::Loading(cost);
    // An unknown cost is not a shortage. BuildActions checks for missing details itself.
    return true;
  }
  bool affordable = true;
  // Adds one row and notes a shortage. A single missing row makes the whole cost unaffordable, and
  // later rows cannot undo that. An item id of 0 means a row without a picture.
  const auto line = [&](std::string_view key, std::string_view value, bool missing, std::int32_t itemId = 0) {
    const Ref<Element> row = ToolkitUI::Box(cost, "row commerce-summary-row skill-enchant-cost-row");
    if (itemId != 0) slot.items.Picture(row, itemId, "skill-enchant-cost-icon");
    ToolkitUI::Text(row, key, "grow commerce-summary-label skill-enchant-cost-key");
    affordable &= !missing;
    return ToolkitUI::Text(row, value,
                           missing ? "skill-enchant-cost-value missing commerce-short" : "skill-enchant-cost-value");
  };
  // An unavailable step is not reported as a shortage here; BuildActions tests Available() on its
  // own.
  const Ref<Label> chance =
      line(L::T("Шанс успеха"), details->Available() ? Concat(details->chance, '%') : L::T("недоступно"), false);
  chance->SetName("skill-enchant-chance");
  chance->AddClass(ChanceClass(details->chance));
  if (details->spCost >= 1) {
    const WorldEntity* player = Stores().world.Player();
    // If the skill points are unknown, the row shows the price alone and counts as affordable. The
    // button is then not held back on a guess.
    const auto points = player ? player->characterStats.skillPoints : std::nullopt;
    line("SP", ServiceAmount(details->spCost) + (points ? " / " + ServiceAmount(*points) : ""),
         points && *points < details->spCost);
  }
  for (const auto& [itemId, count] : details->requirements) {
    if (count < 1) continue;
    const std::int64_t held = ServiceItemCount(Bag(), itemId);
    // The needed amount stands before the held one: "2 / 1" means that two are needed and one is
    // there, so the row is marked as short.
    line(slot.items.labels.Item(itemId), Concat(ServiceAmount(count), " / ", ServiceAmount(held)), held < count,
         itemId);
  }
  return affordable;
}

// Shows one of three sets: a refresh when there are no usable details, the question with Cancel
// and Confirm, or the button that raises the question. The refresh goes first, so an open question
// cannot offer details that are used up.
void SkillEnchantWindow::BuildActions(Parent pane, const SkillEnchantDetails* details, bool affordable) {
  const Ref<Element> actions = ToolkitUI::Box(pane, "row commerce-actions skill-enchant-actions");
  const bool ready = details && details->Available() && affordable && !Waiting();
  // EndWait and a failed Enchant put the current details into stale. They count as spent until the
  // store holds different ones. The null test matters, because before the first answer both are
  // empty and would compare equal.
  const bool spent = store.Details() && store.Details() == stale;
  if (spent || (!details && !Waiting())) {
    const auto refresh = [this] {
      const Target* target = Selected();
      return target ? RequestDetails(*target) : Task<>::Done();
    };
    slot.toolkit.Request(actions, L::T("Обновить условия"), refresh,
                         {.name = "skill-enchant-refresh",
                          .kind = ButtonKind::Primary,
                          .classes = "skill-enchant-go",
                          .enabled = Selected() && !Waiting()});
  } else if (confirms) {
    // Only the normal mode is marked as a danger, since its hint says that a failure throws the
    // skill back to its base level.
    ToolkitUI::Text(actions, L::T(std::ranges::find(Modes, type, &Mode::type)->hint),
                    type == SkillEnchantType::Normal ? "commerce-short skill-enchant-confirm" : "skill-enchant-confirm")
        ->SetName("skill-enchant-risk");
    ToolkitUI::Text(actions, L::F("Потратить ресурсы? Шанс {0}%", details ? details->chance : 0),
                    "grow skill-enchant-confirm");
    PressOnBack(slot.toolkit.Button(
        actions, L::T("Отмена"), [this] { confirms = false; },
        {.name = "skill-enchant-cancel", .classes = "skill-enchant-cancel", .enabled = !Waiting()}));
    slot.toolkit.Request(actions, L::T("Улучшить"), [this] { return Enchant(); },
                         {.name = "skill-enchant-confirm",
                          .kind = ButtonKind::Confirm,
                          .classes = "skill-enchant-go",
                          .enabled = ready});
  } else {
    // Sends nothing. It only raises the question, and Enchant() refuses to run unless confirms is
    // set.
    slot.toolkit.Button(
        actions, L::T("Улучшить"), [this] { confirms = true; },
        {.name = "skill-enchant-start", .kind = ButtonKind::Primary, .classes = "skill-enchant-go", .enabled = ready});
  }
}

}  // namespace orvessa
