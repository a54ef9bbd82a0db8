#pragma once

#include "host/geometry/import_run.h"
#include "import/astc/astc_profile_import_addon.h"

namespace orvessa {

// What makes an import a piece of the world. The world has no passes yet: a chunk is drawn as its file says.
class WorldPasses final {
 public:
  WorldPasses(ImportRun&, SharedBytes, std::string) {}

  static ASTCProfileImportAddon::Retexture Retexture() { return {}; }
  void Prepare(ImportRun::AddOns*) const {}
  Task<> BeforeInstance() { return Task<>::Done(); }
  Task<> AfterInstance(Ref<SceneObject>) { return Task<>::Done(); }
};

}  // namespace orvessa
