/*
 * Creates the settings page and fills its context with hooks for the camera, the voice chat and
 * the content delivery. Each HooksOf overload wraps one feature in callbacks, so the page reads
 * current values and sends changes without owning the feature. The features must outlive the page.
 * Code that fetches the page from the panel has to run after this.
 */
#include "client/wiring/settings.h"

#include "audio/audio_features.h"
#include "audio/voice/voice_microphone_permission.h"
#include "client/client_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "inventory/panel/settings_page.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

CameraSettingsHooks HooksOf(GameCamera& camera) {
  return {.zoom = std::bind_front(&GameCamera::HeightSlider, &camera),
          .setZoom = std::bind_front(&GameCamera::SetHeightSlider, &camera),
          .resetCamera = std::bind_front(&GameCamera::ResetCamera, &camera),
          .fastDegreesPerCentimetre = GameCamera::FastDegreesPerCentimetre};
}

VoiceSettingsHooks HooksOf(VoiceChat& voice, Clock& clock) {
  // Without a control the view is left at its defaults, and the binding is not asked for.
  // Otherwise transmit and listen come from the binding, and radius and volume from the control.
  const auto view = [&voice]() -> VoiceSettingsView {
    const std::optional<VoiceControl> control = voice.Control();
    if (!control) return {};
    const VoiceBinding& binding = voice.Binding().value();
    return {voice.VoiceReady(), binding.transmit, binding.listen, control->radius, control->volume};
  };
  // The action arrives as a string view and is copied into a string for the call. The microphone
  // permission is checked against the clock at each question, so the answer can change while the
  // page is open.
  return {.voiceStatus = [&voice] { return voice.VoiceStatus(); },
          .view = view,
          .changeVoice = [&voice](std::string_view action) { voice.ChangeVoice(std::string(action)); },
          .voicePreferencesChanged = [&voice] { voice.VoicePreferencesChanged(); },
          .enableVoiceMicrophone = [&clock] { VoiceMicrophonePermission::Enable(clock); },
          .voiceMicrophoneMissing = [&clock] { return !VoiceMicrophonePermission::Granted(clock.Now()); }};
}

ContentSettingsHooks HooksOf(ContentHost& host) {
  const HostState& state = host.State();
  DeliveryStartup& delivery = host.Delivery();
  // An empty result means that game delivery is not in use, which differs from a view with nothing
  // to report.
  const auto view = [&state, &delivery]() -> std::optional<GameContentView> {
    if (!state.usesGameDelivery) return {};
    return GameContentView{state.gameContentNotice, state.gameUpdateBusy, delivery.HasGameContentUpdate(),
                           delivery.GameContentApplyRequested()};
  };
  // The check is started and detached: the page does not wait for it and gets no result back from
  // the call.
  return {.view = view,
          .revision = [&state] { return state.gameContentRevision; },
          .check = [&delivery] { delivery.CheckGameContentUpdates().Detach(); },
          .cancel = std::bind_front(&DeliveryStartup::CancelGameContentUpdate, &delivery),
          .scheduleFullVerification = std::bind_front(&DeliveryStartup::ScheduleFullGameContentVerification, &delivery),
          .scheduleUpdate = std::bind_front(&DeliveryStartup::ScheduleGameContentUpdate, &delivery)};
}

}  // namespace

void WireSettings(ClientFeatures& features) {
  InventorySkillsPanel& panel = *features.panel;
  SettingsPage& page = panel.Add<SettingsPage>(PanelTab::Settings, features.engine.device);
  SettingsContext& context = page.pages.context;
  context.camera = HooksOf(features.view.Orbit());
  context.voice = HooksOf(features.audio->voice, features.client.clock);
  context.content = HooksOf(features.host);
  context.openCombatRing = [&panel] { panel.ring.OpenCombatRing(1); };
  // The panel closes before the editor opens. The editor's callback is looked up at the time of
  // the press, so it may be set after this wiring; while it is empty, the panel just closes.
  context.openHudEditor = [&panel] {
    panel.Close();
    if (panel.slot.openHudEditor) panel.slot.openHudEditor();
  };
}

}  // namespace orvessa
