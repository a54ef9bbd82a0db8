#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "dice.h"
#include "press_watch.h"
#include "support/client/open_world.h"
#include "support/client/signing_in.h"

namespace orvessa {

// A player in the middle of the game who does whatever comes to his mind, on a bad line. The seed chooses his moves;
// how the threads meet is left to chance. All that he does is lines of a script.
class RestlessPlayer : Dice {
 public:
  struct Options {
    // He sees its land, names, icons and models, but begins later; without it the land is flat and empty.
    bool sampleGame = false;
    // Where he taps, he taps five times, 0.3 s apart: somebody who waits for something, whatever comes up meanwhile.
    bool tapsInSeries = false;
  };

  // The clock outlives the sessions' workers, which read it for a moment after their end.
  RestlessPlayer(unsigned seed, ManualClock& clock, Options options);

  // One thing that he does. Ends early when he has closed the game.
  void Move();
  // Beside the commands of every script there are `cut`, `credentials`, `pause SECONDS` and
  // `turn WIDTH HEIGHT SCALE`.
  void Play(const std::string& lines);
  // He presses what a player would press to go on playing. TimeoutError where that leads nowhere.
  void FindWayOn();

  bool HasQuit() const { return quit; }
  // Every other seed's line only makes packets late; then there is no reason to drop one.
  bool HasBadLine() const { return badLine; }
  const std::string& Steps() const { return steps; }
  // What he has done by presses that came too early to mean it.
  std::vector<std::string> HastyDeeds() const { return watch ? watch->Faults() : std::vector<std::string>(); }
  // The windows, pages and states that he has come to, each with how often: for whoever wants to know what a run tries.
  std::string Journey() const;

 private:
  void Frame();
  void LookAround();
  void AddCommands(InputScript& script);

  std::string_view AnyOf(std::string_view list);
  std::string AnyPlace();
  std::string PlaceOf(const Ref<Element>& element) const;
  bool Reaches(const Ref<Element>& element) const;
  bool Plays() const;
  bool TapIfReached(std::string_view selector);
  // One tap or a series, as he is.
  void Tap(const std::string& place);
  void StepOn();
  // Back from a window to the world, if that goes quickly.
  void LookUp();

  void TapSomething();
  void Drag();
  void OpenWindow();
  void Walk();
  void Travel();
  void Fight();
  void Type();
  void Wait();
  void MeetFate();
  void UpsetDevice();
  void UpsetLine();

  const bool badLine, tapsInSeries;
  ManualClock& clock;
  std::string steps;
  bool quit = false;
  double resumeAt = 0;
  int nextWindow = 0;
  std::map<std::string_view, int> visits;
  std::set<std::string_view> around;  // what he is in the middle of

  SandboxServers servers;
  OpenWorld world;
  ClientRig rig;
  std::optional<PressWatch> watch;
  const Subscription quitting;
};

}  // namespace orvessa
