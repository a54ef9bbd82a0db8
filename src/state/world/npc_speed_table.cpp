/*
 * Parses the text table of NPC base speeds and looks up the speeds for a template id and name.
 * Rows are checked one by one and then sorted, and the lookup relies on that order for both its
 * binary search and the precedence of named rows. The built-in table is loaded at its first use
 * and shared afterwards.
 */
#include "state/world/npc_speed_table.h"

#include <algorithm>

#include "runtime/log.h"
#include "runtime/resources.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"
#include "state/packet_checks.h"

namespace orvessa {

namespace {

constexpr int MaximumRun = 300, MaximumWalk = 250;

// A missing resource gives an empty text and so an empty table. A single bad row discards the
// whole table, since the constructor throws.
NpcSpeedTable LoadBuiltIn() {
  try {
    return NpcSpeedTable(ReadTextResource("Mobile/NpcSpeeds", "txt").value_or(""));
  } catch (const DataError& error) {
    LogException("[NpcSpeeds] The table is unreadable", error);
    return NpcSpeedTable("");
  }
}

}  // namespace

NpcSpeedTable::NpcSpeedTable(std::string_view text) {
  for (const std::string_view raw : Split(text, '\n')) {
    const std::string_view line = Trim(raw);
    if (!line.empty() && line[0] != '#') rows.push_back(ParseRow(line));
  }
  // Names sort in descending order within an id because the empty name is the smallest and must
  // come last. TryGet takes the first row that fits, so a general row placed earlier would hide
  // the named ones.
  std::sort(rows.begin(), rows.end(),
            [](const Row& a, const Row& b) { return a.id != b.id ? a.id < b.id : a.name > b.name; });
}

NpcSpeedTable::Row NpcSpeedTable::ParseRow(std::string_view line) {
  constexpr const char* Rule = "Invalid NPC speed row";
  const auto cells = Split(line, '\t');
  Demand(cells.size() == 3 || cells.size() == 4, Rule);
  // A cell that is not a number becomes -1, which the range checks below refuse.
  const auto number = [&](int cell) { return ParseDigits<std::int32_t>(cells[cell]).value_or(-1); };
  Row row{number(0), {number(1), number(2)}, std::string(cells.size() == 4 ? cells[3] : "")};
  Demand(row.id >= 1 && Between(row.speeds.run, 0, MaximumRun) && Between(row.speeds.walk, 0, MaximumWalk), Rule);
  return row;
}

const NpcSpeedTable& NpcSpeedTable::BuiltIn() {
  static const NpcSpeedTable table = LoadBuiltIn();
  return table;
}

std::optional<NpcSpeeds> NpcSpeedTable::TryGet(std::int32_t templateId, std::string_view serverName) const {
  // Finds the first row of the id. With rows 5 "Wolf" and 5 "", the name Wolf gets the first row
  // and any other name gets the second.
  auto row = std::partition_point(rows.begin(), rows.end(), [&](const Row& r) { return r.id < templateId; });
  for (; row != rows.end() && row->id == templateId; ++row) {
    if (row->name.empty() || row->name == serverName) return row->speeds;
  }
  return std::nullopt;
}

}  // namespace orvessa
