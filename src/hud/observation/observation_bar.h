#pragma once

#include <functional>
#include <tuple>

#include "hud/combat/combat_context.h"
#include "hud/observation/observation_status.h"

namespace orvessa {

// Bar that says what the player watches or fights in, shows how the fighters fare, and lets the player leave.
class ObservationBar {
 public:
  explicit ObservationBar(const HudContext& context) : c(context) {}

  // Once a frame. Null: there is nothing to show.
  void UpdateObservationBar(const ObservationStatus* status);

  // The first asks the server to end the observation; the second drops the observation after that has failed. While
  // unset, the buttons do nothing.
  std::function<void()> leaveObservation, dismissObservation;

 private:
  struct Card {
    Ref<Element> root, cp, hp;
    Ref<Label> name;
  };

  void BuildObservationBar();
  void PlaceUnderTarget();
  void WriteHeader(const ObservationStatus& status);
  void WriteFighters(const ObservationStatus& status);

  const HudContext& c;
  std::optional<HudElement> bar;
  int language = 0;
  Ref<Label> title, hint;
  Ref<Element> leave, dismiss, fighters;
  std::array<Card, 2> cards;
  std::optional<std::tuple<std::int64_t, ObservationStatus::Exit, int>> shownHeader;
  std::optional<std::int64_t> shownFighters;
  std::optional<float> shownTop;
};

}  // namespace orvessa
