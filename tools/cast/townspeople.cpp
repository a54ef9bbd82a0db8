/*
 * Builds the shape, skeleton and clips of a townsperson. MakePerson finds the person's row by
 * English name, merges face, hair and clothes on the plain figure, and then fits the result to the
 * person's body. A tool is added after the fitting, at the bone of the right hand. The grip in the
 * same row chooses the clips, so a new tool usually needs a look at the grip too.
 */
#include <algorithm>
#include <stdexcept>

#include "cast/clothes.h"
#include "cast/creature.h"
#include "cast/head.h"
#include "cast/motions.h"
#include "cast/paints.h"
#include "cast/wardrobe.h"
#include "cast/weapons.h"
#include "sample_game/items.h"

namespace modelling::cast {
namespace {

using namespace paints;

// Rows may fill this by position, so a field inserted in the middle would shift their values; a
// new one belongs at the end, with a default.
struct Looks {
  std::string_view name;           // in English
  int hairStyle, hairColor, face;  // below HairStyles, HairColors and Faces
  std::vector<Shape> clothes;
  Grip grip = Grip::Hand;
  Shape tool{};  // in the right hand
  // hairCovered also leaves out the bare hands, so a row that sets it needs gloves among its
  // clothes.
  bool hairCovered = false, bearsEmblem = false;
};

std::vector<Shape> With(std::vector<Shape> clothes, Shape more) {
  clothes.push_back(std::move(more));
  return clothes;
}

// The four outfits of the town.
std::vector<Shape> Housewife(uint32_t skirt, uint32_t bodice) {
  return {Dress(skirt, bodice), Trousers(Charcoal), Shoes(Leather, Leather)};
}
std::vector<Shape> Workman(uint32_t shirt, uint32_t apron) {
  return {Shirt(shirt), Apron(apron), Trousers(Charcoal), Boots(DarkLeather, Leather)};
}
std::vector<Shape> Learned(uint32_t cloth, uint32_t trim) {
  return {Robe(cloth, trim), Trousers(Charcoal), Shoes(Leather, trim)};
}
std::vector<Shape> Burgher(uint32_t cloth, uint32_t lining) {
  return {Coat(cloth, lining), Trousers(0x4a3f35), Boots(Leather, LightLeather)};
}

std::vector<Shape> Watchman() {
  namespace item = sample::item;
  std::vector<Shape> clothes{Cloak(Navy, DarkLeather)};
  // These are the wardrobe's own models, so a change to one of them changes the guard as well.
  for (const int piece : {item::GuardCuirass, item::GuardGreaves, item::GuardGauntlets, item::GuardBoots, item::Helmet})
    clothes.push_back(WornShape(piece));
  return clothes;
}

const std::vector<Looks>& Townspeople() {
  // By position: name, hair style, hair colour, face, clothes, grip, tool. Bram has style 1,
  // colour 0, face 1, and holds a hammer in a sword's grip. The guard names no style, colour or
  // face, which makes them 0.
  static const std::vector<Looks> all{
      {.name = "Guard", .clothes = Watchman(), .grip = Grip::Pole, .hairCovered = true},
      {"Ivona", 2, 0, 1, With(Housewife(0x6a2c44, Violet), Apron(Linen))},
      {"Gordey", 0, 3, 0, Workman(0x4a6a86, LightLeather)},
      {"Tilda", 0, 2, 1, Housewife(0x2f7478, OldBrass)},
      {"Bram", 1, 0, 1, Workman(0x9a5540, DarkLeather), Grip::Sword, Hammer()},
      {"Soyka", 1, 0, 2, Housewife(0x24406a, 0x4f8f8c)},
      {"Olm", 0, 1, 0, Learned(Navy, Linen), Grip::Pole, Staff()},
      {"Vesta", 6, 1, 0, Learned(0xc9ccc6, 0x3a6f9e)},
      {.name = "Radan",
       .hairStyle = 1,
       .hairColor = 1,
       .clothes = With(Burgher(0x7a2a2c, Brass), Cloak(0x24406a, OldBrass)),
       .bearsEmblem = true},
      {"Ulyana", 2, 2, 0, With(Housewife(Moss, Leather), BrimmedHat(0xd3bb88, Ember))},
      {"Kort", 0, 3, 1, With(Burgher(0x4a6a86, Linen), BrimmedHat(0x34322f, LightLeather))},
      {"Yarek", 0, 0, 1, With(Burgher(0x2e2a44, 0xc8372f), Cloak(0xa8453f, Soot))},
      {"Mila", 4, 2, 1, Workman(0x86964a, 0xb89a68)},
  };
  return all;
}

Shape ShapeOf(const Figure& figure, const Looks& looks) {
  const Hair hair = HairOf(figure.body, looks.hairStyle, looks.hairColor);
  Shape plain = Face(figure.body, looks.face);
  Put(plain, hair.showing);
  if (!looks.hairCovered) {
    Put(plain, hair.covered);
    Put(plain, Hands(SkinOf(figure.body)));
  }
  for (const Shape& piece : looks.clothes) Put(plain, piece);
  // Fitted once, after the merge, so that skin, hair and cloth are reshaped together. The tool
  // follows later and keeps its carved form.
  Shape whole = figure.Fitted(plain);
  Put(whole, figure.Held(looks.tool, bones::RightWeapon));
  return whole;
}

}  // namespace

void MakePerson(const sample::NpcTemplate& person, Creature& creature) {
  // Both calls return the same static vector, which is what makes the two iterators comparable.
  // The name must match exactly, including case.
  const auto looks = std::ranges::find(Townspeople(), person.name.en, &Looks::name);
  if (looks == Townspeople().end())
    throw std::logic_error(std::string(person.name.en) + " has no looks in tools/cast/townspeople.cpp");
  const Figure& figure = FigureOf(*person.body);
  creature.shape = ShapeOf(figure, *looks);
  if (looks->bearsEmblem) creature.emblem = figure.Fitted(BreastCloth());
  // The client looks for an NPC's hands under other names than for a player's.
  creature.skeleton = figure.skeleton;
  // Renamed after the assignment above, which would otherwise overwrite the new names.
  creature.skeleton[bones::RightWeapon].name = "Sword_Bone";
  creature.skeleton[bones::LeftWeapon].name = "Bow_Bone";
  for (const Motion& motion : NpcMotions(looks->grip)) creature.clips.push_back(Performed(figure, motion, motion.name));
}

}  // namespace modelling::cast
