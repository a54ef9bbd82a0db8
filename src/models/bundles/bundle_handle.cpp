/*
 * Loads templates out of one open bundle and owns what it makes of them. A request for an asset
 * reads and parses the container, fetches the textures of its materials, and then builds the
 * object with its meshes, clips and materials. Reading and checking run on workers, while the maps
 * and the list of owned objects stay with the main thread. Textures may come from a bundle that
 * this one leases, so the leases must outlast the objects made here.
 */
#include "models/bundles/bundle_handle.h"

#include "content/trust/sha256_digest.h"
#include "engine/engine.h"
#include "engine/gltf/names.h"
#include "import/astc/astc_chain_layout.h"
#include "import/astc/etc2_texture_data.h"
#include "import/geometry/runtime_shader_resources.h"
#include "import/pacing/texture_upload_scheduler.h"
#include "models/materials/actor_lit_materials.h"
#include "models/materials/legacy_actor_alpha.h"
#include "runtime/demand.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

TextureFormat FormatOf(int blockSize) {
  if (blockSize == 0) return TextureFormat::Etc2Rgba8;
  for (const auto format :
       {TextureFormat::Astc4x4, TextureFormat::Astc5x5, TextureFormat::Astc6x6, TextureFormat::Astc8x8})
    if (BlockOf(format).side == blockSize) return format;
  // Only the sides 4, 5, 6 and 8 have a format here; 7, for example, ends up at this error.
  throw DataError("A bundle's texture has blocks of an unknown size");
}

PooledBuffer LevelsOf(Bytes entry, const OVModelMaterialSpec& spec) {
  const bool isAstc = spec.blockSize != 0;
  // An ASTC texture may have a full chain of levels, an ETC2 texture exactly one.
  Demand(spec.width >= 1 && spec.height >= 1 && spec.mipCount >= 1 &&
             spec.mipCount <= (isAstc ? FullLevelCount(spec.width, spec.height) : 1),
         "A bundle's texture has an impossible size");
  // The chain has no header that is read here, so its length is the only thing compared with the
  // declared size, block and level count. The ETC2 branch instead passes the expected hash and
  // size to the reader.
  if (isAstc)
    Demand(std::ssize(entry) == ASTCChainLayout::ChainBytes(spec.width, spec.height, spec.blockSize, spec.mipCount, 0),
           "A bundle's texture is not of its declared size");
  else
    entry =
        ETC2TextureData::Read(entry, DeliveredFile::Of(spec.textureSha256, std::ssize(entry)), spec.width, spec.height);
  PooledBuffer levels = RentBuffer(entry.size());
  std::ranges::copy(entry, levels.begin());
  return levels;
}

// MaterialOf applies the policy to a single material, so one value in a list is enough. With none
// of the three policies the defaults remain.
LegacyActorAlpha::Policy PolicyOf(const OVModelMaterialSpec& spec) {
  LegacyActorAlpha::Policy policy;
  if (spec.policy == OVModelAlphaPolicy::Cutoff) policy.cutoffs = {spec.alphaCutoff};
  if (spec.policy == OVModelAlphaPolicy::Opaque) policy.opaqueShaders = {0};
  if (spec.policy == OVModelAlphaPolicy::Brighten) policy.brightenShaders = {0};
  return policy;
}

// Makes the same material as importing the model's GLB would.
Owned<Material> MaterialOf(const OVModelMaterialSpec& spec, Ref<Texture> texture) {
  // A document with just this material is enough for the generator, which is asked for index 0. It
  // contains no textures, so the picture is set by hand afterwards.
  gltf::Document document;
  document.materials.push_back({.name = spec.name,
                                .baseColor = spec.baseColor,
                                .metallic = 0,
                                .cutoff = spec.alphaCutoff,
                                .alphaMode = static_cast<int>(spec.alphaMode),
                                .doubleSided = spec.doubleSided,
                                .unlit = spec.unlit});
  Owned<Material> material = RuntimeShaderResources::CreateMaterialGenerator()->Make(document, 0);
  if (texture) material->values.Set(gltf::names::BaseColorTexture.texture, texture);
  if (texture && spec.topLeftOrigin) {
    // Scale (1, -1) and offset (0, 1) turn v into 1 - v, so 0.25 becomes 0.75 and the picture is
    // flipped vertically. The transform has a switch of its own, which must be turned on as well.
    material->values.Set(gltf::names::BaseColorTexture.scaleAndOffset, Vec4(1, -1, 0, 1));
    material->Switch(gltf::names::TextureTransform, true);
  }
  const Ref<Material> all[] = {material};
  LegacyActorAlpha::Apply(all, PolicyOf(spec));
  ActorLitMaterials::Apply(Engine::Current().resources, all);
  return material;
}

}  // namespace

