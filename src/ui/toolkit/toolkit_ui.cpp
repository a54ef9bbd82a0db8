/*
 * Builds the controls of the screens: methods add an element to a parent, give it its classes and
 * connect the caller's function. Buttons are layered: Request goes through Button to HudButton,
 * and its click starts Run, which awaits the action and shows a failure in a tooltip. Button and
 * Request call `invalidate`, whereas HudButton and HudRequest leave it out. Starting values are
 * set silently, so building a screen does not report them as changes.
 */
#include "ui/toolkit/toolkit_ui.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/numbers.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr float SelectArrowRoom = 18, SelectCheckRoom = 24;

struct KindTraits {
  std::string_view classes;
  Weight weight;
};

// Bright and Primary look alike but differ in weight. HudButton adds the classes and passes the
// weight to SetWeight; Plain, like a value outside the enum, gets no class and no weight.
KindTraits TraitsOf(ButtonKind kind) {
  switch (kind) {
    case ButtonKind::Plain: break;
    case ButtonKind::Bright: return {"primary", Weight::None};
    case ButtonKind::Weighty: return {"", Weight::Weighty};
    case ButtonKind::Primary: return {"primary", Weight::Weighty};
    case ButtonKind::Final: return {"final", Weight::Final};
    case ButtonKind::Confirm: return {"primary final", Weight::Final};
    case ButtonKind::Danger: return {"danger", Weight::Final};
    case ButtonKind::Accept: return {"answer-accept", Weight::Weighty};
    case ButtonKind::Decline: return {"answer-decline", Weight::Weighty};
  }
  return {"", Weight::None};
}

// Shared by Field and NumericField, which differ in `numeric` alone. Without a name in the
// options, the field is named after its label and the number of children in the parent:
// "field-Name-1" if its box is the first child.
Ref<TextField> CreateField(ToolkitUI::Parent parent, std::string_view label, std::string value,
                           ToolkitUI::TextChange changed, const FieldOptions& options, bool numeric) {
  const Ref<Element> box = ToolkitUI::Box(parent, "field");
  box->AddClass(options.classes);
  if (!label.empty()) ToolkitUI::Text(box, label, "dim");
  const Ref<TextField> field = box->Add<TextField>(TextFieldOptions{.password = options.password,
                                                                    .multiline = options.multiline,
                                                                    .maxLength = options.maxLength,
                                                                    .placeholder = options.placeholder,
                                                                    .numberPad = numeric});
  field->SetName(options.name.empty() ? Concat("field-", label, '-', parent->Count()) : options.name);
  field->SetEnabled(options.enabled);
  field->SetSilently(std::move(value));
  field->OnChange([field, changed = std::move(changed)](const std::string& now, const std::string& before) {
    // A numeric field that has been emptied passes this test, so `changed` also has to expect an
    // empty text.
    if (!field->Options().numberPad || ToolkitUI::DigitsOnly(now)) return changed(now);
    // Typing x after 12 gives "12x" with the caret at 3; "12" is put back with the caret at min(3,
    // 2) = 2. If all of 12 was selected, the new text is "x" without a digit, and the whole number
    // is selected again. `changed` is not called for either.
    const int end = int(before.size()), caret = std::min(field->Caret(), end);
    const bool wasSelected = now.find_first_of("0123456789") == now.npos;  // the refused sign had replaced all of it
    field->SetSilently(before);
    wasSelected ? field->Select(0, end) : field->Select(caret, caret);
  });
  const auto keepInView = [field] {
    const Ref<ScrollView> view = field->Closest<ScrollView>();
    // Without the test for the focus, any field whose size changes would scroll the view to
    // itself.
    if (view && field->HasFocus()) view->Reveal(field);
  };
  field->On<FocusIn>(keepInView);
  field->On<GeometryChanged>(keepInView);  // a field with several lines grows with them
  return field;
}

}  // namespace

// Turns a message that was not sent into an exception, so that Run reports it like any other
// failure.
Task<> AsyncAction::RequireSent(Task<bool> sending) {
  if (!co_await sending) throw InvalidOperationError(L::T("Нет соединения с сервером"));
}

ToolkitUI::ToolkitUI(Ref<Element> tooltipLayer, std::function<void()> invalidate)
    : invalidate(std::move(invalidate)), tooltipLayer(tooltipLayer) {}

Ref<Element> ToolkitUI::Box(Parent parent, std::string_view classes) {
  const Ref<Element> box = parent->Add();
  box->AddClass(classes);
  return box;
}

