/*
 * Collects the buttons of the HUD and sorts them into the foldable categories of a dropdown panel.
 * Until Distribute runs, Content() leads to a detached inbox, where added buttons wait; Distribute
 * moves them into the category grids in the player's saved order, and BuildQuickBlocks then takes
 * what is left in the inbox. The calls therefore have to come in that order. Whether the panel is
 * open and which categories are folded is kept in a State that belongs to the caller and must
 * outlive the bar. MenuDrag works on the same list of sections, and each reordering is saved
 * before `changed` is called.
 */
#include "ui/menu/global_menu_bar.h"

#include <algorithm>

#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/menu/menu_drag.h"
#include "ui/menu/menu_order.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double AlertSeconds = 0.5;
constexpr std::string_view LinkButtons[] = {"hud-link-cabinet", "hud-link-forum", "hud-link-telegram",
                                            "hud-link-tiktok", "hud-video"};

struct Category {
  std::string key, title;
  std::string_view glyph;
  std::vector<std::string_view> buttons;
};

// Replaces the sign of a button in the menu. On the bar the sign of its kind is enough, but beside all other buttons it
// needs one of its own.
struct MenuSign {
  std::string_view name, glyph;
};
constexpr MenuSign MenuSigns[] = {
    {"hud-action", "run"},
    {"hud-sidebar-Collections", "grid"},
    {"hud-ability", "bolt"},
    {"hud-whoami", "equip-face"},
    {"hud-sidebar-PartyMatching", "search"},
    {"hud-sidebar-Ranking", "star-filled"},
    {"hud-raid", "equip-head"},
    {"hud-siege", "equip-shield"},
    {"hud-olympiad", "equip-weapon"},
    {"hud-sidebar-TessarShop", "diamond"},
    {"hud-prime-shop", "bag"},
    {"hud-sidebar-StoreSearch", "weight"},
    {"hud-sidebar-RandomCraft", "macro"},
};

// The last category also takes the buttons that no category names.
std::vector<Category> Categories() {
  // The keys are part of the stored layout and of the element names, so renaming one detaches the
  // order that a player has saved for it. The order of the buttons is the default order in the
  // grid.
  return {
      {"character",
       L::T("Персонаж"),
       "crest",
       {"hud-bag", "hud-book", "hud-stats", "hud-action", "hud-quests", "hud-teleport", "hud-raid-timers",
        "hud-sidebar-Buffs", "hud-auto-hunt", "hud-sidebar-Collections", "hud-sidebar-Subjugation", "hud-class-tree",
        "hud-ability", "hud-hardcore", "hud-whoami", "hud-cfg"}},
      {"social",
       L::T("Социальное"),
       "party",
       {"hud-party", "hud-sidebar-PartyMatching", "hud-mail", "hud-sidebar-Clan", "hud-sidebar-Ranking", "hud-raid",
        "hud-siege", "hud-olympiad"}},
      {"economy",
       L::T("Экономика"),
       "trade",
       {"hud-sidebar-TessarShop", "hud-prime-shop", "hud-trade", "hud-sidebar-StoreSearch", "hud-sidebar-RandomCraft"}},
      {"system",
       L::T("Системное"),
       "gear",
       {"hud-gear", "hud-menu", "hud-sidebar-DailyMissions", "hud-link-cabinet", "hud-link-forum", "hud-link-telegram",
        "hud-link-tiktok", "hud-video", "hud-exit"}}};
}

// These buttons are left in the inbox by Distribute, which is how BuildQuickBlocks finds them.
bool IsQuick(std::string_view name) { return name == "hud-voice" || name == "hud-force-attack"; }

// Returns a snapshot, so that callers can move the children to another parent while they go
// through the list.
std::vector<Ref<Element>> ChildrenOf(const Ref<Element>& parent) {
  std::vector<Ref<Element>> children;
  for (int i = 0; i < parent->Count(); ++i) children.push_back(parent->Child(i));
  return children;
}

// Puts the buttons that lead out of the game on a line of their own.
void BreakBeforeLinks(const Ref<Element>& grid) {
  std::vector<Ref<Element>> links = ChildrenOf(grid);
  std::erase_if(links, [](const Ref<Element>& item) { return !std::ranges::count(LinkButtons, item->Name()); });
  // A break is of use only between links and other buttons, so a grid with just one of the two
  // kinds gets none.
  if (links.empty() || std::ssize(links) == grid->Count()) return;
  ToolkitUI::Ignored(ToolkitUI::Box(grid, "global-menu-break"));
  // Moving each link to the end in turn keeps their order and leaves the break before them: gear,
  // forum, exit, break becomes gear, exit, break, forum.
  for (const Ref<Element>& link : links) link->MoveTo(grid->Count() - 1);
}

}  // namespace

