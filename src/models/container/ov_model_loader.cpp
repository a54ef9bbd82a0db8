/*
 * Loads a model container from disk or memory and builds scene objects from it. Reading, parsing
 * and mesh preparation run on workers; nodes, renderers, materials and clips are then created step
 * by step in InstantiateAsync, which waits for later frames when a mesh upload exceeds the shared
 * vertex budget. The root stays inactive until meshes and clips are complete, and only then joins
 * its parent. Indices from the decoded data are used without further checks, since the decoder has
 * validated them.
 */
#include "models/container/ov_model_loader.h"

#include "engine/animation/clip_player.h"
#include "engine/render/renderer.h"
#include "import/animation/compact_animation_addon.h"
#include "import/pacing/glb_read_buffers.h"
#include "measure/game_performance.h"
#include "models/container/ov_model_file.h"
#include "runtime/file.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

// Counts the vertices uploaded in the current frame. CreateMesh takes it from ProcessWide, so that
// loads running at the same time share one limit.
class VertexBudget {
 public:
  // Returns false when the frame's limit is reached. The first mesh of a frame always fits.
  bool Take(std::size_t vertices) {
    // Stores the current frame and compares it with the stored one, so the count restarts on the
    // first call of a new frame.
    if (std::exchange(frame, MainThread::Frame()) != MainThread::Frame()) taken = 0;
    if (taken > 0 && taken + vertices > OVModelLoader::VerticesPerFrame) return false;
    taken += vertices;
    return true;
  }

 private:
  int frame = -1;
  std::size_t taken = 0;
};

std::shared_ptr<Bytes> ReadContainer(const FilePath& path, const CancelToken& token) {
  File file(path, File::Mode::Read);
  const std::size_t size = file.Size();
  // Checked before the buffer is rented, so that a wrong size does not cost memory.
  DemandOfContainer(size >= OVModelFile::HeaderBytes && size <= OVModelFile::MaximumFileBytes,
                    "file size out of range");
  std::shared_ptr<Bytes> bytes = GlbReadBuffers::Rent(size);
  // Reads in pieces of 1 MiB so that cancelling takes effect between them: a file of 2.5 MiB takes
  // three reads, the last of half a MiB.
  for (std::size_t done = 0; done < size; done += Mebibyte) {
    token.ThrowIfCancelled();
    const std::span piece = std::span(*bytes).subspan(done, std::min<std::size_t>(Mebibyte, size - done));
    if (file.Read(piece) != piece.size()) throw EndOfStreamError("OVM file truncated while reading");
  }
  // Reading exactly `size` bytes would not notice that the file has grown meanwhile.
  if (std::size_t(file.Size()) != size) throw IoError("OVM file changed while reading");
  return bytes;
}

// The result has the order of data.meshes; InstantiateAsync pairs the two by index.
std::vector<PreparedMesh> PrepareMeshes(const OVModelData& data) {
  std::vector<PreparedMesh> meshes;
  for (const OVModelMesh& mesh : data.meshes) meshes.emplace_back(mesh.data);
  return meshes;
}

// One pass is enough because a parent precedes its children. The objects keep the order of
// data.nodes, so that meshes, joints and sockets can use their node index here.
void AddNodes(const OVModelData& data, OVModelInstance& instance) {
  const auto scope = GamePerformance::Measure("Actors.OVModel.Nodes");
  for (const OVModelNode& node : data.nodes) {
    SceneObject& object =
        SceneObject::Create(node.name, node.parent < 0 ? &*instance.root : &*instance.nodes[node.parent]);
    object.SetLocal(node.pose);
    instance.nodes.emplace_back(object);
  }
}

// Takes the last mesh of the instance, so it must be called right after that mesh is added and
// before the next one.
Renderer& AddRenderer(const OVModelData& data, const OVModelMesh& source, const OVModelInstance& instance) {
  SceneObject* target = &*instance.nodes[source.node];
  // When several meshes share a node, the first renderer sits on the node itself and each later
  // one on a child of its own.
  if (target->Find<Renderer>()) target = &SceneObject::Create(source.data.name, target);
  if (source.skin < 0) {
    auto& rigid = target->Add<MeshRenderer>();
    rigid.mesh = instance.meshes.back();
    return rigid;
  }
  auto& skinned = target->Add<SkinnedRenderer>();
  skinned.mesh = instance.meshes.back();
  // Keeps the order of the skin's joints, because the bone indices in the weights and the bind
  // poses refer to it.
  for (const int joint : data.skins[source.skin].joints) skinned.bones.push_back(instance.nodes[joint]);
  skinned.rootBone = instance.nodes[source.rootBone];
  skinned.localBounds = source.skinBounds;
  skinned.boundsFollowPose = false;
  return skinned;
}

}  // namespace

// Finds the first socket of kind 0 with this name; sockets of the other kind are ignored. Returns
// null when there is none.
SceneObject* OVModelInstance::Socket(std::string_view name) const {
  for (const OVModelSocket& socket : sockets)
    if (socket.kind == 0 && socket.name == name) return nodes[socket.node].Get();
  return nullptr;
}

Task<Snapshot<OVModelData>> OVModelLoader::ReadAsync(FilePath path, CancelToken token, BakedTables baked) {
  if (path.empty()) throw NullArgumentError("path");
  return RunOnWorker(
      [=] {
        // The buffer returned by ReadContainer lives until the end of this statement, and so
        // throughout Parse.
        return std::make_shared<const OVModelData>(OVModelFormat::Parse(*ReadContainer(path, token), token, baked));
      },
      token);
}

