#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

struct NpcSpeeds {
  std::int32_t run = 0, walk = 0;  // units per second

  bool operator==(const NpcSpeeds&) const = default;
};

// The base speeds of NPC templates, which the server's NPC info leaves out.
class NpcSpeedTable {
 public:
  // Expects one row a line: template id, run speed and walk speed, separated by tabs. A row with a name in a fourth
  // column applies only to NPCs of exactly that name, and takes precedence over the template's general row. Lines that
  // begin with # are comments. Any other line throws DataError.
  explicit NpcSpeedTable(std::string_view text);

  // Returns the table from the resources, or an empty one when it is missing or broken.
  static const NpcSpeedTable& BuiltIn();

  std::optional<NpcSpeeds> TryGet(std::int32_t templateId, std::string_view serverName) const;

 private:
  struct Row {
    std::int32_t id;
    NpcSpeeds speeds;
    std::string name;
  };
  static Row ParseRow(std::string_view line);

  std::vector<Row> rows;  // by id; a general row is the last of its id
};

}  // namespace orvessa
