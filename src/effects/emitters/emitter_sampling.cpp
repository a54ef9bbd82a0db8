// The part of SourceSkillEmitter that runs in every frame: computes the vertices for an age.
#include <algorithm>
#include <numbers>

#include "effects/emitters/source_skill_emitter.h"
#include "engine/render/camera.h"
#include "measure/game_performance.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

using EffectData::Position;

constexpr float FullTurn = 2 * std::numbers::pi_v<float>;
// Applies to the size of billboards and the width of beams; meshes use their size unscaled.
constexpr float BillboardUnit = 0.01f;

float Squared(Vec3 v) { return glm::dot(v, v); }
float Share(float value) { return std::clamp(value, 0.f, 1.f); }

// Right, up and normal of a sheet. Nothing when one of the two has no direction.
std::optional<Mat3> Basis(Vec3 normal, Vec3 up) {
  // Both are normalized next, which fails for vectors of almost no length.
  if (Squared(normal) < 1e-8f || Squared(up) < 1e-8f) return {};
  const Vec3 z = glm::normalize(normal), x = Unit(glm::cross(glm::normalize(up), z));
  // The cross product vanishes when `up` runs along the normal, so LookAlong has to choose the
  // axes.
  return x == Vec3(0) ? glm::mat3_cast(LookAlong(z, up)) : Mat3(x, glm::cross(z, x), z);
}

// Rotates the axes about their normal.
Mat3 Spun(const Mat3& axes, float turns) {
  if (turns == 0) return axes;
  const float c = std::cos(FullTurn * turns), s = std::sin(FullTurn * turns);
  // A quarter turn takes right to up, and up to minus right.
  return {axes[0] * c + axes[1] * s, axes[1] * c - axes[0] * s, axes[2]};
}

Mat3 Scaled(const Mat3& axes, Vec3 by) { return {axes[0] * by.x, axes[1] * by.y, axes[2] * by.z}; }

// The atlas must have at least one cell. With 8 cells, start 2 and end 6, the frames are 2 to 5,
// and a particle at 0.6 of its life shows 2 + int(2.4) = 4. An end that is not above the start
// means the last cell.
int AtlasFrame(const EffectData::Emitter& record, const Particle& particle, float lived) {
  const int total = record.atlasX * record.atlasY;
  const int start = std::clamp(record.atlasStart, 0, total - 1);
  const int frames = (record.atlasEnd > start ? std::min(record.atlasEnd, total) : total) - start;
  return start + (record.atlasRandom ? particle.frame % frames : std::min(frames - 1, int(lived * float(frames))));
}

}  // namespace

// Values that are common to all particles of one sample, and their totals.
struct SourceSkillEmitter::Pass {
  const EmitterMoment& moment;
  Quat orientation;
  Mat3 facing;  // the camera's right, up and forward
  Vec3 normal;
  bool glows;
  // Relative to the anchor, like the vertices.
  BoundsOfPoints box{};
};

// The lowest bit of parity decides whether an emitter skips odd or even frames. Only an enabled
// emitter may skip, because a hidden one has no earlier picture to keep showing.
bool SourceSkillEmitter::SkipsFrame(const EmitterMoment& moment) const {
  return moment.thinFar && moment.camera && Enabled() && ((parity ^ MainThread::Frame()) & 1) &&
         Squared(moment.anchor - moment.camera->Owner().Position()) > FarDistance * FarDistance;
}

