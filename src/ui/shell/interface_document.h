#pragma once

#include "engine/engine.h"
#include "engine/ui/panel.h"
#include "ui/base.h"
#include "ui/icons/icon_atlas.h"
#include "ui/shell/ui_pointer_gate.h"
#include "ui/toolkit/toolkit_ui.h"
#include "ui/ui_state.h"

namespace orvessa {

struct ClientState;

// The fixed frame of the interface: its panel, its layers, the sheets and the widget factory. Everything that a screen
// builds hangs under one of these layers.
class InterfaceDocument {
 public:
  // Throws InvalidOperationError when the layout or one of the sheets is missing.
  InterfaceDocument(Engine& engine, UiState& ui);

  // Returns false for the bare layers, through which a touch reaches the world.
  bool IsInterfaceElement(const Ref<Element>& picked) const;
  // Whether a touch belongs to the interface and not to the world. In pixels from the bottom left.
  bool ToolkitBlocks(const ClientState& client, Vec2 pixels) const;

  const Owned<Panel> panel;
  const Ref<Element> root;        // the shell; it also holds the version and the notice
  const Ref<Element> background;  // the whole screen, behind the sign-in
  const Ref<Element> safe;        // inset to the safe area; the layers below are in it
  const Ref<Element> hud;
  const Ref<Element> screen;  // holds the one full window; cleared by every rebuild, like `modal`
  const Ref<Element> modal;
  const Ref<Element> tooltips;
  const Ref<Label> version;
  ToolkitUI toolkit;
  UiPointerGate pointerGate;

 private:
  void BindPointerGate();
  void BindItemIcons();
  void KeepFocusedFieldInView() const;

  MobileIconAtlas icons;  // icons of the items that tooltips list
  Subscription flagChanges;
};

}  // namespace orvessa
