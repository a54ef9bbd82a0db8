#pragma once

#include "import/pacing/loaded_import.h"

namespace orvessa {

// Imports that stay alive as templates no longer need what their file said. Process-wide, main thread. An import that
// dies is forgotten.
struct GltfImportSlim {
  // Slims it at once under the flag slimImports, and else when that is switched on.
  static void Track(const LoadedImport& import);
  // How many were slimmed by this call.
  static int SlimAll();

  static int Tracked();
  static int Slimmed();
};

}  // namespace orvessa
