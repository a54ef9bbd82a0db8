/*
 * Checks what a body shows while armor is looked up, loaded, bound, merged and given back. The
 * tests pass outfits to an AvatarArmor, step the engine until loading ends, and compare the names
 * of the drawn objects with the bare body's. Parts come from a pool and merged meshes from a
 * shared store, both of them static, so several tests also count what is left there. The last two
 * tests need no engine: they check the hair rules and the reading of the armor table.
 */
#include "actors/dressing/built_in_bindings.h"
#include "actors/dressing/hair_rules.h"
#include "actors/dressing/native_armor_pose_bridge.h"
#include "dressing_fixture.h"
#include "engine/render/mesh_memory.h"
#include "runtime/resources.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using testing::Contains;
using testing::Not;

enum Item { Coat = 1, Robe, Trousers, Boots, Cloak, Hood, Unknown = 99 };

class ArmorTest : public DressingFixture {
 protected:
  ArmorTest() {
    for (const char* job :
         {"coat", "robe", "trousers", "boots", "look-mtest-h1c0a", "look-mtest-h1c0b", "look-mtest-f1"})
      SkinnedTemplate(job);
    // The body has none of these joints, so wearing the cloak has to add them. The mesh follows
    // the last one, the tassel.
    SkinnedTemplate("cloak", {"cape_dummy", "cape_dummy/fold", "tassel"});
    RigidTemplate("hood");
  }

  // The component goes on the avatar above the model. `mergeSkins` is set before Initialize, and
  // an item that is not in `bindings` is answered at once with nothing.
  AvatarArmor& Dress(SceneObject& model, bool merged) {
    AvatarArmor& made = model.Parent()->Add<AvatarArmor>(clock);
    made.mergeSkins = merged;
    made.Initialize(model, "mtest", load, [this](std::string, int, int item, CancelToken) {
      return Task<std::optional<ArmorBinding>>::Done(bindings.contains(item) ? std::optional(bindings.at(item))
                                                                             : std::nullopt);
    });
    made.ConfigureLooks([](std::string_view) { return true; });
    return made;
  }
  void Wear(const std::map<int, int>& items) {
    armor.Observe(Worn(items));
    Settle(armor);
  }

  std::map<int, ArmorBinding> bindings{{Coat, {.parts = {{"coat", "A.coat", "u"}}}},
                                       {Robe, {.parts = {{"robe", "A.robe", "u"}}, .hide = {"l", "g"}}},
                                       {Trousers, {.parts = {{"trousers", "A.trousers", "l"}}}},
                                       {Boots, {.parts = {{"boots", "A.boots", "b"}}}},
                                       {Cloak, {.parts = {{"cloak", "A.cloak", "c"}}}},
                                       {Hood, {.parts = {{"hood", "A.hood_m001", "a"}}, .hide = {"h"}}}};
  // The order matters: the armor needs the body, and the last two members record how the body
  // looks and how many nodes it has before anything is worn.
  SceneObject& body = NewBody();
  AvatarArmor& armor = Dress(body, false);
  const std::vector<std::string> bare = Drawn(body);
  const int bareNodes = NodesOf(body);
};

TEST_F(ArmorTest, PiecesTakeThePlaceOfWhatTheyCoverAndFollowTheBody) {
  Wear({{10, Robe}, {11, Trousers}, {12, Boots}, {15, Hood}});
  EXPECT_EQ(armor.Phase(), Phase::Ready);
  // The robe takes the place of u and hides l and g. Trousers would go on l, so they are not even
  // loaded. The hood removes Body_ah but leaves Body_bh.
  EXPECT_THAT(Drawn(body), ElementsAre("Body_bh", "Body_f", "boots", "hood", "robe"));
  EXPECT_THAT(asked, Not(Contains("trousers")));
  EXPECT_TRUE(armor.FeetChanged());
  EXPECT_EQ(armor.VisibleFeet().at(0)->Owner().name, "boots");

  body.AtPath("Bip01/Bip01_spine2")->SetLocalPosition({5, 1, 0});
  EXPECT_NEAR(armor.VisibleFeet().at(0)->PosedBounds().center.x, 5, 1e-4);
  // The hood hangs on the head nub, four bones of 1 m up, so y is 4. The spine's shift of 5
  // reaches it through its parents.
  EXPECT_EQ(armor.ActivePart("a")->Position(), Vec3(5, 4, 0));

  Wear({});
  EXPECT_EQ(armor.Phase(), Phase::Empty);
  EXPECT_EQ(Drawn(body), bare);
}

