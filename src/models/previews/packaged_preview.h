#pragma once

#include "models/previews/legacy_npc_preview.h"
#include "models/previews/native_npc_preview.h"

namespace orvessa {

// Data that the viewer needs in addition to a packaged model's geometry. Unused members are null.
struct PackagedPreview {
  Snapshot<ModelAnimationBank> animationBank;  // null when the clips are in the geometry's file
  std::shared_ptr<const NativeNPCPreview> nativeNPC;
  Snapshot<NativeNPCPreview::Model> nativeModel;  // model of that preview
  std::shared_ptr<const LegacyNPCPreview> legacyNPC;
};

}  // namespace orvessa
