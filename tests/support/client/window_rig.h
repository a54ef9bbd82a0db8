#pragma once

#include <gmock/gmock.h>

#include "support/client/open_world.h"
#include "support/client/signing_in.h"
#include "windows/game_windows.h"

namespace orvessa {

struct WindowSurroundings {
  explicit WindowSurroundings(int inhabitants) : servers({.inhabitants = inhabitants, .clock = &clock}) {}

  ManualClock clock;
  SandboxServers servers;
  OpenWorld world;
};

// A player in an open world of the sandbox, on a clock that only Advance moves. Each call returns when the server has
// answered and the view is rebuilt. An error in the log fails the test, unless it is expected.
class WindowRig : public WindowSurroundings, public ClientRig {
 public:
  explicit WindowRig(RigOptions options = {}, int inhabitants = 0);
  ~WindowRig();

  // A command of the sandbox: "give 57 1000", "party".
  void Command(std::string_view line);
  // As if the player had chosen a link with this command: "henna".
  void Visit(std::string_view service) { Command(Concat("link ", service)); }
  // Brings what the sandbox would not say.
  void Receive(ByteSpan packet);
  void Receive(std::string_view hex) { Receive(support::FromHex(hex)); }
  // "#name", ".class" or a piece of a text. It is scrolled into view first. Throws when it is not there.
  void Tap(std::string_view what);
  // In the place of what the field holds.
  void Type(std::string_view field, std::string_view text);
  void Advance(double seconds);
  void Open(GameWindowKind kind);
  void Settle();
  // Until the sign-in screen is back.
  void Disconnect();

  bool Enabled(std::string_view selector) const { return player.Get(selector)->IsEnabledInTree(); }
  // Of so many frames in which nothing happens.
  int AllocationsWhileStill(int frames = 40);
  // Keeps the screen at desk and phone size, in Russian and English. Nothing in a rig without graphics; icons
  // only with the sample game.
  void Picture(std::string_view name);

  GameWindows& windows;
  bool expectsErrors = false;

 private:
  const bool draws, delivered;
};

}  // namespace orvessa
