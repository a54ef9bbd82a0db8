/*
 * Shows the stored lines of one chat type as a scrolling list and keeps the player's place in it.
 * While the log is visible, Refresh looks for a new revision or new names and has FollowStore add,
 * replace and drop rows. That moves the layout, so Save notes the place when the player scrolls,
 * and Restore brings it back once the layout has changed. `held` and `restoredLimit` keep Save
 * from taking moved lines for a scroll by the player.
 */
#include "windows/chat/chat_log.h"

#include <algorithm>

#include "measure/game_performance.h"
#include "runtime/numbers.h"
#include "runtime/text_scanner.h"
#include "windows/chat/chat_rules.h"
#include "windows/frame/game_window.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr float ChatTapSlop = 10, FollowSlack = 3;
constexpr float SpaceEm = 0.28f, IconEm = 1.15f, SmallestFont = 8;

// A space becomes a class on the label before it. "buy " ahead of an icon splits into "buy" and an
// empty word: the empty one adds no label but marks "buy" as spaced. The first word of a stretch
// never adds a space.
void AddWords(const Ref<Element>& row, std::string_view stretch) {
  bool first = true;
  for (const std::string_view word : Split(stretch, ' ')) {
    const Ref<Label> before = RefAs<Label>(row->Child(row->Count() - 1));
    if (!std::exchange(first, false) && before) before->AddClass("chat-word-spaced");
    if (!word.empty()) ToolkitUI::Ignored(ToolkitUI::Text(row, word, "chat-word"));
  }
}

// Follows the size of the font, which a skin may choose.
void SizeIcons(const Ref<Element>& row) {
  // A font of 16 gives icons of 18 and spaces of 4.48; below 8 it counts as 8.
  const float font = std::max(SmallestFont, row->Resolved(style::FontSize)), size = RoundEven(font * IconEm);
  for (const Ref<Element>& icon : row->FindAll(".chat-item-icon"))
    icon->Set(style::Width, size).Set(style::Height, size);
  for (const Ref<Element>& word : row->FindAll(".chat-word-spaced")) word->Set(style::MarginRight, font * SpaceEm);
}

}  // namespace

ChatLog::ChatLog(WindowSlot& slot, ChatViewport& viewport, ChatLogOptions logOptions)
    : slot(slot), viewport(viewport), options(std::move(logOptions)) {
  AddClass("chat-scroll");
  OnScroll([this](Vec2) { Save(); });
  // Noted on the way down, before a line inside can handle the press; AddLine compares the click
  // with it.
  On<PointerDown>([this](PointerDown& event) { pressedAt = event.position; }, Phase::TrickleDown);
  Content()->On<GeometryChanged>([this] { Restore(); });
  Viewport()->On<GeometryChanged>([this] { Restore(); });
  // A hidden log does no work and catches up by the revision when it is visible again.
  Every(0, [this] {
    if (IsVisible()) Refresh();
  });
  Refresh();
  if (!rows.empty()) return;
  for (const std::string& text : options.demoLines)
    ToolkitUI::Ignored(ToolkitUI::Text(Content(), text, "chat-line hud-demo"));
}

void ChatLog::Refresh() {
  const std::int64_t stored = slot.client.stores.chat.Revision();
  const MessageTexts::NamesKey known = slot.messages.Names();
  // The names matter too: the text of a stored line can change when a name becomes known, without
  // a new revision.
  if (revision == stored && names == known) return;
  const auto scope = GamePerformance::Measure("UI.Chat.Refresh");
  revision = stored;
  names = known;
  // From here until Restore, scroll events may come from the changed rows and must not be saved.
  held = true;
  FollowStore();
  // Restore has to run even if the new rows leave the geometry as it was, or `held` would stay
  // set.
  Next([this] { Restore(); });
}

