/*
 * Builds the page on which the player fills and arranges the ring. One side has the profiles and a
 * grid of skills, items, actions or macros, the other a preview and the tools for the selected
 * slot. Presses change the layout through Edit, and its assignment revision is part of Key, so a
 * changed assignment, presence or profile leads to a new build. Sizes and offsets bypass that
 * path: the slider updates the preview directly, and the reset button is checked by a timer.
 */
#include "inventory/ring/ring_page.h"

#include <set>

#include "data/tables/action_catalog.h"
#include "engine/ui/subject.h"
#include "inventory/actions/panel_actions.h"
#include "inventory/items/bag_rules.h"
#include "inventory/macros/macro_draft.h"
#include "inventory/ring/ring_preview.h"
#include "inventory/skills/skills_page.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/item_views.h"

namespace orvessa {

WindowFrame RingPage::Frame() const {
  return {.title = L::T("Боевые кнопки"),
          .name = "panel-ring",
          .classes = "inventory-window combat-ring-window",
          .footer = false};
}

// Sizes and offsets are not part of the key, or the page would be rebuilt during a drag.
void RingPage::Key(ViewKey& key) const {
  const InventorySkillsStore& bag = slot.Bag();
  const CombatRingLayout* layout = ring.Ring();
  // Revisions start at 0, so -1 sets the state without a character apart, and the page is rebuilt
  // once a layout exists. The bag's revisions are included because the choices are read from it.
  key.Add(ringCategory, ring.ringSelected, layout ? layout->AssignmentRevision() : -1, bag.ItemSetRevision(),
          bag.SkillsRevision(), bag.MacroRevision());
  actions.Key(key);
}

// Wraps a change as a press handler. The layout is fetched again at each press, because its
// pointer must not be stored, and the press does nothing if there is no character by then.
ToolkitUI::Press RingPage::Edit(std::function<void(CombatRingLayout&)> change) {
  return [this, change = std::move(change)] {
    if (CombatRingLayout* layout = ring.Ring()) change(*layout);
  };
}

void RingPage::Build(const ToolkitWindow& window) {
  const CombatRingLayout* layout = ring.Ring();
  if (!layout)
    return void(ToolkitUI::Text(window.body, L::T("Войдите в мир персонажем, чтобы настроить его кнопки."), "dim"));
  if (slot.openHudEditor) {
    window.PutBeforeCross(toolkit.Button(
        window.header, L::T("Расставить"), [this] { slot.CloseForHudEditor(); },
        {.name = "combat-ring-layout", .classes = "combat-ring-layout", .hint = L::T("Расположение интерфейса")}));
  }
  // The selected slot may have been removed, or be hidden in the profile now active. This has to
  // come before the parts below, which read the selection while they are built. If no slot is
  // visible, the selection becomes 0, the attack button.
  if (!ring.RingSlotVisible(ring.ringSelected)) ring.ringSelected = ring.FirstVisibleRingSlot();
  const Ref<Element> split = ToolkitUI::Box(window.body, "combat-ring-split");
  const Ref<Element> picker = ToolkitUI::Box(split, "combat-ring-picker");
  BuildRingProfiles(picker, *layout);
  BuildPicker(picker);
  const Ref<Element> side = ToolkitUI::Box(split, "combat-ring-side");
  const Ref<RingPreview> preview = side->Add<RingPreview>(ring);
  // The editing tools get the preview so that the size slider can move the button in it without a
  // rebuild.
  BuildRingEditing(ToolkitUI::Box(side, "combat-ring-details"), *layout, preview);
}

// Lists what the open tab offers, as slots that can be assigned directly. The last branch covers
// the macros.
std::vector<CombatRingSlot> RingPage::RingChoices() const {
  std::vector<CombatRingSlot> choices;
  if (ringCategory == Skills) {
    for (const KnownSkill& skill : SkillsOfKind(slot.Bag(), /*passive=*/false))
      choices.emplace_back(CombatRingKind::Skill, skill.id);
  } else if (ringCategory == Items) {
    // A ring slot refers to an item id, not to one object, so two stacks of the same item give one
    // choice. The set also puts the choices in ascending order of id.
    std::set<std::int32_t> ids;
    for (const auto& [objectId, item] : *slot.Bag().Items()) {
      const BagTab tab = BagCategory(*item);
      // Leaves out worn items, body parts, empty stacks, and the quest and resource tabs.
      if (!item->equipped && !item->bodyPart && item->count > 0 && tab != BagQuests && tab != BagResources)
        ids.insert(item->itemId);
    }
    for (const std::int32_t id : ids) choices.emplace_back(CombatRingKind::Item, id);
  } else if (ringCategory == Actions) {
    for (const int id : actions.Offered()) {
      const ActionEntry* entry = MobileActionCatalog::Find(id);
      // Ids without a catalog entry are dropped, and actions of a servitor are offered only while
      // one is present.
      if (entry && (actions.ServitorPresent() || !PanelActions::ServitorCategory(entry->category)))
        choices.emplace_back(CombatRingKind::Action, id);
    }
  } else {
    for (const Snapshot<GameMacro>& macro : SortedMacros(slot.Bag()))
      choices.emplace_back(CombatRingKind::Macro, macro->id);
  }
  return choices;
}

void RingPage::BuildPicker(ToolkitUI::Parent picker) {
  toolkit.Tabs(picker, {L::T("Навыки"), L::T("Предметы"), L::T("Действия"), L::T("Макросы")}, ringCategory,
               [this](int tab) {
                 // The tab's index is cast to the category, so the titles above must stay in the
                 // order of the enum. The category is part of Key, so the grid is filled anew
                 // after a change.
                 ringCategory = Category(tab);
                 // Otherwise the new list would start at the scroll position of the previous one.
                 grid.ResetScroll();
               });
  const std::vector<CombatRingSlot> choices = RingChoices();
  if (!choices.empty()) {
    // The callback holds its own copy of the choices, so it does not depend on the local list
    // after this method has returned.
    grid.Build(picker, "combat-ring-grid", int(choices.size()),
               [this, choices](ToolkitUI::Parent row, int index) { BuildChoice(row, choices[index]); });
    return;
  }
  const Ref<Element> empty = ToolkitUI::Box(picker, "grow inventory-grid-empty");
  ringCategory == Items ? ToolkitUI::EmptyState(empty, L::T("В сумке нет подходящих предметов"), "bag")
                        : ToolkitUI::EmptyState(empty, L::T("Список пуст"), "search");
}

void RingPage::BuildChoice(ToolkitUI::Parent row, CombatRingSlot choice) {
  // The target slot is read at the press, not when the cell is built, so the choice goes to the
  // slot selected at that moment.
  const Ref<Element> cell = ToolkitUI::HudButton(
      row, "", Edit([this, choice](CombatRingLayout& layout) { layout.Set(ring.ringSelected, choice); }),
      {.name = Concat("combat-ring-choice-", choice.id),
       .kind = ButtonKind::Weighty,
       .classes = "item-cell inventory-grid-cell combat-ring-choice",  // replaces the button's content
       .hint = ring.RingSlotTitle(choice)});
  // Item throws outside the ring, so `ringSelected` has to stay between 0 and 8. Build has
  // corrected a hidden selection before this.
  cell->ToggleClass("selected", ring.Ring() && ring.Ring()->Item(ring.ringSelected) == choice);
  if (choice.kind == CombatRingKind::Skill) {
    items.Picture(cell, slot.SkillIcon(choice.id), "item-image");
    // A skill that the bag no longer knows keeps its picture but gets no card.
    if (const KnownSkill* skill = slot.Bag().FindSkill(choice.id)) AttachSkillCard(slot, cell, *skill);
  } else if (choice.kind == CombatRingKind::Item) {
    items.Picture(cell, choice.id, "item-image");
    toolkit.Tip(cell, [this, id = choice.id] { return items.tooltips.CatalogItem(id); });
  } else if (choice.kind == CombatRingKind::Action) {
    PanelActions::ConfigureActionIcon(cell, choice.id);
    PanelActions::AttachActionCard(toolkit, cell, choice.id);
  } else if (const Snapshot<GameMacro>* macro = slot.Bag().Macros()->Find(choice.id)) {
    ToolkitUI::Ignored(cell->Add<ToolkitGlyph>("macro"))->AddClass("shortcut-action");
    ToolkitUI::Ignored(ToolkitUI::Text(cell, (*macro)->acronym, "badge combat-ring-acronym"));
    // Captures the macro's snapshot itself rather than the pointer into the bag's table, which may
    // change while the tip exists.
    toolkit.Tip(cell, [macro = *macro] { return TooltipText{macro->name, macro->description}; });
  }
}

void RingPage::BuildRingProfiles(ToolkitUI::Parent parent, const CombatRingLayout& layout) {
  const int active = layout.ActiveProfile();
  const Ref<Element> bar = ToolkitUI::Box(parent, "row wrap combat-ring-profiles");
  ToolkitUI::Text(bar, L::T("Профиль:"), "dim combat-ring-profiles-title");
  for (int index = 0; index < layout.ProfileCount(); ++index) {
    toolkit
        .Button(bar, layout.ProfileName(index),
                Edit([index](CombatRingLayout& edited) { edited.SwitchProfile(index); }),
                {.name = Concat("combat-ring-profile-", index),
                 .classes = "combat-ring-profile",
                 .hint = index == active ? L::T("Этот профиль сейчас на экране") : L::T("Показать этот набор кнопок")})
        ->ToggleClass("selected", index == active);
  }
  // Both actions show another profile, even if it has the same index as the last one.
  const auto startOver = [this] {
    // Has to run after the profile was changed, because the first visible slot is looked up in the
    // buttons of the profile now active. Clearing the draft's owner makes the next build load the
    // name again.
    ring.ringSelected = ring.FirstVisibleRingSlot();
    ringProfileDraftFor.reset();
  };
  if (layout.CanAddProfile()) {
    toolkit.Button(bar, "+", Edit([startOver](CombatRingLayout& edited) {
                     // The empty name lets the layout choose a number as name.
                     edited.AddProfile("", /*copy=*/true);
                     startOver();
                   }),
                   {.name = "combat-ring-profile-add",
                    .classes = "combat-ring-profile combat-ring-profile-add",
                    .hint = L::T("Новый профиль: копия текущего набора кнопок")});
  }

  // The draft is replaced only when it belongs to another profile, so typed text survives a
  // rebuild caused by, say, a change in the bag. Deleting profile 0 of two leaves 0 active again,
  // and only the reset in `startOver` makes this comparison differ.
  if (std::exchange(ringProfileDraftFor, active) != active) ringProfileDraft = layout.ProfileName(active);
  const Ref<Element> row = ToolkitUI::Box(parent, "row combat-ring-profile-manage");
  ToolkitUI::Field(row, "", ringProfileDraft, [this](const std::string& typed) { ringProfileDraft = typed; },
                   {.name = "combat-ring-profile-name",
                    .classes = "combat-ring-profile-name",
                    .maxLength = CombatRingLayout::MaxProfileName})
      ->tooltip = L::T("Название профиля (например, PvP или PvE)");
  // The profile is fixed when the button is built, but the draft is read at the press and so
  // includes the latest typing. An empty or unchanged name has no effect.
  toolkit.Button(row, L::T("Переименовать"),
                 Edit([this, active](CombatRingLayout& edited) { edited.RenameProfile(active, ringProfileDraft); }),
                 {.name = "combat-ring-profile-rename", .classes = "combat-ring-profile-action"});
  // The last profile cannot be deleted, so a hint takes the place of the button.
  if (layout.ProfileCount() < 2)
    return void(ToolkitUI::Text(row, L::T("Нажмите «+», чтобы завести второй набор (PvP / PvE)"),
                                "dim combat-ring-profile-hint"));
  const Ref<Element> remove = toolkit.Button(row, L::T("Удалить"), Edit([active, startOver](CombatRingLayout& edited) {
                                               edited.DeleteProfile(active);
                                               startOver();
                                             }),
                                             {.name = "combat-ring-profile-delete",
                                              .kind = ButtonKind::Final,
                                              .classes = "combat-ring-profile-action",
                                              .hint = L::T("Удалить показанный профиль")});
  // The second half of a double tap must not delete the next profile.
  SetSubject(remove, Concat(active, '/', layout.ProfileCount()));
}

void RingPage::BuildRingEditing(ToolkitUI::Parent details, const CombatRingLayout& layout,
                                const Ref<RingPreview>& preview) {
  constexpr double RefreshSeconds = 0.1;
  // The handlers below keep this slot. Selecting another one changes Key, and the rebuilt tools
  // then refer to the new slot.
  const int chosen = ring.ringSelected;
  const Ref<Element> row = ToolkitUI::Box(details, "row combat-ring-edit-row");
  // Each button keeps its place, so that repeated presses do not hit another one.
  const int hidden = ring.FirstHiddenRingSlot();
  RingAction(row, L::T("Добавить"), L::T("Добавляет ещё одну кнопку вокруг кнопки атаки."), "combat-ring-add",
             Edit([this, hidden](CombatRingLayout& edited) {
               // Slots beyond the skin's angles are not part of its layout and must be marked as
               // added. With five angles, slot 4 goes back to the skin's setting, while slot 7
               // becomes Added. Without a skin there are no angles, so each hidden slot is added.
               edited.SetPresence(hidden, hidden > std::ssize(ring.RingAngles()) ? CombatRingPresence::Added
                                                                                 : CombatRingPresence::Skin);
               // Selected after it became visible, or the check in Build would move the selection
               // away again.
               ring.ringSelected = hidden;
             }))
      ->SetEnabled(hidden != 0);
  // SetPresence ignores the attack button, so the action is disabled for it.
  RingAction(row, L::T("Убрать"), L::T("Убирает выбранную кнопку с экрана."), "combat-ring-remove",
             Edit([chosen](CombatRingLayout& edited) { edited.SetPresence(chosen, CombatRingPresence::Removed); }))
      ->SetEnabled(chosen != CombatRingLayout::Primary);
  const Ref<Element> reset =
      RingAction(row, L::T("Сбросить"), L::T("Возвращает выбранной кнопке исходные размер и место."),
                 "combat-ring-reset", Edit([chosen](CombatRingLayout& edited) { edited.ResetGeometry(chosen); }));
  // A drag does not change Key, so no rebuild would refresh this button. It is therefore checked
  // repeatedly, and once right away so that it does not start in a wrong state.
  const auto offerReset = [this, chosen, reset] { reset->SetEnabled(ring.Ring() && ring.Ring()->Customized(chosen)); };
  offerReset();
  row->Every(RefreshSeconds, offerReset);
  // Assigns an empty slot; size, place and presence remain. The change raises the assignment
  // revision, so the enabled state is determined anew by the rebuild.
  RingAction(row, L::T("Очистить"),
             chosen == CombatRingLayout::Primary ? L::T("Убирает назначение: кнопка снова выполняет обычную атаку.")
                                                 : L::T("Убирает назначенный навык, предмет, действие или макрос."),
             "combat-ring-clear", Edit([chosen](CombatRingLayout& edited) { edited.Set(chosen, {}); }))
      ->SetEnabled(!layout.Item(chosen).Empty());
  // Called during the drag. SetScale rounds and limits the value, and because the page is not
  // rebuilt, the preview has to place the button itself.
  const auto resize = [this, chosen, preview](float value) {
    if (CombatRingLayout* edited = ring.Ring()) edited->SetScale(chosen, value);
    preview->Place(chosen);
  };
  // The label shows the factor as a percentage: 1.25 appears as 125%, and the range is 60% to
  // 160%.
  ToolkitUI::SliderBlock(
      ToolkitUI::Box(details, "combat-ring-size"), L::T("Размер"), CombatRingLayout::MinimumScale,
      CombatRingLayout::MaximumScale, layout.Scale(chosen),
      [](float value) { return Concat(RoundTo<int>(value * 100), '%'); }, resize, "combat-ring-size");
}

// A hold explains the action, and releasing it does not run the action.
Ref<Element> RingPage::RingAction(ToolkitUI::Parent row, std::string text, std::string description, std::string name,
                                  ToolkitUI::Press action) {
  // Shared by the three handlers below, so it lives as long as any of them. It starts as false.
  const auto held = std::make_shared<bool>();
  const auto press = [held, action = std::move(action)] {
    // A press that ends a hold is swallowed and clears the flag, so the next tap runs the action.
    if (!std::exchange(*held, false)) action();
  };
  const Ref<Element> button = toolkit.Button(row, text, press, {.name = name, .classes = "combat-ring-action " + name});
  // A hold released outside the button may bring no press, and its flag would then swallow the
  // next tap. Each new touch therefore clears it, in the phase that runs before the button's own
  // handlers.
  button->On<PointerDown>([held] { *held = false; }, Phase::TrickleDown);
  toolkit.Tip(button, [text, description] { return TooltipText{text, description}; },
              {.selected = [held] { *held = true; }});
  return button;
}

}  // namespace orvessa
