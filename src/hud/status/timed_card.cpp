/*
 * Opens a card for a limited time and shrinks a line while that time runs out. The opening time
 * outlives a rebuild, while Build makes the elements and both timers anew, so Resume must follow
 * it. Show starts the ticker, the ticker calls Close at the end, and Close starts the hider, which
 * hides the card after the fade.
 */
#include "hud/status/timed_card.h"

#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr double TickSeconds = 0.033, FadeSeconds = 0.18;

}  // namespace

Ref<Element> TimedCard::Build(ToolkitUI::Parent strip) {
  card = ToolkitUI::Box(strip, name);
  card->SetName(name);
  card->Show(false);
  countdown = ToolkitUI::Ignored(ToolkitUI::Box(card, Concat("hud-countdown ", name, "-countdown")));
  ticker = card->Every(TickSeconds, [this] { Tick(); });
  hider = card->After(FadeSeconds, [this] {
    card->Show(false);
    if (visibilityChanged) visibilityChanged();
  });
  ticker.Pause();
  hider.Pause();
  return card;
}

Ref<Label> TimedCard::AddLine(std::string_view part, std::string_view text) const {
  return ToolkitUI::Ignored(ToolkitUI::Text(card, text, Concat(name, '-', part)));
}

void TimedCard::Resume() {
  // With 5 seconds and an opening 2 seconds ago, the line continues at 0.6. An expired opening is
  // forgotten without calling `ranOut`.
  if (openedAt && clock.Now() - *openedAt < seconds) return Show();
  openedAt.reset();
}

void TimedCard::ToggleBy(const Ref<Element>& opener) {
  opener->SetPickable(true);
  opener->On<PointerDown>([this] { IsOpen() ? Close() : Open(); });
  card->On<PointerDown>([this] { Close(); });
}

void TimedCard::Open() {
  openedAt = clock.Now();
  Show();
}

void TimedCard::Show() {
  if (fill) fill();
  card->Show(true);
  card->SetEnabled(true);
  if (visibilityChanged) visibilityChanged();
  // IsOpen is asked again in the next frame, so a card closed in between does not get the class.
  card->Next([this] { card->ToggleClass("open", IsOpen()); });
  hider.Pause();
  ticker.Restart();
}

void TimedCard::Tick() {
  const double left = 1 - (clock.Now() - *openedAt) / seconds;
  countdown->Set(style::Scale, Vec2(std::max(0.0, left), 1));
  if (left > 0) return;
  if (ranOut) ranOut();
  Close();
}

void TimedCard::Close() {
  // The opening time is cleared even when there is no card yet.
  if (!std::exchange(openedAt, std::nullopt) || !card) return;
  ticker.Pause();
  card->RemoveClass("open");
  card->SetEnabled(false);
  hider.Restart(FadeSeconds);
}

}  // namespace orvessa
