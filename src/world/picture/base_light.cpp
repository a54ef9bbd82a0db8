#include "world/picture/base_light.h"

#include <algorithm>
#include "world/picture/evening_sun.h"

namespace orvessa {
namespace {

constexpr Vec3 Sunlight{2.2f, 1.65f, 1.05f}, SkyLight{0.31f, 0.42f, 0.52f}, GroundLight{0.26f, 0.2f, 0.15f};
// Light that sunlit walls and ground reflect onto the sides that the sun does not reach.
constexpr Vec3 ThrownBack{0.1f, 0.05f, 0.01f};
// Lowered because the players' default picture settings add two fifths.
constexpr float Level = 0.76f;

struct Stage {
  float sunHeight;
  LightGrade grade;
};
// At the horizon the light changes from the sun's side to the moon's: it is off there, so that the jump is not visible.
constexpr std::array<Stage, 7> Stages{{{-0.3f, {{0.105f, 0.2f, 0.39f}, {0.3f, 0.38f, 0.49f}}},
                                       {-0.1f, {{0.04f, 0.07f, 0.14f}, {0.72f, 0.74f, 0.76f}}},
                                       {0, {Vec3(0), {0.85f, 0.8f, 0.76f}}},
                                       {0.06f, {{1, 1.35f, 1.7f}, {0.9f, 0.86f, 0.7f}}},
                                       {0.2f, {{1.15f, 1.5f, 1.8f}, {0.95f, 0.95f, 0.86f}}},
                                       {0.45f, {{1, 1.12f, 1.4f}, Vec3(1)}},
                                       {0.75f, {{0.66f, 0.87f, 1.5f}, {1.12f, 1.04f, 1.1f}}}}};

}  // namespace

Surroundings BaseLight() {
  Surroundings around;
  around.sun.color = ToScreen(Vec4(Sunlight / Sunlight.r, 1));
  around.sun.intensity = Sunlight.r * Level;
  around.sun.rotation = LookAlong(-TowardsSun);
  // The last term but two is 3z² - 1 and the last x² - y²: together they are 1 - y², less a constant.
  around.probe = {(SkyLight + GroundLight) / 2.0f + ThrownBack * (2.0f / 3), (SkyLight - GroundLight) / 2.0f};
  around.probe[6] = ThrownBack / 6.0f;
  around.probe[8] = ThrownBack / 2.0f;
  for (Vec3& term : around.probe) term *= Level;
  return around;
}

LightGrade LightGrade::At(float sunHeight, float overcast) {
  constexpr Vec3 SunThroughClouds{0.2f, 0.29f, 0.48f}, SkyThroughClouds{0.95f, 0.95f, 0.97f};
  const auto above = std::ranges::upper_bound(Stages.begin() + 1, Stages.end() - 1, sunHeight, {}, &Stage::sunHeight),
             below = above - 1;
  const float share = std::clamp((sunHeight - below->sunHeight) / (above->sunHeight - below->sunHeight), 0.0f, 1.0f);
  const float closed = glm::smoothstep(0.3f, 0.95f, overcast);
  return {glm::mix(below->grade.sun, above->grade.sun, share) * glm::mix(Vec3(1), SunThroughClouds, closed),
          glm::mix(below->grade.ambient, above->grade.ambient, share) * glm::mix(Vec3(1), SkyThroughClouds, closed)};
}

}  // namespace orvessa
