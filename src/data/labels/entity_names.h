#pragma once

#include <functional>
#include <string>

#include "runtime/subscription.h"

namespace orvessa {

struct WorldEntity;

// The name that the content gives to a kind of NPC: that of the catalog, else that of its model. Empty when neither
// has one, or not yet. Main thread.
std::string NpcTemplateName(int templateId);
// The same for an NPC; empty for a player.
std::string ContentEntityName(const WorldEntity& entity);

// Process-wide: where the names of models come from, for as long as the result is kept.
[[nodiscard]] runtime::Subscription SetNpcModelNames(std::function<std::string(int templateId)> source);

}  // namespace orvessa
