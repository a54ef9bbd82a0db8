#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/collections.h"
#include "state/messages/npc_html.h"

namespace orvessa {

enum class DialogueRowKind : std::int32_t { Text, Action, Input };

// A paragraph, a link or button, or an input of a page. Rows are told apart by their address.
struct DialogueRow {
  DialogueRowKind kind = DialogueRowKind::Text;
  std::string text{};
  std::string action{};    // of a link or button, as the page wrote it
  std::string variable{};  // of an input
};

using DialogueInputs = std::map<std::string, std::string, std::less<>>;  // by variable

// One page that the server shows to the player. It never changes, and its rows live as long as it does.
class NpcDialogue {
 public:
  static constexpr int MaximumPageLength = 8192, MaximumPremiumPageLength = 17200;
  static constexpr int MaximumInputLength = 128;

  NpcDialogue() = default;
  NpcDialogue(const NpcDialogue&) = delete;
  NpcDialogue& operator=(const NpcDialogue&) = delete;

  // Decodes an NPC page, a quest page or a premium page.
  static Snapshot<NpcDialogue> Decode(ByteSpan packet);
  // Returns whether `name` is a valid name of an input.
  static bool Variable(std::string_view name);

  // Returns the request for choosing this row of this page. Each "$name" in its action is replaced by that input.
  Bytes Request(const DialogueRow& row, const DialogueInputs& inputs = {}) const;
  // Returns a request that consists of one line of text.
  static Bytes Command(int opcode, std::string_view value);
  static Bytes AutoFarmCommand(std::string_view command);

  std::int32_t objectId = 0, itemId = 0, clientQuestId = 0;
  bool large = false, isQuestHtml = false, isPremiumHtml = false;
  std::string html;  // unchanged, as received
  NpcHtmlNode document;
  std::deque<DialogueRow> rows;
  DialogueInputs initialInputs;
  bool hasVisibleContent = false;

 private:
  std::string FillIn(std::string_view action, const DialogueInputs& inputs) const;
};

}  // namespace orvessa
