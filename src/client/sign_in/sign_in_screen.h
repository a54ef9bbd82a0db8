#pragma once

#include <functional>
#include <optional>

#include "client/sign_in/auth_tab.h"
#include "engine/ui/controls/text_field.h"
#include "session/client_state.h"
#include "ui/base.h"

namespace orvessa {

class AuthViewport;
class SavedAccounts;
class SignIn;
class ToolkitUI;

// The screen shown outside the world and the lobby: one window with one view at a time. It is rebuilt completely each
// time, so everything typed is kept in the client's state.
class SignInScreen {
 public:
  enum class View { WorldFailure, WorldPackDownload, SavedRoute, Entering, Worlds, Update, Form };
  using Parent = const Ref<Element>&;

  SignInScreen(ClientState& client, ToolkitUI& toolkit, SignIn& signIn, SavedAccounts& accounts, AuthViewport& viewport)
      : client(client), toolkit(toolkit), signIn(signIn), accounts(accounts), viewport(viewport) {}

  // ---- Views of other features. Each fills the window's scroll view; any may be empty.
  std::function<void(Parent form)> buildWorldFailure, buildWorldPackDownload;
  std::function<void(Parent window, Parent form)> buildUpdate;
  std::function<void(Parent form, Parent layer)> buildEnteringProgress;
  std::function<bool()> worldPackDownloadRuns, updateOffered;  // called in every frame
  // Shown below the form, and below every view in which the player can act.
  std::function<void(Parent form)> buildGameContentBootstrap;
  std::function<void(Parent form, bool enabled)> buildWorldCatalogRecovery;

  bool IsWanted() const;
  View CurrentView() const;
  void BuildToolkitLogin(Parent layer);
  void BuildLoginSettings(Parent form);

 private:
  void BuildWorlds(Parent form);
  void BuildTabs(Parent layer, Parent window, Parent form);
  void BuildCredentials(Parent form);
  void BuildPasswordEye(const Ref<TextField>& password);

  ClientState& client;
  ToolkitUI& toolkit;
  SignIn& signIn;
  SavedAccounts& accounts;
  AuthViewport& viewport;

  std::optional<AuthTab> authTab;  // unset until the stored tab has been read
  bool passwordVisible = false;
};

}  // namespace orvessa
