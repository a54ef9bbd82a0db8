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
    // Gives him the sample game's land, names, icons and models, but a later start. Without it the land is flat and
    // empty.
    bool sampleGame = false;
    // Makes him tap each place five times, 0.3 s apart, like somebody who waits for something, whatever comes up
    // meanwhile.
    bool tapsInSeries = false;
  };

  // The clock must outlive the sessions' workers, which read it for a moment after their end.
  RestlessPlayer(unsigned seed, ManualClock& clock, Options options);

  // Does one thing at random. Ends early when he has closed the game.
  void Move();
  // Plays lines of a script. Beside the commands of every script there are `cut`, `credentials`, `pause SECONDS` and
  // `turn WIDTH HEIGHT SCALE`.
  void Play(const std::string& lines);
  // Presses what a player would press to go on playing. Throws TimeoutError when that leads nowhere.
  void FindWayOn();

  bool HasQuit() const { return quit; }
  // False for every other seed: its line only makes packets late, so there is no reason to drop one.
  bool HasBadLine() const { return badLine; }
  const std::string& Steps() const { return steps; }
  // Requests that cannot be taken back, but were sent by a hasty press.
  std::vector<std::string> HastyDeeds() const { return watch ? watch->Faults() : std::vector<std::string>(); }
  // The windows, pages and states that he has reached, and how often: shows what a run covers.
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
  // Taps once, or in a series when `tapsInSeries` is set.
  void Tap(const std::string& place);
  void StepOn();
  // Returns from a window to the world, but gives up after a few steps.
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
  std::set<std::string_view> around;  // the windows, pages and states that he is in

  SandboxServers servers;
  OpenWorld world;
  ClientRig rig;
  std::optional<PressWatch> watch;
  const Subscription quitting;
};

}  // namespace orvessa
