/*
 * Form packets of the server become TavrinForm values, and the commands of a form become requests.
 * TryRead picks the packet by its key and hands a form to FormReader, which reads the head, the
 * tabs and then the nodes from one shared WireReader, so the order of the reads is the wire
 * format. Broken limits throw instead of yielding half a form. On the way back, Expand fills in a
 * command template and Command wraps the finished line for sending.
 */
#include "state/messages/tavrin_ui_protocol.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "runtime/text.h"
#include "state/messages/message_opcodes.h"
#include "state/requests.h"

namespace orvessa {
namespace {

using Protocol = TavrinUiProtocol;

constexpr int OpcodeBytes = 3, LongestId = 32, LongestKey = 64;

// Length in bytes of the letters, digits and underscores at the start of `text`.
std::size_t NameLength(std::string_view text) {
  for (std::size_t next = 0; next < text.size();) {
    const std::size_t at = next;
    // NextCodePoint moves `next` past the sign, so `at` keeps the offset where the name ends if
    // the sign does not belong to it.
    const char32_t sign = NextCodePoint(text, next);
    if (!IsLetter(sign) && !IsDigit(sign) && sign != '_') return at;
  }
  return text.size();
}

class FormReader {
 public:
  explicit FormReader(WireReader& reader) : reader(reader) {}

  TavrinForm ReadForm() {
    // The version comes first, because the layout of everything after it depends on it.
    if (const int version = reader.C(); version != Protocol::Version)
      throw DataError(Concat("Unsupported TAVRIN_UI version ", version));
    const int flags = reader.C();
    TavrinForm form{.opens = (flags & Protocol::FlagOpen) != 0,
                    .resetScroll = (flags & Protocol::FlagResetScroll) != 0};
    form.id = reader.S(LongestId);
    form.revision = reader.D();
    form.large = reader.C() == Protocol::LayoutLarge;
    form.owner = reader.D();
    form.title = Text();
    form.statusKind = TavrinStatus(reader.C());
    form.statusText = Text();
    Demand(!form.id.empty(), "TAVRIN_UI form without id");
    // The limit is checked before the first tab is read. The braces evaluate from left to right,
    // which gives the wire order id, caption, command.
    for (int left = AtMost(reader.C(), Protocol::MaximumTabs, "Too many TAVRIN_UI tabs"); left > 0; --left)
      form.tabs.push_back({reader.S(LongestId), Text(), Command()});
    form.activeTab = reader.S(LongestId);
    for (int left = AtMost(reader.H(), Protocol::MaximumNodes, "Too many TAVRIN_UI nodes"); left > 0; --left)
      ReadNodeInto(form.nodes);
    reader.End();
    return form;
  }

 private:
  static int AtMost(int count, int limit, const char* rule) {
    Demand(count <= limit, rule);
    return count;
  }
  std::string Text() { return reader.S(Protocol::MaximumText); }
  std::string Command() { return reader.S(Protocol::MaximumCommand); }
  bool Disabled() { return (reader.C() & Protocol::NodeDisabled) != 0; }

  // Reads one node, and skips fields that a newer server has added at its end.
  void ReadNodeInto(std::vector<TavrinNode>& nodes) {
    TavrinNode node{.kind = TavrinNodeKind(reader.C())};
    // The position is taken after the length field, so the length covers the body alone.
    const int length = reader.H(), end = reader.Position() + length;
    Demand(length <= reader.Remaining(), "Truncated TAVRIN_UI node");
    // A node of unknown kind is dropped with none of its body read, and the skip below then passes
    // over all of it. With a length of 10, a known body that takes 7 bytes leaves 3 to skip.
    if (ReadBody(node)) nodes.push_back(std::move(node));
    // This must come before the skip, whose distance would be negative after an overrun.
    Demand(reader.Position() <= end, "TAVRIN_UI node overruns its length");
    reader.Skip(end - reader.Position());
  }

