/*
 * Decides from each battery reading whether to offer the battery saver, and runs the card that
 * asks. Build must come before the first Refresh, since the card writes into a title made there.
 * Accepting switches the saver on; refusing or letting the card run out stores the time and
 * battery level, from which the policy judges whether the refusal still holds.
 */
#include "hud/status/saver_offer.h"

#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "runtime/preferences.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/battery_saver_policy.h"

namespace orvessa {
namespace {

constexpr std::string_view DeclinedAtKey = "mobile.battery-saver.declined-at";
constexpr std::string_view DeclinedLevelKey = "mobile.battery-saver.declined-level";

}  // namespace

SaverOffer::SaverOffer(const HudContext& context)
    : c(context), card(context.client.clock, "hud-saver-offer", BatterySaverPolicy::PromptSeconds) {
  card.ranOut = [this] { DeclineSaverOffer(); };
  card.fill = [this] {
    // A level of 0.15 reads as 15%; a negative one is unknown and gets a title without a number.
    title->SetText(level < 0 ? L::T("Батарея садится") : L::F("Заряд батареи {0}%", RoundTo<int>(level * 100)));
  };
}

void SaverOffer::Build(ToolkitUI::Parent strip) {
  const Ref<Element> box = card.Build(strip);
  title = card.AddLine("title");
  card.AddLine("text",
               L::T("Включить экономию батареи? 30 FPS, разрешение 3D 70 %, без теней, эффекты навыков только "
                    "свои. Ваши настройки графики сохранятся: выключить можно в Настройки → Батарея и нагрев."));
  const Ref<Element> actions = ToolkitUI::Box(box, "row hud-saver-offer-actions");
  const auto accept = [this] {
    card.Close();
    GameGraphicsSettings::SetBatterySaver(true);
  };
  const auto decline = [this] {
    DeclineSaverOffer();
    card.Close();
  };
  ToolkitUI::HudButton(actions, L::T("Принять"), accept,
                       {.kind = ButtonKind::Accept, .classes = "hud-saver-offer-accept"});
  ToolkitUI::HudButton(actions, L::T("Отказаться"), decline,
                       {.kind = ButtonKind::Decline, .classes = "hud-saver-offer-decline"});
  card.Resume();
}

void SaverOffer::Refresh(const BatteryFigures& battery) {
  level = battery.level;
  charging = battery.status == BatteryStatus::Charging || battery.status == BatteryStatus::Full;
  // An open card closes too once the policy no longer wants it; the conditions below only hold
  // back opening.
  if (!Wanted()) return card.Close();
  if (!card.IsOpen() && c.client.InWorld() && !c.ui.open.CoversWorld() && !c.hud.Editing() &&
      !GamePerformance::IsRecording())
    card.Open();
}

bool SaverOffer::Wanted() {
  const bool declined = BatterySaverPolicy::DeclineHolds(ParseDouble(Prefs().GetText(DeclinedAtKey)).value_or(0),
                                                         Prefs().GetFloat(DeclinedLevelKey, -1),
                                                         double(ToUnix(c.client.clock.Utc())), level, charging);
  // A refusal that no longer holds is forgotten for good. The Has check keeps the preferences from
  // being saved each second.
  if (!declined && Prefs().Has(DeclinedAtKey)) {
    Prefs().Remove(DeclinedAtKey);
    Prefs().Remove(DeclinedLevelKey);
    Prefs().Save();
  }
  return BatterySaverPolicy::ShouldOffer(level, charging, GameGraphicsSettings::BatterySaver(), declined);
}

void SaverOffer::DeclineSaverOffer() const {
  // The time is stored as text, in the form that Wanted parses back.
  Prefs().Set(DeclinedAtKey, Concat(ToUnix(c.client.clock.Utc())));
  Prefs().Set(DeclinedLevelKey, level);
  Prefs().Save();
}

}  // namespace orvessa
