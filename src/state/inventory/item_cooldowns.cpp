/*
 * Keeps reuse deadlines under a group's id or, for items without a group, under the item's own id,
 * so that items of one group share one deadline. Observe records the deadline and which key the
 * item uses; Progress follows that key back, and Remaining rounds its result. Both maps are
 * bounded and make room only when a new key arrives.
 */
#include "state/inventory/item_cooldowns.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "state/packet_checks.h"

namespace orvessa {

void InventoryItemCooldowns::Observe(const ItemCooldown& value, double now, double ageSeconds) {
  RequireArgument(std::isfinite(now), "now");
  RequireArgument(value.itemId >= 1 && value.remainingSeconds >= 0 && value.totalSeconds >= 0, "value");
  const Key key = KeyOf(value.itemId, value.reuseGroup);
  if (!deadlines.contains(key) && deadlines.size() >= MaximumEntries) MakeRoomForDeadline(now);
  if (!itemKeys.contains(value.itemId) && itemKeys.size() >= MaximumEntries) MakeRoomForItem(now);
  const double age = std::isfinite(ageSeconds) ? std::max(ageSeconds, 0.0) : 0;
  // With now 100, 10 seconds remaining and an age of 3, the deadline is 107; an age of 15 gives
  // 100, which has already ended. The length is never below the announced remaining time, even if
  // the total is 0.
  deadlines[key] = {std::max(now, now + value.remainingSeconds - age),
                    double(std::max(value.totalSeconds, value.remainingSeconds))};
  itemKeys[value.itemId] = key;
}

void InventoryItemCooldowns::MakeRoomForDeadline(double now) {
  // Drops all ended deadlines, or, if none has ended, the one that ends soonest.
  if (std::erase_if(deadlines, [now](const auto& entry) { return entry.second.at <= now; }) == 0)
    deadlines.erase(std::ranges::min_element(deadlines, {}, [](const auto& entry) { return entry.second.at; }));
}

void InventoryItemCooldowns::MakeRoomForItem(double now) {
  // Prefers an item with no running cooldown, else takes the lowest id. A dropped item is looked
  // up by its own id again, so its group's deadline is found only if the caller names the group.
  const auto idle = std::ranges::find_if(itemKeys, [&](const auto& entry) { return !Progress(entry.first, {}, now); });
  itemKeys.erase(idle == itemKeys.end() ? itemKeys.begin() : idle);
}

std::optional<InventoryItemCooldowns::Running> InventoryItemCooldowns::Progress(std::int32_t itemId,
                                                                                std::optional<std::int32_t> reuseGroup,
                                                                                double now) const {
  RequireArgument(std::isfinite(now), "now");
  const auto known = reuseGroup ? itemKeys.end() : itemKeys.find(itemId);
  // A negative group, given or defaulted, selects the item's own key.
  const auto found = deadlines.find(known != itemKeys.end() ? known->second : KeyOf(itemId, reuseGroup.value_or(-1)));
  if (found == deadlines.end() || now >= found->second.at) return std::nullopt;
  return Running{found->second.at - now, found->second.length};
}

int InventoryItemCooldowns::Remaining(std::int32_t itemId, std::optional<std::int32_t> reuseGroup, double now) const {
  const std::optional<Running> running = Progress(itemId, reuseGroup, now);
  // Progress reports only times above 0, so 0.2 seconds gives 1 and 0 means ready. The cap comes
  // before the cast, which is undefined for values that int can't hold.
  return running ? int(std::min<double>(std::ceil(running->left), INT_MAX)) : 0;
}

}  // namespace orvessa
