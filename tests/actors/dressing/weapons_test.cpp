/*
 * Checks which bone a weapon hangs on, which clips it selects and what happens when it can't be
 * shown, for players and for NPCs. Both fixtures share the rigid weapon templates and a lookup
 * that answers from the item number. Hold passes a pair of items to the component and waits for
 * loading to end, and Held then lists what hangs on which bone. Retries depend on the manual clock
 * and on the outfit being observed again.
 */
#include "actors/dressing/avatar_equipment.h"
#include "actors/dressing/npc_equipment.h"
#include "dressing_fixture.h"
#include "models/catalogs/world_npc_catalog.h"

namespace orvessa {
namespace {

enum Item { Sword = 1, Shield, Bow, Twins, Fists, Rod, Liar, Unknown };

class WeaponsTest : public DressingFixture {
 protected:
  WeaponsTest() {
    // Liar and Unknown get no template, since the lookup is what should stop them.
    for (int item = Sword; item <= Rod; ++item) RigidTemplate(Concat("weapon-", item));
  }

  // Returns "bone: model" for each weapon that is shown.
  static std::string Held(const SceneObject& model) {
    // The body is drawn by skinned renderers, so this type picks out the rigid weapons alone.
    std::vector<MeshRenderer*> renderers;
    model.Collect(renderers, Include::ActiveOnly);
    std::vector<std::string> held;
    for (const MeshRenderer* weapon : renderers)
      held.push_back(weapon->Owner().Parent()->name + ": " + weapon->Owner().name);
    return Join(held, ", ");
  }

  const WeaponLookup lookup = [](int item) -> std::optional<ExternalWeaponBinding> {
    constexpr const char* Families[] = {"1HS", "shield", "Bow", "Dual", "Fist", "FishingRod", "1HS"};
    // This has to come before the table is used: Unknown is 8, and the seven families end at index
    // 6. Liar, 7, does have a family but is answered with the sword's id.
    if (item == Unknown) return std::nullopt;
    ExternalWeaponBinding weapon{item == Liar ? Sword : item, Concat("weapon-", item), Families[item - 1],
                                 item == Shield};
    // A pair is one model attached twice, first to the right hand and then to the left.
    if (item == Twins || item == Fists) weapon.attachments = {{weapon.job, false}, {weapon.job, true}};
    return weapon;
  };
};

class PlayerWeaponsTest : public WeaponsTest {
 protected:
  PlayerWeaponsTest() { hands.Initialize(body, load, lookup); }
  void Hold(int right, int left) {
    hands.Observe(Worn({{7, right}, {8, left}}));
    Settle(hands);
  }

  SceneObject& body = NewBody();
  AvatarEquipment& hands = body.Parent()->Add<AvatarEquipment>(clock);
};

TEST_F(PlayerWeaponsTest, EachKindGoesToItsHandAndChoosesItsClips) {
  struct Case {
    int right, left;
    const char *held, *wait, *attackKey;
    Phase phase = Phase::Ready;
  };
  // One component goes through all the cases, so each also shows that the weapons before it were
  // taken away. A bow or a pair given in both slots appears once, and a rod in the left slot is
  // not shown. The shield changes the waiting clips but not the attack.
  const Case cases[] = {
      {0, 0, "", "wait_Hand_", "Atk01_Hand_", Phase::Empty},
      {Sword, Shield, "rig:Weapon_R_Bone: Equipped 1 right, shield_l_bone: Equipped 2 left", "wait_shield_",
       "Atk01_1HS_"},
      {Bow, Bow, "Weapon_L_Bone: Equipped 3 left", "wait_Bow_", "Atk01_Bow_"},
      {Twins, Twins, "rig:Weapon_R_Bone: Equipped 4 right, Weapon_L_Bone: Equipped 4 left", "wait_Dual_",
       "Atk01_Dual_|paired"},
      {Fists, 0, "rig:Weapon_R_Bone: Equipped 5 right, Weapon_L_Bone: Equipped 5 left", "wait_Hand_",
       "Atk01_Hand_|paired"},
      {0, Rod, "", "wait_Hand_", "Atk01_Hand_"},
      {Unknown, Shield, "shield_l_bone: Equipped 2 left", "wait_Hand_", "Atk01_Hand_", Phase::MissingBinding},
      {Sword, Unknown, "rig:Weapon_R_Bone: Equipped 1 right", "wait_1HS_", "Atk01_1HS_"}};
  for (const Case& c : cases) {
    Hold(c.right, c.left);
    EXPECT_EQ(Held(body), c.held);
    EXPECT_EQ(hands.AnimationPrefix("wait"), c.wait) << c.held;
    EXPECT_EQ(hands.AnimationSelectionKey("atk"), c.attackKey) << c.held;
    EXPECT_EQ(hands.AnimationPrefix("Swim"), "Swim");
    EXPECT_EQ(hands.Phase(), c.phase) << c.held;
  }
}

TEST_F(PlayerWeaponsTest, AWeaponThatArrivesAfterItWasPutAwayIsNotShown) {
  late["weapon-3"];
  // There is no wait here, so the sword replaces the bow while the bow is still loading.
  hands.Observe(Worn({{7, Bow}}));
  Hold(Sword, 0);
  late.at("weapon-3").SetResult(templates.at("weapon-3"));
  Step(3);
  EXPECT_EQ(Held(body), "rig:Weapon_R_Bone: Equipped 1 right");
  hands.Retire();
  EXPECT_EQ(Held(body), "");
}

TEST_F(PlayerWeaponsTest, OnlyAPassingFailureIsTriedAgain) {
  // The lookup answers item 7 with id 1. Such a mismatch throws out of Hold, unlike the missing
  // template below, which is recorded and may be tried again.
  EXPECT_THAT([&] { Hold(Liar, 0); }, testing::ThrowsMessage<DataError>("Weapon appearance binding identity differs"));
  EXPECT_EQ(hands.FailurePhase(), Phase::Lookup);

  templates.erase("weapon-1");
  Hold(Sword, 0);
  RigidTemplate("weapon-1");
  clock.Advance(2);
  EXPECT_TRUE(hands.RetryDue());
  Hold(Sword, 0);
  EXPECT_TRUE(hands.WeaponModel(false));

  // The right bone is still there, so the first half of the pair could be attached. It must not
  // stay when the left one fails.
  Destroy(body.AtPath("Bip01/Weapon_L_Bone"));
  Hold(Twins, 0);
  clock.Advance(100);
  EXPECT_EQ(hands.Error(), "Source attachment bone absent: Weapon_L_Bone");
  EXPECT_FALSE(hands.RetryDue());
  EXPECT_EQ(body.AtPath("Bip01/rig:Weapon_R_Bone")->ChildCount(), 0) << "half a pair";
}

TEST_F(PlayerWeaponsTest, TheLineLeavesTheRodAtItsFarEnd) {
  // The cube becomes a stick 4 m long, centred at z = 2, so its far end is at 4. The hand is two
  // bones up, which gives y = 2. The stick is 0.01 thick, so a corner of its end is about 0.007
  // from the axis, within the tolerance.
  templates.at("weapon-6")->SetLocal({{0, 0, 2}, {}, {0.01f, 0.01f, 4}});
  Hold(Rod, 0);
  body.SetLocalPosition({10, 0, 0});
  EXPECT_LT(glm::distance(hands.TryFishingLineOrigin().value(), Vec3(10, 2, 4)), 0.01f);
}

class NpcWeaponsTest : public WeaponsTest {
 protected:
  NpcWeaponsTest() { AddSkin(body, "Npc", AddBones(body, {"Root", "Root/Sword_Bone", "Root/Claw"})); }
  void Hold(int right, int left) {
    hands.Observe({right, 0, left, true});
    Settle(hands);
  }
  void Bind(const WorldNPCBinding& binding) {
    hands.Initialize(body, load, lookup, &binding, [] { return true; });
  }

