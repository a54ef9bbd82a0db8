// Clothes for the plain figure. Everything worn on the legs fits inside all boots, and all sleeves fit inside or over
// all gloves, so that any pieces can be combined.
#pragma once

#include <cstdint>

#include "modelling/shape.h"

namespace modelling::cast {

// The trunk, with its sleeves.
Shape Shirt(uint32_t cloth);
Shape Coat(uint32_t cloth, uint32_t lining);
Shape Cuirass(uint32_t tabard);
Shape Robe(uint32_t cloth, uint32_t trim);
Shape Dress(uint32_t skirt, uint32_t bodice);
/// Over a shirt or a dress.
Shape Jerkin(uint32_t cloth);
Shape Apron(uint32_t cloth);

// The legs.
Shape Breeches(uint32_t cloth, uint32_t skin);
Shape Trousers(uint32_t cloth);
Shape Greaves();

// The hands.
Shape Hands(uint32_t skin);
Shape Gloves(uint32_t hand, uint32_t cuff, uint32_t strap);

// The feet.
Shape Shoes(uint32_t leather, uint32_t band);
Shape Boots(uint32_t shaft, uint32_t cuff);

/// A cloak, including the mantle on the shoulders.
Shape Cloak(uint32_t cloth, uint32_t lining);

/// A square of cloth on the breast, over a coat, for one whole picture.
Shape BreastCloth();

}  // namespace modelling::cast
