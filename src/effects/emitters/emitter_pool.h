#pragma once

#include <memory>

#include "effects/emitters/source_skill_emitter.h"

namespace orvessa {

// Emitters under one budget. They are made when first needed, and then used again and again.
class EmitterPool {
 public:
  using Outcome = SourceSkillEmitter::Outcome;
  using Held = std::vector<int>;  // slots used by one effect
  struct Amount {
    int emitters = 0, particles = 0, vertices = 0;
    bool operator==(const Amount&) const = default;
  };

  // `particleCap` is for one emitter.
  EmitterPool(EmitterStock& stock, Amount budget, int particleCap);

  const Amount& Used() const { return used; }
  bool HasRoomFor(const Amount& more) const;
  // Number of particles that the component asks for, and its cost in an empty pool. Nothing when even an empty pool is
  // too small.
  int ParticlesWanted(const EffectData::Component& component) const;
  std::optional<Amount> Need(const EffectData::Component& component) const;
  // Returns the slot that Take uses next; nothing when all are taken.
  std::optional<int> FreeSlot() const;

  // Adds the component's emitter `index` to `held`. Returns OverBudget when no slot is free.
  Outcome Take(const Snapshot<EffectData::Component>& component, int index, std::uint32_t seed, Held& held);
  void Release(Held& held);

  SourceSkillEmitter& operator[](int slot) const { return *slots[slot]; }
  float Duration(const Held& held) const;
  // Returns the number of visible particles.
  int Sample(const Held& held, const EmitterMoment& moment) const;
  void Hide(const Held& held) const;

 private:
  EmitterStock& stock;
  const Amount budget;
  const int particleCap;
  Amount used;
  std::vector<std::unique_ptr<SourceSkillEmitter>> slots;  // a free one is missing or has no particles
};

}  // namespace orvessa