TEST_F(ArmorTest, NothingIsSeenUntilAllIsThereAndOnlyTheNewestOutfitIsShown) {
  // Indexing creates a source without a result, so the load of the boots stays pending until the
  // test completes it.
  late["boots"];
  armor.Observe(Worn({{10, Coat}, {12, Boots}, {13, Cloak}}));
  // One tracked part means that the coat was already made while the boots hold up the rest. Even
  // so, the body must still look bare.
  StepUntil([&] { return EquipmentPartPool::TrackedCount() == 1 && armor.Phase() == Phase::ModelLoad; });
  EXPECT_THAT(asked, ElementsAre("coat", "boots", "cloak"));
  EXPECT_EQ(Drawn(body), bare);

  Wear({{11, Trousers}});
  late.at("boots").SetResult(templates.at("boots"));
  Step(3);
  EXPECT_EQ(armor.ActivePartCount(), 1);
  EXPECT_EQ(armor.Phase(), Phase::Ready);
  EXPECT_EQ(EquipmentPartPool::IdleCount(), 1) << "the coat that was never shown";
}

TEST_F(ArmorTest, AnotherWeaponLeavesTheClothesOn) {
  Wear({{10, Coat}});
  asked.clear();
  armor.Observe(Worn({{10, Coat}, {7, 5}}));
  EXPECT_THAT(asked, IsEmpty());
  EXPECT_THAT(Drawn(body), Contains("coat"));
}

TEST_F(ArmorTest, AnItemWithoutAModelIsNamedUnlessItIsAHelmet) {
  Wear({{6, Unknown}});
  // An unbound item in slot 6 is passed over, whereas one in slot 9 is reported with its item,
  // profile and slot. The coat appears in spite of that error.
  EXPECT_EQ(armor.Phase(), Phase::Ready);
  Wear({{9, Unknown}, {10, Coat}});
  EXPECT_EQ(armor.Phase(), Phase::MissingBinding);
  EXPECT_EQ(armor.Error(), "Внешний вид брони отсутствует: 99 / mtest / слот 9");
  EXPECT_THAT(Drawn(body), Contains("coat"));
}

TEST_F(ArmorTest, APassingFailureIsTriedAgainAfterItsPause) {
  // Extracting keeps the map node, so the same template can be put back below. Until then the
  // loader fails with an IoError, which counts as passing.
  const auto boots = templates.extract("boots");
  Wear({{10, Coat}, {12, Boots}});
  EXPECT_EQ(armor.FailurePhase(), Phase::ModelLoad);
  EXPECT_EQ(Drawn(body), bare);
  EXPECT_EQ(NodesOf(body), bareNodes);

  templates["boots"] = boots.mapped();
  // The template is back, but the clock has not moved, so the same outfit still fails. It loads
  // once 2 seconds have passed.
  Wear({{10, Coat}, {12, Boots}});
  EXPECT_EQ(armor.Phase(), Phase::Failed);
  clock.Advance(2);
  Wear({{10, Coat}, {12, Boots}});
  EXPECT_EQ(armor.Phase(), Phase::Ready);
}

TEST_F(ArmorTest, AModelThatDoesNotFitFailsItsWearerOnlyAndForGood) {
  SkinnedTemplate("tailed", {"Bip01", "Bip01/Tail"});
  SkinnedTemplate("short").bones.pop_back();
  Template("empty");
  // "tailed" is weighted to a bone that the body lacks, "short" has one bone fewer than bind
  // matrices, "hood" has a mesh but no skin, and "empty" has no mesh at all.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"tailed", "u", "Armor requires unbound weighted bone: tail"},
      {"short", "u", "Armor skin bind matrix count"},
      {"short", "c", "Cloak bind matrix count"},
      {"hood", "u", "Armor has no weighted source geometry"},
      {"empty", "t", "Accessory has no source geometry"}};
  SceneObject& neighbour = NewBody();
  AvatarArmor& neighbours = Dress(neighbour, false);
  neighbours.Observe(Worn({{10, Coat}}));
  int item = 100;
  for (const auto& [job, letter, message] : cases) {
    // A new item number for each case keeps an earlier failure from answering for this one. The
    // long wait then shows that no retry becomes due.
    bindings[++item] = {.parts = {{job, "A.b", letter}}};
    Wear({{10, item}});
    clock.Advance(100);
    EXPECT_EQ(armor.Error(), message);
    EXPECT_EQ(armor.FailurePhase(), Phase::Bind);
    EXPECT_FALSE(armor.RetryDue());
    EXPECT_EQ(Drawn(body), bare);
  }
  // The neighbour observed its coat before the failures and finishes loading after them, so it
  // shows that they did not spread.
  Settle(neighbours);
  EXPECT_THAT(Drawn(neighbour), Contains("coat"));
}

