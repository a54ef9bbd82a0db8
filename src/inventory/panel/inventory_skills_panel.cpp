/*
 * Switches the panel between its pages and ties it to the packets, the UI pass and the HUD
 * toolbar. Opening, closing and switching all end in Show, which sets the tab. The tab and the
 * open page's own key form the key given to the UI pass, and BuildToolkit puts the page into a
 * window frame. Pages reach the panel through PanelSlot, which forwards to it and holds the one
 * pending command and the notice they share.
 */
#include "inventory/panel/inventory_skills_panel.h"

#include "engine/ui/panels.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/preferences.h"
#include "session/senders/inventory_senders.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/shell/ui_pass.h"
#include "ui/toolkit/toolkit_check_mark.h"

namespace orvessa {

std::string_view NameOf(PanelTab tab) {
  using enum PanelTab;
  switch (tab) {
    case Closed: break;
    case Inventory: return "inventory";
    case Skills: return "skills";
    case Character: return "character";
    case Settings: return "settings";
    case Menu: return "menu";
    case Shortcuts: return "shortcuts";
    case CharacterStats: return "stats";
    case Actions: return "actions";
    case Macros: return "macros";
    case Supplies: return "supplies";
    case CombatRing: return "ring";
  }
  return "";
}

PanelTab PanelTabNamed(std::string_view name) {
  // Counts up from 1 until NameOf returns an empty name, so the values of PanelTab must stay
  // contiguous and each new one needs a name above; a gap would hide those after it. "stats" is
  // found at 7, CharacterStats.
  for (int tab = 1; !NameOf(PanelTab(tab)).empty(); ++tab)
    if (NameOf(PanelTab(tab)) == name) return PanelTab(tab);
  return PanelTab::Closed;
}

void AddInventorySheet(const Ref<Element>& element) {
  element->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Inventory"));
}

Ref<Toggle> CheckBox(ToolkitUI::Parent parent, std::string_view label, std::string_view name) {
  const Ref<Toggle> toggle = parent->Add<Toggle>(label);
  toggle->SetName(name);
  toggle->AddClass("settings-toggle check-box");
  ToolkitCheckMark::Attach(toggle);
  return toggle;
}

PanelTab PanelSlot::Tab() const { return host.Tab(); }
bool PanelSlot::Has(PanelTab tab) const { return host.Has(tab); }
void PanelSlot::Open(PanelTab tab) { host.Open(tab); }
void PanelSlot::Show(PanelTab tab) { host.Show(tab); }
void PanelSlot::Close() { host.Close(); }
Task<> PanelSlot::Run(Command command, std::function<void()> whenSent) {
  return host.Run(std::move(command), std::move(whenSent));
}
bool PanelSlot::CanAct() const { return Online() && !commandPending && Player() && !Player()->dead; }

void PanelSlot::CloseForHudEditor() {
  Close();
  if (openHudEditor) openHudEditor();
}

void PanelSlot::SendUse(std::int32_t objectId) {
  Run([objectId](GameSession& session) { return senders::UseInventoryItem(session, objectId); }).Detach();
}

IconKey PanelSlot::SkillIcon(std::int32_t skillId) const {
  const KnownSkill* skill = Bag().FindSkill(skillId);
  // A skill the character has not learnt still gets an icon, with level 0.
  return skill ? IconKey::Skill(skillId, skill->level, skill->subLevel) : IconKey::Skill(skillId, 0);
}

// The callbacks capture the panel itself, so it must stay alive as long as they can be called.
void InventorySkillsPanel::Join(PacketChain& packets, UiPass& uiPass) {
  packets.Set(PacketObserver::InventoryPanel, [this](const WorldPacket& packet) { slot.reuse.Observe(packet); });
  uiPass.AddKey("inventoryKey", [this] { return ToolkitKey(); }, [this] { return NameOf(tab); });
  uiPass.screens.push_back({.name = "inventory",
                            .wanted = [this] { return slot.windows.client.InWorld() && IsOpen(); },
                            .build = [this](const Ref<Element>& layer) { BuildToolkit(layer); },
                            .giveUp = [this] { Close(); }});
}

void InventorySkillsPanel::Show(PanelTab place) {
  // Asking for the tab already shown does nothing. This also covers closing a closed panel, so the
  // preferences are saved once for each closing.
  if (place == tab || (place != PanelTab::Closed && !Has(place))) return;
  tab = place;
  ui.open.inventoryPanel = IsOpen();
  // A notice left by the previous page would otherwise appear in the footer of the next one.
  slot.notice.clear();
  slot.windows.toolkit.HideTooltip();
  // The tab is set by now, so a page's Open already finds itself as the current tab.
  IsOpen() ? pages.at(tab)->Open() : Prefs().Save();
}

void InventorySkillsPanel::OpenHudTab(std::string_view name) {
  // An unknown name comes back as Closed and is ignored here; passed on to Open, it would close
  // the panel. A second press for the same page closes it, because Open toggles.
  if (const PanelTab place = PanelTabNamed(name); place != PanelTab::Closed) Open(place);
}

void InventorySkillsPanel::BuildToolbar(ToolkitUI::Parent toolbar) {
  const auto add = [&](const std::string& glyph, std::string_view caption, bool enabled, ToolkitUI::Press press) {
    const Ref<Element> button = GlobalMenuBar::AddButton(toolbar, "hud-" + glyph, glyph, caption, std::move(press));
    button->SetEnabled(enabled);
    return button;
  };
  const auto page = [&](const std::string& glyph, std::string_view caption, PanelTab place) {
    add(glyph, caption, Has(place), [this, place] { Open(place); });
  };
  page("bag", L::T("Инвентарь"), PanelTab::Inventory);
  page("book", L::T("Навыки"), PanelTab::Skills);
  page("action", L::T("Действия"), PanelTab::Actions);
  page("menu", L::T("Меню"), PanelTab::Menu);
  page("gear", L::T("Система"), PanelTab::Settings);
  add("party", L::T("Группа"), slot.windows.Has(GameWindowKind::Party),
      [this] { slot.windows.Open(GameWindowKind::Party); });
  // Whether trading is possible is read once, while the toolbar is built.
  add("trade", L::T("Обмен"), bool(slot.openPlayerTrade), [this] {
    slot.windows.toolkit.Run(slot.openPlayerTrade, /*invalidate=*/true).Detach();
  })->tooltip = L::T("Обмен с игроком");
}

void InventorySkillsPanel::Observe() {
  const auto scope = GamePerformance::Measure("UI.Inventory.Observe");
  RunStep("macro", [this] { macros.Observe(); });
  RunStep("supplies", [this] { supplies.TickSupplies(); });
}

Task<> InventorySkillsPanel::Run(PanelSlot::Command command, std::function<void()> whenSent) {
  // This copy of the pointer keeps the session alive across the co_await, even if the client
  // replaces its own meanwhile.
  const std::shared_ptr<GameSession> session = slot.windows.client.session;
  // A command that cannot run is dropped without a notice, not queued. The flag is set before the
  // first wait, so a second call made during it returns here.
  if (slot.commandPending || !slot.Online() || !session) co_return;
  slot.commandPending = true;
  slot.notice.clear();
  bool sent = false;
  // A std::exception counts as "not sent". Catching it here lets the lines below still clear the
  // flag and set the notice.
  try {
    sent = co_await command(*session);
  } catch (const std::exception& error) {
    LogWarning("[Inventory] A command failed: ", DescribeError(error));
  }
  slot.commandPending = false;
  if (!sent) slot.notice = L::T("Не удалось отправить запрос");
  // The flag is already cleared, so whenSent may start another command.
  if (sent && whenSent) whenSent();
}

// The destructor calls this too, while the pages and helpers still exist.
void InventorySkillsPanel::StopAll() {
  StopTasks();
  actions.StopTasks();
  for (const auto& [place, page] : pages) page->StopTasks();
}

void InventorySkillsPanel::Reset() {
  // Tasks stop before the state they use is cleared. A Run stopped halfway never reaches its own
  // clearing of commandPending, so that is done below; left set, it would block later commands.
  StopAll();
  Close();
  slot.commandPending = false;
  slot.reuse.Reset();
  macros.Reset();
  supplies.ResetSupplies();
  shortcuts.Reset();
  for (const auto& [place, page] : pages) page->Reset();
}

std::int64_t InventorySkillsPanel::ToolkitKey() {
  key.Add(tab);
  // A closed panel has no page to ask, and `at` throws for a tab without one.
  if (IsOpen()) pages.at(tab)->Key(key);
  return key.Finish();
}

void InventorySkillsPanel::BuildToolkit(ToolkitUI::Parent layer) {
  // This lookup relies on Show, which admits only tabs that have a page, and on the screen being
  // wanted only while the panel is open.
  PanelPage& page = *pages.at(tab);
  const WindowFrame frame = page.Frame();
  const ToolkitWindow window = slot.windows.toolkit.Window(layer, frame.title, [this] { Close(); });
  window.cross->SetName("panel-close");
  window.shell->SetName(frame.name);
  window.shell->AddClass(frame.classes);
  AddInventorySheet(window.shell);
  if (frame.footer) {
    // The callback refers to the page, not to a copy. The page outlives the window because the
    // panel owns it and closing only changes the tab.
    ToolkitUI::FooterStatus(window.footer, [&page] { return page.Notice(); });
  } else {
    window.footer->Show(false);
  }
  page.Build(window);
  if (frame.footer) window.KeepStatusLine();
}

}  // namespace orvessa
