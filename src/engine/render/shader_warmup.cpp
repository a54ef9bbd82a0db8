/*
 * Works through a list of wanted shader variants in the order in which they were added. Both forms
 * of Add build an entry and hand it to Want, which drops known ones; Warm then takes entries from
 * index `done` on and passes them to Draw. Finished entries stay in the list, so that adding one
 * of them again causes no second draw.
 */
#include "engine/render/shader_warmup.h"

#include <algorithm>

#include "engine/render/frame/mesh_drawer.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gpu.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

constexpr int TargetSide = 4;
constexpr std::uint32_t OneTriangle = 3;

}  // namespace

void ShaderWarmup::Add(Shader& shader, std::string_view pass, const std::vector<std::string>& keywords,
                       Geometry geometry) {
  if (!shader.HasPass(pass)) throw ArgumentError(Concat("Shader ", shader.name, " has no pass ", pass), "pass");
  for (const std::string& keyword : keywords)
    if (!shader.HasKeyword(keyword))
      throw ArgumentError(Concat("Shader ", shader.name, " has no keyword ", keyword), "keywords");
  Want({.variant = {shader, std::string(pass), shader.KeywordBits(keywords), geometry}, .keywords = keywords});
}

void ShaderWarmup::Add(Material& material, Ref<Mesh> mesh, Geometry geometry) {
  // Queue and vertex fields take part in the comparison, so the same material is wanted again for
  // a mesh with another layout.
  Variant variant{material.LiveShader(), std::string(MainPass), material.KeywordBits(), geometry, material.Queue()};
  if (mesh) variant.fields.assign(mesh->Fields().begin(), mesh->Fields().end());
  Want({.variant = std::move(variant), .material = material, .mesh = mesh});
}

void ShaderWarmup::Want(Wanted entry) {
  if (std::ranges::count(wanted, entry.variant, &Wanted::variant) == 0) wanted.push_back(std::move(entry));
}

// With 7 entries and `atMost` 5, the first call does 5 and returns false, the second does 2 and
// returns true. An entry whose shader is gone counts as done too, as does every entry without
// graphics.
bool ShaderWarmup::Warm(int atMost) {
  for (; atMost > 0 && done < wanted.size(); --atMost) {
    const Wanted& next = wanted[done++];
    if (next.variant.shader && Gpu::Current()) Draw(next);
  }
  if (done == wanted.size()) target.Reset();
  return done == wanted.size();
}

void ShaderWarmup::Draw(const Wanted& entry) {
  const Variant& variant = entry.variant;
  // The index is missing for a standard pass that the shader does not declare itself; such a pass
  // is drawn below.
  if (const std::optional<int> pass = variant.shader->Source().PassIndex(variant.pass);
      pass && variant.pass != MainPass && variant.pass != ShadowCasterPass) {
    variant.shader->ProgramFor(*pass, variant.keywordBits, variant.geometry);  // no frame draws it by itself
    return;
  }
  const Owned<Material> defaults = Material::Create(*variant.shader, "Warm-up");
  for (const std::string& keyword : entry.keywords) defaults->Switch(keyword, true);
  const Mesh& mesh = entry.mesh && !entry.mesh->Parts().empty() ? *entry.mesh : Stage::Current().Cube();
  // A copy, cut to at most one triangle, so the mesh keeps its own part unchanged.
  MeshPart part = mesh.Parts().front();
  part.indexCount = std::min(part.indexCount, OneTriangle);
  const Mat4 place{1};

  // Kept between calls and released by Warm when nothing is left.
  if (!target) target = RenderTexture::Create({.name = "Warm-up", .width = TargetSide, .height = TargetSide});
  Gpu& gpu = *Gpu::Current();
  MeshDrawer& drawer = *MeshDrawer::Current();
  gpu.SetTarget(target.Get());
  drawer.SetView(drawer.PlainView(TargetSide, TargetSide));
  drawer.BeginSeries();
  drawer.Draw({.mesh = &mesh,
               .part = &part,
               .material = entry.material ? entry.material.Get() : defaults.Get(),
               .place = &place,
               .geometry = variant.geometry},
              variant.pass == MainPass ? DrawPurpose::Seen : DrawPurpose::Shadow);
  gpu.EndTarget();
}

}  // namespace engine
