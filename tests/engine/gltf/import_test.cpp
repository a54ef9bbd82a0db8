/*
 * Checks what an import makes of the flag file: meshes, bones, nodes, clips and materials, all in
 * engine space, where x is mirrored. Most tests change the JSON text of the flag in one place,
 * open it through the fixture, and compare the result with numbers worked out from the file. The
 * last two are about lifetime: the import lets go of the file but owns the objects made from it,
 * and the engine's resources keep one template for each model until it is unloaded.
 */
#include <gmock/gmock.h>

#include "import_fixture.h"
#include "runtime/resources.h"
#include "support/temp_folder.h"

namespace engine::gltf {
namespace {

using testing::ElementsAre;
using ImportTest = ImportFixture;

template <class V>
std::vector<V> Read(const Mesh& mesh, Attribute what) {
  std::vector<V> values;
  mesh.Data()->Read(what, values);
  return values;
}

std::vector<std::string> ChildNames(const SceneObject& object) {
  std::vector<std::string> names;
  for (const SceneObject* child : object.Children()) names.push_back(child->name);
  return names;
}

TEST_F(ImportTest, MeshBonesAndNodesArriveInEngineSpace) {
  SceneObject& model = Open(flag.Pack());
  EXPECT_THAT(ChildNames(model), ElementsAre("flag", "hip"));
  EXPECT_TRUE(model.IsActive());
  EXPECT_TRUE(Near(import->Node(model, 1)->Position(), {-4, 0, 0}));
  EXPECT_EQ(import->Source().nodes[2].extras, R"({"wind":[1,2.5,"west"]})");

  const auto& skinned = *import->Node(model, 2)->Find<SkinnedRenderer>();
  EXPECT_THAT(skinned.bones, ElementsAre(Ref(model.AtPath("hip")), Ref(model.AtPath("hip/tip"))));
  EXPECT_EQ(skinned.materials, import->Materials());
  EXPECT_EQ(skinned.materials[0]->name, "dyed");
  EXPECT_THAT(import->MeshesOf(0), ElementsAre(skinned.mesh));

  const Mesh& mesh = *skinned.mesh;
  EXPECT_EQ(mesh.name, "cloth");
  EXPECT_THAT(Read<Vec3>(mesh, Attribute::Position),
              ElementsAre(Vec3(-1, 0, 0), Vec3(-4, 0, 0), Vec3(-4, 2, 0), Vec3(-1, 2, 0)));
  EXPECT_THAT(Read<Vec2>(mesh, Attribute::Uv0), ElementsAre(Vec2(0, 0), Vec2(1, 0), Vec2(1, 1), Vec2(0, 1)));
  EXPECT_TRUE(Near(Read<Vec3>(mesh, Attribute::Normal)[0], {-0.6, 0, 0.8}));
  EXPECT_TRUE(Near(Read<Vec4>(mesh, Attribute::Tangent)[0], {-0.8, 0, -0.6}));
  EXPECT_EQ(Read<Vec4>(mesh, Attribute::Tangent)[0].w, -1);
  // Mirroring x turns the winding of a triangle round, so the second and third index of each are
  // swapped to keep its front in front.
  EXPECT_THAT(mesh.Data()->indices, ElementsAre(0, 2, 1, 0, 3, 2));
  // A file gives four weights for each vertex, and those of zero are dropped. With one left for
  // each, weights[1] belongs to vertex 1, which hangs on the tip.
  EXPECT_THAT(mesh.Data()->boneCounts, ElementsAre(1, 1, 1, 1));
  EXPECT_EQ(mesh.Data()->weights[1].bone, 1);
  // A bind pose undoes the place of its bone: the tip stands at -4, so the pose moves by 4.
  EXPECT_TRUE(NearPlace(mesh.BindPoses()[1], Place({{4, 0, 0}})));
}

TEST_F(ImportTest, APoseMeansTheSameAsAMatrixOrInParts) {
  for (const char* pose : {R"("translation":[1,2,3],"rotation":[0,0.70710678,0,0.70710678],"scale":[2,1,1])",
                           R"("matrix":[0,0,-2,0, 0,1,0,0, 1,0,0,0, 1,2,3,1])"}) {
    SceneObject& model = Open(flag.With(R"("translation":[1,0,0])", pose).Pack());
    // The turn of 90 degrees about y and the scale of 2 take the tip's (3,0,0) to (0,0,-6). Adding
    // (1,2,3) gives (1,2,-3), and mirroring x gives (-1,2,-3).
    EXPECT_TRUE(Near(model.AtPath("hip/tip")->Position(), {-1, 2, -3})) << pose;
    EXPECT_TRUE(Near(model.AtPath("hip")->Forward(), {-1, 0, 0})) << pose;
  }
}

TEST_F(ImportTest, ClipsMoveTheBonesBetweenTheirKeys) {
  const auto wave = [&](std::string_view sampler) { return flag.With(R"("output":9)", sampler); };
  // The wave lifts the tip by 2 in one second, so a quarter of it gives 0.5. The turn ends at 240
  // degrees after 2 seconds, but the shorter way there is 120 degrees in the other direction; at
  // 0.5 seconds it has gone 30, which puts the tip 3 * sin 30 = 1.5 high.
  const struct {
    GlbFile file;
    int clip;
    float time;
    Vec3 tip;
  } cases[] = {{flag, 0, 0.25f, {-4, 0.5, 0}},
               {flag, 1, 0.5f, {-1 - 3 * 0.866, 1.5, 0}},  // a quarter of the shorter arc
               {flag, 1, 2, {0.5, 3 * 0.866, 0}},
               {wave(R"("output":9,"interpolation":"STEP")"), 0, 0.99f, {-4, 0, 0}},
               {wave(R"("output":9,"interpolation":"STEP")"), 0, 1, {-4, 2, 0}},
               {wave(R"("output":12,"interpolation":"CUBICSPLINE")"), 0, 0.5f, {-5, 1, 0}}};
  for (const auto& [file, clip, time, tip] : cases) {
    SceneObject& model = Open(file.Pack());
    import->Clips()[clip]->wrap = ClipWrap::HoldLast;
    // Some cases sample at the very end of a clip, where HoldLast keeps the last pose.
    ClipPlayer::Sample(*import->Clips()[clip], time, model);
    EXPECT_TRUE(Near(model.AtPath("hip/tip")->Position(), tip, 0.005f)) << "clip " << clip << " at " << time;
  }
  EXPECT_EQ(root->Find<ClipPlayer>()->first, "wave");
  EXPECT_EQ(root->Find<ClipPlayer>()->State("turn")->clip->Length(), 2);
  EXPECT_EQ(Open(flag.Pack(), {}, {.animations = false}).Find<ClipPlayer>(), nullptr);
}

TEST_F(ImportTest, SiblingsGetDistinctNamesAndClipsFindTheRightOne) {
  SceneObject& model = Open(flag.With(R"("children":[1])", R"("children":[3,1,4,5,6])")
                                .With(R"("west"]}})", R"("west"]}},{"name":"tip"},{"name":"tip 2"},{},{"name":"tip"},
                                                        {"name":"in no scene"})")
                                .Pack());
  // The children come in the order 3, 1, 4, 5, 6. Node 3 takes "tip" first. Node 1 cannot become
  // "tip 2", because node 4 has that name in the file, so it gets "tip 3", and node 6 gets "tip
  // 4". Node 5 has no name and is called by its index.
  EXPECT_THAT(ChildNames(*model.AtPath("hip")), ElementsAre("tip", "tip 3", "tip 2", "Node 5", "tip 4"));
  EXPECT_EQ(import->Node(model, 7), nullptr);
  // The clip is meant for node 1. It must move that one and not node 3, although node 3 now bears
  // the name "tip".
  ClipPlayer::Sample(*import->Clips()[0], 0.5f, model);
  EXPECT_TRUE(Near(import->Node(model, 1)->Position(), {-4, 1, 0}));
  EXPECT_TRUE(Near(import->Node(model, 3)->Position(), {-1, 0, 0}));
}

TEST_F(ImportTest, PrimitivesBecomePartsThatShareWhatTheyCan) {
  const std::string same = R"({"attributes":{"POSITION":0,"NORMAL":1,"TANGENT":2,"TEXCOORD_0":3,"JOINTS_0":4,
                               "WEIGHTS_0":5},"mode":6})";
  const std::string bare =
      R"({"attributes":{"POSITION":0,"COLOR_0":5},"mode":6},{"attributes":{"POSITION":0},"mode":1})";
  SceneObject& model = Open(flag.With(R"("material":0})", R"("material":0},)" + same + "," + bare).Pack());
  const auto& renderer = *model.FindBelow<SkinnedRenderer>(Include::Everything);
  const Mesh& mesh = *renderer.mesh;
  // The second primitive names the same attributes as the first and so uses vertices 0 to 3 again.
  // The third has no normals; its two triangles get flat ones, which need corners of their own, 4
  // to 9. The lines add no indices but keep their part, so that parts and materials stay in step.
  EXPECT_THAT(mesh.Data()->indices, ElementsAre(0, 2, 1, 0, 3, 2, 0, 2, 1, 0, 3, 2, 4, 5, 6, 7, 8, 9));
  EXPECT_EQ(mesh.Parts()[3].indexCount, 0);  // lines
  EXPECT_EQ(Read<Vec3>(mesh, Attribute::Normal)[4], Vec3(0, 0, 1));
  EXPECT_EQ(Read<Vec4>(mesh, Attribute::Color)[0], Vec4(1));
  // Vertex 5 is the second corner of the first flat triangle, and after the swap that is vertex 2
  // of the file.
  EXPECT_EQ(Read<Vec4>(mesh, Attribute::Color)[5], Vec4(0, 1, 0, 0));
  const Ref<Material> dyed = import->Materials()[0], standard = import->Materials()[1];
  EXPECT_THAT(renderer.materials, ElementsAre(dyed, standard, standard, standard));
}

