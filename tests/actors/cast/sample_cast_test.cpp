/*
 * Checks the generated sample cast against the client code that dresses, animates and moves it.
 * The first case writes a body and its garments as GLB, imports them, lets AvatarArmor put them on
 * and compares the drawn boxes with the carved shapes in the same pose. The gait case works on the
 * modelled shapes alone and measures how planted feet move from pose to pose. The last case
 * compares the speeds in the NPC templates with the client's built-in table.
 */
#include <gmock/gmock.h>

#include "actors/dressing/avatar_armor.h"
#include "cast/motions.h"
#include "cast/scenes.h"
#include "engine/animation/clip_player.h"
#include "engine/gltf/import.h"
#include "modelling/glb_writer.h"
#include "models/templates/avatar_skin_bounds.h"
#include "sample_game/items.h"
#include "state/world/npc_speed_table.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

namespace cast = modelling::cast;
using modelling::GameScale;

Bounds BoxOf(const modelling::Shape& shape) {
  BoundsOfPoints box;
  for (const modelling::Facet& facet : shape)
    for (const modelling::Corner& corner : facet.corners) box.Add(corner.position * GameScale);
  return box.Box();
}

// Returns the box around all vertices as they are drawn.
Bounds BoxOf(const SceneObject& part) {
  const Renderer* renderer = part.FindBelow<Renderer>(Include::ActiveOnly);
  MeshData data;
  if (const auto* skin = dynamic_cast<const SkinnedRenderer*>(renderer)) {
    // Baked in the skin's own space, so that LocalToWorld below is applied once and in the same
    // way for skinned and plain meshes.
    skin->Bake(data, SkinnedRenderer::Baked::InOwnSpace);
  } else {
    // The cast to a reference throws std::bad_cast for a renderer of any other type.
    data = *dynamic_cast<const MeshRenderer&>(*renderer).mesh->Data();
  }
  std::vector<Vec3> vertices;
  data.Read(Attribute::Position, vertices);
  BoundsOfPoints box;
  for (const Vec3& vertex : vertices) box.Add(MovePoint(renderer->Owner().LocalToWorld(), vertex));
  return box.Box();
}

class SampleCast : public EngineFixture {
 protected:
  ~SampleCast() override { stage.Reset(); }

  Ref<SceneObject> Import(const modelling::Scene& scene) {
    gltf::Import& import = imports.emplace_back();
    const std::string file = modelling::WriteGlb(scene);
    EXPECT_TRUE(Await(import.Load(Share(Bytes(file.begin(), file.end())), scene.name))) << import.Problem();
    const Ref<SceneObject> model = Await(import.Instantiate(stage));
    AvatarSkinBounds::Freeze(*model);
    return model;
  }

  // A deque does not move its elements when it grows at the end, so each import keeps its address
  // while later ones are added.
  std::deque<gltf::Import> imports;
  Owned<SceneObject> stage{&SceneObject::Create("Stage")};
};

