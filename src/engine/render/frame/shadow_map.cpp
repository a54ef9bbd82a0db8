/*
 * Fits an orthographic depth map, seen from the sun, around what a camera sees. Fit comes first:
 * it sets the centre, radius and planes, and puts the depth range back to the radius. Reaches then
 * picks casters and Include stretches the range for them. Begin and Describe both compute their
 * matrix from that range, so an Include between them would make lookups disagree with the drawn
 * depths. End leaves the texture bound for the shaders that read it.
 */
#include "engine/render/frame/shadow_map.h"

#include <glm/ext/matrix_clip_space.hpp>

#include "engine/device/device_facts.h"
#include "engine/render/camera.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/scene/scene_object.h"

namespace engine {
namespace {

constexpr int SmallestSize = 16;
constexpr std::int64_t TexelBytes = 4;
// Offsets that keep surfaces from shading themselves: in texels along the normal, and in the depth of the casters.
constexpr float NormalStep = 1.0f, SlopeOffset = 1.5f, DepthOffset = 4;

struct Ball {
  float ahead, radius;
};

// Returns a ball around all that the camera sees within `distance`. The size of the ball does not depend on where the
// camera looks.
Ball BallAround(const Camera& camera, float distance) {
  const float corner = glm::length(camera.HalfSizeAt(1));
  if (camera.halfHeight) return {distance / 2, std::hypot(distance / 2, corner)};
  const float cosine = 1 / std::hypot(1.0f, corner);
  // Beyond 45 degrees to the corner, the ball is centred on the ring of far corners; otherwise it
  // passes through the eye and that ring. With corner 0.75 and distance 100, cosine is 0.8 and
  // both results are 62.5.
  if (corner > 1) return {distance * cosine, distance * cosine * corner};
  return {distance / (2 * cosine), distance / (2 * cosine)};
}

}  // namespace

void ShadowMap::Fit(const Camera& camera, Quat sun, float shadowDistance, int wantedSize) {
  rotation = glm::normalize(sun);
  distance = shadowDistance;
  size = std::max(SmallestSize, std::min(wantedSize, Stage::Current().facts.maxTextureSize));
  const Ball ball = BallAround(camera, std::min(distance, camera.farPlane));
  // The widening adds about two texels on each side, which covers the shift of up to one texel by
  // the rounding below.
  towardsSun = radius = ball.radius * (1 + 4.0f / size);

  // The map moves by whole texels only, so that the edges of shadows stand still while the camera moves.
  const float texel = 2 * radius / size;
  const Vec3 middle = glm::conjugate(rotation) * (camera.Owner().Position() + camera.Owner().Forward() * ball.ahead);
  center = rotation * Vec3(glm::floor(Vec2(middle) / texel) * texel, middle.z);

  // In the sun's axes; the last normal points towards the sun, and Include relies on its place in
  // the array.
  const std::array<Vec3, 5> inwards{{{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, -1}}};
  for (std::size_t i = 0; i < planes.size(); ++i) {
    const Vec3 normal = rotation * inwards[i];
    planes[i] = {normal, radius - glm::dot(normal, center)};
  }
}

bool ShadowMap::Reaches(const Bounds& caster) const { return IsInside(planes, caster); }

// Takes the box's furthest point towards the sun: a centre 30 ahead with a projected half size of
// 5 raises a range of 20 to 35.
void ShadowMap::Include(const Bounds& caster) {
  const Vec3 toSun = planes.back().normal;
  towardsSun =
      std::max(towardsSun, glm::dot(toSun, caster.center - center) + glm::dot(glm::abs(toSun), caster.extents));
}

Mat4 ShadowMap::ViewProjection() const {
  constexpr float Margin = 1;
  return glm::orthoRH_NO(-radius, radius, -radius, radius, -towardsSun - Margin, radius) * ViewFrom(center, rotation);
}

void ShadowMap::Allocate() {
  Free();
  allocatedSize = size;
  Stage::Current().holdings.targetBytes += TexelBytes * size * size;
  glGenTextures(1, &texture);
  gpu.BindToChange(GL_TEXTURE_2D, texture);
  glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, size, size);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
  for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
    glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
  for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
    glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
  glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, texture, 0);
}

// Depends on DeleteTexture zeroing the handle, so that a second call does nothing. The bytes
// subtracted follow allocatedSize, because Fit may have changed size since.
void ShadowMap::Free() {
  if (!texture) return;
  glDeleteFramebuffers(1, &frame);
  gpu.DeleteTexture(texture);
  Stage::Current().holdings.targetBytes -= TexelBytes * allocatedSize * allocatedSize;
  allocatedSize = 0;
}

Mat4 ShadowMap::Begin() {
  if (allocatedSize != size) Allocate();
  // The texture must not be readable on a unit while it is drawn to.
  gpu.Bind(ShadowUnit, GL_TEXTURE_2D, 0);
  gpu.SetDepthTarget(frame, size);
  gpu.Clear({});
  glEnable(GL_POLYGON_OFFSET_FILL);
  glPolygonOffset(SlopeOffset, DepthOffset);
  return ViewProjection();
}

void ShadowMap::End() {
  glDisable(GL_POLYGON_OFFSET_FILL);
  gpu.SetTarget(nullptr);
  gpu.Bind(ShadowUnit, GL_TEXTURE_2D, texture);
}

void ShadowMap::Describe(ViewValues& view, float strength) const {
  view.worldToShadow = Place({Vec3(0.5f), {}, Vec3(0.5f)}) * ViewProjection();
  // The second value is one texel in world units: radius 32 and size 1024 give 0.0625.
  view.shadow = Vec4(std::min(strength, 1.0f), NormalStep * 2 * radius / size, distance, 0);
}

}  // namespace engine
