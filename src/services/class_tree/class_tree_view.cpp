/*
 * Builds the class tree window from the latest offer: a summary, a scrolling tree of class cards,
 * and a bar that asks for and confirms the change. The offer is only read here; buttons set
 * `selected` or `confirming` and bump `revision`, which is part of the view key, so that the next
 * build shows the new state. The helpers that draw the tree and the bar rely on `offer` being set,
 * which Build checks first.
 */
#include <algorithm>

#include "protocol/localization.h"
#include "services/class_tree/class_tree_window.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/toolkit/back_key.h"
#include "windows/settings/settings_rows.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Indexed by Tier(). There is one more entry than in TransferLevels, because the starting class
// comes before the first change.
constexpr const char* TierNames[] = {L::N("Начальный класс"), L::N("1-я профессия"), L::N("2-я профессия"),
                                     L::N("3-я профессия")};

}  // namespace

// The index of the next change is also the number of changes already made. A next level of 20
// gives 0, 40 gives 1 and 76 gives 2; a value outside the table, such as 0, gives 3, the end
// position.
int ClassTreeWindow::Tier() const {
  return int(std::ranges::find(TransferLevels, offer->nextLevel) - std::begin(TransferLevels));
}

WindowFrame ClassTreeWindow::Frame() const {
  return {.title = L::T("Древо классов"),
          .sheet = "MobileInterface/ClassTree",
          .name = "class-tree-window",
          .classes = "class-tree-window"};
}

void ClassTreeWindow::Build(const ToolkitWindow& window) {
  if (!offer) {
    // A pending request comes before the empty state. Once it has ended, a notice replaces the
    // general hint.
    if (opening.Pending()) {
      ToolkitUI::Loading(window.body);
    } else {
      ToolkitUI::EmptyState(window.body, L::T("Древо классов ещё не получено"), "crest",
                            notice.empty() ? L::T("Откройте окно снова, когда персонаж будет в игре.") : notice);
    }
    return;
  }
  BuildSummary(window.body);
  const Ref<ScrollView> scroll = window.body->Add<ScrollView>(/*vertical=*/true, /*horizontal=*/true);
  scroll->AddClass("class-tree-scroll");
  scroll->SetName("class-tree-content");
  scroll->KeepScroll();
  const Ref<Element> canvas = ToolkitUI::Box(scroll, "class-tree-canvas");
  const Ref<Element> tiers = ToolkitUI::Box(canvas, "row class-tree-tiers");
  // Starts at the character's own tier, because the tree below begins with the current class: a
  // next level of 40 gives the headings 1 to 3.
  for (int tier = Tier(); tier < std::ssize(TierNames); ++tier)
    ToolkitUI::Text(tiers, L::T(TierNames[tier]), "dim class-tree-tier");
  std::set<std::int32_t> drawn;
  ClassTreeBranch(canvas, offer->current, drawn);
  BuildBar(window.body);
}

// The order of the tests matters. At level 45 with a next level of 40 and nothing available, the
// level test fails and Tier() is 1, so the text says that no change is possible now. With a next
// level of 0, Tier() is 3, the size of the table, and all changes count as made.
std::string ClassTreeWindow::StatusText() const {
  if (!offer->available.empty()) return L::T("Доступна смена профессии");
  if (offer->nextLevel > 0 && offer->level < offer->nextLevel)
    return L::F("Следующая профессия — с {0} уровня", offer->nextLevel);
  return Tier() == std::ssize(TransferLevels) ? L::T("Все профессии получены")
                                              : L::T("Смена профессии сейчас недоступна");
}

void ClassTreeWindow::BuildSummary(Parent body) {
  const Ref<Element> summary = ToolkitUI::Box(body, "row class-tree-summary");
  const Ref<Element> current = ToolkitUI::Box(summary, "class-tree-current");
  ToolkitUI::Text(current, L::T("Текущий класс"), "dim class-tree-caption");
  ToolkitUI::Text(current, ClassTreeName(offer->current), "class-tree-current-name");
  const Ref<Element> state = ToolkitUI::Box(summary, "class-tree-state");
  ToolkitUI::Text(state, L::F("Уровень {0}", offer->level), "dim class-tree-caption");
  ToolkitUI::Text(state, StatusText(), "class-tree-status")->ToggleClass("class-tree-ready", !offer->available.empty());
  settings_rows::SettingsToggle(ToolkitUI::Box(summary, "class-tree-quiet"),
                                {.title = L::T("Больше не напоминать"),
                                 .name = "class-tree-quiet",
                                 .value = ClassTreeQuiet(),
                                 .changed = [this](bool value) { SetClassTreeQuiet(value); }});
}