void GlobalMenuBar::State::Follow(int character) {
  // The whole state is replaced, so for another character the menu starts closed with all
  // categories unfolded.
  if (owner != character) *this = {.owner = character};
}

Ref<Element> GlobalMenuBar::AddButton(const Ref<Element>& toolbar, std::string name, std::string glyph,
                                      std::string_view caption, std::function<void()> action) {
  const Ref<Element> button =
      ToolkitUI::HudButton(toolbar, "", std::move(action),
                           {.name = std::move(name), .classes = "hud-toolbar-button", .glyph = std::move(glyph)});
  // MenuDrag finds the caption by this class when it labels the ghost of a dragged entry.
  ToolkitUI::Ignored(ToolkitUI::Text(button, caption, "hud-toolbar-caption"));
  return button;
}

GlobalMenuBar::GlobalMenuBar(State& state) : state(state), dropdown(AddInner()) {
  SetName("hud-toolbar");
  AddClass("row toolbar global-menu-bar");
  SetPickable(false);
  dropdown->SetName("hud-global-menu-panel");
  dropdown->AddClass("global-menu-panel glass");
  ToolkitDecoration::Surface(dropdown, "game-window");
  const Ref<ScrollView> list = ToolkitUI::Scroll(dropdown, "global-menu-scroll");
  list->SetName("hud-global-menu-scroll");
  scroll = list;
  // The sections are still empty here. MenuDrag keeps a reference to the vector and sees them once
  // Distribute has filled it.
  drag = std::make_unique<MenuDrag>(dropdown, list, sections, [this] {
    SaveMenuOrder(sections);
    if (changed) changed();
  });
  BuildToggle();
  ShowOpen();
}

// Defined here because the header only declares MenuDrag, and deleting it through the unique_ptr
// needs the complete type.
GlobalMenuBar::~GlobalMenuBar() = default;

void GlobalMenuBar::BuildToggle() {
  toggle = AddInner<ui::Button>("");
  toggle->SetName("hud-global-menu");
  toggle->AddClass("global-menu-button glass");
  toggle->tooltip = L::T("Глобальное меню");
  // Without this the second tap of a double tap would close the menu that the first has just
  // opened.
  IgnoreDoubleTaps(toggle);
  toggle->On<Click>([this] {
    GameAudioSettings::Click();
    SetOpen(!state.open);
  });
  ToolkitDecoration::Control(toggle, false);
  toggle->Add<ToolkitGlyph>("menu");
  ToolkitUI::Ignored(ToolkitUI::Text(toggle, L::T("Меню"), "global-menu-caption"));
  toggleChevron = toggle->Add<ToolkitGlyph>("chevron-down");
  toggleChevron->AddClass("global-menu-chevron");
  ToolkitUI::Ignored(ToolkitUI::Box(toggle, "global-menu-underline"));
  alert = ToolkitUI::Ignored(ToolkitUI::Box(toggle, "global-menu-alert"));
  alert->SetName("hud-global-menu-alert");
}

// Gives each category its saved buttons first, then those of its default buttons that are saved
// nowhere. If hud-bag is saved under "social", isPlaced keeps it out of "character", although that
// category is filled earlier. Whatever is still waiting at the end goes to the last category,
// including a button saved under a key that no category has. A second call would add the
// categories again.
void GlobalMenuBar::Distribute() {
  const MenuOrder saved = LoadMenuOrder();
  const auto isPlaced = [&saved](std::string_view name) {
    return std::ranges::any_of(saved, [name](const auto& list) { return std::ranges::count(list.second, name) > 0; });
  };
  std::vector<Ref<Element>> waiting = ChildrenOf(inbox);
  std::erase_if(waiting, [](const Ref<Element>& item) { return IsQuick(item->Name()); });
  std::set<std::string, std::less<>> taken;
  const auto take = [&](const Ref<Element>& grid, std::string_view name) {
    const auto item = std::ranges::find_if(waiting, [name](const Ref<Element>& each) { return each->Name() == name; });
    // A name is taken once. A second button with the same name stays in `waiting` and ends up in
    // the last category.
    if (item == waiting.end() || !taken.emplace(name).second) return;
    AddItem(grid, *item);
    waiting.erase(item);
  };

  for (const Category& category : Categories()) {
    const Ref<Element> grid = AddCategory(category.key, category.title, category.glyph);
    if (const auto own = saved.find(category.key); own != saved.end()) {
      for (const std::string& name : own->second) take(grid, name);
    }
    for (const std::string_view name : category.buttons) {
      if (!isPlaced(name)) take(grid, name);
    }
  }
  // From here on Content() returns this grid, so a button that is added later no longer lands in
  // the inbox.
  fallback = sections.back().grid;
  for (const Ref<Element>& item : waiting) AddItem(fallback, item);
  BreakBeforeLinks(fallback);
  for (const MenuSection& section : sections) section.box->ToggleClass("global-menu-empty", section.grid->Count() == 0);

  const auto showAlert = [this] {
    alert->Show(dropdown->Find(".mail-unread") || dropdown->Find(".sidebar-hud-badge") ||
                dropdown->Find(".ability-ready"));
  };
  showAlert();
  // The bar looks for badges at intervals, as it subscribes to no event that would announce a
  // change inside a button.
  alert->Every(AlertSeconds, showAlert);
}

