// The factory's tooltip card, and the texts of items and skills in it.
#include <algorithm>

#include "engine/ui/back.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "runtime/text_scanner.h"
#include "ui/shell/display_lookup_watch.h"
#include "ui/toolkit/hold.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double HoldSeconds = 0.42, WatchSeconds = 0.1;
constexpr float HoldSlack = 10, LayerMargin = 4, AnchorGap = 7, NarrowestCard = 240;
constexpr int LongestStatKey = 32, LongestStatValue = 24;
constexpr Color MissingPieceTint{0.62f, 0.62f, 0.62f, 0.55f};

// The long names are those in the texts of the catalog, in the original or translated.
constexpr std::pair<std::string_view, const char*> StatAbbreviations[] = {
    {L::N("Физическая атака"), L::N("Физ. атк.")},     {L::N("Магическая атака"), L::N("Маг. атк.")},
    {L::N("Физическая защита"), L::N("Физ. защ.")},    {L::N("Магическая защита"), L::N("Маг. защ.")},
    {L::N("Скорость атаки"), L::N("Скор. атк.")},      {L::N("Крит. удар"), L::N("Крит.")},
    {L::N("Расход зарядов души"), L::N("Заряд души")}, {L::N("Расход зарядов духа"), L::N("Заряд духа")},
    {L::N("Дальность атаки"), L::N("Дальность")},      {L::N("Уклонение"), L::N("Уклон.")},
};

// One press on an element that has a tip.
struct Hold {
  static constexpr int Nobody = -1;
  // The first pointer that went down; others are ignored until End.
  int pointer = Nobody;
  bool spent = false;  // the pointer has moved, or the tooltip has opened
  Vec2 origin{};
  Timer timer;

  void End() {
    pointer = Nobody;
    timer.Pause();
  }
};

// The tooltip of an element. It opens at once with what is known, and is replaced when the catalog has answered.
struct LiveTip {
  ToolkitUI* toolkit;
  Ref<Element> layer, target;
  std::function<TooltipText()> content;
  TooltipBuilders build;
  DisplayLookupWatch lookups{};
  std::int64_t composedAt = 0;
  TooltipText shown{};

  TooltipText Compose() {
    // Read before `content` runs, so a key that changes while the text is composed still makes
    // Follow compose again.
    composedAt = lookups.Key();
    lookups.Begin();
    TooltipText text = content();
    lookups.End();
    return text;
  }

  void Show(TooltipText text) {
    shown = std::move(text);
    toolkit->ShowTooltip(shown, target, build);
    // The card's timer holds a copy of this object, with its own `shown` and `composedAt`, so the
    // watching ends when the card is removed.
    if (const Ref<Element> card = layer->Find(".tooltip"))
      card->Every(WatchSeconds, [tip = *this]() mutable { tip.Follow(); });
  }

  // Composes again when the key has changed, but replaces the card only if the title or the text
  // came out different. An answer that changes neither leaves the card and its scroll offset
  // alone.
  void Follow() {
    // Objects that `content` and `build` refer to may have been destroyed with the target.
    if (!target || !target->GetPanel() || lookups.Key() == composedAt) return;
    TooltipText text = Compose();
    // Calls a copy, because this object is destroyed with the card that is replaced.
    if (text.title != shown.title || text.text != shown.text) LiveTip(*this).Show(std::move(text));
  }
};

// Places the card below the anchor if there is room, else above it, else beside it at the lower edge, as narrow as
// necessary; always inside the layer. Over the anchor, a second press would hit one of the card's buttons. At the lower
// edge, a second press on a card's button would hit one of the window's: where that could spend something, the class
// `tooltip-high` puts the card at the upper edge.
void PlaceCard(const Ref<Element>& card, const Rect& anchor) {
  // Works in the layer's coordinates with the size from the last layout. The limits set here can
  // change that size; GeometryChanged then calls this again with the new one.
  const Rect layer = card->Parent()->PanelRect(), own = card->LayoutRect();
  card->Set(style::MaxHeight, std::max(0.f, layer.height - 2 * LayerMargin));
  float x = anchor.x - layer.x, y = anchor.y + anchor.height - layer.y + AnchorGap;
  if (y + own.height > layer.height - LayerMargin) y = anchor.y - layer.y - own.height - AnchorGap;
  if (y < LayerMargin) {
    const float right = x + anchor.width + AnchorGap, left = x - AnchorGap;
    const float roomRight = layer.width - LayerMargin - right, roomLeft = left - LayerMargin;
    // Right is chosen if the card fits there or if left has no more room. In a layer 800 wide, an
    // anchor at 600 with a width of 60 leaves 129 at the right and 589 at the left; a card 320
    // wide goes left, to 593 - 320 = 273.
    const bool atRight = roomRight >= std::min(own.width, roomLeft);
    if (const float room = atRight ? roomRight : roomLeft; room >= NarrowestCard) {
      card->Set(style::MaxWidth, room);
      x = atRight ? right : left - own.width;
      // Both values lie outside the range that `inside` allows, so it moves the card to the margin
      // at that edge.
      y = card->HasClass("tooltip-high") ? 0 : layer.height;
    }
  }
  // The upper limit does not fall below the margin, so a card larger than the layer starts at the
  // margin. A position that is not finite ends there too.
  const auto inside = [](float at, float room) {
    return std::isfinite(at) ? Clamp(at, LayerMargin, std::max(LayerMargin, room - LayerMargin)) : LayerMargin;
  };
  card->Set(style::Left, inside(x, layer.width - own.width));
  card->Set(style::Top, inside(y, layer.height - own.height));
}

