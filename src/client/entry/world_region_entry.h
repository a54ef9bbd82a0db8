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

// Prepares the world around a character that is already in it: after a teleport, or beyond a border that could not be
// crossed without a stop. A failure ends as ClientState::worldLoadError, and can be retried.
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

  // In the order in which they are raised.
  Event<> PlayerTeleported;  // the server has moved the character, and nothing is loaded yet
  Event<> Leaving;           // whatever belongs to the old place can be removed
  Event<> MotionReset;  // at the beginning and at the end, so that no actor glides from the old place to the new one
  Event<> Ended;        // with success or without
  // Completes when the character stands still. While unset, the preparation does not wait for that.
  std::function<Task<>(CancelToken)> stopPlayer;
  // Called when the character can stand, and the camera's anchor is on it. An exception makes the preparation fail.
  std::function<void()> takeControl;

  // Call for every world packet, after the stores have processed it.
  void ObserveOwnTeleport(ByteSpan packet);
  // Call in every frame of play. May begin a preparation.
  void FollowAcrossBorders();

  // `appearing`: the server waits for the message that the character has arrived.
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
