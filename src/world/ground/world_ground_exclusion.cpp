/*
 * Finds the glTF nodes whose extras switch off collision for actors, and marks the matching scene
 * objects with a component. NonCollidingNodes works on the file's bytes and yields node indices,
 * Apply turns these into markers on an instance, and Excluded later looks for a marker from a
 * renderer's owner.
 */
#include "world/ground/world_ground_exclusion.h"

#include "engine/gltf/import.h"
#include "measure/game_performance.h"
#include "runtime/json_document.h"
#include "world/ground/glb_json.h"

namespace orvessa {
namespace {

std::string_view AfterSpace(std::string_view text) {
  // When the text is all blanks, npos is clamped to the size, which gives an empty view instead of
  // an exception from substr.
  return text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
}

// Most files mark no nodes, and need not be parsed.
bool HasFalseFlag(std::string_view json) {
  constexpr std::string_view Key = "\"collideActors\"";
  for (std::size_t at = json.find(Key); at != json.npos; at = json.find(Key, at + 1)) {
    const std::string_view rest = AfterSpace(json.substr(at + Key.size()));
    if (rest.starts_with(':') && AfterSpace(rest.substr(1)).starts_with("false")) return true;
  }
  return false;
}

// Only a Boolean false at extras.collision.collideActors counts. A missing step, or one that is
// not an object, empties the value and the node keeps colliding.
bool IsNonColliding(const JsonValue& node) {
  std::optional<JsonValue> value = node.Find("extras");
  for (const std::string_view name : {"collision", "collideActors"})
    value = value && value->Kind() == JsonKind::Object ? value->Find(name) : std::nullopt;
  return value && value->Kind() == JsonKind::Bool && !value->Bool();
}

}  // namespace

std::vector<int> WorldGroundExclusion::NonCollidingNodes(ByteSpan glb, const CancelToken& token) {
  const std::optional<std::string_view> json = GlbJson(glb);
  if (!json) return {};
  if (json->size() < 2) throw DataError("Invalid world glTF JSON chunk");
  if (!HasFalseFlag(*json)) return {};

  token.ThrowIfCancelled();
  const JsonDocument document(*json);
  std::vector<int> found;
  int index = 0;
  if (const std::optional<JsonValue> nodes = document.Root().Find("nodes")) {
    nodes->ForEachItem([&](const JsonValue& node) {
      if (IsNonColliding(node)) found.push_back(index);
      // Counts unmarked nodes as well, because the result holds positions in the file's node
      // array.
      ++index;
    });
  }
  return found;
}

int WorldGroundExclusion::Apply(const gltf::Import& import, SceneObject& instance, std::span<const int> nodes) {
  int marked = 0;
  for (const int index : nodes) {
    SceneObject* node = import.Node(instance, index);
    // An index that occurs twice, or a second Apply on the same instance, adds no second marker
    // and is not counted again.
    if (!node || node->Find<WorldGroundExclusion>()) continue;
    node->Add<WorldGroundExclusion>();
    ++marked;
  }
  if (marked > 0) GamePerformance::Increment("world.ground_noncolliding_nodes", marked);
  return marked;
}

bool WorldGroundExclusion::Excluded(const Component& renderer) {
  return renderer.Owner().FindAbove<WorldGroundExclusion>() != nullptr;
}

}  // namespace orvessa
