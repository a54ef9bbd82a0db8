/*
 * Builds the scene object that carries the inspection panels, and gives each panel with a delivery
 * its storage, network, font and optional release source from the host's settings.
 */
#include "diagnostics/inspection/inspection_panels.h"

#include "host/content_host.h"

namespace orvessa {
namespace {

template <class Panel>
Panel& AddPanel(SceneObject& owner, Engine& engine, const ContentHost& host,
                const std::optional<ReleaseSource>& source) {
  const HostSettings& settings = host.configuration.Settings();
  Panel& panel = owner.Add<Panel>(InspectionPlace{engine, host.paths.PersistentRoot(), settings.network});
  panel.ConfigureFont(settings.interfaceFont);
  // Without a source the panel can open only its local folder; an invalid source throws out of the
  // constructor.
  if (source) panel.ConfigureDelivery(source->origin, source->key);
  return panel;
}

}  // namespace

// `owner` must stay declared before the references, because members are initialised in that order.
InspectionPanels::InspectionPanels(Engine& engine, const ContentHost& host)
    : owner(SceneObject::Create("ContentInspection")),
      collision(owner->Add<CollisionInspection>()),
      ui(AddPanel<UIAtlasInspection>(*owner, engine, host, host.configuration.Settings().ui)),
      catalog(AddPanel<CatalogInspection>(*owner, engine, host, host.configuration.Settings().catalog)),
      material(AddPanel<MaterialTextureInspection>(*owner, engine, host, host.configuration.Settings().material)) {}

}  // namespace orvessa
