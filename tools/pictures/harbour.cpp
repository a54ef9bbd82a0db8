/*
 * Renders the far scene by two photographs of one model: first from a camera mirrored below the
 * water, then from the eye, where the background below the horizon is WaterAt, which samples the
 * first picture. Directions have z = 1, so x and y are slopes, and a ray meets the water at a
 * depth of Eye.y / -d.y. Fog is part of the light and so appears in the reflection too, while
 * halos and Tamed are applied to the finished view alone. The mist is a separate, transparent
 * picture.
 */
#include "pictures/harbour.h"

#include "pictures/harbour_model.h"

namespace modelling {
namespace {

constexpr float FocalLength = 1060, HorizonRow = 545;
constexpr Vec3 Eye{0, 6.4f, 0};
/// Direction of the sunset. Here and below, directions are scaled to z = 1.
constexpr float AfterglowX = 0.16f;

const Vec3 Horizon = Rgb(0xf2b083), LowSky = Rgb(0xa6929a), MiddleSky = Rgb(0x4a6a86), Zenith = Rgb(0x182c46),
           ColdHorizon = Rgb(0x7c8399), Glow = Rgb(0xffcf96), ColdFog = Rgb(0x4d6580), WarmFog = Rgb(0xa2838a),
           LitCloud = Rgb(0xf0ac8c), DarkCloud = Rgb(0x5a6680), Starlight = Rgb(0xf1ebdf), Water = Rgb(0x10222e),
           MistColor = Rgb(0x9fa6b6);

float Bell(float value) { return std::exp(-value * value); }
float TowardsAfterglow(float x) { return Bell((x - AfterglowX) / 0.55f); }

Vec3 WithClouds(Vec3 sky, Vec2 d) {
  struct Cloud {
    float x, y, halfLength, thickness;
  };
  constexpr Cloud Clouds[] = {{0.2f, 0.118f, 0.26f, 0.008f},  {0.42f, 0.165f, 0.36f, 0.015f},
                              {0.04f, 0.182f, 0.2f, 0.008f},  {-0.42f, 0.165f, 0.3f, 0.012f},
                              {0.33f, 0.255f, 0.34f, 0.017f}, {0.58f, 0.3f, 0.26f, 0.012f},
                              {-0.3f, 0.4f, 0.42f, 0.018f}};
  for (const Cloud& cloud : Clouds) {
    const float taper = 1 - Square((d.x - cloud.x) / cloud.halfLength);
    if (taper <= 0 || std::abs(d.y - cloud.y) > 0.05f) continue;
    const float thickness = cloud.thickness * taper *
                            (1 + 0.45f * Noise({d.x * 13, cloud.y * 90}) + 0.18f * Noise({d.x * 41, cloud.y * 70}));
    const float above = d.y - cloud.y - 0.02f * (d.x - cloud.x) - 0.002f * Noise({d.x * 9, cloud.y * 50});
    const float covered = Ease(0, 0.0016f, above + 0.25f * thickness) * Ease(0, 0.003f, thickness - above);
    // Lights the clouds from below: strongest at the underside, weaker for clouds high in the sky
    // and for those away from the afterglow.
    const float lit =
        Ease(thickness * 0.8f, -thickness * 0.2f, above) * Ease(0.46f, 0.1f, d.y) * Mix(0.4f, 1, TowardsAfterglow(d.x));
    sky = glm::mix(sky, glm::mix(glm::mix(DarkCloud, sky, 0.4f), LitCloud, lit), 0.75f * covered);
  }
  return sky;
}

float Stars(Vec2 d) {
  constexpr float CellsPerUnit = 34;
  const Vec2 cell = glm::floor(d * CellsPerUnit);
  // Seeding by the cell makes its pixels agree on one star. The neighbouring cells are not
  // searched, so the star keeps 0.1 cells, about 0.0029, from the border, more than three times
  // its radius of 0.0009.
  Dice dice(uint32_t(int(cell.x) * 7919 + int(cell.y) * 104729));
  const Vec2 star = (cell + Vec2{dice(0.1f, 0.9f), dice(0.1f, 0.9f)}) / CellsPerUnit;
  // The eighth power leaves few bright stars: a draw of 0.9 gives 0.43, one of 0.5 just 0.004.
  const float brightness = Square(Square(Square(dice())));
  return 0.7f * brightness * Ease(0.22f, 0.5f, d.y) * Bell(glm::distance(d, star) / 0.0009f);
}

float Moon(Vec2 d) {
  constexpr Vec2 Center{-0.07f, 0.245f}, Shadow{-0.0032f, 0.0042f};
  constexpr float Radius = 0.014f, Edge = 0.0008f;
  const float distance = glm::distance(d, Center);
  // The disc minus a disc of the same size shifted by Shadow, which leaves a sliver on the
  // opposite side.
  const float crescent =
      Ease(Radius, Radius - Edge, distance) * Ease(Radius - Edge, Radius, glm::distance(d, Center + Shadow));
  return 0.85f * crescent + 0.02f * Bell(distance / 0.04f);
}

/// The colour of the sky. Reflections leave out moon and stars, which the water would distort beyond recognition.
Vec3 Sky(Vec2 d, bool withLights) {
  const float warmth = TowardsAfterglow(d.x), height = d.y * Mix(1.3f, 1, warmth);
  Vec3 sky = glm::mix(glm::mix(ColdHorizon, Horizon, warmth), glm::mix(ColdHorizon, LowSky, warmth),
                      Ease(0.02f, 0.17f, height));
  sky = glm::mix(sky, MiddleSky, Ease(0.08f, 0.31f, height));
  sky = glm::mix(sky, Zenith, Ease(0.2f, 0.6f, height));
  sky = glm::mix(sky, Glow, 0.8f * Bell((d.x - AfterglowX) / 0.22f) * Bell(d.y / 0.075f));
  return WithClouds(glm::mix(sky, Starlight, withLights ? Saturate(Stars(d) + Moon(d)) : 0), d);
}

// Divides by the depth, so positions must lie in front of the viewer. Fog starts 50 units away and
// has taken 63 percent of the colour at z = 610; the layer of low mist grows taller with distance.
Vec3 Fogged(Vec3 color, Vec3 position) {
  const float distance = std::max(0.0f, position.z - 50);
  const Vec3 fog =
      glm::mix(ColdFog, WarmFog, Square(TowardsAfterglow(position.x / position.z)) * Ease(100, 1500, distance));
  const float lowMist = 0.55f * std::exp(-position.y / (1.5f + distance * 0.03f)) * Ease(30, 420, distance);
  return glm::mix(glm::mix(color, fog, 1 - std::exp(-distance / 560)), fog * 1.5f, lowMist);
}

Vec4 Lit(const Spot& spot, const std::vector<Lamp>& lamps) {
  if (spot.surface == Surface::Glowing) return {Fogged(spot.color, spot.position), 1};
  Vec3 light = DuskLight(spot.normal);
  for (const Lamp& lamp : lamps) {
    const Vec3 way = lamp.position - spot.position;
    const float distance = glm::length(way);
    if (distance > lamp.reach) continue;
    const float facing = std::max(0.0f, glm::dot(spot.normal, way) / distance);
    // The square falls to 0 at the lamp's reach, so skipping lamps farther away leaves no visible
    // border.
    light += lamp.color * facing * Square(1 - distance / lamp.reach) / (2 + 0.25f * Square(distance));
  }
  return {Fogged(spot.color * light, spot.position), 1};
}

Vec3 Halos(const Camera& camera, Vec2 pixel, const std::vector<Lamp>& lamps) {
  Vec3 glow;
  for (const Lamp& lamp : lamps) {
    // Converts pixels to metres at the lamp's depth and then to halo radii; with a focal length of
    // 1060 and a depth of 53, 20 pixels are one metre.
    const float apart =
        glm::distance(pixel, camera.PixelOf(lamp.position)) * lamp.position.z / camera.focalLength / lamp.halo;
    if (apart < 4) glow += lamp.color * (0.16f * Bell(apart * 9) + 0.06f * std::exp(-apart * 3.6f));
  }
  return glow;
}

/// The slope of the water at a point: across the view, and along it. Far away the ripples are too fine to be seen.
Vec2 Ripples(Vec3 p) {
  const Vec2 swell(p.x * 0.22f + p.z * 0.04f, p.z * 0.55f), ripple(p.x * 0.7f - p.z * 0.1f, p.z * 2.1f);
  const Vec2 lean = Vec2(Noise(swell + 40.0f), Noise(swell)) * Ease(260, 50, p.z) +
                    Vec2(Noise(ripple + 70.0f), Noise(ripple)) * 0.75f * Ease(110, 25, p.z);
  // Unlike the ripples, these patches are not faded with distance. 900 / z is proportional to the
  // drop below the horizon, so their height in the picture stays alike near and far.
  return lean + 0.35f * Noise({p.x * 0.02f, 900 / p.z});
}

/// The colour of the water. `mirrored` is the picture of `mirror`, a camera as far below the water as the eye is above
/// it.
Vec3 WaterAt(Vec3 d, const Camera& mirror, const Picture& mirrored, const std::vector<Lamp>& lamps) {
  // The lower bound avoids a division by zero at the horizon. A steepness of 0.1 meets the water
  // 64 units away.
  const float steepness = std::max(-d.y, 1e-4f), distance = Eye.y / steepness;
  const Vec3 point = Eye + d * distance;
  const Vec2 lean = Ripples(point);
  // The ray turned upwards at the water. Seen from the mirrored eye it has the same direction, so
  // PixelOf finds it in `mirrored`; the lean shrinks with the steepness, which calms the water
  // near the horizon.
  const Vec3 reflected(d.x + lean.x * 0.036f * steepness, steepness * (1 + 0.075f * lean.y), 1);
  // Stretches the reflection vertically, as water does.
  constexpr int Taps = 5;
  Vec3 seen;
  for (int i = 0; i < Taps; ++i) {
    seen += Vec3(mirrored.Sample(mirror.PixelOf(mirror.eye + reflected * Vec3(1, 1 + 0.014f * (i - Taps / 2), 1)))) /
            float(Taps);
  }
  const float facing = Saturate(steepness + 0.035f * lean.y * Ease(0, 0.12f, steepness));
  // Water mirrors more at a flat angle: without ripples the share is 0.9 at the horizon and about
  // 0.13 at a steepness of 0.5.
  Vec3 color = glm::mix(Water, seen, 0.05f + 0.85f * std::pow(1 - facing, 3.4f));
  // Under each lamp the ripples that lean towards it make a broken road of light.
  for (const Lamp& lamp : lamps) {
    // Scaled to z = 1, so way.y is the steepness at which a flat sea would show the lamp.
    const Vec3 way = (lamp.position - mirror.eye) / lamp.position.z;
    const float aside = (d.x + lean.x * 0.07f * steepness - way.x) * lamp.position.z / (0.17f * lamp.halo + 0.15f);
    if (std::abs(aside) > 3 || distance > lamp.position.z) continue;
    color +=
        lamp.color * 0.075f * Bell(aside) * Bell((steepness / way.y - 1.04f) / 0.26f) * Ease(-0.25f, 0.55f, lean.y);
  }
  return color;
}

}  // namespace

Camera StageCamera(Vec3 eye, const parallax::Cutout& cutout, float density) {
  const Camera whole{eye, FocalLength, {parallax::StageWidth / 2, HorizonRow}};
  // Cropping one camera for the whole stage, instead of aiming one at the cutout, keeps the
  // perspective common to the layers.
  return whole.Cropped({cutout.x, cutout.y}, {cutout.width, cutout.height}, density);
}

Vec3 DuskLight(Vec3 normal) {
  constexpr Vec3 FromAbove{0.16f, 0.24f, 0.36f}, FromBelow{0.04f, 0.06f, 0.1f}, Afterglow{0.36f, 0.19f, 0.12f};
  // Expects a unit normal. An upright wall gets the mean of both colours, {0.1, 0.15, 0.23},
  // before the afterglow is added.
  return glm::mix(FromBelow, FromAbove, normal.y * 0.5f + 0.5f) +
         Afterglow * std::max(0.0f, glm::dot(normal, Vec3(0.86f, 0.22f, 0.46f)));
}

Picture PaintHarbour() {
  constexpr float Density = 1920 / parallax::StageWidth;
  const HarbourModel harbour = ModelHarbour();
  const auto light = [&](const Spot& spot) { return Lit(spot, harbour.lamps); };

  // Ends at the horizon's row, since reflected rays point upwards.
  const Camera mirror = StageCamera(Eye * Vec3(1, -1, 1), {"", 0, 0, parallax::StageWidth, HorizonRow}, 1);
  const Picture mirrored =
      Photograph(harbour.shape, mirror, light, [&](Vec2 pixel) { return Vec4(Sky(mirror.Through(pixel), false), 1); });

  const Camera camera = StageCamera(Eye, parallax::Sky, Density);
  const Picture view = Photograph(harbour.shape, camera, light, [&](Vec2 pixel) {
    const Vec3 d = camera.Through(pixel);
    return Vec4(d.y > 0 ? Sky(d, true) : WaterAt(d, mirror, mirrored, harbour.lamps), 1);
  });
  return Painted(view.width, view.height, [&](Vec2 pixel) {
    return Vec4(Tamed(Vec3(view.At(int(pixel.x), int(pixel.y))) + Halos(camera, pixel, harbour.lamps)), 1);
  });
}

Picture PaintMist() {
  const Camera camera = StageCamera(Eye, parallax::Mist, 0.75f);
  return Painted(camera.width, camera.height, [&](Vec2 pixel) {
    const Vec3 d = camera.Through(pixel);
    const float billow = 0.6f * Noise({d.x * 5, d.y * 50}) + 0.3f * Noise({d.x * 13, d.y * 120});
    const float bands =
        0.3f * Bell((d.y + 0.004f + 0.008f * billow) / 0.017f) + 0.15f * Bell((d.y + 0.05f + 0.012f * billow) / 0.013f);
    // Bounded so that rows at and above the horizon count as 640 units away, too far for strokes.
    const float distance = Eye.y / std::max(-d.y, 0.01f);
    const float strokes = Ease(0.5f, 0.85f, Noise({d.x * distance * 0.45f, distance * 1.5f})) * Ease(80, 45, distance);
    // Used to fade the picture out over 90 pixels at the sides and 20 at the top and bottom, so
    // that the layer shows no border.
    const Vec2 toEdge = glm::min(pixel, Vec2(camera.width, camera.height) - pixel);
    return Vec4(MistColor, 1) * (bands * (0.75f + 0.6f * billow) + 0.1f * strokes) * Ease(0, 90, toEdge.x) *
           Ease(0, 20, toEdge.y);
  });
}

}  // namespace modelling