void SourceSkillEmitter::Sample(const EmitterMoment& moment) {
  // Written as !(age >= 0) so that NaN is refused too.
  if (!spec || !(moment.age >= 0) || !std::isfinite(moment.age) || !std::isfinite(moment.scale) ||
      !IsFinite(moment.anchor))
    return Hide();
  const bool shines = spec->drawStyle == EffectData::StyleBrighten || spec->drawStyle == EffectData::StyleScreen;
  const bool glows = shines && stock.glowsWanted && stock.glowsWanted();
  if (SkipsFrame(moment)) {
    GamePerformance::Increment("Combat.SourceEmitterThinned");
    // The vertices stay as they were, and the last totals are reported again so that the glow does
    // not drop out in skipped frames.
    if (glows) ReportGlow();
    return;
  }
  if (root->Layer() != moment.layer) root->SetLayer(moment.layer);
  if (root->LocalPosition() != moment.anchor) root->SetLocalPosition(moment.anchor);

  const Vec3 spun = spec->actorSpin * moment.age;
  const Quat orientation = spun == Vec3(0) ? moment.orientation : moment.orientation * Turn(spun.x, spun.y, spun.z);
  // Without a camera, the identity matrix stands in for its axes.
  Pass pass{moment, orientation, moment.camera ? glm::mat3_cast(moment.camera->Owner().Rotation()) : Mat3(1),
            Unit(orientation * Position(spec->projectionNormal)), glows};
  // Clears the sums of the previous sample but keeps the two values that are not computed here.
  glow = {.texture = glow.texture, .brighten = glow.brighten};
  visible = 0;

  const std::size_t each = corners.size();
  // An empty range, which grows to cover the particles whose vertices change.
  int firstChanged = Capacity(), lastChanged = -1;
  for (int i = 0; i < Capacity(); ++i) {
    Particle& particle = particles[i];
    const float sinceBirth = moment.age - particle.birth;
    // Lives follow from the age alone, so a sample does not depend on earlier ones for its timing.
    // With birth 0.5, cycle 2 and age 5, 4.5 have passed: 2 rebirths, and the present life is 0.5
    // old.
    const int rebirths =
        (moment.looping || spec->respawn) && sinceBirth >= cycle ? TruncateTo<int>(sinceBirth / cycle) : 0;
    const float earlierLives = rebirths > 0 ? float(rebirths) * cycle : 0, age = sinceBirth - earlierLives;
    // stopAge is compared with the start of this life, so a life begun in time still runs to its
    // end.
    const bool shown =
        age >= 0 && age < particle.life && spec->opacity > 0 && particle.birth + earlierLives <= moment.stopAge;
    // `written` tells whether the vertices still show the particle. One that has just vanished
    // goes on, so that its vertices get cleared; one that was already gone is skipped.
    if (!std::exchange(particle.written, shown) && !shown) continue;
    firstChanged = std::min(firstChanged, i);
    lastChanged = i;
    if (!shown) {
      // All corners now coincide, so the triangles have no area and draw nothing.
      std::fill_n(vertices.begin() + i * each, each, ParticleVertex{});
      continue;
    }
    // A new life fixes the place and orientation that independent particles keep. The cycle is
    // stored first because ResampleBeam derives its seed from it.
    if (std::exchange(particle.cycle, rebirths) != rebirths) {
      particle.spawnAnchor = moment.anchor;
      particle.spawnOrientation = orientation;
      if (!model && spec->beam) beam.ResampleBeam(i, particle);
    }
    Write(i, age, pass);
    ++visible;
  }

  if (lastChanged >= 0) {
    // One upload runs from the first to the last changed particle, including unchanged ones
    // between them.
    const std::span changed(vertices.data() + firstChanged * each, (lastChanged + 1 - firstChanged) * each);
    mesh->Upload(0, firstChanged * each, {reinterpret_cast<const Byte*>(changed.data()), changed.size_bytes()});
  }
  // Finite numbers of a file can still add up to more than a float holds.
  const Bounds box = pass.box.Box();
  if (pass.box.IsEmpty() || !std::isfinite(Squared(box.center) + Squared(box.extents))) return Hide();
  Show(box);
  // The sums so far are relative to the anchor. With weight 2, sum 2 and anchor 10, the sum
  // becomes 22, which moves the mean from 1 to 11.
  glow.positionSum += moment.anchor * glow.weight;
  glow.extent = glm::length(box.extents);
  ReportGlow();
}

