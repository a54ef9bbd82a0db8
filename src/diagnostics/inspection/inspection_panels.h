#pragma once

#include "diagnostics/inspection/catalog_inspection.h"
#include "diagnostics/inspection/collision_inspection.h"
#include "diagnostics/inspection/material_texture_inspection.h"
#include "diagnostics/inspection/ui_atlas_inspection.h"

namespace orvessa {

class ContentHost;

// The developers' panels for inspecting content. They exist only without game delivery.
class InspectionPanels {
 public:
  InspectionPanels(Engine& engine, const ContentHost& host);

  // True while one of the panels covers the screen.
  bool IsOpen() const { return ui.IsOpen() || catalog.IsOpen() || material.IsOpen(); }

 private:
  Owned<SceneObject> owner;

 public:
  CollisionInspection& collision;
  UIAtlasInspection& ui;
  CatalogInspection& catalog;
  MaterialTextureInspection& material;
};

}  // namespace orvessa
