/*
 * Shows what accompanies an actor: a mount that carries the body, an agathion that trails beside
 * its head and cubics that circle above it. Observe compares the server's state with what is shown
 * and starts loads; Adopt finishes them later, unless Clear has cancelled the request meanwhile.
 * Step then places everything from the current pose, seat first, because the head height on which
 * the others depend can come from it. Retire takes everything down, after which Observe does
 * nothing.
 */
#include "actors/mounts/actor_attachment_visual.h"

#include <numbers>

#include "actors/animation/avatar_animation.h"
#include "models/templates/avatar_template_resources.h"
#include "runtime/log.h"
#include "state/world/world_entity.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {
namespace {

constexpr std::string_view SeatNames[] = {"Ride", "Rider", "Bip01 Ride", "MountPoint"};
constexpr float GuessedSeatShare = 0.65f, LowestGuessedSeat = 0.5f, HighestGuessedSeat = 3;
constexpr float MountFadeSeconds = 0.15f, AgathionFadeSeconds = 0.25f;
constexpr float HeadlessHeight = 1.65f, AboveHead = 0.2f;

// Lengths in multiples of the height of the owner's head.
constexpr float AgathionSnapHeights = 12, AgathionMovingHeights = 0.25f;
constexpr Vec3 AgathionOffset(0.2f, 0.04f, -0.12f);
constexpr float AgathionBob = 0.035f, AgathionBobRate = 2.1f;
constexpr float AgathionFollowSeconds = 0.45f, AgathionTurnRate = 6, AgathionLongestStep = 0.1f;

constexpr float CubicSize = 0.12f, CubicReferenceHeight = 0.66f;
constexpr double CubicOrbitRate = 1.2, CubicEffectRetrySeconds = 1;

std::optional<Bounds> BoundsOf(std::span<const Ref<Renderer>> renderers) {
  BoundsOfPoints all;
  for (const Ref<Renderer>& renderer : renderers) {
    if (renderer) all.Add(renderer->WorldBounds());
  }
  return all.IsEmpty() ? std::nullopt : std::optional(all.Box());
}

// Uses boxes that follow the pose. A template's boxes cover every pose, so their centre would be off the visible body.
void FollowPose(std::span<const Ref<Renderer>> renderers) {
  for (const Ref<Renderer>& renderer : renderers) {
    if (auto* skinned = dynamic_cast<SkinnedRenderer*>(renderer.Get())) skinned->boundsFollowPose = true;
  }
}

}  // namespace

// ---- A creature

void ActorAttachmentVisual::Creature::Clear() {
  // Cancelling comes first, because the assignment drops the request, and a load still running
  // would then put its model into the emptied creature.
  if (request) request->Cancel();
  *this = {};
}

void ActorAttachmentVisual::Creature::Show(SceneObject& model) {
  // For a mount this takes the place of the fallback shape that ChangeMount put here.
  object = Owned<SceneObject>(model);
  WorldEntityRenderLayer::Configure(model, true);
  model.SetActive(true);
  std::vector<Renderer*> found;
  model.Collect(found, Include::Everything);
  renderers.assign(found.begin(), found.end());
  player = model.FindBelow<ClipPlayer>(Include::Everything);
  if (!player) return;
  for (ClipState* state : player->States()) {
    state->wrap = ClipWrap::Loop;
    // The first clip whose name starts with the action wins; later matches are ignored.
    if (!run && NameStarts(state->name, ActorAction::Run)) run = state;
    if (!wait && NameStarts(state->name, ActorAction::Wait)) wait = state;
  }
}

void ActorAttachmentVisual::Creature::Play(bool moving, float fadeSeconds) {
  // With only one of the two clips, that one plays whether the creature moves or not. With
  // neither, nothing is played.
  const Ref<ClipState> wanted = (moving && run) || !wait ? run : wait;
  // Remembering the clip lets callers ask again and again without restarting it.
  if (wanted && std::exchange(playing, wanted) != wanted) player->Play(wanted->name, fadeSeconds);
}

// ---- Updates from the server

ActorAttachmentVisual::ActorAttachmentVisual(SceneObject& body, AvatarAnimation& animation)
    : rider(body), riderAnimation(animation) {}

void ActorAttachmentVisual::Observe(const WorldEntity& actor, const AttachmentSources& sources, double now) {
  if (retired) return;
  // A dead actor counts as having no mount and no agathion, so death removes them and revival
  // loads them again.
  if (const int npc = actor.dead ? 0 : actor.mountNpcId; npc != mount.npc)
    ChangeMount(npc, actor.FlyingMounted(), sources);
  if (const int npc = actor.dead ? 0 : actor.agathionId; npc != agathion.npc) {
    agathion.Clear();
    follow.reset();
    // Set after Clear, which resets it. It is kept even if the load fails, so the same id is not
    // requested again at the next update.
    agathion.npc = npc;
    Request(agathion, sources);
  }
  ObserveCubics(actor, sources, now);
  // The server leaves an actor "moving" after it has arrived.
  if (mount.player) mount.Play(riderAnimation && riderAnimation->MovementMetresPerSecond() > 0, MountFadeSeconds);
}

