/*
 * Assembles scenes from figures, garments and creatures: shapes are fitted to the figure, bound to
 * bones and added as named meshes, with clips where the thing moves by itself. A body keeps its
 * whole skeleton, while a skinned garment carries only the bones it needs, renumbered by Skinned.
 * Head gear becomes a rigid scene without bones, shifted so that a joint of the head is its
 * origin.
 */
#include "cast/scenes.h"

#include <algorithm>

#include "cast/clothes.h"
#include "cast/head.h"
#include "cast/motions.h"
#include "cast/paints.h"

namespace modelling::cast {
namespace {

// AsInBody also keeps all ancestors of the used bones, with their hierarchy; AllRoots keeps just
// the used bones, each without a parent.
enum class Joints { AsInBody, AllRoots };

/// The cloth of a clan without an emblem: linen with a hem.
std::shared_ptr<const Raster> PlainCloth() {
  constexpr int Side = 24, Hem = 2;
  static const auto cloth = [] {
    Raster picture{Side, Side, {}};
    for (int i = 0; i < Side * Side; ++i) {
      const int x = i % Side, y = i / Side;
      // The distance to the nearest edge decides: columns 0, 1, 22 and 23 of the 24 are hem, and
      // rows likewise.
      const bool hem = std::min({x, y, Side - 1 - x, Side - 1 - y}) < Hem;
      const uint32_t color = hem ? paints::OldBrass : paints::Linen;
      for (const int shift : {16, 8, 0}) picture.rgba.push_back(uint8_t(color >> shift));
      picture.rgba.push_back(255);
    }
    return std::make_shared<const Raster>(std::move(picture));
  }();
  return cloth;
}

/// Clothes in the colour of a race; mystics have a colour of their own.
Shape HomeClothes(const sample::Body& body) {
  // Indexed by the number of the race, so the order must match that enumeration and a new race
  // needs an entry.
  constexpr uint32_t ByRace[] = {0x4a6a86, 0x4c6650, 0x2e2a44, 0x6e3b2e, 0x5e4632};
  Shape clothes = Shirt(0xc9bfaa);
  Put(clothes, Jerkin(body.mystic ? 0x6a2c44 : ByRace[int(body.race)]));
  return clothes;
}

Scene Skinned(const Figure& figure, const std::string& name, const Shape& plain, Joints joints) {
  Shape shape = figure.Fitted(plain);
  std::vector<bool> used(figure.skeleton.size());
  for (Facet& facet : shape) {
    for (Corner& corner : facet.corners) {
      // A second bone without weight would otherwise count as used and be kept for nothing.
      if (corner.binding.otherShare == 0) corner.binding.other = corner.binding.bone;
      used[corner.binding.bone] = used[corner.binding.other] = true;
    }
  }
  // Runs from the last bone down, so that a parent marked here is still visited and marks its own
  // parent in turn. This relies on parents standing before their children in the skeleton, as does
  // the renumbering below.
  for (size_t bone = used.size(); joints == Joints::AsInBody && bone-- > 1;)
    if (used[bone]) used[figure.skeleton[bone].parent] = true;

  Scene scene{.name = name, .scale = GameScale};
  std::vector<int> indexOf(used.size());
  for (size_t bone = 0; bone < used.size(); ++bone) {
    if (!used[bone]) continue;
    indexOf[bone] = int(scene.skeleton.size());
    Bone& kept = scene.skeleton.emplace_back(figure.skeleton[bone]);
    kept.parent = joints == Joints::AllRoots || kept.parent < 0 ? -1 : indexOf[kept.parent];
  }
  for (Facet& facet : shape) {
    for (Corner& corner : facet.corners)
      corner.binding = {indexOf[corner.binding.bone], indexOf[corner.binding.other], corner.binding.otherShare};
  }
  scene.Add(name, shape);
  return scene;
}

}  // namespace

Scene BodyScene(const Figure& figure) {
  const sample::Body& body = figure.body;
  const std::string name(body.name);
  Scene scene{.name = name, .scale = GameScale, .skeleton = figure.skeleton};
  const Hair hair = HairOf(body, 0, 0);
  const std::pair<const char*, Shape> parts[] = {
      {"_u", HomeClothes(body)},   {"_l", Breeches(0xb3a98f, SkinOf(body))},
      {"_g", Hands(SkinOf(body))}, {"_b", Shoes(paints::LightLeather, 0xb3a98f)},
      {"_f", Face(body, 0)},       {"_ah", hair.covered},
      {"_bh", hair.showing}};
  for (const auto& [ending, shape] : parts) scene.Add(name + ending, figure.Fitted(shape));
  // The order of BodyMotions is kept, because the client falls back on the first clip it finds.
  for (const Motion& motion : BodyMotions()) scene.clips.push_back(Performed(figure, motion, motion.name + name));
  return scene;
}

Scene SkinScene(const Figure& figure, const std::string& name, const Shape& plain) {
  return Skinned(figure, name, plain, Joints::AsInBody);
}

Scene GarmentScene(const Figure& figure, const Garment& garment) {
  if (garment.letter == "c") return Skinned(figure, garment.mesh, garment.shape, Joints::AllRoots);
  if (garment.letter.find_first_of("tae") == std::string::npos) return SkinScene(figure, garment.mesh, garment.shape);
  // The client hangs head gear from the top of the head; the mask has a placement that puts it on the head's joint.
  Shape shape;
  // Fitting comes before the shift, since the joint is measured on this figure. Subtracting its
  // position makes the joint the origin: the head's for letter "e", the top of the head for the
  // others.
  Put(shape, figure.Fitted(garment.shape),
      At(-figure.skeleton[garment.letter == "e" ? bones::Head : bones::HeadTop].joint));
  return RigidScene(garment.mesh, shape);
}

Scene RigidScene(const std::string& name, const Shape& shape, float scale) {
  Scene scene{.name = name, .scale = scale};
  scene.Add(name, shape);
  return scene;
}

Scene CreatureScene(const std::string& name, const Creature& creature) {
  Scene scene{.name = name, .scale = GameScale * creature.size, .skeleton = creature.skeleton, .clips = creature.clips};
  const SceneNode& body = scene.Add(name, creature.shape);
  // The emblem joins the creature's own mesh as a further primitive, so that it can have a picture
  // as its finish; without emblem facets nothing is added.
  if (!creature.emblem.empty())
    scene.meshes[size_t(body.mesh)].primitives.push_back(
        {creature.emblem, {.name = "emblem", .color = Finish::Color::Picture, .picture = PlainCloth()}});
  return scene;
}

// The profile is part of the name because the shape is fitted to the body, so one garment differs
// between figures.
std::string GarmentName(const Figure& figure, const Garment& garment) {
  return garment.mesh + "." + std::string(figure.body.profile);
}

}  // namespace modelling::cast