TEST_F(ArmorTest, ACloakHangsOnTheBodyAndGetsItsJointsBackWhenTheWearerRetires) {
  Wear({{13, Cloak}});
  SceneObject* cloak = armor.ActivePart("c");
  // The joints keep their places in the world when they move under the spine: 1 m for cape_dummy
  // and 1 m for the fold make 2. Keeping local offsets instead would give 2 + 1 + 1 = 4.
  EXPECT_EQ(body.AtPath("Bip01/Bip01_spine2/cape_dummy/fold")->Position(), Vec3(0, 2, 0));
  EXPECT_TRUE(body.AtPath("Bip01/tassel")) << "on the nearest bone";

  armor.Retire();
  EXPECT_EQ(NodesOf(body), bareNodes);
  // Renting must return the same pooled object with its joints back under it and the bounds that
  // AddSkin gave it, or the next wearer would get a cloak in pieces.
  SceneObject& again = EquipmentPartPool::Rent(templates.at("cloak"), body);
  EXPECT_EQ(&again, cloak);
  EXPECT_EQ(again.AtPath("cape_dummy")->LocalPosition(), Vec3(0, 1, 0));
  EXPECT_EQ(again.FindBelow<SkinnedRenderer>(Include::Everything)->localBounds.extents, Vec3(1));
}

TEST_F(ArmorTest, AJointThatHangsElsewhereInTheBodyIsKeptAndFollowsIt) {
  // Bip001 is matched with the body's Bip01, but here the head hangs directly on it and not on the
  // spine. The coat therefore keeps its own head joint, which copies the local position of the
  // body's head.
  SkinnedTemplate("coat", {"Bip001", "Bip001/Bip001_head"});
  Wear({{10, Coat}});
  SceneObject* coat = armor.ActivePart("u");
  body.AtPath("Bip01/Bip01_spine2/Bip01_head")->SetLocalPosition({7, 0, 0});
  Step();
  EXPECT_EQ(coat->AtPath("Bip001/Bip001_head")->LocalPosition(), Vec3(7, 0, 0));

  // A pooled coat is bound again when it is next worn.
  Wear({});
  // The search includes inactive objects, because an inactive pooled coat would otherwise hide a
  // bridge that was left behind.
  EXPECT_FALSE(coat->FindBelow<NativeArmorPoseBridge>(Include::Everything));
  Wear({{10, Coat}});
  EXPECT_EQ(armor.ActivePart("u"), coat);
  EXPECT_EQ(coat->FindBelow<NativeArmorPoseBridge>(Include::Everything)->RetainedBones(), 1);
}

TEST_F(ArmorTest, LooksChangeUnderTheClothesAndOneThatIsMissingLeavesTheBodysOwn) {
  Wear({{10, Coat}, {15, Hood}});
  late["look-mtest-f1"];
  armor.ObserveLook({.hairStyle = 1, .face = 1});
  EXPECT_THAT(Drawn(body), Contains("coat"));
  late.at("look-mtest-f1").SetResult(templates.at("look-mtest-f1"));
  Settle(armor);
  // The new face replaces Body_f and the new hair replaces Body_ah and Body_bh. The hood then
  // hides the first hair piece and leaves the second.
  EXPECT_THAT(Drawn(body),
              ElementsAre("Body_b", "Body_g", "Body_l", "coat", "hood", "look-mtest-f1", "look-mtest-h1c0b"));

  armor.ObserveLook({.hairStyle = 1, .face = 2});
  Settle(armor);
  Wear({});
  // There is no template for face 2, so Body_f returns while the hair of the same look is still
  // used. Without the hood both hair pieces show.
  EXPECT_THAT(Drawn(body),
              ElementsAre("Body_b", "Body_f", "Body_g", "Body_l", "Body_u", "look-mtest-h1c0a", "look-mtest-h1c0b"));
  EXPECT_EQ(log.Count("OVLook · mtest h1c0f2 · No look-mtest-f2"), 1);
}

