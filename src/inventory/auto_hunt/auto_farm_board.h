#pragma once

#include <string>
#include <string_view>

#include "inventory/auto_hunt/auto_farm_rule.h"
#include "runtime/bytes.h"
#include "state/inventory/automation.h"

// The server has no packet for the rules of auto-hunt: it answers each command with a page of its bulletin board.
namespace orvessa {

struct AutoFarmPage {
  std::int32_t classId = 0, skillId = 0;
  AutoFarmServerRule rule;
  bool canParty = false;
  bool rejected = false;  // the page says that values were not saved
};

struct AutoFarmBoardParser {
  // Returns nullopt for a page that does not show a complete rule.
  static std::optional<AutoFarmPage> TryParse(std::string_view html);
};

// Joins the pieces of a page.
class BoardText {
 public:
  static constexpr int LongestPage = 40000;

  // Returns nullopt for another packet, and for an unreadable one.
  static std::optional<std::string> PieceOf(ByteSpan packet);
  // Returns the page as far as it has been received.
  const std::string& Add(std::string_view piece);

 private:
  std::string page;
};

}  // namespace orvessa
