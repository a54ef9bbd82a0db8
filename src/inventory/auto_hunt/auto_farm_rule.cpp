/*
 * Converts auto-hunt rules between the percent ranges that the server stores and the conditions
 * that the player edits, and supplies recommended drafts. FromServer builds its conditions with
 * FromRange, and ToServer goes back through ToRange, which also turns points into percent.
 * CopyOptions limits the shared fields in both directions. The comparison methods decide which
 * differences between rules count.
 */
#include "inventory/auto_hunt/auto_farm_rule.h"

#include <algorithm>
#include <cmath>

#include "data/tables/built_in_table.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr int Whole = 100;
constexpr int OfferedSpan = 30;  // distance from a single bound to the second one that the editor offers
constexpr PercentRange ServersFirstRange{0, 80};

// Tests for infinity and NaN first, since converting them to int is undefined. A fraction is cut
// off, so callers round beforehand.
int ClampPercent(double value) { return std::isfinite(value) ? int(std::clamp(value, 0.0, double(Whole))) : 0; }

struct PresetTable {
  std::vector<std::int32_t> skills, kinds;
};
void Fields(auto& json, PresetTable& table) {
  json("skills", table.skills);
  json("kinds", table.kinds);
}

PresetTable LoadPresets() {
  PresetTable table = ReadTableOrEmpty<PresetTable>("Mobile/AutoUse/rule-presets");
  // AutoFarmPresets::For uses a position in `skills` as an index into `kinds`, so lists of unequal
  // length are discarded.
  return table.skills.size() == table.kinds.size() ? table : PresetTable();
}

std::optional<AutoFarmRuleDraft> PresetOfKind(int kind) {
  using Draft = AutoFarmRuleDraft;
  const auto below = [](int percent) { return AutoFarmCondition{AutoFarmCondition::Below, percent}; };
  const auto above = [](int percent) { return AutoFarmCondition{AutoFarmCondition::Above, percent}; };
  switch (kind) {
    case 1: return Draft{.hp = below(70), .priority = 1};
    case 2: return Draft{.hp = below(50), .missingEffect = true, .priority = 1};
    case 3: return Draft{.hp = below(70), .priority = 2};
    case 4: return Draft{.hp = above(60), .mp = below(70), .priority = 1};
    case 5: return Draft{.target = above(50), .missingEffect = true, .priority = 3};
    case 6: return Draft{.target = above(50), .priority = 2};
    case 7: return Draft{.mp = below(60), .priority = 1};
    default: return std::nullopt;
  }
}

// Copies the fields that both forms of a rule share, limited to the server's bounds.
void CopyOptions(const auto& from, auto& to) {
  using Rule = AutoFarmServerRule;
  to.party = from.party;
  to.missingEffect = from.missingEffect;
  to.combat = std::clamp<int>(from.combat, Rule::Always, Rule::OutOfCombat);
  to.interval = std::clamp(from.interval, 0, Rule::LongestInterval);
  to.priority = std::clamp(from.priority, Rule::FirstPriority, Rule::LastPriority);
}

}  // namespace

bool AutoFarmServerRule::SameConditions(const AutoFarmServerRule& other) const {
  AutoFarmServerRule alike = other;
  alike.enabled = enabled;
  // Without a party target, a difference in targetMp does not count.
  if (!party) alike.targetMp = targetMp;
  return alike == *this;
}

bool AutoFarmServerRule::Untouched() const {
  // The HP and MP ranges may be full or 0 to 80, whereas IsPlain accepts only full ones. Priority,
  // targetMp and missingEffect are not looked at here.
  const auto first = [](PercentRange range) { return range == PercentRange() || range == ServersFirstRange; };
  return target == PercentRange() && first(hp) && first(mp) && interval == 0 && combat == Always && !party;
}

bool AutoFarmServerRule::IsPlain() const {
  return Untouched() && hp == PercentRange() && mp == PercentRange() && !missingEffect;
}

AutoFarmCondition AutoFarmCondition::FromRange(PercentRange range) {
  // A range of 0 to 50 becomes Below 50 with 80 offered as `b`. For 0 to 90 the bound is first
  // held to 70, so `b` is 100.
  const auto further = [](int bound) { return std::min(bound, Whole - OfferedSpan) + OfferedSpan; };
  if (range.min <= 0 && range.max >= Whole) return {};
  if (range.min <= 0) return {Below, range.max, further(range.max)};
  if (range.max >= Whole) return {Above, range.min, further(range.min)};
  return {Between, range.min, range.max};
}

// Points are rounded inwards, so that the skill is never used outside the chosen range.
PercentRange AutoFarmCondition::ToRange(double maximum) const {
  const auto percent = [maximum](int points) { return float(points * double(Whole) / maximum); };
  const auto lower = [&](int bound) {
    // With a maximum of 3000, 1000 points are 33.3 percent, which gives 34 as a lower bound and 33
    // as an upper one. If the maximum is unknown, a bound in points falls away and becomes 0 or
    // 100.
    return !units ? ClampPercent(bound) : maximum > 0 ? ClampPercent(std::ceil(percent(bound))) : 0;
  };
  const auto upper = [&](int bound) {
    return !units ? ClampPercent(bound) : maximum > 0 ? ClampPercent(std::floor(percent(bound))) : Whole;
  };
  PercentRange range;
  if (mode == Between) range = {lower(std::min(a, b)), upper(std::max(a, b))};
  if (mode == Above) range.min = lower(a);
  if (mode == Below) range.max = upper(a);
  // Rounding inwards can cross the bounds: between 1001 and 1010 of 3000 points gives 34 and 33,
  // so the upper one is raised to 34.
  range.max = std::max(range.min, range.max);
  return range;
}

void AutoFarmCondition::ConvertUnits(double maximum) {
  // Both bounds must be converted before `units` flips, as it tells the loop the direction.
  // Rounding loses detail: 1234 of 3000 points become 41 percent, and back again 1230.
  for (std::int32_t* bound : {&a, &b})
    *bound = units ? ClampPercent(RoundEven(float(*bound * double(Whole) / maximum)))
                   : RoundTo<std::int32_t>(float(*bound * maximum / Whole));
  units = !units;
}

AutoFarmRuleDraft AutoFarmRuleDraft::FromServer(const AutoFarmServerRule& rule) {
  const auto of = AutoFarmCondition::FromRange;
  AutoFarmRuleDraft draft{of(rule.target), of(rule.hp), of(rule.mp), of({0, rule.targetMp})};
  CopyOptions(rule, draft);
  return draft;
}

AutoFarmServerRule AutoFarmRuleDraft::ToServer(double maxHp, double maxMp, bool enabled) const {
  // No maximum is known here for the target and the ally, so their conditions take effect only in
  // percent. Of the ally's range just the upper bound is kept.
  AutoFarmServerRule rule{.enabled = enabled,
                          .target = target.ToRange(0),
                          .hp = hp.ToRange(maxHp),
                          .mp = mp.ToRange(maxMp),
                          .targetMp = party ? ally.ToRange(0).max : Whole};
  CopyOptions(*this, rule);
  return rule;
}

std::optional<AutoFarmRuleDraft> AutoFarmPresets::For(std::int32_t skillId) {
  const PresetTable& table = SharedTable<LoadPresets>();
  // The binary search needs `skills` in ascending order.
  const auto found = std::ranges::lower_bound(table.skills, skillId);
  return found != table.skills.end() && *found == skillId ? PresetOfKind(table.kinds[found - table.skills.begin()])
                                                          : std::nullopt;
}

}  // namespace orvessa
