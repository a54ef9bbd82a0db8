/*
 * Casts two rays at the ground, matches each hit with a triangle of a drawn mesh, and records the
 * texture of that triangle's material. TryRecord asks the schedule whether a probe is due, and
 * Capture then runs one Search per ray, which narrows the hit from chunk to mesh part to texture.
 * The steps fill one Sample, so a search that ends early still reports what it had found, with a
 * status that tells where it ended. Limits on counts and a clock started with each Search bound
 * the work.
 */
#include "diagnostics/probes/world_ground_material_probe.h"

#include <algorithm>
#include <map>

#include "diagnostics/recorder/game_performance_recorder.h"
#include "diagnostics/recorder/record_line.h"
#include "diagnostics/recorder/session_header.h"
#include "engine/engine.h"
#include "engine/render/camera.h"
#include "engine/render/drawing.h"
#include "engine/render/renderer.h"
#include "settings/graphics/game_graphics_settings.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/ground/world_ground_probe_triangle.h"
#include "world/ground/world_ground_source.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

using Probe = WorldGroundMaterialProbe;
using Sample = WorldGroundProbeRecord::Sample;
using Triangle = WorldGroundProbeTriangle;

// The first value decides when two hits count as equally near, the second how far a drawn triangle
// may lie from the hit of the chunk's raycast.
constexpr double SameDistance = 0.0001, SourceTolerance = 0.03;
// The ray at the feet starts 1.25 above them and reaches 3, so it ends 1.75 below.
constexpr float AboveFeet = 1.25f, FeetReach = 3, CameraReach = 64;
constexpr Vec2 LowerCenter(0.5f, 0.35f);
constexpr int TrianglesBetweenLooks = 64, LongestTextureName = 160;
constexpr std::string_view ReadableNames = "images/";

// The name tables are indexed by the values of their enums and must keep the same order and
// length. The Astc names have their own table, counted from Astc4x4.
constexpr std::string_view FormatNames[] = {"Rgba8", "R8", "RgbaHalf", "RgHalf", "RgbaFloat", "Etc2Rgba8"};
constexpr std::string_view AstcNames[] = {"Astc4x4", "Astc5x5", "Astc6x6", "Astc8x8"};
constexpr std::string_view FilterNames[] = {"Point", "Bilinear", "Trilinear"};
constexpr std::string_view WrapNames[] = {"Repeat", "Clamp", "Mirror", "MirrorOnce"};

std::string_view NameOf(TextureFormat format) {
  return format < TextureFormat::Astc4x4 ? FormatNames[int(format)]
                                         : AstcNames[int(format) - int(TextureFormat::Astc4x4)];
}

// Returns the distance at which the ray enters the box; 0 if it begins inside.
std::optional<float> Distance(const Ray& ray, const Bounds& box) {
  // A direction of zero on an axis gives infinities. Between the two planes they have opposite
  // signs and the axis limits nothing; outside they have equal signs and the box is missed.
  const Vec3 a = (box.Min() - ray.origin) / ray.direction, b = (box.Max() - ray.origin) / ray.direction;
  float enters = 0, leaves = std::numeric_limits<float>::infinity();
  for (int axis = 0; axis < 3; ++axis) {
    // The ray is inside the box from the last entry to the first exit. From y=3 straight down to a
    // box between 0 and 1, it enters at 2 and leaves at 3. Starting at 0 rules out boxes behind
    // the origin.
    enters = std::fmax(enters, std::fmin(a[axis], b[axis]));
    leaves = std::fmin(leaves, std::fmax(a[axis], b[axis]));
  }
  return enters <= leaves ? std::optional(enters) : std::nullopt;
}

// Searches along one ray. Each step returns the status with which the search ends, or an empty text to continue.
class Search {
 public:
  Search(Sample& sample, const Ray& ray, float maximum) : sample(sample), ray(ray), maximum(maximum) {}

