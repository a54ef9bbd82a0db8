/*
 * Lends out emitters from a fixed number of slots and keeps their total cost within one budget.
 * Take configures the emitter of a free slot with what is left of the budget and adds its cost;
 * Release subtracts the same cost and clears the emitter, which frees the slot. Need computes a
 * cost against the whole budget without touching the slots.
 */
#include "effects/emitters/emitter_pool.h"

#include <algorithm>

namespace orvessa {

EmitterPool::EmitterPool(EmitterStock& stock, Amount budget, int particleCap)
    : stock(stock), budget(budget), particleCap(particleCap), slots(budget.emitters) {}

bool EmitterPool::HasRoomFor(const Amount& more) const {
  return used.emitters + more.emitters <= budget.emitters && used.particles + more.particles <= budget.particles &&
         used.vertices + more.vertices <= budget.vertices;
}

int EmitterPool::ParticlesWanted(const EffectData::Component& component) const {
  int particles = 0;
  for (const EffectData::Emitter& record : component.emitters) particles += std::min(particleCap, record.capacity);
  return particles;
}

std::optional<EmitterPool::Amount> EmitterPool::Need(const EffectData::Component& component) const {
  Amount need{.emitters = int(component.emitters.size())};
  if (need.emitters > budget.emitters) return {};
  for (const EffectData::Emitter& record : component.emitters) {
    const int each = SourceSkillEmitter::VerticesPerParticle(record, stock);
    // Such an emitter adds no particles or vertices, but it still counts as an emitter.
    if (each == 0 || each > SourceSkillEmitter::MaximumVertices) continue;
    // Only whole particles count: 100 vertices at 8 each leave room for 12.
    const int room = std::min(SourceSkillEmitter::MaximumVertices, budget.vertices - need.vertices) / each;
    const int capacity = std::min({record.capacity, particleCap, budget.particles - need.particles, room});
    // Earlier emitters of the component may have used up the budget, so the order of its emitters
    // matters.
    if (capacity < 1) return {};
    need.particles += capacity;
    need.vertices += capacity * each;
  }
  return need;
}

// Zero capacity marks a free slot, whose emitter object can be used again.
std::optional<int> EmitterPool::FreeSlot() const {
  const auto free = std::ranges::find_if(slots, [](const auto& slot) { return !slot || slot->Capacity() == 0; });
  return free == slots.end() ? std::nullopt : std::optional(int(free - slots.begin()));
}

EmitterPool::Outcome EmitterPool::Take(const Snapshot<EffectData::Component>& component, int index, std::uint32_t seed,
                                       Held& held) {
  const std::optional<int> slot = FreeSlot();
  if (!slot) return Outcome::OverBudget;
  std::unique_ptr<SourceSkillEmitter>& emitter = slots[*slot];
  if (!emitter) emitter = std::make_unique<SourceSkillEmitter>(stock);
  const Outcome outcome =
      emitter->Configure({component, &component->emitters[index]}, seed,
                         {std::min(particleCap, budget.particles - used.particles), budget.vertices - used.vertices});
  // A failed Take changes neither the totals nor `held`; the emitter object stays in its slot for
  // the next call.
  if (outcome != Outcome::Ready) return outcome;
  held.push_back(*slot);
  ++used.emitters;
  used.particles += emitter->Capacity();
  used.vertices += emitter->VertexCount();
  return outcome;
}

// The costs must be subtracted before Clear, which leaves the emitter without particles. Emptying
// `held` at the end makes a second Release do nothing.
void EmitterPool::Release(Held& held) {
  for (const int slot : held) {
    --used.emitters;
    used.particles -= slots[slot]->Capacity();
    used.vertices -= slots[slot]->VertexCount();
    slots[slot]->Clear();
  }
  held.clear();
}

// Gives 0 when nothing is held.
float EmitterPool::Duration(const Held& held) const {
  float longest = 0;
  for (const int slot : held) longest = std::max(longest, slots[slot]->Duration());
  return longest;
}

int EmitterPool::Sample(const Held& held, const EmitterMoment& moment) const {
  int shown = 0;
  for (const int slot : held) {
    slots[slot]->Sample(moment);
    // Counted after the emitter's own Sample, which sets the number for this moment.
    shown += slots[slot]->VisibleParticles();
  }
  return shown;
}

void EmitterPool::Hide(const Held& held) const {
  for (const int slot : held) slots[slot]->Hide();
}

}  // namespace orvessa