TEST_F(SampleCast, WhatIsWornLiesWhereItWasCarvedInTheMiddleOfAClip) {
  namespace item = sample::item;
  const cast::Figure& dwarf = cast::FigureOf(sample::Race::Dwarf, sample::Sex::Female);
  const Ref<SceneObject> body = Import(cast::BodyScene(dwarf));
  EquipmentAppearance::Ids display{};
  std::map<std::string, Ref<SceneObject>> templates;
  std::map<int, ArmorBinding> bindings;
  std::vector<cast::Garment> garments;
  for (const int id : {item::ScholarRobe, item::GuardGreaves, item::GuardGauntlets, item::TravellerBoots,
                       item::SeaCloak, item::Helmet, item::Mask}) {
    // One id for each slot: two items of the same slot would overwrite each other here, so the
    // list above needs distinct slots.
    display[int(sample::FindItem(id)->slot)] = id;
    for (const cast::Garment& garment : cast::ArmorOf(id)) {
      templates[garment.mesh] = Import(cast::GarmentScene(dwarf, garment));
      bindings[id].parts.push_back({garment.mesh, garment.mesh, garment.letter});
      garments.push_back(garment);
    }
  }
  AvatarArmor& armor = body->Add<AvatarArmor>();
  // Both loaders answer with finished tasks from the maps above. Their at() throws for a mesh or
  // an item that was not prepared.
  armor.Initialize(
      *body, "fdwarf", [&](std::string job, CancelToken) { return Task<Ref<SceneObject>>::Done(templates.at(job)); },
      [&](std::string, int, int id, CancelToken) { return Task<std::optional<ArmorBinding>>::Done(bindings.at(id)); });
  armor.Observe({display, EquipmentAppearance::Ids{}});
  StepUntil([&] { return !armor.Loading(); });
  ASSERT_EQ(armor.Error(), "");
  EXPECT_TRUE(body->AtPath("Merged skin"));

  const ClipState& death = *body->Find<ClipPlayer>()->State("Death_FDwarf");
  // The sample time here and Dying(0.5f) below have to name the same moment of the death. If the
  // clip's length changes, this number must change with it.
  ClipPlayer::Sample(*death.clip, 0.9f, *body);
  const modelling::Stance kneeling = cast::Standing(dwarf, cast::Dying(0.5f));
  for (const cast::Garment& garment : garments) {
    const Bounds carved = BoxOf(kneeling.Applied(dwarf.Fitted(garment.shape))),
                 worn = BoxOf(*armor.ActivePart(garment.letter));
    // The distances of both corners are added, so the limit holds for their sum and not for each
    // alone.
    EXPECT_LT(glm::distance(carved.Min(), worn.Min()) + glm::distance(carved.Max(), worn.Max()), 0.001f)
        << garment.mesh;
  }
}

// The client plays a gait at the speed of its planted feet, so any motion that these still have is sliding.
TEST(SampleGaits, NoFootSlidesOrSinks) {
  constexpr int Steps = 200;
  for (const cast::Figure& figure : cast::Figures()) {
    for (const auto gait : {cast::Walking, cast::Running}) {
      const modelling::Shape boots = figure.Fitted(cast::WornShape(sample::item::TravellerBoots));
      std::vector<float> paces;
      float lowest = 0;
      modelling::Shape before;
      for (int step = 0; step <= Steps; ++step) {
        const modelling::Shape now = cast::Standing(figure, gait(cast::Grip::Hand, float(step) / Steps)).Applied(boots);
        // The shape before the first step is empty, so 201 poses give 200 comparisons. Facets are
        // paired by index, which needs the same order in every pose.
        for (std::size_t facet = 0; facet < before.size(); ++facet) {
          const Vec3 from = before[facet].corners[0].position, to = now[facet].corners[0].position;
          lowest = std::min(lowest, to.y);
          // A corner counts as planted only when it is low in both poses. Its way back along z is
          // then the ground covered in one step.
          if (std::max(from.y, to.y) < 0.002f) paces.push_back(from.z - to.z);
        }
        before = now;
      }
      std::ranges::sort(paces);
      ASSERT_FALSE(paces.empty());
      // The median is the reference, so a few odd corners do not shift it. With 1000 samples and a
      // median of 0.010, the 51st smallest must exceed 0.0085 and the largest must stay below
      // 0.0115.
      const float pace = paces[paces.size() / 2];
      EXPECT_GT(paces[paces.size() / 20], 0.85f * pace) << figure.body.name;
      EXPECT_LT(paces.back(), 1.15f * pace) << figure.body.name;
      EXPECT_GT(lowest, -0.012f) << figure.body.name;
    }
  }
}

// Looks up each template by its id and Russian name; both speeds must be equal, the running speed
// first.
TEST(SampleNpcs, TheClientKnowsTheSpeedsThatTheServerUses) {
  for (const sample::NpcTemplate& npc : sample::NpcTemplates())
    EXPECT_EQ(NpcSpeedTable::BuiltIn().TryGet(npc.id, npc.name.ru), (NpcSpeeds{npc.runSpeed, npc.walkSpeed})) << npc.id;
}

}  // namespace
}  // namespace orvessa
