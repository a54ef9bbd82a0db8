/*
 * Assembles the client: it constructs the features, links them through callbacks, and starts the
 * host. Features that are constructed earlier reach later ones through functions assigned in the
 * Connect methods, which avoids circular constructor arguments. Incoming packets reach the stores
 * and features through the observers set in JoinPacketChain, while JoinUiPass lists what the UI
 * pass updates and shows. Many callbacks hold `this` or the address of a member, so the object
 * must stay at one address and outlive their use.
 */
#include "client/client_features.h"

#include "actors/actor_features.h"
#include "actors/dressing/avatar_equipment.h"
#include "audio/audio_features.h"
#include "client/notices/download_progress_notice.h"
#include "client/panel_table.h"
#include "client/window_table.h"
#include "client/wiring/actors.h"
#include "client/wiring/audio.h"
#include "client/wiring/auto_hunt.h"
#include "client/wiring/community.h"
#include "client/wiring/controls.h"
#include "client/wiring/crests.h"
#include "client/wiring/effects.h"
#include "client/wiring/hud.h"
#include "client/wiring/maps.h"
#include "client/wiring/objects.h"
#include "client/wiring/others_hud.h"
#include "client/wiring/performance.h"
#include "client/wiring/services.h"
#include "client/wiring/settings.h"
#include "client/wiring/stores.h"
#include "client/wiring/trade.h"
#include "client/wiring/viewer.h"
#include "client/wiring/weather.h"
#include "controls/control_features.h"
#include "data/labels/entity_names.h"
#include "diagnostics/inspection/inspection_panels.h"
#include "diagnostics/sandbox/performance_tools.h"
#include "diagnostics/viewer/resource_viewer.h"
#include "effects/effect_features.h"
#include "effects/tracks/actor_tracks.h"
#include "engine/device/device.h"
#include "host/host_world.h"
#include "hud/hud_features.h"
#include "hud/others_hud.h"
#include "hud/voice/voice_button.h"
#include "inventory/auto_hunt/auto_hunt_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "models/catalogs/world_npc_catalog.h"
#include "objects/object_features.h"
#include "protocol/localization.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_store.h"
#include "ui/shell/display_scale.h"
#include "windows/game_windows.h"

