/*
 * Places the shared settings pages inside a panel page, which hands its key and its body over to
 * them.
 */
#pragma once

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "inventory/panel/panel_page.h"
#include "protocol/localization.h"
#include "windows/settings/settings_pages.h"

namespace orvessa {

// Shows the settings as a page of the panel.
class SettingsPage final : public PanelPage {
 public:
  // The base class is constructed first, so its toolkit is ready when pages is initialized.
  SettingsPage(PanelSlot& slot, engine::Device& device) : PanelPage(slot), pages(toolkit, device) {}

  void OpenVoiceSettings() {
    pages.section = SettingsSection::Voice;
    // Open would close the panel if the settings were already showing; Show leaves them open.
    slot.Show(PanelTab::Settings);
  }

  WindowFrame Frame() const override {
    // Without a footer the panel hides the status line, so no notice appears on this page.
    return {.title = L::T("Настройки"), .classes = "settings-window", .footer = false};
  }
  void Key(ViewKey& key) const override { pages.Key(key); }
  void Build(const ToolkitWindow& window) override {
    const Ref<Element> frame = window.shell->Parent();
    frame->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Settings"));
    frame->ToggleClass("settings-beside-picture", pages.section == SettingsSection::Display);
    pages.BuildSettings(window.body);
  }

  SettingsPages pages;
};

}  // namespace orvessa
