/*
 * Fills the settings page for movement, the camera and the combat buttons, from top to bottom.
 * Most rows are bound to stored values of ControlSettings and MovementClickSettings; the zoom, the
 * camera reset and the combat ring go through callbacks in the context. Which rows exist is
 * decided while the page is built, from the fold of the click marker and the camera mode, so a
 * change of either shows only after the page is built again.
 */
#include "runtime/numbers.h"
#include "settings/controls/control_settings.h"
#include "settings/controls/movement_click_settings.h"
#include "windows/settings/page_builders.h"

namespace orvessa::settings_rows {
namespace {

using Controls = ControlSettings;
using Marker = MovementClickSettings;

void AddMarkerRows(ToolkitUI& toolkit, ToolkitUI::Parent rows) {
  std::vector<std::string> colours;
  // The titles are collected in index order, because the colour row works with positions:
  // ColorIndex gives the chosen one and SetColor receives the new one.
  for (int i = 0; i < Marker::ColorCount; ++i) colours.push_back(Marker::ColorTitle(i));

  StoredToggle(rows, L::T("Показывать метку"), "settings-click-marker", Marker::enabled);
  StoredSlider(rows, L::T("Размер метки"), "settings-click-marker-size", Marker::size);
  StoredToggle(rows, L::T("Увеличивать метку вдали"), "settings-click-marker-distance", Marker::distanceScale,
               L::T("Дальняя метка не превращается в точку на экране."));
  StoredToggle(rows, L::T("Вращение знака"), "settings-click-marker-spin", Marker::spin);
  SettingsSelect(rows, {L::T("Цвет сияния"), "settings-click-marker-color", std::move(colours), Marker::ColorIndex,
                        Marker::SetColor});
  StoredToggle(rows, L::T("Окрашивать сам знак"), "settings-click-marker-tint", Marker::tintSymbol,
               L::T("Выключено — знак остаётся белым, как в оригинале."));
  StoredToggle(rows, L::T("Сияние и волна на земле"), "settings-click-marker-halo", Marker::halo);
  StoredToggle(rows, L::T("Световой столб"), "settings-click-marker-beam", Marker::beam,
               L::T("Хорошо заметен издалека."));
  // The height slider is added even while the beam is switched off; no row in this group depends
  // on another.
  StoredSlider(rows, L::T("Высота столба"), "settings-click-marker-beam-height", Marker::beamHeight);
  StoredSlider(rows, L::T("Яркость сияния"), "settings-click-marker-brightness", Marker::brightness);
  SettingsAction(toolkit, rows, L::T("Сбросить метку клика"), Marker::RestoreDefaults,
                 {.name = "settings-click-marker-reset"});
}

// `expanded` is a reference to the context's flag, so the fold keeps its state when the page is
// rebuilt. The button keeps that reference too, and the flag must therefore outlive it.
void BuildClickMarkerSettings(ToolkitUI& toolkit, ToolkitUI::Parent page, bool& expanded) {
  SettingsHeading(page, L::T("Метка клика"));
  SettingsNote(page, L::T("Знак на земле в точке, куда бежит персонаж. Держится, пока персонаж не добежит."));
  SettingsAction(toolkit, page, expanded ? L::T("Скрыть настройки метки") : L::T("Настроить метку клика"),
                 [&expanded] { expanded = !expanded; }, {.name = "settings-click-marker-fold"});
  if (!expanded) return;
  const Ref<Element> rows = ToolkitUI::Box(page);
  rows->SetName("settings-click-marker-rows");
  AddMarkerRows(toolkit, rows);
}

void AddTurningRows(SettingsContext& context, ToolkitUI::Parent page) {
  SettingsNote(page, L::T("Тип управления камерой"));
  // The order of the choices must match the numbers behind CameraControlMode, since the value is
  // cast to an index and back. A new mode needs its title at the same position.
  SettingsSegment(context.toolkit, page,
                  {.name = "settings-camera-mode",
                   .choices = {L::T("Быстрый"), L::T("Плавный")},
                   .current = [] { return int(Controls::cameraMode()); },
                   .changed = [](int index) { Controls::cameraMode.Set(CameraControlMode(index)); }});
  // Each mode has a sensitivity of its own, so tuning one leaves the other as it was. The return
  // keeps the rows of the fast mode off the page.
  if (Controls::cameraMode() == CameraControlMode::Smooth) {
    SettingsNote(page, L::T("Палец работает как джойстик: чем дальше от точки касания, тем быстрее поворот. Удержание "
                            "продолжает вращение."));
    StoredSlider(page, L::T("Скорость вращения камеры"), "settings-camera-sensitivity", Controls::cameraSensitivity);
    StoredToggle(page, L::T("Показывать джойстик камеры при вращении"), "settings-show-camera-stick",
                 Controls::showCameraStick);
    return;
  }
  // The conversion function is captured by copy, so the label does not refer back to the context.
  // RoundEven does the rounding and TruncateTo only changes the type: 44.6 degrees become "45° на
  // 1 см", and a tie such as 12.5 goes to the even 12.
  const auto DegreesPerCentimetre = [degrees = context.camera.fastDegreesPerCentimetre](float sensitivity) {
    return Concat(TruncateTo<int>(RoundEven(degrees(sensitivity))), L::T("° на 1 см"));
  };
  SettingsNote(page, L::T("Камера поворачивается вслед за пальцем и останавливается вместе с ним. Начать можно в любом "
                          "свободном месте экрана."));
  StoredSlider(page, L::T("Резкость поворота"), "settings-camera-fast-sensitivity", Controls::cameraFastSensitivity,
               DegreesPerCentimetre);
}

void AddCameraRows(SettingsContext& context, ToolkitUI::Parent page) {
  SettingsHeading(page, L::T("Камера"));
  AddTurningRows(context, page);
  StoredToggle(page, L::T("Выравнивать камеру за спиной при беге"), "settings-camera-follow-run",
               Controls::cameraFollowRun);
  StoredSlider(page, L::T("Скорость выравнивания камеры"), "settings-camera-follow-speed", Controls::cameraFollowSpeed);
  StoredToggle(page, L::T("Скрывать листву перед камерой"), "settings-hide-canopies", Controls::hideCanopies);
  // The zoom is not one of the stored controls: its value and its setter both come from the camera
  // in the context, on a scale from 0 to 1.
  SettingsSlider(
      page, {L::T("Приближение"), "settings-camera-zoom", 0, 1, context.camera.zoom, Percent, context.camera.setZoom});
  SettingsAction(context.toolkit, page, L::T("Сбросить положение камеры"), context.camera.resetCamera,
                 {.name = "settings-camera-reset"});
}

}  // namespace

void BuildControlSettings(SettingsContext& context, ToolkitUI::Parent page) {
  SettingsHeading(page, L::T("Перемещение"));
  // The title names the side of the joystick, the setting the hand: switched on, it stores
  // leftHanded as true.
  StoredToggle(page, L::T("Джойстик справа"), "settings-left-handed", Controls::leftHanded);
  StoredSlider(page, L::T("Размер джойстика"), "settings-joystick-size", Controls::joystickSize);
  StoredToggle(page, L::T("Перемещение касанием земли"), "settings-tap-to-move", Controls::tapToMove,
               L::T("Касание персонажей и NPC продолжает выбирать цель."));
  BuildClickMarkerSettings(context.toolkit, page, context.clickMarkerExpanded);
  AddCameraRows(context, page);

  SettingsHeading(page, L::T("Боевые кнопки"));
  SettingsNote(page, L::T("Размер и состав кнопок атаки и навыков у большой кнопки."));
  // Without a callback to open the combat ring the button stays visible, but cannot be pressed.
  SettingsAction(context.toolkit, page, L::T("Настроить боевые кнопки"), context.openCombatRing,
                 {.name = "settings-combat-ring", .enabled = bool(context.openCombatRing)});
}

}  // namespace orvessa::settings_rows
