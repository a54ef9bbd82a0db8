/*
 * Clones a template below its parent, switches the clone on, configures its layer, and then passes
 * the materials of every renderer collected from it through the actors' lighting; a clone without
 * renderers simply skips that last step.
 */
#include "objects/thing_model.h"

#include "engine/engine.h"
#include "engine/render/renderer.h"
#include "models/materials/actor_lit_materials.h"
#include "models/templates/avatar_template_resources.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {

SceneObject& ShowThing(SceneObject& original, SceneObject& parent) {
  SceneObject& model = AvatarTemplateResources::Clone(original, &parent);
  model.SetActive(true);
  WorldEntityRenderLayer::Configure(model, true);
  std::vector<Renderer*> renderers;
  model.Collect(renderers, Include::Everything);
  for (const Renderer* renderer : renderers) ActorLitMaterials::Apply(Engine::Current().resources, renderer->materials);
  return model;
}

}  // namespace orvessa
