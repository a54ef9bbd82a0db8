#pragma once

#include "state/world/compass_zone.h"
#include "ui/base.h"

namespace orvessa {

// Names the kind of zone on the radar. Without a radar there is none.
void BuildCompassZone(const Ref<Element>& layer, const CompassZoneState& zone);

}  // namespace orvessa
