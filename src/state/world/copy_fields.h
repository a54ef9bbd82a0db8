#pragma once

#include "state/world/world_entity.h"

namespace orvessa {

// Decoders read a packet into a scratch entity; with this they hand the fields that it carried to the real one.
template <class... Field>
void CopyFields(const WorldEntity& from, WorldEntity& to, Field... fields) {
  ((to.*fields = from.*fields), ...);
}

}  // namespace orvessa
