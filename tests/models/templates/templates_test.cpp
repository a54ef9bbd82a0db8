/*
 * Checks helpers for character models: a registry that keeps an imported original until its clones
 * are gone, the moving of loose hair under the head, fixed skin bounds, pauses between load
 * retries, and the swap of materials to a cheaper shader. The registry is keyed by an owner's
 * address and driven by explicit calls: Register and Clone first, then Retire, Collect or
 * CloseOwner. The scene and material tests build their input in code and look at it after the
 * helper has run.
 */
#include <gmock/gmock.h>

#include "engine/gltf/names.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "models/materials/actor_lit_materials.h"
#include "models/templates/avatar_hair_attachment.h"
#include "models/templates/avatar_load_retry_gate.h"
#include "models/templates/avatar_skin_bounds.h"
#include "models/templates/avatar_template_resources.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

using Registry = AvatarTemplateResources;
using Templates = EngineFixture;

TEST_F(Templates, AnImportGoesOnlyWithItsLastClone) {
  int released = 0;
  const Ref<SceneObject> original = SceneObject::Create("Wolf");
  Registry::Register(this, original, [&] { ++released; });
  EXPECT_THROW(Registry::Register(this, original, [] {}), InvalidOperationError);
  const Ref<SceneObject> first = Registry::Clone(original), second = Registry::Clone(original);

  // Retiring stops new clones at once, but the release waits: with one clone still alive, Collect
  // leaves the count at 0.
  Registry::Retire(original);
  EXPECT_THROW(Registry::Clone(original), DisposedError);
  Destroy(first);
  Registry::Collect();
  EXPECT_EQ(released, 0);
  Destroy(second);
  Registry::Collect();
  Registry::CloseOwner(this);
  EXPECT_EQ(released, 1);
}

TEST_F(Templates, ClosingAnOwnerEndsItsClonesBeforeTheirImportAndSparesOthers) {
  const int other = 0;
  const Ref<SceneObject> own = SceneObject::Create("Own"), foreign = SceneObject::Create("Foreign");
  Ref<SceneObject> clone;
  // The callback captures by reference, so it sees the clone made afterwards. Both references must
  // be empty by the time the import is released.
  Registry::Register(this, own, [&] { EXPECT_FALSE(clone || own); });
  Registry::Register(&other, foreign, [] {});
  clone = Registry::Clone(own);
  Registry::CloseOwner(this);
  EXPECT_EQ(Registry::Count(this), 0);
  EXPECT_TRUE(foreign && Registry::RetainsResources(foreign));
}

TEST_F(Templates, LooseHairGoesUnderTheHeadWhereItStands) {
  SceneObject& neck = SceneObject::Create("Neck");
  SceneObject &head = SceneObject::Create("Armature:bip01 head", &neck),
              &root = SceneObject::Create("Hair_Root", &neck), &lock = SceneObject::Create("Hair_01", &root);
  head.SetLocalPosition({0, 2, 0});
  neck.Add<SkinnedRenderer>().bones = {lock, root};
  EXPECT_EQ(AvatarHairAttachment::Attach(neck), 1);
  EXPECT_EQ(neck.AtPath("Armature:bip01 head/Hair_Root/Hair_01"), &lock);
  // The head stands at y = 2, so the hair root needs a local y of -2 to keep its place; left at 0,
  // the lock would rise to 2.
  EXPECT_EQ(lock.Position(), Vec3(0));
  EXPECT_EQ(AvatarHairAttachment::Attach(neck), 0);
}

