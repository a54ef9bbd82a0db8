#pragma once

#include <string_view>

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "ui/shell/interface_document.h"

namespace orvessa {

// Creates a pane of glass over the world that survives every rebuild. Its name is also its class in the sheet
// CombatWorld.
inline Ref<Element> CombatWorldElement(Engine& engine, InterfaceDocument& document, std::string_view name) {
  const Ref<Element> element = ToolkitUI::Box(document.safe, Concat("glass ", name));
  element->SetName(name);
  if (const auto sheet = engine.panels.LoadSheet("MobileInterface/CombatWorld")) element->AddSheet(sheet);
  element->MoveTo(document.hud->Index() + 1);  // below the windows
  return element;
}

// Creates such a pane as a bar with a title and buttons; hidden at first.
inline Ref<Element> CombatWorldBar(Engine& engine, InterfaceDocument& document, std::string_view name) {
  const Ref<Element> bar = CombatWorldElement(engine, document, name);
  bar->AddClass("cw-bar");
  bar->Show(false);
  return bar;
}

}  // namespace orvessa
