#pragma once

#include <functional>
#include <string>

#include "runtime/subscription.h"

namespace orvessa {

struct WorldEntity;

// Returns the content's name for a kind of NPC: from the catalog, else from its model. Empty when neither has one, or
// has not loaded it yet. Main thread.
std::string NpcTemplateName(int templateId);
// Returns the same for an NPC, and an empty text for a player.
std::string ContentEntityName(const WorldEntity& entity);

// Sets the source of the models' names, process-wide, for as long as the result is kept.
[[nodiscard]] runtime::Subscription SetNpcModelNames(std::function<std::string(int templateId)> source);

}  // namespace orvessa
