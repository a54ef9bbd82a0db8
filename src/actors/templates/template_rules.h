#pragma once

#include <optional>
#include <string_view>

#include "actors/actor_state.h"

namespace orvessa {

// A limit for devices with up to 3 GB of memory, with up to 6, and with more.
struct ByMemory {
  static constexpr int SmallMegabytes = 3072, MediumMegabytes = 6144;

  constexpr int For(int megabytes) const {
    return megabytes <= SmallMegabytes ? small : megabytes <= MediumMegabytes ? medium : large;
  }

  int small, medium, large;
};

// How many bodies that nobody shows may stay loaded. Until `memoryCooldown` the device counts as a small one.
int IdleTemplatesForMemory(int megabytes);
int IdleTemplateLimit(int megabytes, double now, double memoryCooldown);

// Only what walks has a gait: armour, weapons and looks have none.
bool NeedsGaitCalibration(std::string_view job);

// A player whose own model is still loading is shown with the bare body of his race. `baseBody` is that body's job,
// and empty for an NPC.
std::optional<std::string_view> TryPlaceholderJob(const ActorState& actors, std::string_view baseBody,
                                                  std::string_view job);
// Whether he keeps it for now: his model is not there, or this frame cannot afford to publish it.
bool ShowsPlaceholder(const ActorState& actors, std::string_view baseBody, std::string_view visibleJob,
                      std::string_view expectedJob, bool canPublish);

}  // namespace orvessa
