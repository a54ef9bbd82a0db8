/*
 * Builds the editor's controls for the panel that is current: the bar, the save form or the list
 * of profiles. The builders read their state from HudEdit and the arrangement store, and the
 * buttons write back to the same two, so nothing lasting is kept in the elements themselves. A
 * notice left by an action is shown by whichever panel is built next, until a change of panel
 * clears it. Handlers hold HudEdit by reference, so it must outlive the panels.
 */
#include "hud/editor/edit_panels.h"

#include "engine/ui/subject.h"
#include "hud/arrangement/hud_geometry.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;
using Press = ToolkitUI::Press;

// Tolerance absorbs rounding when a size is compared with its limits; BarInSight is how much of
// the bar must stay within the screen area.
constexpr float ResizeStep = 0.1f, Tolerance = 0.001f, BarInSight = 48;

// Returns the handler instead of switching at once. Clearing the notice keeps a message about one
// panel from turning up on another.
Press Show(HudEdit& edit, HudEdit::Panel panel) {
  return [&edit, panel] {
    edit.panel = panel;
    edit.notice.clear();
  };
}

Ref<Element> AddPanel(Parent layer, std::string_view name, std::string_view classes) {
  const Ref<Element> panel = ToolkitUI::Box(layer, classes);
  panel->SetName(name);
  return panel;
}

std::string CharacterName(const HudEdit& edit, std::string otherwise) {
  return edit.c.Player() ? edit.c.Player()->name : otherwise;
}

// Lets the bar be dragged by any part that is not a button or slider. The position is kept in
// edit.barOffset, outside the bar, so a newly built bar returns to where the last one was left.
void MakeDraggable(HudEdit& edit, const Ref<Element>& bar) {
  struct Drag {
    int pointer = -1;
    Vec2 fromPointer{};
  };
  // Shared by the handlers below, which outlive this call.
  const auto drag = std::make_shared<Drag>();
  const auto moveTo = [&edit, bar](Vec2 offset) {
    const Rect box = LaidOut(bar), area = LaidOut(bar->Parent());
    // Before layout there is nothing to clamp against, so the stored offset is left as it is.
    if (box.IsEmpty()) return;
    // In an area 1000 wide, a bar laid out at 300 with width 400 may shift from 48 - 700 = -652 to
    // 1000 - 48 - 300 = 652, which leaves 48 in sight on either side. Upwards the limit is -box.y,
    // so the top edge cannot leave the area.
    edit.barOffset = {Clamp(offset.x, BarInSight - box.MaxX(), area.width - BarInSight - box.x),
                      Clamp(offset.y, -box.y, area.height - BarInSight - box.y)};
    bar->Set(style::Translate, Offset{edit.barOffset.x, edit.barOffset.y});
  };
  // Applies the stored offset once the bar has a size, and clamps it again whenever that size
  // changes.
  bar->On<GeometryChanged>([&edit, moveTo] { moveTo(edit.barOffset); });
  // Keeps the offset minus the press position, so a move needs only one addition: offset 20 and a
  // press at 300 give -280, and a move to 310 then gives 30. The bar does not jump to the finger.
  bar->On<PointerDown>([&edit, bar, drag](PointerDown& press) {
    if (drag->pointer >= 0 || press.target->Closest<ui::Button>() || press.target->Closest<Slider>()) return;
    *drag = {press.pointer, edit.barOffset - press.position};
    bar->AddClass("dragging");
  });
  bar->On<PointerMove>([drag, moveTo](PointerMove& move) {
    if (move.pointer == drag->pointer) moveTo(move.position + drag->fromPointer);
  });
  // Serves both the release and the cancel. Without the latter, the bar would stay tied to a lost
  // pointer and ignore new presses.
  const auto release = [bar, drag](PointerEvent& event) {
    if (event.pointer != drag->pointer) return;
    drag->pointer = -1;
    bar->RemoveClass("dragging");
  };
  bar->On<PointerUp>(release);
  bar->On<PointerCancel>(release);
}

