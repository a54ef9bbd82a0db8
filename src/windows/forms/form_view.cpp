/*
 * Turns a TavrinForm into the controls of a ServerFormWindow and their presses into commands for
 * it. Build adds the tabs, an open question and a scrolling list, then hands each node to the
 * method for its kind. The FormView is a temporary that is gone once Build returns, so callbacks
 * capture the owner and never the view itself. What must survive a rebuild, such as typed texts,
 * moved sliders and the pending question, is kept in the owner, or in the form's nodes for toggles
 * and choices.
 */
#include <algorithm>

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/numbers.h"
#include "ui/toolkit/back_key.h"
#include "windows/forms/server_form_window.h"
#include "windows/settings/settings_rows.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;
using namespace settings_rows;

// In the automatic style, four options are shown as segments and a fifth turns them into a
// drop-down list.
constexpr std::size_t MostSegments = 4;
constexpr int LongestNumber = 19;
constexpr int Minute = 60, Hour = 3600, Day = 86400;
constexpr double TimerSeconds = 0.25;

std::string Toned(std::string_view classes, TavrinTone tone) {
  switch (tone) {
    case TavrinTone::Muted: return Concat(classes, " tavrin-tone-muted");
    case TavrinTone::Good: return Concat(classes, " tavrin-tone-good");
    case TavrinTone::Warn: return Concat(classes, " tavrin-tone-warn");
    default: return std::string(classes);
  }
}

// Each unit is the remainder of the next larger one: 93784 seconds give 1 day and 02:03:04, while
// 59 give 00:00:59. From zero downwards the final text is returned instead.
std::string TavrinTimerText(int left, const std::string& doneText) {
  if (left < 1) return doneText;
  const int hours = left % Day / Hour, minutes = left % Hour / Minute, seconds = left % Minute;
  return left < Day ? Format(Culture::Invariant(), "{0:00}:{1:00}:{2:00}", hours, minutes, seconds)
                    : L::F("{0} д {1:00}:{2:00}:{3:00}", left / Day, hours, minutes, seconds);
}

// Returns the label of the value, not the row, so that a timer can go on changing its text.
Ref<Label> Pair(Parent parent, const TavrinNode& node) {
  const Ref<Element> row = ToolkitUI::Box(parent, "row tavrin-form-pair");
  ToolkitUI::Text(row, node.label, "tavrin-form-pair-label");
  return ToolkitUI::Text(row, node.text, Toned("tavrin-form-pair-value", node.tone));
}

// Captions and cells take weight and alignment from the same column, which keeps them in line.
// Columns of weight 1 and 3 share the free space of a row at 1 to 3.
void TavrinCell(Parent row, const TavrinColumn& column, std::string_view text, std::string_view classes) {
  const TextAlign align = column.align == TavrinAlign::Right    ? TextAlign::MiddleRight
                          : column.align == TavrinAlign::Center ? TextAlign::MiddleCenter
                                                                : TextAlign::MiddleLeft;
  ToolkitUI::Ignored(ToolkitUI::Text(row, text, classes))
      ->Set(style::FlexGrow, float(column.weight))
      .Set(style::TextAlign, align);
}

}  // namespace

// Builds a form once. A control is named "tavrin-" and its key; a button without a key is named after the place of its
// node.
class FormView {
 public:
  using NodeRef = ServerFormWindow::NodeRef;

  // Whether the owner is busy is read once, here. The controls keep that state until the form is
  // built again.
  FormView(ServerFormWindow& owner, WindowSlot& slot) : owner(owner), slot(slot), enabled(!owner.Busy()) {}

  void Build(const ToolkitWindow& window) {
    const std::shared_ptr<TavrinForm>& form = owner.form;
    if (!form->tabs.empty()) BuildTabs(window.body);
    if (owner.confirm) BuildConfirm(window.body, *owner.confirm);
    // The request is cleared as it is read, so it affects one build only and later rebuilds leave
    // the position alone. It has to be handled before the scroll view is created.
    if (std::exchange(owner.resetScroll, false)) ToolkitUI::ForgetScrollPositions();
    list = ToolkitUI::Scroll(window.body, "settings-content tavrin-form-scroll");
    list->SetName(Concat("tavrin-form-content-", form->id, '-', form->activeTab));
    for (TavrinNode& node : form->nodes) {
      // The place is the node's index in the vector, so the third node gives tavrin-node-2 and its
      // first button tavrin-node-2-0. It has to be set before BuildNode, which uses it for names.
      place = Concat("tavrin-node-", &node - form->nodes.data());
      // The node is passed on together with its form, because callbacks read and change it long
      // after this loop has ended.
      BuildNode(NodeRef(form, &node));
    }
    window.footer->ToggleClass("tavrin-form-error", form->statusKind == TavrinStatus::Error);
  }

