/*
 * Provides number steppers, whose buttons repeat while they are held, and the footer of a card
 * that adds an amount to a deal. A HoldButton turns the time it is held into steps and hands them
 * to its step option. In a Stepper they reach the StepperParts shared by both buttons and the
 * field, which clamp the amount, write it to the field and report the text through `changed`;
 * typed text joins at Type. LatestHold carries a press over to a rebuilt button of the same name.
 */
#include "windows/shared/stepper.h"

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double StepHoldDelaySeconds = 0.4, StepHoldTickSeconds = 0.05;
constexpr double HighestRate = 1e6, GrowthSeconds = 12, ProportionalAfterSeconds = 2;
constexpr int AmountDigits = 10;

struct Hold {
  int pointer = -1;
  bool repeated = false;
  double startedAt = 0, lastTick = 0, carry = 0;
};

// The press that began last. It is passed on to the button that replaces the pressed one in a rebuild.
struct LatestHold : PanelService {
  explicit LatestHold(Engine&) {}
  std::string name;
  std::shared_ptr<Hold> hold;
};

class HoldButton final : public ui::Button {
 public:
  HoldButton(std::string_view text, StepOptions stepOptions) : Button(text), options(std::move(stepOptions)) {
    SetName(options.name);
    // Shares the Hold instead of starting one, so the pointer, the start time and the carry go on
    // unchanged in the new button. Buttons without a name never take over a press.
    if (Latest().hold && !options.name.empty() && Latest().name == options.name) hold = Latest().hold;
    ticks = Every(StepHoldTickSeconds, [this] { Tick(); });
    On<PointerDown>([this](PointerDown& event) { Press(event.pointer); }, Phase::TrickleDown);
    On<Click>([this] {
      // The release after a hold may click as well; without this test, that would add one more
      // step to those already repeated.
      if (!hold->repeated) Step(1);
    });
  }

 private:
  static Panels& AllPanels() { return Engine::Current().panels; }
  static LatestHold& Latest() { return AllPanels().Service<LatestHold>(); }
  // StepperParts::Show disables the button at the end of the range, which thereby ends the hold
  // too.
  bool IsHeld() const { return hold->pointer >= 0 && HasPointer(hold->pointer) && IsEnabledInTree(); }

  void Press(int pointer) {
    if (IsHeld() && hold->pointer != pointer) return;
    hold = std::make_shared<Hold>(Hold{.pointer = pointer, .startedAt = AllPanels().Now()});
    Latest().name = options.name;
    Latest().hold = hold;
    ticks.Restart(StepHoldDelaySeconds);
  }

  void Tick() {
    if (!IsHeld()) return ticks.Pause();
    const double now = AllPanels().Now(), held = now - hold->startedAt;
    if (held < StepHoldDelaySeconds - StepHoldTickSeconds) return;  // taken over before its first repetition
    // On the first repetition lastTick is still 0, so `passed` means nothing yet. That tick
    // returns with a single step, and the rate counts only from the next one.
    const double passed = now - std::exchange(hold->lastTick, now);
    if (!std::exchange(hold->repeated, true)) return Step(1);
    // Keeps the fraction for later: at 6 steps a second, a tick of 0.05 seconds adds 0.3, so three
    // ticks give no step and the fourth gives one, leaving 0.2.
    hold->carry += StepHoldRate(held, options.current()) * passed;
    const std::int32_t steps = TruncateTo<std::int32_t>(hold->carry);
    hold->carry -= steps;
    if (steps > 0) Step(steps);
  }

  void Step(std::int64_t steps) {
    if (steps == 1) GameAudioSettings::Click();
    options.step(steps);
  }

  StepOptions options;
  std::shared_ptr<Hold> hold = std::make_shared<Hold>();
  Timer ticks;
};

struct StepperParts {
  void Show(bool valid) const {
    const bool mistyped = !valid && range.low <= range.high;
    less->SetEnabled(mistyped ? anew.has_value() : amount > range.low);
    more->SetEnabled(amount < range.high);
    field->ToggleClass("commerce-invalid", mistyped);
  }
  void Type(const std::string& typed) {
    const auto parsed = range.Parse(typed);
    // Text that does not parse sets the amount to `anew` or, without that, leaves the last valid
    // one; the next step starts from there.
    amount = parsed.value_or(anew.value_or(amount));
    Show(parsed.has_value());
    changed(typed);
  }
  void Step(std::int64_t delta) {
    // SetSilently keeps the field from reporting the change as well; the call of Type does so
    // once. In a range of 1 to 50, 5 steps up from 48 give 50.
    field->SetSilently(Concat(Clamp(AddSteps(amount, delta), range.low, range.high)));
    Type(field->Value());
  }

  AmountRange range;
  ToolkitUI::TextChange changed;
  std::int64_t amount;
  std::optional<std::int64_t> anew;
  Ref<ui::Button> less, more;
  Ref<TextField> field;
};

}  // namespace

