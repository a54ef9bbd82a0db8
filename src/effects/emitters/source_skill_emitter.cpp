/*
 * Turns one emitter record into a fixed number of particles and a mesh that holds them all.
 * Configure drops the old state, then checks the mesh and the budget, acquires textures, builds
 * the indices and draws the particles. Each step relies on the ones before it, and an outcome
 * other than Ready leaves the emitter empty, so Configure can simply be called again. Textures
 * belong to the shared stock, and Clear gives back those that were acquired.
 */
#include "effects/emitters/source_skill_emitter.h"

#include <algorithm>

namespace orvessa {
namespace {

using EffectData::Section;

constexpr int QuadVertices = 4;
constexpr float ShortestLife = 0.01f;

Section QuadSection() {
  return {.positions = {{-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}},
          .uv = {{0, 0, 1, 0, 1, 1, 0, 1}},
          .indices = {{0, 1, 2, 0, 2, 3}}};
}

// A rate whose ranges are all zero counts as no revolution, and then Draw spends no random numbers
// on it.
bool Revolves(const EffectData::Emitter& record) {
  const EffectData::Range3& rate = record.revolutionRate;
  return record.revolution && std::ranges::any_of(std::array{rate.x, rate.y, rate.z}, [](EffectData::Range axis) {
           return axis.min != 0 || axis.max != 0;
         });
}

}  // namespace

// Emitters made one after the other get opposite parity. The renderer stays off until there is
// something to show.
SourceSkillEmitter::SourceSkillEmitter(EmitterStock& stock)
    : stock(stock),
      parity(stock.emittersMade++ & 1),
      root(SceneObject::Create("Source skill particle batch")),
      renderer(root->Add<MeshRenderer>()) {
  renderer->castsShadows = renderer->receivesShadows = false;
  renderer->SetEnabled(false);
}

bool SourceSkillEmitter::Warm(const EffectData::Emitter& record, EmitterStock& stock) {
  if (record.mesh.empty()) {
    stock.textures.Warm(record.texture);
    return true;
  }
  // No value means that the mesh is still loading. A null mesh is a final answer, so there is
  // nothing left to wait for and the result is true.
  const std::optional<Snapshot<EffectMesh>> known = stock.meshes.TryGet(record.mesh);
  if (known && *known) {
    for (const Section& section : (*known)->geometry->sections) stock.textures.Warm(section.texture);
  }
  return known.has_value();
}

int SourceSkillEmitter::VerticesPerParticle(const EffectData::Emitter& record, EmitterStock& stock) {
  if (record.mesh.empty()) return record.beam ? EmitterBeam::VertexCount(*record.beam) : QuadVertices;
  int count = 0;
  if (const Snapshot<EffectMesh> known = stock.meshes.TryGet(record.mesh).value_or(nullptr)) {
    for (const Section& section : known->geometry->sections) count += section.VertexCount();
  }
  return count;
}

Quat SourceSkillEmitter::Turn(float pitch, float yaw, float roll) {
  // The rightmost factor applies first: roll, then pitch, then yaw. A yaw of 0.25 becomes 90
  // degrees about y.
  return TurnAbout({0, 1, 0}, 360 * yaw) * TurnAbout({0, 0, 1}, -360 * pitch) * TurnAbout({-1, 0, 0}, 360 * roll);
}

SourceSkillEmitter::Outcome SourceSkillEmitter::Configure(Snapshot<EffectData::Emitter> record, std::uint32_t seed,
                                                          Allowance allowance) {
  // This must come before the new record is stored, because Clear resets spec.
  Clear();
  spec = std::move(record);
  const Outcome outcome = Prepare(seed, allowance);
  // Also gives back the textures acquired before the step that failed.
  if (outcome != Outcome::Ready) Clear();
  return outcome;
}

SourceSkillEmitter::Outcome SourceSkillEmitter::Prepare(std::uint32_t seed, Allowance allowance) {
  if (!spec->mesh.empty()) {
    const std::optional<Snapshot<EffectMesh>> known = stock.meshes.TryGet(spec->mesh);
    if (!known) return Outcome::MeshPending;
    model = *known;
  }
  const int each = VerticesPerParticle(*spec, stock);
  // A pending mesh has already returned above, so zero vertices here mean that there is nothing to
  // draw.
  if (each == 0 || each > MaximumVertices || !stock.ParticleShader()) return Outcome::Unusable;
  // The tightest limit wins. With 4 vertices for each particle, a vertex allowance of 1000 leaves
  // room for 250; a record capacity of 300 and a particle allowance of 200 then give 200.
  const int capacity =
      std::min({spec->capacity, allowance.particles, std::min(MaximumVertices, allowance.vertices) / each});
  if (capacity < 1) return Outcome::OverBudget;

  // The span below may point at this local, so it must live until the mesh is built.
  const Section flat = model ? Section() : spec->beam ? EmitterBeam::BeamSection(*spec->beam) : QuadSection();
  const std::span<const Section> sections = model ? std::span(model->geometry->sections) : std::span(&flat, 1);
  if (const Outcome outcome = AcquireTextures(sections); outcome != Outcome::Ready) return outcome;
  BuildMesh(sections, capacity);
  DrawParticles(capacity, seed);
  // DrawParticles advances its own copy of the seed, so the beam gets the seed as it was passed
  // in.
  if (!model && spec->beam) beam.ConfigureBeam(*spec->beam, capacity, seed);
  return Outcome::Ready;
}

SourceSkillEmitter::Outcome SourceSkillEmitter::AcquireTextures(std::span<const Section> sections) {
  for (const Section& section : sections) {
    const std::string& path = model ? section.texture : spec->texture;
    const Texture* texture = stock.textures.Acquire(path);
    if (!texture) return stock.textures.Pending(path) ? Outcome::TexturePending : Outcome::Unusable;
    // No paths yet means that this is the first section; the glow uses its texture only.
    if (texturePaths.empty()) glow = {.texture = texture, .brighten = spec->drawStyle == EffectData::StyleBrighten};
    // Stored only after Acquire has succeeded, once for each section, so that Clear releases as
    // often as was acquired, even if two sections share a path.
    texturePaths.push_back(path);
    renderer->materials.push_back(stock.textures.MaterialOf(path, *stock.ParticleShader(), spec->drawStyle));
  }
  return Outcome::Ready;
}

// The vertices of a particle are adjacent; the indices are grouped by section, so that each section is one draw.
void SourceSkillEmitter::BuildMesh(std::span<const Section> sections, int capacity) {
  for (const Section& section : sections) {
    const std::vector<float>&xyz = *section.positions, &uv = *section.uv;
    for (int v = 0; v < section.VertexCount(); ++v) {
      // Models are mirrored in x and have v flipped, while quads and beams are taken as they are.
      corners.push_back({{model ? -xyz[3 * v] : xyz[3 * v], xyz[3 * v + 1], xyz[3 * v + 2]},
                         {uv[2 * v], model ? 1 - uv[2 * v + 1] : uv[2 * v + 1]},
                         model && model->frames ? (*section.vertices)[v] : 0});
    }
  }
  vertices.assign(capacity * corners.size(), {});

  MeshData data;
  data.name = "Bounded source particle batch";
  data.fields = {
      {Attribute::Position, Number::F32, 3}, {Attribute::Color, Number::F32, 4}, {Attribute::Uv0, Number::F32, 2}};
  data.vertexCount = vertices.size();
  // The byte size relies on ParticleVertex matching the fields above in order and size.
  data.streams[0].resize(vertices.size() * sizeof(ParticleVertex));
  std::uint32_t firstCorner = 0;
  for (const Section& section : sections) {
    data.parts.push_back({.firstIndex = std::uint32_t(data.indices.size()),
                          .indexCount = std::uint32_t(capacity * section.indices->size())});
    for (int particle = 0; particle < capacity; ++particle) {
      // With 4 corners, index 3 of particle 2 becomes 2 * 4 + 3 = 11. In a later section
      // firstCorner skips the corners of the sections before it.
      for (const int index : *section.indices) data.indices.push_back(particle * corners.size() + firstCorner + index);
    }
    firstCorner += section.VertexCount();
  }
  mesh = Mesh::Create(std::move(data), false, Mesh::Use::Dynamic);
  renderer->mesh = mesh;
}

void SourceSkillEmitter::DrawParticles(int capacity, std::uint32_t seed) {
  const float delay = spec->delay.Sample(seed);
  // Without a rate, the births are spread over the longest life; the lower bound keeps the
  // division finite when that life is 0.
  const float rate = spec->rate > 0 ? spec->rate : float(capacity) / std::max(spec->life.max, ShortestLife);
  // The last particle is born after capacity - 1 intervals and may live for life.max. With 10
  // particles, a life of 2, no delay and no rate, the rate is 5, the last birth is at 1.8 and the
  // duration is 3.8.
  duration = spec->life.max + delay + float(capacity - 1) / rate;
  // Never shorter than the longest life, so each life fits into one cycle.
  cycle = std::max(spec->life.max, float(capacity) / rate);
  revolving = Revolves(*spec);
  // The table keeps a span over the curve in the record, so spec must stay set while the table is
  // in use.
  revolutions.Build(spec->revolutionScale, spec->revolutionRepeat);
  for (int k = 0; k < capacity; ++k)
    particles.emplace_back(Particle::Draw(*spec, revolving, seed)).birth = delay + float(k) / rate;
}

// Particles, mesh and textures are kept, so the emitter can be shown again without Configure.
void SourceSkillEmitter::Hide() {
  if (Enabled()) renderer->SetEnabled(false);
  visible = 0;
  glow.weight = 0;
}

void SourceSkillEmitter::Clear() {
  Hide();
  // The destructor also comes here, so the renderer is checked first. Materials go before the
  // textures are released.
  if (renderer) renderer->materials.clear();
  for (const std::string& path : texturePaths) stock.textures.Release(path);
  texturePaths.clear();
  corners.clear();
  particles.clear();
  vertices.clear();
  mesh.Reset();
  spec.reset();
  model.reset();
  duration = 0;
  boundsValid = false;
}

}  // namespace orvessa
