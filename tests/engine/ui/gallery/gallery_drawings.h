#pragma once

#include "engine/draw/painter.h"

// Vector drawings of the gallery. Items fill a cell of 50 units; the others fit a box of the size that follows them.
namespace engine::ui::drawings {

void Sword(Painter& painter);
void Staff(Painter& painter);
void Ring(Painter& painter);
void Coat(Painter& painter);
void Pick(Painter& painter);
void Gem(Painter& painter);
void Herb(Painter& painter);
void Flask(Painter& painter);

void Cross(Painter& painter);    // 42
void Spinner(Painter& painter);  // 24
void Alarm(Painter& painter);    // 24
void Bag(Painter& painter);      // 64
// Lines, joins, caps, curves, a concave fill and free triangles: 272 by 140.
void Sampler(Painter& painter);

}  // namespace engine::ui::drawings