// Adds the properties of the selected block, with every value taken from its placement at the time
// of building.
void BuildSelected(HudEdit& edit, Parent bar, const HudLayout::Movable& block) {
  ToolkitUI& toolkit = edit.c.Toolkit();
  const std::string& key = block.key;
  const HudPlacement place = edit.c.hud.HudUserPlace(key);
  ToolkitUI::Text(bar, L::F("Выбрано: {0} · {1}", L::T(block.title), HudSizeText(place)), "hud-edit-profile");
  const Ref<Element> row = ToolkitUI::Box(bar, "row wrap hud-edit-actions hud-edit-size");
  // Adds a pair of buttons that shrink and grow one measure, each disabled at its limit. Repeated
  // steps of 0.1 do not land exactly on a limit in float, hence the tolerance: against a limit of
  // 2, a value of 1.99999 counts as reached.
  const auto addSteps = [&](HudGrip grip, std::string name, std::string less, std::string more, float value,
                            float most) {
    toolkit.Button(row, less, [&edit, grip] { edit.ResizeSelected(grip, -ResizeStep); },
                   {.name = name + "-less", .enabled = value > HudPlacement::MinScale + Tolerance});
    toolkit.Button(row, more, [&edit, grip] { edit.ResizeSelected(grip, ResizeStep); },
                   {.name = name + "-more", .enabled = value < most - Tolerance});
  };
  addSteps(HudGrip::Zoom, "hud-edit-scale", L::T("Меньше##size"), L::T("Больше##size"), place.scale,
           HudPlacement::MaxScale);
  // Stretching is offered only along the axes this block allows, the same test that decides which
  // edge handles its frame gets.
  if (HudStretchX(key))
    addSteps(HudGrip::StretchX, "hud-edit-width", L::T("Уже"), L::T("Шире"), place.width, HudPlacement::MaxStretch);
  if (HudStretchY(key))
    addSteps(HudGrip::StretchY, "hud-edit-height", L::T("Ниже##size"), L::T("Выше##size"), place.height,
             HudPlacement::MaxStretch);
  // The handler copies the key, because here it is only a reference into the block's description.
  toolkit.Button(row, L::T("Скрыть"), [&edit, key] { edit.HideHudBlock(key); },
                 {.name = "hud-edit-hide", .enabled = HudState::CanHide(key)});
  toolkit.Button(row, L::T("Как было"), [&edit, key] { edit.SetHudDraft(key, {}); },
                 {.name = "hud-edit-restore", .enabled = !place.IsDefault()});
  ToolkitUI::SliderBlock(
      ToolkitUI::Box(bar, "hud-edit-properties"), L::T("Прозрачность"), 0, 1 - HudPlacement::MinOpacity,
      1 - place.opacity, HudTransparencyText, [&edit](float value) { edit.SetSelectedOpacity(value); },
      "hud-edit-opacity");
}

// Offers a way back for hidden blocks, which have no place on the screen where they could be
// tapped.
void BuildHidden(HudEdit& edit, Parent bar) {
  Ref<Element> row;
  for (const HudLayout::Movable& block : edit.c.hud.Layout().movables) {
    if (!edit.c.hud.HudPlace(block.key).hidden) continue;
    // The row is made at the first hidden block, so with none hidden no lone label appears.
    if (!row)
      ToolkitUI::Text(row = ToolkitUI::Box(bar, "row wrap hud-edit-actions hud-edit-hidden"), L::T("Скрыто:"),
                      "hud-edit-hint");
    edit.c.Toolkit().Button(row, "↩ " + L::T(block.title), [&edit, key = block.key] { edit.ShowHudBlock(key); },
                            {.name = "hud-edit-show-" + block.key, .hint = L::T("Вернуть блок на экран")});
  }
}

