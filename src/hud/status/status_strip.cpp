/*
 * Builds the row of status groups and refreshes it once a second; the battery is read on every
 * second pass. Frames are counted separately by UpdateFpsCounter, and the refresh only shows its
 * latest result. Each refresh ends in ShowGroups, which applies the settings and hides what the
 * battery hint replaces, so the readings must be stored before it. The battery figures also feed
 * the forecast behind the hint and the offer of the battery saver.
 */
#include "hud/status/status_strip.h"

#include "engine/device/device.h"
#include "engine/ui/controls/text_style.h"
#include "protocol/localization.h"
#include "settings/interface/interface_settings.h"
#include "settings/power/thermal_governor.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 1, BatteryHintSeconds = 5, HeatTipSeconds = 10;
constexpr float BarHeights[] = {3, 4.5f, 6, 7.5f, 9};
constexpr int LeastFpsChange = 2, LeastBatteryFill = 8;
constexpr std::string_view Dash = "—";

Ref<Element> Part(ToolkitUI::Parent parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Box(parent, classes));
}

Ref<Element> StatusGroup(ToolkitUI::Parent strip, std::string_view name) {
  const Ref<Element> group = Part(strip, "hud-status-group");
  group->SetName(name);
  return group;
}

// A figure that changes while everything else stands still. Its first frame paints all characters that it can show,
// invisibly, so that no later frame has to add a glyph to the fonts' atlas or make room for a longer text.
class Figure final : public Label {
 public:
  Figure() : Label(Dash) {}

 private:
  void PaintContent(PaintContext& context) override {
    Label::PaintContent(context);
    // preparedScale starts at 0, so the first paint prepares the signs; later only a change of the
    // panel's scale does it again.
    if (std::exchange(preparedScale, PanelScale()) == PanelScale()) return;
    engine::TextBlock& signs = engine::TextBlock::Scratch();
    signs.LayOut(Engine::Current().fonts, L::F("{0} мс", Concat("0123456789%", Dash)),
                 ui::FormatOf(ResolvedStyle(), preparedScale));
    signs.Paint(context.painter, {.color = Transparent});
  }

  float preparedScale = 0;
};

void AddFigure(ToolkitUI::Parent group, std::string_view name) {
  const Ref<Figure> figure = ToolkitUI::Ignored(group->Add<Figure>());
  figure->SetName(name);
  figure->AddClass(name);
}

void SetQuality(const Ref<Element>& group, Quality quality) {
  // An unknown quality matches none of these and leaves the group without any of the three
  // classes.
  group->ToggleClass("status-good", quality == Quality::Good);
  group->ToggleClass("status-fair", quality == Quality::Fair);
  group->ToggleClass("status-poor", quality == Quality::Poor);
}

}  // namespace

StatusStrip::StatusStrip(const HudContext& context)
    : c(context),
      batteryHint(c.client.clock, "hud-battery-hint", BatteryHintSeconds),
      heatTip(c.client.clock, "hud-heat-tip", HeatTipSeconds),
      saverOffer(c) {
  // The hint takes the place of two groups, so they must change as soon as it opens or closes, not
  // at the next refresh.
  batteryHint.visibilityChanged = [this] { ShowGroups(); };
}

void StatusStrip::BuildStatusStrip(ToolkitUI::Parent layer) {
  strip = Part(layer, "hud-status");
  strip->SetName("hud-status");
  fps = StatusGroup(strip, "hud-status-fps");
  fps->Add<ToolkitGlyph>("gauge");
  AddFigure(fps, "hud-fps");
  ping = StatusGroup(strip, "hud-status-ping");
  for (const float height : BarHeights) Part(ping, "hud-ping-bar")->Set(style::Height, height);
  latency = StatusGroup(strip, "hud-status-latency");
  AddFigure(latency, "hud-ping-ms");
  heat = StatusGroup(strip, "hud-status-heat");
  heat->Add<ToolkitGlyph>("fire");
  BuildBattery();
  BuildHeatTip();
  saverOffer.Build(strip);

  // The new latency label starts with a dash. Without the reset an unchanged round trip would
  // count as already shown and the dash would stay.
  shownRoundTrip.reset();
  // Zero makes the refresh below read the battery at once.
  refreshes = 0;
  Refresh();
  batteryHint.Resume();
  heatTip.Resume();
  strip->Every(RefreshSeconds, [this] { Refresh(); }, RefreshSeconds);
}

void StatusStrip::BuildBattery() {
  batteryHint.Build(strip);
  batteryHint.fill = [this, value = batteryHint.AddLine("value")] {
    value->SetText(BatteryHintText(forecast, c.Now()));
  };
  battery = StatusGroup(strip, "hud-status-battery");
  Part(Part(battery, "hud-battery-cell"), "hud-battery-fill");
  Part(battery, "hud-battery-nub");
  AddFigure(battery, "hud-battery-percent");
  battery->Add<ToolkitGlyph>("bolt")->AddClass("hud-battery-bolt");
  batteryHint.ToggleBy(battery);
}

