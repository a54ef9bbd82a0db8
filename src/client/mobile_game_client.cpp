/*
 * Drives the client's features through the life of the component. Each frame first observes
 * loading, then drains the session's events, lets reconnect, sign-in and lobby answer the stage,
 * and finally updates either the world or the controls that wait for it. Events can end the world
 * or the session in the middle of that frame, so later steps test the state again. Every ending
 * goes through Disconnect, whose Keep argument decides whether the world and the session survive
 * the reset.
 */
#include "client/mobile_game_client.h"

#include <algorithm>

#include "actors/actor_features.h"
#include "audio/audio_features.h"
#include "controls/control_features.h"
#include "diagnostics/viewer/resource_viewer.h"
#include "effects/effect_features.h"
#include "effects/tracks/actor_tracks.h"
#include "engine/gui/gui.h"
#include "engine/render/drawing.h"
#include "host/host_world.h"
#include "host/streamed_world.h"
#include "hud/hud_features.h"
#include "hud/others_hud.h"
#include "import/animation/compact_animation_addon.h"
#include "import/pacing/world_import_budget.h"
#include "inventory/auto_hunt/auto_hunt_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "measure/game_performance.h"
#include "measure/load_profiler.h"
#include "measure/run_step.h"
#include "measure/stall_stage_log.h"
#include "objects/object_features.h"
#include "runtime/preferences.h"
#include "trade/multisell/multisell_panel.h"
#include "trade/shop/commerce_panel.h"
#include "windows/game_windows.h"
#include "windows/map/map_window.h"