// Relies on the store, which only adds lines at its end and drops them at its start.
void ChatLog::FollowStore() {
  std::vector<const Snapshot<ChatMessage>*> wanted;
  for (const Snapshot<ChatMessage>& line : slot.client.stores.chat.Messages()) {
    if (MatchesChat(*line, options.type)) wanted.push_back(&line);
  }
  // Keeps the newest: of 45 matching lines with 40 rows, the first 5 go.
  if (wanted.size() > options.rows) wanted.erase(wanted.begin(), wanted.end() - std::ptrdiff_t(options.rows));

  // Rows before the first wanted line have dropped out. With rows 1 2 3 and wanted 2 3 4, row 1
  // goes and the loop below adds 4. If no row matches, all are removed.
  const auto kept = wanted.empty() ? rows.end() : std::ranges::find(rows, *wanted.front(), &Row::line);
  for (auto row = rows.begin(); row != kept; ++row) row->element->Remove();
  rows.erase(rows.begin(), kept);
  if (rows.empty() && !wanted.empty()) Clear();  // removes the demo lines

  for (std::size_t i = 0; i < wanted.size(); ++i) {
    const std::string& text = slot.messages.MessageText(**wanted[i]);
    if (i == rows.size()) {
      rows.push_back({*wanted[i], text, AddLine(*wanted[i], text)});
    } else if (rows[i].text != text) {
      // AddLine appends at the end, so the replacement has to move back to its index, or the rows
      // and the elements would no longer run in the same order.
      rows[i].element->Remove();
      rows[i] = {*wanted[i], text, AddLine(*wanted[i], text)};
      rows[i].element->MoveTo(int(i));
    }
  }
  const Snapshot<ChatMessage> unread = options.firstUnread ? options.firstUnread() : nullptr;
  for (const Row& row : rows) row.element->ToggleClass("chat-unread-start", row.line == unread);
}

Ref<Element> ChatLog::AddLine(const Snapshot<ChatMessage>& line, const std::string& text) {
  const bool plain = text.find(GameWindowLabels::ItemMarkerOpen) == text.npos;
  const Ref<Element> element = plain ? Ref<Element>(ToolkitUI::Text(Content(), text, "chat-line"))
                                     : ToolkitUI::Box(Content(), "row wrap chat-line");
  if (!plain) FillIconLine(element, text);
  element->Set(style::TextColor, slot.messages.ChatColor(*line));
  if (options.chooseName && line->playerSpeaker && !line->name.empty()) {
    // The name is copied, since the handler outlives this call. A click that ends farther than
    // ChatTapSlop from its press was a drag and chooses nobody.
    element->On<Click>([this, name = std::string(WithoutArrow(line->name))](Click& event) {
      if (glm::distance(event.position, pressedAt) <= ChatTapSlop) options.chooseName(name);
    });
  }
  return element;
}

// Adds the text word by word, so that the line can wrap around its icons.
void ChatLog::FillIconLine(const Ref<Element>& row, std::string_view text) {
  // The size of the font is known only once the styles are resolved.
  row->On<StylesResolved>([row] { SizeIcons(row); });
  TextScanner rest(text);
  while (const auto words = rest.Until(GameWindowLabels::ItemMarkerOpen)) {
    AddWords(row, *words);
    const auto id = rest.Until(GameWindowLabels::ItemMarkerClose);
    // After a marker that is not closed, nothing more is added. An id that is no positive number
    // only leaves out its icon.
    if (!id) return;
    if (const int itemId = ParseInteger<int>(*id).value_or(0); itemId > 0)
      slot.items.Picture(row, itemId, "chat-item-icon");
  }
  AddWords(row, rest.Rest());
}

void ChatLog::Save() {
  // A limit that is new since Restore means that lines have moved, not the player: Restore is about to be called.
  if (held || !IsVisible() || Limit().y != restoredLimit) return;
  const float top = Scroll().y;
  // Within 3 of the end counts as being there: with a limit of 500, a place of 498 goes on
  // following new lines.
  viewport = {.follow = top >= Limit().y - FollowSlack, .offset = top};
  // The anchor is the first row that is at least partly in view. A row at 90 with the view at 100
  // gives an offset of -10; if lines above it go and it moves to 60, Restore scrolls to 70, and
  // the same part is cut off.
  const auto first =
      std::ranges::find_if(rows, [top](const Row& row) { return row.element->LayoutRect().MaxY() > top; });
  if (first == rows.end()) return;
  viewport.anchor = first->line;
  viewport.anchorOffset = first->element->LayoutRect().y - top;
}

void ChatLog::Restore() {
  // Before the layout there is no place to restore. `held` stays as it is, and the next change of
  // geometry calls again.
  if (!(Viewport()->LayoutRect().height > 0)) return;
  const auto anchor = std::ranges::find(rows, viewport.anchor, &Row::line);
  // If the anchor's row is gone, the plain offset has to do; following the end overrides both.
  float target = anchor == rows.end() ? viewport.offset : anchor->element->LayoutRect().y - viewport.anchorOffset;
  target = viewport.follow ? Limit().y : Clamp(target, 0, Limit().y);
  held = true;
  // Does not scroll a view that is in place already: a finger may be dragging it.
  if (std::abs(target - Scroll().y) >= 1) ScrollTo({0, target});
  // Released only after ScrollTo, so that a Save called from within it returns at once.
  held = false;
  restoredLimit = Limit().y;
}

}  // namespace orvessa
