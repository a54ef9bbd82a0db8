/*
 * Checks what decides which actors are shown and what their bodies cost: the choice of a limited
 * number of actors, the order in which templates may load, the reuse of cloned bodies, and fades
 * that take over renderers for a while. The pools hand out objects they expect back, so these
 * tests look mainly at the state after a return.
 */
#include <gmock/gmock.h>

#include "actors/presence/actor_fade_pool.h"
#include "actors/presence/world_actor_window.h"
#include "actors/templates/avatar_body_pool.h"
#include "actors/templates/avatar_template_load_gate.h"
#include "engine/resources.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

TEST(WorldActorWindow, KeepsTheImportantAndTheNearAndLoadsWhatIsInViewFirst) {
  ActorTable table;
  const auto add = [&](int id, int x) -> WorldEntity& {
    table.Entity(id).position = {x, 0, 0};
    return table.Entity(id);
  };
  // Added from the farthest to the nearest, so the order of the table can't pass for an order by
  // distance.
  for (int id = 400; id > 100; --id) add(id, id * 100);
  const WorldEntity& player = add(9, 0);
  add(2, 50'000);
  add(3, 60'000).summonOwnerId = 9;
  add(4, 9000).CombatVisuals().Attack(0, 1, 9, AttackPresentationKind::Simple);
  add(5, -2000), add(6, 2200), add(7, 2600), add(8, 100), add(10, 400), add(11, 100);

  WorldActorWindow window;
  window.Select(table.Entities(), {.player = &player,
                                   .targetId = 2,
                                   .published = [](const WorldEntity& actor) { return actor.objectId != 8; },
                                   .visible = [](int id) { return id == 7 || id == 10 || id == 11; },
                                   .maximum = 10,
                                   .now = 0.5,
                                   .view = {3, 0, 65}});
  std::vector<int> ids;
  for (int rank = 0; rank < window.Count(); ++rank) ids.push_back(window.SelectedAt(rank));
  // The player, the target, the player's summon and the attacker come first, however far away. The
  // rest go by distance, but `visible` earns an advantage: 7 at 2600 passes 6 at 2200, though not
  // 5 at 2000. 8 is not published and does not appear.
  EXPECT_THAT(ids, testing::ElementsAre(9, 2, 3, 4, 11, 10, 5, 7, 6, 101));
  EXPECT_EQ(window.TryLoadKey(5), 50);
  EXPECT_EQ(window.TryLoadKey(3), 0);
  EXPECT_FALSE(window.Contains(102));
  // 5 is nearer and ranks earlier, but it lies on the other side of the player, and loading begins
  // with 6.
  EXPECT_EQ(window.First([](int id) { return id == 5 || id == 6; }), 6);
}

using Pools = EngineFixture;

TEST_F(Pools, BodiesGoBeforeClothesButOnlyTwoInARow) {
  AvatarTemplateLoadGate gate(4);
  std::map<std::string, AvatarTemplateLoadGate::Lease> leases;
  // The gate is asked for 4 but has two places, as the free count at the end shows. x and y take
  // them, and the other jobs wait.
  for (const char* job : {"x", "y", "a1", "a2"}) leases.emplace(job, gate.AcquireAppearance(job));
  for (const char* job : {"b1", "b2"}) leases.emplace(job, *gate.TryAcquireBody(job));
  EXPECT_FALSE(gate.TryAcquireBody("b3") || gate.TryPromoteQueued("a2"));
  EXPECT_THROW(gate.AcquireAppearance("b1"), InvalidOperationError);
  const auto handsOver = [&](const char* from, const char* to) {
    const bool waited = !leases.at(to).Granted().IsCompleted();
    leases.erase(from);
    return waited && leases.at(to).Granted().IsCompleted();
  };
  EXPECT_TRUE(handsOver("x", "b1"));
  EXPECT_TRUE(handsOver("b1", "b2"));
  // Refused above while b1 and b2 were both outstanding, and possible now that b1 has gone. a1 is
  // still served next, because two bodies have gone in a row.
  EXPECT_TRUE(gate.TryPromoteQueued("a2"));
  EXPECT_TRUE(handsOver("b2", "a1"));
  leases.erase("a2");  // leaves the queue while it waits
  leases.clear();
  EXPECT_EQ(gate.CurrentCount(), 2);
  EXPECT_EQ(gate.PendingCount() + gate.BodyOutstanding(), 0);
}

SceneObject& MakeTemplate() {
  SceneObject& original = SceneObject::Create("template");
  original.SetActive(false);
  SceneObject::Create("hand", &SceneObject::Create("arm", &original)).Add<MeshRenderer>();
  return original;
}

TEST_F(Pools, ABodyComesBackAsItWasCloned) {
  SceneObject &stage = SceneObject::Create("stage"), &original = MakeTemplate();
  const Owned<Material> skin = Material::Create(*engine.resources.ShaderAt("Engine/Lit"), "skin");
  original.AtPath("arm/hand")->Find<MeshRenderer>()->materials = {skin};
  AvatarBodyPool pool(stage);
  SceneObject& body = pool.Rent(original, stage);
  SceneObject& hand = *body.AtPath("arm/hand");
  const Ref<SceneObject> sword = SceneObject::Create("sword", &body);
  // The hand now hangs below a foreign object. Return has to move it back to its arm before the
  // sword is destroyed, or the hand would go with it.
  hand.SetParent(sword.Get());
  hand.SetActive(false);
  hand.Find<MeshRenderer>()->SetEnabled(false);
  hand.Find<MeshRenderer>()->materials = {Ref<Material>()};  // the emblem of its wearer, destroyed meanwhile
  body.SetLocalScale(Vec3(2));

  EXPECT_TRUE(pool.Return(body));
  EXPECT_THROW(pool.Return(body), InvalidOperationError);
  EXPECT_FALSE(sword || pool.Return(original));
  ASSERT_EQ(&pool.Rent(original, stage), &body);
  EXPECT_EQ(body.AtPath("arm/hand"), &hand);
  EXPECT_TRUE(hand.IsActive() && hand.Find<MeshRenderer>()->IsEnabled() && body.Local() == Pose());
  EXPECT_EQ(hand.Find<MeshRenderer>()->materials.at(0).Get(), skin.Get());
  // A body that has lost a part can't be restored, so Return refuses it and the pool forgets it.
  Destroy(hand);
  EXPECT_FALSE(pool.Return(body));
  EXPECT_EQ(pool.KnownCount(), 0);
}

TEST_F(Pools, TheOldestIdleBodiesGo) {
  SceneObject &stage = SceneObject::Create("stage"), &common = MakeTemplate();
  AvatarBodyPool pool(stage);
  std::vector<Ref<SceneObject>> bodies;
  for (int i = 0; i < 26; ++i) bodies.push_back(pool.Rent(i < 5 ? common : MakeTemplate(), stage));
  for (int i = 0; i < 5; ++i) pool.Return(bodies[i]);
  // Four idle bodies are kept for one template, so the fifth pushes out the first. The 21 others
  // then make 25 in all, one above the total limit of 24, and the oldest goes again. Three of the
  // common template remain, which DropRetired removes once that template is destroyed: 24 - 3 =
  // 21.
  EXPECT_TRUE(!bodies[0] && bodies[1]);
  for (int i = 5; i < 26; ++i) pool.Return(bodies[i]);
  EXPECT_TRUE(!bodies[1] && bodies[2]);
  EXPECT_EQ(pool.IdleCount(), 24);
  Destroy(common);
  pool.DropRetired();
  EXPECT_EQ(pool.IdleCount(), 21);
}

TEST_F(Pools, AFadeBorrowsTheRenderersAndGivesThemBack) {
  const Owned<Material> own = Material::Create(*engine.resources.ShaderAt("Engine/Lit"), "own");
  SceneObject& avatar = SceneObject::Create("avatar");
  const auto addPart = [&]() -> Renderer& {
    auto& part = SceneObject::Create("part", &avatar).Add<MeshRenderer>();
    part.materials = {own};
    return part;
  };
  const auto alpha = [&](const Renderer& part) {
    if (part.materials[0].Get() == own.Get() && !part.HasBlocks()) return 1.f;
    return part.Block(0)->Float(PropertyId("_Alpha"));
  };
  ActorFadePool fades(engine);
  const auto runUntil = [&](const std::function<bool()>& done) { StepUntil([&] { return fades.Step(), done(); }); };

  Renderer& skin = addPart();
  fades.FadeIn(avatar);
  EXPECT_EQ(alpha(skin), 0);
  // The wish for 0.01 ends at 0.05, the lowest value a translucent actor gets. The weapon is added
  // after the call and must still follow.
  fades.SetTranslucent(avatar, 0.01f);
  Renderer& weapon = addPart();
  runUntil([&] { return alpha(skin) == 0.05f && alpha(weapon) == 0.05f; });
  weapon.Owner().SetParent(nullptr);
  runUntil([&] { return alpha(weapon) == 1; });

  own->SetQueue(BlendedQueue);
  const Renderer& veil = addPart();
  runUntil([&] { return veil.HasBlocks(); });
  EXPECT_EQ(veil.Block(0)->Float(PropertyId("_Cutoff")), 0) << "what is half transparent is no hole";

  bool gone = false;
  fades.FadeOut(avatar, [&] { gone = true; });
  runUntil([&] {
    // The fade out starts from the present 0.05; a jump back to full opacity would show here.
    EXPECT_TRUE(gone || alpha(skin) <= 0.05f);
    return gone;
  });
  EXPECT_EQ(alpha(skin), 1);
  EXPECT_EQ(fades.Active(), 0);
}

}  // namespace
}  // namespace orvessa
