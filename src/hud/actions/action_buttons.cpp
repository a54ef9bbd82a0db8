/*
 * Turns a press on a companion's action button into one of three results: the action itself, a
 * card with further choices, or a picture dragged to the shortcut bar. A Press per button follows
 * the pointer until the gesture is decided. A drag then passes to ActionButtons, because starting
 * it closes the window that may hold the button, and UpdateActionDrag polls the input each frame
 * until the pointer lifts or the drag is abandoned. The owner's drag field ties both halves
 * together: while it is set, new presses and taps are ignored.
 */
#include "hud/actions/action_buttons.h"

#include "engine/input/input.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr double HoldSeconds = 0.35;
constexpr float ActionDragSlop = 12;
constexpr Vec2 GhostGrip{20, 48};  // offset that makes the dragged picture float above the finger
constexpr std::string_view CellPrefix = "shortcut-cell-";

struct PointerState {
  Vec2 pixels;
  bool pressed;
};

// Returns nullopt for a touch that was cancelled instead of lifted.
std::optional<PointerState> ReadPointer(const Input& input, int pointer) {
  if (pointer < FirstTouchPointer) return PointerState{input.Pointer(), input.Held(Key::MouseLeft)};
  for (const Touch& touch : input.Touches()) {
    // Pointer ids from FirstTouchPointer up stand for finger numbers. A lifted touch still returns
    // its position, with pressed false, so that the drop can be placed; a touch missing from the
    // list counts as cancelled.
    if (touch.finger == pointer - FirstTouchPointer && touch.phase != TouchPhase::Cancelled)
      return PointerState{touch.position, touch.phase != TouchPhase::Ended};
  }
  return std::nullopt;
}

// Climbs from the picked element to the nearest ancestor named like a cell, since the pick may hit
// a picture or label inside it. Null when the point is outside the cells.
Ref<Element> ShortcutCellAt(const Panel& panel, Vec2 point) {
  Ref<Element> element = panel.Pick(point);
  while (element && !element->Name().starts_with(CellPrefix)) element = element->Parent();
  return element;
}

}  // namespace

// Tells a tap from a hold and a drag, for one button.
class ActionButtons::Press {
 public:
  Press(ActionButtons& owner, int id, AsyncAction tap) : owner(owner), id(id), tap(std::move(tap)) {}

  static void Bind(const std::shared_ptr<Press>& press, const Ref<Element>& button) {
    press->button = button;
    // A raw pointer is enough for the timer, because the handlers registered below share ownership
    // of the press. The timer is paused at once, or the button could arm itself without being
    // touched; Down restarts it.
    press->hold = button->After(HoldSeconds, [held = press.get()] { held->Arm(true); });
    press->hold.Pause();
    button->On<PointerDown>([press](PointerDown& event) { press->Down(event); }, Phase::TrickleDown);
    button->On<PointerMove>([press](PointerMove& event) { press->Move(event); }, Phase::TrickleDown);
    button->On<PointerUp>([press](PointerUp& event) { press->Up(event); }, Phase::TrickleDown);
    button->On<PointerCancel>([press] { press->Disarm(); });
    button->On<Detached>([press] { press->Disarm(); });
  }
  // Reading suppressed also clears it, so the click that follows a hold or drag is swallowed and
  // the next one works again.
  Task<> Tap() { return std::exchange(suppressed, false) || owner.drag ? Task<>::Done() : tap(); }

 private:
  void Down(const PointerDown& event) {
    // The first pointer owns the press until Disarm sets the id back to -1, so a second finger
    // cannot restart the timer.
    if (pointer >= 0 || owner.drag) return;
    // The last gesture may have ended without a click to clear this.
    suppressed = false;
    pointer = event.pointer;
    origin = event.position;
    hold.Restart(HoldSeconds);
  }
  void Move(PointerMove& event) {
    // Disarm stands last because it changes state: a small move must leave the press alone. From
    // (100, 100), a move to (108, 108) covers 11.3 and is ignored, while (109, 109) covers 12.7
    // and counts. If that happens before the button is armed, the hold is called off and no drag
    // begins.
    if (event.pointer != pointer || glm::distance(event.position, origin) < ActionDragSlop || !Disarm()) return;
    suppressed = true;
    event.Stop();
    owner.BeginActionDrag(id, event.pointer, button);
  }
  void Up(const PointerUp& event) {
    // A release before HoldSeconds finds the press unarmed and leaves the click to Tap.
    if (event.pointer != pointer || !Disarm()) return;
    suppressed = true;
    owner.ShowActionCard(button, id, tap);
  }
  void Arm(bool on) {
    armed = on;
    if (button) button->ToggleClass("pet-action-armed", on);
  }
  // Returns whether it was armed.
  bool Disarm() {
    const bool was = armed;
    Arm(false);
    pointer = -1;
    hold.Pause();
    return was;
  }

  ActionButtons& owner;
  const int id;
  const AsyncAction tap;
  Ref<Element> button;
  Timer hold;
  int pointer = -1;
  Vec2 origin{};
  bool armed = false, suppressed = false;
};

