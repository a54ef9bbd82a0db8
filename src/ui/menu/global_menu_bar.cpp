#include "ui/menu/global_menu_bar.h"

#include <algorithm>
#include <vector>

#include "protocol/localization.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

struct Category {
  std::string key, title;
  std::vector<std::string_view> buttons;
};

// The last one also takes the buttons that none of them names.
std::vector<Category> Categories() {
  return {
      {"character",
       L::T("Персонаж"),
       {"hud-bag", "hud-book", "hud-stats", "hud-action", "hud-quests", "hud-teleport", "hud-raid-timers", "hud-sidebar-Buffs",
        "hud-auto-hunt", "hud-sidebar-Collections", "hud-sidebar-Subjugation", "hud-class-tree", "hud-ability",
        "hud-hardcore", "hud-whoami", "hud-cfg"}},
      {"social",
       L::T("Социальное"),
       {"hud-party", "hud-sidebar-PartyMatching", "hud-mail", "hud-sidebar-Clan", "hud-sidebar-Ranking", "hud-raid",
        "hud-siege", "hud-olympiad"}},
      {"economy",
       L::T("Экономика"),
       {"hud-sidebar-TessarShop", "hud-prime-shop", "hud-trade", "hud-sidebar-StoreSearch", "hud-sidebar-RandomCraft"}},
      {"system", L::T("Системное"), {"hud-gear", "hud-menu", "hud-sidebar-DailyMissions", "hud-exit"}}};
}

bool IsQuick(const Ref<Element>& button) {
  return button->Name() == "hud-voice" || button->Name() == "hud-force-attack";
}

}  // namespace

void GlobalMenuBar::AddButton(const Ref<Element>& toolbar, std::string name, std::string glyph,
                              std::string_view caption, std::function<void()> action) {
  const Ref<Element> button =
      ToolkitUI::HudButton(toolbar, "", std::move(action),
                           {.name = std::move(name), .classes = "hud-toolbar-button", .glyph = std::move(glyph)});
  ToolkitUI::Ignored(ToolkitUI::Text(button, caption, "hud-toolbar-caption"));
}

void GlobalMenuBar::Follow(int character) {
  if (std::exchange(owner, character) == character) return;
  open = false;
  collapsed.clear();
}

Ref<Element> GlobalMenuBar::Begin(const Ref<Element>& layer) {
  bar = ToolkitUI::Ignored(ToolkitUI::Box(layer, "row toolbar global-menu-bar"));
  bar->SetName("hud-toolbar");
  return bar;
}

void GlobalMenuBar::Distribute() {
  std::vector<Ref<Element>> inbox;
  for (int i = 0; i < bar->Count(); ++i) {
    const Ref<Element> button = bar->Child(i);
    button->RemoveClass("dialog-action icon-button");
    if (IsQuick(button))
      button->AddClass("global-menu-quick hud-quick-block");
    else
      inbox.push_back(button);
  }
  dropdown = ToolkitUI::Box(bar, "global-menu-panel glass");
  dropdown->SetName("hud-global-menu-panel");
  ToolkitDecoration::Surface(dropdown, "game-window");
  const Ref<Element> list = ToolkitUI::Scroll(dropdown, "global-menu-scroll");

  Ref<Element> grid;
  for (const Category& category : Categories()) {
    grid = AddCategory(list, category.key, category.title);
    for (const std::string_view name : category.buttons) {
      const auto item =
          std::ranges::find_if(inbox, [name](const Ref<Element>& button) { return button->Name() == name; });
      if (item == inbox.end()) continue;
      AddItem(grid, *item);
      inbox.erase(item);
    }
  }
  for (const Ref<Element>& item : inbox) AddItem(grid, item);
  BuildToggle();
  SetOpen(open);
}

void GlobalMenuBar::BuildToggle() {
  const Ref<Element> toggle = ToolkitUI::HudButton(bar, "", [this] { SetOpen(!open); },
                                                   {.name = "hud-global-menu",
                                                    .classes = "global-menu-button glass",
                                                    .glyph = "menu",
                                                    .hint = L::T("Глобальное меню")});
  toggle->RemoveClass("dialog-action");
  toggle->SetFocusable(false);
  ToolkitDecoration::Control(toggle, false);
  ToolkitUI::Ignored(ToolkitUI::Text(toggle, L::T("Меню"), "global-menu-caption"));
  const Ref<Element> alert = ToolkitUI::Ignored(ToolkitUI::Box(toggle, "global-menu-alert"));
  alert->Show(dropdown->Find(".mail-unread") || dropdown->Find(".sidebar-hud-badge") || dropdown->Find(".ability-ready"));
}

Ref<Element> GlobalMenuBar::AddCategory(const Ref<Element>& list, const std::string& key, std::string_view title) {
  const Ref<Element> section = ToolkitUI::Box(list, "global-menu-section global-menu-empty");
  section->SetName("hud-global-menu-" + key);
  section->ToggleClass("collapsed", collapsed.contains(key));
  const auto fold = [this, section, key] {
    if (!collapsed.erase(key)) collapsed.insert(key);
    section->ToggleClass("collapsed", collapsed.contains(key));
  };
  const Ref<Element> header =
      ToolkitUI::HudButton(section, "", fold, {.name = section->Name() + "-header", .classes = "global-menu-header"});
  header->RemoveClass("dialog-action");
  header->SetFocusable(false);
  ToolkitUI::Ignored(ToolkitUI::Text(header, title, "global-menu-title"));
  header->Add<ToolkitGlyph>("chevron-up")->AddClass("global-menu-fold");
  return ToolkitUI::Box(section, "global-menu-grid");
}

void GlobalMenuBar::AddItem(const Ref<Element>& grid, const Ref<Element>& item) {
  grid->Parent()->RemoveClass("global-menu-empty");
  grid->Insert(grid->Count(), item->Remove());
  item->AddClass("global-menu-item");
  item->On<Click>([this] { SetOpen(false); });
}

void GlobalMenuBar::SetOpen(bool wanted) {
  open = wanted;
  if (!dropdown) return;
  dropdown->Show(open);
  if (open) bar->Next([bar = bar] { bar->MoveTo(bar->Parent()->Count() - 1); });
}

}  // namespace orvessa
