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

// Once a frame, for every chosen actor by rank: gives him his avatar, dresses him, moves him on, stands him on the
// ground and picks his clip. A failure with one costs no other his turn.
class ActorPass {
 public:
  ActorPass(const Engine& engine, const ClientState& client, ActorFeatures& actors)
      : engine(engine), client(client), actors(actors) {}

  void Run();

  // What other features add. Each does nothing while it is empty.
  std::function<bool(int id)> isFishing;  // then he is shown with all care
  // These two give true when they have done it in the pass's place: placing and animating, and the choice of the clip.
  std::function<bool(WorldEntity&, ShownActor&, double now)> presentPassenger;
  std::function<bool(WorldEntity&, ShownActor&)> tryAnimateFishing;
  // After he is placed: for ripples and footprints.
  std::function<void(const WorldEntity&, const ShownActor&, Vec3 presented)> observeStep;
  // How far a spectator has moved the camera from his character.
  std::function<Vec3()> spectatorCameraOffset;

  // After the pass: the camera's anchor goes to the own character. Gives where that is shown, if it is.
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