 private:
  bool Usable(const NodeRef& node) const { return enabled && !node->disabled; }
  // Command and value are copied into the callback, since the strings passed in may be
  // temporaries, as the pager's page numbers are.
  ToolkitUI::Press Sending(std::string command, std::string value = {}) const {
    return [&owner = owner, command, value] { owner.SendTavrin(command, value); };
  }

  void BuildTabs(Parent body) const {
    // The callback holds this same form, so an index refers to the tabs from which the bar was
    // built even if the owner has received another form since.
    const Snapshot<TavrinForm> form = owner.form;
    std::vector<std::string> captions;
    for (const TavrinTab& tab : form->tabs) captions.push_back(tab.caption);
    // If no tab has the active id, the search ends at the size, and the remainder makes that 0:
    // with three tabs, 3 % 3 selects the first. The list must not be empty here, which Build
    // checks before the call.
    const auto active =
        (std::ranges::find(form->tabs, form->activeTab, &TavrinTab::id) - form->tabs.begin()) % std::ssize(captions);
    const auto choose = [&owner = owner, form](int index) { owner.SendTavrin(form->tabs[index].command); };
    const Ref<TabBar> bar = slot.toolkit.Tabs(body, std::move(captions), int(active), choose, "tavrin-form-tabs");
    for (int i = 0; i < std::ssize(form->tabs); ++i) bar->Header(i)->SetName("tavrin-tab-" + form->tabs[i].id);
  }

  void BuildConfirm(Parent body, const TavrinAction& action) const {
    const Ref<Element> box = ToolkitUI::Box(body, "modal-notice notice-info tavrin-form-confirm");
    ToolkitUI::Text(box, action.confirm, "modal-notice-title");
    const Ref<Element> row = ToolkitUI::Box(box, "row modal-notice-actions");
    // The answer is not placed where the question was asked, so that a double tap cannot confirm it.
    row->Set(style::JustifyContent, owner.askedAtRight ? ui::JustifyContent::Start : ui::JustifyContent::End);
    // The action refers into the owner's pending question, which can be cleared while the button
    // exists, so the callback takes a copy.
    SetSubject(slot.toolkit.Button(
                   row, action.caption.empty() ? L::T("Подтвердить") : action.caption,
                   [&owner = owner, action] { owner.TavrinAct(action); },
                   {.name = "tavrin-confirm",
                    .kind = action.style == TavrinButtonStyle::Danger ? ButtonKind::Danger : ButtonKind::Primary}),
               action.command);
    // Cancelling only drops the pending question. No command is sent.
    PressOnBack(slot.toolkit.Button(row, L::T("Отмена"), [&owner = owner] { owner.confirm.reset(); },
                                    {.name = "tavrin-cancel"}));
  }

  void BuildNode(const NodeRef& node) const {
    switch (node->kind) {
      case TavrinNodeKind::Header: SettingsHeading(list, node->text); break;
      case TavrinNodeKind::Text:
        ToolkitUI::Text(list, node->text,
                        node->tone == TavrinTone::Muted ? "settings-note" : Toned("tavrin-form-text", node->tone));
        break;
      case TavrinNodeKind::KeyValue: Pair(list, *node); break;
      case TavrinNodeKind::Separator: ToolkitUI::Box(list, "tavrin-form-separator"); break;
      case TavrinNodeKind::Toggle: BuildToggle(node); break;
      case TavrinNodeKind::Choice: BuildChoice(node); break;
      // A number with a command of its own becomes a slider. Without one it becomes a stepper,
      // which has separate commands for less and more.
      case TavrinNodeKind::Number: node->command.empty() ? BuildStepper(node) : BuildSlider(node); break;
      case TavrinNodeKind::Input: BuildInput(*node); break;
      case TavrinNodeKind::Button: AddActions(list, *node, "tavrin-form-button"); break;
      case TavrinNodeKind::ButtonRow:
        AddActions(ToolkitUI::Box(list, "row wrap tavrin-form-buttons"), *node, "settings-action");
        break;
      case TavrinNodeKind::ListRow: BuildListRow(*node); break;
      case TavrinNodeKind::Pager: BuildPager(*node); break;
      case TavrinNodeKind::Table: BuildTable(*node); break;
      case TavrinNodeKind::Timer: BuildTimer(node); break;
    }
  }

  void BuildToggle(const NodeRef& node) const {
    const auto flip = [&owner = owner, node](bool on) {
      // The new state is stored in the node before the command goes out, so a rebuild from the
      // same form shows the switch as the player left it.
      node->value = on;
      owner.SendTavrin(on ? node->commandOn : node->commandOff);
    };
    SettingsToggle(list, {node->label, "tavrin-" + node->key, node->value, flip, node->hint})->SetEnabled(Usable(node));
  }

