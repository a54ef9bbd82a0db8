/*
 * Calls the components of a scene pass by pass, and destroys its objects. Enlist only notes who
 * joins or leaves a pass; Tidy works these notes into the sorted entries, and Run calls Tidy
 * before it walks them. So the entries stay in place while callbacks enlist others.
 */
#include "engine/scene/scene.h"

#include <algorithm>
#include <iterator>

namespace engine {

void Scene::Enlist(Component& component) {
  const std::uint8_t wanted = component.WantedPasses();
  for (int i = 0; i < FramePassCount; ++i) {
    const std::uint8_t bit = Component::Bit(FramePass(i));
    const bool listed = component.life.listedIn & bit;
    // The bit in listedIn stays set until Tidy erases the entry, so a component that returns
    // before then is not entered twice.
    if (listed && !(wanted & bit)) passes[i].hasLeavers = true;
    if (!listed && (wanted & bit)) passes[i].joining.push_back({component.life.order, component});
  }
  component.life.listedIn |= wanted;
}

void Scene::Tidy(FramePass pass) {
  PassList& list = passes[std::size_t(pass)];
  if (!list.joining.empty()) {
    std::sort(list.joining.begin(), list.joining.end());
    merged.clear();
    std::merge(list.entries.begin(), list.entries.end(), list.joining.begin(), list.joining.end(),
               std::back_inserter(merged));
    list.entries.assign(merged.begin(), merged.end());
    list.joining.clear();
  }
  if (!std::exchange(list.hasLeavers, false)) return;
  std::erase_if(list.entries, [bit = Component::Bit(pass)](const Entry& entry) {
    Component* component = entry.component.Get();
    if (component && (component->WantedPasses() & bit)) return false;
    if (component) component->life.listedIn &= std::uint8_t(~bit);
    return true;
  });
}

void Scene::Run(FramePass pass, bool state) {
  if (pass == FramePass::Update) {
    // Removes components that have gone from these two lists, because their passes may not run for hours.
    Tidy(FramePass::Pause);
    Tidy(FramePass::Focus);
  }
  Tidy(pass);
  for (const Entry& entry : passes[std::size_t(pass)].entries) {
    if (Component* component = entry.component.Get(); component && component->IsRunning()) {
      component->RunPass(pass, state);
    }
  }
}

void Scene::Clear() {
  const auto isWhole = [](const SceneObject* root) { return !root->IsDying(); };
  for (;;) {
    // Searches afresh after each Destroy, whose callbacks may change the roots. Destroy ignores a
    // dying root, so choosing one here would loop forever.
    const auto newest = std::find_if(roots.rbegin(), roots.rend(), isWhole);
    if (newest == roots.rend()) return;
    Destroy(*newest);
  }
}

}  // namespace engine
