#include "ui/shell/ui_pass.h"

#include <algorithm>
#include <bit>

#include "engine/device/device.h"
#include "engine/device/soft_keyboard.h"
#include "engine/render/drawing.h"
#include "engine/scene/scene.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "measure/stall_stage_log.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "session/client_state.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/interface/interface_settings.h"
#include "ui/toolkit/toolkit_decoration.h"

namespace orvessa {
namespace {

constexpr int FrameRateOutsideWorld = 30;
constexpr float LowestScale = 0.5f, HighestScale = 8;
// The HUD needs this many units in both directions, which limits the scale that the player can choose.
constexpr float FewestUnits = 360;
// A notch takes less room than the system reserves for it.
constexpr float SideInsetShare = 0.5f;
constexpr float CompactBelowHeight = 330, LowBelowHeight = 460;
constexpr float WideFromWidth = 1000, SnugBelowWidth = 780, NarrowBelowWidth = 620;
constexpr double FaultWindowSeconds = 30, LongestWaitForHands = 1, LongestWaitForNews = 1;
constexpr int RetriedFaults = 3;
// A world that is not ready by then is shown nevertheless, and completed during play.
constexpr double LongestOpening = 30;

}  // namespace

UiPass::UiPass(Engine& engine, ClientState& client, UiState& ui, InterfaceDocument& document)
    : engine(engine), client(client), ui(ui), document(document), faults(FaultWindowSeconds) {
  const DeviceFacts& facts = engine.device.facts;
  const auto bitsOf = [](const float& value) { return [&value] { return std::bit_cast<std::int32_t>(value); }; };
  AddKey("stage", [&client] { return client.session ? int(client.Stage()) : -1; });
  AddKey("busy", [&client] { return client.busy; });
  AddKey("preparingWorld", [&client] { return client.preparingWorld; });
  AddKey("worldLoadError", [&client] { return std::int64_t(TextHash64(client.worldLoadError)); });
  AddKey("servers", [&client] { return std::int64_t(client.servers->size()); });
  AddKey("selected", [&client] { return client.selected; });
  AddKey("playerId", [&client] { return client.stores.world.PlayerId(); });
  AddKey("displayRevision", [this] { return SettingsOnly() ? 0 : display.Key(); });
  AddKey("settingsOnly", [this] { return SettingsOnly(); });
  AddKey("screenW", [&facts] { return facts.width; });
  AddKey("screenH", [&facts] { return facts.height; });
  AddKey("safeX", bitsOf(facts.safeArea.x));
  AddKey("safeY", bitsOf(facts.safeArea.y));
  AddKey("safeW", bitsOf(facts.safeArea.width));
  AddKey("safeH", bitsOf(facts.safeArea.height));
}

void UiPass::AddKey(std::string_view name, std::function<std::int64_t()> read,
                    std::function<std::string_view()> place) {
  keyNames.push_back(name);
  keyParts.push_back(std::move(read));
  keyPlaces.push_back(std::move(place));
  key.push_back(0);
  keyBefore.push_back(0);
}

void UiPass::Run() {
  const auto scope = GamePerformance::Measure("UI.LateFrame");
  document.pointerGate.Sweep(engine.input, document.panel);
  if (AwaitsEnd() || WorldOpens()) return;
  ChooseFrameRate();
  for (const Step& step : updaters) RunStep(step.name, step.run, InterfaceArea);
  const bool hidden = client.applicationQuitting || (suspended && suspended());
  document.root->Show(!hidden);
  if (hidden) {
    ui.joystickArea = {};
    return;
  }
  FollowSettings();
  LayOutSafeArea();
  for (const Step& step : placers) RunStep(step.name, step.run, InterfaceArea);
  ToolkitDecoration::SetSurfaceOpacity(document.root, ui.surfaceOpacity, false);
  if (AdmitRebuild(StateChanged())) Rebuild();
}

// True while the session has ended but its last event has not been handled yet. Until then it is unknown whether the
// connection will be restored, so the interface is left as it is.
bool UiPass::AwaitsEnd() {
  const SessionStage stage = client.Stage();
  const bool ended = client.session && (stage == SessionStage::Failed || stage == SessionStage::Disconnected);
  if (!ended || client.reconnecting || !client.stores.world.Player()) {
    endedSince.reset();
    return false;
  }
  if (!endedSince) endedSince = engine.frame.now;
  return engine.frame.now - *endedSince < LongestWaitForNews;
}

// True while a world is about to appear. The sky and the light of a frame are chosen before this pass, and only for an
// enabled camera. So the previous picture stays for one more frame, and then until the driver is ready to draw the
// world.
bool UiPass::WorldOpens() {
  Camera* camera = engine.scene.mainCamera.Get();
  bool& covered = engine.drawing.isCovered;
  if (!client.InWorld() || !camera) return covered = false;
  if (!camera->IsEnabled()) {
    camera->SetEnabled(true);
    openingSince = engine.frame.now;
    return covered = true;
  }
  return covered = covered && !engine.drawing.IsReady() && engine.frame.now - openingSince < LongestOpening;
}

void UiPass::ChooseFrameRate() {
  const bool playing = client.preparingWorld || client.Stage() == SessionStage::InWorld || (suspended && suspended());
  const int chosen = GameGraphicsSettings::EffectiveFrameRate();
  const int rate = playing ? chosen : std::min(chosen, FrameRateOutsideWorld);
  GameGraphicsSettings::SetUnthrottledFrameRate(rate);
  engine.targetFrameRate = frameRateCap ? std::min(rate, frameRateCap()) : rate;
}

void UiPass::FollowSettings() {
  const DeviceFacts& facts = engine.device.facts;
  // A monitor's scale is chosen so that lines lie on whole pixels, so there the setting's initial value leaves it
  // unchanged.
  const float neutral = facts.isPhone ? 1 : InterfaceSettings::interfaceScale.defaultValue;
  const float largest = float(std::min(facts.width, facts.height)) / FewestUnits / ui.uiScale;
  // The scale does not change during a press: the slider that sets it would move away from under the finger.
  if (!IsPressed()) ui.scaleFactor = std::min(InterfaceSettings::interfaceScale() / neutral, largest);
  ui.surfaceOpacity = InterfaceSettings::interfaceOpacity();
}

bool UiPass::IsPressed() const {
  for (int pointer = 0; pointer < PointerCount; ++pointer) {
    if (document.safe->Contains(document.panel->PointerHolder(pointer))) return true;
  }
  return false;
}

void UiPass::LayOutSafeArea() {
  const float wanted = std::clamp(ui.uiScale * ui.scaleFactor, LowestScale, HighestScale);
  if (std::abs(wanted - document.panel->Scale()) > 0.001f) document.panel->SetScale(wanted);
  const float scale = document.panel->Scale();

  const DeviceFacts& facts = engine.device.facts;
  const Rect safe = facts.safeArea;
  float bottom = safe.y;
  if (const auto& keyboard = engine.device.keyboard) {
    const auto lift = [&] {
      if (keyboard->State() == KeyboardState::Open) bottom = std::max(bottom, keyboard->Area().height);
    };
    RunStep("keyboard", lift, InterfaceArea);
  }
  // The safe area does not grow during a press: the press that closes the keyboard would lose the element that it is
  // on.
  if (IsPressed()) bottom = std::max(bottom, bottomBefore);
  bottomBefore = bottom;
  document.safe->Set(style::Left, safe.x * SideInsetShare / scale)
      .Set(style::Right, (float(facts.width) - safe.x - safe.width) * SideInsetShare / scale)
      .Set(style::Top, (float(facts.height) - safe.y - safe.height) / scale)
      .Set(style::Bottom, ui.keyboardLift.value_or(bottom) / scale);
  const float width = safe.width / scale, height = safe.height / scale;
  const bool narrow = width < NarrowBelowWidth;
  document.root->ToggleClass("keyboard", bottom > safe.y);
  document.root->ToggleClass("compact", height < CompactBelowHeight);
  document.root->ToggleClass("low", height < LowBelowHeight);
  document.root->ToggleClass("snug", width < SnugBelowWidth && !narrow);
  document.root->ToggleClass("narrow", narrow);
  // At this width, the columns of a game window have no more room than on a phone, however high the screen is.
  document.screen->ToggleClass("low", client.InWorld() && width < WideFromWidth && !narrow);
}

bool UiPass::SettingsOnly() const {
  return client.InWorld() && ui.open == OpenInterface{.inventoryPanel = true} && !ui.closeGamePrompt &&
         !client.reconnecting && settingsOnly && settingsOnly();
}

bool UiPass::StateChanged() {
  if (SettingsOnly() && !ui.toolkitUiDirty) ui.toolkitDirty = false;
  key.swap(keyBefore);
  for (std::size_t i = 0; i < key.size(); ++i) {
    if (!RunStep(keyNames[i], [&] { key[i] = keyParts[i](); }, InterfaceArea)) key[i] = keyBefore[i];
  }
  const bool owners = sessionSeen.owner_before(client.session) || client.session.owner_before(sessionSeen);
  const bool language = languageSeen != L::Revision();
  if (key == keyBefore && !owners && !language && !ui.toolkitDirty) return false;
  NotePlaces();
  reason = diagnostics.Reason({keyNames, keyBefore, key}, owners, language, ui.toolkitDirty);
  sessionSeen = client.session;
  languageSeen = L::Revision();
  return true;
}

void UiPass::NotePlaces() {
  for (std::size_t i = 0; i < key.size(); ++i) {
    if (key[i] == keyBefore[i] || !keyPlaces[i]) continue;
    const std::string_view place = keyPlaces[i]();
    diagnostics.NoteChange(keyNames[i], {{&place, 1}, {&keyBefore[i], 1}, {&key[i], 1}});
  }
}

bool UiPass::AdmitRebuild(bool changed) {
  const bool modal = client.reconnecting || ui.closeGamePrompt;
  const bool otherScreen = modalShown != modal || openShown != ui.open;
  modalShown = modal;
  openShown = ui.open;
  const std::int64_t urgentNow = urgentKey ? urgentKey() : 0;
  const bool urgentChange = std::exchange(urgentKeySeen, urgentNow) != urgentNow;
  const bool urgent = otherScreen || urgentChange || ui.toolkitDirty || !client.InWorld();
  const double now = engine.frame.now;
  const std::int64_t deferred = gate.Deferred();
  const bool admitted = gate.Admit(changed, urgent, now,
                                   modal || ui.open != OpenInterface{} ? ToolkitRebuildGate::WindowInterval
                                                                       : ToolkitRebuildGate::BackgroundInterval);
  if (gate.Deferred() > deferred) GamePerformance::Increment("UI.RebuildsDeferred");

  // A rebuild that is not urgent waits while the player presses or composes.
  if (admitted && !waitingForHandsSince) waitingForHandsSince = now;
  if (!waitingForHandsSince) return false;
  if (!urgent && now - *waitingForHandsSince < LongestWaitForHands && document.panel->IsBusy(document.safe))
    return false;
  waitingForHandsSince.reset();
  return true;
}

// The panel passes focus, caret, presses and scroll offsets on to the new elements of the same name.
void UiPass::Rebuild() {
  const auto scope = GamePerformance::Measure("UI.Rebuild");
  const auto stall = StallStageLog::Begin("ui.toolkit.rebuild", "sync", Concat("world=", client.InWorld()));
  GamePerformance::Increment("UI.Rebuilds");
  ++rebuilds;
  const bool plainDirty = ui.toolkitDirty && !ui.toolkitUiDirty;
  ui.toolkitDirty = ui.toolkitUiDirty = false;
  if (rebuildHud) RunStep("hud build", [&] { rebuildHud(plainDirty); }, InterfaceArea);
  document.screen->Clear();
  document.modal->Clear();
  display.Begin();
  BuildScreen();
  BuildModals();
  display.End();
  for (const Ref<DropDown>& field : document.root->FindAll<DropDown>()) ToolkitUI::FitDropdown(field);
  ToolkitDecoration::SetSurfaceOpacity(document.root, ui.surfaceOpacity, true);
}

void UiPass::BuildScreen() {
  const auto screen = std::ranges::find_if(screens, Wanted);
  if (screen == screens.end() || Build(*screen, document.screen)) return;
  document.screen->Clear();
  if (const bool triedAgain = ui.toolkitDirty; !triedAgain && screen->giveUp) return screen->giveUp();
  // Shows a notice instead of an empty screen. Any button requests a rebuild, so its retry button needs no action.
  const Ref<Element> card = ToolkitUI::Box(document.screen, "window screen-fault");
  ToolkitDecoration::Surface(card, "ornate");
  document.toolkit.Notice(card, L::T("Не удалось показать экран"), L::T("Данные аккаунта и персонажей в порядке."),
                          ToolkitNoticeKind::Error, [] { return Task<>::Done(); });
}

void UiPass::BuildModals() {
  for (const View& view : modals) {
    const int before = document.modal->Count();
    if (!Wanted(view) || Build(view, document.modal)) continue;
    // An incomplete modal would cover the screen without a way out.
    while (const Ref<Element> piece = document.modal->Child(before)) piece->Remove();
  }
}

bool UiPass::Wanted(const View& view) {
  bool wanted = false;
  RunStep(view.name, [&] { wanted = view.wanted(); }, InterfaceArea);
  return wanted;
}

bool UiPass::Build(const View& view, const Ref<Element>& layer) {
  if (RunStep(view.name, [&] { view.build(layer); }, InterfaceArea)) return true;
  if (faults.Add(engine.frame.now) <= RetriedFaults) ui.toolkitDirty = true;
  return false;
}

}  // namespace orvessa