Ref<Label> ToolkitUI::Text(Parent parent, std::string_view text, std::string_view classes) {
  const Ref<Label> label = parent->Add<Label>(text);
  label->AddClass(classes);
  return label;
}

Ref<Label> ToolkitUI::RichText(Parent parent, std::string_view text, std::string_view classes) {
  const Ref<Label> label = Text(parent, text, classes);
  label->SetMarkup(true);
  return label;
}

Ref<ui::Button> ToolkitUI::HudButton(Parent parent, std::string_view text, Press action, const ButtonOptions& options) {
  const Ref<ui::Button> button = parent->Add<ui::Button>(text);
  button->SetName(options.name);
  button->SetEnabled(options.enabled);
  button->tooltip = options.hint;
  button->AddClass(options.classes);
  // Cells for items keep their own look.
  if (!button->HasClass("item-cell")) button->AddClass("dialog-action");
  // Has to run before the classes of the kind are added, or it would refuse those as well. It
  // catches callers that ask for such a look in `options.classes`, where the weight would not
  // match it.
  for (const std::string_view look : {"primary", "danger", "final"}) {
    if (button->HasClass(look)) throw ArgumentError(Concat("The kind of a button must decide on the class ", look));
  }
  const KindTraits kind = TraitsOf(options.kind);
  button->AddClass(kind.classes);
  SetWeight(button, kind.weight);
  // These two kinds also ignore a quick second tap, so that it does not run the action again.
  if (options.kind == ButtonKind::Primary || options.kind == ButtonKind::Confirm) IgnoreDoubleTaps(button);
  if (!options.glyph.empty()) button->Add<ToolkitGlyph>(options.glyph);
  button->On<Click>([action = std::move(action)] {
    GameAudioSettings::Click();
    action();
  });
  return button;
}

Ref<ui::Button> ToolkitUI::Button(Parent parent, std::string_view text, Press action, const ButtonOptions& options) {
  // Rebuilds as soon as the action returns. The lambda has its own copy of `invalidate`.
  Press thenRebuild = [action = std::move(action), invalidate = invalidate] {
    action();
    invalidate();
  };
  return HudButton(parent, text, std::move(thenRebuild), options);
}

// The screen is rebuilt twice: by Button once the action has been started, and by Run when it has
// ended. The toolkit must outlive both the button and the running action, because both use `this`.
Ref<ui::Button> ToolkitUI::Request(Parent parent, std::string_view text, AsyncAction action,
                                   const ButtonOptions& options) {
  return Button(parent, text, [this, action = std::move(action)] { Run(action, true).Detach(); }, options);
}

Ref<ui::Button> ToolkitUI::HudRequest(Parent parent, std::string_view text, AsyncAction action,
                                      const ButtonOptions& options) {
  return HudButton(parent, text, [this, action = std::move(action)] { Run(action, false).Detach(); }, options);
}

// Takes the action by value, so that the coroutine keeps it alive even if a rebuild removes the
// button in the meantime. The rebuild at the end also follows a failure or a cancellation.
Task<> ToolkitUI::Run(AsyncAction action, bool invalidate) {
  try {
    co_await action();
  } catch (const CancelledError&) {
    // The reason was reported where the action was cancelled.
  } catch (const std::exception& error) {
    ShowTooltip(L::T("Не удалось выполнить действие"), error.what(), tooltipLayer);
  }
  if (invalidate) this->invalidate();
}

Ref<TextField> ToolkitUI::Field(Parent parent, std::string_view label, std::string value, TextChange changed,
                                const FieldOptions& options) {
  return CreateField(parent, label, std::move(value), std::move(changed), options, /*numeric=*/false);
}

Ref<TextField> ToolkitUI::NumericField(Parent parent, std::string_view label, std::string value, TextChange changed,
                                       const FieldOptions& options) {
  return CreateField(parent, label, std::move(value), std::move(changed), options, /*numeric=*/true);
}

bool ToolkitUI::DigitsOnly(std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; }

Ref<TabBar> ToolkitUI::Tabs(Parent parent, std::vector<std::string> titles, int active,
                            std::function<void(int)> changed, std::string_view classes) {
  if (!changed) throw NullArgumentError("changed");
  // Counted before the titles are moved away.
  const int last = int(titles.size()) - 1;
  const Ref<TabBar> tabs = parent->Add<TabBar>(std::move(titles));
  tabs->AddClass("game-tabs");
  tabs->AddClass(classes);
  // Limits a tab that no longer exists to the last one: 5 with three titles becomes 2. Without
  // titles there is no valid range, so nothing is set.
  if (last >= 0) tabs->SetSilently(Clamp(active, 0, last));
  tabs->OnChange([this, changed = std::move(changed)](int now, int) {
    if (now < 0) return;
    // A tooltip may belong to the tab that is being left.
    HideTooltip();
    changed(now);
    invalidate();
  });
  return tabs;
}