  // Returns false for an unknown kind, without touching the reader. The enumeration has a fixed
  // underlying type, so any byte may be held in `kind` and reach the default case.
  bool ReadBody(TavrinNode& node) {
    switch (node.kind) {
      case TavrinNodeKind::Header: node.text = Text(); break;
      // A key-value node is a label followed by the same fields as a text node.
      case TavrinNodeKind::KeyValue: node.label = Text(); [[fallthrough]];
      case TavrinNodeKind::Text:
        node.text = Text();
        node.tone = TavrinTone(reader.C());
        break;
      case TavrinNodeKind::Separator: break;
      case TavrinNodeKind::Toggle: ReadToggle(node); break;
      case TavrinNodeKind::Choice: ReadChoice(node); break;
      case TavrinNodeKind::Number: ReadNumber(node); break;
      case TavrinNodeKind::Input: ReadInput(node); break;
      // A single button has no count on the wire, unlike a row of them.
      case TavrinNodeKind::Button: ReadActions(node, 1); break;
      case TavrinNodeKind::ButtonRow:
        ReadActions(node, AtMost(reader.C(), Protocol::MaximumActions, "Too many TAVRIN_UI buttons"));
        break;
      case TavrinNodeKind::ListRow: ReadListRow(node); break;
      case TavrinNodeKind::Pager:
        node.page = reader.H();
        node.pages = reader.H();
        node.command = Command();
        break;
      case TavrinNodeKind::Table: ReadTable(node); break;
      case TavrinNodeKind::Timer:
        node.label = Text();
        node.seconds = std::max(0, reader.D());
        node.doneText = Text();
        break;
      default: return false;
    }
    return true;
  }

  // Toggles, choices and numbers begin with these three fields, so a change here shifts the layout
  // of all three.
  void ReadControlHead(TavrinNode& node) {
    node.key = reader.S(LongestKey);
    node.label = Text();
    node.hint = Text();
  }

  void ReadToggle(TavrinNode& node) {
    ReadControlHead(node);
    node.value = reader.C() != 0;
    node.commandOn = Command();
    node.commandOff = Command();
    node.disabled = Disabled();
  }

  void ReadChoice(TavrinNode& node) {
    ReadControlHead(node);
    for (int left = AtMost(reader.C(), Protocol::MaximumOptions, "Too many TAVRIN_UI options"); left > 0; --left)
      node.options.push_back({Text(), Text()});
    node.selected = Text();
    node.command = Command();
    node.style = TavrinChoiceStyle(reader.C());
    node.disabled = Disabled();
  }

  void ReadNumber(TavrinNode& node) {
    ReadControlHead(node);
    node.minimum = reader.D();
    node.maximum = reader.D();
    // A step of 0 or less becomes 1, since Snap divides by it.
    node.step = std::max(1, reader.D());
    node.number = reader.D();
    node.suffix = reader.S(LongestKey);
    node.command = Command();
    node.commandDec = Command();
    node.commandInc = Command();
    node.disabled = Disabled();
    Demand(node.minimum <= node.maximum, "Invalid TAVRIN_UI number range");
  }

  void ReadInput(TavrinNode& node) {
    node.variable = reader.S(LongestId);
    node.label = Text();
    node.placeholder = Text();
    node.text = Text();
    // A length of 0 becomes 1, so the field accepts at least one character.
    node.maxLength = Clamp(reader.H(), 1, Protocol::MaximumText);
    node.numeric = reader.C() != 0;
    // Expand finds a variable by the longest run of name characters after the "$", so a name with
    // any other sign could not be matched.
    Demand(Protocol::IsVariable(node.variable), "Invalid TAVRIN_UI input variable");
  }

  void ReadActions(TavrinNode& node, int count) {
    for (int i = 0; i < count; ++i) {
      node.actions.push_back(
          {Text(), Command(), TavrinButtonStyle(reader.C()), Text(), (reader.C() & Protocol::ButtonClose) != 0});
    }
  }

  void ReadListRow(TavrinNode& node) {
    node.iconItemId = reader.D();
    node.label = Text();
    node.hint = Text();
    node.tone = TavrinTone(reader.C());
    // The action of a list row has no question and no close flag on the wire, so those two keep
    // their defaults.
    node.actions.push_back({Text(), Command(), TavrinButtonStyle(reader.C())});
  }