struct Stat {
  std::string_view key, value;
};

// Splits at the first colon that a space follows: "A: B: C" has the key "A" and the value "B: C".
// The limits on both lengths leave a sentence that happens to contain a colon as prose. The result
// points into `line` and must not outlive its text.
std::optional<Stat> StatOf(std::string_view line) {
  const std::size_t colon = line.find(": ");
  if (colon == line.npos) return std::nullopt;
  const Stat stat{line.substr(0, colon), Trim(line.substr(colon + 2))};
  const bool fits = !stat.key.empty() && Length16(stat.key) <= LongestStatKey && !stat.value.empty() &&
                    Length16(stat.value) <= LongestStatValue;
  return fits ? std::optional(stat) : std::nullopt;
}

// Accepts the original name or its translation, and returns the short name in the current
// language. A key that is not in the table comes back whole.
std::string ShortName(std::string_view key) {
  for (const auto& [name, shortName] : StatAbbreviations)
    if (key == name || key == L::T(name)) return L::T(shortName);
  return std::string(key);
}

// Joins consecutive lines of prose into one label.
class Prose {
 public:
  explicit Prose(Ref<Element> parent) : parent(parent) {}

  // Returns false for an empty line before any text, which is skipped.
  bool Add(std::string_view line) {
    if (line.empty() && text.empty()) return false;
    text.append(line).push_back('\n');
    return true;
  }

  void Flush() {
    if (text.empty()) return;
    // Drops the empty lines at the end; those between two lines stay. The search always finds
    // something, because Add does not let the text begin with an empty line.
    text.erase(text.find_last_not_of('\n') + 1);
    ToolkitUI::Text(parent, std::exchange(text, {}), "tooltip-text");
  }

 private:
  Ref<Element> parent;
  std::string text;
};

}  // namespace

// One Hold is shared by all handlers of the target. A press starts the timer; the tooltip opens
// when it runs out or, with `showOnTap`, at an earlier release. Both ways go through `open`, which
// works once for each press.
void ToolkitUI::Tip(const Ref<Element>& target, std::function<TooltipText()> content, TipOptions options) {
  const auto hold = std::make_shared<Hold>();
  // Read here, because `options` is moved into `open` next.
  const bool showOnTap = options.showOnTap;
  const auto open = [this, target, hold, content = std::move(content), options = std::move(options)] {
    // After a hold has opened the tooltip, the release may call this again; it ends here. So does
    // a press that moved further than HoldSlack.
    if (std::exchange(hold->spent, true)) return;
    if (options.selected) options.selected();
    EndPresses(target);
    LiveTip tip{this, tooltipLayer, target, content, options.build};
    tip.Show(tip.Compose());
  };
  hold->timer = target->After(HoldSeconds, open);
  // The timer must rest until a press restarts it, or the tooltip would open by itself.
  hold->timer.Pause();

  // TrickleDown reaches the target before its children, so a child that stops the event cannot
  // hide the press.
  target->On<PointerDown>(
      [hold](PointerDown& event) {
        if (hold->pointer != Hold::Nobody) return;
        hold->pointer = event.pointer;
        hold->origin = event.position;
        hold->spent = false;
        hold->timer.Restart(HoldSeconds);
      },
      Phase::TrickleDown);
  target->On<PointerMove>(
      [hold](PointerMove& event) {
        if (event.pointer == hold->pointer && glm::distance(event.position, hold->origin) > HoldSlack)
          hold->spent = true;
      },
      Phase::TrickleDown);
  target->On<PointerUp>(
      [hold, open, showOnTap](PointerUp& event) {
        if (event.pointer != hold->pointer) return;
        // Leaves `spent` as it is, which `open` needs to tell a tap from a drag.
        hold->End();
        if (showOnTap) open();
      },
      Phase::TrickleDown);
  target->On<PointerCancel>([hold](PointerCancel& event) {
    if (event.pointer == hold->pointer) hold->End();
  });
  target->On<Detached>([hold] { hold->End(); });
}

