#include "settings/controls/movement_click_settings.h"

#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr std::string_view ColorKey = "mobile.click-marker.color";

struct Glow {
  const char* title;
  Color color;
};
constexpr std::array<Glow, MovementClickSettings::ColorCount> Palette{{
    {L::N("Синий"), {0.3f, 0.6f, 1}},
    {L::N("Голубой"), {0.35f, 0.9f, 1}},
    {L::N("Зелёный"), {0.35f, 1, 0.5f}},
    {L::N("Золотой"), {1, 0.78f, 0.3f}},
    {L::N("Красный"), {1, 0.35f, 0.3f}},
    {L::N("Фиолетовый"), {0.75f, 0.45f, 1}},
    {L::N("Белый"), {0.9f, 0.95f, 1}},
}};

}  // namespace

int MovementClickSettings::ColorIndex() { return Clamp(Prefs().GetInt(ColorKey), 0, ColorCount - 1); }

void MovementClickSettings::SetColor(int index) {
  Prefs().Set(ColorKey, Clamp(index, 0, ColorCount - 1));
  Prefs().Save();
}

Color MovementClickSettings::GlowColor() { return Palette[ColorIndex()].color; }

std::string MovementClickSettings::ColorTitle(int index) {
  return L::T(Palette[std::min(std::size_t(index), Palette.size() - 1)].title);
}

void MovementClickSettings::RestoreDefaults() {
  for (const std::string_view key : {enabled.key, beam.key, halo.key, spin.key, distanceScale.key, tintSymbol.key,
                                     size.key, beamHeight.key, brightness.key, ColorKey})
    Prefs().Remove(key);
  Prefs().Save();
}

}  // namespace orvessa
