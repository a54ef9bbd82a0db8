/*
 * Imports a GLB together with pictures from an ASTC profile, or geometry alone, and builds its
 * scene under the parent given in the request. The routes share one order: obtain and check the
 * bytes, then `Load`, `Instantiate` and `Finish` on one `ImportRun`. Bound content divides into
 * models, world geometry and geometry-only files, while a local profile is loaded as a preview.
 * Models and world geometry also have passes that work on the same run and bytes, so each pass
 * must keep its place between the steps.
 */
#include "host/geometry/astc_profile_geometry_loader.h"

#include "content/local/local_asset_reader.h"
#include "content/trust/sha256_digest.h"
#include "host/geometry/model_passes.h"
#include "host/geometry/world_passes.h"
#include "import/astc/astc_mip_policy.h"
#include "import/astc/astc_profile_import_addon.h"
#include "import/geometry/armor_import_policy.h"
#include "import/geometry/geometry_only_import_addon.h"
#include "import/geometry/glb_header.h"
#include "import/pacing/glb_read_buffers.h"
#include "measure/asset_load_diagnostics.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"
#include "runtime/file.h"

namespace orvessa {
namespace {

using Step = ImportRun::Step;
using Options = ASTCProfileImportAddon::Options;

constexpr int WorldAnisotropy = 4;
// Checked against the file size before the buffer is allocated, so a larger file fails without
// taking that memory.
constexpr std::int64_t LargestPreview = 512 * Mebibyte;

// The texts name the measured stages of the import, and `failure` is the message for this caller.
// Only the load step also names a stage for creating the importer.
Step LoadStep(const char* failure) {
  return {"astc.profile.Load.invoke", "astc.profile.Load.await", failure, {}, "astc.profile.importer.create"};
}

Step InstantiateStep(const char* failure) {
  return {"astc.profile.Instantiate.invoke", "astc.profile.Instantiate.await", failure};
}

Task<SharedBytes> ReadGlb(std::string root, DeclaredFile geometry, const char* stallStage, CancelToken token) {
  auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::GlbRead, token);
  const auto stall = StallStageLog::Begin(stallStage, "await_wall", geometry.path);
  SharedBytes glb = co_await GlbReadBuffers::ReadVerified(std::move(root), std::move(geometry), token);
  // Completed before the cancellation check, so a read that finished counts as finished even if
  // its bytes are then dropped.
  stage.Complete();
  token.ThrowIfCancelled();
  co_return glb;
}

SharedBytes ReadPreview(const FilePath& path, std::string_view hash) {
  File file(path, File::Mode::Read);
  // A file shorter than a GLB header is refused here as well, with the same message as one that is
  // too large.
  Demand(file.Size() >= std::int64_t{GlbHeader::Size} && file.Size() <= LargestPreview,
         "Profile geometry exceeds limit");
  Bytes glb(file.Size());
  file.ReadExactly(glb);
  // The hash is taken over the buffer that is returned, so a later change of the file on disk
  // cannot affect the import.
  Demand(FastSha256::Hash(glb).Matches(hash), "ASTC profile geometry hash differs");
  return Share(std::move(glb));
}

// The manifest is awaited first, inside the capture, and its decoding is then handed to a worker.
// The index is shared as const because several add-ons and callers may hold it.
Task<Snapshot<ImageProfileASTCIndex>> IndexOf(Task<Bytes> manifest) {
  co_return co_await RunOnWorker([bytes = co_await std::move(manifest)] {
    return std::make_shared<const ImageProfileASTCIndex>(DecodeASTCManifest(bytes));
  });
}

// Does nothing when the import kept its full textures. It is called after `Instantiate`, when the
// scene under `parent` exists.
void RegisterReduced(const std::shared_ptr<ASTCProfileImportAddon>& textures, Ref<SceneObject> parent) {
  if (!textures->HasReducedTextures()) return;
  const auto scope = GamePerformance::Measure("World.MipPolicyRegister");
  ASTCMipPolicy::Register(textures, parent);
}

}  // namespace