TEST_F(ArmorTest, ThoseWhoWearTheSameShareOneMergedMeshThatMovesAsItsPartsDo) {
  std::vector<Ref<SkinnedRenderer>> merged;
  AvatarArmor* last = nullptr;
  for (int wearer = 0; wearer < 2; ++wearer) {
    SceneObject& model = NewBody();
    last = &Dress(model, true);
    last->Observe(Worn({{10, Coat}, {13, Cloak}, {15, Hood}}));
    Settle(*last);
    EXPECT_THAT(Drawn(model), ElementsAre("Merged skin", "hood"));
    merged.emplace_back(model.AtPath("Merged skin")->Find<SkinnedRenderer>());
  }
  EXPECT_EQ(merged[0]->mesh, merged[1]->mesh);
  EXPECT_EQ(merged[1]->materials.size(), 1u);
  const std::shared_ptr<const MeshData> together = DataOf(*merged[1]->mesh);
  // Seven cubes: the coat, the cloak and Body_l, g, b, f and bh. Body_u is covered, Body_ah is
  // hidden, and the hood stays apart because it has no skin.
  EXPECT_EQ(together->indices.size(), 7 * MeshData::Cube().indices.size());
  EXPECT_NO_THROW(together->Check());
  EXPECT_EQ(last->VisibleFeet().size(), 1u);

  // Only the coat follows this bone.
  SceneObject& model = *merged[1]->Owner().Parent();
  model.AtPath("Bip01/Bip01_spine2")->SetLocalPosition({10, 1, 0});
  // The cube is 1 m wide, so the coat now reaches 10 + 0.5, while the parts on other bones still
  // begin at -0.5.
  EXPECT_NEAR(merged[1]->PosedBounds().Max().x, 10.5f, 1e-4);
  EXPECT_NEAR(merged[1]->PosedBounds().Min().x, -0.5f, 1e-4);

  model.Parent()->SetActive(false);
  model.Parent()->SetActive(true);
  EXPECT_THAT(Drawn(model), ElementsAre("Merged skin", "hood"));
  last->Retire();
  EXPECT_EQ(Drawn(model), bare);
  // The first wearer still uses the shared mesh, so retiring the second must not make it idle.
  EXPECT_EQ(MergedMeshes::IdleCount(), 0);
}

TEST_F(ArmorTest, MaterialsThatDrawAlikeBecomeOneDraw) {
  std::vector<Owned<Material>> materials;
  for (const char* job : {"coat", "trousers", "boots"}) {
    materials.push_back(Material::Create(*engine.resources.ShaderAt("Mobile/ActorLit"), job));
    templates.at(job)->FindBelow<Renderer>(Include::Everything)->materials = {materials.back()};
  }
  materials[2]->values.Set(PropertyId("baseColorFactor"), Vec4(1, 0, 0, 1));
  SceneObject& model = NewBody();
  AvatarArmor& worn = Dress(model, true);
  worn.Observe(Worn({{10, Coat}, {11, Trousers}, {12, Boots}}));
  Settle(worn);
  // The trousers' material differs from the coat's in name alone, so the two share the coat's. The
  // boots have another colour and keep their own.
  EXPECT_THAT(model.AtPath("Merged skin")->Find<Renderer>()->materials,
              ElementsAre(Ref<Material>(paint), Ref<Material>(materials[0]), Ref<Material>(materials[2])));
}

TEST_F(ArmorTest, MergingWaitsWhileItIsHeld) {
  SceneObject& model = NewBody();
  AvatarArmor& fading = Dress(model, true);
  AvatarSkinMerge& merge = *model.Parent()->Find<AvatarSkinMerge>();
  int told = 0;
  const Subscription changes = merge.changed.Subscribe([&] { ++told; });
  merge.Hold(true);
  fading.Observe(Worn({{10, Coat}}));
  Settle(fading);
  EXPECT_THAT(Drawn(model), Contains("coat"));
  // Releasing the hold merges at once, without a step, and is the one change that subscribers hear
  // of.
  merge.Hold(false);
  EXPECT_THAT(Drawn(model), ElementsAre("Merged skin"));
  EXPECT_EQ(told, 1);
}