Ref<Element> ActionButtons::PetActionButton(ToolkitUI::Parent parent, int id, AsyncAction tap, std::string_view classes,
                                            bool enabled) {
  // The press exists before the button because the click callback needs it; Bind then hands it the
  // button.
  const auto press = std::make_shared<Press>(*this, id, std::move(tap));
  const Ref<Element> button = c.Toolkit().HudRequest(parent, "", [press] { return press->Tap(); },
                                                     {.name = Concat("pet-action-", id),
                                                      .classes = Concat("pet-action ", classes),
                                                      .enabled = enabled,
                                                      .hint = PanelActions::ActionTitle(id)});
  button->RemoveClass("dialog-action");
  PanelActions::ConfigureActionIcon(button, id);
  Press::Bind(press, button);
  return button;
}

bool ActionButtons::MayOpenAnother() const {
  return c.Entered() && !c.ui.open.worldActions && !c.ui.open.clanInvitation;
}

bool ActionButtons::HasPetWindow() const { return c.windows.Has(GameWindowKind::Pet); }

void ActionButtons::OpenPetWindow() const {
  if (MayOpenAnother() && c.windows.Window() != GameWindowKind::Commerce) c.windows.Open(GameWindowKind::Pet);
}

void ActionButtons::ShowActionCard(const Ref<Element>& anchor, int id, const AsyncAction& tap) const {
  // The card outlives this call, so its callbacks copy the action and the id instead of referring
  // to the parameters.
  const auto use = [this, tap] {
    c.Toolkit().HideTooltip();
    return tap();
  };
  const auto assign = [this, id] {
    c.Toolkit().HideTooltip();
    // Asked when the choice is made, as another question may have opened since the card appeared.
    if (!MayOpenAnother()) return;
    c.windows.Close();
    c.panel.actions.BeginActionShortcut(id);
  };
  const auto footer = [this, use, assign](Ref<Element> box) {
    c.Toolkit().HudRequest(box, L::T("Использовать"), use, {.name = "action-card-use", .kind = ButtonKind::Primary});
    c.Toolkit().Button(box, L::T("На панель"), assign, {.name = "action-card-assign"});
  };
  c.Toolkit().ShowTooltip(
      PanelActions::ActionTitle(id), L::T("Удерживай значок и перетащи на панель быстрых кнопок"), anchor,
      {.footer = footer, .icon = [id](Ref<Element> box) { PanelActions::ConfigureActionIcon(box, id); }});
}

void ActionButtons::BeginActionDrag(int id, int pointer, const Ref<Element>& source) {
  if (!c.Entered() || drag) return;
  c.Toolkit().HideTooltip();
  // The open window is noted before it is closed below, so that EndActionDrag knows whether to
  // bring it back.
  drag = Drag{id, pointer, c.windows.Window() == GameWindowKind::Pet};
  ghost = ToolkitUI::Box(c.document.root, "action-drag-ghost");
  ghost->SetName("action-drag-ghost");
  PanelActions::ConfigureActionIcon(ghost, id);
  // Otherwise Pick could find the ghost instead of the cell beneath it.
  for (const Ref<Element>& part : ghost->FindAll()) part->SetPickable(false);
  // The source has to be measured before its window closes.
  PlaceActionDragGhost(source->PanelRect().Center());
  c.windows.Close();
  GameAudioSettings::Click();
}

void ActionButtons::PlaceActionDragGhost(Vec2 point) const {
  // For a point at (200, 300) the picture's corner goes to (180, 252).
  ghost->Set(style::Left, point.x - GhostGrip.x).Set(style::Top, point.y - GhostGrip.y);
}

void ActionButtons::UpdateActionDrag() {
  if (!drag) return;
  const std::optional<PointerState> pointer = ReadPointer(c.engine.input, drag->pointer);
  if (!pointer || !c.client.InWorld() || c.client.applicationPaused) return EndActionDrag(false);
  const Vec2 point = c.document.panel->FromScreen(pointer->pixels);
  const Ref<Element> cell = ShortcutCellAt(*c.document.panel, point);
  if (drag->hover && drag->hover != cell) drag->hover->RemoveClass("shortcut-drop-target");
  // The assignment is intended: it remembers the cell for the next frame, or null, and marks it if
  // there is one.
  if ((drag->hover = cell)) cell->AddClass("shortcut-drop-target");
  if (pointer->pressed) return PlaceActionDragGhost(point);

  // A cell named "shortcut-cell-7" gives index 7. Without a cell or a readable number the drop
  // counts as not placed.
  const std::optional<int> index = cell ? ParseDigits<int>(cell->Name().substr(CellPrefix.size())) : std::nullopt;
  if (index) c.panel.actions.PlaceActionShortcut(*index, drag->actionId).Detach();
  EndActionDrag(index.has_value());
}

// Requires a running drag, since the optional is dereferenced unchecked. Both drag and ghost are
// emptied here, so a new drag can begin afterwards.
void ActionButtons::EndActionDrag(bool placed) {
  const Drag ended = *std::exchange(drag, std::nullopt);
  if (ended.hover) ended.hover->RemoveClass("shortcut-drop-target");
  std::exchange(ghost, {})->Remove();
  if (placed) GameAudioSettings::Click();
  if (ended.reopenPet) OpenPetWindow();
}

}  // namespace orvessa