  std::string_view Run() {
    // The order matters: FindChunk sets the chunk and distance that Walk compares with, Walk
    // collects the matches, and ChooseMatch picks the one that Describe reads.
    for (const auto step : {&Search::FindChunk, &Search::FindSource, &Search::Walk, &Search::ChooseMatch}) {
      if (const std::string_view status = (this->*step)(); !status.empty()) return status;
    }
    return Describe();
  }
  double Milliseconds() const { return double(Nanoseconds() - started) / 1e6; }

 private:
  struct Match {
    const MeshRenderer* renderer;
    int part;
  };

  bool IsLate() const { return Milliseconds() >= Probe::WorkMilliseconds; }

  std::string_view FindChunk() {
    const WorldSurfaceChunk::List chunks = WorldSurfaceChunk::Active();
    if (chunks.size() > Probe::MaximumChunks) return "chunk_limit";
    // The capacity equals the limit tested above, so this list cannot overflow.
    WorldGroundProbeNearest hits(Probe::MaximumChunks);
    for (std::size_t i = 0; i < chunks.size(); ++i) {
      if (IsLate()) return "chunk_time_limit";
      if (const std::optional<Hit> hit = chunks[i]->Raycast(ray, maximum)) hits.Observe(int(i), hit->distance);
    }
    if (hits.IsEmpty()) return "no_ground_hit";
    const auto nearest = hits.TryUnique(SameDistance);
    // Where two chunks meet, both may be hit at the same distance; the search then ends instead of
    // picking one.
    if (!nearest) return "chunk_hit_ambiguous";
    chunk = &chunks[nearest->key]->Owner();
    distance = nearest->distance;
    return {};
  }

  std::string_view FindSource() {
    const auto* source = chunk->Find<WorldGroundSource>();
    if (!source) return "source_binding_unavailable";
    sample.geometryPath = source->geometryPath;
    sample.geometrySha256 = source->geometrySha256;
    sample.companionSha256 = source->companionSha256;
    // The time is tested after the source was copied, so the sample names the geometry even if no
    // mesh is examined.
    return IsLate() ? "time_limit_before_mesh" : "";
  }

  std::string_view Walk() {
    // A stack replaces recursion. Both the visited and the waiting nodes are limited, so neither a
    // deep nor a wide tree can run on.
    std::vector<const SceneObject*> nodes{chunk};
    for (std::size_t walked = 0; !nodes.empty(); ++walked) {
      if (walked == Probe::MaximumNodes || IsLate()) return "traversal_limit";
      const SceneObject& node = *nodes.back();
      nodes.pop_back();
      // The children of an inactive node are not pushed, which leaves out its whole branch.
      if (!node.IsActiveInScene()) continue;
      if (nodes.size() + node.ChildCount() > Probe::MaximumNodes) return "node_limit";
      nodes.insert(nodes.end(), node.Children().begin(), node.Children().end());
      const auto* renderer = node.Find<MeshRenderer>();
      if (!renderer || !renderer->IsEnabled()) continue;
      const std::optional<float> box = Distance(ray, renderer->WorldBounds());
      // A box that the ray enters beyond the hit plus the tolerance cannot contain the matching
      // triangle.
      if (!box || *box > distance + SourceTolerance) continue;
      if (const std::string_view status = TestMesh(*renderer); !status.empty()) return status;
    }
    return {};
  }

  std::string_view TestMesh(const MeshRenderer& renderer) {
    // Counts each renderer that gets this far, even if its mesh is then passed over. TestPart also
    // uses the count to build its keys.
    if (sample.filters++ >= Probe::MaximumFilters) return "filter_limit";
    const Mesh* mesh = renderer.mesh.Get();
    if (!mesh || WorldChunkDrawMerge::IsMergedMesh(mesh)) return {};
    const MeshData* data = mesh->Data();
    if (!data) return "candidate_not_readable";
    // Tested before the positions are read, so a mesh that is too large costs no copy. The vertex
    // limit holds for the whole search, the part limit for each mesh.
    if (sample.vertices + std::int64_t(data->vertexCount) > Probe::MaximumVertices ||
        data->parts.size() > Probe::MaximumSubmeshes)
      return "mesh_limit";
    // Read once per mesh and shared by its parts.
    data->Read(Attribute::Position, vertices);
    sample.vertices += int(vertices.size());
    for (int part = 0; part < std::ssize(data->parts); ++part) {
      if (const std::string_view status = TestPart(renderer, *data, part); !status.empty()) return status;
    }
    return {};
  }

