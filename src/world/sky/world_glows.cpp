/*
 * Gathers halos offered by emitters during a frame and draws the best of them as a single mesh.
 * Report colours an offer by the average of its texture, which is shrunk to one pixel and read
 * back later; until that arrives, the glow is left out. Draw empties the list, sorts it by score,
 * merges neighbours and passes the rest to the shader. It also stores the camera's position, by
 * which the next offers are scored.
 */
#include "world/sky/world_glows.h"

#include <algorithm>

#include "engine/render/camera.h"
#include "engine/render/canvas.h"
#include "engine/scene/scene_object.h"
#include "measure/game_performance.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

const PropertyId GlowsId("_OVGlows"), ParamsId("_OVGlowParams");
constexpr Vec4 Unknown{1, 0.8f, 0.55f, 1};  // stands for a texture that cannot be measured
constexpr float LeastWeight = 0.05f, DarkestColor = 0.04f, NearlyWhite = 0.78f, BrightestChannel = 1.2f;
constexpr float NearFade = 0.3f, FarFadeStart = 25, FarFadeLength = 10, TimeWrap = 600;

float Largest(Vec3 v) { return std::max({v.x, v.y, v.z}); }

// The shader takes the glow's number from z.
Owned<Mesh> Quads() {
  // Each quad has its corners at -1 and 1; the real place and size come from GlowsId.
  std::vector<Vec3> corners;
  for (int i = 0; i < WorldGlows::Capacity; ++i)
    corners.insert(corners.end(), {{-1, -1, i}, {1, -1, i}, {1, 1, i}, {-1, 1, i}});
  MeshData data;
  data.name = "OV glows";
  data.Write(Attribute::Position, corners);
  AddQuadIndices(data);
  return Mesh::Create(std::move(data), false);
}

}  // namespace

WorldGlows::WorldGlows(Drawing& drawing)
    : drawing(drawing), layer("OV glows", "Mobile/Glow", "OVGlows shader unavailable") {}

bool WorldGlows::Wanted() const { return GameGraphicsSettings::EffectiveGlows() && !layer.Unavailable(); }

void WorldGlows::Report(Vec3 colorSum, float weight, Vec3 positionSum, float extent, const Texture* texture,
                        bool brighten) {
  if (!std::isfinite(weight) || weight < LeastWeight || extent > MaximumExtent || !texture) return;
  const std::optional<Vec4> average = Average(*texture);
  if (!average) return;
  Vec3 color = colorSum / weight * Vec3(*average);
  const float peak = Largest(color);
  // Written as a negation so that a colour that is not a number is rejected too.
  if (!(peak >= DarkestColor)) return;
  // Brings the largest channel to 1, so the next test judges the hue and not the brightness. A
  // colour of 1, 0.9, 0.8 then counts as nearly white, but 1, 0.8, 0.5 does not.
  color /= peak;
  if (!brighten && std::min({color.r, color.g, color.b}) > NearlyWhite) return;

  // Approaches 1 however many particles there are: a peak of 1, a weight of 2 and an opaque
  // texture give about 0.67.
  const float strength = 1 - std::exp(-0.55f * peak * weight * std::max(average->a, 0.35f));
  const float radius = std::clamp(extent * 1.6f + 0.08f, MinimumRadius, MaximumRadius);
  const Vec3 position = positionSum / weight;
  // The score favours large, strong and near glows. A radius of 0.5 at full strength scores 0.25
  // at the eye, but about 0.023 at 10 metres. The seed comes from the position, so a resting glow
  // keeps it from frame to frame.
  const Offer offer{position, color * strength, radius,
                    radius * radius * strength / (0.1f * glm::dot(position - eye, position - eye) + 1),
                    std::fmod(3.7f * position.x + 1.3f * position.z, 6.2832f)};
  // Once the list is full, a new offer has to beat the weakest one, so the order in which emitters
  // report hardly matters.
  if (offered < Offers) {
    offers[offered++] = offer;
  } else if (Offer& weakest = *std::ranges::min_element(offers, {}, &Offer::score); offer.score > weakest.score) {
    weakest = offer;
  }
}

void WorldGlows::Prepare() {
  // The probe is created by the first Shrink and so also marks that the preparation has been done.
  if (probe || !Wanted()) return;
  constexpr int Side = 32;  // large enough to need an intermediate picture, like the textures of most effects
  const Owned<Texture> sample = Texture::Create(
      {.name = "OV glow sample", .width = Side, .height = Side, .sampling = {.u = Wrap::Repeat, .v = Wrap::Repeat}});
  Shrink(*sample);
}

// Scales the texture down into the probe's single pixel. Returns false on a device that cannot do it.
bool WorldGlows::Shrink(const Texture& texture) try {
  if (!probe)
    probe = RenderTexture::Create({.name = "OV glow probe", .width = 1, .height = 1, .depth = false, .linear = true});
  Canvas canvas(*probe, Vec4(0));
  canvas.blends = false;
  canvas.Picture(texture, {0, 0, 1, 1});
  return true;
} catch (const NotSupportedError&) {
  return false;
}

