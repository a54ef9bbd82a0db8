#pragma once

#include "import/pacing/loaded_import.h"

namespace orvessa {

// Frees the file data of imports that stay alive as templates and no longer need it. Process-wide, main thread.
// Destroyed imports are forgotten.
struct GltfImportSlim {
  // Slims the import at once with the flag slimImports, otherwise when that flag is switched on.
  static void Track(const LoadedImport& import);
  // Returns how many imports this call has slimmed.
  static int SlimAll();

  static int Tracked();
  static int Slimmed();
};

}  // namespace orvessa