// Draws a class and its descendants. A page may name a class twice, or among its own descendants: it is drawn once.
void ClassTreeWindow::ClassTreeBranch(Parent parent, std::int32_t id, std::set<std::int32_t>& drawn) {
  // Entered before the recursion, so that a cycle back to this class ends at the `contains` test.
  // A duplicate sibling is caught too, because the call for the first one has already added the
  // id.
  drawn.insert(id);
  const Ref<Element> branch = ToolkitUI::Box(parent, "row class-tree-branch");
  ClassTreeCard(branch, id);
  Ref<Element> children;
  for (const ClassTreeNode& node : offer->nodes) {
    if (node.parent != id || drawn.contains(node.id)) continue;
    // The arrow and the column are made for the first child that is drawn, so a leaf gets neither.
    if (!children) {
      ToolkitUI::Text(branch, "›", "dim class-tree-link");
      children = ToolkitUI::Box(branch, "class-tree-children");
    }
    ClassTreeBranch(children, node.id, drawn);
  }
}

void ClassTreeWindow::ClassTreeCard(Parent parent, std::int32_t id) {
  const bool open = offer->CanTransfer(id), current = id == offer->current, chosen = id == selected;
  // Choosing a class withdraws an open question, which was about the earlier selection. The id is
  // captured by value, because the click comes after this call has returned.
  const auto choose = [this, id] {
    confirming = false;
    selected = id;
    ++revision;
  };
  // Only a class that can be taken becomes a button, and it is disabled while a change is pending;
  // the others are plain boxes.
  const Ref<Element> card = open ? Ref<Element>(slot.toolkit.Button(parent, "", choose, {.enabled = !change.Pending()}))
                                 : ToolkitUI::Box(parent);
  card->RemoveClass("dialog-action");
  card->AddClass("class-tree-node");
  card->AddClass(current ? "class-tree-node-current" : open ? "class-tree-node-open" : "class-tree-node-later");
  card->ToggleClass("selected", open && chosen);
  card->SetName(Concat("class-tree-node-", id));
  ToolkitUI::Ignored(ToolkitUI::Text(card, ClassTreeName(id), "class-tree-node-name"));
  const std::string mark = open ? (chosen ? L::T("Выбрано") : L::T("Доступно")) : current ? L::T("Сейчас") : "";
  if (!mark.empty()) ToolkitUI::Ignored(ToolkitUI::Text(card, mark, "class-tree-node-mark"));
}

void ClassTreeWindow::BuildBar(Parent body) {
  const Ref<Element> bar = ToolkitUI::Box(body, "row class-tree-bar");
  const Ref<Element> text = ToolkitUI::Box(bar, "grow class-tree-bar-text");
  const auto title = [&](std::string_view line) { ToolkitUI::Text(text, line, "class-tree-bar-title"); };
  const auto detail = [&](std::string_view line) { ToolkitUI::Text(text, line, "dim class-tree-bar-detail"); };
  const bool ready = offer->CanTransfer(selected);
  // A pending change is tested first, so its text wins over a selection or an open question.
  if (change.Pending()) {
    title(L::F("Смена профессии на «{0}»…", ClassTreeName(*change.current)));
  } else if (ready && confirming) {
    title(L::F("Сменить профессию на «{0}»?", ClassTreeName(selected)));
    detail(Concat(L::T("Стоимость: "), offer->cost, L::T(". Выбор нельзя отменить.")));
    const auto cancel = [this] {
      confirming = false;
      ++revision;
    };
    // The refusal is where the question was opened. No other button ever appears in the place of the confirmation.
    slot.toolkit.Request(bar, L::T("Подтвердить"), [this] { return TakeClass(); },
                         {.name = "class-tree-confirm", .kind = ButtonKind::Confirm, .enabled = Online()});
    PressOnBack(slot.toolkit.Button(bar, L::T("Отмена"), cancel, {.name = "class-tree-cancel"}));
    return;
  } else if (ready) {
    title(ClassTreeName(selected));
    detail(L::T("Стоимость: ") + offer->cost);
  } else if (!offer->available.empty()) {
    detail(L::T("Выберите новую профессию в дереве"));
  } else if (notice.empty()) {
    detail(L::T("Ветка развития вашего класса"));
  }
  // Only raises the flag: the next build shows the question in place of these buttons, and
  // TakeClass is called from there.
  const auto ask = [this] {
    confirming = true;
    ++revision;
  };
  if (!offer->available.empty())
    slot.toolkit.Button(
        bar, L::T("Сменить профессию"), ask,
        {.name = "class-tree-take", .kind = ButtonKind::Primary, .enabled = ready && !change.Pending()});
  slot.toolkit.Button(bar, L::T("Закрыть"), [this] { slot.Close(); }, {.name = "class-tree-close"});
}

void ClassTreeWindow::BuildHud(Parent, Parent toolbar) {
  // HudKey holds the same readiness test, so the button comes and goes with it.
  if (!toolbar || !ClassTransferReady()) return;
  const Ref<Element> button = GlobalMenuBar::AddButton(toolbar, "hud-class-tree", "crest", L::T("Древо классов"),
                                                       [this] { slot.Open(GameWindowKind::ClassTree); });
  ToolkitUI::Ignored(ToolkitUI::Text(button, "!", "sidebar-hud-badge"));
}

}  // namespace orvessa
