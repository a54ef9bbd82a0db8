#include "windows/chat/chat_log.h"

#include <algorithm>

#include "engine/draw/fonts.h"
#include "engine/engine.h"
#include "measure/game_performance.h"
#include "runtime/numbers.h"
#include "runtime/text_scanner.h"
#include "ui/presses/presses.h"
#include "windows/chat/chat_rules.h"
#include "windows/frame/game_window.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr float ChatTapSlop = 10, FollowSlack = 3;
constexpr float SpaceEm = 0.28f, IconEm = 1.15f, SmallestFont = 8;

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
  On<PointerDown>([this](PointerDown& event) { pressedAt = event.position; }, Phase::TrickleDown);
  Content()->On<GeometryChanged>([this] { Restore(); });
  Viewport()->On<GeometryChanged>([this] { Restore(); });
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
  if (revision == stored && names == known) return;
  const auto scope = GamePerformance::Measure("UI.Chat.Refresh");
  revision = stored;
  names = known;
  held = true;
  const Ref<Element> last = rows.empty() ? nullptr : rows.back().element;
  const float place = last ? last->LayoutRect().y - Scroll().y : 0;
  FollowStore();
  Next([this, last, place] {
    Restore();
    if (last && std::abs(last->LayoutRect().y - Scroll().y - place) > ChatTapSlop)
      movedAt = Engine::Current().frame.now;
  });
}

// Relies on the store, which adds lines only at its end.
void ChatLog::FollowStore() {
  std::vector<const Snapshot<ChatMessage>*> wanted;
  for (const Snapshot<ChatMessage>& line : slot.client.stores.chat.Messages()) {
    if (MatchesChat(*line, options.type)) wanted.push_back(&line);
  }
  if (wanted.size() > options.rows) wanted.erase(wanted.begin(), wanted.end() - std::ptrdiff_t(options.rows));

  auto next = wanted.begin();
  std::erase_if(rows, [&](const Row& row) {
    if (next != wanted.end() && **next == row.line) return ++next, false;
    row.element->Remove();
    return true;
  });
  if (rows.empty() && !wanted.empty()) Clear();  // removes the demo lines

  for (std::size_t i = 0; i < wanted.size(); ++i) {
    const std::string& text = slot.messages.MessageText(**wanted[i]);
    if (i == rows.size()) {
      rows.push_back({*wanted[i], text, AddLine(*wanted[i], text)});
    } else if (rows[i].text != text) {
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
    element->On<Click>([this, name = std::string(WithoutArrow(line->name))](Click& event) {
      // Sooner after the lines have moved, the press was aimed at their old places.
      const bool aimed = Engine::Current().frame.now - GreatestPressAge() >= movedAt + ReactionSeconds;
      if (aimed && glm::distance(event.position, pressedAt) <= ChatTapSlop) options.chooseName(name);
    });
  }
  return element;
}

// Adds the text word by word, so that the line can wrap around its icons.
void ChatLog::FillIconLine(const Ref<Element>& row, std::string_view text) {
  row->On<StylesResolved>([row] { SizeIcons(row); });
  TextScanner rest(text);
  while (const auto words = rest.Until(GameWindowLabels::ItemMarkerOpen)) {
    AddWords(row, *words);
    const auto id = rest.Until(GameWindowLabels::ItemMarkerClose);
    if (!id) return;
    if (const int itemId = ParseInteger<int>(*id).value_or(0); itemId > 0)
      slot.items.Picture(row, itemId, "chat-item-icon");
  }
  AddWords(row, rest.Rest());
}

// Returns the offset that shows the newest line; one that does not fit is shown from its beginning.
float ChatLog::Newest() const {
  return rows.empty() ? Limit().y : std::min(Limit().y, rows.back().element->LayoutRect().y);
}

void ChatLog::Save() {
  // A limit that is new since Restore means that lines have moved, not the player: Restore is about to be called.
  if (held || !IsVisible() || Limit().y != restoredLimit) return;
  const float top = Scroll().y;
  const auto first = std::ranges::find_if(
      rows, [top](const Row& row) { return row.element->LayoutRect().y + row.element->LayoutRect().height > top; });
  // A player in the middle of a long line continues reading there.
  const bool follows = std::abs(top - Newest()) <= FollowSlack || top >= Limit().y - FollowSlack;
  viewport = {.follow = follows, .offset = top};
  if (first == rows.end()) return;
  viewport.anchor = first->line;
  viewport.anchorOffset = first->element->LayoutRect().y - top;
}

// While the log shows the newest line, the line at its upper edge may be cut through. Returns how much has to be left
// out at the top to hide the cut line of text.
float ChatLog::CutLine(float height) {
  const float top = Content()->LayoutRect().height - height;
  const auto cut = std::ranges::find_if(rows, [top](const Row& row) { return row.element->LayoutRect().MaxY() > top; });
  const bool showsEnd = viewport.follow && cut != rows.end() && rows.back().element->LayoutRect().y >= top;
  if (!showsEnd || top <= 0) return 0;
  const ui::Element& row = *cut->element;
  const int pixels = RoundTo<int>(row.Resolved(style::FontSize) * PanelScale());
  const float line = float(Engine::Current().fonts.Line(*row.ResolvedStyle().font, pixels).height) / PanelScale();
  const Rect text = row.ContentRect();
  const float hidden = top - row.LayoutRect().y - text.y;
  if (hidden <= 0) return 0;
  return std::min(std::ceil(hidden / line - 0.1f) * line, text.height) - hidden;
}

void ChatLog::Restore() {
  const float shown = Viewport()->LayoutRect().height;
  if (!(shown > 0)) return;
  if (const float cut = CutLine(shown + leftOut); std::abs(cut - leftOut) > 0.5f) {
    leftOut = std::max(0.f, cut);
    Viewport()->Set(style::MarginTop, leftOut);  // the new height calls Restore again
  }
  const auto anchor = std::ranges::find(rows, viewport.anchor, &Row::line);
  float target = anchor == rows.end() ? viewport.offset : anchor->element->LayoutRect().y - viewport.anchorOffset;
  // The first line in view may be the newest line itself, read to its end.
  const bool newer = rows.empty() || viewport.anchor != rows.back().line;
  target = viewport.follow && newer ? Newest() : Clamp(target, 0, Limit().y);
  held = true;
  // Does not scroll a view that is in place already: a finger may be dragging it.
  if (std::abs(target - Scroll().y) >= 1) ScrollTo({0, target});
  held = false;
  restoredLimit = Limit().y;
}

}  // namespace orvessa
