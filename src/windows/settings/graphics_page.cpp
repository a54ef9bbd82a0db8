/*
 * Builds the graphics and power pages and the row for nameplates. Most rows are given a function
 * that reads the setting and one that changes it, instead of a fixed value, because settings here
 * affect each other: a preset changes several of them, and changing one of them turns the preset
 * into Custom. Lists of numbers are translated between a position in the row and the value behind
 * it by small helpers. The device notes only display facts and change nothing.
 */
#include <algorithm>

#include "engine/device/device.h"
#include "engine/render/texture_format.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/screen_settings.h"
#include "settings/power/thermal_governor.h"
#include "windows/settings/page_builders.h"

namespace orvessa::settings_rows {
namespace {

using Graphics = GameGraphicsSettings;

// `before` is taken by value and doubles as the result, so entries passed in stay in front:
// {"Авто"} with the values 10 and 20 gives "Авто", "10", "20".
std::vector<std::string> Numbers(std::span<const int> values, std::vector<std::string> before = {}) {
  for (const int value : values) before.push_back(Concat(value));
  return before;
}

// Returns -1 if the value is not in the list.
int IndexIn(std::span<const int> values, int value) {
  // The position is counted from 0, and the -1 for a missing value is relied on by the character
  // limit row, which adds 1 to it.
  const auto found = std::ranges::find(values, value);
  return found == values.end() ? -1 : int(found - values.begin());
}

// Custom cannot be chosen: it results from a change of a single setting.
void ChoosePreset(GraphicsPreset preset) {
  // The title for Custom must still be in the list, since Graphics::Preset can report it. Picking
  // that entry leaves all settings as they are.
  if (preset != GraphicsPreset::Custom) Graphics::SetPreset(preset);
}

void AddQualityRows(const SyncedPage& rows) {
  SettingsHeading(rows.page, L::T("Профиль качества"));
  // A title carries no value of its own; its position alone ties it to a GraphicsPreset. Titles
  // and enum values therefore have to be kept in the same order, here and in the other lists of
  // this kind.
  rows.Select(L::T("Профиль"), "settings-graphics-preset",
              {L::T("Авто (по устройству)"), L::T("Низкий"), L::T("Средний"), L::T("Высокий"), L::T("Свой")},
              Graphics::Preset, ChoosePreset,
              L::T("Авто подбирает профиль по памяти и видеочипу телефона. Изменение любого параметра ниже переключает "
                   "профиль на «Свой»."));

  SettingsHeading(rows.page, L::T("Разрешение и сглаживание"));
  // The bare percentages contain no words, so they do not go through L::T.
  rows.Select(L::T("Разрешение 3D-сцены"), "settings-graphics-resolution",
              {L::T("Авто (адаптивно)"), L::T("100 % экрана"), "85 %", "70 %", "55 %"}, Graphics::Resolution,
              Graphics::SetResolution,
              L::T("Авто снижает разрешение 3D-сцены, когда не успевает видеочип, и возвращает его обратно. Интерфейс "
                   "всегда в разрешении экрана."));
  rows.Toggle(L::T("Сглаживание краёв (MSAA 2x)"), "settings-graphics-msaa", Graphics::Msaa, Graphics::SetMsaa,
              L::T("Убирает «лесенку» на краях; на слабых телефонах отключение добавляет несколько FPS."));
  rows.Toggle(L::T("Анизотропная фильтрация"), "settings-graphics-aniso", Graphics::Anisotropic,
              Graphics::SetAnisotropic,
              L::T("Чёткая земля под острым углом. Применяется к новым загружаемым текстурам."));
}

void AddWorldRows(const SyncedPage& rows) {
  SettingsHeading(rows.page, L::T("Мир"));
  // The metres in the titles are plain text and are not read from the settings. If the distances
  // behind Graphics::Distance change, these titles must be changed by hand.
  rows.Select(L::T("Дальность прорисовки"), "settings-graphics-distance",
              {L::T("Авто (по устройству)"), L::T("Близко · 128 м"), L::T("Средне · 288 м"), L::T("Далеко · 512 м")},
              Graphics::Distance, Graphics::SetDistance,
              L::T("Дальше — больше земли и построек в памяти. На телефонах с 3–4 ГБ памяти далёкая прорисовка может "
                   "вызывать перезагрузку областей."));
  // This list starts with the highest quality, whereas shadows and weather start with "off". The
  // first position does not mean the cheapest choice everywhere on the page.
  rows.Select(L::T("Качество текстур"), "settings-graphics-textures",
              {L::T("Высокое"), L::T("Среднее"), L::T("Низкое")}, Graphics::Textures, Graphics::SetTextures,
              L::T("Среднее уменьшает память текстур в 4 раза, низкое — в 16. Уже загруженные области меняются при "
                   "следующей подгрузке."));
  rows.Select(L::T("Тени"), "settings-graphics-shadows",
              {L::T("Выключены"), L::T("Рядом с персонажем"), L::T("Далеко")}, Graphics::Shadows, Graphics::SetShadows,
              L::T("Тени от солнца заметно нагружают графический процессор."));
  rows.Select(L::T("Подгрузка мира"), "settings-graphics-streaming",
              {L::T("Плавный кадр"), L::T("Баланс"), L::T("Быстрее")}, Graphics::Streaming, Graphics::SetStreaming,
              L::T("Быстрее — области и персонажи появляются раньше, но возможны короткие рывки."));
  rows.Toggle(L::T("Облака"), "settings-graphics-clouds", Graphics::Clouds, Graphics::SetClouds,
              L::T("Плывущие облака на небе и их тени, бегущие по земле. Тени отключаются в режиме экономии батареи."));
  rows.Toggle(L::T("Ореолы света"), "settings-graphics-glows", Graphics::Glows, Graphics::SetGlows,
              L::T("Мягкое свечение вокруг костров, факелов, жаровен, магии и заточенного оружия. Ярче ночью и в "
                   "подземельях. Отключается в режиме экономии батареи."));
  rows.Toggle(
      L::T("Смена дня и ночи"), "settings-graphics-daynight", Graphics::DayNight, Graphics::SetDayNight,
      L::T("Солнце, луна, звёзды и освещение идут по игровым часам сервера: ночь с 00:00 до 06:00. FPS не меняется."));
  rows.Toggle(L::T("Небесные тела"), "settings-graphics-sky-bodies", Graphics::SkyBodies, Graphics::SetSkyBodies,
              L::T("Двойная звезда с живой плазмой вместо солнца, газовый гигант с кольцами и ледяная луна плывут по "
                   "небу. Почти не влияет на FPS."));
  rows.Select(L::T("Погода"), "settings-graphics-weather", {L::T("Выключена"), L::T("Простая"), L::T("Полная")},
              Graphics::Weather, Graphics::SetWeather,
              L::T("Дождь с лужами и грозой, снег на севере и пылинки в воздухе. Простая — меньше частиц и без кругов "
                   "на лужах. Отключается в режиме экономии батареи и при перегреве."));
}

void AddCharacterRows(const SyncedPage& rows) {
  SettingsHeading(rows.page, L::T("Персонажи и эффекты"));
  // "Авто" takes position 0 and is stored as a limit of 0, so the numbers are shifted by one:
  // CharacterLimits[0] is at position 1, and choosing position 3 sets CharacterLimits[2]. A limit
  // that is not in the list gives -1 + 1 = 0 and is shown as "Авто".
  rows.Select({L::T("Персонажей на экране"), "settings-graphics-characters",
               Numbers(Graphics::CharacterLimits, {L::T("Авто")}),
               [] { return IndexIn(Graphics::CharacterLimits, Graphics::CharacterLimit()) + 1; },
               [](int index) { Graphics::SetCharacterLimit(index == 0 ? 0 : Graphics::CharacterLimits[index - 1]); }});
  // There is no automatic entry here, so the position in the row equals the index in
  // AnimationDetailLimits, with no shift in either direction.
  rows.Select({L::T("Полная анимация ближайших"), "settings-graphics-animation",
               Numbers(Graphics::AnimationDetailLimits),
               [] { return IndexIn(Graphics::AnimationDetailLimits, Graphics::AnimationDetail()); },
               [](int index) { Graphics::SetAnimationDetail(Graphics::AnimationDetailLimits[index]); },
               L::T("Остальные персонажи анимируются реже: 5–10 раз в секунду.")});
  rows.Select(L::T("Эффекты навыков"), "settings-graphics-effects",
              {L::T("Все"), L::T("Только мои и по мне"), L::T("Выключены")}, Graphics::Effects, Graphics::SetEffects);
}

void AddDeviceNotes(ToolkitUI::Parent page, const DeviceFacts& facts) {
  std::string rates;
  // The separator goes in front of each rate except the first: 60, 90 and 120 become "60 / 90 /
  // 120".
  for (const int rate : Graphics::SupportedRefreshRates()) rates += Concat(rates.empty() ? "" : " / ", rate);
  // If no list of supported rates is available, the note falls back to the screen's current rate,
  // so the text never has a gap.
  if (rates.empty()) rates = Concat(Graphics::ScreenRefreshRate());

  SettingsHeading(page, L::T("Устройство"));
  // The sentence is translated as a whole with its placeholders, and the figures are put in
  // afterwards, so a translation can place them in another order.
  SettingsNote(page, L::F("Экран: {0} × {1}, {2} Гц", facts.width, facts.height, rates));
  SettingsNote(page, L::F("Графика: {0} ({1})", facts.gpu, facts.graphicsApi));
  // One format decides the word: a device that lists Astc6x6 is shown as "ASTC", any other as
  // "ETC2".
  SettingsNote(page, L::F("Память: {0} МБ · текстуры {1}", facts.memoryMb,
                          facts.textures.contains(TextureFormat::Astc6x6) ? "ASTC" : "ETC2"));
}

ChoiceRow FrameRateRow() {
  // The list is fetched once and copied into both functions below. They run after this function
  // has returned, and their positions must refer to the same list the titles were made from.
  const std::vector<int> rates = Graphics::FrameRateChoices();
  ChoiceRow row{.name = "settings-fps"};
  for (const int rate : rates) {
    // Only 30 and 60 have a described title; another rate, such as 90, is shown as "90 FPS".
    row.choices.push_back(rate == 30   ? L::T("30 FPS · экономия")
                          : rate == 60 ? L::T("60 FPS · плавность")
                                       : L::F("{0} FPS", rate));
  }
  row.current = [rates] {
    // Picks the highest choice that does not exceed the current rate, which requires the rates to
    // be in ascending order. With 30, 60 and 90, a rate of 60 finds 90 at index 2 and gives 1; 75
    // gives 1 as well. A rate of 20 would give -1, which max raises to 0.
    return std::max(0, int(std::ranges::upper_bound(rates, Graphics::FrameRate()) - rates.begin()) - 1);
  };
  row.changed = [rates](int index) { Graphics::SetFrameRate(rates[index]); };
  return row;
}

}  // namespace

void BuildGraphicsSettings(SettingsContext& context, ToolkitUI::Parent page) {
  // One SyncedPage serves all three groups, so the preset row and the single settings it
  // influences belong to the same set.
  const SyncedPage rows(page);
  AddQualityRows(rows);
  AddWorldRows(rows);
  AddCharacterRows(rows);
  AddDeviceNotes(page, context.device.facts);
  SettingsAction(context.toolkit, page, L::T("Сбросить настройки графики"), Graphics::RestoreDefaults,
                 {.name = "settings-graphics-reset"});
}

void BuildPowerSettings(SettingsContext& context, ToolkitUI::Parent page) {
  const SyncedPage rows(page);
  SettingsHeading(page, L::T("Частота кадров"));
  // This row is assembled by hand, so it needs both steps here: Synced prepares the row, and
  // sync.Add registers the finished element.
  rows.sync.Add(SettingsChoice(page, rows.Synced(FrameRateRow())));
  SettingsNote(page, L::T("Лимит задаёт максимальную частоту кадров. Реальная частота зависит от устройства и сцены."));
  rows.Toggle(
      L::T("Защита от перегрева"), "settings-graphics-thermal", ThermalGovernor::Enabled, ThermalGovernor::SetEnabled,
      L::T("Когда телефон нагревается, игра сама снижает лимит FPS, детализацию анимации и число персонажей, а после "
           "остывания возвращает настройки. Иначе телефон сбрасывает частоты процессора, и FPS падает сильнее."));
  // The figures in this hint and the next are plain text. Whoever changes the limits of the
  // battery or idle mode has to adapt them here too.
  rows.Toggle(L::T("Экономия батареи"), "settings-graphics-battery-saver", Graphics::BatterySaver,
              Graphics::SetBatterySaver,
              L::T("30 FPS, разрешение 3D 70 %, без теней и MSAA, эффекты навыков — только свои и по вам, полная "
                   "анимация у 16 ближайших. Настройки графики не меняются и вернутся, когда режим выключен. При "
                   "заряде 30 % игра предложит включить его сама."));
  rows.Toggle(L::T("Снижать FPS в простое"), "settings-graphics-idle-fps", Graphics::IdleSaver, Graphics::SetIdleSaver,
              L::T("Если 20 секунд нет касаний, а персонаж стоит и не в бою — 20 FPS; пока открыта шторка уведомлений "
                   "— 15 FPS. Любое касание сразу возвращает обычную частоту."));

  SettingsHeading(page, L::T("Экран"));
  // The toggle gets the value at the time of building, not a function to read it, so it does not
  // follow a change made elsewhere while the page is open.
  SettingsToggle(page, {L::T("Не гасить экран во время игры"), "settings-keep-awake", ScreenSettings::keepScreenAwake(),
                        [&device = context.device](bool on) {
                          // The setting is stored first because Apply receives only the device and
                          // not the new value; in the reverse order it would work with the old
                          // one.
                          ScreenSettings::keepScreenAwake.Set(on);
                          ScreenSettings::Apply(device);
                        }});
}

// This function adds a single row, so a temporary SyncedPage is enough. It is gone after the
// statement, while the row stays in `page`. The metres in the titles are again plain text.
void BuildNameplateSettings(ToolkitUI::Parent page) {
  SyncedPage(page).Select(L::T("Имена над головой"), "settings-graphics-nameplates",
                          {L::T("Близко · 8 м"), L::T("Обычно · 15 м"), L::T("Далеко · 25 м")}, Graphics::Nameplates,
                          Graphics::SetNameplates);
}

}  // namespace orvessa::settings_rows
