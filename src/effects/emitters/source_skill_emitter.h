#pragma once

#include <limits>

#include "effects/emitters/emitter_beam.h"
#include "effects/emitters/emitter_stock.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"

namespace engine {
class Camera;
}

namespace orvessa {

// Quarter turn that follows every orientation, because effects face along another axis than models.
inline const Quat SourceForward{0.70710678f, 0, 0.70710678f, 0};

// Place and time for which an emitter is shown.
struct EmitterMoment {
  float age = 0;
  bool looping = false;
  Vec3 anchor{};
  Quat orientation{};
  float scale = 1;
  const Camera* camera = nullptr;
  int layer = 0;
  float stopAge = std::numeric_limits<float>::infinity();  // no particle is born after this age
  bool thinFar = false;                                    // when far away, update only every other frame
};

// One emitter record as a batch of particles in one mesh, with one draw for each texture.
class SourceSkillEmitter {
 public:
  static constexpr int MaximumVertices = 16384;
  static constexpr float FarDistance = 32, BoundsMargin = 0.5f;

  enum class Outcome { Ready, Unusable, OverBudget, TexturePending, MeshPending };
  struct Allowance {
    int particles, vertices;
  };

  explicit SourceSkillEmitter(EmitterStock& stock);
  SourceSkillEmitter(const SourceSkillEmitter&) = delete;
  ~SourceSkillEmitter() { Clear(); }

  static bool Loading(Outcome outcome) { return outcome == Outcome::TexturePending || outcome == Outcome::MeshPending; }
  // Starts loading the resources that the emitter needs. Returns false while its mesh is loading.
  static bool Warm(const EffectData::Emitter& record, EmitterStock& stock);
  // Returns 0 while the mesh is not loaded.
  static int VerticesPerParticle(const EffectData::Emitter& record, EmitterStock& stock);
  static Quat Turn(float pitch, float yaw, float roll);  // angles in full turns

  // The record has passed Valid. The same record, seed and allowance give the same particles.
  Outcome Configure(Snapshot<EffectData::Emitter> record, std::uint32_t seed, Allowance allowance);
  // May be called with any age, in any order. Allocates no memory.
  void Sample(const EmitterMoment& moment);
  void Hide();
  void Clear();

  int Capacity() const { return int(particles.size()); }
  int VertexCount() const { return int(vertices.size()); }
  float Duration() const { return duration; }  // age at which all particles are dead, unless it loops
  float MaxLife() const { return spec ? spec->life.max : 0; }
  int VisibleParticles() const { return visible; }
  bool Enabled() const { return renderer && renderer->IsEnabled(); }
  // Relative to the anchor, particle after particle.
  std::span<const ParticleVertex> Vertices() const { return vertices; }

 private:
  struct Corner {
    Vec3 position;
    Vec2 uv;
    int frameVertex;
  };
  struct Pass;

  Outcome Prepare(std::uint32_t seed, Allowance allowance);
  Outcome AcquireTextures(std::span<const EffectData::Section> sections);
  void BuildMesh(std::span<const EffectData::Section> sections, int capacity);
  void DrawParticles(int capacity, std::uint32_t seed);

  bool SkipsFrame(const EmitterMoment& moment) const;
  void Write(int index, float age, Pass& pass);
  Vec4 ColorAt(const Particle& particle, float age) const;
  std::optional<Mat3> Alignment(const Particle& particle, float age, Quat frame, const Pass& pass) const;
  void WriteBillboard(const Particle& particle, float age, Vec3 centre, const Mat3& axes,
                      std::span<ParticleVertex> out) const;
  void WriteMesh(float age, Vec3 centre, const Mat3& axes, std::span<ParticleVertex> out) const;
  void Show(const Bounds& box);
  void ReportGlow() const;

  EmitterStock& stock;
  const int parity;
  Owned<SceneObject> root;
  Ref<MeshRenderer> renderer;
  Owned<Mesh> mesh;

  Snapshot<EffectData::Emitter> spec;
  Snapshot<EffectMesh> model;  // null for billboards and beams
  std::vector<std::string> texturePaths;
  std::vector<Corner> corners;  // of one particle
  std::vector<Particle> particles;
  std::vector<ParticleVertex> vertices;
  EmitterBeam beam;
  RevolutionTable revolutions;
  float duration = 0, cycle = 0;
  bool revolving = false, boundsValid = false;

  int visible = 0;
  GlowOffer glow;
};

}  // namespace orvessa
