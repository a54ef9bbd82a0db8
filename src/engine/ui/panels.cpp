/*
 * Runs the user interface through a frame: HandleInput passes events to focus and pointers, Update
 * steps transitions, settles the trees and runs timers, and Paint composes the panels that need
 * it. Draw is called later by the screen pass and submits the pictures from the bottom panel to
 * the top one. Handlers can rebuild elements at many points, so settling is followed by Review,
 * which moves focus and presses on to the settled trees. Sheets, palettes and templates are loaded
 * once by path and shared.
 */
#include "engine/ui/panels.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/render/drawing.h"
#include "engine/render/pass.h"
#include "engine/ui/core/focus_keeper.h"
#include "engine/ui/core/pointers.h"
#include "engine/ui/core/styler.h"
#include "engine/ui/core/timer_queue.h"
#include "engine/ui/panel.h"
#include "engine/ui/style_sheet.h"
#include "engine/ui/template.h"
#include "runtime/log.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"

namespace engine::ui {
namespace {

constexpr int PassOrder = 100;

template <class T, class... Context>
std::shared_ptr<const T> Load(std::map<std::string, std::shared_ptr<const T>, std::less<>>& loaded,
                              std::string_view path, const char* kind, const Context&... context) {
  // A null entry counts as found too, so a missing or broken resource is neither read nor logged
  // again.
  if (const auto found = loaded.find(path); found != loaded.end()) return found->second;
  // The entry is made before reading, so it stays null on failure. References into a std::map
  // survive later insertions.
  std::shared_ptr<const T>& entry = loaded[std::string(path)];
  try {
    if (const auto text = ReadTextResource(std::string(path), kind))
      entry = T::Parse(*text, Concat(path, ".", kind), context...);
  } catch (const DataError& error) {
    LogError("[UI] Cannot use ", path, ": ", error.Message());
  }
  return entry;
}

}  // namespace

// Members are initialised in the order of their declaration, so pointers and focus receive a
// Panels whose engine and open list exist already, but whose services and counts do not.
Panels::Panels(Engine& engine)
    : engine(engine),
      pointers(std::make_unique<Pointers>(*this)),
      focus(std::make_unique<FocusKeeper>(*this)),
      timers(std::make_unique<TimerQueue>()),
      drawPass(engine.drawing.AddPass(PassPoint::Screen, PassOrder, [this](Pass& pass) { Draw(pass); })) {}

Panels::~Panels() = default;

Owned<Panel> Panels::Open(int order) {
  Owned<Panel> panel(new Panel(*this, order));
  // upper_bound places the panel behind those of equal order: with orders 0, 5, 5 open, a new 0
  // goes to index 1 and a new 5 to the end.
  open.insert(std::ranges::upper_bound(open, order, {}, [](const Ref<Panel>& other) { return other->Order(); }),
              Ref<Panel>(panel));
  return panel;
}

std::shared_ptr<const StyleSheet> Panels::LoadSheet(std::string_view path) {
  // "shop/Main" gives "shop/". Without a slash, rfind returns npos, and npos + 1 wraps to 0, which
  // leaves the folder empty.
  const std::string_view folder = path.substr(0, path.rfind('/') + 1);
  const auto palette = Load(palettes, Concat(folder, "Palette"), "colors");
  return palette ? Load(sheets, path, "css", *palette) : Load(sheets, path, "css");
}

std::shared_ptr<const Template> Panels::LoadTemplate(std::string_view path) { return Load(templates, path, "xml"); }

Ref<Element> Panels::Focused() const { return focus->Focused(); }

double Panels::Now() const { return engine.frame.now; }

// Callbacks may open and close panels meanwhile.
template <class F>
void Panels::ForEachPanel(F action) {
  // Walks a copy, so opening or closing panels cannot invalidate the loop. A panel opened
  // meanwhile waits for the next walk, and a destroyed one reads as null. The copy is a member
  // that all walks share, so an action must not start another walk.
  visiting = open;
  for (const Ref<Panel>& panel : visiting) {
    if (panel) action(*panel);
  }
}

void Panels::HandleInput() {
  counts = {};
  // Must be reset along with counts, since Review compares it with counts.rounds.
  roundsReviewed = 0;
  ForEachPanel([](Panel& panel) {
    panel.gaveUp = false;
    panel.FitScreen();
  });
  for (const InputEvent& event : engine.input.Events()) {
    if (!intercept || !intercept(event)) Handle(event);
  }
  // Goes by index because a service may call Service, which can grow the vector and invalidate
  // iterators.
  for (std::size_t i = 0; i < services.size(); ++i) services[i]->AfterInput();
}

void Panels::Handle(const InputEvent& event) {
  // Settles the panels first if the previous event has rebuilt a window: the next character, or the release, belongs to
  // the new one.
  if (focus->IsWaiting() || pointers->IsWaiting()) {
    SettleAll();
    Review(false);
  }
  focus->DropIfUnfit(false);
  pointers->CancelUnfit(false);

  switch (event.kind) {
    case InputEvent::Kind::KeyDown:
      if (!open.empty()) focus->HandleKey(event);
      break;
    case InputEvent::Kind::KeyUp: break;
    case InputEvent::Kind::Text:
    case InputEvent::Kind::Composing: focus->HandleText(event); break;
    default: pointers->Handle(event); break;
  }
}

void Panels::SettleAll() {
  ForEachPanel([](Panel& panel) { panel.Settle(); });
}

// Brings focus and presses in line with the settled trees.
void Panels::Review(bool lastCall) {
  focus->HandOver(lastCall);
  pointers->HandOver(lastCall);
  focus->DropIfUnfit(true);
  pointers->CancelUnfit(true);
  // Refreshes the pointers only if rounds have run since the last review: with 2 reviewed and 5
  // counted it does, and a second call at 5 does not.
  if (std::exchange(roundsReviewed, counts.rounds) != counts.rounds) pointers->Refresh();
}

// Transitions step first, so that settling already sees their new values. Timers run on settled
// trees and may change them, hence the second settling. The last one takes in what handlers change
// during the final Review.
void Panels::Update() {
  ForEachPanel([](Panel& panel) { panel.styler->StepTransitions(); });
  SettleAll();
  Review(true);
  timers->RunDue(Now());
  SettleAll();
  // Restores the focus of elements that a timer has rebuilt, within the same frame.
  Review(false);
  SettleAll();
  for (std::size_t i = 0; i < services.size(); ++i) services[i]->AfterUpdate();
}

void Panels::Paint() {
  ForEachPanel([](Panel& panel) {
    if (panel.needsComposing) panel.Compose();
  });
  // Composing one panel can change the font revision after another has been composed, which leaves
  // that one with old glyphs.
  RenewGlyphs();
  for (const Ref<Panel>& panel : open) {
    counts.vertices += static_cast<int>(panel->Picture().Vertices().size());
    counts.drawCalls += static_cast<int>(panel->Picture().Commands().size());
  }
}

void Panels::RenewGlyphs() {
  ForEachPanel([](Panel& panel) {
    if (panel.HasOldGlyphs()) panel.Compose();
  });
}

void Panels::Draw(Pass& pass) {
  // Text laid out since the panels were painted may have caused the atlas to be rebuilt.
  RenewGlyphs();
  for (const Ref<Panel>& panel : open) {
    if (!panel->Picture().IsEmpty()) pass.Draw(panel->Picture());
  }
}

}  // namespace engine::ui
