/*
 * Loads one glTF file into a Model and builds scene objects from it. Load hands the file to a
 * Loader and must succeed before Instantiate, which can then be called repeatedly, since it only
 * reads the model. Instantiate works through the node tree in paced steps: first the objects, then
 * their renderers, then the clips, and finally it activates the whole. The other methods look up
 * or release parts of the model.
 */
#include "engine/gltf/import.h"

#include "engine/animation/clip_player.h"
#include "engine/gltf/make/loader.h"
#include "engine/gltf/make/refusal.h"
#include "engine/render/renderer.h"

namespace engine::gltf {
namespace {

// Expected main-thread time for each.
constexpr double NodeSeconds = 0.000002, StateSeconds = 0.000002, ActivationSeconds = 0.0001;

using Objects = std::vector<Ref<SceneObject>>;  // for each node of the document

template <class T>
std::vector<Ref<T>> RefsTo(const std::vector<Owned<T>>& owned) {
  return {owned.begin(), owned.end()};
}

// Needs the objects of all nodes, since a joint may stand anywhere in the tree. Without a skeleton
// node, the first joint becomes the root bone, so the skin must have a joint.
Renderer& AddSkinned(SceneObject& object, Ref<Mesh> mesh, const Layout::Skin& skin, const Objects& objects) {
  auto& renderer = object.Add<SkinnedRenderer>();
  renderer.mesh = mesh;
  for (const int joint : skin.joints) renderer.bones.push_back(objects[joint]);
  renderer.rootBone = objects[skin.skeleton == None ? skin.joints.front() : skin.skeleton];
  return renderer;
}

Renderer& AddRigid(SceneObject& object, Ref<Mesh> mesh) {
  auto& renderer = object.Add<MeshRenderer>();
  renderer.mesh = mesh;
  return renderer;
}

// The mesh decides on the kind of renderer: only one with bind poses is skinned. A missing mesh
// still gets a rigid renderer.
void AddRenderer(const Model& model, int node, const Objects& objects) {
  const int index = model.tree.nodes[node].shape;
  if (index == None) return;
  const Tree::Shape& shape = model.tree.shapes[index];
  const Ref<Mesh> mesh = model.meshes[shape.geometry];
  Renderer& renderer = mesh && !mesh->BindPoses().empty()
                           ? AddSkinned(*objects[node], mesh, model.tree.skins[shape.skin], objects)
                           : AddRigid(*objects[node], mesh);
  // The last material of the model is the standard one, for primitives that name none.
  for (const int material : shape.materials)
    renderer.materials.push_back(material == None ? model.materials.back() : model.materials[material]);
}

// The player is made with the first clip, whose name it takes as `first`; a model without clips
// gets no player.
void AddClip(SceneObject& root, Clip& clip) {
  ClipPlayer* player = root.Find<ClipPlayer>();
  if (!player) (player = &root.Add<ClipPlayer>())->first = clip.name;
  player->Add(clip, clip.name);
}

}  // namespace

Import::Import(std::shared_ptr<DeferAgent> agent, std::shared_ptr<MaterialMaker> maker,
               std::vector<std::shared_ptr<AddOn>> addOns)
    : agent(std::move(agent)),
      maker(maker ? std::move(maker) : std::make_shared<MaterialMaker>()),
      addOns(std::move(addOns)),
      model(std::make_unique<Model>()) {
  // Later loops call the add-ons without checking for null. The parameter of the same name has
  // been moved from, hence `this->`.
  std::erase(this->addOns, nullptr);
}

// The import's own tasks stop before those of the add-ons that they may be waiting for.
Import::~Import() {
  StopTasks();
  for (const std::shared_ptr<AddOn>& addOn : addOns) addOn->StopTasks();
}

Task<bool> Import::Load(SharedBytes file, std::string label, Settings settings, CancelToken token) {
  if (std::exchange(begun, true)) throw InvalidOperationError("An import loads one file only");
  model->label = std::move(label);
  // Empties the model on each way out but success, whether the file is unusable or another
  // exception passes through. `begun` stays set, so a new attempt needs a new import.
  AtExit leaveNothing([this] { *model = {}; });
  try {
    Loader loader(*this, settings, std::move(token));
    co_await loader.Run(std::move(file));
  } catch (const UnusableFileError& error) {
    problem = error.Message();
    co_return false;
  }
  leaveNothing.Dismiss();
  co_return loaded = true;
}

Task<Ref<SceneObject>> Import::Instantiate(Ref<SceneObject> parent) {
  if (!loaded) throw InvalidOperationError("The import has loaded no file");
  const Tree& tree = model->tree;
  Pacer pacer(agent, {});
  Owned<SceneObject> root(SceneObject::Create(model->label));
  // Stays inactive until it is complete, because the work can spread over several frames in which
  // a half-built instance would show.
  root->SetActive(false);

  Objects objects(tree.nodes.size());
  // `order` must list parents before their children, as each object is created under that of its
  // parent.
  co_await pacer.Repeat(tree.order.size(), NodeSeconds, [&](std::size_t at) {
    const Tree::Node& node = tree.nodes[tree.order[at]];
    SceneObject& object = SceneObject::Create(node.name, node.parent == None ? &*root : &*objects[node.parent]);
    object.SetLocal(node.rest);
    objects[tree.order[at]] = object;
  });
  co_await pacer.Repeat(tree.order.size(), NodeSeconds,
                        [&](std::size_t at) { AddRenderer(*model, tree.order[at], objects); });
  co_await pacer.Repeat(model->clips.size(), StateSeconds, [&](std::size_t at) {
    // A clip can be missing; its place in the list is then skipped.
    if (model->clips[at]) AddClip(*root, *model->clips[at]);
  });

  co_await pacer.Before(ActivationSeconds);
  // The parent may have been destroyed during the waits. An unset parent is different: the
  // instance then has none.
  if (parent.WasSet() && !parent) co_return {};
  root->SetParent(parent.Get());
  root->SetActive(true);
  for (const std::shared_ptr<AddOn>& addOn : addOns) addOn->OnInstance(*this, *root);
  // Gives up ownership only now; on an earlier exit `root` still owns the unfinished instance.
  co_return root.Release();
}

void Import::AdoptClips(std::vector<Owned<Clip>> clips) { std::ranges::move(clips, std::back_inserter(model->clips)); }

const Document& Import::Source() const {
  if (!model->document) throw InvalidOperationError("The import holds no document");
  return *model->document;
}

// Refuses during loading, when the document is still in use. Instantiate works from the tree and
// needs no document, but Source() does.
void Import::Slim() {
  if (!loaded && model->document) throw InvalidOperationError("The import still needs its document");
  if (model->document) FreeOnWorker(std::move(model->document));
}

std::vector<Ref<Material>> Import::Materials() const { return RefsTo(model->materials); }
std::vector<Ref<Clip>> Import::Clips() const { return RefsTo(model->clips); }

// Gives one entry for each texture, so that positions match. The colour form goes before the data
// form; if neither was set, the entry is an unset reference.
std::vector<Ref<Texture>> Import::Textures() const {
  std::vector<Ref<Texture>> textures;
  for (const Model::TextureForms& forms : model->textures)
    textures.push_back(forms.color.texture.WasSet() ? forms.color.texture : forms.data.texture);
  return textures;
}

// Shapes whose geometry lies beyond the existing meshes are left out. A geometry that several
// shapes share appears once for each.
std::vector<Ref<Mesh>> Import::MeshesOf(int sourceMesh) const {
  std::vector<Ref<Mesh>> meshes;
  for (const Tree::Shape& shape : model->tree.shapes)
    if (shape.mesh == sourceMesh && shape.geometry < std::ssize(model->meshes))
      meshes.push_back(model->meshes[shape.geometry]);
  return meshes;
}

// Finds the object by its path below the instance, so the result is that instance's own copy; null
// if the tree does not show the node.
SceneObject* Import::Node(SceneObject& instance, int sourceNode) const {
  return model->tree.Shows(sourceNode) ? instance.AtPath(model->tree.PathOf(sourceNode)) : nullptr;
}

}  // namespace engine::gltf
