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

  // Runs a command of the sandbox, such as "give 57 1000" or "party".
  void Command(std::string_view line);
  // Acts as if the player had chosen a link with this command, such as "henna".
  void Visit(std::string_view service) { Command(Concat("link ", service)); }
  // Applies a packet that the sandbox would not send.
  void Receive(ByteSpan packet);
  void Receive(std::string_view hex) { Receive(support::FromHex(hex)); }
  // Scrolls "#name", ".class" or a piece of a text into view and taps it. Throws when it is not there.
  void Tap(std::string_view what);
  // Replaces the text of the field.
  void Type(std::string_view field, std::string_view text);
  void Advance(double seconds);
  void Open(GameWindowKind kind);
  void Settle();
  // Disconnects, and returns when the sign-in screen is back.
  void Disconnect();

  bool Enabled(std::string_view selector) const { return player.Get(selector)->IsEnabledInTree(); }
  // Returns the number of allocations in this many frames in which nothing happens.
  int AllocationsWhileStill(int frames = 40);
  // Saves pictures of the screen at desktop and phone size, in Russian and English. Does nothing in a rig without
  // graphics; icons appear only with the sample game.
  void Picture(std::string_view name);

  GameWindows& windows;
  bool expectsErrors = false;

 private:
  const bool draws, delivered;
};

}  // namespace orvessa