void ToolkitUI::ShowTooltip(std::string_view title, std::string_view text, const Ref<Element>& anchor,
                            const TooltipBuilders& build, std::string_view classes) {
  ShowTooltip(TooltipText{std::string(title), std::string(text)}, anchor, build, classes);
}

void ToolkitUI::ShowTooltip(const TooltipText& shown, const Ref<Element>& anchor, const TooltipBuilders& build,
                            std::string_view classes) {
  const auto& [title, text, titleIsMarkup] = shown;
  // Measured before HideTooltip, which would remove an anchor that lies in the old card. Without
  // an anchor the layer serves as one: no side of it has room, so PlaceCard clamps the card into
  // the upper left corner.
  const Rect anchorRect = (anchor ? anchor : tooltipLayer)->PanelRect();
  HideTooltip();

  // Added before the card, so that it lies under it.
  const Ref<Element> shade = tooltipLayer->Add<Shade>([this] { HideTooltip(); });

  const Ref<Element> card = Box(tooltipLayer, "tooltip");
  card->AddClass(classes);
  ToolkitDecoration::Surface(card, "ornate");
  ToolkitDecoration::ApplySurfaceOpacity(card, 1);  // no rebuild follows that would set its background
  const Ref<Element> heading = Box(card, "row tooltip-heading");
  if (build.icon) build.icon(Ignored(Box(heading, "tooltip-icon")));
  Text(heading, title, "title grow")->SetMarkup(titleIsMarkup);
  CloseButton(heading, L::T("Закрыть"), [this] { HideTooltip(); }, "close")->SetName("tooltip-close");

  const Ref<Element> body = Scroll(card);
  // A text without any marker becomes one plain label, even if it has lines that StatOf would
  // accept.
  if (text.find(TooltipMarkers::Marker) != text.npos)
    StatGridText(body, text);
  else if (!text.empty())
    Text(body, text, "tooltip-text");
  if (build.content) build.content(body);
  // Outside the scrolling body, so the actions stay in view while a long text scrolls.
  if (build.footer) build.footer(Box(card, "tooltip-actions"));
  card->On<Back>([this](Back& event) {
    event.Stop();
    HideTooltip();
  });
  // Keeps the rectangle and not the anchor, which may be gone by the next layout. The first layout
  // of the card places it for the first time.
  const auto place = [card, anchorRect] { PlaceCard(card, anchorRect); };
  card->On<GeometryChanged>(place);
  shade->On<GeometryChanged>(place);  // the shade fills the layer, which gets smaller when a phone's keyboard opens
  // Another language rebuilds every screen, so nothing is left that could close this card.
  card->Every(WatchSeconds, [this, language = L::Revision()] {
    if (L::Revision() != language) HideTooltip();
  });
}

// Removes the shade and the card together, and with the card its timers.
void ToolkitUI::HideTooltip() { tooltipLayer->Clear(); }

Ref<Element> ToolkitUI::TooltipOf(const Ref<Element>& element) {
  return element ? element->Closest(".tooltip") : nullptr;
}

// Reads the text line by line. A line with a marker becomes a divider, a grade badge or a piece of
// a set, and an unknown marker adds nothing. Short "key: value" lines fill a grid of two columns,
// and the rest is collected as prose. Prose is flushed before anything else is added, which keeps
// the order of the text.
void ToolkitUI::StatGridText(Parent parent, std::string_view text) const {
  if (const Ref<Element> card = TooltipOf(parent); card && text.find(TooltipMarkers::Marker) != text.npos)
    card->AddClass("tooltip-card");
  Prose prose(parent);
  Ref<Element> grid;
  int cells = 0;
  for (const std::string_view line : Split(text, '\n')) {
    if (line.starts_with(TooltipMarkers::Marker)) {
      prose.Flush();
      grid = {};
      TextScanner marker(line);
      if (line == TooltipMarkers::Divider)
        Ignored(Box(parent, "tooltip-divider"));
      else if (marker.Skip(TooltipMarkers::GradePrefix))
        GradeBadge(parent, marker.Rest());
      else if (marker.Skip(TooltipMarkers::SetPiecePrefix))
        SetPiece(parent, marker.Rest());
    } else if (const std::optional<Stat> stat = StatOf(line)) {
      prose.Flush();
      if (!grid) {
        grid = Box(parent, "tooltip-stat-grid");
        Box(grid, "tooltip-stat-column");
        Box(grid, "tooltip-stat-column");
        cells = 0;
      }
      // Fills the columns in turn: the first and third stat go left, the second and fourth right.
      const Ref<Element> cell = Box(grid->Child(cells++ % 2), "tooltip-stat");
      Text(cell, ShortName(stat->key) + ":", "tooltip-stat-key");
      Text(cell, stat->value, "tooltip-stat-value");
    } else if (prose.Add(line)) {
      // Ends the grid, so that later stats open a new one below this text. An empty line straight
      // after a stat is skipped by Add and does not split the grid.
      grid = {};
    }
  }
  prose.Flush();
}

