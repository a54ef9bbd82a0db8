/*
 * Imports a glTF model whose images come from a texture bank, and looks up bank textures by name
 * for materials that have none. Load settles these names first, because the bank add-on takes them
 * when it is made. It then takes one ImportRun through preparation, load, passes, instantiation
 * and finish. ModelPasses works on that same run, so its steps have to stay between those of the
 * run.
 */
#include "host/geometry/texture_bank_geometry_loader.h"

#include "import/geometry/armor_import_policy.h"
#include "import/geometry/glb_header.h"
#include "import/texture_bank/texture_bank.h"
#include "import/texture_bank/texture_bank_import_addon.h"

namespace orvessa {
namespace {

using Bank = TextureBankGeometryLoader::Bank;

// Returns the groups of the images. A group is an id up to its last dot.
std::vector<NamedTexture> GroupsOf(const NamedTextures& images) {
  std::vector<NamedTexture> groups;
  // First appearance sets the order, and FindByName takes the first group that fits.
  for (const auto& [index, image] : images) {
    // "hero.body.skin" gives "hero.body."; an id without a dot gives an empty group, because npos
    // + 1 wraps to 0.
    NamedTexture group{image.id.substr(0, image.id.rfind('.') + 1), image.sourcePackage};
    if (std::ranges::find(groups, group) == groups.end()) groups.push_back(std::move(group));
  }
  return groups;
}

Task<std::optional<NamedTexture>> FindByName(Bank bank, const std::vector<NamedTexture>* groups, std::string name,
                                             CancelToken token) {
  // The plain name is tried in every group before the suffix, so a plain match in the last group
  // wins over "_ori" in the first.
  for (const char* suffix : {"", "_ori"}) {
    for (const NamedTexture& group : *groups) {
      const NamedTexture guess{group.id + name + suffix, group.sourcePackage};
      if (!bank->HasPackage(guess.id)) continue;
      try {
        co_await bank->Resolve(guess.id, guess.sourcePackage, token);
        co_return guess;
      } catch (const Error& error) {
        // These failures rule out just this guess, and the search goes on. Other errors end it.
        if (!IsExactly<DataError>(error) && !TextureBank::IsUnavailable(std::current_exception())) throw;
      }
    }
  }
  co_return std::nullopt;
}

}  // namespace

Task<NamedTextures> TextureBankGeometryLoader::NamedMaterialTextures(Bank bank, Bindings bindings, CancelToken token) {
  const std::vector<NamedTexture> groups = GroupsOf(bindings->images);
  NamedTextures named;
  for (const auto& [material, name] : bindings->untexturedMaterials) {
    if (name.starts_with(TextureBankImportAddon::PlaceholderPrefix)) continue;
    // A material without a match gets no entry. `groups` is passed by pointer, which holds because
    // the search is awaited here.
    if (auto found = co_await FindByName(bank, &groups, name, token)) named[material] = std::move(*found);
  }
  co_return named;
}

Task<LoadedImport> TextureBankGeometryLoader::Load(SharedBytes geometry, std::string path, Ref<SceneObject> parent,
                                                   Bank bank, Bindings bindings, CurveSource curves,
                                                   CancelToken token) {
  if (!geometry || geometry->size() < GlbHeader::Size ||
      geometry->size() > TextureBankGeometryBindings::LargestGeometry || !parent || !bank || !bindings)
    throw ArgumentError("Complete geometry, origin, parent and texture bank required");
  NamedTextures named = co_await NamedMaterialTextures(bank, bindings, token);

  ImportRun run(ImportKind::Model, token);
  // Declared after `run`, so destroyed before it: the passes keep a reference to the run.
  // `geometry` is copied, as run.Load needs it again.
  ModelPasses passes(run, geometry, std::move(curves));
  gltf::Settings settings{.animations = ArmorImportPolicy::Animation(path), .textureLevels = false};
  ImportRun::AddOns addOns{
      std::make_shared<TextureBankImportAddon>(bank, bindings->images, bindings->isYFlipped, std::move(named))};
  co_await passes.Prepare(&settings, &addOns);
  co_await run.Load(geometry, path, settings, std::move(addOns),
                    {"bank.Load.invoke", "bank.Load.await", "Texture bank glTF import failed"});
  co_await passes.Apply();
  co_await run.Instantiate(
      parent, {"bank.Instantiate.invoke", "bank.Instantiate.await", "Texture bank glTF scene creation failed"});
  co_return run.Finish();
}

}  // namespace orvessa
