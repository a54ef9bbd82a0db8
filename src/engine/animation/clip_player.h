#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/animation/clip.h"
#include "engine/scene/component.h"

namespace engine {

class Renderer;

/// One clip in one player, under the name that it has there.
class ClipState final : public Object {
 public:
  Ref<Clip> clip;
  float time = 0, speed = 1, weight = 0;
  bool enabled = false;
  ClipWrap wrap;

 private:
  friend class ClipPlayer;

  ClipState(Clip& clip, std::string name) : Object(std::move(name)), clip(clip), wrap(clip.wrap) {}
  void Stop();
  void Advance(float seconds);

  float fadeRate = 0;  // weight per second
  bool ended = false;
  Ref<Clip> boundClip;
  std::vector<std::uint32_t> nodeOfTrack;
};

/// Advances its enabled states and poses the nodes below it, between updates and late updates.
/// States mix by weight, divided by the sum of those that touch a property; a property that no state touches stays as
/// it is.
class ClipPlayer final : public Component {
 public:
  /// Replaces a state of the same name.
  ClipState& Add(Clip& clip, std::string name);
  void Remove(std::string_view name);
  /// Case-sensitive. Null when there is no such state.
  ClipState* State(std::string_view name) const;
  /// In the order of adding.
  std::vector<ClipState*> States() const;
  /// Changes whenever a clip is added or removed.
  std::uint32_t Revision() const { return revision; }

  /// Enables the state at its current time and stops the others, at once or by a linear fade. False when there is no
  /// such clip.
  bool Play(std::string_view name, float fadeSeconds = 0);
  /// Stops and rewinds the state of that name, or all states without a name.
  void Stop(std::string_view name = {});
  bool IsPlaying(std::string_view name = {}) const;

  /// Poses the nodes now from the enabled states, also while disabled or inactive.
  void Sample();
  /// Poses the nodes below `root` from one clip, without a player.
  static void Sample(Clip& clip, float time, SceneObject& root);

  bool playsOnStart = true;
  std::string first;          // the clip that it starts with
  bool onlyWhenSeen = false;  // skips the posing, not the time, while no renderer below it is seen

  Component* CloneTo(SceneObject& target, const CloneMap& map) const override;
  void OnStart() override;
  void OnAnimate() override;
  void OnDestroy() override;

 private:
  struct Node {
    Ref<SceneObject> object;
    const std::string* path;
    bool touched = false;
    PoseMix mix{};
  };

  void Bind(ClipState& state, std::span<const ClipTrack> tracks);
  void Mix(ClipState& state);
  void Apply(Node& node);
  bool IsSeen();

  std::vector<Owned<ClipState>> states;
  std::uint32_t revision = 0;
  std::vector<Node> nodes;
  std::unordered_map<std::string, std::uint32_t> nodeOfPath;
  Ref<Renderer> seenLast;
  std::vector<Renderer*> renderers;  // a member only so that collecting renderers allocates nothing
};

}  // namespace engine