  void BuildChoice(const NodeRef& node) const {
    const Ref<Element> box = ToolkitUI::Box(list, "tavrin-form-choice");
    box->SetEnabled(Usable(node));
    ChoiceRow row{.title = node->label, .name = "tavrin-" + node->key, .hint = node->hint};
    int selected = 0;
    for (const TavrinOption& option : node->options) {
      // The position in the row equals the index in the options, which the callback below relies
      // on. If no option has the selected value, the first is shown as chosen; if several have it,
      // the last of them is.
      if (option.value == node->selected) selected = int(row.choices.size());
      row.choices.push_back(option.caption);
    }
    row.current = [selected] { return selected; };
    row.changed = [&owner = owner, node](int index) {
      node->selected = node->options[index].value;
      owner.SendTavrin(node->command, node->selected);
    };
    if (node->style == TavrinChoiceStyle::List ||
        (node->style == TavrinChoiceStyle::Auto && row.choices.size() > MostSegments)) {
      SettingsSelect(box, std::move(row));
      return box->Find<DropDown>()->AddClass("tavrin-form-select");
    }
    SettingsRowText(box, node->label, node->hint);
    SettingsChoice(box, std::move(row));
  }

  // The stepper does not change the number itself. It sends a command and shows what the node
  // holds. With a range of 0 to 10 and a number of 10, only the minus button can be pressed, and a
  // direction without a command is disabled as well.
  void BuildStepper(const NodeRef& node) const {
    const Ref<Element> row = ToolkitUI::Box(list, "row settings-row tavrin-form-stepper");
    const auto addButton = [&](std::string_view sign, std::string_view ending, const std::string& command, bool room) {
      slot.toolkit.Button(row, sign, Sending(command),
                          {.name = Concat("tavrin-", node->key, ending),
                           .classes = "settings-action",
                           .enabled = Usable(node) && room && !command.empty()});
    };
    SettingsRowText(row, node->label, node->hint);
    addButton("−", "-less", node->commandDec, node->number > node->minimum);
    ToolkitUI::Text(row, Concat(node->number, node->suffix), "tavrin-form-stepper-value");
    addButton("+", "-more", node->commandInc, node->number < node->maximum);
  }

  void BuildSlider(const NodeRef& node) const {
    // A number that the player has set takes precedence over the node's for as long as the owner
    // keeps an entry for the key. Otherwise a rebuild would put the handle back to the older
    // number.
    const auto moved = owner.sliderSends.find(node->key);
    ToolkitUI::SliderBlock(
        list, node->label, float(node->minimum), float(node->maximum),
        float(moved == owner.sliderSends.end() ? node->number : moved->second.number),
        [node](float value) { return Concat(node->Snap(value), node->suffix); },
        [&owner = owner, node](float value) { owner.MoveSlider(node, node->Snap(value)); }, "tavrin-" + node->key)
        ->SetEnabled(Usable(node));
    if (!node->hint.empty()) ToolkitUI::Text(list, node->hint, "settings-row-hint");
  }

  // Texts are kept in the owner by variable, so they survive a rebuild, and two fields with the
  // same variable share one text. A variable not seen before starts empty. The callback copies the
  // variable's name because it runs after this reference has ended. Numeric fields are cut to 19
  // characters even if the node allows more.
  void BuildInput(const TavrinNode& node) const {
    (node.numeric ? ToolkitUI::NumericField : ToolkitUI::Field)(
        list, node.label, owner.inputs[node.variable],
        [&owner = owner, variable = node.variable](const std::string& typed) { owner.inputs[variable] = typed; },
        {.name = "tavrin-input-" + node.variable,
         .maxLength = node.numeric ? std::min(LongestNumber, node.maxLength) : node.maxLength,
         .placeholder = node.placeholder});
  }

  // A button's name is made from the node's place and the action's index, so the order of the
  // actions determines it. An action without a command is still shown, but disabled.
  void AddActions(Parent parent, const TavrinNode& node, std::string_view classes) const {
    for (const TavrinAction& action : node.actions) {
      const Ref<ui::Button> button = slot.toolkit.Button(
          parent, action.caption, [&owner = owner, action] { owner.TavrinAct(action); },
          {.name = Concat(place, '-', &action - node.actions.data()),
           .kind = action.style == TavrinButtonStyle::Primary ? ButtonKind::Primary : ButtonKind::Weighty,
           .classes = std::string(classes),
           .enabled = enabled && !action.command.empty()});
      button->ToggleClass("tavrin-danger", action.style == TavrinButtonStyle::Danger);
      SetSubject(button, action.command);
      // Compares the centres of button and list: with the list's centre at 310, a button centred
      // at 500 counts as right, and BuildConfirm then puts its answers at the start of the row.
      const auto remember = [&owner = owner, button = button.Get(), list = list.Get()] {
        owner.askedAtRight = button->PanelRect().Center().x > list->PanelRect().Center().x;
      };
      // The trickle-down phase precedes bubbling, so the side is recorded before handlers that act
      // on the click as it bubbles up.
      button->On<Click>(remember, Phase::TrickleDown);
    }
  }

