#pragma once

#include <concepts>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "data/labels/tooltip_text.h"
#include "engine/ui/controls.h"
#include "runtime/task.h"
#include "ui/base.h"

namespace orvessa {

enum class ToolkitNoticeKind { Info, Loading, Empty, Error };

// Builders for the parts of a tooltip. Each fills the box that it is given; any may be empty.
struct TooltipBuilders {
  std::function<void(Ref<Element>)> footer, icon, content;
};

struct TipOptions {
  std::function<void()> selected;  // called right before the tooltip opens
  bool showOnTap = false;
  TooltipBuilders build;
};

struct ToolkitWindow {
  Ref<Element> shell, header, body, footer;
  Ref<ui::Button> cross;  // null in a window that cannot be closed

  // Moves an element that was added to the header in front of the cross, which stays the last one.
  void PutBeforeCross(const Ref<Element>& element) const { element->MoveTo(header->Count() - (cross ? 2 : 1)); }
  // Call when the window is complete. If its footer only shows a status, a line is reserved for it, so that a notice
  // neither moves anything under a finger nor takes a press.
  void KeepStatusLine() const;
};

// What a press of the button can cause. Decides its look and its Weight (ui/presses/presses.h).
enum class ButtonKind {
  Plain,    // can be undone, or costs nothing
  Bright,   // like Plain, but looks like Primary
  Weighty,  // spends, decides or destroys something
  Primary,  // like Weighty, and the main button of its view; a double tap counts once
  Final,    // cannot be undone
  Confirm,  // like Final, but looks like Primary
  Danger,   // like Final, but red
  Accept,   // accepts what another player or the server offers
  Decline,  // declines it
};

struct ButtonOptions {
  std::string name;  // only a button with a name keeps its press across a rebuild
  ButtonKind kind = ButtonKind::Plain;
  std::string classes;
  bool enabled = true;
  std::string glyph;
  std::string hint;  // what the button does, if only a glyph shows that
};

struct FieldOptions {
  std::string name;     // if empty, the field is named by its label and its place
  std::string classes;  // of the box around label and field
  bool enabled = true;
  bool password = false, multiline = false;
  int maxLength = 0;
  std::string placeholder;
};

// Work that a control starts: a function that returns a Task<>, or the Task<bool> of a sender. The latter fails if the
// bytes were not sent.
class AsyncAction : public std::function<Task<>()> {
 public:
  AsyncAction() = default;
  template <class F>
    requires std::same_as<std::invoke_result_t<F&>, Task<>>
  AsyncAction(F work) : function(std::move(work)) {}
  template <class F>
    requires std::same_as<std::invoke_result_t<F&>, Task<bool>>
  AsyncAction(F send) : function([send = std::move(send)]() mutable { return RequireSent(send()); }) {}

 private:
  static Task<> RequireSent(Task<bool> sending);
};

// The factory of all elements that screens consist of. Each function appends one small tree to its parent and sets its
// classes, which are the contract with the style sheets. Texts are passed already translated. The client has one
// factory.
class ToolkitUI final : public MainTasks {
 public:
  using Parent = const Ref<Element>&;
  using Press = std::function<void()>;
  using AsyncAction = orvessa::AsyncAction;
  using TextChange = std::function<void(const std::string&)>;

  // `invalidate` requests a rebuild.
  ToolkitUI(Ref<Element> tooltipLayer, std::function<void()> invalidate);
  ~ToolkitUI() { StopTasks(); }

  const std::function<void()> invalidate;
  // Puts the icon of an item into an image. May be empty.
  std::function<void(Ref<ui::Image>, int itemId)> itemIcon;

  // ---- Boxes and texts
  static Ref<Element> Box(Parent parent, std::string_view classes = {});
  // Shows the text literally, whoever wrote it.
  static Ref<Label> Text(Parent parent, std::string_view text, std::string_view classes = {});
  // Interprets markup: only for texts that the client itself has put together.
  static Ref<Label> RichText(Parent parent, std::string_view text, std::string_view classes = {});
  // Lets pointers through to the elements behind.
  template <class T>
  static Ref<T> Ignored(Ref<T> element) {
    element->SetPickable(false);
    return element;
  }

