/*
 * Draws the editor's frame around one block and turns drags on it into a new placement. A press
 * stores a grab with the placement and shape of that moment; each move works out the placement
 * from that grab, and Change writes it to the draft, updates the caption and tells the owner. The
 * frame, its title and its handles share one pointer, so only one drag runs at a time. Place has
 * to be called after layout, because the frame does not follow its block by itself.
 */
#include "hud/editor/edit_frame.h"

#include "protocol/localization.h"

namespace orvessa {
namespace {

// SmallBelow and TitleHeight are compared with the block's own bounds, ToolsFrom with the width
// including the rim on both sides.
constexpr float Rim = 2, SmallBelow = 64, ToolsFrom = 46, TitleHeight = 16;
constexpr float HandleSide = 26, HandleLength = 34, Outside = 12;
constexpr Color SelectedColor{0.47f, 0.9f, 1, 1}, DotRimColor{0.08f, 0.06f, 0.04f, 0.9f};
constexpr Color CornerColor{1, 0.84f, 0.51f, 1}, EdgeColor{0.59f, 0.78f, 1, 1}, ContainerColor{0.47f, 0.72f, 1, 1};

}  // namespace

EditFrame::EditFrame(HudEdit& edit, HudLayout::Movable movable, bool container, std::function<void()> moved)
    : edit(edit), block(std::move(movable)), container(container), moved(std::move(moved)) {
  SetName("hud-edit-frame-" + block.key);
  AddClass(container ? "hud-edit-frame hud-edit-container" : "hud-edit-frame");
  SetPickable(!container);
  // Only the constructor marks the selected frame; a press merely records the choice in the
  // editor.
  if (edit.selected == block.key) {
    AddClass("selected");
    Set(style::BorderColor, SelectedColor);
  }
  title = ToolkitUI::Text(this, "", "hud-edit-title");
  title->SetPickable(container);
  Bind(container ? Ref<Element>(title) : Ref<Element>(this), HudGrip::Move, {1, 1});
  AddHandles();
  AddTools();
  // Writes to the title and the reset button, so both must exist by now.
  ShowCaption();
  // Stays hidden until Place finds bounds that are not empty.
  Show(false);
}

void EditFrame::AddTools() {
  tools = ToolkitUI::Ignored(ToolkitUI::Box(this, "hud-edit-tools"));
  tools->SetName("hud-edit-tools");
  // An empty placement is the default one. Going through Change also updates the caption and
  // notifies the owner.
  reset = ToolkitUI::HudButton(tools, "↺", [this] { Change({}); },
                               {.name = "hud-edit-reset-" + block.key,
                                .classes = "hud-edit-reset",
                                .hint = L::T("Вернуть на место и в исходный размер")});
  const Ref<Element> hide = edit.c.Toolkit().Button(tools, "", [this] { edit.HideHudBlock(block.key); },
                                                    {.name = "hud-edit-hide-" + block.key,
                                                     .classes = "hud-edit-reset hud-edit-hide",
                                                     .glyph = "close",
                                                     .hint = L::T("Скрыть блок")});
  reset->RemoveClass("dialog-action");
  hide->RemoveClass("dialog-action");
  hide->Show(HudState::CanHide(block.key));
}

void EditFrame::AddHandles() {
  // All corners of a container are primary, but only the lower right one of an ordinary block.
  for (const Vec2& corner : {Vec2(-1, -1), Vec2(1, -1), Vec2(-1, 1), Vec2(1, 1)})
    AddHandle(HudGrip::Zoom, corner, container || corner == Vec2(1, 1));
  // A container can only be zoomed as a whole, so it gets no edge handles.
  if (container) return;
  for (const float side : {-1.f, 1.f}) {
    if (HudStretchX(block.key)) AddHandle(HudGrip::StretchX, {side, 0}, false);
    if (HudStretchY(block.key)) AddHandle(HudGrip::StretchY, {0, side}, false);
  }
}

// `side` counts from the frame's middle: -1 and 1 are its edges.
void EditFrame::AddHandle(HudGrip grip, Vec2 side, bool primary) {
  const bool corner = grip == HudGrip::Zoom;
  const Vec2 size{grip == HudGrip::StretchY ? HandleLength : HandleSide,
                  grip == HudGrip::StretchX ? HandleLength : HandleSide};
  // Half the size back centres the handle on its point. A container's handles are also pushed
  // outwards: at the right edge the margin is -13 + 12 = -1, at the left -13 - 12 = -25, so they
  // lie almost wholly outside and leave the corners of the frames within free.
  const Vec2 margin = -size / 2.f + (container ? side * Outside : Vec2(0));
  const Ref<Element> handle =
      ToolkitUI::Box(this, corner ? "hud-edit-handle hud-edit-corner" : "hud-edit-handle hud-edit-edge");
  handle->SetName("hud-edit-handle");
  handle->ToggleClass("hud-edit-primary", primary);
  // Turns -1, 0 and 1 into 0, 50 and 100 percent, so a side of {1, 0} lies in the middle of the
  // right edge.
  handle->Set(style::Left, Percent(50 + 50 * side.x)).Set(style::Top, Percent(50 + 50 * side.y));
  handle->Set(style::Width, size.x)
      .Set(style::Height, size.y)
      .Set(style::MarginLeft, margin.x)
      .Set(style::MarginTop, margin.y);
  handle->tooltip = !corner     ? L::T("Тяните край, чтобы растянуть или сузить")
                    : container ? L::T("Тяните угол, чтобы увеличить или уменьшить весь блок")
                                : L::T("Тяните угол, чтобы увеличить или уменьшить");
  // The visible dot is smaller than the handle that takes the press, and on an edge its long side
  // runs along that edge.
  const Vec2 dot = corner ? Vec2(12, 12) : grip == HudGrip::StretchY ? Vec2(18, 6) : Vec2(6, 18);
  ToolkitUI::Ignored(ToolkitUI::Box(handle, "hud-edit-dot"))
      ->Set(style::Width, dot.x)
      .Set(style::Height, dot.y)
      .Set(style::BorderColor, DotRimColor)
      .Set(style::BackgroundColor, !corner     ? EdgeColor
                                   : container ? ContainerColor
                                               : CornerColor);
  Bind(handle, grip, side);
}

void EditFrame::Bind(const Ref<Element>& element, HudGrip grip, Vec2 sign) {
  element->On<PointerDown>([this, grip, sign](PointerDown& press) {
    const BlockShape shape = edit.ShapeOf(block);
    // The first pointer keeps the frame until it is released. Presses on the reset and hide
    // buttons stay theirs, and a block with an empty shape cannot be grabbed.
    if (pointer >= 0 || press.target->Closest<ui::Button>() || shape.own.IsEmpty()) return;
    pointer = press.pointer;
    start = press.position;
    // Placement and shape are kept as they were at the press, so later changes of the draft do not
    // feed back into the drag.
    grab = {grip, sign, edit.c.hud.HudUserPlace(block.key), shape};
    edit.selected = block.key;
    AddClass("dragging");
    // Keeps moves and the release coming to this element when the finger leaves it, which happens
    // easily on a small handle.
    press.current->CapturePointer(pointer);
    press.Stop();
  });
  element->On<PointerMove>([this](PointerMove& move) {
    if (move.pointer != pointer) return;
    // Passes the whole distance since the press: from 100, moves to 110 and 125 give 10 and 25,
    // not 10 and 15. Grid rounding therefore cannot add up over a drag.
    Change(grab.After(move.position - start, edit.c.hud.Layout().arrangementGrid));
    move.Stop();
  });
  element->On<PointerUp>([this](PointerUp& event) { Release(event); });
  element->On<PointerCancel>([this](PointerCancel& event) { Release(event); });
}

void EditFrame::Release(const PointerEvent& event) {
  if (event.pointer != pointer) return;
  // Runs for a cancelled press too; otherwise the frame would refuse every later press.
  pointer = -1;
  RemoveClass("dragging");
  // The editor's bar shows the selected block, and whether anything has been moved.
  edit.c.ui.toolkitDirty = true;
}

void EditFrame::Change(const HudPlacement& place) {
  // The draft is set first because ShowCaption reads the placement back, and the owner is told
  // last, when both are up to date.
  edit.SetHudDraft(block.key, place);
  ShowCaption();
  moved();
}

void EditFrame::ShowCaption() const {
  const HudPlacement place = edit.c.hud.HudUserPlace(block.key);
  const std::string caption = container ? L::F("Весь блок: {0}", L::T(block.title)) : L::T(block.title);
  // A block that was only moved keeps its plain title, since its size and opacity have nothing to
  // report.
  title->SetText(place.Resized() || place.Translucent() ? Concat(caption, " · ", HudSizeText(place)) : caption);
  reset->ToggleClass("hidden", place.IsDefault());
}

void EditFrame::Place() {
  const Rect bounds = edit.ShapeOf(block).bounds;
  Show(!bounds.IsEmpty());
  Set(style::Left, bounds.x - Rim).Set(style::Top, bounds.y - Rim);
  Set(style::Width, bounds.width + 2 * Rim).Set(style::Height, bounds.height + 2 * Rim);
  // One short side is enough. A block 60 wide gets a frame of 64, but it is the 60 that is
  // compared, so it counts as small.
  ToggleClass("hud-edit-small", bounds.width < SmallBelow || bounds.height < SmallBelow);
  // At the screen's upper edge the tools go inside the frame, where they can be reached.
  ToggleClass("hud-edit-at-top", bounds.y < TitleHeight);
  // A block 42 wide just keeps its tools, as 42 + 4 = 46; at 41 they are hidden.
  tools->Show(bounds.width + 2 * Rim >= ToolsFrom);
}

}  // namespace orvessa