Task<Snapshot<OVModelData>> OVModelLoader::ParseAsync(SharedBytes file, CancelToken token, BakedTables baked) {
  // The lambda holds its own reference to the bytes, which keeps them alive while the worker
  // parses them.
  return RunOnWorker([=] { return std::make_shared<const OVModelData>(OVModelFormat::Parse(*file, token, baked)); },
                     token);
}

Task<OVModelInstance> OVModelLoader::LoadAsync(FilePath path, Ref<SceneObject> parent, MaterialFactory materials,
                                               CancelToken token, std::string label) {
  const Snapshot<OVModelData> data = co_await ReadAsync(path, token);
  co_return co_await InstantiateAsync(data, parent, std::move(materials), token,
                                      label.empty() ? path.stem().string() : label);
}

Task<OVModelInstance> OVModelLoader::InstantiateAsync(Snapshot<OVModelData> data, Ref<SceneObject> parent,
                                                      MaterialFactory materials, CancelToken token, std::string label) {
  // Names the missing argument; when both are missing it is "data".
  if (!data || !materials) throw NullArgumentError(data ? "materials" : "data");
  std::vector<PreparedMesh> prepared = co_await RunOnWorker([data] { return PrepareMeshes(*data); }, token);
  token.ThrowIfCancelled();

  OVModelInstance instance{.sockets = data->sockets, .meta = data->meta};
  instance.root = Owned<SceneObject>(SceneObject::Create(label.empty() ? "OVModel" : label));
  // The work below spans several frames, and the half-built model must not be active in between.
  instance.root->SetActive(false);
  instance.materials.resize(data->materials.size());
  AddNodes(*data, instance);
  for (std::size_t index = 0; const OVModelMesh& source : data->meshes) {
    instance.meshes.push_back(co_await CreateMesh(std::move(prepared[index++]), token));
    Renderer& renderer = AddRenderer(*data, source, instance);
    // Goes through the submeshes in the order of the mesh's parts, so the renderer's materials
    // line up with them.
    for (const OVModelSubmesh& submesh :
         std::span(data->submeshes).subspan(source.firstSubmesh, source.data.parts.size())) {
      const OVModelMaterialSpec& spec = data->materials[submesh.material];
      Ref<Material>& material = instance.materials[submesh.material];
      // The factory is called on the first use of a material: submeshes with materials 0, 1, 0
      // call it twice. Materials without a submesh stay unset.
      if (!material) material = materials(spec);
      if (!material) throw DataError("OVM material factory returned null for " + spec.name);
      renderer.materials.push_back(material);
    }
  }
  // AddClips takes the front clip as the first to play, so the list must not be empty.
  if (!data->clips.empty()) co_await AddClips(data, &instance, token);

  if (parent.WasSet()) instance.root->SetParent(&*parent);
  instance.root->SetActive(true);
  co_return instance;
}

Task<Owned<Mesh>> OVModelLoader::CreateMesh(PreparedMesh prepared, CancelToken token) {
  // Read before `prepared` is moved into the upload.
  const std::size_t vertices = prepared.data.vertexCount;
  // Rounds up: a mesh with 2.5 times the limit is sent in 3 slices. The decoder refuses meshes
  // without vertices, so at least one slice runs and creates the upload for Finish.
  const std::size_t slices = (vertices + VerticesPerFrame - 1) / VerticesPerFrame;
  std::optional<MeshUpload> upload;
  // Each slice of a large mesh asks for the full limit, which fits only in a frame where nothing
  // has been taken yet; small meshes can share a frame.
  for (std::size_t left = slices; left > 0; --left) {
    while (!ProcessWide<VertexBudget>().Take(std::min(vertices, VerticesPerFrame))) co_await NextFrame(token);
    token.ThrowIfCancelled();
    const auto scope = GamePerformance::Measure("Actors.OVModel.Mesh");
    if (!upload) upload.emplace(std::move(prepared));
    // Divides what is left among the remaining slices, and the last one asks for all of it: 100
    // bytes in 3 slices give 33, 33 and 34.
    upload->Continue(upload->BytesLeft() / left);
  }
  co_return upload->Finish(/*keepData=*/true);
}

Task<> OVModelLoader::AddClips(Snapshot<OVModelData> data, OVModelInstance* instance, CancelToken token) {
  {
    // The enclosing block ends this measurement before the await below, so waiting is not counted.
    const auto scope = GamePerformance::Measure("Actors.OVModel.Clips");
    instance->clips = CompactAnimationAddon::CreateClips(data->curves);
    // The decoder adds a name to the curves for each clip it adds, so both lists have the same
    // order.
    for (std::size_t i = 0; i < data->clips.size(); ++i)
      instance->clips[i]->wrap = data->clips[i].loop ? ClipWrap::Loop : ClipWrap::Once;
  }
  co_await CompactAnimationAddon::Fill({instance->clips.begin(), instance->clips.end()}, {data, &data->curves}, token,
                                       "ovm " + instance->root->name);
  token.ThrowIfCancelled();
  // Added after the clips have been filled and cancellation checked, so the player does not get
  // unfinished clips.
  auto& player = instance->root->Add<ClipPlayer>();
  for (const Owned<Clip>& clip : instance->clips) player.Add(*clip, clip->name);
  player.first = instance->clips.front()->name;
}

}  // namespace orvessa
