/*
 * Builds the game menu as a scrolled list of titled grids. An entry leads to another page of the
 * panel, to a separate game window, to a trade or to the HUD editor; the last three close the
 * panel first. Whether an entry is enabled is decided during Build, and the page adds nothing to
 * its key, so a later change shows at the next rebuild.
 */
#include "inventory/panel/menu_page.h"

#include "inventory/ring/combat_ring_buttons.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

// Puts the title straight into the list and returns the empty grid below it, which the caller
// fills.
Ref<Element> Section(ToolkitUI::Parent list, std::string_view title) {
  ToolkitUI::Text(list, title, "section");
  return ToolkitUI::Box(list, "row wrap menu-grid");
}

// The name of a tab or window becomes part of the element's name: Skills gives "menu-skills".
ButtonOptions Entry(std::string_view name, bool enabled) {
  return {.name = Concat("menu-", name), .classes = "menu-entry", .enabled = enabled};
}

}  // namespace

WindowFrame MenuPage::Frame() const {
  return {.title = L::T("Меню игры"), .name = "panel-menu", .classes = "inventory-window"};
}

void MenuPage::Build(const ToolkitWindow& window) {
  using enum GameWindowKind;
  const Ref<Element> list = ToolkitUI::Scroll(window.body, "grow");

  // The variable is assigned anew for each section, so an entry lands in the section started last
  // before it.
  Ref<Element> grid = Section(list, L::T("Персонаж"));
  AddPage(grid, L::T("Характеристики · Alt+T"), PanelTab::CharacterStats);
  AddPage(grid, L::T("Экипировка"), PanelTab::Character);
  AddPage(grid, L::T("Инвентарь"), PanelTab::Inventory);
  AddPage(grid, L::T("Навыки"), PanelTab::Skills);
  AddPage(grid, L::T("Действия · Ctrl+C"), PanelTab::Actions);
  AddPage(grid, L::T("Макросы"), PanelTab::Macros);
  AddPage(grid, L::T("Быстрые кнопки"), PanelTab::Shortcuts);
  AddPage(grid, L::T("Боевые кнопки"), PanelTab::CombatRing);
  AddPage(grid, L::T("Настройки"), PanelTab::Settings);

  grid = Section(list, L::T("Общение и мир"));
  AddWindow(grid, L::T("Чат"), Chat);
  AddWindow(grid, L::T("Друзья"), Friends);
  AddWindow(grid, L::T("Квесты"), Quests);
  AddWindow(grid, L::T("Клан"), Clan);
  AddTrade(grid);
  AddWindow(grid, L::T("Группа"), Party);
  AddWindow(grid, L::T("Поиск группы"), PartyMatching);
  AddWindow(grid, L::T("Карта"), Map);
  AddWindow(grid, L::T("Питомец и слуга"), Pet);
  AddWindow(grid, L::T("Личная лавка"), PrivateStores);
  AddWindow(grid, L::T("Рейды и зоны"), RaidTimers);
  AddWindow(grid, L::T("Олимпиада"), Olympiad);
  AddWindow(grid, L::T("Командный канал"), CommandChannel);
  AddWindow(grid, L::T("Осады и владения"), Residences);
  AddWindow(grid, L::T("Поиск клана"), ClanSearch);
  AddWindow(grid, L::T("Развитие клана"), ClanDevelopment);

  grid = Section(list, L::T("Интерфейс"));
  toolkit.Button(
      grid, L::T("Расположение интерфейса"), [this] { slot.CloseForHudEditor(); },
      Entry("hud-editor", bool(slot.openHudEditor)));
  // Unlike the entry for the same page above, this one also selects a slot: 1, or the first
  // visible slot if 1 is hidden.
  toolkit.Button(grid, L::T("Боевые кнопки"), [this] { ring.OpenCombatRing(1); }, Entry("ring-buttons", true));

  grid = Section(list, L::T("Услуги"));
  AddWindow(grid, L::T("Рецепты и мастерская"), Recipes);
  AddWindow(grid, L::T("Почта"), Mail);
  AddWindow(grid, L::T("Заточка предметов"), ItemEnchant);
  AddWindow(grid, L::T("Магазин предметов"), PrimeShop);
  AddWindow(grid, L::T("Открытие коробок"), ItemAutoPeel);
}

void MenuPage::AddPage(ToolkitUI::Parent grid, std::string_view label, PanelTab tab) {
  // Open would close the panel for the current tab, but the menu has no entry for itself, so a
  // press always leads to another page.
  toolkit.Button(grid, label, [this, tab] { slot.Open(tab); }, Entry(NameOf(tab), slot.Has(tab)));
}

void MenuPage::AddWindow(ToolkitUI::Parent grid, std::string_view label, GameWindowKind kind) {
  const auto open = [this, kind] {
    // Closing only changes the tab and destroys no page, so `this` and its slot are still valid on
    // the next line.
    slot.Close();
    slot.windows.Open(kind);
  };
  toolkit.Button(grid, label, open, Entry(NameOf(kind), slot.windows.Has(kind)));
}

void MenuPage::AddTrade(ToolkitUI::Parent grid) {
  const auto trade = [this] {
    slot.Close();
    return slot.openPlayerTrade();
  };
  // Calling an empty std::function throws, so the entry is disabled while there is no trade
  // handler.
  toolkit.Request(grid, L::T("Обмен с игроком"), trade, Entry("trade", bool(slot.openPlayerTrade)));
}

}  // namespace orvessa