void BuildEditBar(HudEdit& edit, Parent layer) {
  ToolkitUI& toolkit = edit.c.Toolkit();
  const Ref<Element> bar = AddPanel(layer, "hud-edit-bar", "hud-edit-bar");
  MakeDraggable(edit, bar);
  // The selected key may match no movable block, for instance before anything is chosen; the hint
  // then takes the place of the properties.
  if (const HudLayout::Movable* block = edit.c.hud.Layout().FindMovable(edit.selected))
    BuildSelected(edit, bar, *block);
  else
    ToolkitUI::Text(bar, L::T("Нажмите на элемент, чтобы изменить его свойства"), "hud-edit-hint");
  BuildHidden(edit, bar);
  std::string line = L::F("Профиль: {0}", edit.profile.empty() ? L::T("автоматическое") : edit.profile);
  if (!edit.notice.empty()) line += " · " + edit.notice;
  ToolkitUI::Text(bar, line, "hud-edit-profile")->tooltip = L::T("Плашку можно перетащить");

  const Ref<Element> row = ToolkitUI::Box(bar, "row wrap hud-edit-actions");
  toolkit.Button(row, L::T("Сохранить…"), Show(edit, HudEdit::Panel::Save),
                 {.name = "hud-edit-to-save", .kind = ButtonKind::Primary});
  toolkit.Button(row, L::T("Профили"), Show(edit, HudEdit::Panel::Profiles), {.name = "hud-edit-to-profiles"});
  toolkit.Button(row, L::T("Сбросить всё"), [&edit] { edit.ResetAll(); }, {.name = "hud-edit-reset-all"});
  toolkit.Button(row, L::T("Выйти без сохранения"), [&edit] { edit.CloseHudEditor(); }, {.name = "hud-edit-leave"});
}

void BuildEditSave(HudEdit& edit, Parent layer) {
  ToolkitUI& toolkit = edit.c.Toolkit();
  const Ref<Element> panel = AddPanel(layer, "hud-edit-save", "hud-edit-panel");
  // Tests the cleaned name, so input of which nothing remains after cleaning does not enable
  // saving.
  const auto named = [&edit] { return !HudArrangementStore::CleanName(edit.name).empty(); };
  ToolkitUI::Text(panel, L::T("Сохранить расположение"), "hud-edit-heading");
  // Runs while the user types and switches only the confirm button. That button is created further
  // down, so it is looked up at that moment and not captured.
  const auto typed = [&edit, panel, named](const std::string& text) {
    edit.name = text;
    panel->Find("#hud-edit-confirm")->SetEnabled(named());
  };
  ToolkitUI::Field(panel, L::T("Название"), edit.name, typed,
                   {.name = "hud-edit-name", .maxLength = HudArrangementStore::MaxNameLength});

  const std::string character = CharacterName(edit, L::T("этого персонажа"));
  const Ref<Element> choice = ToolkitUI::Box(panel, "row wrap hud-edit-actions");
  toolkit.Button(choice, L::T("Для всех персонажей"), [&edit] { edit.forAll = true; }, {.name = "hud-edit-for-all"})
      ->ToggleClass("selected", edit.forAll);
  toolkit
      .Button(choice, L::F("Только для {0}", character), [&edit] { edit.KeepToOneCharacter(); },
              {.name = "hud-edit-for-one"})
      ->ToggleClass("selected", !edit.forAll);
  ToolkitUI::Text(panel,
                  edit.forAll ? L::T("Профиль станет общим. Персонажи со своим профилем сохранят его.")
                              : L::F("Профиль будет загружаться только для {0}.", character),
                  "hud-edit-hint");
  if (!edit.notice.empty()) ToolkitUI::Text(panel, edit.notice, "hud-edit-hint hud-edit-refusal");

  const Ref<Element> row = ToolkitUI::Box(panel, "row wrap hud-edit-actions");
  // The same test sets the starting state, since the name may already be filled in when the form
  // is built.
  toolkit.Button(row, L::T("Сохранить"), [&edit] { edit.SaveHudEdit(); },
                 {.name = "hud-edit-confirm", .kind = ButtonKind::Primary, .enabled = named()});
  toolkit.Button(row, L::T("Назад"), Show(edit, HudEdit::Panel::None), {.name = "hud-edit-back"});
}

