#pragma once

#include <functional>
#include <memory>
#include <string>

#include "client/entry/entry_files.h"
#include "client/entry/world_region_recovery.h"
#include "runtime/event.h"
#include "runtime/semaphore.h"

namespace orvessa {

class LoadClocks;
class StreamedWorld;
struct ActorState;

// Gets the world ready where the server has put a character that is in the world already: after a teleport, or beyond
// a border that could not be crossed in passing. A failure ends as ClientState::worldLoadError, and can be tried again.
class WorldRegionEntry final : public MainTasks {
 public:
  struct Helpers {
    WorldHost& host;
    LoadReporter& load;
    LoadClocks& clocks;
    WorldRegionRecovery& recovery;
    Semaphore& worldMapGate;
  };

  WorldRegionEntry(ClientState& client, UiState& ui, ActorState& actors, const Helpers& helpers);
  ~WorldRegionEntry() { StopTasks(); }

  // In their order.
  Event<> PlayerTeleported;  // the server has done it, and nothing is loaded yet
  Event<> Leaving;           // what belongs to the old place can go
  Event<> MotionReset;       // at the beginning and at the end: nobody glides from here to there
  Event<> Ended;             // well or not
  // Ends when the character stands still. Unset, it does so anyway.
  std::function<Task<>(CancelToken)> stopPlayer;
  // The character can stand, and the camera's anchor is on it. What this throws fails the preparation.
  std::function<void()> takeControl;

  // Of every world packet, after the stores have had it.
  void ObserveOwnTeleport(ByteSpan packet);
  // In every frame of play. It may begin a preparation.
  void FollowAcrossBorders();

  // `appearing`: the server waits to hear that the character has arrived.
  Task<> PrepareWorldRegion(bool appearing);
  Task<> RetryWorldRegion() { return PrepareWorldRegion(regionAppearingPending); }
  void OnResume();
  void Reset();

 private:
  struct Preparation;

  Vec3 PlayerPosition() const;
  bool MayKeepWorldInView(bool appearing) const;
  void Begin(Preparation& run);
  Task<> Prepare(Preparation* run);
  Task<> OpenAroundPlayer(Preparation* run);
  Task<> Arrive(Preparation* run);
  bool IsCurrent(const Preparation& run) const;
  void RequireCurrent(const Preparation& run) const;
  void ReportPhase(const Preparation& run, const std::string& phase);
  void Fail(const Preparation& run, const std::exception& error);
  void CleanUp(Preparation& run);

  ClientState& client;
  UiState& ui;
  ActorState& actors;
  const Helpers with;
  StreamedWorld& world;
  EntryFiles files;
  bool regionAppearingPending = false;
};

}  // namespace orvessa
