/*
 * Builds the whole client as one struct whose members are initialised from top to bottom, with
 * each feature handed references to the parts it works with. Shared state such as client, ui and
 * actors sits near the top, and the features that read and change it follow. Most references point
 * upwards; where one points down, it is wrapped in a lambda that runs later. Moving a member
 * therefore changes both what its constructor may touch and what still exists while it is
 * destroyed.
 */
#pragma once

#include "actors/actor_state.h"
#include "actors/templates/actor_templates.h"
#include "client/client_health.h"
#include "client/developer_commands.h"
#include "client/entry/content_screens.h"
#include "client/entry/load_clocks.h"
#include "client/entry/loading_screen.h"
#include "client/entry/lobby_warm_up.h"
#include "client/entry/network_card.h"
#include "client/entry/report_context.h"
#include "client/entry/shader_warm_up.h"
#include "client/entry/world_catalog_refresh.h"
#include "client/entry/world_entry.h"
#include "client/entry/world_region_entry.h"
#include "client/exit/close_game_prompt.h"
#include "client/lobby/lobby_fallback.h"
#include "client/lobby/lobby_screen.h"
#include "client/notices/background_notice.h"
#include "client/sandbox_entry.h"
#include "client/sign_in/auth_viewport.h"
#include "client/sign_in/login_chrome.h"
#include "client/sign_in/reconnect.h"
#include "client/sign_in/sign_in.h"
#include "client/sign_in/sign_in_screen.h"
#include "client/update/app_update.h"
#include "client/update/app_update_screen.h"
#include "client/world/actor_pass.h"
#include "engine/engine.h"
#include "host/content_host.h"
#include "runtime/files.h"
#include "session/client_state.h"
#include "session/drain/packet_chain.h"
#include "ui/crests/small_crest_cache.h"
#include "ui/shell/interface_document.h"
#include "ui/shell/ui_pass.h"
#include "ui/ui_state.h"
#include "world/camera/world_view.h"
#include "world/world_features.h"

namespace orvessa {

// These types are held below only through std::unique_ptr, so a declaration is enough here. The
// constructor and destructor of ClientFeatures must be defined where all of them are complete.
class ActorTracks;
class AudioFeatures;
class AutoHuntFeatures;
class ControlFeatures;
class EffectFeatures;
class GameWindows;
class HudFeatures;
class InspectionPanels;
class InventorySkillsPanel;
class ObjectFeatures;
class OthersHud;
class PerformanceTools;
class ResourceViewer;
class VoiceButton;

struct ClientOptions {
  FilePath dataFolder;   // where the client keeps its data from run to run
  FilePath downloads{};  // the player's folder for downloads, to which reports are exported; empty: none
  Clock* clock = &Clock::System();
  std::function<void(HostConfiguration&)> configureHost{};  // called before the content host starts
  WorldHost* world = nullptr;  // replaces the content host's own world; must outlive the client
};

// Everything that the controller owns, in the order of construction. Destruction runs in the reverse order, so whatever
// a feature has installed in an earlier one is removed first.
struct ClientFeatures {
  ClientFeatures(Engine& engine, const ClientOptions& options, DisconnectFunction disconnect);
  ~ClientFeatures();

  Engine& engine;
  const DisconnectFunction disconnect;

  ClientHealth health{engine};
  WorldFeatures scenery;
  ContentHost host;
  // A reference cannot be rebound, so the choice between the host's own world and
  // ClientOptions::world is final once construction is done. It stands after host because the
  // default world belongs to the host.
  WorldHost& world;
  ClientState client;
  ActorState actors;
  ActorTemplates templates{engine, client, actors, host};
  UiState ui;
  InterfaceDocument document;
  WorldView view{engine, ui, document.pointerGate};

  SavedAccounts accounts;
  Reconnect reconnect;
  SignIn signIn;
  SandboxEntry sandbox;
  AuthViewport authViewport;
  SignInScreen signInScreen;
  LoginChrome loginChrome;

