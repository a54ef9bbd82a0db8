// The near layers behind the sign-in: the ship that brings the player in, and the gulls around it.
#pragma once

#include "pictures/harbour.h"

namespace modelling {

Picture PaintDeck();
/// `side` is -1 for the left, 1 for the right.
Picture PaintShrouds(const parallax::Cutout& cutout, float side);
Picture PaintGull(size_t index);
/// A shade that is deepest at the upper or the lower edge.
Picture PaintFrame(bool top);

}  // namespace modelling
