/*
 * Draws the baked crowd once a frame. Update first lets the baker work or release templates, then
 * Render collects the visible instances of each template into a shared batch, and Flush submits
 * that batch once per material and empties it. The places in the batch and the two frame lists
 * must stay equally long, and must be empty before the next template begins. The mode comes from a
 * preference and is read again when its flag changes.
 */
#include "actors/crowd/crowd_tier.h"

#include "engine/device/device.h"
#include "engine/resources.h"
#include "engine/scene/scene.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/format.h"
#include "runtime/preferences.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {
namespace {

constexpr double CollectSeconds = 2;
// Matches what Combiner writes for a vertex: position 12, normal 12, texture coordinates 8 and
// slots 16 bytes. Indices are not counted.
constexpr int MeshBytesInVertex = 48;
const PropertyId Bones("_CrowdBones"), FrameA("_CrowdFrameA"), FrameB("_CrowdFrameB"), Tint("_CrowdTint");

// The ball has its centre in xyz and its radius in w, in the template's space. The radius grows
// with the longest axis of the place, so scales of 1, 2 and 1 double it. A ball that just touches
// a plane counts as visible.
bool IsVisible(std::span<const Plane> frustum, const Mat4& place, Vec4 ball) {
  const Vec3 centre = MovePoint(place, Vec3(ball));
  const float radius =
      ball.w * std::max({glm::length(Vec3(place[0])), glm::length(Vec3(place[1])), glm::length(Vec3(place[2]))});
  return std::ranges::all_of(
      frustum, [&](const Plane& plane) { return glm::dot(plane.normal, centre) + plane.distance >= -radius; });
}

}  // namespace

// The tints are filled once for the largest batch and never change, so the same list serves
// smaller batches too.
CrowdTier::CrowdTier(Engine& engine, const FilePath& dataFolder)
    : baker(engine, dataFolder), engine(engine), tints(Draw::MostInstances, Vec4(1)) {
  batch.layer = WorldEntityRenderLayer::Layer;
  batch.receivesShadows = false;
  ReadMode();
  flagChanges = PerfFlags::Changed().Subscribe([this](std::string_view key) {
    if (key == "crowd") ReadMode();
  });
}

// Clamps whatever is stored: -1 gives Off, and 7 gives NpcsAndPlayers.
void CrowdTier::ReadMode() { mode = Mode(std::clamp(Prefs().GetInt(PreferenceKey), 0, int(Mode::NpcsAndPlayers))); }

void CrowdTier::SetMode(int value) {
  Prefs().Set(PreferenceKey, std::clamp(value, 0, int(Mode::NpcsAndPlayers)));
  Prefs().Save();
  ReadMode();
}

// The answer is worked out on the first call and kept from then on.
bool CrowdTier::Available() {
  if (!available) {
    Shader* shader = engine.resources.ShaderAt(CrowdBoneBaker::ShaderResource);
    available = engine.device.facts.textures.contains(TextureFormat::RgbaHalf) && shader && shader->IsSupported();
  }
  return *available;
}

void CrowdTier::Update() {
  // Reset before the early return, so that the counts of an earlier frame do not linger once the
  // last template is gone.
  drawn = draws = 0;
  if (baker.Templates().empty()) return;
  // Switching off removes only templates without instances. The others are still drawn below until
  // their instances have been removed.
  if (mode == Mode::Off)
    baker.ReleaseUnused();
  else
    baker.Step();
  if (engine.frame.now >= nextCollect) {
    nextCollect = engine.frame.now + CollectSeconds;
    baker.Collect();
  }
  if (const Camera* camera = engine.scene.mainCamera.Get()) Render(*camera);
}

void CrowdTier::Render(const Camera& camera) {
  const auto scope = GamePerformance::Measure("Crowd.Render");
  const std::array<Plane, 6> frustum = camera.Frustum();
  for (const CrowdTemplate& crowd : baker.Templates()) {
    // Skips templates that have no bone texture yet, or no bounds to cull by.
    if (!crowd.bones || !crowd.bake.bounds) continue;
    for (const CrowdInstance& instance : crowd.instances.All()) {
      if (!IsVisible(frustum, instance.place, *crowd.bake.bounds)) continue;
      batch.instances.push_back(instance.place);
      framesA.push_back(instance.frameA);
      framesB.push_back(instance.frameB);
      // Flushes as soon as the batch is full, so it never exceeds the limit of one draw.
      if (batch.instances.size() == Draw::MostInstances) Flush(crowd);
    }
    // The rest must go out before the next template, whose mesh and bones are different.
    if (!batch.instances.empty()) Flush(crowd);
  }
  GamePerformance::Counter("Crowd.Instances", Instances());
  GamePerformance::Counter("Crowd.Drawn", drawn);
  GamePerformance::Counter("Crowd.Draws", draws);
}

void CrowdTier::Flush(const CrowdTemplate& crowd) {
  batch.mesh = crowd.mesh.mesh;
  batch.block.Set(Bones, Ref<Texture>(crowd.bones));
  batch.block.Set(FrameA, framesA);
  batch.block.Set(FrameB, framesB);
  batch.block.Set(Tint, tints);
  // Each part is a draw of its own with the same instances: 30 instances with 3 materials add 3 to
  // `draws`, but only 30 to `drawn`.
  for (batch.part = 0; batch.part < std::ssize(crowd.mesh.materials); ++batch.part, ++draws) {
    batch.material = crowd.mesh.materials[batch.part];
    engine.drawing.Add(batch);
  }
  drawn += int(batch.instances.size());
  batch.instances.clear();
  framesA.clear();
  framesB.clear();
}

int CrowdTier::Instances() const {
  std::size_t count = 0;
  for (const CrowdTemplate& crowd : baker.Templates()) count += crowd.instances.All().size();
  return int(count);
}

std::string CrowdTier::Describe() {
  int ready = 0, failed = 0;
  std::size_t clips = 0, meshBytes = 0;
  for (const CrowdTemplate& crowd : baker.Templates()) {
    ready += crowd.phase == CrowdTemplate::Phase::Ready;
    failed += crowd.phase == CrowdTemplate::Phase::Failed;
    clips += crowd.clips.size();
    if (crowd.mesh.mesh) meshBytes += crowd.mesh.mesh->VertexCount() * MeshBytesInVertex;
  }
  constexpr double Megabyte = 1 << 20;
  return Concat(
      "mode=", int(mode), " available=", Available(), " instances=", Instances(), " drawn=", drawn, " draws=", draws,
      " templates=", baker.Templates().size(), " ready=", ready, " failed=", failed, " clips=", clips,
      Format(Culture::Invariant(), " bonesMB={0:F2} (x2 with CPU copy) meshMB={1:F2} bakeMs={2:F2}",
             double(baker.GpuBytes()) / Megabyte, double(meshBytes) / Megabyte, baker.LastSliceMilliseconds()),
      " lastError=", baker.LastError());
}

}  // namespace orvessa
