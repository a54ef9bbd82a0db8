#pragma once

#include "state/world/compass_zone.h"
#include "ui/base.h"

namespace orvessa {

// Adds a label to the radar that names the kind of zone. Does nothing without a radar.
void BuildCompassZone(const Ref<Element>& layer, const CompassZoneStore& zone);

}  // namespace orvessa