// The empty name stands for the skin's own arrangement.
void BuildProfileRow(HudEdit& edit, Parent list, const std::string& name, const std::string& character) {
  ToolkitUI& toolkit = edit.c.Toolkit();
  HudArrangementStore& store = edit.arrangement.store;
  const int characterId = edit.c.Stores().world.PlayerId();
  const std::string title = name.empty() ? L::T("Автоматическое (как задумано скином)") : name;
  // The count is taken before this row is added, so the names of the buttons follow the order of
  // the list and not the text of the profile.
  const std::string id = Concat("hud-edit-profile-", list->Count());
  std::string caption = title;
  if (store.AllCharacters() == name) caption += L::T(" · для всех");
  // A character without a binding matches no row, not even the one with the empty name. One
  // profile may carry both marks.
  if (store.BoundTo(characterId) == name) caption += L::F(" · для {0}", character);

  // The handlers copy the name and captions, as the references passed in need not last until a
  // press.
  const auto useForAll = [=, &edit, &store] {
    store.UseForAll(name);
    edit.notice = L::F("«{0}» для всех персонажей", title);
  };
  const auto useForOne = [=, &edit, &store] {
    store.UseForCharacter(characterId, name);
    edit.notice = L::F("«{0}» для {1}", title, character);
  };
  // The copied name matters most here: the argument may refer to the very entry that Delete
  // removes, and the name is still compared afterwards.
  const auto remove = [=, &edit, &store] {
    store.Delete(name);
    // If the deleted profile was the editor's current one, the editor falls back to the empty
    // name, which the bar shows as automatic.
    if (edit.profile == name) edit.profile.clear();
  };
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap hud-edit-row");
  ToolkitUI::Text(row, caption, "grow");
  toolkit.Button(row, L::T("Показать"), [&edit, name] { edit.ShowProfile(name); }, {.name = id + "-show"});
  toolkit.Button(row, L::T("Для всех"), useForAll, {.name = id + "-all"});
  toolkit.Button(row, L::F("Только {0}", character), useForOne, {.name = id + "-one"});
  // The skin's own arrangement is not a stored profile, so its row has no delete button.
  if (!name.empty())
    SetSubject(toolkit.Button(row, L::T("Удалить"), remove, {.name = id + "-delete", .kind = ButtonKind::Final}), name);
}

void BuildEditProfiles(HudEdit& edit, Parent layer) {
  HudArrangementStore& store = edit.arrangement.store;
  const int characterId = edit.c.Stores().world.PlayerId();
  const std::string character = CharacterName(edit, L::T("персонаж"));
  const Ref<Element> panel = AddPanel(layer, "hud-edit-profiles", "hud-edit-panel");
  ToolkitUI::Text(panel, L::T("Профили расположения"), "hud-edit-heading");
  const Ref<Element> list = ToolkitUI::Scroll(panel, "hud-edit-list");
  // The skin's arrangement comes first and is there even when no profile has been saved.
  BuildProfileRow(edit, list, "", character);
  for (const HudArrangementStore::Profile& profile : store.Profiles())
    BuildProfileRow(edit, list, profile.name, character);
  if (!edit.notice.empty()) ToolkitUI::Text(panel, edit.notice, "hud-edit-hint");

  const Ref<Element> row = ToolkitUI::Box(panel, "row wrap hud-edit-actions");
  // True also for a character bound to the empty name: that is a choice of its own, unlike having
  // no binding, which is what nullopt restores.
  if (store.BoundTo(characterId)) {
    edit.c.Toolkit().Button(row, L::F("Убрать отдельный профиль у {0}", character),
                            [&store, characterId] { store.UseForCharacter(characterId, std::nullopt); },
                            {.name = "hud-edit-unbind"});
  }
  edit.c.Toolkit().Button(row, L::T("Назад"), Show(edit, HudEdit::Panel::None), {.name = "hud-edit-back"});
}

}  // namespace

void BuildEditPanel(HudEdit& edit, Parent layer) {
  // There is no default case, so a new panel value draws nothing until it is given a builder here.
  switch (edit.panel) {
    case HudEdit::Panel::None: return BuildEditBar(edit, layer);
    case HudEdit::Panel::Save: return BuildEditSave(edit, layer);
    case HudEdit::Panel::Profiles: return BuildEditProfiles(edit, layer);
  }
}

}  // namespace orvessa
