/*
 * Builds the two packets about learning a skill: one asks for the terms of an offer, the other
 * asks to learn the skill whose details are at hand. Both check id, level and type first, so bad
 * values throw before a packet is begun.
 */
#pragma once

#include <limits>

#include "protocol/localization.h"
#include "state/requests.h"
#include "state/skill_learning/skill_learning_store.h"

namespace orvessa {

struct SkillLearningRequest {
  enum : int { Info = 0x73, Acquire = 0x7C };
};

struct SkillAcquisitionRequests {
  static Bytes Info(const SkillOffer& offer) {
    RequireIdentity(offer.skillId, offer.level, offer.acquireType);
    return BeginRequest(SkillLearningRequest::Info).D(offer.skillId).D(offer.level).D(offer.acquireType).Bytes();
  }
  static Bytes Acquire(const SkillDetails& details) {
    RequireIdentity(details.skillId, details.level, details.acquireType);
    return BeginRequest(SkillLearningRequest::Acquire)
        .D(details.skillId)
        .H(details.level)
        .H(0)
        .D(details.acquireType)
        .Bytes();
  }

 private:
  static void RequireIdentity(std::int32_t id, std::int32_t level, std::int32_t type) {
    // Offers whose type is still Unknown are refused here too.
    if (id < 1 || !Between(level, 1, std::numeric_limits<std::uint16_t>::max()) || !AcquireType::IsKnown(type))
      throw ArgumentError(L::T("Выберите навык из списка сервера"));
  }
};

}  // namespace orvessa