Ref<Element> GlobalMenuBar::AddCategory(const std::string& key, std::string_view title, std::string_view glyph) {
  const Ref<Element> box = ToolkitUI::Box(scroll, "global-menu-section");
  box->SetName("hud-global-menu-" + key);
  // Both callbacks copy `key`, because the categories that it refers to live only as long as the
  // loop in Distribute.
  const auto show = [this, box, key] {
    const bool collapsed = state.collapsed.contains(key);
    box->ToggleClass("collapsed", collapsed);
    box->Find<ToolkitGlyph>(".global-menu-fold")->SetKind(collapsed ? "chevron-down" : "chevron-up");
  };
  const auto fold = [this, key, show] {
    // erase returns 0 if the category was not folded, and then it is folded now.
    if (!state.collapsed.erase(key)) state.collapsed.insert(key);
    show();
  };
  const Ref<Element> header = ToolkitUI::HudButton(
      box, "", fold, {.name = box->Name() + "-header", .classes = "global-menu-header", .glyph = std::string(glyph)});
  header->RemoveClass("dialog-action");
  ToolkitUI::Ignored(ToolkitUI::Text(header, title, "global-menu-title"));
  header->Add<ToolkitGlyph>("chevron-up")->AddClass("global-menu-fold");
  // Has to follow the creation of the fold glyph, which `show` looks up in the box.
  show();
  const Ref<Element> grid = ToolkitUI::Box(box, "global-menu-grid");
  grid->SetName(box->Name() + "-items");
  sections.push_back({key, box, grid});
  return grid;
}

void GlobalMenuBar::AddItem(const Ref<Element>& grid, const Ref<Element>& item) {
  grid->Insert(grid->Count(), item->Remove());
  item->RemoveClass("dialog-action icon-button");
  // MenuDrag recognises an entry by this class; a button without it cannot be dragged.
  item->AddClass("global-menu-item");
  const auto sign = std::ranges::find(MenuSigns, item->Name(), &MenuSign::name);
  // Changes the first glyph found in the button, so each button named in MenuSigns has to contain
  // one.
  if (sign != std::end(MenuSigns)) item->Find<ToolkitGlyph>()->SetKind(sign->glyph);
  item->On<Click>([this] { SetOpen(false); });
}

// Turns everything in the inbox into quick blocks, and so must run after Distribute; before it,
// the inbox still holds the buttons meant for the menu.
void GlobalMenuBar::BuildQuickBlocks(const Ref<Element>& layer) {
  if (inbox->Count() == 0) return;
  const Ref<Element> row = ToolkitUI::Ignored(ToolkitUI::Box(layer, "hud-quick-row"));
  row->SetName("hud-quick-row");
  // The voice button goes to the end first, so its block becomes the last in the row.
  if (const Ref<Element> voice = inbox->Find("#hud-voice")) voice->MoveTo(inbox->Count() - 1);
  for (const Ref<Element>& button : ChildrenOf(inbox)) {
    const Ref<Element> block = ToolkitUI::Ignored(ToolkitUI::Box(row, "toolbar hud-quick-block"));
    block->SetName(button->Name() == "hud-voice" ? "hud-quick-voice" : "hud-quick-pvp");
    button->RemoveClass("dialog-action icon-button");
    button->AddClass("global-menu-quick");
    block->Insert(0, button->Remove());
  }
}

void GlobalMenuBar::SetOpen(bool open) {
  // A drag has to end before the panel is hidden: its ghost lies in the panel's parent and would
  // stay in sight.
  if (!open) drag->CancelHold();
  if (std::exchange(state.open, open) != open) ShowOpen();
}

void GlobalMenuBar::ShowOpen() {
  dropdown->Show(state.open);
  toggle->ToggleClass("open", state.open);
  toggleChevron->SetKind(state.open ? "chevron-up" : "chevron-down");
  if (!state.open) return;
  // Postponed because the constructor also comes here, at a time when the bar has no parent for
  // Raise to use. The menu may have been closed by then, hence the second check.
  Next([this] {
    if (state.open) Raise();
  });
}

void GlobalMenuBar::Raise() {
  MoveTo(Parent()->Count() - 1);
  // Moved second, so that it ends up last: bar, window, status becomes window, status, bar and
  // then window, bar, status.
  if (const Ref<Element> status = Parent()->Find("#hud-status")) status->MoveTo(Parent()->Count() - 1);
}

}  // namespace orvessa
