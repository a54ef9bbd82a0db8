#include <algorithm>
#include <stdexcept>

#include "cast/wardrobe.h"
#include "icons/icons.h"
#include "icons/item_carvings.h"
#include "pictures/photograph.h"

namespace modelling {
namespace {

using sample::Slot;

constexpr float Filling = 0.84f;  // of the icon's side

Shape Moved(const Shape& shape, const Pose& pose) {
  Shape moved;
  Put(moved, shape, pose);
  return moved;
}

std::pair<Vec3, Vec3> BoundsOf(const Shape& shape) {
  Vec3 least(INFINITY), most(-INFINITY);
  for (const Facet& facet : shape) {
    for (const Corner& corner : facet.corners) {
      least = glm::min(least, corner.position);
      most = glm::max(most, corner.position);
    }
  }
  return {least, most};
}

/// Turns a weapon to the upper right, and makes it thicker than in the hand, where it would be a hairline in an icon.
Shape PosedWeapon(const sample::Item& item, const Shape& weapon) {
  const auto [least, most] = BoundsOf(weapon);
  const Vec3 size = most - least;
  if (item.family == "Fist") return Moved(weapon, {{}, Turn({0, 0, 20}) * Turn({160, 70, 0})});
  const float stout =
      item.family == "FishingRod" ? 3 : std::clamp(0.36f * size.z / std::max(size.x, size.y), 1.3f, 3.6f);
  const Shape upright =
      Moved(weapon, {{}, Turn({0, size.y > size.x ? 80.0f : 10.0f, 0}) * Turn({-90, 0, 0}), {stout, stout, 1}});
  Shape posed = Moved(upright, {{}, Turn({0, 0, -45})});
  if (item.family == "Dual") Put(posed, upright, {{size.z * 0.5f, 0, 0.2f}, Turn({0, 0, 45})});
  return posed;
}

/// Shows a garment as it is worn, from the front and a little from the side. Of a pair only one is shown.
Shape PosedGarment(const sample::Item& item, Shape garment) {
  if (item.slot == Slot::Feet) std::erase_if(garment, [](const Facet& facet) { return facet.Center().x < 0; });
  const float yaw = item.slot == Slot::Feet ? 115 : item.slot == Slot::Cloak ? 20 : 160;
  const auto [least, most] = BoundsOf(garment);
  const float stout = std::clamp(0.7f * (most.y - least.y) / std::max(most.x - least.x, most.z - least.z), 1.0f, 1.5f);
  return Moved(garment, {{}, Turn({-10, 0, 0}) * Turn({0, yaw, 0}), {stout, 1, stout}});
}

Shape PosedItem(const sample::Item& item) {
  if (Shape own = CarveItem(item.look); !own.empty()) return own;
  const Shape worn = cast::WornShape(item.id);
  if (worn.empty()) throw std::invalid_argument("No carving shows " + std::string(item.name.en));
  return item.slot == Slot::RightHand ? PosedWeapon(item, worn) : PosedGarment(item, worn);
}

Vec4 Lit(const Spot& spot, float exposure) {
  if (spot.surface == Surface::Glowing) return {Tamed(spot.color), 1};
  const Vec3 towardsLight = glm::normalize(Vec3(-0.55f, 0.62f, -0.56f));
  const float facing = glm::dot(spot.normal, towardsLight);
  const Vec3 light = Vec3(0.27f, 0.29f, 0.35f) + Vec3(1.15f, 1.08f, 0.95f) * Square(Saturate(facing * 0.7f + 0.3f));
  const float gleam = 0.07f * std::pow(Saturate(facing), 12.0f);
  return {Tamed(spot.color * light * exposure + gleam), 1};
}

/// Dark cloth is lifted, or it would sink into its cell.
float ExposureOf(const Shape& shape) {
  float light = 0, area = 0;
  for (const Facet& facet : shape) {
    const auto& [a, b, c] = facet.corners;
    const float shown = std::max(0.0f, -glm::cross(b.position - a.position, c.position - a.position).z);
    light += shown * std::max({a.color.r, a.color.g, a.color.b});
    area += shown;
  }
  return std::clamp(0.34f * area / light, 1.0f, 3.5f);
}

}  // namespace

Picture ItemIcon(const sample::Item& item) {
  constexpr float Distance = 40;  // in sizes of the item: next to no perspective
  const Shape shape = PosedItem(item);
  const auto [least, most] = BoundsOf(shape);
  const float size = std::max(most.x - least.x, most.y - least.y), exposure = ExposureOf(shape);
  const Camera camera{(least + most) / 2.0f - Vec3(0, 0, Distance * size), Distance * IconSide * Filling,
                      Vec2(IconCell / 2.0f), IconCell, IconCell};
  return Photograph(shape, camera, [&](const Spot& spot) { return Lit(spot, exposure); });
}

}  // namespace modelling
