#pragma once

#include <functional>
#include <optional>

#include "runtime/clock.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// A card of the status strip that closes by itself while a line under it runs out. It outlives its elements: after a
// rebuild it continues where it was.
class TimedCard {
 public:
  TimedCard(const Clock& clock, std::string name, double seconds)
      : clock(clock), name(std::move(name)), seconds(seconds) {}

  // Builds the card hidden and empty. Call Resume after filling it.
  Ref<Element> Build(ToolkitUI::Parent strip);
  // Adds a label of the class "NAME-part".
  Ref<Label> AddLine(std::string_view part, std::string_view text = {}) const;
  void Resume();
  // Makes a press on the opener open or close the card, and a press on the card close it.
  void ToggleBy(const Ref<Element>& opener);

  bool IsOpen() const { return openedAt.has_value(); }
  // True while the card is open or still fading.
  bool IsSeen() const { return card && card->IsVisible(); }
  void Open();
  void Close();

  // Callbacks; each may be empty.
  std::function<void()> fill, visibilityChanged, ranOut;

 private:
  void Show();
  void Tick();

  const Clock& clock;
  const std::string name;
  const double seconds;
  std::optional<double> openedAt;
  Ref<Element> card, countdown;
  Timer ticker, hider;
};

}  // namespace orvessa