  CharacterPreview preview{engine, client.clock, &host,
                           [this](std::string modelId) { return templates.LoadTemplate(std::move(modelId)); }};
  CharacterLobbyPanel lobby{engine, client, host, preview, disconnect};
  LobbyScreen lobbyScreen{engine, client, document.toolkit, lobby, preview};
  // The lambda names entry, which is declared further down and does not exist yet at this point.
  // That works only as long as LobbyFallback calls it neither from its constructor nor from its
  // destructor, since entry is also destroyed earlier.
  LobbyFallback lobbyFallback{engine, client, lobby, preview, [this] { return entry.ChooseCharacter(); }};

  LoadReporter load{client};
  LoadClocks clocks{client, world};
  LobbyWarmUp lobbyWarmUp{engine.device.facts, client, host, preview, lobby};
  WorldRegionRecovery regionRecovery{client, ui};
  Semaphore worldMapGate{1};  // only one world is prepared at a time
  WorldEntry entry{client, ui, actors, {host, world, templates, load, clocks, regionRecovery, worldMapGate}};
  // Receives the same load, clocks, regionRecovery and worldMapGate as entry. Sharing the gate is
  // what makes the limit of one preparation hold across both; a gate for each would let them
  // overlap.
  WorldRegionEntry regionEntry{client, ui, actors, {world, load, clocks, regionRecovery, worldMapGate}};
  WorldCatalogRefresh catalogRefresh{client, ui, {host, templates, regionRecovery, entry, disconnect}};
  ShaderWarmUp shaderWarmUp{engine.resources};
  LoadingScreen loadingScreen{engine, client, world, load};
  ContentScreens contentScreens{client, document.toolkit, host, world, regionRecovery, disconnect};
  NetworkStatePublisher networkState{engine.device.network};
  ReportContext reportContext{engine, client, actors, templates};
  GameExit exit{engine, client, ui, document};
  CloseGamePrompt closeGamePrompt{engine, client, ui, document, exit};

  SmallCrestCache crests;
  AppUpdate update{engine.device, client.clock, ui, host};
  // The bound function keeps the address of signInScreen, which is declared above and so outlives
  // this screen.
  AppUpdateScreen updateScreen{document.toolkit, update,
                               std::bind_front(&SignInScreen::BuildLoginSettings, &signInScreen)};
  BackgroundNotice backgroundNotice{engine.device, client};

  std::unique_ptr<AudioFeatures> audio;
  std::unique_ptr<ActorFeatures> actorFeatures;
  // Dereferences actorFeatures while members are still being initialised, so the pointer must be
  // filled in the constructor's initialiser list; assigning it in the body would be too late.
  // Replacing the object afterwards would leave this reference dangling.
  ActorPass actorPass{engine, client, *actorFeatures};
  std::unique_ptr<ActorTracks> tracks;
  std::unique_ptr<EffectFeatures> effects;
  std::unique_ptr<ControlFeatures> controls;
  std::unique_ptr<ObjectFeatures> objects;
  std::unique_ptr<GameWindows> windows;
  std::unique_ptr<InventorySkillsPanel> panel;
  std::unique_ptr<AutoHuntFeatures> autoHunt;
  std::unique_ptr<HudFeatures> hud;
  std::unique_ptr<OthersHud> othersHud;
  std::unique_ptr<VoiceButton> voiceButton;
  // Code that uses this pointer has to test it first.
  std::unique_ptr<InspectionPanels> inspection;  // null with game delivery
  std::unique_ptr<ResourceViewer> viewer;
  std::unique_ptr<PerformanceTools> performance;
  // Takes the struct while it is still under construction. DeveloperCommands stores the reference
  // and reads only engine from it at this stage.
  DeveloperCommands commands{*this};

  Subscription npcModelNames;
  // Placed below the features, so the subscriptions end before the objects that their handlers may
  // refer to are destroyed.
  std::vector<Subscription> wires;  // subscriptions of one feature to the events of another

  // The two tables through which features are called. They come last, so that they are destroyed first.
  PacketChain packets;
  UiPass uiPass;

 private:
  void Connect();
  void ConnectSignIn();
  void ConnectLobby();
  void ConnectEntry();
  void ConnectUpdate();
  void ConnectNames();
  void JoinPacketChain();
  void JoinUiPass();
};

}  // namespace orvessa
