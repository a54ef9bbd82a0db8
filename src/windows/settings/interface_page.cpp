/*
 * Builds the settings page for language, windows and text, the status strip, the game world and
 * the HUD layout. BuildInterfaceSettings adds everything from top to bottom, so the order of its
 * calls is the order on screen. Rows take their starting value from a store and write each change
 * straight back, so the page keeps no settings state of its own. The language goes through
 * LocalizationService instead of an InterfaceSettings field.
 */
#include <algorithm>

#include "data/languages/localization_service.h"
#include "settings/interface/interface_settings.h"
#include "settings/sound/game_audio_settings.h"
#include "windows/settings/page_builders.h"

namespace orvessa::settings_rows {
namespace {

using Interface = InterfaceSettings;

void BuildLanguageSettings(ToolkitUI::Parent page) {
  // The two lists run in parallel: the drop-down shows the names and reports an index, which then
  // picks the code.
  std::vector<std::string> names, codes;
  for (const InterfaceLanguage& language : LocalizationService::Languages()) {
    names.push_back(language.nativeName);
    codes.push_back(language.code);
  }
  const auto current = std::ranges::find(codes, L::Language());

  SettingsHeading(page, L::T("Язык"));
  const Ref<DropDown> field = page->Add<DropDown>(std::move(names));
  field->SetName("settings-language");
  field->AddClass("settings-select");
  // If the current language is missing from the list, the first entry is shown; setting it
  // silently keeps that from switching the language.
  field->SetSilently(current == codes.end() ? 0 : int(current - codes.begin()));
  // The codes are captured by copy because the handler outlives this function's local list.
  field->OnChange([codes](int index, int) {
    GameAudioSettings::Click();
    if (index >= 0 && index < std::ssize(codes)) LocalizationService::SetLanguage(codes[index]);
  });
  SettingsNote(page, L::T("Язык меняется сразу, без перезапуска игры."));
}

void AddStatusStripRows(ToolkitUI::Parent page) {
  SettingsHeading(page, L::T("Строка состояния"));
  StoredToggle(page, L::T("Показывать FPS"), "settings-show-fps", Interface::showFps,
               L::T("Среднее за секунду; колебания на 1 кадр не показываются, чтобы цифра не мельтешила."));
  StoredToggle(page, L::T("Показывать заряд батареи"), "settings-show-battery", Interface::showBattery,
               L::T("Нажатие на батарею показывает, на сколько хватит заряда."));
  StoredToggle(page, L::T("Показывать перегрев"), "settings-show-heat", Interface::showHeat,
               L::T("Красный огонь у батареи, пока телефон горячий; нажатие объясняет, что снижено. Защита от "
                    "перегрева работает и без значка."));
  // One list stands for two flags: bit 0 is showPing, the bars, and bit 1 is showLatency, the
  // milliseconds. Index 2 therefore clears showPing and sets showLatency, and reading back gives 1
  // * 2 + 0 = 2. The order of the choices must keep to these bits.
  SettingsSelect(page, {L::T("Связь с сервером"),
                        "settings-show-connection",
                        {L::T("Скрыта"), L::T("Деления"), L::T("Миллисекунды"), L::T("Деления и миллисекунды")},
                        [] { return Interface::showLatency() * 2 + Interface::showPing(); },
                        [](int index) {
                          Interface::showPing.Set(index & 1);
                          Interface::showLatency.Set(index & 2);
                        },
                        L::T("Деления — пять ступеней задержки до сервера, миллисекунды — точная задержка у края "
                             "экрана после батареи.")});
}

}  // namespace

void BuildInterfaceSettings(SettingsContext& context, ToolkitUI::Parent page) {
  BuildLanguageSettings(page);

  SettingsHeading(page, L::T("Окна и текст"));
  StoredSlider(page, L::T("Масштаб интерфейса"), "settings-interface-scale", Interface::interfaceScale);
  StoredSlider(page, L::T("Непрозрачность окон"), "settings-interface-opacity", Interface::interfaceOpacity);
  AddStatusStripRows(page);

  SettingsHeading(page, L::T("В мире"));
  BuildNameplateSettings(page);
  StoredToggle(page, L::T("Выпавшие предметы — моделями"), "settings-ground-item-models", Interface::groundItemModels,
               L::T("Выпавшие вещи лежат на земле своей моделью, без значка над ними. Список того, что рядом, остаётся "
                    "у быстрой панели. Без галочки — значок с названием."));

  SettingsHeading(page, L::T("Расположение интерфейса"));
  SettingsNote(
      page,
      L::T(
          "Перетащите персонажа, чат, группу, карту и кнопки туда, где удобно. Расположение сохраняется на телефоне."));
  // Without an editor hook the button stays on the page but is disabled.
  SettingsAction(context.toolkit, page, L::T("Настроить расположение"), context.openHudEditor,
                 {.name = "settings-hud-layout", .enabled = bool(context.openHudEditor)});
}

}  // namespace orvessa::settings_rows