Task<LoadedImport> ASTCProfileGeometryLoader::LoadContent(std::string root, Snapshot<ASTCContentBinding> binding,
                                                          Request request) {
  const auto stall = StallStageLog::Begin("astc.LoadContent.binding", "await_wall");
  if (!request.parent) throw NullArgumentError("parent");
  // Geometry-only content takes its own route, because the other overload needs an image index to
  // compare the GLB with.
  if (binding->IsGeometryOnly()) co_return co_await LoadGeometryOnly(std::move(root), binding, request);
  co_return co_await LoadContent(std::move(root), binding->Geometry(), binding->Index(), request);
}

Task<LoadedImport> ASTCProfileGeometryLoader::LoadGeometryOnly(std::string root, Snapshot<ASTCContentBinding> binding,
                                                               Request request) {
  const std::string& path = binding->Geometry().path;
  const SharedBytes glb = co_await ReadGlb(std::move(root), binding->Geometry(), "astc.geometry.read", request.token);
  {
    const auto stall = StallStageLog::Begin("astc.geometry.validate", "await_wall", path);
    // The geometry must pass before an importer sees it. The lambda holds the binding and the
    // bytes by value, which keeps them alive on the worker. Its timing is captured there and
    // emitted by this coroutine.
    StallStageLog::Emit(co_await RunOnWorker([binding, glb, token = request.token] {
      const auto work = StallStageLog::Begin("astc.geometry.validate.worker", "sync_elapsed");
      binding->GeometryOnly()->ValidateGeometry(*glb, token);
      return work.Capture();
    }));
  }
  ImportRun run(request.isWorld ? ImportKind::World : ImportKind::Model, request.token);
  // No texture add-on is passed and texture levels are off. The animation setting depends on the
  // path, as it does for models.
  co_await run.Load(glb, path, {.animations = ArmorImportPolicy::Animation(path), .textureLevels = false},
                    {std::make_shared<GeometryOnlyImportAddon>()},
                    {"astc.gltf.Load.invoke", "astc.gltf.Load.await", "Geometry-only glTF import failed"});
  co_await run.Instantiate(request.parent, {"astc.gltf.Instantiate.invoke", "astc.gltf.Instantiate.await",
                                            "Geometry-only scene creation failed"});
  co_return run.Finish();
}

Task<LoadedImport> ASTCProfileGeometryLoader::LoadContent(std::string root, DeclaredFile geometry,
                                                          Snapshot<ImageProfileASTCIndex> index, Request request) {
  const auto stall = StallStageLog::Begin("astc.LoadContent.profile", "await_wall", geometry.path);
  // An index made for another GLB is refused before anything is read. The null test comes first,
  // since the comparison uses the index.
  if (!request.parent || !index || index->GeometryHash() != geometry.sha256)
    throw ArgumentError("Bound geometry required");
  // World geometry gets an empty source, and `LoadWorld` is not given one at all.
  CurveSource curves = request.isWorld ? CurveSource() : CurveSource(persistentRoot, geometry, request.token);
  // `root` is copied here because both routes below still need it for the textures.
  const SharedBytes glb = co_await ReadGlb(root, geometry, "astc.profile.read", request.token);
  if (request.isWorld) co_return co_await LoadWorld(glb, std::move(root), geometry.path, std::move(index), request);

  ImportRun run(ImportKind::Model, request.token);
  ModelPasses passes(run, glb, std::move(curves));
  const auto textures = std::make_shared<ASTCProfileImportAddon>(index, root, Options{request.astcIsYFlipped});
  gltf::Settings settings{.animations = ArmorImportPolicy::Animation(geometry.path)};
  ImportRun::AddOns addOns{textures};
  // Comes before `Load` because it may change the settings and append add-ons, which are then
  // moved into the run.
  co_await passes.Prepare(&settings, &addOns);
  co_await run.Load(glb, geometry.path, settings, std::move(addOns), LoadStep("ASTC content glTF import failed"));
  // Runs between the two steps: the GLB is loaded, but no scene objects have been made from it
  // yet.
  co_await passes.Apply();
  co_await run.Instantiate(request.parent, InstantiateStep("ASTC content scene creation failed"));
  RegisterReduced(textures, request.parent);
  co_return run.Finish();
}

