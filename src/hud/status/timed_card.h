#pragma once

#include <functional>
#include <optional>

#include "runtime/clock.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// A card of the status strip that closes by itself, while a line under it runs out. It outlives its elements: after a
// rebuild it goes on where it was.
class TimedCard {
 public:
  TimedCard(const Clock& clock, std::string name, double seconds)
      : clock(clock), name(std::move(name)), seconds(seconds) {}

  // Hidden and empty. Resume comes when its owner has filled it.
  Ref<Element> Build(ToolkitUI::Parent strip);
  // A label of the class "NAME-part".
  Ref<Label> AddLine(std::string_view part, std::string_view text = {}) const;
  void Resume();
  // A press on the opener opens or closes it, one on the card closes it.
  void ToggleBy(const Ref<Element>& opener);

  bool IsOpen() const { return openedAt.has_value(); }
  // It is open, or still fading.
  bool IsSeen() const { return card && card->IsVisible(); }
  void Open();
  void Close();

  // Each may be empty.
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