TEST_F(ImportTest, ASparseAccessorReplacesSomeOfItsElements) {
  // Without a buffer view the accessor starts as zeros. The sparse indices then name elements 2
  // and 3, and these two alone get values.
  Open(flag.With(R"({"bufferView":0,"byteOffset":0,)",
                 R"({"sparse":{"count":2,"values":{"bufferView":2,"byteOffset":136},
                 "indices":{"bufferView":1,"byteOffset":8,"componentType":5123}},)")
           .Pack());
  EXPECT_THAT(Read<Vec3>(*import->MeshesOf(0)[0], Attribute::Position),
              ElementsAre(Vec3(0), Vec3(0), Vec3(-3, 0, 0), Vec3(-3, 2, 0)));
}

TEST_F(ImportTest, AMeshWithAndWithoutItsSkinBecomesTwo) {
  SceneObject& model = Open(flag.With(R"("name":"tip")", R"("name":"tip","mesh":0)").Pack());
  EXPECT_EQ(import->MeshesOf(0).size(), 2);
  EXPECT_TRUE(model.AtPath("hip/tip")->Find<MeshRenderer>()->mesh->BindPoses().empty());
  EXPECT_EQ(model.AtPath("flag")->Find<SkinnedRenderer>()->mesh->BindPoses().size(), 2);
}

