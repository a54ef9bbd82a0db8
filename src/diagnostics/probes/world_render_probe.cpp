/*
 * Adds up draws and triangles of the visible mesh renderers per shader, and disables chosen
 * renderers until "clear". Hide keeps references to those it disabled, and "clear" enables exactly
 * these again. Describe skips disabled renderers, so calling it before and after Hide shows what
 * they cost.
 */
#include "diagnostics/probes/world_render_probe.h"

#include <algorithm>
#include <map>

#include "engine/render/detail_group.h"
#include "engine/scene/scene.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int TriangleCorners = 3;

struct Group {
  int renderers = 0, draws = 0;
  std::int64_t triangles = 0;
};

std::string ShaderOf(const Ref<Material>& material) {
  const Shader* shader = material ? material->LiveShader() : nullptr;
  return shader ? shader->name : "none";
}

bool Matches(const MeshRenderer& renderer, std::string_view token) {
  // Tested first, so "lod" is never compared with names.
  if (token == "lod") return renderer.Owner().FindAbove<DetailGroup>();
  const auto has = [&](std::string_view name) { return FindNoCase(name, token) != name.npos; };
  return has(renderer.Owner().name) || std::ranges::any_of(renderer.materials, [&](const Ref<Material>& material) {
           return material && material->LiveShader() && has(material->LiveShader()->name);
         });
}

}  // namespace

std::string WorldRenderProbe::Describe(int top) const {
  std::vector<MeshRenderer*> renderers;
  scene.Collect(renderers, Include::ActiveOnly);
  std::map<std::string, Group> groups;
  Group total;
  for (const MeshRenderer* renderer : renderers) {
    if (!renderer->IsEnabled() || renderer->HiddenFor() || !renderer->WasSeen()) continue;
    ++total.renderers;
    const std::span<const MeshPart> parts = renderer->mesh ? renderer->mesh->Parts() : std::span<const MeshPart>();
    for (std::size_t slot = 0; slot < renderer->materials.size(); ++slot) {
      // A material slot beyond the mesh's parts counts as a draw without triangles.
      const std::int64_t triangles = slot < parts.size() ? parts[slot].indexCount / TriangleCorners : 0;
      Group& group = groups[ShaderOf(renderer->materials[slot])];
      // A renderer counts for the shader of its first slot only. With shaders A and B in two
      // slots, A gets r=1 d=1 and B gets r=0 d=1.
      group.renderers += slot == 0;
      for (Group* sum : {&group, &total}) {
        ++sum->draws;
        sum->triangles += triangles;
      }
    }
  }
  std::vector<std::pair<std::string, Group>> sorted(groups.begin(), groups.end());
  // Shaders with equal triangles keep the map's order by name.
  std::ranges::stable_sort(sorted, std::greater(), [](const auto& entry) { return entry.second.triangles; });
  std::string text = Concat("renderers=", total.renderers, " draws=", total.draws, " tris=", total.triangles,
                            " hidden=", hidden.size());
  // A `top` above the number of shaders, or a negative one, which turns into a huge unsigned
  // number, shows all.
  for (const auto& [shader, group] : std::span(sorted).first(std::min<std::size_t>(top, sorted.size())))
    text += Concat(" | ", shader, " r=", group.renderers, " d=", group.draws, " t=", group.triangles);
  return text;
}

int WorldRenderProbe::Hide(std::string_view token) {
  int changed = 0;
  if (token == "clear") {
    for (const Ref<MeshRenderer>& renderer : std::exchange(hidden, {})) {
      if (!renderer) continue;
      renderer->SetEnabled(true);
      ++changed;
    }
    return changed;
  }
  std::vector<MeshRenderer*> renderers;
  scene.Collect(renderers, Include::ActiveOnly);
  for (MeshRenderer* renderer : renderers) {
    // Skipping disabled renderers keeps "clear" from enabling one that was already off, and keeps
    // the list free of duplicates.
    if (!renderer->IsEnabled() || !Matches(*renderer, token)) continue;
    renderer->SetEnabled(false);
    hidden.emplace_back(renderer);
    ++changed;
  }
  return changed;
}

}  // namespace orvessa
