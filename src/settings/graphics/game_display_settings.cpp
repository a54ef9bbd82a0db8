/*
 * Keeps the picture adjustments in one state that is loaded from the preferences on first access.
 * A setter changes that state and calls Store, which writes the values to the preferences, raises
 * the revision and tells the listeners. Saving the preferences is a separate, delayed step that
 * FlushIfDue takes. The comparison switch lives outside the state and replaces only the effective
 * values.
 */
#include "settings/graphics/game_display_settings.h"

#include <algorithm>

#include "engine/engine.h"
#include "runtime/reset.h"
#include "settings/stored.h"

namespace orvessa {
namespace {

using Settings = GameDisplaySettings;
using Picture = Settings::Picture;

// Adjustments this close to zero count as none. Contrast and saturation have wider scales than the
// other fields, hence the larger limit.
constexpr float Neutral = 0.005f, NeutralPercent = 0.5f;

// Indexed by PicturePreset, so the rows follow its order, and Custom, the last value, has no row.
// The numbers follow the member order of Picture; the empty row takes its member defaults.
constexpr Picture Presets[] = {
    {},
    {0, 0, 0, 0, 1.8f, 1.1f, 0.45f, 0.35f, 0},
    {0, 15, 20, 0.1f, 1.3f, 1.05f, 0.8f, 0.6f, 0},
    {0.4f, 15, 15, 0.3f, 1.6f, 1.1f, 0.6f, 0.4f, 0},
    {-0.35f, -5, -10, 0.15f, 1.2f, 1, 0.8f, 0.8f, 0.45f},
};
constexpr Picture FirstRun{0, 0, 0, 0, 1.41f, 1.41f, 0.5f, 0, 0};

struct Field {
  float Picture::* member;
  StoredNumber stored;
};
constexpr Field FieldOf(float Picture::* member, std::string_view key, float lowest = 0, float highest = 1) {
  return {member, {key, FirstRun.*member, lowest, highest}};
}
// Needs an entry for every member of Picture: loading and storing walk this table, and Edit
// dereferences the entry it finds without a check.
constexpr Field Fields[] = {
    FieldOf(&Picture::exposure, "mobile.display.exposure", Settings::MinExposure, Settings::MaxExposure),
    FieldOf(&Picture::contrast, "mobile.display.contrast", Settings::MinContrast, Settings::MaxContrast),
    FieldOf(&Picture::saturation, "mobile.display.saturation", Settings::MinSaturation, Settings::MaxSaturation),
    FieldOf(&Picture::shadowDetail, "mobile.display.shadow-detail"),
    FieldOf(&Picture::ambient, "mobile.display.ambient", Settings::MinAmbient, Settings::MaxAmbient),
    FieldOf(&Picture::sun, "mobile.display.sun", Settings::MinSun, Settings::MaxSun),
    FieldOf(&Picture::shadowStrength, "mobile.display.shadow-strength"),
    FieldOf(&Picture::haze, "mobile.display.haze"),
    FieldOf(&Picture::warmth, "mobile.display.warmth"),
};
constexpr std::string_view PresetKey = "mobile.display.preset", VisionKey = "mobile.display.color-vision";
constexpr StoredFlag StoredCustomBacklight{"mobile.display.backlight-custom", true};
constexpr StoredNumber StoredBacklight{"mobile.display.backlight", Settings::FirstRunBacklight, Settings::MinBacklight,
                                       1};

// The initial values are those of a first run, and RestoreDefaults returns to them by assigning an
// empty State.
struct State {
  PicturePreset preset = PicturePreset::Custom;
  Picture picture = FirstRun;
  ColorVision colorVision = ColorVision::Normal;
  bool customBacklight = true;
  float backlight = Settings::FirstRunBacklight;
};

std::optional<State> loaded;
// The time of the last change that has not been saved; empty when nothing waits.
std::optional<double> unsavedSince;
bool compare = false;
int revision = 0;

State& Get() {
  if (loaded) return *loaded;
  AddRuntimeReset(Settings::Reset);
  State& state = loaded.emplace();
  // Without a stored preset it stays Custom, and the fields fall back to the FirstRun values.
  if (Prefs().Has(PresetKey)) state.preset = ReadChoice(PresetKey, PicturePreset::Standard, PicturePreset::Custom);
  for (const Field& field : Fields) state.picture.*field.member = field.stored();
  // A named preset takes its numbers from the table rather than from the stored fields, so a
  // changed table row applies at the next load.
  if (state.preset != PicturePreset::Custom) state.picture = Presets[int(state.preset)];
  state.colorVision = ReadChoice(VisionKey, ColorVision::Normal, ColorVision::Tritanopia);
  state.customBacklight = StoredCustomBacklight();
  state.backlight = StoredBacklight();
  return state;
}

// A change made before the engine exists is dated 0 and becomes due once the frame time reaches 1.
double Now() { return Engine::Exists() ? Engine::Current().frame.now : 0; }

void Announce() {
  ++revision;
  Settings::Changed().Raise();
}

void Store() {
  const State& state = Get();
  Prefs().Set(PresetKey, int(state.preset));
  for (const Field& field : Fields) Prefs().Set(field.stored.key, state.picture.*field.member);
  Prefs().Set(VisionKey, int(state.colorVision));
  Prefs().Set(StoredCustomBacklight.key, int(state.customBacklight));
  Prefs().Set(StoredBacklight.key, state.backlight);
  // Each change restarts the delay, so a slider in motion keeps postponing the save.
  unsavedSince = Now();
  Announce();
}

// Clamps and stores a value. True when it has changed.
bool Assign(float& place, float value, const StoredNumber& range) {
  value = Clamp(value, range.lowest, range.highest);
  // The tolerance is relative: around 50, differences up to 0.00005 are ignored. The negated form
  // also treats a NaN difference as no change.
  if (!(std::abs(value - place) > 1e-6f * std::max(std::abs(place), std::abs(value)))) return false;
  place = value;
  return true;
}

}  // namespace

PicturePreset Settings::Preset() { return Get().preset; }

const Picture& Settings::Current() { return Get().picture; }

ColorVision Settings::Vision() { return Get().colorVision; }

bool Settings::CustomBacklight() { return Get().customBacklight; }

float Settings::Backlight() { return Get().backlight; }

bool Settings::Compare() { return compare; }

void Settings::SetCompare(bool on) {
  // Compare can be switched on before Get has ever run, so the reset is registered here too.
  AddRuntimeReset(Reset);
  if (std::exchange(compare, on) != on) Announce();
}

const Picture& Settings::Effective() { return compare ? Presets[int(PicturePreset::Standard)] : Current(); }

ColorVision Settings::EffectiveVision() { return compare ? ColorVision::Normal : Vision(); }

// Shadow detail and warmth are compared without abs because their ranges start at 0. A contrast of
// 0.4 needs no pass, one of 0.6 does.
bool Settings::NeedsPostProcessing() {
  const Picture& picture = Effective();
  return std::abs(picture.exposure) > Neutral || std::abs(picture.contrast) > NeutralPercent ||
         std::abs(picture.saturation) > NeutralPercent || picture.shadowDetail > Neutral || picture.warmth > Neutral ||
         EffectiveVision() != ColorVision::Normal;
}

float Settings::WindowBrightness() { return CustomBacklight() ? Backlight() : -1; }

void Settings::SetPreset(PicturePreset value) {
  if (value == PicturePreset::Custom) return;
  Get().preset = value;
  Get().picture = Presets[int(value)];
  Store();
}

// Looks up the member's entry for its range. An exposure of 3 becomes 1; if it was 1 already,
// nothing is stored and a named preset stays. Otherwise the other members keep the preset's
// numbers as the start of the custom picture.
void Settings::Edit(float Picture::* member, float value) {
  if (!Assign(Get().picture.*member, value, std::ranges::find(Fields, member, &Field::member)->stored)) return;
  Get().preset = PicturePreset::Custom;
  Store();
}

void Settings::SetColorVision(ColorVision value) {
  if (std::exchange(Get().colorVision, value) != value) Store();
}

void Settings::SetCustomBacklight(bool value) {
  if (std::exchange(Get().customBacklight, value) != value) Store();
}

void Settings::SetBacklight(float value) {
  if (Assign(Get().backlight, value, StoredBacklight)) Store();
}

void Settings::RestoreDefaults() {
  Get() = {};
  Store();
}

int Settings::Revision() { return revision; }

// Never destroyed, so it stays usable while other static objects are torn down at exit.
Event<>& Settings::Changed() {
  static auto& event = *new Event<>;
  return event;
}

bool Settings::FlushIfDue(bool force) {
  // Force skips the delay, but without a waiting change there is still nothing to save.
  if (!unsavedSince || (!force && Now() - *unsavedSince < SaveDelaySeconds)) return false;
  unsavedSince.reset();
  Prefs().Save();
  return true;
}

// Leaves the revision as it is and raises no event; the next Get reads the preferences again.
void Settings::Reset() {
  loaded.reset();
  unsavedSince.reset();
  compare = false;
}

}  // namespace orvessa
