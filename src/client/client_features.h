#pragma once

#include "actors/actor_state.h"
#include "actors/actor_templates.h"
#include "client/lobby/lobby_fallback.h"
#include "client/lobby/lobby_screen.h"
#include "client/sandbox_entry.h"
#include "client/sign_in/auth_viewport.h"
#include "client/sign_in/login_chrome.h"
#include "client/sign_in/reconnect.h"
#include "client/sign_in/sign_in.h"
#include "client/sign_in/sign_in_screen.h"
#include "engine/engine.h"
#include "host/asset_gallery.h"
#include "runtime/files.h"
#include "session/client_state.h"
#include "session/drain/packet_chain.h"
#include "ui/shell/interface_document.h"
#include "ui/shell/ui_pass.h"
#include "ui/ui_state.h"

namespace orvessa {

struct ClientOptions {
  FilePath dataFolder;  // what the client keeps from run to run lies here
  Clock* clock = &Clock::System();
  std::function<void(HostConfiguration&)> configureHost{};  // before the content host starts
};

// Everything that the controller owns, in the order in which it is built. It ends in the reverse order, so whatever a
// feature has installed in an earlier one is taken back first.
struct ClientFeatures {
  ClientFeatures(Engine& engine, SceneObject& root, const ClientOptions& options, DisconnectFunction disconnect);

  Engine& engine;
  const DisconnectFunction disconnect;

  AssetGallery host;
  ClientState client;
  ActorState actors;
  ActorTemplates templates{actors, host};
  UiState ui;
  InterfaceDocument document;

  SavedAccounts accounts;
  Reconnect reconnect;
  SignIn signIn;
  SandboxEntry sandbox;
  AuthViewport authViewport;
  SignInScreen signInScreen;
  LoginChrome loginChrome;

  CharacterPreview preview{engine, client.clock, &host};
  CharacterLobbyPanel lobby{engine, client, host, preview, disconnect};
  LobbyScreen lobbyScreen{engine, client, document.toolkit, lobby, preview};
  LobbyFallback lobbyFallback{engine, client, lobby, preview};

  // The two tables through which features are called. They come last, so they go first.
  PacketChain packets;
  UiPass uiPass;

 private:
  void Connect();
  void ConnectSignIn();
  void ConnectLobby();
  void JoinPacketChain();
  void JoinUiPass();
};

}  // namespace orvessa