void SourceSkillEmitter::Write(int index, float age, Pass& pass) {
  const Particle& particle = particles[index];
  const EmitterMoment& moment = pass.moment;
  const bool independent = spec->coordinateSystem == EffectData::CoordinatesIndependent;
  const Quat frame = independent ? particle.spawnOrientation : pass.orientation;
  // The root follows the anchor, so an independent particle is moved back by that much: born at 2
  // with the anchor now at 5, it gets -3.
  const Vec3 shift = independent ? particle.spawnAnchor - moment.anchor : Vec3(0);

  const Vec3 source = particle.location + particle.Displacement(spec->acceleration, age);
  Vec3 local = Position(source);
  if (revolving) {
    const Vec3 turns = revolutions.Revolutions(particle, age), middle = Position(particle.revolutionCenter);
    // Turns the offset from the particle's own centre, so the particle circles that point and not
    // the emitter.
    local = middle + Turn(turns.y, turns.z, turns.x) * (local - middle);
  }
  const Vec3 centre = frame * local * moment.scale + shift;

  const float lived = age / particle.life;
  // sizeRepeat is the number of times the curve plays: with 2, a particle at 0.75 of its life
  // reads the curve at 0.5.
  const float grown =
      spec->useSize ? Curve(*spec->scale, spec->sizeRepeat > 1 ? glm::fract(lived * spec->sizeRepeat) : lived) : 1;
  const Vec3 size = particle.size * (grown * moment.scale);
  const Vec3 spin = spec->spin ? particle.spin + particle.spinRate * age : particle.spin;

  const std::span out(vertices.data() + index * corners.size(), corners.size());
  if (model) {
    // Spin counts full turns, hence the factor 360.
    const Quat rotation = frame * engine::Turn(Vec3(spin.z, -spin.x, spin.y) * 360.f);
    WriteMesh(age, centre, Scaled(glm::mat3_cast(rotation), {size.x, size.z, size.y}), out);
  } else if (spec->beam) {
    // The beam gets the unconverted location, since WriteBeam applies the axes, frame, scale and
    // shift itself. The absolute value keeps a negative size from swapping the ribbon's edges.
    beam.WriteBeam(
        index, {source, frame, shift, moment.scale, std::abs(size.x * BillboardUnit), moment.age, pass.facing}, out);
    // WriteBeam sets positions only, so the uv must be copied here.
    for (std::size_t j = 0; j < out.size(); ++j) out[j].uv = corners[j].uv;
  } else if (const std::optional<Mat3> aligned = Alignment(particle, age, frame, pass)) {
    const float turns = spec->direction == EffectData::DirectionNormal ? spin.x : 0;
    WriteBillboard(particle, age, centre, Scaled(Spun(*aligned, turns), size * BillboardUnit), out);
  } else {
    WriteBillboard(particle, age, centre, Scaled(Spun(pass.facing, -spin.x), size * Vec3(1, -1, 1) * BillboardUnit),
                   out);
  }

  const Vec4 color = ColorAt(particle, age);
  // Runs after the positions are written, because the bounds are gathered from them.
  for (ParticleVertex& vertex : out) {
    vertex.color = color;
    pass.box.Add(vertex.position);
  }
  if (!pass.glows) return;
  // Colour and position are weighted by opacity, so faint particles hardly move the glow.
  glow.colorSum += Vec3(color) * color.a;
  glow.positionSum += centre * color.a;
  glow.weight += color.a;
}

Vec4 SourceSkillEmitter::ColorAt(const Particle& particle, float age) const {
  if (model && spec->ignoreParticleColor) return Vec4(1);
  const float lived = age / particle.life;
  // colorRepeat counts the extra plays, unlike sizeRepeat: with 1 the curve plays twice, and 0.75
  // of a life reads it at 0.5.
  const Vec4 tint =
      spec->useColor ? Curve(*spec->color, spec->colorRepeat > 0 ? glm::fract(lived * (spec->colorRepeat + 1)) : lived)
                     : Vec4(1);
  float fade = spec->fadeIn && spec->fadeInEnd > 0 ? Share(age / spec->fadeInEnd) : 1;
  // A living particle is younger than `life`, so passing fadeOutStart means the divisor is
  // positive. With life 2 and a start of 1.5, age 1.75 gives 0.5. This multiplies any fade-in
  // still under way.
  if (spec->fadeOut && age > spec->fadeOutStart)
    fade *= Share((particle.life - age) / (particle.life - spec->fadeOutStart));
  return tint * Vec4(particle.color, fade * spec->opacity);
}