namespace orvessa {

void MobileGameClient::OnCreate() {
  ClientFeatures& f = features.emplace(engine, options, [this](Keep keep) { Disconnect(keep); });
  // Built after the features because it is given their packets and clock. If building them throws,
  // the drain stays empty, and that is what IsBuilt reports.
  drain.emplace(
      f.packets,
      EventDrain::Listener{
          .showMessage = [&f](const std::string& text) { f.client.message = text; },
          .observeEvent = [this](GameSession& session, const SessionEvent& event) { ObserveEvent(session, event); },
          .prepareWorld = [this](GameSession&, ByteSpan confirmation) { PrepareWorld(confirmation); },
      },
      f.client.clock);
  // Ends the features before the scene does: it destroys its newest objects first, and the features still hold such
  // objects.
  quitting = engine.quitting.Subscribe([this] { OnDestroy(); });
}

void MobileGameClient::OnUpdate() {
  ClientFeatures& f = *features;
  const auto scope = GamePerformance::Measure("Client.Update");
  // Beats before the test for quitting, so the watchdog also hears from frames that do nothing
  // else.
  f.health.watchdog.Beat();
  LoadProfiler::ProbeFrame();
  if (f.client.applicationQuitting) return;
  ObserveLoading();
  f.backgroundNotice.RequestNotificationPermissionOnce();
  f.audio->Update();
  // A pause stops the session's part of the frame, while the observers above, the audio and the
  // host below keep running.
  if (!f.client.applicationPaused) UpdateSession();
  // Set before the host updates, so that its update finds the clip distance of this frame's fog.
  f.host.Streaming().stream.farClip = f.scenery.environment.fog.StreamingFarClip();
  RunStep("content host", [&] { f.host.Update(); });
}

void MobileGameClient::UpdateSession() {
  ClientFeatures& f = *features;
  const auto stall = StallStageLog::Begin("client.Update", "sync_elapsed");
  f.actorFeatures->BeginFrame();
  if (f.client.session) RunStep("event drain", [&] { drain->Drain(f.client.session); });
  f.objects->AfterPackets();
  // Tested a second time because a drained event may have led to Disconnect, which can dispose of
  // the session.
  if (f.client.session) AnswerStage();
  LoadingSituation::Now().lobby = f.lobby.Showing();
  // The lobby's portrait needs only idle clips. The entry into the world loads the others.
  if (f.lobby.Showing()) CompactAnimationAddon::SetDeferNonIdle(true);
  if (f.client.Stage() == SessionStage::InWorld) f.actorFeatures->UpdateAttachments();
  if (f.client.Stage() == SessionStage::InWorld) RunStep("auto-hunt", [&] { f.autoHunt->WhileInWorld(); });
  if (f.client.preparingWorld) RunStep("shader warm-up", [&] { f.shaderWarmUp.StepShaderWarmup(); });
  if (f.client.InWorld()) RunStep("region crossing", [&] { f.regionEntry.FollowAcrossBorders(); });
  // Exactly one side runs in each call. The drain above may have changed the answer, so a world
  // that has just ended is not updated again.
  f.client.InWorld() ? UpdateWorld() : f.controls->WhileLoading();
}

// Runs before the events are drained, so it sees the state that the previous frame left. It also
// runs during a pause.
void MobileGameClient::ObserveLoading() {
  ClientFeatures& f = *features;
  RunStep("world clock", [&] { f.clocks.ObserveWorldClock(f.templates.LoadsRunning()); });
  RunStep("lobby warm-up", [&] { f.lobbyWarmUp.ObserveLobbyWarm(); });
  RunStep("lobby clock", [&] {
    f.clocks.ObserveLobbyClock({.contentReady = f.host.GameContentReady(),
                                .creating = f.lobby.OpenView() == CharacterLobbyPanel::View::Create,
                                .loading = f.preview.Loading(),
                                .model = f.preview.Model()});
  });
  RunStep("network state", [&] { f.networkState.Publish(f.client); });
  RunStep("report context", [&] { f.reportContext.ObserveStage(); });
}

// The lobby observes last and so sees what reconnect and sign-in have already changed in this
// frame. Each has its own step, so a failure in one does not keep the others from running.
void MobileGameClient::AnswerStage() {
  ClientFeatures& f = *features;
  RunStep("reconnect", [&] { f.reconnect.ObserveReconnect(); });
  RunStep("saved route or only world", [&] { f.signIn.AnswerStage(); });
  RunStep("lobby", [&] { f.lobby.Observe(); });
}

// The order matters: controls and objects prepare first, then the actors are chosen and run, and
// whatever relies on their new state comes after.
void MobileGameClient::UpdateWorld() {
  ClientFeatures& f = *features;
  WorldStores& stores = f.client.stores;
  RunStep("automatic use", [&] { f.autoHunt->WhilePlaying(); });
  RunStep("own equipment", [&] { stores.FollowOwnEquipment(); });
  f.controls->BeforeActors();
  f.objects->BeforeActors();
  f.actorFeatures->ChooseActors();
  f.actorPass.Run();
  RunStep("tracks", [&] { f.tracks->Tick(); });
  f.actorFeatures->FaceTargets();
  f.actorFeatures->ShadeGround();
  f.effects->Update();
  RunStep("follow the player", [&] {
    // Needs the actor pass to have run in this frame. Without a position to show, the world is not
    // moved.
    if (const std::optional<Vec3> shown = f.actorPass.FollowPlayer()) f.world.World().FollowNetworkPlayer(*shown);
  });
  f.panel->Observe();
  f.controls->AfterActors();
  f.actorFeatures->ReportDiagnostics();
}

void MobileGameClient::OnInterface() {
  if (!features->client.applicationQuitting) features->uiPass.Run();
}

void MobileGameClient::OnGui() {
  ClientFeatures& f = *features;
  // The immediate-mode GUI is drawn above all panels, so it would cover an open question.
  if (f.lobbyFallback.inUse && f.lobby.Showing() && f.document.modal->Count() == 0)
    f.lobbyFallback.Draw(f.document.panel->Scale());
  f.viewer->Draw();
  // The lobby fallback and the viewer above do not depend on the world; everything below does, and
  // it is skipped while the drawing is covered.
  if (!f.client.InWorld() || engine.drawing.isCovered) return;
  engine.gui.scale = f.document.panel->Scale();
  const Rect safe = f.document.safe->PanelRect();
  f.windows->Get<MapWindow>().DrawFallbacks(engine.gui, f.ui, safe);
  f.othersHud->DrawFallbacks(safe);
  // An open modal hides the two trade fallbacks, but the fallbacks of the map and of the others'
  // HUD are drawn beneath it.
  if (f.document.modal->Count() > 0) return;
  f.windows->Get<CommercePanel>().DrawFallback();
  f.windows->Get<MultiSellPanel>().DrawFallback();
}

void MobileGameClient::ObserveEvent(GameSession& session, const SessionEvent& event) {
  ClientFeatures& f = *features;
  if (event.servers) f.client.servers = event.servers;
  // Must come before the test for a player's return, because Disconnect resets the stores in which
  // TakeCharacters looks for the player.
  if (event.characters) TakeCharacters(event.characters);
  if (event.characters && event.stage == SessionStage::Characters && f.client.stores.world.Player())
    Disconnect({.session = true});  // the player has returned from the world
  f.signIn.ObserveSavedAccountEvent(event);
  // An event has one stage, so this branch and the return to the characters above exclude each
  // other.
  if (event.stage == SessionStage::Disconnected || event.stage == SessionStage::Failed)
    ObserveEnd(session, event.stage);
}

// Takes over a new list. The selection stays on the same character, wherever the new list has it.
void MobileGameClient::TakeCharacters(Snapshot<std::vector<CharacterSlot>> characters) {
  ClientState& client = features->client;
  // The range test is needed because an empty list also leaves the selection at 0.
  const bool hadChoice = client.selected >= 0 && client.selected < std::ssize(*client.characters);
  // Read before the old list is replaced, since the index means nothing in the new one.
  const int chosenId = hadChoice ? (*client.characters)[client.selected].objectId : 0;
  client.characters = std::move(characters);
  const std::vector<CharacterSlot>& list = *client.characters;
  LoadProfiler::Mark("lobby.characters", Concat(list.size()));
  if (!client.stores.world.Player()) features->clocks.BeginLobbyClock("lobby", Concat("chars=", list.size()));

  // If character 7 was chosen and the new list holds 3 and 7, the selection becomes 1. If 7 is
  // gone, the first highlighted character is taken, and without one, index 0.
  auto chosen = std::ranges::find(list, chosenId, &CharacterSlot::objectId);
  if (chosen == list.end()) chosen = std::ranges::find_if(list, &CharacterSlot::highlighted);
  client.selected = chosen == list.end() ? 0 : int(chosen - list.begin());
}

void MobileGameClient::ObserveEnd(GameSession& session, SessionStage stage) {
  ClientFeatures& f = *features;
  f.ui.toolkitDirty = true;
  // When a reconnect begins, nothing is torn down here.
  if (f.reconnect.TryBeginReconnect()) return;
  if (stage == SessionStage::Failed) f.reconnect.WipeReconnect();
  // Keeping the session also keeps Disconnect from wiping the reconnect data. It therefore
  // outlives a plain disconnection, while a failure has wiped it just above.
  Disconnect({.session = true});
}

void MobileGameClient::PrepareWorld(ByteSpan confirmation) {
  // The bytes are copied because the preparation can outlast this call, while the span only views
  // memory owned elsewhere.
  Task<> preparation = features->entry.PrepareWorld(Bytes(confirmation.begin(), confirmation.end()));
  // An exception before the first wait is caused by this packet, so it is thrown here.
  if (preparation.IsCompleted()) return preparation.Wait();
  preparation.Detach();
}

void MobileGameClient::Disconnect(Keep keep) {
  ClientFeatures& f = *features;
  ClientState& client = f.client;
  f.audio->Reset();
  RunStep("close card", [&] { f.document.toolkit.HideTooltip(); });
  RunStep("reset exit report", [&] { f.exit.ResetExitReport(); });
  RunStep("reset region recovery", [&] {
    f.catalogRefresh.Cancel();
    f.regionRecovery.ResetWorldRegionRecovery();
    f.regionEntry.Reset();
  });
  // Giving up the session also gives up the pending sign-in and the data for a reconnect. With
  // keep.session all three remain.
  if (!keep.session) {
    RunStep("cancel sign-in", [&] { f.signIn.CancelSavedAccountAttempt(); });
    RunStep("wipe reconnect", [&] { f.reconnect.WipeReconnect(); });
  }
  RunStep("reset effects", [&] { f.effects->Reset(); });
  RunStep("cancel world entry", [&] {
    // The field is emptied before Cancel runs, so code reached from there no longer finds the
    // entry. The session below is taken out the same way before it is disposed of.
    if (const auto entry = std::exchange(client.worldEntry, std::nullopt)) entry->Cancel();
  });
  client.preparingWorld = client.busy = false;
  client.worldLoadError.clear();
  client.worldLoadProgress = 0;
  // The entry has been cancelled by now, so it is no longer pending when the world closes.
  if (!keep.world) {
    f.view.Close();
    RunStep("close world", [&] { f.world.CloseNetworkWorld(); });
  }
  if (!keep.session && client.session)
    RunStep("close session", [&] { std::exchange(client.session, nullptr)->Dispose(); });
  f.scenery.environment.serverWeather.Reset();
  f.tracks->Clear();
  RunStep("reset objects", [&] { f.objects->Reset(); });
  RunStep("reset HUD", [&] { f.hud->Reset(); });
  RunStep("reset controls", [&] { f.controls->Reset(); });
  // The stores are reset even when the world is kept, but they are told that it comes back.
  RunStep("reset stores", [&] { client.stores.Reset(/*comesBack=*/keep.world); });
  RunStep("reset auto-hunt", [&] { f.autoHunt->Reset(); });
  RunStep("reset inventory panel", [&] { f.panel->Reset(); });
  RunStep("reset windows", [&] { f.windows->Reset(); });
  RunStep("reset the HUD of others", [&] { f.othersHud->Reset(); });
  RunStep("reset lobby", [&] { f.lobby.Reset(); });
  f.lobbyFallback.inUse = false;  // the next visit tries the usual lobby again
  f.actorFeatures->Reset();
}

void MobileGameClient::OnPause(bool paused) {
  ClientFeatures& f = *features;
  ClientState& client = f.client;
  RunStep("reconnect", [&] { f.reconnect.ReconnectPause(paused); });
  // Saved on the way to the background, because a mobile system may end a paused app without
  // further notice.
  if (paused) RunStep("save preferences", [] { Prefs().Flush(); });
  if (paused) f.windows->Pause();
  f.panel->Pause();
  f.controls->Pause(paused);
  f.objects->Pause();
  f.viewer->Pause();
  // Changed only here, so the steps above still find the former value in the client state.
  client.applicationPaused = paused;
  f.audio->Pause(paused);
  f.health.watchdog.SetPaused(paused);
  f.host.SetStreamingPaused(paused);
  f.actorFeatures->Pause();
  if (client.session) {
    RunStep("background mode", [&] { client.session->SetBackground(paused); });
    LogInfo("[GameConnection] pause=", paused, ' ', client.session->ConnectionDiagnostics());
  }
  f.backgroundNotice.UpdateBackgroundNotice(paused);
  // Comes last, when streaming and the session have already been told that the app is back.
  if (!paused) RunStep("region retry", [&] { f.regionEntry.OnResume(); });
}

void MobileGameClient::OnDestroy() {
  // Can be reached twice, from the engine's quitting signal and from the component's own end. The
  // second call finds no features and does nothing.
  if (!features) return;
  Disconnect({});
  // Goes before the features, because it was built with their packets and clock.
  drain.reset();
  features.reset();
}

}  // namespace orvessa
