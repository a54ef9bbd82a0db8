/*
 * Fills a Model from the bytes of one file, with heavy work on workers and engine objects made in
 * paced steps on the main thread. Run reads the document and shows it to the add-ons, then lets a
 * worker unpack meshes and animations while the images load. Materials follow the textures because
 * binding looks up finished ones; meshes and clips come next, and the last hook sees a filled
 * model. Errors of the importer's own reading and unpacking become UnusableFileError on the
 * worker, while those of add-on hooks pass unchanged.
 */
#include "engine/gltf/make/loader.h"

#include <algorithm>

#include "engine/gltf/make/refusal.h"
#include "engine/gltf/make/texture_loader.h"
#include "engine/gltf/read/meshes.h"

namespace engine::gltf {
namespace {

// Expected main-thread time for each.
constexpr double HookSeconds = 0.0001, MaterialSeconds = 0.00002, TrackSeconds = 0.000002, CurveSeconds = 0.00001;

// Counts the first vertex stream, the skin and the indices. The result sets the pace and decides
// whether a mesh is made in one go.
std::size_t SizeOf(const PreparedMesh& mesh) {
  return mesh.data.streams[0].size() + std::span(mesh.skin).size_bytes() + std::span(mesh.data.indices).size_bytes();
}

}  // namespace

Loader::Loader(Import& import, Settings settings, CancelToken token)
    : import(import), model(*import.model), settings(settings), pacer(import.agent, std::move(token)) {}

Task<> Loader::Run(SharedBytes file) {
  const CancelToken token = pacer.Token();
  // OrRefuse wraps just the reading, so an error thrown by OnDocument below keeps its type.
  auto read = [file = std::move(file)] { return OrRefuse([&] { return ReadSourceFile(file); }); };
  SourceFile source = co_await RunOnWorker(std::move(read), token).Until(token);
  model.document = source.document;
  for (const std::shared_ptr<AddOn>& addOn : import.addOns) {
    co_await pacer.Before(HookSeconds);
    addOn->OnDocument(import, *source.document);
  }

  co_await pacer.Before(HookSeconds);
  // Has to come before the next statement, which moves `source` away. Its constructor also refuses
  // bad texture indices before any unpacking is begun.
  TextureLoader textures(model, source.layout->storage, import.addOns, pacer, settings);
  auto unpack = [source = std::move(source), withAnimations = settings.animations, token] {
    return OrRefuse([&] { return Unpack(*source.document, *source.layout, withAnimations, token); });
  };
  // Taken before the images are awaited, so that both kinds of work overlap.
  Task<Unpacked> unpacking = RunOnWorker(std::move(unpack), token).Until(token);
  unpacking.Ignore();  // if an image fails, too, one error is enough
  co_await textures.LoadAll();
  Unpacked unpacked = co_await std::move(unpacking);

  model.tree = std::move(unpacked.tree);
  co_await MakeMaterials();
  co_await MakeMeshes(std::move(unpacked.meshes));
  if (!unpacked.animations.empty()) co_await MakeClips(std::move(unpacked.animations));
  for (const std::shared_ptr<AddOn>& addOn : import.addOns) {
    co_await pacer.Before(HookSeconds);
    addOn->OnLoaded(import);
  }
  // No pacer step follows the last hook, so a cancellation during it is noticed here.
  token.ThrowIfCancelled();
}

// Runs on a worker and touches no engine objects. One allowance, based on the file's size, spans
// the tree, the meshes and the animations together. Meshes are appended in the order of the
// geometries, so the same index serves for both lists.
Loader::Unpacked Loader::Unpack(const Document& document, const Layout& layout, bool withAnimations,
                                const CancelToken& token) {
  Allowance allowance(layout.storage->FileSize());
  Unpacked unpacked{.tree = Tree(document, layout, allowance)};
  MeshUnpacker meshes(layout, unpacked.tree.geometries, allowance);
  for (const Tree::Geometry& geometry : unpacked.tree.geometries) {
    token.ThrowIfCancelled();
    unpacked.meshes.push_back(meshes.Unpack(geometry, document.meshes[geometry.mesh].name));
  }
  if (withAnimations) unpacked.animations = UnpackAnimations(layout, unpacked.tree, allowance);
  return unpacked;
}

Task<> Loader::MakeMaterials() {
  const std::shared_ptr<const Document> document = model.document;
  const std::size_t named = document->materials.size();
  // True when some primitive has no material. With 3 materials in the document, Repeat then runs 4
  // times, and index 3 asks the maker for None.
  const bool needsStandard = std::ranges::any_of(
      document->meshes, [](const Document::Mesh& mesh) { return std::ranges::count(mesh.materials, None) > 0; });
  co_await pacer.Repeat(named + needsStandard, MaterialSeconds, [&](std::size_t index) {
    Owned<Material> material = import.maker->Make(*document, index < named ? static_cast<int>(index) : None);
    if (material && index < named) TextureLoader::Bind(model, document->materials[index], *material);
    // An empty result of the maker is stored as well; otherwise later materials would move away
    // from their document index.
    model.materials.push_back(std::move(material));
  });
}

Task<> Loader::MakeMeshes(std::vector<PreparedMesh> meshes) {
  for (PreparedMesh& mesh : meshes) {
    // The size has to be taken before the mesh is moved into Create or MeshUpload.
    co_await pacer.BeforeAllocation(SizeOf(mesh));
    if (SizeOf(mesh) <= Pacer::StepBytes) {
      model.meshes.push_back(Mesh::Create(std::move(mesh), true));
      continue;
    }
    MeshUpload upload(std::move(mesh));
    while (upload.BytesLeft() > 0) {
      // The last step is announced with its true size: with 88 KiB left, the agent hears of 88 and
      // not of 256.
      co_await pacer.BeforeUpload(std::min(upload.BytesLeft(), Pacer::StepBytes));
      upload.Continue(Pacer::StepBytes);
    }
    model.meshes.push_back(upload.Finish(true));
    FreeOnWorker(std::move(upload));
  }
}

// The first add-on that returns a sink gets all animations, and the ones after it are not asked.
// Without a sink, a worker joins the curves into tracks and the clips are made here.
Task<> Loader::MakeClips(std::vector<Animation> animations) {
  for (const std::shared_ptr<AddOn>& addOn : import.addOns) {
    co_await pacer.Before(HookSeconds);
    if (std::unique_ptr<AnimationSink> sink = addOn->CreateSink(import, static_cast<int>(animations.size())))
      co_return co_await FeedSink(std::move(sink), std::move(animations));
  }
  using Tracks = std::pair<std::string, std::vector<ClipTrack>>;
  auto join = [animations = std::move(animations)] {
    std::vector<Tracks> clips;
    for (const Animation& animation : animations) clips.emplace_back(animation.name, TracksOf(animation));
    return clips;
  };
  std::vector<Tracks> clips = co_await RunOnWorker(std::move(join), pacer.Token()).Until(pacer.Token());
  for (Tracks& tracks : clips) {
    co_await pacer.Before(TrackSeconds);
    // The model owns the clip before its tracks are set, so a cancellation half way leaves no clip
    // without an owner.
    const Ref<Clip> clip = model.clips.emplace_back(Clip::Create(std::move(tracks.first)));
    co_await pacer.Repeat(tracks.second.size(), TrackSeconds,
                          [&](std::size_t index) { clip->SetTrack(std::move(tracks.second[index])); });
  }
}

// Clips arrive in ascending order, each one announced before its curves. The animations are given
// up before Finish, so a sink has to keep for itself what it still needs then.
Task<> Loader::FeedSink(std::unique_ptr<AnimationSink> sink, std::vector<Animation> animations) {
  for (int clip = 0; clip < std::ssize(animations); ++clip) {
    co_await pacer.Before(CurveSeconds);
    sink->AddClip(clip, animations[clip].name);
    co_await pacer.Repeat(animations[clip].curves.size(), CurveSeconds, [&](std::size_t index) {
      const Curve& curve = animations[clip].curves[index];
      sink->AddCurve(clip, curve.node, curve.path, curve.target, curve.times, curve.values, curve.between);
    });
  }
  FreeOnWorker(std::move(animations));
  co_await pacer.Before(HookSeconds);
  model.clips = sink->Finish();
}

}  // namespace engine::gltf
