#pragma once

#include <string>
#include <string_view>

#include "dice.h"
#include "support/client/open_world.h"
#include "support/client/signing_in.h"
#include "support/engine/scripted_services.h"

namespace orvessa {

// A player without a plan, on a device and in front of servers that go wrong at random. The seed chooses the device,
// the host and the moves; how the threads meet is left to chance.
class Monkey : Dice {
 public:
  static constexpr char Password[] = "Lamp+9-at-dusk";

  // The clock must outlive the sessions' workers, which read it for a moment after their end.
  Monkey(unsigned seed, ManualClock& clock);

  // Ends early when he has closed the game.
  void Play(int moves);
  // Leaves the application anywhere, and often in the middle of waiting for the servers.
  void PlayUntilInterrupted();
  // Ends all trouble, and does what a player would do to see his characters. Returns early if the game closes
  // meanwhile: the server may have allowed an exit that he requested before. Throws TimeoutError if he does not get
  // there.
  void FindWayBack();

  bool HasQuit() const { return quit; }
  // His moves, each with the state of the client.
  const std::string& Trail() const { return trail; }

 private:
  SandboxOptions ChooseServers();
  RigOptions ChooseDevice();
  void Note(std::string_view move);
  void Frames(int count, double secondsEach = PanelTester::FrameSeconds);
  void Touch(Vec2 place, int finger = 0);
  bool TapIfThere(std::string_view selector);
  void Fill(std::string_view field, std::string text);
  Vec2 AnyPlace();

  void GoOn();
  void TapAnything();
  void UseSeveralFingers();
  void PressAnyKey();
  void TypeAnything();
  void Wait();
  void Pause();
  void TurnScreen();
  void ChangeLanguage();
  void UpsetServers();
  void UpsetDevice();
  void UpsetWorld();

  void OpenExitWindow();
  void EndTrouble();
  void StepTowardsLobby();

  ManualClock& clock;
  std::string trail;
  bool quit = false;

  ScriptedVault* vault = nullptr;
  ScriptedKeyboard* keyboard = nullptr;
  ScriptedNetwork* network = nullptr;
  SandboxServers servers;
  OpenWorld world;
  ClientRig rig;
  const Subscription quitting;
};

}  // namespace orvessa