  std::string_view TestPart(const MeshRenderer& renderer, const MeshData& data, int part) {
    const MeshPart& range = data.parts[part];
    // The triangles of earlier parts and meshes count too: 196,608 indices allow 65,536 triangles
    // in one search.
    if (sample.triangles * 3 + std::int64_t(range.indexCount) > Probe::MaximumIndices) return "triangle_limit";
    const SceneObject& node = renderer.Owner();
    // The direction is not normalised again, so that distances remain those of the world.
    const glm::dvec3 origin(node.WorldToLocal() * Vec4(ray.origin, 1));
    const glm::dvec3 direction(node.WorldToLocal() * Vec4(ray.direction, 0));
    // The slope is judged in the chunk's space, so that a rotation of the node itself is taken
    // into account.
    const Mat4 toChunk = chunk->WorldToLocal() * node.LocalToWorld();
    const bool terrain = Triangle::TerrainMesh(renderer.mesh->name);
    for (std::uint32_t i = 0; i + 2 < range.indexCount; i += 3) {
      // Looks at the clock at triangles 0, 64, 128 and so on. The count runs on from part to part,
      // so many small parts don't each cause a look.
      if (sample.triangles++ % TrianglesBetweenLooks == 0 && IsLate()) return "triangle_time_limit";
      std::array<Vec3, 3> corners;
      for (int corner = 0; corner < 3; ++corner)
        corners[corner] = vertices[data.indices[range.firstIndex + i + corner] + range.baseVertex];
      const std::optional<double> hit =
          Triangle::Intersect(origin, direction, corners[0], corners[1], corners[2], distance + SourceTolerance);
      // Also drops triangles in front of the hit: for a distance of 1.25, hits from 1.22 to 1.28
      // remain.
      if (!hit || std::abs(*hit - distance) > SourceTolerance) continue;
      for (Vec3& corner : corners) corner = Vec3(toChunk * Vec4(corner, 1));
      // Not normalised; its length is twice the triangle's area, and GroundEligible receives it
      // together with the upward component.
      const Vec3 normal = glm::cross(corners[1] - corners[0], corners[2] - corners[0]);
      if (!Triangle::GroundEligible(normal.y, glm::length(normal), terrain)) continue;
      // Unique for each renderer and part, because a part is below 64: part 5 of the third
      // renderer gets 5 + 3 * 64 = 197. Several triangles of one part share a key, so a hit on
      // their common edge is not ambiguous.
      const int key = part + sample.filters * int(Probe::MaximumSubmeshes);
      matches.Observe(key, *hit);
      // One match too many ends the search, since the one left out could be the nearest.
      if (matches.Overflows()) return "material_match_limit";
      places[key] = {&renderer, part};
    }
    return {};
  }

  std::string_view ChooseMatch() {
    if (matches.IsEmpty()) return "no_source_triangle_match";
    const auto nearest = matches.TryUnique(SameDistance);
    if (!nearest) return "coplanar_material_ambiguous";
    // Walk stored a place for every key it observed without overflow, so the lookup succeeds.
    match = places.at(nearest->key);
    sample.materialSlot = match.part;
    sample.raycastError = std::abs(nearest->distance - distance);
    sample.hasBlock = match.renderer->HasBlocks();
    // A property block can override the material's values, so the search ends before Describe
    // reads them. The slot and the error stay in the sample.
    return sample.hasBlock ? "property_block_unresolved" : "";
  }

