/*
 * Finds display names for NPCs, asking the catalog first and then one replaceable process-wide
 * source of model names.
 */
#include "data/labels/entity_names.h"

#include "data/catalog/display_data_provider.h"
#include "state/world/world_entity.h"

namespace orvessa {
namespace {

std::function<std::string(int)> modelNames;

}  // namespace

std::string NpcTemplateName(int templateId) {
  const LabelAnswer answer = MobileDisplayOverlay::FindLabel("npc", templateId);
  if (answer.record && !answer.record->name.empty()) return answer.record->name;
  return modelNames ? modelNames(templateId) : std::string();
}

std::string ContentEntityName(const WorldEntity& entity) {
  return entity.isNpc ? NpcTemplateName(entity.templateId) : std::string();
}

// There is a single slot: a new source replaces the earlier one, and the subscription's callback
// empties it.
Subscription SetNpcModelNames(std::function<std::string(int)> source) {
  modelNames = std::move(source);
  return Subscription([] { modelNames = {}; });
}

}  // namespace orvessa
