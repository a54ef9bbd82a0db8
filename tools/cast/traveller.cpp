/*
 * Dresses the male human figure as a hooded traveller and performs five clips on that same figure.
 * Clothes are merged and fitted first, and the lantern is hung on the shield bone afterwards;
 * FlameOf starts from that bone too, so a light placed there follows the lantern through a stance.
 */
#include "cast/traveller.h"

#include "cast/clothes.h"
#include "cast/head.h"
#include "cast/wardrobe.h"
#include "cast/weapons.h"
#include "sample_game/items.h"

namespace modelling::cast {

Shape Traveller(const TravellerClothes& clothes) {
  namespace item = sample::item;
  const Figure& figure = TravellerFigure();
  Shape plain;
  // Only the showing part of the hair is put in, because the hood takes the place of the rest. The
  // gloves likewise stand in for bare hands.
  for (const Shape& piece :
       {Face(figure.body, 0), HairOf(figure.body, 0, 0).showing, Hood(clothes.cloak),
        Cloak(clothes.cloak, paints::Rust), Coat(clothes.coat, paints::Rust), WornShape(item::TravellerTrousers),
        WornShape(item::TravellerGloves), WornShape(item::TravellerBoots)})
    Put(plain, piece);
  Shape whole = figure.Fitted(plain);
  if (clothes.lantern) Put(whole, figure.Held(Lantern(), bones::Shield));
  return whole;
}

std::vector<Clip> TravellerClips() {
  // bind_front fixes the grip as the first argument; Dying takes none and is passed as it is.
  const Motion motions[] = {{"wait", 8, 7.5f, std::bind_front(Waiting, Grip::Lamp)},
                            {"walk", 1, 30, std::bind_front(Walking, Grip::Lamp)},
                            {"run", 0.66f, 36, std::bind_front(Running, Grip::Lamp)},
                            {"attack", 1, 30, std::bind_front(Attacking, Grip::Sword)},
                            {"death", 1.8f, 30, Dying}};
  std::vector<Clip> clips;
  for (const Motion& motion : motions) clips.push_back(Performed(TravellerFigure(), motion, motion.name));
  return clips;
}

Vec3 FlameOf(const Stance& stance) { return stance.InModel(bones::Shield)(LanternFlame); }

}  // namespace modelling::cast
