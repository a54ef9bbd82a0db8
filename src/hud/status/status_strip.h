#pragma once

#include "hud/status/saver_offer.h"
#include "hud/status/status_texts.h"
#include "settings/power/battery_forecast.h"

namespace orvessa {

// Frame rate, connection, heat and battery in one small row, with the cards that open from it.
class StatusStrip {
 public:
  explicit StatusStrip(const HudContext& context);

  void BuildStatusStrip(ToolkitUI::Parent layer);
  // Once a frame.
  void UpdateFpsCounter();

 private:
  struct FpsCounter {
    int frames = -1;  // the first is not counted: it may have waited for anything
    double elapsed = 0;
    int displayed = -1;
  };

  void BuildBattery();
  void BuildHeatTip();
  void Refresh();
  void ShowGroups() const;
  void ShowFps() const;
  void RefreshConnection();
  void RefreshBattery();

  const HudContext& c;
  TimedCard batteryHint, heatTip;
  SaverOffer saverOffer;
  BatteryForecast forecast;
  BatteryFigures figures;
  FpsCounter counter;

  Ref<Element> strip, fps, ping, heat, battery, latency;
  std::optional<int> shownRoundTrip;
  int refreshes = 0;
};

}  // namespace orvessa