TEST_F(ImportTest, ItLetsGoOfTheFileAndOwnsWhatItMade) {
  SharedBytes file = flag.Pack();
  // Sees whether the import keeps a share of the file without holding one itself.
  const std::weak_ptr<const Bytes> watched = file;
  Open(std::move(file));
  EXPECT_TRUE(watched.expired());
  EXPECT_THROW(Await(import->Load(flag.Pack(), "again")), InvalidOperationError);

  import->Slim();
  EXPECT_THROW(import->Source(), InvalidOperationError);
  SceneObject& parent = SceneObject::Create("parent");
  const Ref<SceneObject> second = Await(import->Instantiate(parent));
  EXPECT_TRUE(import->Node(*second, 2)->Find<SkinnedRenderer>()->bones[1]->IsUnder(parent));
  const Ref<SceneObject> gone = parent;
  Destroy(gone);
  EXPECT_FALSE(Await(import->Instantiate(gone)));

  // A Ref does not keep its object alive, so each of these must turn empty when the import, the
  // owner, goes.
  const Ref<Object> made[] = {import->Materials()[0], import->Textures()[0], import->Clips()[0],
                              import->MeshesOf(0)[0]};
  import.reset();
  for (const Ref<Object>& object : made) EXPECT_FALSE(object);
}

TEST_F(ImportTest, AModelOfTheResourcesIsOneInactiveTemplateUntilItIsUnloaded) {
  const support::TempFolder folder;
  // The resource folder is replaced as a whole below, so the gltf part of it has to come along.
  std::filesystem::copy(ResourceFolder() / "gltf", folder.Path() / "gltf");
  folder.Write("flag.glb", *flag.Pack());
  folder.Write("broken.glb", AsBytes("no model at all"));
  SetResourceFolder(folder.Path());
  Resources& resources = engine.resources;

  const Task<Ref<SceneObject>> first = resources.Model("flag"), second = resources.Model("flag");
  const Ref<SceneObject> model = Await(first);
  EXPECT_FALSE(model->IsActive());
  EXPECT_EQ(Await(second), model);
  EXPECT_EQ(resources.Model("flag").Wait(), model);
  EXPECT_FALSE(resources.Model("missing").Wait());
  EXPECT_THROW(Await(resources.Model("broken")), DataError);

  SceneObject& clone = model->Clone();
  clone.SetActive(true);
  Step(10);
  EXPECT_GT(clone.AtPath("hip/tip")->Position().y, 0.3f);
  const Ref<Mesh> mesh = clone.FindBelow<SkinnedRenderer>(Include::Everything)->mesh;
  // The clone only borrows the mesh. The mesh belongs to the loaded model and goes when that is
  // unloaded.
  Destroy(clone);
  EXPECT_TRUE(mesh);
  resources.Unload(model);
  EXPECT_FALSE(mesh);
  EXPECT_TRUE(Await(resources.Model("flag")));
}

}  // namespace
}  // namespace engine::gltf