  void ReadTable(TavrinNode& node) {
    const int columns = reader.C();
    Demand(Between(columns, 1, Protocol::MaximumColumns), "Invalid TAVRIN_UI table columns");
    for (int i = 0; i < columns; ++i)
      node.columns.push_back({Text(), std::max(1, reader.C()), TavrinAlign(reader.C())});
    node.rows.resize(AtMost(reader.H(), Protocol::MaximumRows, "Too many TAVRIN_UI table rows"));
    for (TavrinTableRow& row : node.rows) {
      // Rows carry no cell count of their own. Each has exactly one cell per column, which keeps
      // the table rectangular.
      for (int i = 0; i < columns; ++i) row.cells.push_back(Text());
      row.command = Command();
      row.tone = TavrinTone(reader.C());
    }
  }

  WireReader& reader;
};

}  // namespace

std::int32_t TavrinNode::Snap(float wanted) const {
  // With minimum 10 and step 5, a wanted 22.5 is 2.5 steps, which rounds to the even 2 and gives
  // 20; 23 is 2.6 steps and gives 25.
  const double steps = RoundEven(double((wanted - float(minimum)) / float(step)));
  // The product is a double, so a far-off value is clamped before it is converted to an integer.
  // The clamp has the last word: with maximum 24, the 25 above becomes 24.
  return TruncateTo<std::int32_t>(Clamp(minimum + step * steps, minimum, maximum));
}

Bytes TavrinUiProtocol::Hello(std::string_view clientBuild) {
  return BeginRequest(MessageRequestOpcode::Hello)
      .C(Version)
      .D(Capabilities)
      .S(Cut16(clientBuild, ClientBuildLength))
      .Bytes();
}

Bytes TavrinUiProtocol::Command(std::string_view command) {
  return BeginRequest(MessageRequestOpcode::Bypass).S(command).Bytes();
}

std::optional<std::variant<TavrinForm, TavrinUiProtocol::Closed>> TavrinUiProtocol::TryRead(ByteSpan packet) {
  const int key = PacketKey(packet);
  if (key != ServerFormOpcode::Form && key != ServerFormOpcode::Closed) return std::nullopt;
  // The limit leaves out the opcodes, so the largest packet accepted has 16387 bytes.
  Demand(packet.size() <= OpcodeBytes + MaximumPacket, "TAVRIN_UI packet too large");
  WireReader reader = BodyOf(packet);
  if (key == ServerFormOpcode::Form) return FormReader(reader).ReadForm();
  Closed closed{reader.S(LongestKey)};
  reader.End();
  return closed;
}

// The name must consist of name characters to its end: "a_1" passes, but "a-1" stops after one
// byte and fails.
bool TavrinUiProtocol::IsVariable(std::string_view name) { return !name.empty() && NameLength(name) == name.size(); }

std::optional<std::string> TavrinUiProtocol::Expand(std::string_view command, std::string_view value,
                                                    const Inputs& inputs) {
  const std::string valued = Replace(Replace(command, "{v}", value), "{page}", value);
  std::string text;
  for (std::string_view rest = valued; !rest.empty();) {
    // The longest name wins: "$ab" looks up "ab" and not "a". A "$" without a name after it has
    // length 0 and is copied like any other byte.
    const std::size_t length = rest[0] == '$' ? NameLength(rest.substr(1)) : 0;
    if (length == 0) {
      text += rest[0];
    } else if (const auto input = inputs.find(rest.substr(1, length)); input != inputs.end()) {
      text += Trim(input->second);
    }
    rest.remove_prefix(1 + length);
  }
  const std::string_view line = Trim(text);
  // The length and the line breaks are checked on the finished text, because the inputs can add
  // both.
  return !line.empty() && IsSingleLine(line, MaximumCommand) ? std::optional(std::string(line)) : std::nullopt;
}

}  // namespace orvessa