std::optional<Vec4> WorldGlows::Average(const Texture& texture) {
  // An entry without a value means that the reading is still under way; it keeps later reports
  // from starting a second one.
  if (const auto known = averages.find(texture.Id()); known != averages.end()) return known->second;
  // Nothing is stored here, so the texture gets another chance with a later report.
  if (pending >= PendingReadbacks) return {};
  // The substitute is remembered, and the device is not asked again for this texture.
  if (!Shrink(texture)) return averages[texture.Id()] = Unknown;
  ReadAverage(texture.Id()).Detach();
  // Creates the empty entry if the reading has not finished yet.
  return averages[texture.Id()];
}

Task<> WorldGlows::ReadAverage(ObjectId texture) {
  ++pending;
  Vec4 average = Unknown;
  try {
    const Bytes pixel = co_await ReadPixelsLater(probe.Get());
    average = Vec4(pixel.at(0), pixel.at(1), pixel.at(2), pixel.at(3)) / 255.0f;
  } catch (const Error&) {
    // The texture keeps the default warm colour.
  }
  // Reached after a failed reading as well; otherwise failures would use up the few places for
  // good.
  --pending;
  averages[texture] = average;
}

// Insertion sort: stable, and needs no memory.
void WorldGlows::SortOffers(int count) {
  // Sorts from the highest score down. The search finds the place behind equal scores, and the
  // rotation moves the offer there.
  for (auto next = offers.begin(); next != offers.begin() + count; ++next)
    std::rotate(std::ranges::upper_bound(offers.begin(), next, next->score, std::greater(), &Offer::score), next,
                next + 1);
}

// Moves the remaining glows to the front, and returns their number.
int WorldGlows::MergeOffers(int count) {
  int kept = 0;
  // Strong offers come first and absorb weaker ones. Writing to the front is possible while
  // reading, because `kept` never passes the offer being read.
  for (const Offer& offer : std::span(offers).first(count)) {
    const std::span glows = std::span(offers).first(kept);
    const auto near = std::ranges::find_if(glows, [&](const Offer& glow) {
      return glm::distance(glow.position, offer.position) <= MergeShare * std::max(glow.radius, offer.radius);
    });
    // Two glows merge within 0.6 of the larger radius: with radii of 0.5 and 0.3 that is 0.3
    // metres. Only half of the weaker colour is added, to keep clusters from becoming too bright.
    if (near != glows.end()) {
      near->color += offer.color * 0.5f;
      near->radius = std::max(near->radius, offer.radius);
    } else if (kept < Capacity) {
      offers[kept++] = offer;
    }
  }
  return kept;
}

void WorldGlows::Draw(Camera* camera, const Gloom& gloom, double now) {
  // Emptied before any return, so offers from a frame without drawing do not carry over.
  const int count = std::exchange(offered, 0);
  drawn = 0;
  if (!camera) return;
  eye = camera->Owner().Position();
  if (!Wanted() || count == 0 || !layer.Ensure()) return;
  if (!mesh) mesh = Quads();
  SortOffers(count);
  drawn = MergeOffers(count);

  const float dark = std::max({gloom.covered ? 0.85f : 0, 0.6f * gloom.overcast, gloom.night});
  // Starts at zero, so places beyond `drawn` have no radius and do not repeat glows of the last
  // frame.
  std::array<Vec4, 2 * Capacity> data{};
  for (int i = 0; i < drawn; ++i) {
    const Offer& glow = offers[i];
    // Glows keep 32% of their colour on a clear day and reach 90% in full darkness.
    const Vec3 color = glow.color * (0.32f + 0.58f * std::clamp(dark, 0.0f, 1.0f));
    data[2 * i] = {glow.position, glow.radius};
    // Divides all channels alike to keep the hue: 2.4, 1.2, 0.6 becomes 1.2, 0.6, 0.3. Darker
    // colours are left as they are.
    data[2 * i + 1] = {color / std::max(1.0f, Largest(color) / BrightestChannel), glow.seed};
  }
  drawing.globals.Set(GlowsId, data);
  // The time wraps every 600 seconds, because a float would grow too coarse for smooth motion.
  drawing.globals.Set(ParamsId, Vec4(Repeat(now, TimeWrap), NearFade, FarFadeStart, FarFadeLength));
  GamePerformance::Counter("World.Glows", drawn);
  layer.Draw(drawing, *mesh, camera);
}

void WorldGlows::Disable() {
  offered = drawn = 0;
  // Clears the shader's values only if they have been set before.
  if (drawing.globals.Holds(GlowsId)) drawing.globals.Set(GlowsId, std::array<Vec4, 2 * Capacity>{});
}

}  // namespace orvessa
