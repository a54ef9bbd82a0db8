/*
 * Builds the editing layer anew on each rebuild: a frame for each block that can be arranged now,
 * then the panel. Frames and panel work on the shared HudEdit, which holds the session's state, so
 * the layer itself can be thrown away at any time. A short repeating timer keeps the frames placed
 * over their blocks, and frames get a callback that restarts it.
 */
#include "hud/editor/hud_editor.h"

#include <algorithm>

#include "hud/editor/edit_frame.h"
#include "hud/editor/edit_panels.h"
#include "ui/toolkit/back_key.h"

namespace orvessa {

void HudEditor::Observe() {
  // Reconnecting counts as leaving the world, so an unsaved draft is dropped then too.
  if (edit.c.hud.Editing() && (!edit.c.client.InWorld() || edit.c.client.reconnecting)) edit.CloseHudEditor();
}

void HudEditor::RebuildHudEditLayer() {
  constexpr double PlaceSeconds = 0.1;
  const HudContext& c = edit.c;
  // Comes before the check for editing, so that the rebuild after closing also takes the old layer
  // away.
  if (layer) std::exchange(layer, {})->Remove();
  if (!c.hud.Editing()) return;
  layer = c.document.safe->Insert(c.document.screen->Index(), Make());
  layer->SetName("hud-edit-layer");
  layer->AddClass("layer hud-edit-layer");
  layer->On<PointerDown>([this](PointerDown& press) {
    // Only a press on the bare layer clears the selection; one on a frame or the panel has another
    // target. Without a selection no rebuild is asked for.
    if (press.target == layer && !std::exchange(edit.selected, {}).empty()) edit.c.ui.toolkitDirty = true;
  });
  CloseOnBack(c.document.toolkit, layer, [this] { edit.GoBack(); });
  // Timers run after the layout, so a restarted timer moves the frames within the same frame.
  Timer placing = layer->Every(PlaceSeconds, [this] {
    for (const Ref<EditFrame>& frame : layer->FindAll<EditFrame>()) frame->Place();
  });
  BuildFrames([placing]() mutable { placing.Restart(); });
  BuildEditPanel(edit, layer);
}

void HudEditor::BuildFrames(const std::function<void()>& moved) {
  struct Target {
    const HudLayout::Movable* block;
    Ref<Element> element;
  };
  std::vector<Target> targets, hidden;
  for (const HudLayout::Movable& block : edit.c.hud.Layout().movables) {
    if (const Ref<Element> element = edit.arrangement.FindMovable(block))
      (edit.c.hud.HudPlace(block.key).hidden ? hidden : targets).push_back({&block, element});
  }
  // A block inside a hidden one cannot be seen either, so it gets no frame even if its own
  // placement is not hidden.
  std::erase_if(targets, [&](const Target& target) {
    return std::ranges::any_of(hidden, [&](const Target& gone) { return gone.element->Contains(target.element); });
  });
  const auto isContainer = [&](const Target& target) {
    return std::ranges::any_of(targets, [&](const Target& other) {
      return other.element != target.element && target.element->Contains(other.element);
    });
  };
  // Blocks that contain no other target get their frames first, containers after them. Hidden
  // blocks do not make their parent a container, as they are not among the targets.
  for (const bool containers : {false, true}) {
    for (const Target& target : targets) {
      if (isContainer(target) == containers) layer->Add<EditFrame>(edit, *target.block, containers, moved);
    }
  }
}

}  // namespace orvessa