  // ---- Buttons. A click plays a sound, runs the action and requests a rebuild; in the HUD it requests none.
  Ref<ui::Button> Button(Parent parent, std::string_view text, Press action, const ButtonOptions& options = {});
  // Requests another rebuild when the action has ended. A failure is shown in a tooltip.
  Ref<ui::Button> Request(Parent parent, std::string_view text, AsyncAction action, const ButtonOptions& options = {});
  static Ref<ui::Button> HudButton(Parent parent, std::string_view text, Press action,
                                   const ButtonOptions& options = {});
  Ref<ui::Button> HudRequest(Parent parent, std::string_view text, AsyncAction action,
                             const ButtonOptions& options = {});
  Task<> Run(AsyncAction action, bool invalidate);

  // ---- Forms
  static Ref<TextField> Field(Parent parent, std::string_view label, std::string value, TextChange changed,
                              const FieldOptions& options = {});
  // Rejects an edit with anything but digits, without calling `changed`.
  static Ref<TextField> NumericField(Parent parent, std::string_view label, std::string value, TextChange changed,
                                     const FieldOptions& options = {});
  static bool DigitsOnly(std::string_view text);
  Ref<TabBar> Tabs(Parent parent, std::vector<std::string> titles, int active, std::function<void(int)> changed,
                   std::string_view classes = {});
  // Returns a row with room for another control: settings stand in rows of two.
  static Ref<Element> PairSlot(Parent parent);
  static Ref<Slider> SliderBlock(Parent parent, std::string_view title, float minimum, float maximum, float value,
                                 std::function<std::string(float)> format, std::function<void(float)> changed,
                                 std::string_view name = {});
  // Widens the field to its longest choice.
  static void FitDropdown(const Ref<DropDown>& field);

  // ---- Lists and meters
  // The scroll offset is kept across rebuilds.
  static Ref<ScrollView> Scroll(Parent parent, std::string_view classes = {});
  // For pagers: makes the next page start at the top.
  static void ForgetScrollPositions();
  static Ref<Element> Meter(Parent parent, std::string_view name, double value, double max,
                            std::string_view classes = {});
  static void SetMeter(const Ref<Element>& bar, std::string_view name, double value, double max);

  // ---- Windows and their states. Without `close` a window has no cross and ignores Escape.
  ToolkitWindow Window(Parent parent, std::string_view title, Press close);
  Ref<Element> Notice(Parent parent, std::string_view title, std::string_view detail, ToolkitNoticeKind kind,
                      AsyncAction retry = {});
  static Ref<Element> Loading(Parent parent);
  static Ref<Element> EmptyState(Parent parent, std::string_view text, std::string_view glyph = {},
                                 std::string_view hint = {});
  // Shows the text of `text`, and a spinner in the window's header while `busy` returns true; either may be empty.
  // With `changed` they are called again only when it returns true.
  static Ref<Label> FooterStatus(Parent footer, std::function<std::string()> text, std::function<bool()> busy = {},
                                 std::function<bool()> changed = {});
  // Hides a footer that has nothing to show.
  static void SyncFooter(Parent footer);
  // True for a text that only says that the client waits for the server, or that the server has answered.
  static bool IsServiceText(std::string_view text);
  static bool IsProgressText(std::string_view text);

  // ---- The one tooltip
  // Opens the tooltip when the target is pressed and held.
  void Tip(const Ref<Element>& target, std::function<TooltipText()> content, TipOptions options = {});
  void ShowTooltip(std::string_view title, std::string_view text, const Ref<Element>& anchor,
                   const TooltipBuilders& build = {}, std::string_view classes = {});
  void ShowTooltip(const TooltipText& shown, const Ref<Element>& anchor, const TooltipBuilders& build = {},
                   std::string_view classes = {});
  void HideTooltip();
  static Ref<Element> TooltipOf(const Ref<Element>& element);

  // ---- Texts of items and skills: prose, "name: value" lines and the marker lines of TooltipMarkers
  void StatGridText(Parent parent, std::string_view text) const;
  static void PairedText(Parent parent, std::string_view text);
  // Returns the class that gives the colour of a grade, which must be in capitals and not empty.
  static std::string GradeClass(std::string_view upperGrade);
  static void GradeBadge(const Ref<Element>& content, std::string_view grade);
  // `value` is "item id:state:name", optionally with a tab and a count. The state is 1 for worn, 0 for missing.
  void SetPiece(Parent parent, std::string_view value) const;

 private:
  Ref<ui::Button> CloseButton(Parent parent, std::string_view hint, Press action, std::string_view classes);

  Ref<Element> tooltipLayer;
};

}  // namespace orvessa