Task<LoadedImport> ASTCProfileGeometryLoader::LoadWorld(SharedBytes glb, std::string root, std::string path,
                                                        Snapshot<ImageProfileASTCIndex> index, Request request) {
  ImportRun run(ImportKind::World, request.token);
  WorldPasses passes(run, glb, path);
  // Unlike the model route, this one asks for shared textures and passes on the retexture choice
  // of the world passes.
  const auto textures = std::make_shared<ASTCProfileImportAddon>(
      index, root,
      Options{.isYFlipped = request.astcIsYFlipped, .shareTextures = true, .retexture = WorldPasses::Retexture()});
  ImportRun::AddOns addOns{textures};
  // World passes may add add-ons but do not touch the settings, which are given directly in the
  // call below.
  passes.Prepare(&addOns);
  co_await run.Load(glb, path, {.anisotropy = WorldAnisotropy}, std::move(addOns),
                    LoadStep("ASTC content glTF import failed"));
  co_await passes.BeforeInstance();
  co_await run.Instantiate(request.parent, InstantiateStep("ASTC content scene creation failed"));
  // Takes the parent because it works on the finished instance, so it cannot move ahead of
  // `Instantiate`.
  co_await passes.AfterInstance(request.parent);
  RegisterReduced(textures, request.parent);
  co_return run.Finish();
}

Task<LoadedImport> ASTCProfileGeometryLoader::LoadContent(std::string root, DeclaredFile geometry,
                                                          DeclaredFile metadata, DeclaredFile sourceProfile,
                                                          Request request) {
  if (!request.parent) throw NullArgumentError("parent");
  const auto index = co_await IndexOf(LocalAssetReader::ReadVerified(root, std::move(metadata), request.token));
  // Compares the declared hashes with those in the index, which ties the three files together
  // before the GLB is read. The source profile itself is not opened here.
  Demand(index->GeometryHash() == geometry.sha256 && index->ProfileHash() == sourceProfile.sha256,
         "ASTC content geometry/profile identity differs");
  co_return co_await LoadContent(std::move(root), std::move(geometry), index, request);
}

Task<LoadedImport> ASTCProfileGeometryLoader::Load(PreparedASTCProfile prepared, Request request) {
  // Copied in a statement of its own because the next line moves `prepared`, and the order in
  // which arguments are initialized is unspecified.
  const FilePath geometryRoot = prepared.root;
  return LoadVerified(geometryRoot, std::move(prepared), std::move(request));
}

Task<LoadedImport> ASTCProfileGeometryLoader::Load(FilePath geometryRoot, std::string astcRoot, Request request) {
  if (!request.parent) throw NullArgumentError("parent");
  // The manifest's length need not match the bound, which is just an upper limit. The geometry
  // hash it contains is the one that the GLB is compared with later.
  const auto index =
      co_await IndexOf(LocalAssetReader::Read(astcRoot, "manifest.json", ASTCContentBinding::LargestMetadata,
                                              /*exact=*/false, request.token));
  co_return co_await LoadVerified(std::move(geometryRoot), {std::move(astcRoot), index}, request);
}

Task<LoadedImport> ASTCProfileGeometryLoader::LoadVerified(FilePath geometryRoot, PreparedASTCProfile profile,
                                                           Request request) {
  // When both are missing, the error names the parent.
  if (!request.parent || !profile.index) throw NullArgumentError(request.parent ? "prepared" : "parent");
  const FilePath path = geometryRoot / ASTCProfileDelivery::GeometryFile;
  // Reading and hashing the whole file happen on a worker. The lambda has its own copies of the
  // path and the index.
  const SharedBytes glb = co_await RunOnWorker(
      [path, index = profile.index] { return ReadPreview(path, index->GeometryHash()); }, request.token);
  ImportRun run(ImportKind::Preview, request.token);
  const auto textures =
      std::make_shared<ASTCProfileImportAddon>(profile.index, profile.root, Options{request.astcIsYFlipped});
  // A preview uses default settings and no passes, and its textures are not registered with the
  // mip policy afterwards.
  co_await run.Load(glb, path, {}, {textures}, LoadStep("ASTC profile glTF import failed"));
  co_await run.Instantiate(request.parent, InstantiateStep("ASTC profile instance creation failed"));
  co_return run.Finish();
}

}  // namespace orvessa