void StatusStrip::BuildHeatTip() {
  heatTip.Build(strip);
  const Ref<Label> title = heatTip.AddLine("title"), text = heatTip.AddLine("text"), advice = heatTip.AddLine("advice");
  heatTip.fill = [title, text, advice] {
    const HeatTip tip = HeatTipText();
    title->SetText(tip.title);
    text->SetText(tip.text);
    advice->SetText(tip.advice);
    advice->Show(!tip.advice.empty());
  };
  heatTip.ToggleBy(heat);
}

void StatusStrip::Refresh() {
  // Under a window only the battery is still watched.
  if (strip->IsVisible()) {
    ShowFps();
    RefreshConnection();
  }
  // The counter passes 0, 2, 4, so the battery is read every two seconds; the passes between use
  // the stored figures.
  if (refreshes++ % 2 == 0) RefreshBattery();
  if (heatTip.IsOpen()) heatTip.fill();
  saverOffer.Refresh(figures);
  ShowGroups();
}

void StatusStrip::ShowGroups() const {
  // An open hint fills the strip by itself, so the strip is not empty even when no group is shown.
  bool empty = !batteryHint.IsSeen();
  const auto show = [&empty](const Ref<Element>& group, bool shown) {
    group->Show(shown);
    empty &= !shown;
  };
  // The battery's hint stands in the place of the first two.
  show(fps, InterfaceSettings::showFps() && !batteryHint.IsSeen());
  show(ping, InterfaceSettings::showPing() && !batteryHint.IsSeen());
  show(latency, InterfaceSettings::showLatency());
  show(heat, InterfaceSettings::showHeat() && ThermalGovernor::Level() >= 1);
  show(battery, InterfaceSettings::showBattery() && figures.level >= 0);
  strip->ToggleClass("empty", empty);
}

void StatusStrip::RefreshConnection() {
  const GameSession* session = c.client.session.get();
  const int roundTrip = session ? session->RoundTripMilliseconds() : -1;
  // No session counts as unstable with a round trip of -1: no lit bars and poor quality, while the
  // latency has a dash and no rating.
  const Signal signal = SignalOf(roundTrip, !session || session->ConnectionUnstable());
  for (int i = 0; i < ping->Count(); ++i) ping->Child(i)->ToggleClass("lit", i < signal.bars);
  SetQuality(ping, signal.quality);
  SetQuality(latency, roundTrip < 0 ? Quality::Unknown : signal.quality);
  if (std::exchange(shownRoundTrip, roundTrip) != roundTrip)
    latency->Find<Label>()->SetText(roundTrip < 0 ? std::string(Dash) : L::F("{0} мс", roundTrip));
}

void StatusStrip::RefreshBattery() {
  const auto& power = c.engine.device.power;
  figures = power ? power->Battery() : BatteryFigures{};
  forecast.Sample(c.Now(), figures);
  // Without a reading the old texts may stay, since ShowGroups hides the group.
  if (figures.level < 0) return;
  const int batteryPercent = RoundTo<int>(std::min(figures.level, 1.f) * 100);
  // A charge of 3% still gets a fill of 8%, which keeps it visible; the text says 3%.
  battery->Find(".hud-battery-fill")->Set(style::Width, Percent(float(std::max(batteryPercent, LeastBatteryFill))));
  battery->Find<Label>()->SetText(Concat(batteryPercent, '%'));
  battery->Find(".hud-battery-bolt")->Show(figures.status == BatteryStatus::Charging);
  SetQuality(battery, BatteryQuality(batteryPercent));
}

void StatusStrip::UpdateFpsCounter() {
  const int before = counter.displayed;
  // The count starts at -1, so the first frame raises it to 0 and the && skips its time as well.
  if (!c.client.InWorld() || c.client.applicationPaused || !c.engine.HasFocus() || !InterfaceSettings::showFps()) {
    // Also clears the displayed figure, so a dash stands until a full second has been measured
    // again.
    counter = {};
  } else if (++counter.frames > 0 && (counter.elapsed += c.engine.frame.delta) >= 1) {
    const int measured = RoundTo<int>(counter.frames / counter.elapsed);
    // With 60 displayed, a measured 59 leaves 60 standing and 58 replaces it. Counting goes on
    // from 0 here, because no pause came between.
    counter = {0, 0, before < 0 || std::abs(measured - before) >= LeastFpsChange ? measured : before};
  }
}

void StatusStrip::ShowFps() const {
  fps->Find<Label>()->SetText(counter.displayed < 0 ? std::string(Dash) : Concat(counter.displayed));
  SetQuality(fps, FpsQuality(counter.displayed, c.engine.targetFrameRate));
}

}  // namespace orvessa
