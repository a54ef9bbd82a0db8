#include "ui/toolkit/hover_hint.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "engine/input/input.h"
#include "engine/ui/controls/label.h"
#include "engine/ui/panels.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Kind = InputEvent::Kind;

constexpr double RestSeconds = 0.5;
// Distances in units of the panel. The arrow of the mouse is drawn below its tip.
constexpr float BelowMouse = 20, AboveMouse = 4, Margin = 4;

// False if the text is cut off.
bool Shows(const Ref<Element>& element, std::string_view text) {
  return std::ranges::any_of(element->FindAll<TextElement>(), [text](const Ref<TextElement>& part) {
    return part->IsVisible() && Replace(part->ShownText(), "\n", " ") == text;
  });
}

class HoverHint final : public PanelService {
 public:
  explicit HoverHint(Engine& engine) : input(engine.input), frame(engine.frame), gui(engine.gui) {}

  void Watch(const Ref<Panel>& watched) { panel = watched; }

  void AfterInput() override {
    for (const InputEvent& event : input.Events()) Hear(event);
    const Ref<Element> owner = OwnerAtMouse();
    // Only the text is compared, because a rebuild replaces the elements under the mouse.
    if (const std::string_view wanted = owner ? std::string_view(owner->tooltip) : ""; wanted != text) {
      if (label) label->Remove();
      text = wanted;
      due = frame.now + RestSeconds;
    }
    if (!owner || frame.now < due) return;
    due = INFINITY;
    if (!Shows(owner, text)) Show();
  }

 private:
  void Hear(const InputEvent& event) {
    if (event.kind == Kind::Release || event.kind == Kind::KeyUp) return;
    hovers = event.kind == Kind::Move && event.pointer == MousePointer && !input.Held(Key::Any);
    if (!hovers) return;
    mouse = event.position;
    if (label)
      Place();
    else
      due = frame.now + RestSeconds;
  }

  Ref<Element> OwnerAtMouse() const {
    if (!hovers || !panel || gui.Covers(mouse)) return {};
    Ref<Element> element = panel->Pick(panel->FromScreen(mouse));
    while (element && element->tooltip.empty()) element = element->Parent();
    return element;
  }

  void Show() {
    label = panel->Root()->Add<Label>(text);
    label->AddClass("hover-hint");
    label->SetPickable(false);
    label->On<GeometryChanged>([this] { Place(); });
  }

  void Place() const {
    const Vec2 room = panel->Root()->LayoutRect().Size() - Vec2(Margin), size = label->LayoutRect().Size();
    const Vec2 tip = panel->FromScreen(mouse);
    const float below = tip.y + BelowMouse, above = tip.y - AboveMouse - size.y;
    label->Set(style::Translate, {std::min(tip.x, room.x - size.x), below + size.y <= room.y ? below : above});
  }

  const Input& input;
  const Frame& frame;
  const engine::gui::Gui& gui;  // lies above the panel
  Ref<Panel> panel;
  bool hovers = false;  // the last input was a move of the mouse
  Vec2 mouse{0, 0};     // in pixels of the screen
  std::string text;     // of the element under the mouse
  double due = 0;       // when the hint is to appear
  Ref<Label> label;
};

}  // namespace

void ShowHoverHints(const Ref<Panel>& panel) { Engine::Current().panels.Service<HoverHint>().Watch(panel); }

}  // namespace orvessa
