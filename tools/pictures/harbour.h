// The far layers behind the sign-in: the harbour at the blue hour.
#pragma once

#include "pictures/photograph.h"
#include "ui/auth/parallax_pictures.h"

namespace modelling {

namespace parallax = orvessa::parallax;

/// A camera at `eye` that shows the part of the stage covered by `cutout`, with `density` pixels for each pixel of the
/// stage.
Camera StageCamera(Vec3 eye, const parallax::Cutout& cutout, float density);

/// The light of sky and afterglow on a facet.
Vec3 DuskLight(Vec3 normal);

/// Sky, land and water.
Picture PaintHarbour();
/// Two bands of mist along the shore, and faint strokes of light that drift over the water with them.
Picture PaintMist();

}  // namespace modelling