void ActorAttachmentVisual::ChangeMount(int npc, bool flying, const AttachmentSources& sources) {
  if (!rider) return;
  // On a change from one mount to another the body is moved back instead of saved; otherwise the
  // height of the old seat would become part of riderPosition.
  if (mount.object)
    rider->SetLocalPosition(riderPosition);
  else
    riderPosition = rider->LocalPosition();
  mount.Clear();
  nativeMount = false;
  mount.npc = npc;
  if (npc <= 0) return;
  // The fallback carries the rider while the model loads, and remains if there is no model or the
  // load fails.
  const AttachmentGeometry::Fallback fallback = geometry.Mount(Owner(), flying);
  mount.object = Owned<SceneObject>(fallback.mount);
  seat = fallback.seat;
  SeatRider();
  Request(mount, sources);
}

void ActorAttachmentVisual::Request(Creature& creature, const AttachmentSources& sources) {
  const std::string modelId = creature.npc > 0 ? sources.modelId(creature.npc) : "";
  if (modelId.empty()) return;
  const CancelToken token = creature.request.emplace().Token();
  // A scale of 0 leaves the model's own scale alone, as for mounts.
  Adopt(&creature, modelId, sources.load(modelId, token), &creature == &agathion ? sources.scale(creature.npc) : 0)
      .Detach();
}

Task<> ActorAttachmentVisual::Adopt(Creature* creature, std::string modelId, Task<Ref<SceneObject>> loading,
                                    float scale) {
  // Copied before the wait, because creature->request may belong to a newer load by the time this
  // one ends.
  const CancelToken token = creature->request->Token();
  loading.Ignore();
  try {
    const Ref<SceneObject> original = co_await loading;
    // The actor may have changed its mount or agathion during the load, and a late model must not
    // replace the newer one.
    if (token.IsCancelled()) co_return;
    SceneObject& model = AvatarTemplateResources::Clone(original, &Owner());
    if (scale > 0) model.SetLocalScale(model.LocalScale() * scale);
    creature->Show(model);
    if (creature == &mount) FindSeat();
    if (creature == &agathion) FollowPose(agathion.renderers);
  } catch (const std::exception& error) {
    if (token.IsCancelled()) co_return;
    LogWarning(creature == &mount ? "Mount native model unavailable · " : "Agathion model unavailable · ", modelId,
               " · ", error.what());
  }
}

void ActorAttachmentVisual::FindSeat() {
  std::vector<SceneObject*> nodes;
  mount.object->Collect(nodes, Include::Everything);
  // The order of the nodes decides, not that of SeatNames: the first node that bears any of the
  // names is the seat.
  const auto named = std::ranges::find_if(nodes, [](const SceneObject* node) {
    return std::ranges::any_of(SeatNames,
                               [&](std::string_view seatName) { return EqualsNoCase(node->name, seatName); });
  });
  if (named != nodes.end()) {
    seat = *named;
  } else {
    const Vec3 feet = Owner().Position();
    const std::optional<Bounds> box = BoundsOf(mount.renderers);
    const float height = std::max(1.f, box ? box->Max().y - feet.y : 0);
    seat = SceneObject::Create("Rider seat", mount.object.Get());
    // A mount whose box ends 2 m above the owner's position gets its seat at 1.3 m; one of 6 m
    // would get 3.9 m and is limited to 3 m.
    seat->SetPosition(feet + Vec3(0, std::clamp(height * GuessedSeatShare, LowestGuessedSeat, HighestGuessedSeat), 0));
  }
  nativeMount = true;
  SeatRider();
}

void ActorAttachmentVisual::ObserveCubics(const WorldEntity& actor, const AttachmentSources& sources, double now) {
  const int wanted = actor.dead ? 0 : std::min(MaximumCubics, int(actor.cubics->size()));
  // The count is compared as well, since death and revival change it to 0 and back even under the
  // same revision.
  if (std::exchange(cubicRevision, actor.cubicRevision) != actor.cubicRevision || wanted != CubicCount()) {
    cubics.clear();
    // Lets the new cubics ask for their effects below in this same call.
    nextCubicEffects = 0;
    for (int i = 0; i < wanted; ++i) {
      const int id = (*actor.cubics)[i];
      cubics.push_back(
          {id, Owned<SceneObject>(geometry.Part(Owner(), AttachmentGeometry::Primitive::Cube, Concat("Cubic ", id),
                                                Vec3(CubicSize), AttachmentGeometry::CubicColor(id)))});
    }
  }
  if (cubics.empty() || !sources.makeCubic || now < nextCubicEffects) return;
  nextCubicEffects = now + CubicEffectRetrySeconds;
  for (int i = 0; i < CubicCount(); ++i) {
    // Only cubics still without an effect ask again, once a second at most. Until one succeeds,
    // StepCubics shows the plain cube.
    if (!cubics[i].effect) cubics[i].effect = sources.makeCubic(cubics[i].id, i);
  }
}

