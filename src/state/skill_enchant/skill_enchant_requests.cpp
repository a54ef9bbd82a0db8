/*
 * Builds the three skill enchant requests and refuses those that cannot succeed with the data at
 * hand. All of them end in Identity, which checks the skill and appends it after any type.
 */
#include "state/skill_enchant/skill_enchant_requests.h"

#include "protocol/localization.h"

namespace orvessa {
namespace {

void Demand(bool holds, const char* text, const char* parameter) {
  if (!holds) throw ArgumentError(L::T(text), parameter);
}

void CheckType(std::int32_t type) {
  Demand(SkillEnchantType::IsSupported(type), L::N("Этот способ улучшения сервером не поддерживается"), "type");
}

// `leastSubLevel` is 0 for Info, where a skill may have no route yet, and 1 for the others, which
// name a step on a route.
Bytes Identity(WireWriter writer, const SkillEnchantTarget& skill, int leastSubLevel) {
  constexpr int Largest = 65'535;
  Demand(skill.skillId >= 1 && Between(skill.level, 1, Largest) && Between(skill.subLevel, leastSubLevel, Largest),
         L::N("Выберите навык и путь, полученные от сервера"), "skill");
  return writer.D(skill.skillId).H(skill.level).H(skill.subLevel).Bytes();
}

}  // namespace

Bytes SkillEnchantRequests::Info(const KnownSkill& skill) {
  Demand(skill.enchantable, L::N("Этот навык нельзя улучшить"), "skill");
  return Identity(BeginRequest(SkillEnchantRequest::Info), {skill.id, skill.level, skill.subLevel}, 0);
}

Bytes SkillEnchantRequests::Detail(const SkillEnchantTarget& target, std::int32_t type) {
  CheckType(type);
  return Identity(BeginRequest(SkillEnchantRequest::Detail).D(type), target, 1);
}

Bytes SkillEnchantRequests::Enchant(const SkillEnchantDetails& details) {
  CheckType(details.enchantType);
  // The skill is checked before the availability, so a bad identity is reported first. The
  // finished request is returned only if the chance is above 0.
  Bytes request = Identity(BeginRequest(SkillEnchantRequest::Enchant).D(details.enchantType),
                           {details.skillId, details.level, details.subLevel}, 1);
  Demand(details.Available(), L::N("Сервер не разрешил выбранное улучшение"), "details");
  return request;
}

}  // namespace orvessa