BundleHandle::~BundleHandle() {
  // Tasks stop first, so that none adds to the lists while they are emptied. Objects then go in
  // reverse order of creation: a template before its clips, meshes and materials, and those before
  // their textures. The leases come last, because materials may still use textures of other
  // bundles. Clearing a vector would not promise this order.
  StopTasks();
  lifetime.Cancel();
  loader.StopTasks();
  while (!loaded.empty()) loaded.pop_back();
  while (!dependencies.empty()) dependencies.pop_back();
}

template <class T>
Ref<T> BundleHandle::Keep(Owned<T> made) {
  // The reference is taken before the move, which leaves `made` empty.
  const Ref<T> kept = made;
  loaded.push_back(std::move(made));
  return kept;
}

Task<std::optional<Bytes>> BundleHandle::Read(std::string entry) const {
  // The worker gets its own share of the bundle, so the bundle stays open until the read ends even
  // if this handle is destroyed meanwhile.
  return RunOnWorker([from = bundle, entry = std::move(entry)] { return from->Read(entry); });
}

Task<Ref<SceneObject>> BundleHandle::Asset(const std::string& path) {
  // The map keeps the task, not its result, so a request that arrives during loading joins the
  // load already running.
  if (!assets.contains(path)) assets[path] = LoadAsset(path);
  assets[path].Ignore();
  return assets[path];
}

Task<Ref<SceneObject>> BundleHandle::LoadAsset(std::string path) {
  std::optional<Bytes> file = co_await Read(path);
  Demand(file.has_value(), "Mobile template object is absent from the bundle");
  const Snapshot<OVModelData> data = co_await OVModelLoader::ParseAsync(Share(std::move(*file)), lifetime.Token());
  std::vector<Ref<Texture>> pictures;
  for (const OVModelMaterialSpec& spec : data->materials) {
    // Untextured materials add a null, which keeps the positions in step with spec.index, used
    // below.
    pictures.push_back(spec.textured ? co_await TextureOf(spec) : nullptr);
    Demand(!spec.textured || pictures.back(), "Mobile texture is absent from the bundle");
  }

  // Created below an inactive object, so that the template never runs.
  const Owned<SceneObject> shelf(SceneObject::Create(path));
  shelf->SetActive(false);
  const auto material = [this, pictures](const OVModelMaterialSpec& spec) {
    return Keep(MaterialOf(spec, pictures[spec.index]));
  };
  OVModelInstance instance =
      co_await loader.InstantiateAsync(data, shelf, material, lifetime.Token(), FilePath(path).stem().string());
  // The root is made inactive itself before it leaves the inactive parent. In the opposite order
  // it would be active for a moment.
  instance.root->SetActive(false);
  instance.root->SetParent(nullptr);
  // Meshes and clips are kept before the root, so that the destructor removes the root first.
  for (Owned<Mesh>& mesh : instance.meshes) Keep(std::move(mesh));
  for (Owned<Clip>& clip : instance.clips) Keep(std::move(clip));
  co_return Keep(std::move(instance.root));
}

Task<Ref<Texture>> BundleHandle::TextureOf(const OVModelMaterialSpec& spec) {
  // The hash alone is the key: materials with the same picture share one texture, made with the
  // name, format and size of the first that asked.
  if (!textures.contains(spec.textureSha256)) textures[spec.textureSha256] = LoadTexture(spec);
  return textures[spec.textureSha256];
}

// Returns null when neither this bundle nor one that it needs has the texture.
Task<Ref<Texture>> BundleHandle::LoadTexture(OVModelMaterialSpec spec) {
  std::optional<Bytes> entry = co_await Read("textures/" + spec.textureSha256);
  if (!entry) {
    // Each dependency searches its own dependencies in turn, and the first hit wins. The texture
    // is not kept here, since it belongs to the bundle that loaded it and the lease holds that one
    // open.
    for (const ResourceLease<BundleHandle*>& other : dependencies)
      if (const Ref<Texture> shared = co_await other.Value()->TextureOf(spec)) co_return shared;
    co_return nullptr;
  }
  const TextureOptions options{
      .name = spec.textureId,
      .format = FormatOf(spec.blockSize),
      .width = spec.width,
      .height = spec.height,
      .levels = spec.mipCount,
      .sampling = {Filter::Trilinear, Wrap::Repeat, Wrap::Repeat, GameGraphicsSettings::TextureAnisoLevel()}};
  // The worker owns the bytes and a copy of the spec, so it needs nothing from this handle.
  PooledBuffer levels =
      co_await RunOnWorker([entry = std::move(*entry), spec]() mutable { return LevelsOf(std::move(entry), spec); });
  co_return Keep(co_await TextureUploadScheduler::Upload(options, std::move(levels), nullptr, lifetime.Token()));
}

}  // namespace orvessa
