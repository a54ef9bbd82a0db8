// The far layers behind the sign-in: the harbour at the blue hour.
#pragma once

#include "pictures/photograph.h"
#include "ui/auth/parallax_pictures.h"

namespace modelling {

namespace parallax = orvessa::parallax;

/// From `eye`, onto the part of the stage that `cutout` covers, with `density` pixels for each of the stage.
Camera StageCamera(Vec3 eye, const parallax::Cutout& cutout, float density);

/// The light of sky and afterglow on a facet.
Vec3 DuskLight(Vec3 normal);

/// Sky, land and water.
Picture PaintHarbour();
/// Two bands of mist along the shore, and faint strokes of light that drift over the water with them.
Picture PaintMist();

}  // namespace modelling
