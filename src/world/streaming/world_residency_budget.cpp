/*
 * Decides which chunks of several regions may be in memory under one shared limit on count and
 * file bytes. Select validates its input, admits the required chunks in list order, then sorts the
 * others by Urgency and admits those that fit. Nothing is kept between calls. MemoryTier provides
 * limits by device memory, and ChunksFor picks one owner's share out of a plan.
 */
#include "world/streaming/world_residency_budget.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "protocol/localization.h"
#include "runtime/demand.h"
#include "world/regions/mobile_world_policy.h"
#include "world/regions/world_streaming_rank.h"

namespace orvessa {
namespace {

using Candidate = WorldResidencyCandidate;

void Validate(int owners, const std::vector<Candidate>& candidates, ResidencyLimits limits) {
  if (owners < 1 || owners > WorldResidencyBudget::MaximumOwners || limits.chunks < 1 || limits.fileBytes < 1 ||
      !WidestResidency.Allows(limits.chunks, limits.fileBytes) ||
      std::ssize(candidates) > owners * WorldResidencyBudget::MaximumCandidatesPerOwner)
    throw ArgumentError("Bounded shared world residency inputs required");
  std::vector<std::set<std::string_view>> seen(owners);
  // The order of the tests matters: the owner must be in range before it indexes `seen`. Two
  // owners may use the same id, but one owner may not list it twice.
  for (const Candidate& one : candidates)
    Demand(one.owner >= 0 && one.owner < owners && one.fileBytes >= 1 && !one.id.empty() && one.priority >= 0 &&
               one.order >= 0 && std::isfinite(one.distanceSquared) && one.distanceSquared >= 0 && one.sector >= 0 &&
               one.sector < MobileWorldPolicy::Sectors && seen[one.owner].insert(one.id).second &&
               std::ssize(seen[one.owner]) <= WorldResidencyBudget::MaximumCandidatesPerOwner,
           "Residency candidate identity or exact cost invalid");
}

// Within a priority, resident chunks come first; the view direction matters only for those still to be loaded.
auto Urgency(const Candidate& one, int viewSector) {
  const WorldStreamingRank::Key key = one.resident
                                          ? WorldStreamingRank::Key{.order = one.distanceSquared}
                                          : WorldStreamingRank::KeyOf(one.distanceSquared, one.sector, viewSector);
  // Tuples compare from the left and false sorts before true, hence the negated flag. Owner and id
  // come last to break ties, so the result does not hang on how the sort treats equal elements.
  return std::tuple(one.priority, !one.resident, key, one.order, one.owner, std::string_view(one.id));
}

}  // namespace

const MemoryTier& MemoryTier::For(int megabytes) {
  static constexpr MemoryTier Low{192, 64, {48, 96 * Mebibyte}}, Middle{384, 128, {96, 192 * Mebibyte}},
      High{640, 192, WidestResidency};
  // The bounds are inclusive: 3072 still gives Low, 3073 gives Middle and 6145 gives High.
  return megabytes <= 3072 ? Low : megabytes <= 6144 ? Middle : High;
}

ChunkIds WorldResidencyBudgetPlan::ChunksFor(int owner) const {
  ChunkIds ids;
  for (const auto& [whose, id] : admitted)
    if (whose == owner) ids.push_back(id);
  return ids;
}

WorldResidencyBudgetPlan WorldResidencyBudget::Select(int owners, const std::vector<Candidate>& candidates,
                                                      ResidencyLimits limits, int viewSector) {
  Validate(owners, candidates, limits);
  WorldResidencyBudgetPlan plan;
  const auto fits = [&](const Candidate& one) {
    return plan.ChunkCount() < limits.chunks && one.fileBytes <= limits.fileBytes - plan.fileBytes;
  };
  const auto admit = [&](const Candidate& one) {
    plan.admitted.emplace_back(one.owner, one.id);
    plan.fileBytes += one.fileBytes;
  };

  std::vector<const Candidate*> optional;
  // Required chunks are admitted during this first pass, even those listed behind optional ones,
  // so an optional chunk cannot take their room.
  for (const Candidate& one : candidates) {
    if (!one.required)
      optional.push_back(&one);
    else if (fits(one))
      admit(one);
    else
      throw DataError(L::T("Обязательная земля превышает общий бюджет областей"));
  }

  std::ranges::sort(optional, {}, [&](const Candidate* one) { return Urgency(*one, viewSector); });
  int fresh = 0;
  for (const Candidate* one : optional) {
    if (!fits(*one)) continue;
    // Resident chunks do not use up the pass limit. With 25 new chunks that fit, 20 are admitted
    // and `fresh` still counts to 25.
    if (one->resident || ++fresh <= MaximumNewOptionalPerPass) admit(*one);
  }
  // A count above the limit means that some chunk fitted but was held back. The second test clears
  // the flag when resident chunks further down have filled the window.
  plan.deferredOptional = fresh > MaximumNewOptionalPerPass && plan.ChunkCount() < limits.chunks;
  return plan;
}

}  // namespace orvessa
