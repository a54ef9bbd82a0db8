/*
 * Swaps an avatar's materials for one shared fade material and animates its alpha over time. Begin
 * creates an entry and Adopt dresses its renderers, Aim sets the target and timing, and Step moves
 * each entry on. Entries leave through Finish, which restores the materials and then runs the
 * callbacks. Those callbacks may call back into the pool, so pointers and indexes into `active`
 * must not be trusted after them.
 */
#include "actors/presence/actor_fade_pool.h"

#include "actors/material_look.h"
#include "engine/resources.h"

namespace orvessa {
namespace {

const PropertyId Alpha("_Alpha");
// A hold must stay off both ends: a target of 0 marks a fade-out, and a target of 1 makes Step
// finish the entry.
constexpr float FaintestHold = 0.05f, StrongestHold = 0.95f;

}  // namespace

Material* ActorFadePool::FadeMaterial() {
  // A failed shader lookup is remembered and not repeated.
  if (material || shaderMissing) return material.Get();
  Shader* shader = engine.resources.ShaderAt("Mobile/ActorFade");
  shaderMissing = !shader || !shader->IsSupported();
  if (!shaderMissing) material = Material::Create(*shader, "Actor fade");
  return material.Get();
}

ActorFadePool::Entry* ActorFadePool::Find(const SceneObject& avatar) {
  const auto entry = std::ranges::find_if(active, [&](const Entry& one) { return one.avatar.Id() == avatar.Id(); });
  return entry == active.end() ? nullptr : &*entry;
}

ActorFadePool::Entry* ActorFadePool::Begin(SceneObject& avatar, float alpha) {
  if (Active() >= MaximumFades || !FadeMaterial()) return nullptr;
  Entry entry{.avatar = avatar, .alpha = alpha};
  Adopt(entry);
  if (entry.parts.empty()) return nullptr;
  if (fadingChanged) fadingChanged(avatar, true);
  // The pointer is valid only until `active` next grows or shrinks.
  return &active.emplace_back(std::move(entry));
}

void ActorFadePool::Aim(Entry& entry, float to, float seconds) const {
  // Starting from the current alpha lets a fade change direction without a jump.
  entry.from = entry.alpha;
  entry.to = to;
  entry.started = engine.frame.now;
  entry.duration = seconds;
}

void ActorFadePool::FadeIn(SceneObject& avatar) {
  Cancel(avatar);
  if (Entry* entry = Begin(avatar, 0)) Aim(*entry, 1, FadeInSeconds);
}

void ActorFadePool::FadeOut(SceneObject& avatar, Action completed) {
  // Cancelling a running fade-out calls its `completed`, which may destroy the avatar. The
  // reference shows whether it still exists.
  const Ref<SceneObject> watched = avatar;
  if (const Entry* running = Find(avatar); running && running->IsOut()) Cancel(avatar);
  Entry* entry = watched ? Find(avatar) : nullptr;
  if (!entry && watched) entry = Begin(avatar, 1);
  if (!entry) return completed();
  Aim(*entry, 0, FadeOutSeconds);
  entry->completed = std::move(completed);
}

void ActorFadePool::SetTranslucent(SceneObject& avatar, float alpha) {
  alpha = std::clamp(alpha, FaintestHold, StrongestHold);
  Entry* entry = Find(avatar);
  // Asking again for the same alpha must not restart the timing, and a hold must not stop a
  // fade-out.
  if (entry && (entry->IsOut() || entry->to == alpha)) return;
  if (!entry) entry = Begin(avatar, 1);
  if (entry) Aim(*entry, alpha, TranslucentSeconds);
}

void ActorFadePool::ClearTranslucent(SceneObject& avatar) {
  if (Entry* entry = Find(avatar); entry && !entry->IsOut() && entry->to < 1) Aim(*entry, 1, TranslucentSeconds);
}

void ActorFadePool::Cancel(const SceneObject& avatar) {
  if (const Entry* entry = Find(avatar)) Finish(entry - active.data());
}

void ActorFadePool::FinishAll() {
  while (!active.empty()) Finish(active.size() - 1);
}

void ActorFadePool::Step() {
  // Runs backwards, so that erasing an entry does not skip the next one.
  for (std::size_t i = active.size(); i-- > 0;) {
    if (i >= active.size()) continue;  // a callback has removed other entries too
    Entry& entry = active[i];
    const auto progress = float(std::clamp((engine.frame.now - entry.started) / entry.duration, 0.0, 1.0));
    // A finished hold, with a target between 0 and 1, stays in the list until it is aimed
    // elsewhere or cancelled.
    if (!entry.avatar || (progress >= 1 && (entry.IsOut() || entry.to == 1))) {
      Finish(i);
      continue;
    }
    // In both directions the fade spends more time at the faint end.
    const float strength = entry.from <= entry.to ? progress : 1 - progress;
    // Halfway from 1 to 0 the strength is 0.5 and alpha 0.25. Halfway from 1 to 0.45 alpha is 0.45
    // + 0.55 * 0.25 = 0.5875.
    const float alpha = glm::mix(std::min(entry.from, entry.to), std::max(entry.from, entry.to), strength * strength);
    if (std::exchange(entry.alpha, alpha) != alpha) WriteAlpha(entry);
    // A fade-out does not pick up newly worn parts.
    if (!entry.IsOut() && engine.frame.number - entry.scanned >= (progress < 1 ? RescanFrames : HoldRescanFrames))
      Adopt(entry);
  }
}

bool ActorFadePool::Wears(const Part& part) const {
  return part.renderer && !part.renderer->materials.empty() && part.renderer->materials[0].Id() == material.Id();
}

void ActorFadePool::Adopt(Entry& entry) {
  entry.scanned = engine.frame.number;
  // Removed parts are in a pool, from where the next wearer must get them with their own materials.
  const auto gone = [&](const Part& part) { return !Wears(part) || !part.renderer->Owner().IsUnder(*entry.avatar); };
  for (Part& part : entry.parts) {
    // Restoring takes the fade material off, so `gone` still holds for this part in the erase
    // below.
    if (gone(part)) Restore(part);
  }
  std::erase_if(entry.parts, gone);

  entry.avatar->Collect(found, Include::Everything);
  for (Renderer* renderer : found) {
    // Parts adopted earlier carry blocks, so a rescan passes them over and does not store the fade
    // material as their original.
    if (renderer->HasBlocks() || renderer->materials.empty() || dynamic_cast<LineRenderer*>(renderer)) continue;
    entry.parts.push_back({renderer, renderer->materials});
    for (int slot = 0; slot < std::ssize(renderer->materials); ++slot) {
      if (!renderer->materials[slot]) continue;
      block.Clear();
      // The look has to be read before the fill below replaces the materials.
      MaterialLook::Of(renderer->materials[slot].Get(), /*blends=*/true).WriteTo(block);
      block.Set(Alpha, entry.alpha);
      renderer->SetBlock(block, slot);
    }
    std::ranges::fill(renderer->materials, Ref<Material>(material));
  }
}

void ActorFadePool::WriteAlpha(const Entry& entry) {
  for (const Part& part : entry.parts) {
    for (int slot = 0; slot < std::ssize(part.originals) && Wears(part); ++slot) {
      const Values* described = part.renderer->Block(slot);
      if (!described) continue;
      // Copies the whole block, so that the look written by Adopt survives and only alpha changes.
      block = *described;
      block.Set(Alpha, entry.alpha);
      part.renderer->SetBlock(block, slot);
    }
  }
}

// Restores the original materials, unless other code has replaced them meanwhile.
void ActorFadePool::Restore(Part& part) {
  if (!part.renderer) return;
  if (Wears(part)) part.renderer->materials = part.originals;
  // Blocks are cleared even if other code has replaced the materials, or the old look would stay
  // on the new ones.
  for (int slot = 0; slot < std::ssize(part.originals); ++slot) part.renderer->SetBlock({}, slot);
}

void ActorFadePool::Finish(std::size_t index) {
  // The entry leaves the list before any callback runs, because a callback may start or cancel
  // fades and so move the others.
  Entry entry = std::move(active[index]);
  active.erase(active.begin() + std::ptrdiff_t(index));
  for (Part& part : entry.parts) Restore(part);
  if (entry.avatar && !entry.IsOut() && fadingChanged) fadingChanged(*entry.avatar, false);
  if (entry.completed) entry.completed();
}

}  // namespace orvessa
