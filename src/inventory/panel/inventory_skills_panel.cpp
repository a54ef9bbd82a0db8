#include "inventory/panel/inventory_skills_panel.h"

#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "ui/shell/ui_pass.h"

namespace orvessa {

PanelTab PanelTabNamed(std::string_view name) {
  static constexpr std::string_view Names[] = {"", "inventory", "skills", "character", "settings", "menu", "shortcuts", "stats", "actions", "macros"};
  const auto found = std::ranges::find(Names, name);
  return found == std::end(Names) ? PanelTab::Closed : PanelTab(found - Names);
}

PanelTab PanelSlot::Tab() const { return host.Tab(); }
bool PanelSlot::Has(PanelTab tab) const { return host.Has(tab); }
void PanelSlot::Open(PanelTab tab) { host.Open(tab); }
void PanelSlot::Show(PanelTab tab) { host.Show(tab); }
void PanelSlot::Close() { host.Close(); }
Task<> PanelSlot::Run(Command command, std::function<void()> whenSent) { return host.Run(std::move(command), std::move(whenSent)); }
bool PanelSlot::CanAct() const { return Online() && !commandPending && Player() && !Player()->dead; }

void InventorySkillsPanel::Join(PacketChain& packets, UiPass& uiPass) {
  packets.Set(PacketObserver::InventoryPanel, [this](const WorldPacket& packet) {
 ObserveItemCooldown(packet);
 shortcuts.Observe(packet);
 });
  uiPass.AddKey("inventoryKey", [this] { return ToolkitKey(); });
  uiPass.screens.push_back({.name = "inventory",
                            .wanted = [this] { return slot.windows.client.InWorld() && IsOpen(); },
                            .build = [this](const Ref<Element>& layer) { BuildToolkit(layer); },
                            .giveUp = [this] { Close(); }});
}

void InventorySkillsPanel::Show(PanelTab place) {
  if (place == tab || (place != PanelTab::Closed && !Has(place))) return;
  tab = place;
  ui.open.inventoryPanel = IsOpen();
  slot.notice.clear();
  slot.windows.toolkit.HideTooltip();
  if (IsOpen()) pages.at(tab)->Open();
}

Task<> InventorySkillsPanel::Run(PanelSlot::Command command, std::function<void()> whenSent) {
  const std::shared_ptr<GameSession> session = slot.windows.client.session;
  if (slot.commandPending || !slot.Online() || !session) co_return;
  slot.commandPending = true;
  slot.notice.clear();
  bool sent = false;
  try {
    sent = co_await command(*session);
  } catch (const std::exception& error) {
    LogWarning("[Inventory] A command failed: ", DescribeError(error));
  }
  slot.commandPending = false;
  if (!sent) slot.notice = L::T("Не удалось отправить запрос");
  if (sent && whenSent) whenSent();
}

void InventorySkillsPanel::StopAll() {
  StopTasks();
  for (const auto& [place, page] : pages) page->StopTasks();
}

void InventorySkillsPanel::Reset() {
  StopAll();
  Close();
  slot.commandPending = false;
  slot.itemCooldowns.Reset();
  shortcuts.Reset();
  receivedItemCooldownRevision = -1;
  for (const auto& [place, page] : pages) page->Reset();
}

// The store keeps only the last notice, so each is taken before the next packet can replace it.
void InventorySkillsPanel::ObserveItemCooldown(const WorldPacket& packet) {
  const std::int64_t revision = slot.Bag().ItemCooldownRevision();
  if (std::exchange(receivedItemCooldownRevision, revision) == revision) return;
  if (const auto& notice = slot.Bag().LastItemCooldown()) slot.itemCooldowns.Observe(*notice, packet.now, packet.age);
}

std::int64_t InventorySkillsPanel::ToolkitKey() {
  key.Add(tab);
  if (IsOpen()) pages.at(tab)->Key(key);
  return key.Finish();
}

void InventorySkillsPanel::BuildToolkit(ToolkitUI::Parent layer) {
  PanelPage& page = *pages.at(tab);
  const WindowFrame frame = page.Frame();
  const ToolkitWindow window = slot.windows.toolkit.Window(layer, frame.title, [this] { Close(); });
  window.cross->SetName("panel-close");
  window.shell->SetName(frame.name);
  window.shell->AddClass(frame.classes);
  window.shell->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Inventory"));
  ToolkitUI::FooterStatus(window.footer, [this] { return slot.notice; });
  page.Build(window);
}

}  // namespace orvessa