TEST_F(ArmorTest, AThousandWearersLeaveNoMoreThanThePoolsKeep) {
  constexpr int Coats = 100;
  for (int coat = 0; coat < Coats; ++coat) {
    SkinnedTemplate(Concat("coat", coat));
    bindings[100 + coat] = {.parts = {{Concat("coat", coat), "A.b", "u"}}};
  }
  late["boots"];
  for (int wearer = 0; wearer < 1000; ++wearer) {
    SceneObject& model = NewBody();
    AvatarArmor& worn = Dress(model, true);
    worn.Observe(Worn({{13, Cloak}, {12, Boots}}));
    // The second outfit replaces the first while its boots are still pending; they never arrive.
    // Each of the 100 coats is worn ten times.
    worn.Observe(Worn({{10, 100 + wearer % Coats}, {13, Cloak}}));
    // Some wearers are destroyed while their parts still load, and some without being retired.
    if (wearer % 3 != 0) Settle(worn);
    if (wearer % 5 != 0) worn.Retire();
    Destroy(model.Parent());
  }
  // Equal idle and tracked counts mean that no part is still held by a destroyed wearer, whether
  // or not it was retired or had finished loading.
  EXPECT_EQ(EquipmentPartPool::IdleCount(), EquipmentPartPool::IdleLimit);
  EXPECT_EQ(EquipmentPartPool::TrackedCount(), EquipmentPartPool::IdleLimit);
  EXPECT_EQ(MergedMeshes::Count(), MergedMeshes::IdleMeshLimit);
  EquipmentPartPool::TrimUnused();
  MergedMeshes::TrimUnused();
  EXPECT_EQ(EquipmentPartPool::TrackedCount() + MergedMeshes::Count(), 0);
}

TEST(HairRules, TheMeshOfAnAccessoryDecidesBeforeTheHideMask) {
  // The last number in the name counts, in either case and before a suffix such as _lod1, so
  // a_m004_m000 hides nothing. The four digits of m0031 are not read as m003, which would give
  // "ha".
  const std::pair<const char*, const char*> cases[] = {
      {"hat_m004", "ha hb"},   {"hat_m007.glb", "ha"}, {"hat_m009", ""},   {"hat_m011", "ha hb"},
      {"hat_m003_lod1", "ha"}, {"hat_m0031", "ha hb"}, {"HAT_M002", "ha"}, {"a_m004_m000", ""}};
  for (const auto& [mesh, hidden] : cases)
    EXPECT_EQ(Join(HideHair({.parts = {{"", mesh, "a"}}, .hide = {"h"}}), " "), hidden) << mesh;
  EXPECT_THAT(HideHair({.parts = {{"", "hat_m004", "t"}}}), IsEmpty());
}

TEST(BuiltInBindings, ABrokenArmorTableIsRefusedAndReadAgain) {
  const std::string entry =
      R"({"item_id":1,"slot":10,"profile":"melf","parts":[{"job":"armor-1","part":"u"}],"hide":[]})";
  const std::string good = R"({"schema_version":1,"armor":[)" + entry + "]}";
  // Each case makes one replacement in the good text and names the error it must cause. The last
  // lists the same entry twice.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {R"("schema_version":1)", R"("schema_version":2)", "Armor appearance catalog"},
      {R"("slot":10)", R"("slot":7)", "Armor appearance entry"},
      {R"(,"hide":[])", "", "Armor appearance entry"},
      {"armor-1", "weapon-1", "Armor appearance part"},
      {R"("hide":[])", R"("hide":["t"])", "Armor hide mask"},
      {entry, entry + "," + entry, "Repeated armor binding"}};
  support::TempFolder folder;
  folder.Write("armor-models.json", good);
  SetResourceFolder(folder / "");
  for (const auto& [from, to, message] : cases) {
    folder.Write("armor-models.json", Replace(good, from, to));
    EXPECT_THAT(BuiltInArmor, testing::ThrowsMessage<DataError>(message));
  }
  // Reading succeeds after the failures above, so a refused table must not be remembered.
  folder.Write("armor-models.json", good);
  EXPECT_TRUE(BuiltInArmor()->contains({"melf", 10, 1}));
}

}  // namespace
}  // namespace orvessa