// Returns the axes of a particle; nothing when it faces the camera.
std::optional<Mat3> SourceSkillEmitter::Alignment(const Particle& particle, float age, Quat frame,
                                                  const Pass& pass) const {
  // Nothing is also returned when Basis finds no direction; Write then turns the particle to the
  // camera.
  if (spec->direction == EffectData::DirectionNone) return {};
  const Vec3 normal = pass.normal;
  // The y axis serves as up unless the normal is nearly parallel to it, where the frame's z axis
  // is steadier.
  if (spec->direction == EffectData::DirectionNormal)
    return Basis(normal, Perpendicular(std::abs(normal.y) > 0.9f ? frame * Vec3(0, 0, 1) : Vec3(0, 1, 0), normal));
  const Vec3 motion = Unit(frame * Position(particle.CurrentVelocity(spec->acceleration, age)));
  // The part of the camera's forward axis at right angles to the motion, so the sheet keeps to its
  // path while facing the viewer as far as it can.
  const Vec3 view = Perpendicular(pass.facing[2], motion);
  switch (spec->direction) {
    case EffectData::DirectionUp: return Basis(view, motion);
    case EffectData::DirectionRight: return Basis(view, glm::cross(view, motion));
    case EffectData::DirectionForward: return Basis(motion, Perpendicular(pass.facing[1], motion));
    case EffectData::DirectionUpAndNormal: return Basis(normal, Perpendicular(motion, normal));
    case EffectData::DirectionRightAndNormal: return Basis(normal, glm::cross(normal, Perpendicular(motion, normal)));
    default: return {};
  }
}

// The frames of an atlas run down each column, from the upper left.
void SourceSkillEmitter::WriteBillboard(const Particle& particle, float age, Vec3 centre, const Mat3& axes,
                                        std::span<ParticleVertex> out) const {
  const int frame = AtlasFrame(*spec, particle, age / particle.life), rows = spec->atlasY;
  // The row is counted from below because v grows upwards. In an atlas of 4 by 2, frame 5 is
  // column 2, row 0, so its uv starts at (0.5, 0).
  const Vec2 cell(frame / rows, rows - 1 - frame % rows), cellSize = 1.f / Vec2(spec->atlasX, rows);
  for (std::size_t j = 0; j < out.size(); ++j) {
    out[j].position = centre + axes[0] * corners[j].position.x + axes[1] * corners[j].position.y;
    out[j].uv = (corners[j].uv + cell) * cellSize;
  }
}

void SourceSkillEmitter::WriteMesh(float age, Vec3 centre, const Mat3& axes, std::span<ParticleVertex> out) const {
  const Vec3 *from = nullptr, *to = nullptr;
  float between = 0;
  if (model->frames) {
    const EffectData::Geometry& geometry = *model->geometry;
    // Measured in frames: age 0.25 at rate 10 gives 2.5, an even mix of frames 2 and 3.
    const float played = age * geometry.rate;
    const int frame = TruncateTo<int>(played) % geometry.frameCount;
    from = model->frames->data() + frame * geometry.vertexCount;
    // The modulo blends the last frame into the first, so the animation loops without a jump.
    to = model->frames->data() + (frame + 1) % geometry.frameCount * geometry.vertexCount;
    between = glm::fract(played);
  }
  for (std::size_t j = 0; j < out.size(); ++j) {
    const Corner& corner = corners[j];
    // Frames store each vertex once, while corners may share one, so frameVertex leads from the
    // corner to its position.
    out[j].position =
        centre + axes * (from ? glm::mix(from[corner.frameVertex], to[corner.frameVertex], between) : corner.position);
    out[j].uv = corner.uv;
  }
}

// Updates the bounds only when they no longer contain the particles or are far too large.
void SourceSkillEmitter::Show(const Bounds& box) {
  Bounds& bounds = mesh->bounds;
  // Compares squared diagonals. A box with diagonal 3 allows 4 * (9 + 1) = 40, so bounds with a
  // diagonal up to about 6.3 are kept.
  const bool fits = boundsValid && bounds.Contains(box.Min()) && bounds.Contains(box.Max()) &&
                    Squared(2.f * bounds.extents) <= 4 * (Squared(2.f * box.extents) + 1);
  // The margin leaves room for the particles to spread before the bounds have to change again.
  if (!fits) bounds = {box.center, box.extents + BoundsMargin};
  boundsValid = true;
  if (!Enabled()) renderer->SetEnabled(true);
}

void SourceSkillEmitter::ReportGlow() const {
  // Sums that overflowed are not reported, and neither is a sample without visible opacity.
  if (glow.weight > 0 && IsFinite(glow.colorSum + glow.positionSum)) stock.reportGlow(glow);
}

}  // namespace orvessa
