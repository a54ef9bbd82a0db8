#include "ui/toolkit/interrupted_typing.h"

#include <string>
#include <utility>

#include "engine/engine.h"
#include "engine/ui/controls/text_field.h"
#include "engine/ui/panel.h"
#include "engine/ui/panels.h"

namespace orvessa {
namespace {

class TypingWatch final : public PanelService {
 public:
  explicit TypingWatch(Engine& engine) : panels(engine.panels) {}

  void Interrupt(const Ref<Element>& by) {
    question = by;
    interrupted |= !name.empty();
    by->On<PointerDown>([this] { answered = true; }, Phase::TrickleDown);
    by->On<KeyDown>([this](KeyDown& event) { answered |= event.key == Key::Escape; }, Phase::TrickleDown);
  }
  void Stop() { interrupted = false; }
  bool IsTyping() const { return interrupted || RefAs<TextField>(panels.Focused()); }

  void AfterUpdate() override {
    if (question) return;
    const bool byPlayer = std::exchange(answered, false);
    if (std::exchange(interrupted, false) && byPlayer) GoOn();
    const Ref<TextField> typed = RefAs<TextField>(panels.Focused());
    if (std::exchange(field, typed) != typed) name = typed ? typed->Name() : "";
    if (!typed) return;
    panel = typed->GetPanel();
    anchor = typed->Anchor();
    caret = typed->Caret();
  }

 private:
  void GoOn() const {
    const Ref<TextField> same = panel ? panel->Root()->Find<TextField>("#" + name) : nullptr;
    if (!same || !same->IsVisible() || RefAs<TextField>(panels.Focused())) return;
    same->Focus();
    same->Select(anchor, caret);
  }

  Panels& panels;
  Ref<Element> question;  // the newest one, until its window has closed
  bool interrupted = false;
  bool answered = false;  // the player has pressed something in the question
  // The text field that had the focus in the last frame without a question. A rebuilt window has another one of the
  // same name.
  Ref<TextField> field;
  Ref<Panel> panel;
  std::string name;
  int anchor = 0, caret = 0;
};

TypingWatch& Watch() { return Engine::Current().panels.Service<TypingWatch>(); }

}  // namespace

void WatchTyping() { Watch(); }
void InterruptTyping(const Ref<Element>& question) { Watch().Interrupt(question); }
void StopTyping() { Watch().Stop(); }
bool IsTyping() { return Watch().IsTyping(); }

}  // namespace orvessa