namespace orvessa {

// `world` refers to the caller's world if the options bring one, and otherwise to `host`, which is
// constructed either way. Features take references to each other here, so the declaration order of
// the members matters: C++ initializes them in that order, whatever the order of this list. The
// function given to `reconnect` names `entry`, but touches it only when called.
ClientFeatures::ClientFeatures(Engine& engine, const ClientOptions& options, DisconnectFunction disconnectClient)
    : engine(engine),
      disconnect(std::move(disconnectClient)),
      scenery(engine, *options.clock),
      host(engine, options.dataFolder),
      world(options.world ? *options.world : host),
      client(*options.clock),
      document(engine, ui),
      accounts(engine.device, client, ui),
      reconnect(engine.device, client, ui, document.toolkit, disconnect,
                [this](Bytes selected) { return entry.PrepareWorld(std::move(selected)); }),
      signIn(client, ui, disconnect, accounts, reconnect),
      sandbox(client, signIn),
      authViewport(engine, ui, document),
      signInScreen(client, document.toolkit, signIn, accounts, authViewport),
      loginChrome(engine, client, document, host, signIn, signInScreen),
      actorFeatures(std::make_unique<ActorFeatures>(engine, client, actors, templates, host, world.World())),
      effects(std::make_unique<EffectFeatures>(engine, client, *actorFeatures, host, scenery.environment.glows)),
      controls(std::make_unique<ControlFeatures>(
          ControlContext{engine, client, ui, document, actors, world.World(), view.Orbit()})),
      windows(std::make_unique<GameWindows>(client, ui, document.toolkit)),
      panel(std::make_unique<InventorySkillsPanel>(windows->slot, ui)),
      uiPass(engine, client, ui, document) {
  client.message = L::T("Вход на сервер");
  client.transport.phone = engine.device.facts.isPhone;
  ui.uiScale = DisplayScale(engine.device.facts);
  // The callbacks stored by this call and the next two look up members such as `viewer` when they
  // run, not now. Those members may therefore still be empty here, but must be filled before the
  // first UI pass.
  Connect();
  JoinPacketChain();
  JoinUiPass();
  WireActors(*this);
  WireWeather(*this);
  AddWindows(*this);
  WireAudio(*this);
  AddPanelPages(*this);
  WireSettings(*this);
  WireEffects(*this);
  WireControls(*this);
  WireHud(*this, options.dataFolder);
  WireTrade(*this);
  WireStores(*this);
  WireAutoHunt(*this, options.dataFolder);
  WireOthersHud(*this);
  WireCrests(*this);
  WireCommunity(*this);
  WireVoiceButton(*this);
  WireObjects(*this);
  WireServices(*this);
  WireMaps(*this, options.dataFolder);
  WireViewer(*this);
  WirePerformance(*this, options);
  // The caller's changes must come before the font is read and the host starts, or both would work
  // with the old configuration.
  if (options.configureHost) options.configureHost(host.configuration);
  // The same font goes to the toolkit panel and to the skin of the immediate GUI, so that text
  // looks alike in both.
  document.panel->SetFont(engine.gui.skin.font = host.configuration.Settings().interfaceFont);
  host.Start();
  // With game delivery the constructor ends here, without creating the inspection panels. Anything
  // that every client needs must go above this line.
  if (host.UsesGameDelivery()) return;
  inspection = std::make_unique<InspectionPanels>(engine, host);
  // Dereferences `viewer`, so the wiring above must have filled it by now.
  viewer->Inspect(*inspection);
}

// Defined here rather than in the header, because deleting what a std::unique_ptr owns needs the
// complete type, and this file includes those types.
ClientFeatures::~ClientFeatures() = default;

// Connects the features that need each other.
void ClientFeatures::Connect() {
  ConnectSignIn();
  ConnectLobby();
  ConnectEntry();
  ConnectUpdate();
  ConnectNames();
}

void ClientFeatures::ConnectSignIn() {
  // `sandbox` is constructed with a reference to `signIn`, so the way back has to be a callback.
  signIn.trySandboxSignIn = [this] { return sandbox.TrySandboxSignIn(); };
  reconnect.replaced = std::bind_front(&SandboxEntry::FollowReconnect, &sandbox);
}

void ClientFeatures::ConnectLobby() {
  // std::bind_front copies its arguments; std::ref makes it keep a reference to the client's clock
  // instead.
  preview.Dress = std::bind_front(DressForPortrait, &host, std::ref(client.clock));
  preview.resolveModel = [this](std::string_view modelId) { return templates.ResolveModel(modelId); };
  lobby.routing = [this] { return signIn.SavedCharacterRouting(); };
}

void ClientFeatures::ConnectEntry() {
  // The lobby and the sign-in get the same function, so a character enters the world through
  // `entry` from either place.
  lobby.enterCharacterRow = signIn.enterLobbyCharacter = std::bind_front(&WorldEntry::EnterLobbyCharacter, &entry);
  entry.bindReconnect = std::bind_front(&Reconnect::BindReconnect, &reconnect);
  regionRecovery.retryWorldRegion = [this] { return regionEntry.RetryWorldRegion(); };
  regionRecovery.refreshMissingWorldRegion =
      std::bind_front(&WorldCatalogRefresh::RefreshMissingWorldRegion, &catalogRefresh);
  // `packs` is looked up once, now, and kept by reference, so the host must keep that object for
  // as long as the sandbox may call this. True clears the packs, false imports them.
  sandbox.devPacks = [&packs = host.Streaming().packs](bool clear) {
    return clear ? packs.ClearDevPacks() : packs.ImportDevPacks();
  };
  // Begins the report that the ExitReport observer in JoinPacketChain later feeds with packets.
  entry.characterSelected = [this] { exit.report.Begin(); };
  // Outside the sandbox this returns false and leaves the login untouched; true means that the
  // player has been signed out here.
  exit.leaveSandbox = [this] {
    if (!sandbox.IsVisited()) return false;
    signIn.SignOut();
    return true;
  };

  signInScreen.buildEnteringProgress = std::bind_front(&LoadingScreen::BuildEnteringProgress, &loadingScreen);
  signInScreen.buildWorldFailure = std::bind_front(&ContentScreens::BuildWorldLoadFailure, &contentScreens);
  // Asks the world on each call, so the answer follows a download as it starts and ends.
  signInScreen.worldPackDownloadRuns = [this] { return world.Activity().worldPackDownload.has_value(); };
  signInScreen.buildWorldPackDownload = std::bind_front(&ContentScreens::BuildWorldPackDownload, &contentScreens);
  signInScreen.buildGameContentBootstrap = std::bind_front(&ContentScreens::BuildGameContentBootstrap, &contentScreens);
  signInScreen.buildWorldCatalogRecovery = lobbyScreen.buildContentRecovery =
      std::bind_front(&ContentScreens::BuildWorldCatalogRecovery, &contentScreens);
  lobbyScreen.buildNetworkCard = BuildNetworkCard;
}

void ClientFeatures::ConnectUpdate() {
  host.Delivery().packs.openNotice = [this](std::string title) {
    // The returned function owns the notice through the bound pointer, so the notice lives until
    // the last copy of that function is gone.
    const auto notice = std::make_shared<DownloadProgressNotice>(engine.device.connectionNotice, std::move(title));
    return std::bind_front(&DownloadProgressNotice::Report, notice);
  };
  // One condition serves both, so whatever holds back the sign-in also makes its screen offer the
  // update.
  signIn.updateBlocks = signInScreen.updateOffered = [this] { return update.ApkUpdateBlocking(); };
  signInScreen.buildUpdate = std::bind_front(&AppUpdateScreen::BuildApkUpdateScreen, &updateScreen);
}

void ClientFeatures::ConnectNames() {
  npcModelNames = SetNpcModelNames([this](int templateId) {
    // The catalog is looked up on each call, so names follow a catalog that arrives or changes
    // later. Without a catalog, or for an unknown template, the name is empty.
    const Snapshot<WorldNPCCatalog>& npcs = host.State().content.worldNPCs;
    const WorldNPCBinding* binding = npcs ? npcs->Find(templateId) : nullptr;
    return binding ? binding->displayName : std::string();
  });
}

void ClientFeatures::JoinPacketChain() {
  WorldStores& stores = client.stores;
  stores.Join(packets);
  packets.Set(PacketObserver::OwnTeleport,
              [this](const WorldPacket& packet) { regionEntry.ObserveOwnTeleport(packet.bytes); });
  packets.Set(PacketObserver::ExitReport,
              [this](const WorldPacket& packet) { exit.report.ObserveExitReport(packet.bytes); });
  packets.Set(PacketObserver::CombatPresentation, [this, &stores](const WorldPacket& packet) {
    // Packets may arrive before there is a session, and the presentation belongs to the session.
    if (!client.session) return;
    const CombatStore* combat = stores.combat.get();
    CombatPresentation& presentation = client.session->Presentation();
    // Installed with the first packet that needs it, since a new session may bring a presentation
    // without this function. One that is already set is kept.
    if (!presentation.bowAttacker) presentation.bowAttacker = AvatarEquipment::IsBowAppearance;
    client.session->ObserveCombatPresentation(stores.world, combat, packet.bytes, packet.now, packet.age);
  });
}

void ClientFeatures::JoinUiPass() {
  // The lambdas read the current state on every run. The order of the screens below is their
  // priority: a visible reconnect hides the lobby, and the lobby hides the sign-in.
  uiPass.updaters = {
      {"update check", [this] { update.RequestApkUpdate(); }},
      {"back key",
       [this] {
         // While the viewer is open, the back key must not bring up the prompt to close the game.
         if (!viewer->IsOpen()) closeGamePrompt.UpdateCloseGameBackButton();
       }},
      {"heat", [this] { health.Observe(); }},
      {"sign-in notice", [this] { loginChrome.UpdateAuthNotice(); }},
      {"sign-in background", [this] { loginChrome.UpdateBackground(uiPass.suspended && uiPass.suspended()); }},
      {"sign-in keyboard", [this] { authViewport.UpdateAuthViewport(); }},
  };
  // The first screen that is wanted is shown.
  uiPass.screens = {
      {"reconnect", [this] { return reconnect.ReconnectVisible(); },
       [this](const Ref<Element>&) { reconnect.BuildReconnectOverlay(document.modal); }},
      {"lobby", [this] { return lobby.Showing(); },
       [this](const Ref<Element>& layer) {
         // Once the entry's last function has set `inUse`, the lobby still counts as the wanted
         // screen, which keeps the sign-in from taking its place, but nothing is built on this
         // layer.
         if (!lobbyFallback.inUse) lobbyScreen.Build(layer);
       },
       [this] { lobbyFallback.inUse = true; }},
      {"sign-in", [this] { return signInScreen.IsWanted() && !regionRecovery.WorldRegionReuseVisible(); },
       [this](const Ref<Element>& layer) { signInScreen.BuildToolkitLogin(layer); }},
  };
  uiPass.AddKey("signInView", [this] { return int(signInScreen.CurrentView()); });
  uiPass.AddKey("lobbyKey", [this] { return lobby.ToolkitKey(); });
  // Like the screens, each modal pairs a condition with its builder, so closing one means making
  // its condition false, as with `ui.closeGamePrompt`.
  uiPass.modals = {
      {"exit", [this] { return exit.ExitWindowWanted(); }, std::bind_front(&GameExit::BuildExitWindow, &exit)},
      {"close game", [this] { return ui.closeGamePrompt; },
       std::bind_front(&CloseGamePrompt::BuildCloseGamePrompt, &closeGamePrompt)},
  };
}

}  // namespace orvessa
