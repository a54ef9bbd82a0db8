/*
 * Turns a server's page into rows that can be shown, and a chosen row back into a request. Decode
 * reads the header, has the text parsed into a tree and lets RowBuilder flatten that tree, noting
 * in the nodes of links and inputs which row they became. Request goes the other way: it checks
 * that the row belongs to this page, puts the inputs into its action with FillIn, and sends the
 * rest as a bypass or a link through Command.
 */
#include "state/messages/npc_dialogue.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/text.h"
#include "state/messages/message_opcodes.h"
#include "state/requests.h"
#include "state/text_parts.h"

namespace orvessa {

namespace {

constexpr std::size_t MaximumRows = 512, MaximumChoices = 64, MaximumVariableLength = 32;
constexpr int MaximumAutoFarmLength = 128;

bool IsAnyOf(std::string_view tag, std::initializer_list<std::string_view> tags) {
  return std::find(tags.begin(), tags.end(), tag) != tags.end();
}

// The name of a variable with which the text begins; empty when there is none.
std::string_view LeadingName(std::string_view text) {
  // A name can't begin with a digit, so FillIn copies "$100" as it stands.
  if (text.empty() || IsAsciiDigit(text[0])) return {};
  const auto end = std::find_if_not(text.begin(), text.end(),
                                    [](char c) { return IsAsciiLetter(c) || IsAsciiDigit(c) || c == '_'; });
  return {text.begin(), end};
}

// Leaves the text untouched when the prefix doesn't match, so several prefixes can be tried in
// turn.
bool SkipNoCase(std::string_view& text, std::string_view prefix) {
  if (!EqualsNoCase(text.substr(0, prefix.size()), prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

bool IsPagePath(std::string_view path) {
  const auto has = [&](std::string_view part) { return path.find(part) != std::string_view::npos; };
  return has(".htm") && !has("..") && !has(":") && !path.starts_with('/') && !path.starts_with('\\');
}

// Flattens the tree of a page into its rows.
class RowBuilder {
 public:
  explicit RowBuilder(NpcDialogue& page) : page(page) {}

  // Text collects in `pending` across inline elements and becomes a row at the next break. The
  // last Flush saves what follows the final break.
  void Build() {
    Visit(page.document);
    Flush();
  }

 private:
  void Visit(NpcHtmlNode& node) {
    if (IsAnyOf(node.tag, {"head", "title", "meta"})) return;
    // Links and inputs are not descended into. AddAction takes the caption from the children
    // itself, so visiting them as well would show it twice.
    if (IsAnyOf(node.tag, {"a", "button"})) return AddAction(node);
    if (IsAnyOf(node.tag, {"edit", "input", "multiedit", "combobox"})) return AddInput(node);
    if (!IsBlank(node.text) || IsAnyOf(node.tag, {"img", "hr"})) page.hasVisibleContent = true;
    pending += node.text;
    Separate(node.tag);
    for (NpcHtmlNode& child : node.children) Visit(child);
    Separate(node.tag);
  }

  void Separate(std::string_view tag) {
    if (IsAnyOf(tag, {"p", "tr", "table", "center", "div", "br", "br1", "hr"})) Flush();
    // Keeps neighbouring cells apart: "Price" and "50" become "Price 50". Surplus blanks vanish in
    // Flush.
    if (IsAnyOf(tag, {"td", "th"})) pending += ' ';
  }

  void AddAction(NpcHtmlNode& node) {
    // The text before the link has to become a row first, or it would appear behind it.
    Flush();
    const std::string &value = node.Attribute("value"), &action = node.Attribute("action");
    std::string label = CollapseWhiteSpace(value.empty() ? node.Caption() : value);
    // A link without a label gets no row, and its node keeps a null pointer.
    if (label.empty()) return;
    node.row = Add({action.empty() ? DialogueRowKind::Text : DialogueRowKind::Action, std::move(label), action});
  }

  void AddInput(NpcHtmlNode& node) {
    Flush();
    const std::string& name = node.Attribute("var");
    if (!NpcDialogue::Variable(name)) return;
    node.row = Add({.kind = DialogueRowKind::Input, .text = name, .variable = name});
    std::string_view initial = node.Attribute("value");
    // The first choice of the list is the initial value here, and a "value" attribute is ignored.
    if (node.tag == "combobox") {
      const auto choices = NonEmptyParts(node.Attribute("list"), ';');
      Demand(choices.size() <= MaximumChoices, "NPC HTML choice limit");
      initial = choices.empty() ? "" : choices[0];
    }
    Demand(IsSingleLine(initial, NpcDialogue::MaximumInputLength), "Invalid NPC input default");
    // When two inputs share a name, both get a row, but the later one sets the initial value.
    page.initialInputs[name] = initial;
  }

  void Flush() {
    std::string text = CollapseWhiteSpace(pending);
    pending.clear();
    if (!text.empty()) Add({DialogueRowKind::Text, std::move(text)});
  }

  const DialogueRow* Add(DialogueRow row) {
    Demand(page.rows.size() < MaximumRows, "NPC dialogue row limit");
    page.hasVisibleContent = true;
    // A deque doesn't move its elements when it grows at the end. The pointers in the nodes and
    // the comparison by address in Request depend on this.
    return &page.rows.emplace_back(std::move(row));
  }

  NpcDialogue& page;
  std::string pending;
};

}  // namespace

Snapshot<NpcDialogue> NpcDialogue::Decode(ByteSpan packet) {
  WireReader reader = BodyOf(packet);
  const int key = PacketKey(packet);
  const auto page = std::make_shared<NpcDialogue>();
  const bool plain = key == MessageOpcode::NpcPage;
  page->isQuestHtml = key == MessageOpcode::QuestPage;
  page->isPremiumHtml = key == MessageOpcode::PremiumPage;
  Demand(plain || page->isQuestHtml || page->isPremiumHtml, "NpcHtmlMessage or Main520 NpcQuestHtmlMessage required");
  page->objectId = reader.D();
  page->html = reader.S(page->isPremiumHtml ? MaximumPremiumPageLength : MaximumPageLength);
  (plain ? page->itemId : page->clientQuestId) = reader.D();
  // Behind the id, a plain page has a reserved number and a size byte, a premium page the reserved
  // number alone, and a quest page nothing. `reserved` is initialised before `size`, which matches
  // the order in the packet.
  const std::int32_t reserved = page->isQuestHtml ? 0 : reader.D(), size = plain ? reader.C() : 0;
  reader.End();
  Demand(page->objectId >= 0 && page->itemId >= 0 && reserved == 0 && size <= 1, "Invalid NPC HTML header");
  page->large = size == 1;
  page->document = ParseNpcHtml(page->html);
  RowBuilder(*page).Build();
  return page;
}

bool NpcDialogue::Variable(std::string_view name) {
  // Holds when the leading name is the whole text: "a-b" fails, as its leading name is "a". An
  // accepted name can therefore be written as "$name" in an action.
  return Between(name.size(), 1, MaximumVariableLength) && LeadingName(name) == name;
}

std::string NpcDialogue::FillIn(std::string_view action, const DialogueInputs& inputs) const {
  std::string filled;
  while (!action.empty()) {
    const std::string_view name = action[0] == '$' ? LeadingName(action.substr(1)) : std::string_view();
    if (name.empty()) {
      filled += action[0];
    } else {
      const auto input = inputs.find(name);
      // The value must be passed in, and the page itself must have an input of that name.
      if (input == inputs.end() || !initialInputs.contains(name))
        throw InvalidOperationError(Concat(L::T("Заполни поле "), name));
      Demand(IsSingleLine(input->second, MaximumInputLength), "Invalid dialogue input");
      // Inserted values are not scanned again, so a "$" typed by the player stays a plain
      // character.
      filled += input->second;
    }
    // Drops the "$" and the name, or just the one byte copied above when the name is empty.
    action.remove_prefix(1 + name.size());
  }
  return filled;
}

Bytes NpcDialogue::Request(const DialogueRow& row, const DialogueInputs& inputs) const {
  const bool own = std::any_of(rows.begin(), rows.end(), [&](const DialogueRow& each) { return &each == &row; });
  if (!own || row.kind != DialogueRowKind::Action) throw InvalidOperationError("Current dialogue action required");
  // With n = 3, "bypass -h buy $n" becomes "bypass -h buy 3" and is sent as "buy 3". The action is
  // trimmed before the inputs go in, so that blanks from an input are kept.
  const std::string filled = FillIn(Trim(row.action), inputs);
  std::string_view action = filled;
  if (SkipNoCase(action, "bypass ")) {
    action = TrimStart(action);  // trailing blanks, left by an empty input, stay
    SkipNoCase(action, "-h ");
    return Command(MessageRequestOpcode::Bypass, action);
  }
  if (!SkipNoCase(action, "link ")) throw NotSupportedError(L::T("Это действие пока недоступно"));
  // The path is checked after the inputs are filled in, so their text falls under the same rules.
  Demand(IsPagePath(Trim(action)), "Invalid dialogue link");
  return Command(MessageRequestOpcode::Link, Trim(action));
}

Bytes NpcDialogue::Command(int opcode, std::string_view value) {
  Demand(!IsBlank(value) && IsSingleLine(value, WireWriter::MaxStringLength), "Invalid dialogue action");
  return BeginRequest(opcode).S(value).Bytes();
}

Bytes NpcDialogue::AutoFarmCommand(std::string_view command) {
  // Unlike the prefixes in Request, this one is compared with case, and the blank behind the word
  // is required.
  if (!command.starts_with("autofarm ") || !IsSingleLine(command, MaximumAutoFarmLength)) {
    throw ArgumentError("Only single-line autofarm commands are allowed", "command");
  }
  return Command(MessageRequestOpcode::Bypass, command);
}

}  // namespace orvessa
