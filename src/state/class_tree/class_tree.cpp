/*
 * Extracts the offer of a class change from a marked comment in an HTML page, and builds the
 * commands that answer it. TryRead recognises the packet and hands its text to Parse, which cuts
 * the comment into fields, checks them and fills a ClassTreeOffer. A missing marker or a malformed
 * field gives an empty result, never half an offer. Open and Take are independent of that state
 * and do not check whether a class was offered.
 */
#include "state/class_tree/class_tree.h"

#include <algorithm>

#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "state/messages/message_opcodes.h"

namespace orvessa {
namespace {

constexpr int PageLength = 16384, SmallestPage = 7;
constexpr std::string_view MarkerEnd = "-->", NoParent = "-1";

std::int32_t Number(std::string_view text, std::int32_t maximum) {
  const auto value = ParseDigits<std::int32_t>(Trim(text));
  Demand(value && *value <= maximum, "Class tree value out of range");
  return *value;
}

std::int32_t ClassId(std::string_view text) { return Number(text, ClassTree::MaximumClassId); }

// Turns "12:5" into class 12 with parent 5, and "12:-1" into class 12 without a parent. The latter
// is matched as text before any number is parsed.
ClassTreeNode ReadNode(std::string_view text) {
  const std::size_t colon = text.find(':');
  Demand(colon != text.npos && colon > 0, "Invalid class tree node");
  const std::string_view parent = text.substr(colon + 1);
  return {ClassId(text.substr(0, colon)), parent == NoParent ? -1 : ClassId(parent)};
}

// Drops empty entries, so "4,,7," gives 4 and 7, and an empty list gives none. The views point
// into the given text.
std::vector<std::string_view> Entries(std::string_view list) {
  std::vector<std::string_view> entries = Split(list, ',');
  std::erase(entries, "");
  return entries;
}

Bytes CommandRequest(std::string_view command) { return BeginRequest(MessageRequestOpcode::Bypass).S(command).Bytes(); }

}  // namespace

bool ClassTreeOffer::CanTransfer(std::int32_t id) const { return std::ranges::count(available, id) > 0; }

// Returns -1 both for a class without a parent and for one that is not in the tree.
std::int32_t ClassTreeOffer::ParentOf(std::int32_t id) const {
  const auto found = std::ranges::find(nodes, id, &ClassTreeNode::id);
  return found == nodes.end() ? -1 : found->parent;
}

bool ClassTree::TryRead(ByteSpan packet, std::optional<ClassTreeOffer>& offer) {
  // Comes first, so that a packet of another kind also clears an earlier offer.
  offer.reset();
  if (packet.size() < SmallestPage || packet.front() != TutorialShowHtml) return false;
  WireReader reader(packet);
  reader.Skip(5);
  offer = Parse(reader.S(PageLength));
  return true;
}

std::optional<ClassTreeOffer> ClassTree::Parse(std::string_view html) try {
  const std::size_t marker = html.find(Marker), end = html.find(MarkerEnd, std::min(marker, html.size()));
  if (marker == html.npos || end == html.npos) return std::nullopt;
  const std::size_t first = marker + Marker.size();
  const std::vector<std::string_view> fields = Split(html.substr(first, end - std::min(first, end)), '|');
  // For "4|40|5,6|4:-1,5:4|1000|x|76" the current class is 4, the level 40, the choices 5 and 6,
  // the cost "1000" and the next level 76. Field 5 is not read, but it must be there for the last
  // index to fit.
  constexpr int Current = 0, Level = 1, Available = 2, Nodes = 3, Cost = 4, NextLevel = 6;
  if (fields.size() <= NextLevel) return std::nullopt;

  ClassTreeOffer offer{.current = ClassId(fields[Current]),
                       .level = Number(fields[Level], MaximumLevel),
                       .nextLevel = Number(fields[NextLevel], MaximumLevel),
                       .cost = std::string(Trim(fields[Cost]))};
  for (const std::string_view entry : Entries(fields[Available])) offer.available.push_back(ClassId(entry));
  const std::vector<std::string_view> nodes = Entries(fields[Nodes]);
  Demand(nodes.size() <= MaximumNodes, "Invalid class tree node");
  for (const std::string_view entry : nodes) offer.nodes.push_back(ReadNode(entry));
  // The emptiness test must come first, since front() needs an element.
  Demand(!offer.nodes.empty() && offer.nodes.front().id == offer.current,
         "Class tree must start with the current class");
  return offer;
} catch (const DataError&) {
  return std::nullopt;
}

Bytes ClassTree::Open() { return CommandRequest(Concat(Command, " open")); }

Bytes ClassTree::Take(std::int32_t classId) {
  // An id out of range is moved to the nearest limit: 250 is sent as 200.
  return CommandRequest(Concat(Command, " take ", std::clamp(classId, 0, MaximumClassId)));
}

}  // namespace orvessa
