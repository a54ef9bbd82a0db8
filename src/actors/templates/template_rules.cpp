#include "actors/templates/template_rules.h"

namespace orvessa {
namespace {

constexpr ByMemory IdleTemplates{16, 24, 40};

}  // namespace

int IdleTemplatesForMemory(int megabytes) { return IdleTemplates.For(megabytes); }

int IdleTemplateLimit(int megabytes, double now, double memoryCooldown) {
  return now < memoryCooldown ? IdleTemplates.small : IdleTemplatesForMemory(megabytes);
}

bool NeedsGaitCalibration(std::string_view job) {
  return !job.starts_with("armor-") && !job.starts_with("weapon-") && !job.starts_with("look-");
}

std::optional<std::string_view> TryPlaceholderJob(const ActorState& actors, std::string_view baseBody,
                                                  std::string_view job) {
  if (actors.templates.contains(job) || !actors.templates.contains(baseBody)) return std::nullopt;
  return baseBody;
}

bool ShowsPlaceholder(const ActorState& actors, std::string_view baseBody, std::string_view visibleJob,
                      std::string_view expectedJob, bool canPublish) {
  if (expectedJob.empty() || baseBody.empty() || visibleJob == expectedJob || visibleJob != baseBody) return false;
  return !actors.templates.contains(expectedJob) || !canPublish;
}

}  // namespace orvessa
