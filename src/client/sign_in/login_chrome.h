#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/engine.h"
#include "session/client_state.h"
#include "ui/shell/interface_document.h"

namespace orvessa {

class ContentHost;
class AuthParallaxBackground;
class SignIn;
class SignInScreen;
class ToolkitNotice;

// The surroundings of the screens before the world, which survive their rebuilds: the landscape, the name with the
// version, and the notice that shows the client's message.
class LoginChrome {
 public:
  LoginChrome(Engine& engine, ClientState& client, InterfaceDocument& document, ContentHost& host, SignIn& signIn,
              SignInScreen& screen);
  ~LoginChrome();

  // Call both in every frame. Behind a hidden interface the landscape is neither created nor moved.
  void UpdateAuthNotice();
  void UpdateBackground(bool interfaceIsHidden);

  // Whether a message is worth a notice. False for what the screen shows anyway.
  bool AuthNoticeText(std::string_view text) const;
  const ToolkitNotice& Notice() const;

 private:
  bool TakesNotices() const;
  void AnnounceContentFailure();

  Engine& engine;
  ClientState& client;
  InterfaceDocument& document;
  ContentHost& host;
  SignIn& signIn;
  SignInScreen& screen;

  std::unique_ptr<AuthParallaxBackground> parallax;
  const Ref<ToolkitNotice> notice;
  std::string messageSeen;
  std::int64_t refusalsSeen = 0;
  bool busySeen = false, contentFailureShown = false;
};

}  // namespace orvessa
