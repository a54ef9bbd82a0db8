/*
 * Works out what one camera has to draw and puts it into sorted lists. `Gather` finds the renderer
 * lists in sight, lets detail groups leave renderers out, turns the rest and the client's draws
 * into `calls`, and sorts entries that refer to those calls by index. Values of instances go into
 * the frame's data at once, but bones wait for `PoseBodies`. That also sends the data and the line
 * mesh, so it must run after Gather and before the calls are drawn.
 */
#include "engine/render/frame/scene_list.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/render/detail_group.h"
#include "engine/render/drawing.h"
#include "engine/render/frame/shadow_map.h"
#include "engine/render/frame/stage.h"
#include "engine/render/still_group.h"
#include "engine/scene/scene.h"
#include "engine/scene/scene_object.h"

namespace engine {
namespace {

const Mat4 InTheWorld(1);
const PropertyId DetailFade("_DetailFade");
constexpr int SlotBits = 16;
// Draws get the top bit, so that on a tie they sort after renderers, whose age is made of id and
// slot.
constexpr std::uint64_t AfterAllRenderers = std::uint64_t{1} << 63;

bool Shows(const Camera& camera, int layer) { return camera.layers >> layer & 1; }

// Sorts things roughly by distance (up to 8 m, up to 64 m, and beyond), so that near ones are drawn first and hide the
// others.
int RingOf(float squaredDistance) { return (squaredDistance > 8 * 8) + (squaredDistance > 64 * 64); }

Bounds BoundsOf(const Draw& draw, const Mesh& mesh) {
  if (draw.instances.empty()) return mesh.bounds.Under(draw.place);
  BoundsOfPoints all;
  for (const Mat4& instance : draw.instances) all.Add(mesh.bounds.Under(instance));
  return all.Box().Under(draw.place);
}

}  // namespace

void SceneList::Gather(const Camera& drawing, std::span<const Draw> draws, ShadowMap* shadowMap) {
  camera = &drawing;
  shadows = shadowMap;
  eye = camera->Owner().Position();
  frustum = camera->Frustum();
  // Marks in `leftOutOfView` hold this number, so those of earlier views lapse without being
  // cleared.
  ++view;
  if (camera == Engine::Current().scene.mainCamera.Get()) mainViewBefore = std::exchange(mainView, view);
  fading.clear();
  calls.clear();
  solid.clear();
  blended.clear();
  casters.clear();
  bodies.clear();
  lines.Clear();

  ListInSight();
  // This needs a loop of its own: the levels must be settled before the renderers in them are
  // added below.
  for (const StageLists* lists : inSight) ChooseDetail(*lists);
  for (const StageLists* lists : inSight) {
    const bool moving = lists == inSight.front();
    for (Renderer* renderer : lists->renderers)
      if (renderer->hiddenFor == 0 && renderer->leftOutOfView != view && Shows(*camera, renderer->Owner().Layer()))
        AddRenderer(*renderer, moving ? renderer->WorldBounds() : renderer->stillBounds);
  }
  AddFading();
  for (std::size_t i = 0; i < draws.size(); ++i) AddDraw(draws[i], AfterAllRenderers + i);
  std::ranges::sort(solid, std::less<>());
  std::ranges::sort(blended, std::less<>());
  std::ranges::sort(casters, std::less<>());
}

// Lists the moving renderers first, then the still groups in sight.
void SceneList::ListInSight() {
  // The moving renderers must stay at the front: Gather and ChooseDetail know them by that place
  // and ask them for their world bounds, while still ones use stored bounds.
  inSight.assign(1, &Stage::Current().moving);
  for (StillGroup* group : Stage::Current().stillGroups) {
    if (group->lists.renderers.empty()) continue;
    const Bounds& bounds = group->Measured();
    if (looksAround || IsInside(frustum, bounds) || (shadows && shadows->Reaches(bounds)))
      inSight.push_back(&group->lists);
  }
}

// A renderer may stand in several levels: first all are left out, then those of the chosen level taken back.
void SceneList::ChooseDetail(const StageLists& lists) {
  const auto mark = [](const DetailGroup::Level& level, std::uint64_t leftOutOf) {
    for (const Ref<Renderer>& ref : level.renderers)
      if (Renderer* renderer = ref.Get()) renderer->leftOutOfView = leftOutOf;
  };
  for (DetailGroup* group : lists.detailGroups) {
    for (const DetailGroup::Level& level : group->levels) mark(level, view);
    const Bounds bounds = &lists == inSight.front() ? group->WorldBounds() : group->stillBounds;
    const std::optional<int> chosen = group->LevelFor(*camera, bounds);
    // When CrossFade has listed the renderers, they all stay marked here, and AddFading adds them
    // instead. Without a chosen level the whole group is left out.
    if (!CrossFade(*group, chosen) && chosen) mark(group->levels[*chosen], 0);
  }
}

// True when the group is between two levels. It has then listed the renderers of both.
bool SceneList::CrossFade(DetailGroup& group, std::optional<int> chosen) {
  // A group keeps one Fade, which follows the views of the main camera; for other cameras the
  // level changes at once.
  if (group.fadeSeconds <= 0 || view != mainView) return false;
  DetailGroup::Fade& fade = group.fade;
  // A change that the main camera has not seen is not faded.
  const bool watched = fade.view != 0 && fade.view == mainViewBefore;
  if (!watched || chosen != fade.to) {
    // Turning back keeps the shares: with fadeSeconds 1, a fade begun at 10.0 and reversed at 10.3
    // has 0.7 left, so the new one is dated 9.6 and starts at a share of 0.7, which that level
    // still had. A change to a third level starts from the beginning.
    const double left = chosen == fade.from ? std::max(0.0, fade.began + group.fadeSeconds - now) : 0;
    fade = {.from = watched ? fade.to : chosen, .to = chosen, .began = now - left};  // continues a reversed fade
  }
  fade.view = view;
  constexpr float LeastShare = 0.001f;  // 0 would mean no fade
  const float share = std::max(float(now - fade.began) / group.fadeSeconds, LeastShare);
  // A finished fade returns false too, so that the caller takes the chosen level back in the usual
  // way.
  if (fade.from == fade.to || share >= 1) return false;
  for (const auto& [level, sign] : {std::pair{fade.to, 1}, {fade.from, -1}}) {
    if (!level || *level >= std::ssize(group.levels)) continue;
    for (const Ref<Renderer>& renderer : group.levels[*level].renderers)
      if (renderer && renderer->IsRunning()) fading.push_back({renderer.Get(), sign * share});
  }
  return true;
}

// Adds the renderers of both levels and gives each of their calls a block with its share. The
// blocks are used again in the next view, hence the Clear. Calls point into `fadeBlocks`, so its
// elements must not move when it grows.
void SceneList::AddFading() {
  std::size_t blocks = 0;
  for (const auto& [renderer, share] : fading) {
    if (renderer->hiddenFor != 0 || !Shows(*camera, renderer->Owner().Layer())) continue;
    const std::size_t firstCall = calls.size();
    AddRenderer(*renderer, renderer->WorldBounds());
    for (DrawCall& call : std::span(calls).subspan(firstCall)) {
      if (blocks == fadeBlocks.size()) fadeBlocks.emplace_back();
      Values& block = fadeBlocks[blocks++];
      block.Clear();
      // A call has room for one block only, so the values that the renderer set are copied along.
      if (call.block) block = *call.block;
      block.Set(DetailFade, share);
      call.block = &block;
    }
  }
}

SceneList::Sight SceneList::Look(const Bounds& bounds, bool castsShadows, bool cull) {
  const Vec3 offset = bounds.center - eye;
  const float distance = glm::dot(offset, offset);
  // Without `cull`, as for instanced draws, the bounds are not tested. A distance that is not a
  // number becomes 0, because it would break the strict order that sorting needs.
  const Sight sight{!cull || looksAround || IsInside(frustum, bounds),
                    shadows && castsShadows && (!cull || shadows->Reaches(bounds)),
                    std::isnan(distance) ? 0 : distance};
  if (sight.casts) shadows->Include(bounds);
  return sight;
}

void SceneList::AddRenderer(Renderer& renderer, const Bounds& bounds) {
  const bool isLine = renderer.kind == Renderer::Kind::Line;
  const Sight sight = Look(bounds, renderer.castsShadows && !isLine, true);
  if (!sight.seen && !sight.casts) return;
  if (sight.seen) renderer.seenInPicture = Stage::Current().pictures + 1;

  DrawCall call{.place = &InTheWorld, .receivesShadows = renderer.receivesShadows};
  if (isLine) {
    const auto& line = static_cast<const LineRenderer&>(renderer);
    if (line.points.size() < 2) return;
    call.mesh = &lines.Shape();
    return AddSlots(renderer, call, {&lines.Add(line, *camera), 1}, sight);
  }

  const auto* body =
      renderer.kind == Renderer::Kind::Skinned ? static_cast<const SkinnedRenderer*>(&renderer) : nullptr;
  call.mesh = (body ? body->mesh : static_cast<const MeshRenderer&>(renderer).mesh).Get();
  if (!call.mesh) return;
  call.place = &renderer.Owner().LocalToWorld();
  call.mirrored = IsMirroring(*call.place);
  const std::size_t firstCall = calls.size();
  AddSlots(renderer, call, call.mesh->Parts(), sight);
  // Remembers the range of calls that PoseBodies will make skinned. Nothing is kept when no slot
  // had a material.
  if (body && !call.mesh->Reach().empty() && calls.size() > firstCall)
    bodies.push_back({body, firstCall, calls.size()});
}

void SceneList::AddSlots(const Renderer& renderer, DrawCall call, std::span<const MeshPart> parts, const Sight& sight) {
  const Values* common = renderer.Block();
  // Parts beyond the last material are not drawn, and spare materials are ignored.
  for (std::size_t slot = 0; slot < std::min(parts.size(), renderer.materials.size()); ++slot) {
    call.material = renderer.materials[slot].Get();
    if (!call.material) continue;
    const Values* own = renderer.Block(static_cast<int>(slot));
    call.block = own ? own : common;
    call.part = &parts[slot];
    AddCall(call, sight, renderer.order, (std::uint64_t{renderer.Id()} << SlotBits) + slot);
  }
}

void SceneList::AddDraw(const Draw& draw, std::uint64_t age) {
  if (!Shows(*camera, draw.layer) || (draw.camera.WasSet() && draw.camera.Get() != camera)) return;
  DrawCall call{.mesh = draw.mesh.Get(),
                .material = draw.material.Get(),
                .block = draw.block.IsEmpty() ? nullptr : &draw.block,
                .place = &draw.place,
                .mirrored = IsMirroring(draw.place),
                .receivesShadows = draw.receivesShadows};
  if (!call.mesh || !call.material || !call.material->LiveShader()) return;
  // A negative part becomes a huge number in the cast, so it is skipped like one past the end.
  if (static_cast<std::size_t>(draw.part) >= call.mesh->Parts().size()) return;
  call.part = &call.mesh->Parts()[draw.part];
  const Sight sight = Look(BoundsOf(draw, *call.mesh), draw.castsShadows, draw.instances.empty());
  if (!draw.instances.empty())
    AddInstances(draw, call, sight, age);
  else if (sight.seen || sight.casts)
    AddCall(call, sight, 0, age);
}

void SceneList::AddInstances(const Draw& draw, DrawCall call, const Sight& sight, std::uint64_t age) {
  // Two entries for each value: the array in the block, and the value used beyond its end.
  const ShaderSource& source = call.material->Uses().Source();
  instanceValues.clear();
  for (const ShaderProperty& property : source.properties) {
    if (property.scope != ShaderProperty::Scope::Instance) continue;
    const std::span<const Vec4> given = draw.block.Vectors(property.id);
    const Values& shared = call.material->values.Holds(property.id) ? call.material->values : source.defaults;
    instanceValues.push_back(given);
    // With 3 values for 5 instances, the last two get the first value of the material or the
    // defaults. A single value is its own fallback and so goes to all instances.
    instanceValues.push_back(given.size() == 1 ? given : shared.Vectors(property.id));
  }
  call.geometry = Geometry::Instanced;
  call.texelsPerInstance = FrameData::MatrixTexels + static_cast<int>(instanceValues.size() / 2);

  // Mirrored instances show their other side, which takes a call of its own.
  for (const bool mirrored : {false, true}) {
    call.mirrored = mirrored;
    call.firstTexel = data.Size();
    call.instances = 0;
    for (std::size_t i = 0; i < draw.instances.size(); ++i) {
      // Two mirrorings cancel out: this tells whether place and instance together mirror, without
      // multiplying them first.
      if ((IsMirroring(draw.instances[i]) != IsMirroring(draw.place)) != mirrored) continue;
      ++call.instances;
      data.Add(draw.place * draw.instances[i]);
      for (std::size_t value = 0; value < instanceValues.size(); value += 2) {
        const std::span<const Vec4> given = instanceValues[value], otherwise = instanceValues[value + 1];
        // Something is added even without a value, because every instance must take the same
        // number of texels for the shader to find the next one.
        data.Add(i < given.size() ? given[i] : otherwise.empty() ? Vec4(0) : otherwise[0]);
      }
    }
    if (call.instances > 0) AddCall(call, sight, 0, age);
  }
}

void SceneList::AddCall(const DrawCall& call, const Sight& sight, int order, std::uint64_t age) {
  const auto index = static_cast<std::uint32_t>(calls.size());
  calls.push_back(call);
  const Paint paint{Ref(call.material->LiveShader()).Id(), call.material->KeywordBits(), call.geometry,
                    call.material->Id()};
  if (sight.casts) casters.push_back({.paint = paint, .age = age, .call = index});
  if (!sight.seen) return;
  const int queue = call.material->Queue();
  // Solid things go by ring and then paint, so those at 5 m and 7 m are grouped by shader and
  // material before distance counts. Blended ones must be drawn from back to front, hence the
  // negative distance, with ring and paint left equal.
  if (queue <= LastSolidQueue)
    solid.push_back({queue, order, RingOf(sight.distance), paint, sight.distance, age, index});
  else
    blended.push_back({queue, order, 0, {}, -sight.distance, age, index});
}

int SceneList::PoseBodies() {
  for (const Body& body : bodies) {
    const Mesh& mesh = *calls[body.firstCall].mesh;
    // The first bone in reach decides this for the whole body and replaces what the renderer's
    // place said.
    const bool mirrored = IsMirroring(body.renderer->BoneMatrix(mesh, mesh.Reach().front().bone));
    for (DrawCall& call : std::span(calls).subspan(body.firstCall, body.endCall - body.firstCall)) {
      call.geometry = Geometry::Skinned;
      // The bones are added only after this loop, so all calls of the body point to the same ones.
      call.firstTexel = data.Size();
      call.weights = body.renderer->WeightCount();
      call.mirrored = mirrored;
    }
    for (std::size_t bone = 0; bone < mesh.BindPoses().size(); ++bone) data.Add(body.renderer->BoneMatrix(mesh, bone));
  }
  data.Send();
  lines.Send();
  return static_cast<int>(bodies.size());
}

}  // namespace engine
