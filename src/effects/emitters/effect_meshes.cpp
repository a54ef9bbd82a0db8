/*
 * Loads the meshes that particles are copies of, and the vertex frames of animated ones. The cache
 * has Load read and parse the geometry on a worker; AddFrames then takes frames already decoded
 * for the same file or starts LoadFrames. Parse and DecodeFrames reject bad files with null, which
 * ends as a null mesh.
 */
#include "effects/emitters/effect_meshes.h"

#include <algorithm>

#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using EffectData::Section;

constexpr int MaximumFrames = 4096, MaximumFrameVertices = 65535, MaximumInAllFrames = 400000;
constexpr std::size_t BytesPerVertex = 6;
constexpr float QuantumSteps = 65535;

bool AllFinite(const std::vector<float>& values) {
  return std::ranges::all_of(values, [](float value) { return std::isfinite(value); });
}

bool AllBelow(const std::vector<std::int32_t>& indices, int count) {
  return std::ranges::all_of(indices, [count](int index) { return index >= 0 && index < count; });
}

bool ValidAnimation(const EffectData::Geometry& g) {
  const auto mapped = [&](const Section& s) {
    // Each vertex of a section needs a valid index into a frame, as the frames have a numbering of
    // their own.
    return s.vertices && std::ssize(*s.vertices) == s.VertexCount() && AllBelow(*s.vertices, g.vertexCount);
  };
  // Both factors are bounded before they are multiplied, so the product is at most 4096 * 65535 =
  // 268431360 and fits an int.
  return g.frameCount <= MaximumFrames && g.vertexCount >= 1 && g.vertexCount <= MaximumFrameVertices &&
         g.frameCount * g.vertexCount <= MaximumInAllFrames && std::isfinite(g.rate) && g.rate >= 0 &&
         IsFinite(g.frameMin) && IsFinite(g.frameSpan) && EffectMeshes::Path(g.frameAsset) &&
         std::ranges::all_of(g.sections, mapped);
}

Task<Snapshot<EffectMesh>> Load(EffectFiles::Reading reading) {
  co_await ToWorker();
  const std::optional<Bytes> file = co_await reading;
  const auto geometry = file ? EffectMeshes::Parse(*file) : nullptr;
  co_return geometry ? std::make_shared<EffectMesh>(EffectMesh{geometry}) : nullptr;
}

Task<Snapshot<EffectMesh>> LoadFrames(EffectMesh mesh, EffectFiles::Reading reading) {
  co_await ToWorker();
  // The mesh is a copy, so the snapshot it came from is not altered. A failed read or decode gives
  // null instead of a mesh that stands still.
  if (const std::optional<Bytes> file = co_await reading)
    mesh.frames = EffectMeshes::DecodeFrames(*mesh.geometry, *file);
  co_return mesh.frames ? std::make_shared<EffectMesh>(mesh) : nullptr;
}

}  // namespace

EffectMeshes::EffectMeshes(const EffectFiles& files)
    : files(files),
      cache(
          Retained, [&files](const std::string& path) { return Load(files.Read(path, ".json")); },
          std::bind_front(&EffectMeshes::AddFrames, this)) {}

bool EffectMeshes::ValidSections(std::span<const Section> sections) {
  return std::ranges::all_of(sections, [](const Section& s) {
    // The three optionals are tested first because the later tests dereference them. A section of
    // 4 vertices needs 12 positions and 8 texture coordinates.
    return s.positions && s.uv && s.indices && s.positions->size() % 3 == 0 &&
           std::ssize(*s.uv) == 2 * s.VertexCount() && s.indices->size() % 3 == 0 && AllFinite(*s.positions) &&
           AllFinite(*s.uv) && AllBelow(*s.indices, s.VertexCount());
  });
}

Snapshot<EffectData::Geometry> EffectMeshes::Parse(ByteSpan file) {
  EffectData::Geometry geometry;
  try {
    geometry = FromJson<EffectData::Geometry>(SkipMark(AsText(file)));
  } catch (const DataError&) {
    return nullptr;
  }
  const std::vector<Section>& sections = geometry.sections;
  if (sections.empty() || sections.size() > MaximumSections || !ValidSections(sections)) return nullptr;
  if (geometry.frameCount >= 1 && !ValidAnimation(geometry)) return nullptr;
  return std::make_shared<EffectData::Geometry>(std::move(geometry));
}

Snapshot<std::vector<Vec3>> EffectMeshes::DecodeFrames(const EffectData::Geometry& geometry, ByteSpan file) {
  const std::size_t count = std::size_t(geometry.vertexCount) * geometry.frameCount;
  // The exact size keeps the reads below inside the file: 10 vertices in 3 frames need 180 bytes.
  if (file.size() != count * BytesPerVertex) return nullptr;
  auto frames = std::make_shared<std::vector<Vec3>>(count);
  for (std::size_t i = 0; i < count; ++i) {
    const auto axis = [&](int n) { return float(ReadLittle<std::uint16_t>(file, i * BytesPerVertex + 2 * n)); };
    // With a minimum of -1 and a span of 2, raw 65535 gives 1 and raw 0 gives -1; x is then
    // negated for the engine's axes.
    const Vec3 point = geometry.frameMin + geometry.frameSpan / QuantumSteps * Vec3(axis(0), axis(1), axis(2));
    (*frames)[i] = {-point.x, point.y, point.z};
  }
  return frames;
}

// Meshes that name the same file share its frames.
LoadCache<EffectMesh>::Load EffectMeshes::AddFrames(Snapshot<EffectMesh>& mesh) {
  const EffectData::Geometry& geometry = *mesh->geometry;
  if (geometry.frameCount < 1) return {};
  if (mesh->frames) {
    // Meshes hold their own snapshot of the frames, so clearing the map only costs a later read.
    if (frameAssets.size() >= Retained) frameAssets.clear();
    frameAssets[geometry.frameAsset] = mesh->frames;
    return {};
  }
  const auto shared = frameAssets.find(geometry.frameAsset);
  // Another mesh may name the same file with other counts, and its frames would not fit this one's
  // indices.
  if (shared == frameAssets.end() || std::ssize(*shared->second) != geometry.vertexCount * geometry.frameCount)
    return LoadFrames(*mesh, files.Read(geometry.frameAsset, ".bytes"));
  mesh = std::make_shared<EffectMesh>(EffectMesh{mesh->geometry, shared->second});
  return {};
}

void EffectMeshes::Prefetch(const std::string& path) {
  if (Path(path)) cache.Prefetch(path);
}

std::optional<Snapshot<EffectMesh>> EffectMeshes::TryGet(const std::string& path) {
  // A bad path yields a finished result without a mesh. An empty optional would mean that loading
  // goes on, and LoadMeshBlocking would keep waiting.
  if (!Path(path)) return Snapshot<EffectMesh>();
  return cache.TryGet(path);
}

void EffectMeshes::LoadMeshBlocking(const std::string& path) {
  if (files.HasReader()) BlockUntil([&] { return TryGet(path).has_value(); });
}

}  // namespace orvessa
