#pragma once

#include <functional>
#include <string_view>

#include "engine/engine.h"
#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

class ActorFeatures;
struct ClientState;
struct ShownActor;
struct WorldEntity;

// Updates every selected actor once a frame, by rank: gives it an avatar, dresses it, moves it, puts it on the ground
// and chooses its clip. A failure with one actor does not affect the others.
class ActorPass {
 public:
  ActorPass(const Engine& engine, const ClientState& client, ActorFeatures& actors)
      : engine(engine), client(client), actors(actors) {}

  void Run();

  // Callbacks of other features. Each does nothing while it is empty.
  std::function<bool(int id)> isFishing;  // fishing actors are always shown in full detail
  // These two return true if they have replaced the pass's own work: placing and animating, or the choice of the clip.
  std::function<bool(WorldEntity&, ShownActor&, double now)> presentPassenger;
  std::function<bool(WorldEntity&, ShownActor&)> tryAnimateFishing;
  // Called after an actor has been placed, for ripples and footprints.
  std::function<void(const WorldEntity&, const ShownActor&, Vec3 presented)> observeStep;
  // Returns how far a spectator has moved the camera from the character.
  std::function<Vec3()> spectatorCameraOffset;

  // Call after the pass: moves the camera's anchor to the player's own character. Returns where that is shown, if it
  // is.
  std::optional<Vec3> FollowPlayer();

 private:
  struct Turn;

  void Update(Turn& turn);
  bool IsImportant(const Turn& turn) const;
  bool Move(Turn& turn);
  void Face(const Turn& turn);
  void Settle(const Turn& turn);
  void ChooseClip(const Turn& turn);
  std::string_view PlainAction(const Turn& turn) const;
  void Hold(const Turn& turn);
  void RecalibrateFeet(const Turn& turn);

  const Engine& engine;
  const ClientState& client;
  ActorFeatures& actors;
  bool playerMotionReported = false;
};

}  // namespace orvessa