TEST_F(Templates, AFrozenBoxLiesInTheRootBonesSpaceWithItsMargin) {
  MeshData cube = MeshData::Cube();
  cube.boneCounts.assign(cube.vertexCount, 1);
  cube.weights.assign(cube.vertexCount, {1, 0});
  cube.bindPoses = {Place({.scale = {1, 2, 0.5f}})};
  const Owned<Mesh> mesh = Mesh::Create(cube, true);
  SceneObject& body = SceneObject::Create("Body");
  body.SetLocalPosition({30, 0, 0});
  auto& skin = body.Add<SkinnedRenderer>();
  skin.mesh = mesh;
  skin.bones = {body};
  AvatarSkinBounds::Freeze(body);
  // The unit cube reaches 0.5 from its centre. The bind pose turns that into 0.5, 1 and 0.25, and
  // a margin of 0.5 on each axis gives 1, 1.5 and 0.75. The body's x of 30 does not enter, since
  // the box is in bone space.
  EXPECT_EQ(skin.localBounds, (Bounds{{}, {1, 1.5f, 0.75f}}));
  EXPECT_FALSE(skin.boundsFollowPose);
}

TEST(AvatarLoadRetries, PausesDoubleAndTheOldestFailureIsForgotten) {
  AvatarLoadRetryGate gate(2);
  // The pauses are 5, 10, 20, 40, 60 and 60: doubled after each failure and held at 60. Every
  // later failure falls one second after the pause before it ended, so becoming ready does not
  // start the count afresh.
  for (const auto& [now, due] : {std::pair{100, 105}, {106, 116}, {117, 137}, {138, 178}, {179, 239}, {240, 300}}) {
    gate.Failed("a", now);
    EXPECT_FALSE(gate.Ready("a", due - 0.1));
    EXPECT_TRUE(gate.Ready("a", due));
  }
  // The gate remembers two jobs. The new failure of a makes b the oldest, so c pushes out b, while
  // a keeps its pause of 60 and is due at 360.
  for (const char* job : {"b", "a", "c"}) gate.Failed(job, 300);
  EXPECT_TRUE(gate.Ready("b", 300));
  EXPECT_FALSE(gate.Ready("a", 359));
}

class ActorLit : public EngineFixture {
 protected:
  ActorLit() : EngineFixture(Pictures) {}
};

TEST_F(ActorLit, OnlyWhatItDrawsAlikeGetsTheCheapShader) {
  using namespace gltf::names;
  // The first string is the reason expected for a refusal; an empty one means that the material
  // gets the cheap shader. Metallic factors 0.0005 and 0.002, like queues 2500 and 2501, lie on
  // either side of a limit.
  const std::pair<std::string, std::function<void(Material&)>> cases[] = {
      {"", [](Material& m) { m.values.Set(MetallicFactor, 0.0005f); }},
      {"", [](Material& m) { m.SetQueue(2500), m.Switch(AlphaTest, true); }},
      {"metalrough", [](Material& m) { m.values.Set(MetallicFactor, 0.002f); }},
      {"queue", [](Material& m) { m.SetQueue(2501); }},
      {"st", [](Material& m) { m.values.Set(BaseColorTexture.scaleAndOffset, Vec4(2, 2, 0, 0)); }},
      {"rotation",
       [](Material& m) { m.Switch(TextureTransform, true), m.values.Set(BaseColorTexture.rotation, 30.0f); }},
      {"emissive", [](Material& m) { m.values.Set(EmissiveFactor, Vec4(0, 0.1f, 0, 1)); }},
      {"texcoord", [](Material& m) { m.values.Set(BaseColorTexture.uvSet, 1.0f); }}};
  for (const auto& [reason, change] : cases) {
    const Owned<Material> material = Material::Create(*engine.resources.ShaderAt(MetallicRoughnessShader), "Skin");
    change(*material);
    const int queue = material->Queue();
    ActorLitMaterials::Apply(engine.resources, std::array{Ref<Material>(material)});
    EXPECT_EQ(material->Uses().name == "Mobile/ActorLit", reason.empty()) << reason;
    EXPECT_EQ(ActorLitMaterials::Counted().rejected.contains(reason), !reason.empty()) << reason;
    EXPECT_EQ(material->Queue(), queue);
    // Switching back reports true for a material that had been changed. A refused one never left
    // its shader, so the name below is right in both cases.
    EXPECT_EQ(ActorLitMaterials::Switch(engine.resources, *material, false), reason.empty());
    EXPECT_EQ(material->Uses().name, MetallicRoughnessShader);
  }
}

}  // namespace
}  // namespace orvessa
