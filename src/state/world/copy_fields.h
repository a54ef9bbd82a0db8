#pragma once

#include "state/world/world_entity.h"

namespace orvessa {

// Copies fields from one entity to another. Decoders read a packet into a scratch entity first, and then copy the
// fields that it carried to the real one.
template <class... Field>
void CopyFields(const WorldEntity& from, WorldEntity& to, Field... fields) {
  ((to.*fields = from.*fields), ...);
}

}  // namespace orvessa
