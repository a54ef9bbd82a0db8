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

// Number of unused bodies that may stay loaded. Until `memoryCooldown` the device counts as a small one.
int IdleTemplatesForMemory(int megabytes);
int IdleTemplateLimit(int megabytes, double now, double memoryCooldown);

// True for bodies; armour, weapons and looks have no gait.
bool NeedsGaitCalibration(std::string_view modelId);

// Returns the model to show while the actor's own model is loading: for a player the bare body of his race. `baseBody`
// is that body's id, and empty for an NPC.
std::optional<std::string_view> TryPlaceholderModel(const ActorState& actors, std::string_view baseBody,
                                                    std::string_view modelId);
// True when the actor keeps its placeholder for now: its model is not loaded, or this frame's budget does not allow
// showing it.
bool ShowsPlaceholder(const ActorState& actors, std::string_view baseBody, std::string_view visibleModel,
                      std::string_view expectedModel, bool canPublish);

}  // namespace orvessa