  std::string_view Describe() {
    static const PropertyId Properties[] = {PropertyId("baseColorTexture"), PropertyId("_BaseMap"),
                                            PropertyId("_MainTex")};
    const auto& slots = match.renderer->materials;
    // The part's index is also its material slot; a part without a slot has no material.
    const Material* material = match.part < std::ssize(slots) ? slots[match.part].Get() : nullptr;
    if (!material) return "material_unavailable";
    const Shader* shader = material->LiveShader();
    sample.shader = shader ? shader->name : "none";
    // The first property that the shader declares wins, even if it holds no texture. Later names
    // are then not tried.
    const auto property =
        std::ranges::find_if(Properties, [&](PropertyId id) { return shader && shader->Declares(id); });
    if (property == std::end(Properties)) return "texture_property_unavailable";
    sample.textureProperty = property->Name();
    const Texture* texture = material->values.TextureOf(*property);
    if (!texture) return "texture_unavailable";

    const TextureOptions& options = texture->Options();
    // Other names are replaced by a fixed text, which also limits the length of the entry.
    const bool isReadable = texture->name.starts_with(ReadableNames) && Length16(texture->name) <= LongestTextureName;
    sample.textureName = isReadable ? texture->name : "resource_name_unavailable";
    sample.width = options.width;
    sample.height = options.height;
    sample.anisotropy = options.sampling.anisotropy;
    sample.filter = FilterNames[int(options.sampling.filter)];
    sample.wrap = WrapNames[int(options.sampling.u)];
    sample.scaleAndOffset = material->Vector(PropertyId(property->Name() + "_ST"));
    // For a texture with layers, the format stays unset, the mips 0 and the active limit -1.
    if (options.layers == 0) {
      sample.format = NameOf(options.format);
      sample.mips = options.levels;
      sample.activeMipLimit = 0;  // omitted levels are not part of the texture
    }
    return "matched_resident_renderer";
  }

  Sample& sample;
  const Ray ray;
  const float maximum;
  // Set at construction, so the time limit covers all steps together.
  const std::int64_t started = Nanoseconds();
  const SceneObject* chunk = nullptr;
  double distance = 0;
  std::vector<Vec3> vertices;
  WorldGroundProbeNearest matches{Probe::MaximumMaterialMatches};
  std::map<int, Match> places;
  Match match{};
};

}  // namespace

bool WorldGroundProbeSchedule::Take(int recording, double now) {
  if (!std::isfinite(now)) return false;
  // A new recording starts the count again. If its first call comes at 10, the first probe is due
  // at 11; taken at 11.2, it puts the second at 16.2, and there is no third.
  if (generation != recording) {
    generation = recording;
    attempts = 0;
    due = now + FirstAfter;
  }
  if (attempts >= MostProbes || now < due) return false;
  ++attempts;
  due = now + NextAfter;
  return true;
}

void WorldGroundProbeNearest::Observe(int key, double distance) {
  // Comparisons with NaN would spoil the search for the minimum.
  if (!std::isfinite(distance) || distance < 0) return;
  const auto same = std::ranges::find(found, key, &Found::key);
  if (same != found.end())
    same->distance = std::min(same->distance, distance);
  else if (found.size() == capacity)
    overflows = true;
  else
    found.push_back({key, distance});
}

std::optional<WorldGroundProbeNearest::Found> WorldGroundProbeNearest::TryUnique(double tolerance) const {
  // After an overflow, a lost hit could have been the nearest, so there is no answer.
  if (overflows || found.empty()) return {};
  const Found nearest = *std::ranges::min_element(found, {}, &Found::distance);
  const auto isNear = [&](const Found& other) { return other.distance - nearest.distance <= tolerance; };
  // The nearest hit counts itself, so 1 means no rival. With a tolerance of 0.0001, 2.0 and
  // 2.00005 give nothing, while 2.0 and 2.01 give 2.0.
  return std::ranges::count_if(found, isNear) == 1 ? std::optional(nearest) : std::nullopt;
}

