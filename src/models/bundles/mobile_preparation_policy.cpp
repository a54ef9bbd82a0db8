/*
 * Checks a recipe for preparing models and computes the size to which a texture is reduced. Names
 * are limited to characters and words that work as file names on common systems. A violation
 * throws through Demand; only Name answers with a bool.
 */
#include "models/bundles/mobile_preparation_policy.h"

#include <algorithm>
#include <set>

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/numbers.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t LongestCheckpoint = 64, LongestId = 256, MostModels = 65'536;
constexpr int LargestSource = 16'384;

bool IsTextureLimit(int side) { return side == 64 || side == 128 || side == 256; }

bool IsDeviceName(std::string_view text) {
  const std::string name = ToUpper(text);
  // Covers COM and LPT with one digit, which Windows reserves in any letter case, as it does the
  // four names below.
  if (name.size() == 4 && IsDigit(name[3])) return name.starts_with("COM") || name.starts_with("LPT");
  return name == "CON" || name == "PRN" || name == "AUX" || name == "NUL";
}

}  // namespace

void MobilePreparationPolicy::Validate(const MobilePreparationRecipe& recipe) {
  Demand(recipe.schemaVersion == 1 && IsHash(recipe.sourceReleaseSha256) &&
             (recipe.textureVariant == "astc" || recipe.textureVariant == "etc2") &&
             Name(recipe.checkpoint, LongestCheckpoint) && !recipe.models.empty() && recipe.models.size() <= MostModels,
         "Invalid mobile preparation recipe");
  // Ids that differ only in case count as duplicates. The set holds views into the recipe, which
  // outlives it.
  std::set<std::string_view, OrderNoCase> ids;
  for (const MobilePreparationModel& model : recipe.models)
    Demand(Name(model.id, LongestId) && ids.insert(model.id).second && IsTextureLimit(model.maxTextureSize),
           "Invalid or duplicate mobile model input");
}

bool MobilePreparationPolicy::Name(std::string_view text, std::size_t maximum) {
  const auto isPlain = [](Byte sign) {
    return sign < 0x80 && (IsLetter(sign) || IsDigit(sign) || sign == '_' || sign == '-');
  };
  return !text.empty() && text.size() <= maximum && std::ranges::all_of(text, isPlain) && !IsDeviceName(text);
}

std::pair<int, int> MobilePreparationPolicy::TextureSize(int width, int height, int maximum) {
  const int longer = std::max(width, height);
  Demand(std::min(width, height) >= 1 && longer <= LargestSource && IsTextureLimit(maximum),
         "Unsupported mobile texture dimensions");
  // The scale never exceeds 1, so small textures are not enlarged. With a maximum of 256, 2048 x
  // 512 becomes 256 x 64. For 4096 x 4 the height rounds to 0 and is raised to 1.
  const double scale = std::min(1.0, double(maximum) / longer);
  return {std::max(1, RoundTo<int>(width * scale)), std::max(1, RoundTo<int>(height * scale))};
}

}  // namespace orvessa