// Unlike StatGridText, gives each stat a row of its own and keeps its full name.
void ToolkitUI::PairedText(Parent parent, std::string_view text) {
  Prose prose(parent);
  for (const std::string_view line : Split(text, '\n')) {
    if (const std::optional<Stat> stat = StatOf(line)) {
      prose.Flush();
      const Ref<Element> pair = Box(parent, "row tooltip-pair");
      Text(pair, stat->key, "tooltip-key dim grow");
      Text(pair, stat->value, "tooltip-value");
    } else {
      prose.Add(line);
    }
  }
  prose.Flush();
}

// Needs a grade that is not empty, in upper case; GradeBadge checks this. An unknown letter counts
// as D, and a second character matters for R and S alone: "S1" gives "item-grade-s-plus", "A1"
// gives "item-grade-a".
std::string ToolkitUI::GradeClass(std::string_view upperGrade) {
  const char letter = std::string_view("ABCRS").find(upperGrade[0]) == upperGrade.npos ? 'D' : upperGrade[0];
  const bool plus = (letter == 'R' || letter == 'S') && upperGrade.size() > 1;
  return Concat("item-grade-", char(ToLower(char32_t(letter))), plus ? "-plus" : "");
}

// Puts the badge into the heading of the card around `content`, not into `content` itself. Outside
// a card with a title it does nothing.
void ToolkitUI::GradeBadge(const Ref<Element>& content, std::string_view grade) {
  const Ref<Element> card = TooltipOf(content);
  const Ref<Element> heading = card ? card->Find(".tooltip-heading") : nullptr;
  const Ref<Element> title = heading ? heading->Find(".title") : nullptr;
  if (!title || grade.empty()) return;

  const std::string upper = ToUpper(grade);
  const Ref<Element> badge = Ignored(heading->Insert(title->Index() + 1, Make<Element>()));
  badge->AddClass("item-grade-badge " + GradeClass(upper));
  Ignored(Text(badge, upper, "item-grade-letter"));
  // The title gives up the free space, so that the badge stands right behind it, and shrinks if it
  // is long. The automatic margin then keeps the close button at the far edge.
  title->RemoveClass("grow");
  title->Set(style::FlexShrink, 1);
  if (const Ref<Element> close = heading->Find(".close")) close->Set(style::MarginLeft, Auto());
}

// Reads "id:state:name", then a tab and a count. "57:1:Boots" with the count "1/2" gives a worn
// piece with both labels. A state that begins with 0 means missing, and any other than 0 or 1 sets
// neither class. Without a valid id or the second colon, no row is added.
void ToolkitUI::SetPiece(Parent parent, std::string_view value) const {
  TextScanner record(value);
  const std::optional<int> itemId = ParseInteger<int>(record.Until(":").value_or(""));
  const std::optional<std::string_view> state = record.Until(":");
  if (!itemId || !state) return;

  const Ref<Element> row = Ignored(Box(parent, "row tooltip-set-piece"));
  const bool missing = state->starts_with('0');
  row->ToggleClass("worn", state->starts_with('1'));
  row->ToggleClass("missing", missing);
  const Ref<ui::Image> icon = Ignored(row->Add<ui::Image>());
  icon->AddClass("tooltip-set-icon");
  if (itemIcon) itemIcon(icon, *itemId);
  if (missing) icon->SetTint(MissingPieceTint);

  const std::optional<std::string_view> name = record.Until("\t");
  if (name) Ignored(Text(row, *name, "grow tooltip-set-name"));
  // Without a tab there is no count, and the rest of the record is the name.
  Ignored(Text(row, record.Rest(), name ? "tooltip-set-count" : "tooltip-set-name"));
}

}  // namespace orvessa