Ref<ui::Button> StepButton(ToolkitUI::Parent parent, std::string_view text, StepOptions options) {
  const std::string_view glyph = text == "+" ? "plus" : text == "−" ? "minus" : "";
  const Ref<ui::Button> button = parent->Add<HoldButton>(glyph.empty() ? text : "", options);
  if (!glyph.empty()) {
    button->Add<ToolkitGlyph>(glyph);
    button->AddClass(Concat("commerce-step-", glyph));
  }
  button->AddClass("dialog-action");
  button->AddClass(options.classes);
  button->tooltip = options.hint;
  return button;
}

double StepHoldRate(double heldSeconds, std::int64_t current) {
  // The rate triples with each second: 6 after one, 18 after two. From then on large amounts go
  // faster: after 4 seconds, an amount of 1000 gives 2 * 1000 / 2 = 1000 steps a second, against
  // 162 by tripling. At 12 seconds tripling already exceeds HighestRate, so capping the exponent
  // does not change the result.
  const double tripling = 2 * std::pow(3.0, std::min(heldSeconds, GrowthSeconds));
  const double proportional = std::max(0.0, heldSeconds - ProportionalAfterSeconds) * double(current) / 2;
  return std::min(HighestRate, std::max(tripling, proportional));
}

std::int64_t AddSteps(std::int64_t value, std::int64_t delta) {
  const std::int64_t sum = AddSaturating(value, delta);
  return sum == std::numeric_limits<std::int64_t>::min() ? 1 : sum;
}

Ref<Element> Stepper(ToolkitUI::Parent parent, std::string_view name, std::string typed, AmountRange range,
                     ToolkitUI::TextChange changed, std::optional<std::int64_t> anew) {
  const auto parsed = range.Parse(typed);
  const auto parts = std::make_shared<StepperParts>(
      StepperParts{range, std::move(changed), parsed.value_or(anew.value_or(range.low)), anew});
  const Ref<Element> box = ToolkitUI::Box(parent, "row commerce-stepper");
  const auto addButton = [&](std::string_view sign, std::string_view ending, std::string hint, int direction) {
    return StepButton(box, sign,
                      {.name = Concat(name, ending),
                       .classes = "commerce-step",
                       .hint = std::move(hint),
                       .step = [parts, direction](std::int64_t steps) { parts->Step(direction * steps); },
                       .current = [parts] { return parts->amount; }});
  };
  parts->less = addButton("−", "-less", L::T("Меньше"), -1);
  parts->field =
      ToolkitUI::NumericField(box, "", std::move(typed), [parts](const std::string& now) { parts->Type(now); },
                              {.name = std::string(name),
                               .classes = "commerce-amount",
                               .maxLength = std::max(AmountDigits, int(Concat(range.high).size()))});
  parts->field->tooltip = L::T("Количество");
  parts->more = addButton("+", "-more", L::T("Больше"), 1);
  parts->Show(parsed.has_value());
  return box;
}

void BuildCardAmount(ToolkitUI& toolkit, ToolkitUI::Parent footer, QuantityCard card) {
  // With 10 in stock and 3 in the cart, 1 to 7 can be added. With nothing left the range is 1 to
  // 0, the amount starts at 0 and the stepper is disabled.
  const AmountRange range{1, std::max<std::int64_t>(0, card.stock - card.inCart)};
  const auto amount = std::make_shared<std::int64_t>(std::min(range.low, range.high));
  footer->AddClass("commerce-card-amount-footer");
  const Ref<Element> row = ToolkitUI::Box(footer, "row commerce-card-amount-row");
  ToolkitUI::Text(row, L::T("Кол-во") + ":", "commerce-card-amount-label");
  const Ref<Label> cost = ToolkitUI::Text(row, "", "grow commerce-card-amount-cost");

  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-card-amount-actions");
  ToolkitUI::Text(actions, card.inCart > 0 ? Concat(L::T("В сделке: "), card.inCart) : "",
                  "grow commerce-card-in-deal");
  const auto add = [&toolkit, card, amount] {
    toolkit.HideTooltip();
    // Passes on the new total, not the increase: 3 in the cart and an amount of 2 give 5.
    card.add(card.inCart + *amount);
  };
  const Ref<ui::Button> button =
      toolkit.Button(actions, card.inCart > 0 ? L::T("Добавить ещё") : L::T("Добавить в покупку"), add,
                     {.name = "card-add", .kind = ButtonKind::Bright});

  const auto refresh = [=](const std::string& typed) {
    const auto parsed = range.Parse(typed);
    *amount = parsed.value_or(*amount);
    cost->SetText(parsed ? Concat("= ", card.cost(*parsed), L::T(" остр")) : "");
    button->SetEnabled(card.editable && parsed);
  };
  const Ref<Element> stepper = Stepper(row, "card-amount", Concat(*amount), range, refresh, /*anew=*/std::nullopt);
  stepper->AddClass("commerce-card-stepper");
  stepper->SetEnabled(card.editable && range.high > 0);
  // The stepper is built after the cost label, because refresh writes to that label; this puts it
  // in front.
  stepper->MoveTo(cost->Index());
  // Stepper does not call refresh for its initial text, so the cost and the button get their first
  // state here.
  refresh(Concat(*amount));
}

}  // namespace orvessa
