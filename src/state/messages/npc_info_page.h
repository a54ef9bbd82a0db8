#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

enum class NpcInfoSection { Stats, Drop, Spoil, Skills, Aggro, Effects };

enum class NpcInfoRowKind { Title, StatPair, BaseStat, DropGroup, Drop, Skill, Effect, AggroHeader, Aggro, Empty };

// One row of the page. Fields that its kind does not use are empty.
struct NpcInfoRow {
  NpcInfoRowKind kind = NpcInfoRowKind::Title;
  std::string text, text2, value, value2;
  std::int32_t id = 0, level = 0;
  std::optional<double> chance;  // in percent
  std::string color;             // six hexadecimal digits

  bool operator==(const NpcInfoRow&) const = default;
};

// The server's report about a monster. It arrives as an ordinary page, and is recognised by its fixed markup.
struct NpcInfoPage {
  static constexpr std::string_view Command = "user_npc_info";
  static constexpr std::string_view SectionKeys[] = {"stats", "drop", "spoil", "skills", "aggr", "effects"};
  static constexpr int SectionCount = std::size(SectionKeys), LastPage = 999;

  // Returns nothing for any other page. Takes linear time, whatever the page holds.
  static std::optional<NpcInfoPage> TryParse(std::string_view html);
  static Bytes Request(std::int32_t objectId, NpcInfoSection section, int page);
  // Returns the plain text of a piece of markup.
  static std::string Clean(std::string_view markup);

  std::int32_t objectId = 0;
  std::string name, summary;
  NpcInfoSection section = NpcInfoSection::Stats;
  int page = 1, pages = 1;
  bool refreshable = false;
  std::vector<NpcInfoRow> rows;
};

}  // namespace orvessa
