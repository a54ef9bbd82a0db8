#include "actors/templates/template_rules.h"

namespace orvessa {
namespace {

// For example, 3072 MB gives 16, 4096 MB gives 24 and 8192 MB gives 40.
constexpr ByMemory IdleTemplates{16, 24, 40};

}  // namespace

int IdleTemplatesForMemory(int megabytes) { return IdleTemplates.For(megabytes); }

int IdleTemplateLimit(int megabytes, double now, double memoryCooldown) {
  return now < memoryCooldown ? IdleTemplates.small : IdleTemplatesForMemory(megabytes);
}

bool NeedsGaitCalibration(std::string_view modelId) {
  return !modelId.starts_with("armor-") && !modelId.starts_with("weapon-") && !modelId.starts_with("look-");
}

std::optional<std::string_view> TryPlaceholderModel(const ActorState& actors, std::string_view baseBody,
                                                    std::string_view modelId) {
  if (actors.templates.contains(modelId) || !actors.templates.contains(baseBody)) return std::nullopt;
  return baseBody;
}

bool ShowsPlaceholder(const ActorState& actors, std::string_view baseBody, std::string_view visibleModel,
                      std::string_view expectedModel, bool canPublish) {
  // An actor whose expected model is the base body itself is not showing a placeholder, even
  // though the ids match.
  if (expectedModel.empty() || baseBody.empty() || visibleModel == expectedModel || visibleModel != baseBody)
    return false;
  return !actors.templates.contains(expectedModel) || !canPublish;
}

}  // namespace orvessa
