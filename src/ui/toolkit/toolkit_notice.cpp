/*
 * Runs a message card through its stages from time stamps. Show sets the stage and its start and
 * resumes the ticker; each Tick asks Enter, Stay or Leave for a Look that follows from the elapsed
 * time, and writes it to the styles. The same three methods move the stage on: Enter to Shown,
 * Stay through Dismiss to Leaving, Leave through HideNow to Hidden, which pauses the ticker. As no
 * look depends on the one before, a late tick makes the motion coarser but not longer.
 */
#include "ui/toolkit/toolkit_notice.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/engine.h"
#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/toolkit/figure_pen.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double Lifetime = 10, EnterSeconds = 0.62, LeaveSeconds = 0.38, BumpSeconds = 0.32, SheenSeconds = 0.9;
constexpr double TickSeconds = 0.016, SheenDelay = 0.45 * EnterSeconds;
constexpr float DropHeight = 150, FlightHeight = 170;

double Now() { return Engine::Current().frame.now; }
float Progress(double elapsed, double length) { return static_cast<float>(std::clamp(elapsed / length, 0.0, 1.0)); }
// Rises from 0 to 1 and falls back.
float Swell(float t) { return std::sin(std::numbers::pi_v<float> * t); }
// Starts backwards, further for a larger `overshoot`: BackIn(0.5, 1.9) = 0.25 * (1.45 - 1.9) =
// -0.11. BackOut mirrors this and so passes 1 before it settles there.
float BackIn(float t, float overshoot) { return t * t * ((overshoot + 1) * t - overshoot); }
float BackOut(float t, float overshoot) { return 1 - BackIn(1 - t, overshoot); }

class NoticeGlyph : public Element {
 public:
  NoticeGlyph() {
    SetPickable(false);
    AddClass("toolkit-notice-glyph");
    SetPainter([this](Painter& painter) {
      FigurePen pen(painter, ContentRect());
      if (pen.Side() <= 0) return;
      pen.FillColor({0.93f, 0.36f, 0.3f, 0.22f}).Dot({.5f, .5f}, .5f);
      pen.FillColor({0.88f, 0.3f, 0.26f, 1}).Dot({.5f, .5f}, .36f);
      pen.Ink({1, 1, 1, 1}).Width(.09f, 1.5f).Line({{.5f, .32f}, {.5f, .55f}}).Dot({.5f, .68f}, .05f);
    });
  }
};

Ref<Element> Part(const Ref<Element>& parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Box(parent, classes));
}

}  // namespace

ToolkitNotice::ToolkitNotice() {
  SetName("auth-notice");
  AddClass("toolkit-notice");
  SetPickable(false);

  card = ToolkitUI::Box(this, "toolkit-notice-card");
  card->SetName("auth-notice-card");
  card->On<PointerDown>([this](PointerDown& press) {
    // A card that is already leaving neither clicks nor stops the press.
    if (!Visible()) return;
    GameAudioSettings::Click();
    Dismiss();
    press.Stop();
  });
  sheen = Part(card, "toolkit-notice-sheen");
  const Ref<Element> row = Part(card, "toolkit-notice-row");
  label = ToolkitUI::Ignored(ToolkitUI::Text(row, {}, "toolkit-notice-text"));
  label->SetName("auth-notice-text");
  icon = row->Add<NoticeGlyph>();
  icon->AddClass("toolkit-notice-icon");
  timerFill = Part(Part(card, "toolkit-notice-timer"), "toolkit-notice-timer-fill");

  ticker = Every(TickSeconds, [this] { Tick(); });
  // Comes after the ticker is made, because it also pauses it.
  HideNow();
}

void ToolkitNotice::Show(std::string_view message) {
  message = Trim(message);
  if (message.empty()) return;
  label->SetText(message);
  card->tooltip = L::T("Закрыть");

  const double now = shownAt = Now();
  if (Visible()) {
    // A card that is still entering finishes its entrance with the sheen as planned; Enter sets
    // `shownAt` again when it lands.
    bumpAt = now;
    if (stage == Stage::Shown) sheenStart = now;
  } else {
    stage = Stage::Entering;
    stageStart = now;
    bumpAt.reset();
    sheenStart = now + SheenDelay;
  }
  Element::Show(true);
  if (Parent()) MoveTo(Parent()->Count() - 1);
  ticker.Resume();
  // Sets the first look at once; until the ticker fires, the card would show the styles left by
  // its last flight.
  Tick();
}

void ToolkitNotice::Dismiss() {
  if (!Visible()) return;
  stage = Stage::Leaving;
  stageStart = Now();
}

void ToolkitNotice::HideNow() {
  stage = Stage::Hidden;
  Element::Show(false);
  ticker.Pause();
}

void ToolkitNotice::Tick() {
  const double now = Now();
  const Look look = stage == Stage::Entering ? Enter(now) : stage == Stage::Shown ? Stay(now) : Leave(now);
  // Leave has called HideNow if the flight is over.
  if (stage == Stage::Hidden) return;
  card->Set(style::Translate, Offset{0, look.y}).Set(style::Scale, Vec2(look.scale));
  card->Set(style::Rotate, look.rotation).Set(style::Opacity, look.opacity);
  icon->Set(style::Scale, Vec2(look.iconScale));
  // Enter sets `shownAt` to `now` as it lands, so the bar starts to shrink from 1 without a jump.
  const float left = stage == Stage::Entering ? 1 : 1 - Progress(now - shownAt, Lifetime);
  timerFill->Set(style::Width, Percent(100 * left));
  MoveSheen(now);
}

ToolkitNotice::Look ToolkitNotice::Enter(double now) {
  const float t = Progress(now - stageStart, EnterSeconds), eased = BackOut(t, 2.2f);
  if (t >= 1) {
    stage = Stage::Shown;
    shownAt = now;
    return {};
  }
  // At t = 0.5, `eased` is 1.15: the card is 150 * 0.15 = 22.5 below its place and then returns.
  // The opacity is full from t = 0.3125.
  return {.y = DropHeight * (eased - 1),
          .scale = 0.86f + 0.14f * eased,
          .rotation = -2.5f * (1 - t) * (1 - t),
          .opacity = std::min(3.2f * t, 1.0f),
          .iconScale = t > 0.55f ? 1 + 0.22f * Swell((t - 0.55f) / 0.45f) : 1};
}

ToolkitNotice::Look ToolkitNotice::Stay(double now) {
  if (now - shownAt >= Lifetime) Dismiss();
  // Without a bump, t = 1 makes the scale exactly 1.
  const float t = bumpAt ? Progress(now - *bumpAt, BumpSeconds) : 1;
  return {.scale = 1 + 0.045f * Swell(t) * (1 - t)};
}

ToolkitNotice::Look ToolkitNotice::Leave(double now) {
  const float t = Progress(now - stageStart, LeaveSeconds);
  if (t >= 1) HideNow();
  // The negative start of BackIn lowers the card first: at t = 0.5 by 170 * 0.1125 = 19. Fading
  // begins at t = 0.35.
  return {.y = -FlightHeight * BackIn(t, 1.9f),
          .scale = 1 - 0.1f * t,
          .rotation = 2 * t * t,
          .opacity = 1 - Progress(t - 0.35, 0.65)};
}

void ToolkitNotice::MoveSheen(double now) {
  const bool passing = now >= sheenStart && now <= sheenStart + SheenSeconds;
  sheen->Show(passing);
  if (!passing) return;
  sheen->Set(style::Left, Percent(150 * glm::smoothstep(0.0f, 1.0f, Progress(now - sheenStart, SheenSeconds)) - 30));
}

}  // namespace orvessa