Sample Probe::Capture(std::string_view name, const Ray& ray, float maximum) {
  Sample sample{.ray = name};
  // Created outside the `try`, so its clock can still be read after an exception; what the steps
  // had filled in by then is kept.
  Search search(sample, ray, maximum);
  try {
    sample.status = search.Run();
  } catch (const std::exception&) {
    sample.status = "probe_exception";
  }
  sample.workMs = search.Milliseconds();
  return sample;
}

void Probe::TryRecord(GamePerformanceRecorder& recorder, Vec3 feet, const Camera& camera) {
  // Take comes last because it uses up an attempt: a frame without chunks, or a recorder that
  // accepts nothing, must not cost one.
  if (!recorder.AcceptsSamples() || WorldSurfaceChunk::Active().empty() ||
      !schedule.Take(recorder.Generation(), engine.frame.now))
    return;
  const std::int64_t began = Nanoseconds();
  auto record = std::make_unique<WorldGroundProbeRecord>();
  record->frame = engine.frame.number;
  record->quality = int(GameGraphicsSettings::Preset());
  record->mipLimit = GameGraphicsSettings::TextureMipSkip();
  record->anisotropic = engine.drawing.quality.anisotropy;
  record->screen = camera.PixelSize();
  record->fieldOfView = camera.fieldOfView;
  record->renderScale = engine.drawing.quality.renderScale;
  // Each ray has its own 4 ms. The clock is read between pieces of work, so one long piece can
  // exceed that.
  record->samples = {Capture("player_feet", {feet + Vec3(0, AboveFeet, 0), Vec3(0, -1, 0)}, FeetReach),
                     Capture("camera_lower_center", camera.ThroughView(LowerCenter), CameraReach)};
  record->workMs = double(Nanoseconds() - began) / 1e6;
  recorder.TryEnqueueDiagnostic(std::move(record));
}

void WorldGroundProbeRecord::Write(std::string& text) const {
  RecordLine line(text);
  line.Object([&] {
    line("type", "ground_material")("schema_version", 1)("frame", frame)("probe_ms", workMs)("quality_level", quality);
    line("global_mip_limit", mipLimit)("global_aniso", anisotropic ? "Enable" : "Disable");
    line("pipeline", RenderPipelineName)("screen_width", int(screen.x))("screen_height", int(screen.y));
    line("field_of_view", fieldOfView)("pipeline_render_scale", renderScale)("buffer_scale_x", 1)("buffer_scale_y", 1);
    line.Objects("samples", samples, [&](const Sample& sample) {
      line("ray", sample.ray)("status", sample.status)("geometry_path", sample.geometryPath);
      line("geometry_sha256", sample.geometrySha256)("astc_companion_sha256", sample.companionSha256);
      line("renderer_material_slot", sample.materialSlot)("shader", sample.shader);
      line("texture_property", sample.textureProperty)("texture_name", sample.textureName);
      line("texture_format", sample.format)("texture_width", sample.width)("texture_height", sample.height);
      line("mipmap_count", sample.mips)("active_mipmap_limit", sample.activeMipLimit)("filter", sample.filter);
      line("wrap", sample.wrap)("aniso", sample.anisotropy)("mip_bias", 0);
      // The vector holds the scale in x and y, and the offset in z and w.
      line("texture_scale_x", sample.scaleAndOffset.x)("texture_scale_y", sample.scaleAndOffset.y);
      line("texture_offset_x", sample.scaleAndOffset.z)("texture_offset_y", sample.scaleAndOffset.w);
      line("property_block_present", int(sample.hasBlock))("candidate_filters", sample.filters);
      line("snapshot_vertices", sample.vertices)("tested_triangles", sample.triangles);
      line("surface_match_error_m", sample.raycastError)("work_ms", sample.workMs);
    });
  });
}

}  // namespace orvessa