  void BuildListRow(const TavrinNode& node) const {
    const Ref<Element> row = ToolkitUI::Box(list, "row tavrin-form-list-row");
    if (node.iconItemId > 0) slot.items.Icon(row, node.iconItemId)->AddClass("tavrin-form-icon");
    SettingsRowText(row, node.label, node.hint)->Child(0)->AddClass(Toned("", node.tone));
    // A list row must have at least one action, as the first is read without a check. If that one
    // has no command, the row gets no buttons at all.
    if (!node.actions.front().command.empty()) AddActions(row, node, "settings-action");
  }

  // Pages count from 1. On page 1 of 3, the back button is disabled and the other sends the node's
  // command with the value 2.
  void BuildPager(const TavrinNode& node) const {
    const Ref<Element> row = ToolkitUI::Box(list, "row tavrin-form-pager");
    slot.toolkit.Button(
        row, "‹", Sending(node.command, Concat(node.page - 1)),
        {.name = "tavrin-page-back", .classes = "settings-action", .enabled = enabled && node.page > 1});
    ToolkitUI::Text(row, Concat(node.page, " / ", node.pages), "grow tavrin-form-pager-label");
    slot.toolkit.Button(
        row, "›", Sending(node.command, Concat(node.page + 1)),
        {.name = "tavrin-page-next", .classes = "settings-action", .enabled = enabled && node.page < node.pages});
  }

  void BuildTable(const TavrinNode& node) const {
    const Ref<Element> table = ToolkitUI::Box(list, "tavrin-form-table"),
                       head = ToolkitUI::Box(table, "row tavrin-form-table-head");
    for (const TavrinColumn& column : node.columns)
      TavrinCell(head, column, column.caption, "tavrin-form-table-caption");
    for (int index = 0; index < std::ssize(node.rows); ++index) {
      const TavrinTableRow& row = node.rows[index];
      // A row with a command is a button without a caption, and its cells are added as children
      // just as in a plain row.
      const Ref<Element> line =
          row.command.empty()
              ? ToolkitUI::Box(table)
              : Ref<Element>(slot.toolkit.Button(
                    table, "", Sending(row.command),
                    {.name = Concat(place, '-', index), .classes = "tavrin-form-table-link", .enabled = enabled}));
      SetSubject(line, row.command);
      // Both kinds of row end up with the same row classes, so that a row that can be pressed is
      // laid out like the others.
      line->RemoveClass("dialog-action");
      line->AddClass("row tavrin-form-table-row");
      line->ToggleClass("tavrin-form-table-odd", index % 2 == 1);
      // Cells are matched to columns by index, so a row must not have more cells than the table
      // has columns. Fewer are allowed.
      for (std::size_t i = 0; i < row.cells.size(); ++i)
        TavrinCell(line, node.columns[i], row.cells[i], Toned("tavrin-form-table-cell", row.tone));
    }
  }

  void BuildTimer(const NodeRef& node) const {
    const Ref<Label> label = Pair(list, *node);
    // The time runs from the receipt of the form, not from this build, so a rebuild does not
    // restart it. For 90 seconds, 30.7 seconds after receipt, 30 are subtracted and 00:01:00 is
    // shown. The remainder stops at 0, so the initial -1 differs from any real value and the first
    // call sets the text.
    auto refresh = [&clock = slot.client.clock, since = owner.receivedAt, node, label, shown = -1]() mutable {
      const int left = std::max(0, node->seconds - TruncateTo<int>(clock.Now() - since));
      if (std::exchange(shown, left) != left) label->SetText(TavrinTimerText(left, node->doneText));
    };
    refresh();
    // Four checks a second keep the display close to the clock, while the text is set only when
    // the whole second has changed.
    label->Every(TimerSeconds, refresh);
  }

  ServerFormWindow& owner;
  WindowSlot& slot;
  const bool enabled;
  Ref<Element> list;
  std::string place;
};

WindowFrame ServerFormWindow::Frame() const {
  return {.title = form->title,
          .sheet = "MobileInterface/ServerForm",
          .name = "tavrin-form-" + form->id,
          .classes = "tavrin-form-window",
          .maxWidth = form->large ? 900.f : 620.f,
          .heightPercent = form->large ? 92.f : 86.f};
}

// The view lives only for this call, while the callbacks it leaves behind refer to this window,
// which therefore has to outlive the controls.
void ServerFormWindow::Build(const ToolkitWindow& window) { FormView(*this, slot).Build(window); }

}  // namespace orvessa
