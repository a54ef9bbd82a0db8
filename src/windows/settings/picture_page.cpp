/*
 * Builds the page for the picture: profile, light, colour, eye comfort and backlight. Most rows
 * hang on one SyncedPage, because they affect each other: moving a slider can change the profile,
 * and choosing a profile changes the sliders. A change goes through a setter of
 * GameDisplaySettings, after which the registered refreshes read the store again. The rows
 * therefore show what the store accepted, not what was pressed. The compare button stands apart
 * and only switches the comparison while it is held.
 */
#include "engine/device/device.h"
#include "settings/graphics/game_display_settings.h"
#include "windows/settings/page_builders.h"

namespace orvessa::settings_rows {
namespace {

using Display = GameDisplaySettings;
using Picture = Display::Picture;

// Smaller values would round to 0% in Percent, so the caption says "off" instead: 0.004 is shown
// as off, 0.006 as 1%.
constexpr float LeastWarmthShown = 0.005f;

// Custom is not a set of values that could be applied, so choosing it leaves the store alone. The
// synced row then shows the store's actual profile again.
void ChoosePreset(PicturePreset preset) {
  if (preset != PicturePreset::Custom) Display::SetPreset(preset);
}

// Describes one slider's link to the store: the value is read through the member pointer from the
// current picture, but written through the setter. The order of the fields matters to the brace
// lists below.
struct PictureValue {
  float Picture::* field;
  void (*set)(float);
  float minimum, maximum;
};

void AddSlider(const SyncedPage& rows, std::string title, std::string_view name, PictureValue value,
               std::function<std::string(float)> format = Percent) {
  // Two links are made here: Synced makes a change of this slider refresh the other rows, and
  // sync.Add makes changes of the others refresh this one. Leaving out either would let the page
  // show stale values.
  rows.sync.Add(DisplaySlider(
      rows.page,
      rows.Synced(SliderRow{std::move(title), Concat("settings-display-", name), value.minimum, value.maximum,
                            [value] { return Display::Current().*value.field; }, std::move(format), value.set})));
}

// The comparison ends with the press, however that ends.
void AddCompareButton(ToolkitUI& toolkit, ToolkitUI::Parent page) {
  // The press action is empty because the work is done by the pointer handlers, which also need
  // the moment the press begins.
  const Ref<ui::Button> button = SettingsAction(toolkit, page, L::T("Удерживайте, чтобы сравнить с исходной"), [] {},
                                                {.name = "settings-display-compare"});
  // One press can end in several of these events, such as a release followed by a leave, so
  // stopping must tolerate being repeated.
  const auto stop = [] { Display::SetCompare(false); };
  button->On<PointerDown>([] { Display::SetCompare(true); }, Phase::TrickleDown);
  button->On<PointerUp>(stop, Phase::TrickleDown);
  button->On<PointerCancel>(stop);
  button->On<PointerLeave>(stop);
  // If the page is torn down while the finger is still down, the button may get no release; this
  // keeps the comparison from staying on.
  button->On<Detached>(stop);
}

void AddLightRows(const SyncedPage& rows) {
  const Ref<Element>& page = rows.page;
  SettingsHeading(page, L::T("Освещение мира"));
  SettingsNote(page, L::T("Эти параметры меняют только свет сцены и не влияют на частоту кадров."));
  AddSlider(rows, L::T("Освещённость теней"), "ambient",
            {&Picture::ambient, Display::SetAmbient, Display::MinAmbient, Display::MaxAmbient});
  SettingsNote(
      page,
      L::T("Главная настройка против затемнений: поднимает свет на теневых сторонах персонажей, построек и земли."));
  AddSlider(rows, L::T("Солнечный свет"), "sun", {&Picture::sun, Display::SetSun, Display::MinSun, Display::MaxSun});
  AddSlider(rows, L::T("Глубина теней"), "shadow-strength",
            {&Picture::shadowStrength, Display::SetShadowStrength, 0, 1});
  SettingsNote(page, L::T("Насколько тёмные тени от солнца. Работает, когда тени включены во вкладке «Графика»."));
  AddSlider(rows, L::T("Дымка и туман"), "haze", {&Picture::haze, Display::SetHaze, 0, 1});
  SettingsNote(page, L::T("Меньше — даль видна чище. Лёгкий туман у края прорисовки остаётся, чтобы не было видно, где "
                          "обрывается мир."));
}

void AddColourRows(const SyncedPage& rows) {
  const Ref<Element>& page = rows.page;
  SettingsHeading(page, L::T("Яркость и цвет"));
  SettingsNote(page, L::T("Пока все значения в нуле, цветокоррекция выключена. Любое изменение добавляет один проход "
                          "постобработки: на слабых телефонах это 1–2 FPS."));
  // Exposure is stored in small fractions, so the caption is scaled by 100: 0.25 reads "+25".
  // Contrast and saturation below pass their values to Signed unscaled.
  AddSlider(rows, L::T("Яркость"), "exposure",
            {&Picture::exposure, Display::SetExposure, Display::MinExposure, Display::MaxExposure},
            [](float stops) { return Signed(stops * 100); });
  AddSlider(rows, L::T("Детали в тенях"), "shadow-detail", {&Picture::shadowDetail, Display::SetShadowDetail, 0, 1});
  SettingsNote(page, L::T("Осветляет тёмные и средние тона, не пересвечивая светлые. Мягче, чем яркость."));
  AddSlider(rows, L::T("Контраст"), "contrast",
            {&Picture::contrast, Display::SetContrast, Display::MinContrast, Display::MaxContrast}, Signed);
  AddSlider(rows, L::T("Насыщенность"), "saturation",
            {&Picture::saturation, Display::SetSaturation, Display::MinSaturation, Display::MaxSaturation}, Signed);
}

void AddComfortRows(const SyncedPage& rows) {
  SettingsHeading(rows.page, L::T("Комфорт для глаз"));
  AddSlider(rows, L::T("Режим отдыха глаз"), "warmth", {&Picture::warmth, Display::SetWarmth, 0, 1},
            [](float warmth) { return warmth < LeastWarmthShown ? L::T("Выкл.") : Percent(warmth); });
  SettingsNote(rows.page, L::T("Тёплый фильтр убирает часть синего света из игрового мира — меньше устают глаза "
                               "вечером. Интерфейс не меняется."));
  // Labels match the enumeration by position alone, so a new member needs its label at the same
  // place.
  rows.Select(
      L::T("Цветовое зрение"), "settings-display-color-vision",
      {L::T("Обычное"), L::T("Протанопия (красный)"), L::T("Дейтеранопия (зелёный)"), L::T("Тританопия (синий)")},
      Display::Vision, Display::SetColorVision,
      L::T("Перераспределяет цвета, которые сложно различать, — легче отличать полоски HP и MP, эффекты и метки. Не "
           "зависит от профиля."));
}

void AddBacklightRows(const SyncedPage& rows, const DeviceFacts& facts) {
  SettingsHeading(rows.page, L::T("Подсветка экрана"));
  rows.Toggle(L::T("Своя яркость подсветки в игре"), "settings-display-backlight-custom", Display::CustomBacklight,
              Display::SetCustomBacklight,
              L::T("Действует, только пока игра на экране. Системная яркость телефона не меняется."));
  // Disables the slider's whole block, caption included, while the custom backlight is off.
  // Capturing rows by reference is fine only because DisplaySlider calls this before it returns
  // and does not keep it.
  const auto followSwitch = [&rows](const Ref<Slider>& slider) {
    const Refresh enable = [slider] { slider->Parent()->SetEnabled(Display::CustomBacklight()); };
    // Sets the state for the first display; the registration below covers later changes, such as
    // pressing the toggle above.
    enable();
    rows.sync.Add(enable);
  };
  rows.sync.Add(DisplaySlider(
      rows.page,
      rows.Synced(SliderRow{L::T("Яркость подсветки"), "settings-display-backlight", Display::MinBacklight, 1,
                            Display::Backlight, Percent, Display::SetBacklight}),
      followSwitch));
  if (!facts.isPhone) SettingsNote(rows.page, L::T("Подсветка регулируется только на телефоне."));
}

}  // namespace

void BuildDisplaySettings(SettingsContext& context, ToolkitUI::Parent page) {
  const SyncedPage rows(page);
  SettingsHeading(page, L::T("Профиль изображения"));
  // The index is cast to PicturePreset, so the third label calls ChoosePreset(PicturePreset(2)).
  rows.Select(
      L::T("Профиль"), "settings-display-preset",
      {L::T("Стандарт"), L::T("Без затемнений"), L::T("Чётко и сочно"), L::T("Яркое солнце"), L::T("Ночь"),
       L::T("Свой")},
      Display::Preset, ChoosePreset,
      L::T("«Без затемнений» осветляет тени, ослабляет дымку и не снижает FPS. «Яркое солнце» — для игры на улице, "
           "«Ночь» — тёплая и приглушённая картинка. Изменение любого ползунка ниже переключает профиль на «Свой»."));
  AddCompareButton(context.toolkit, page);
  AddLightRows(rows);
  AddColourRows(rows);
  AddComfortRows(rows);
  AddBacklightRows(rows, context.device.facts);
  SettingsAction(context.toolkit, page, L::T("Сбросить настройки изображения"), Display::RestoreDefaults,
                 {.name = "settings-display-reset"});
}

}  // namespace orvessa::settings_rows
