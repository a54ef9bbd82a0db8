#pragma once

#include <string>
#include <utility>
#include <vector>

namespace orvessa {

struct MobilePreparationModel {
  std::string id;
  int maxTextureSize = 256;
  bool startup = false;
};

void Fields(auto& json, MobilePreparationModel& model) {
  json("id", model.id);
  json("max_texture_size", model.maxTextureSize);
  json("startup", model.startup);
}

// Models of a release that a tool is to turn into bundles. The project contains no such tool.
struct MobilePreparationRecipe {
  int schemaVersion = 0;
  std::string sourceReleaseSha256, textureVariant, checkpoint;
  std::vector<MobilePreparationModel> models;
};

void Fields(auto& json, MobilePreparationRecipe& recipe) {
  json("schema_version", recipe.schemaVersion);
  json("source_release_sha256", recipe.sourceReleaseSha256);
  json("texture_variant", recipe.textureVariant);
  json("checkpoint", recipe.checkpoint);
  json("models", recipe.models);
}

// Rules for a recipe. Every violation is a DataError.
struct MobilePreparationPolicy {
  static void Validate(const MobilePreparationRecipe& recipe);
  // True when the text is valid as a file name on any system.
  static bool Name(std::string_view text, std::size_t maximum);
  // Returns the size, scaled down until the longer side fits `maximum`.
  static std::pair<int, int> TextureSize(int width, int height, int maximum);
};

}  // namespace orvessa
