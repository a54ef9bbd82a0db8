#pragma once

#include "models/previews/legacy_npc_preview.h"
#include "models/previews/native_npc_preview.h"

namespace orvessa {

// What the viewer needs beside a packaged model's geometry. What a model does not have is null.
struct PackagedPreview {
  Snapshot<ModelAnimationBank> animationBank;  // none: the clips are in the geometry's file
  std::shared_ptr<const NativeNPCPreview> nativeNPC;
  Snapshot<NativeNPCPreview::Model> nativeModel;  // of that preview
  std::shared_ptr<const LegacyNPCPreview> legacyNPC;
};

}  // namespace orvessa