void ActorAttachmentVisual::Retire() {
  if (std::exchange(retired, true)) return;
  // Must precede Clear, which drops the object that tells whether the body is mounted.
  if (rider && mount.object) rider->SetLocalPosition(riderPosition);
  mount.Clear();
  agathion.Clear();
  cubics.clear();
  geometry = {};
}

// ---- Positions

void ActorAttachmentVisual::Step(double now) {
  SeatRider();
  if (agathion.object) StepAgathion(now);
  if (!cubics.empty()) StepCubics(now);
}

void ActorAttachmentVisual::SeatRider() {
  // Starts from the position before mounting, not the current one, so that repeated calls do not
  // add the seat's height again.
  if (seat && rider) rider->SetLocalPosition(riderPosition + Local(seat->Position()));
}

Vec3 ActorAttachmentVisual::HeadLocal() const {
  if (const auto head = riderAnimation ? riderAnimation->TrySourceHeadPosition() : std::nullopt) return Local(*head);
  // Without a known head, a standard height is used and raised by the seat: 1.65 m on foot, 2.95 m
  // on a seat at 1.3 m.
  return {0, HeadlessHeight + (seat ? Local(seat->Position()).y : 0), 0};
}

void ActorAttachmentVisual::StepAgathion(double now) {
  const float headHeight = HeadLocal().y, height = std::max(headHeight, 0.1f);
  const std::optional<Bounds> box = BoundsOf(agathion.renderers);
  // Moves the target sideways by half the length of the box's half-diagonal, so that a larger
  // agathion keeps further from the head.
  const float clearance = box ? glm::length(MoveVector(Owner().WorldToLocal(), box->extents)) / 2 : 0;
  const float bob = float(std::sin(now * AgathionBobRate)) * AgathionBob * height;
  const Vec3 target = MovePoint(Owner().LocalToWorld(), AgathionOffset * height + Vec3(clearance, headHeight + bob, 0));
  const float reach = glm::length(MoveVector(Owner().LocalToWorld(), {0, height, 0}));

  // After a teleport the agathion appears at its target instead of flying there. With the head at
  // 1.65 m and no scaling, that happens beyond 19.8 m.
  if (!follow || glm::distance(follow->centre, target) > AgathionSnapHeights * reach)
    follow = {target, Vec3(0), Owner().Rotation(), now};
  // A clock that runs backwards gives a step of 0, and a long pause counts as 0.1 s, so the
  // agathion does not leap after it.
  const float seconds = std::clamp(float(now - std::exchange(follow->steppedAt, now)), 0.f, AgathionLongestStep);
  if (seconds > 0) follow->centre = Follow(follow->centre, target, follow->velocity, AgathionFollowSeconds, seconds);
  // Height is left out, so that bobbing neither counts as movement nor tilts the agathion.
  const Vec3 drift(follow->velocity.x, 0, follow->velocity.z);
  const bool moving = glm::length(drift) > AgathionMovingHeights * reach;
  follow->facing = glm::slerp(follow->facing, moving ? LookAlong(drift) : Owner().Rotation(),
                              1 - std::exp(-AgathionTurnRate * seconds));
  agathion.Play(moving, AgathionFadeSeconds);
  PlaceAgathion();
}

// Places the agathion by the centre of its visible shape, wherever its clip has moved that.
void ActorAttachmentVisual::PlaceAgathion() {
  if (!follow || !agathion.object) return;
  SceneObject& object = *agathion.object;
  // Turning the object also moves the centre of its box, so the box is measured afterwards.
  object.SetRotation(follow->facing);
  const std::optional<Bounds> box = BoundsOf(agathion.renderers);
  // If the box's centre lies 0.5 m above the object's origin, the origin goes 0.5 m below the
  // wanted centre.
  object.SetPosition(follow->centre + (box ? object.Position() - box->center : Vec3(0)));
}

void ActorAttachmentVisual::StepCubics(double now) {
  const Vec3 centre = HeadLocal() + Vec3(0, AboveHead, 0);
  const float height = std::max(centre.y, 0.2f), radius = std::clamp(height / 2, 0.2f, 2.f);
  // Reduced to one turn while still a double, because a float would lose the small steps of a
  // large time.
  const auto degrees = [now](double rate) { return float(std::fmod(now * rate, 360)); };
  for (int i = 0; i < CubicCount(); ++i) {
    // Spaces the cubics evenly: three are a third of a circle apart, and each takes about 5.2 s to
    // go round.
    const double angle = now * CubicOrbitRate + i * 2 * std::numbers::pi / CubicCount();
    SceneObject& cube = *cubics[i].cube;
    cube.SetLocalPosition(centre + radius * Vec3(std::cos(angle), std::sin(angle * 1.7) * 0.18, std::sin(angle)));
    cube.SetLocalRotation(Turn({degrees(55) + 30.f * float(i), degrees(90), 25}));
    // The effect follows the cube's position, so the cube is moved even while hidden. It is shown
    // again whenever Sample returns false.
    const bool hasEffect = cubics[i].effect && cubics[i].effect->Sample(cube.Position(), Owner().Rotation(),
                                                                        height / CubicReferenceHeight, now);
    cube.SetActive(!hasEffect);
  }
}

}  // namespace orvessa
