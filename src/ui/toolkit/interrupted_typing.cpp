#include "ui/toolkit/interrupted_typing.h"

#include <string>
#include <utility>

#include "engine/device/device.h"
#include "engine/device/soft_keyboard.h"
#include "engine/engine.h"
#include "engine/ui/controls/text_field.h"
#include "engine/ui/panel.h"
#include "engine/ui/panels.h"
#include "ui/toolkit/back_key.h"

namespace orvessa {
namespace {

class TypingWatch final : public PanelService {
 public:
  explicit TypingWatch(Engine& engine) : engine(engine) {}

  void Interrupt(const Ref<Element>& by) {
    question = by;
    interrupted |= !name.empty();
    if (!interrupted) return;
    by->On<PointerDown>([this] { answered = true; }, Phase::TrickleDown);
    if (!engine.device.keyboard) PlaceDeputy();  // otherwise the soft keyboard would cover the question
  }
  void Stop() { stopped = true; }
  bool IsTyping() const { return interrupted || Focused(); }
  // Returns the focus that a press in this frame has taken from a text field.
  void TypeOn() const {
    const auto& keyboard = engine.device.keyboard;
    const Ref<TextField> same = FindField();
    if (!same || (keyboard && keyboard->State() != KeyboardState::Open)) return;
    same->Focus();
    same->Select(anchor, caret);  // a number field has selected its whole text
  }

  void AfterInput() override {
    if (interrupted) return;
    const Ref<TextField> now = Focused();
    if (std::exchange(field, now) != now) name = now && !now->Options().password ? now->Name() : "";
    if (!now) return;
    panel = now->GetPanel();
    anchor = now->Anchor();
    caret = now->Caret();
  }
  void AfterUpdate() override {
    if (question) {
      if (deputy) typed = deputy->Value();
      return;
    }
    if (std::exchange(interrupted, false)) GoOn();
    answered = stopped = false;
    typed.clear();
  }

 private:
  Ref<TextField> Focused() const { return RefAs<TextField>(engine.panels.Focused()); }

  Ref<TextField> FindField() const {
    return panel && !name.empty() ? panel->Root()->Find<TextField>("#" + name) : nullptr;
  }

  void PlaceDeputy() {
    deputy = question->Add<TextField>();
    deputy->MoveTo(0);  // below the window's own fields, which keep the focus when the window is rebuilt
    deputy->Set(style::Position, Position::Absolute).Set(style::Opacity, 0.f);
    deputy->SetPickable(false);
    deputy->SetSilently(typed);
    deputy->Select(int(typed.size()), int(typed.size()));
    TakeFocus(deputy);
  }

  void GoOn() const {
    const Ref<TextField> same = FindField();
    if (!same || !same->IsVisible()) return;
    const bool typesOn = !stopped && (answered || !engine.device.keyboard);
    if (typesOn && !Focused()) same->Focus();
    same->Select(anchor, caret);
    if (!typed.empty()) same->Send(TextInput{{}, typed});
  }

  Engine& engine;
  Ref<Element> question;  // the newest one, until its window has closed
  bool interrupted = false;
  // An unseen field in the question, which takes the keys in place of the one that the question hides.
  Ref<TextField> deputy;
  std::string typed;
  bool answered = false;  // the player has pressed something in the question
  bool stopped = false;
  // The text field that had the focus after the last input without a question. A rebuilt window has another one of the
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
void TypeOnAfterPress(const Ref<Element>& control) {
  control->On<PointerDown>([] { Watch().TypeOn(); }, Phase::TrickleDown);
}
bool IsTyping() { return Watch().IsTyping(); }

}  // namespace orvessa