  SceneObject& body = SceneObject::Create("Npc", stage.Get());
  NpcEquipment& hands = body.Add<NpcEquipment>(clock);
};

TEST_F(NpcWeaponsTest, AnItemWithoutAHandIsReportedOnceAndTheOtherIsHeld) {
  Bind({.jobId = "npc-7"});
  Hold(0, Bow);
  // The bow fails in both calls, yet it is logged once and does not keep the sword from its hand.
  Hold(Sword, Bow);
  EXPECT_EQ(Held(body), "Sword_Bone: NPC equipment 1 right");
  EXPECT_EQ(hands.Error(), "Source NPC attachment metadata absent: LHAND (no Bow Bone) (npc-7)");
  EXPECT_EQ(log.Count("OVNpcEquipment"), 1);
}

TEST_F(NpcWeaponsTest, AMountNamesItsJointExactly) {
  const std::string hash(64, 'a');
  // In the skin's bones Root is 0, Sword_Bone 1 and Claw 2. The bow is observed in the right hand
  // but goes to the left, where the mount also scales it by 2.5.
  WorldNPCBinding binding{.leftHandMount = WorldNPCHandMount{"Claw", "Root", hash, "owner", hash, 2, 0, 3, 2.5f}};
  Bind(binding);
  Hold(Bow, 0);
  EXPECT_EQ(Held(body), "Claw: NPC equipment 3 left");
  EXPECT_EQ(hands.WeaponModel(true)->LocalScale(), Vec3(2.5f));

  // Index 1 is Sword_Bone and so contradicts the name Claw. Index 3, tried next, lies past the
  // last of the three bones and gets a different error.
  binding.leftHandMount->boneIndex = 1;
  Bind(binding);
  Hold(Bow, 0);
  EXPECT_EQ(hands.Error(), "Exact native NPC hand joint/parent absent: LHAND / Claw");
  binding.leftHandMount->boneIndex = 3;
  Bind(binding);
  Hold(Bow, 0);
  EXPECT_EQ(hands.Error(), "Invalid NPC source hand frame: LHAND");
}

TEST_F(NpcWeaponsTest, RetriesComeAfterDoublingPauses) {
  Bind({});
  templates.erase("weapon-1");
  // The pause doubles up to 8 seconds and then stays there. Each Hold fails anew and starts the
  // next pause, while the log keeps a single line for all five failures.
  for (const double pause : {1, 2, 4, 8, 8}) {
    Hold(Sword, 0);
    clock.Advance(pause - 0.25);
    EXPECT_FALSE(hands.RetryPending());
    clock.Advance(0.25);
    EXPECT_TRUE(hands.RetryPending());
  }
  RigidTemplate("weapon-1");
  Hold(Sword, 0);
  EXPECT_EQ(hands.AttachedCount(), 1);
  EXPECT_EQ(log.Count("OVNpcEquipment"), 1);
}

}  // namespace
}  // namespace orvessa
