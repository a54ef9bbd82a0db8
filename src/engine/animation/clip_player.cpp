/*
 * Advances clip states, mixes their tracks by weight and writes the result to the nodes below the
 * owner. In a frame OnAnimate advances the enabled states and then calls Sample, where Mix adds
 * each state to the nodes it touches and Apply writes each touched node once. All states share one
 * list of nodes, so a path has a single mix whichever clips name it. Play only sets weights and
 * fade rates; the fades themselves happen in Advance.
 */
#include "engine/animation/clip_player.h"

#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"

namespace engine {
namespace {

// Sums of steps miss the end of a fade by a rounding error; without this it would last a frame longer.
constexpr float FadeSlack = 1e-5f;

// In a loop of length 1, time 2.5 becomes 0.5 and -0.25 becomes 0.75. A time exactly at the end
// stays there instead of jumping to the start.
float Wrapped(float time, float length, ClipWrap wrap) {
  if (!std::isfinite(time) || length <= 0) return 0;
  if (wrap == ClipWrap::Loop && (time < 0 || time > length)) time -= std::floor(time / length) * length;
  return std::clamp(time, 0.f, length);
}

}  // namespace

void ClipState::Stop() {
  enabled = ended = false;
  time = weight = fadeRate = 0;
}

void ClipState::Advance(float seconds) {
  if (!clip) return Stop();
  if (fadeRate != 0) {
    weight += fadeRate * seconds;
    // A finished fade-out also disables and rewinds the state, so the next Play starts it from 0.
    if (fadeRate < 0 && weight <= FadeSlack) return Stop();
    if (fadeRate > 0 && weight >= 1 - FadeSlack) {
      weight = 1;
      fadeRate = 0;
    }
  }
  const float length = clip->Length();
  time += seconds * speed;
  // Played backwards, a clip ends at 0; at speed 0 it does not end. The state stays enabled here,
  // because OnAnimate still has to show its last pose.
  ended = wrap == ClipWrap::Once && (speed > 0 ? time >= length : speed < 0 && time <= 0);
  time = Wrapped(time, length, wrap);
}

ClipState& ClipPlayer::Add(Clip& clip, std::string name) {
  // Drops a state of the same name and raises the revision for the new one as well.
  Remove(name);
  return *states.emplace_back(new ClipState(clip, std::move(name)));
}

void ClipPlayer::Remove(std::string_view name) {
  ++revision;
  std::erase_if(states, [&](const Owned<ClipState>& state) { return !state || state->name == name; });
}

ClipState* ClipPlayer::State(std::string_view name) const {
  for (const Owned<ClipState>& owned : states) {
    if (ClipState* state = owned.Get(); state && state->name == name) return state;
  }
  return nullptr;
}

std::vector<ClipState*> ClipPlayer::States() const {
  std::vector<ClipState*> all;
  for (const Owned<ClipState>& state : states) {
    if (state) all.push_back(state.Get());
  }
  return all;
}

bool ClipPlayer::Play(std::string_view name, float fadeSeconds) {
  ClipState* chosen = State(name);
  if (!chosen || !chosen->clip) return false;
  const bool fades = fadeSeconds > 0;
  for (const Owned<ClipState>& other : states) {
    if (!other || other.Get() == chosen || !other->enabled) continue;
    if (fades && other->weight > 0) {
      // A weight of 0.5 and a fade of 0.2 seconds give -2.5 per second. Partly faded states thus
      // reach 0 at the same moment as full ones.
      other->fadeRate = -other->weight / fadeSeconds;
    } else {
      other->Stop();
    }
  }
  // A state that is still fading out keeps its weight, so that turning back does not make the pose
  // jump: from 0.4 with a fade of 0.3 seconds it rises by 2 per second. A disabled state fades in
  // from 0.
  chosen->weight = !fades ? 1 : chosen->enabled ? std::min(chosen->weight, 1.f) : 0;
  chosen->fadeRate = fades ? (1 - chosen->weight) / fadeSeconds : 0;
  chosen->enabled = true;
  return true;
}

void ClipPlayer::Stop(std::string_view name) {
  for (const Owned<ClipState>& state : states) {
    if (state && (name.empty() || state->name == name)) state->Stop();
  }
}

bool ClipPlayer::IsPlaying(std::string_view name) const {
  return std::ranges::any_of(states, [&](const Owned<ClipState>& state) {
    return state && state->enabled && (name.empty() || state->name == name);
  });
}

void ClipPlayer::Bind(ClipState& state, std::span<const ClipTrack> tracks) {
  // The bindings go by track index, so they mean nothing for another clip.
  if (std::exchange(state.boundClip, state.clip) != state.clip) state.nodeOfTrack.clear();
  // Tracks are only appended to a clip, so those bound earlier can be skipped; usually nothing is
  // left to do.
  for (const ClipTrack& track : tracks.subspan(state.nodeOfTrack.size())) {
    const auto [found, isNew] = nodeOfPath.try_emplace(track.Path(), std::uint32_t(nodes.size()));
    // The pointer to the key stays valid when the map grows, because an unordered_map does not
    // move its elements.
    if (isNew) nodes.push_back({.path = &found->first});
    Ref<SceneObject>& object = nodes[found->second].object;
    // If nothing is found, Mix passes over the node until a newly bound track names the same path.
    if (!object.WasSet()) object = Owner().AtPath(track.Path());
    state.nodeOfTrack.push_back(found->second);
  }
}

void ClipPlayer::Mix(ClipState& state) {
  // Tracks comes first because it fills the clip; the length is then that of the real curves and
  // not the one given in advance.
  const std::span<const ClipTrack> tracks = state.clip->Tracks();
  const float length = state.clip->Length(), time = Wrapped(state.time, length, state.wrap);
  ClipTrack::Prefetch(tracks, length > 0 ? time / length : 0);
  Bind(state, tracks);
  for (std::size_t i = 0; i < tracks.size(); ++i) {
    Node& node = nodes[state.nodeOfTrack[i]];
    if (!node.object.WasSet()) continue;
    // The first state that touches a node in this pass clears the mix of the last one; later
    // states add to it.
    if (!std::exchange(node.touched, true)) node.mix = {};
    node.mix.Add(tracks[i].At(time), state.weight);
  }
}

void ClipPlayer::Apply(Node& node) {
  SceneObject* object = node.object.Get();
  if (!object) {
    // The object was set when it was bound but is gone now, so another one at the same path takes
    // its place.
    object = Owner().AtPath(*node.path);
    if (!object) return;
    node.object = object;
  }
  object->SetLocal(node.mix.Over(object->Local()));
}

void ClipPlayer::Sample() {
  for (Node& node : nodes) node.touched = false;
  // Iterates by index, because filling a clip runs its maker's code, which may add states.
  for (std::size_t i = 0; i < states.size(); ++i) {
    if (ClipState* state = states[i].Get(); state && state->enabled && state->weight > 0 && state->clip) Mix(*state);
  }
  for (Node& node : nodes) {
    if (node.touched) Apply(node);
  }
}

void ClipPlayer::Sample(Clip& clip, float time, SceneObject& root) {
  const std::span<const ClipTrack> tracks = clip.Tracks();
  time = Wrapped(time, clip.Length(), clip.wrap);
  for (const ClipTrack& track : tracks) {
    if (SceneObject* object = root.AtPath(track.Path())) object->SetLocal(track.At(time).Over(object->Local()));
  }
}

bool ClipPlayer::IsSeen() {
  // Asks the renderer that was seen last time first, which usually saves collecting all of them.
  if (seenLast && seenLast->IsRunning() && seenLast->WasSeen()) return true;
  Owner().Collect(renderers, Include::ActiveOnly);
  const auto seen = std::ranges::find_if(renderers, &Renderer::WasSeen);
  seenLast = seen != renderers.end() ? *seen : nullptr;
  // A player with no active renderers below it counts as seen, or onlyWhenSeen would keep it from
  // ever being posed.
  return seenLast || renderers.empty();
}

Component* ClipPlayer::CloneTo(SceneObject& target, const CloneMap&) const {
  auto& copy = target.Add<ClipPlayer>();
  copy.playsOnStart = playsOnStart;
  copy.first = first;
  copy.onlyWhenSeen = onlyWhenSeen;
  for (const ClipState* state : States()) {
    if (!state->clip) continue;
    // Time, weight and enabled are left at their defaults, so the copy does not continue what the
    // original plays. Node bindings are not copied either, since they point to the original's
    // objects.
    ClipState& added = *copy.states.emplace_back(new ClipState(*state->clip, state->name));
    added.wrap = state->wrap;
    added.speed = state->speed;
  }
  return &copy;
}

void ClipPlayer::OnStart() {
  // A clip that was started before this call takes precedence over `first`.
  if (playsOnStart && !IsPlaying()) Play(first);
}

void ClipPlayer::OnAnimate() {
  const auto seconds = float(Engine::Current().frame.step);
  bool plays = false, ends = false;
  for (const Owned<ClipState>& owned : states) {
    ClipState* state = owned.Get();
    if (!state || !state->enabled) continue;
    state->Advance(seconds);
    plays = true;
    ends |= state->ended;
  }
  // Sets the last pose of a clip even while nothing is seen: nothing would set it later.
  if (plays && (ends || !onlyWhenSeen || IsSeen())) Sample();
  if (!ends) return;
  for (const Owned<ClipState>& state : states) {
    // Has to wait until after Sample, which skips stopped states: stopping earlier would lose the
    // final pose.
    if (state && state->ended) state->Stop();
  }
}

void ClipPlayer::OnDestroy() {
  states.clear();
  nodes = std::vector<Node>();
}

}  // namespace engine