// Returns the last pair while it has room, else a new one, so three settings end up in two boxes.
// The caller must fill the slot before it asks again, or it gets the same box for the same place.
Ref<Element> ToolkitUI::PairSlot(Parent parent) {
  const Ref<Element> last = parent->Child(parent->Count() - 1);
  return last && last->HasClass("settings-pair") && last->Count() < 2 ? last : Box(parent, "settings-pair");
}

Ref<Slider> ToolkitUI::SliderBlock(Parent parent, std::string_view title, float minimum, float maximum, float value,
                                   std::function<std::string(float)> format, std::function<void(float)> changed,
                                   std::string_view name) {
  const Ref<Element> block = Box(parent, "slider-block"), head = Box(block, "row slider-block-head");
  Text(head, title, "grow slider-block-title");
  // Uses `format` before it is moved into the handler below, and shows the first value here
  // because SetSilently does not call that handler.
  const Ref<Label> caption = Text(head, format(value), "slider-block-value");
  const Ref<Slider> slider = block->Add<Slider>(minimum, maximum);
  slider->AddClass("settings-slider slider-block-slider");
  slider->SetName(name);
  slider->SetSilently(value);
  slider->OnChange([caption, format = std::move(format), changed = std::move(changed)](float now, float) {
    caption->SetText(format(now));
    changed(now);
  });
  return slider;
}

void ToolkitUI::FitDropdown(const Ref<DropDown>& field) {
  // The class marks a field that has been dealt with, so repeated calls do no more work.
  if (!field || field->HasClass("select-fitted")) return;
  field->AddClass("select-fitted");
  // After the next layout, when the font is known.
  field->Next([field] {
    if (field->Resolved(style::Width).unit != Length::Auto) return;  // its arrow would stick out
    float widest = 0;
    // Measures all choices, so that the box need not change its width with the selection. A widest
    // text of 100, padding of 8 and a border of 1 on both sides give 100 + 16 + 2 + 18 + 24 = 160.
    // A larger minimum from the styles stays.
    for (const std::string& choice : field->Choices()) widest = std::max(widest, field->InnerText()->Measure(choice).x);
    const Ref<Element> box = field->InnerBox();
    const Edges padding = box->Padding(), border = box->Border();
    const float width = std::ceil(widest + padding.left + padding.right + border.left + border.right + SelectArrowRoom +
                                  SelectCheckRoom);
    if (width > box->Resolved(style::MinWidth).value) box->Set(style::MinWidth, width);
  });
}

Ref<ScrollView> ToolkitUI::Scroll(Parent parent, std::string_view classes) {
  // The place under which the scroll offset is remembered includes the classes, so they are set before the view is
  // attached.
  Owned<ScrollView> view = Make<ScrollView>();
  view->AddClass(classes);
  view->KeepScroll();
  return parent->Insert(parent->Count(), std::move(view));
}

void ToolkitUI::ForgetScrollPositions() { Engine::Current().panels.ForgetScrolls(); }

// Names the two children "fill" and "value", by which SetMeter finds them; a bar given to SetMeter
// needs both.
Ref<Element> ToolkitUI::Meter(Parent parent, std::string_view name, double value, double max,
                              std::string_view classes) {
  const Ref<Element> bar = Box(parent, "meter");
  bar->AddClass(classes);
  Box(bar, "meter-fill")->SetName("fill");
  Text(bar, "")->SetName("value");
  SetMeter(bar, name, value, max);
  ToolkitDecoration::Meter(bar);
  return bar;
}

void ToolkitUI::SetMeter(const Ref<Element>& bar, std::string_view name, double value, double max) {
  // A maximum or a value of zero or less gives an empty bar, without a division by zero. The share
  // ends at 1, but the text shows the real numbers: 150 of 100 fills the bar and reads "150 /
  // 100".
  const double share = max > 0 && value > 0 ? std::min(1.0, value / max) : 0;
  bar->Find("#fill")->Set(style::Width, Percent(float(share * 100)));
  bar->Find<Label>("#value")->SetText(Format(Culture::Current(), "{0}   {1:0} / {2:0}", name, value, max));
}

}  // namespace orvessa
