/*
 * Checks which body the character preview shows, when it asks for one and what it says when
 * something goes wrong. The fixture replaces the loader with tasks that a case completes by hand
 * through Arrive, and replaces time with a manual clock, so the order of arrivals and the pauses
 * are exact. Show states the wish, Arrive answers the latest request for that job and steps the
 * engine, and the cases then read the scene, the message and the list of asked jobs. The last
 * fixture repeats the setup with real drawing to judge the picture itself.
 */
#include "actors/character_preview.h"

#include <gmock/gmock.h>

#include "engine/render/drawing.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "engine/scene/scene.h"
#include "runtime/text.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/pictures.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// State of the scripted clothes, kept outside them so that a case can change it while the preview
// owns the clothes. A fresh value is still loading, with no error.
struct Wardrobe {
  bool loading = true, retryDue = false;
  std::string error;
  CharacterLook look;
};

class ScriptedClothes final : public AvatarClothes {
 public:
  explicit ScriptedClothes(Wardrobe& wardrobe) : wardrobe(wardrobe) {}
  void ObserveLook(CharacterLook look) override { wardrobe.look = look; }
  bool Loading() const override { return wardrobe.loading; }
  bool RetryDue() const override { return wardrobe.retryDue; }
  std::string Error() const override { return wardrobe.error; }
  std::string_view IdleClip(ClipNames) override { return {}; }
  int WeaponCount() const override { return 0; }
  int ArmorPartCount() const override { return 0; }

 private:
  Wardrobe& wardrobe;
};

// Every body is a pillar, 2 m high, that arrives when the case says so.
class PreviewTest : public EngineFixture {
 protected:
  explicit PreviewTest(const EngineOptions& options = {Graphics::None}) : EngineFixture(options) {
    // The pillar is only the template that the loader hands out, so it must not be drawn itself.
    pillar->SetActive(false);
    AddBlock({{0, 1, 0}, {}, {0.5f, 2, 0.5f}}).materials = {paint};
    preview.SetVisible(true);
  }

  // The block becomes a child of the pillar and has no material until the caller sets one.
  MeshRenderer& AddBlock(const Pose& pose) {
    SceneObject& block = SceneObject::Create("Block", pillar.Get());
    block.SetLocal(pose);
    auto& renderer = block.Add<MeshRenderer>();
    renderer.mesh = cube;
    return renderer;
  }
  void Show(std::string_view job, CharacterLook look = {}) { preview.Show(job, nullptr, look); }
  void Arrive(const std::string& job) {
    // Throws if the job was never asked for, so a case cannot complete a load that the preview did
    // not start.
    arrivals.at(job).SetResult(pillar);
    Step(2);
  }
  std::vector<std::string> Bodies() {
    std::vector<SceneObject*> objects;
    engine.scene.Collect(objects, Include::Everything);
    std::vector<std::string> names;
    // Inactive objects are collected too, so a body that is merely hidden still counts. The name
    // LobbyPreview-elf is returned as elf.
    for (const SceneObject* object : objects)
      if (object->name.starts_with("LobbyPreview-")) names.push_back(Replace(object->name, "LobbyPreview-", ""));
    return names;
  }
  int CamerasAtWork() {
    std::vector<Camera*> cameras;
    engine.scene.Collect(cameras, Include::Everything);
    return int(std::ranges::count_if(cameras, &Camera::IsRunning));
  }

  ManualClock clock;
  Owned<Mesh> cube = Mesh::Create(MeshData::Cube(), true);
  Owned<Material> paint = Material::Create(*engine.resources.ShaderAt("Engine/Lit"), "Paint");
  Owned<SceneObject> pillar{&SceneObject::Create("Pillar")};
  std::vector<std::string> asked;
  std::map<std::string, TaskSource<Ref<SceneObject>>> arrivals;
  Wardrobe wardrobe;
  // Each request gets a new task source, so a job asked for again waits for a new answer. The
  // lambda uses asked and arrivals, which are therefore declared before the preview.
  CharacterPreview preview{engine, clock, nullptr, [this](std::string job) {
                             asked.push_back(job);
                             return (arrivals[job] = {}).Task();
                           }};
};

TEST_F(PreviewTest, TheLastBodyStaysUntilTheNewestRequestIsPosed) {
  Show("elf");
  EXPECT_FALSE(preview.Texture());
  Arrive("elf");
  // Another look for the same job must not load the body again; the list of asked jobs at the end
  // holds elf once.
  Show("elf", {.face = 1});
  EXPECT_EQ(preview.Model(), "elf");

  Show("orc");
  Show("dwarf");
  // The dwarf has replaced this request, so its late arrival must neither add a body nor remove
  // the elf.
  Arrive("orc");
  EXPECT_THAT(Bodies(), ElementsAre("elf"));
  EXPECT_TRUE(preview.Texture() && preview.Loading());
  Arrive("dwarf");
  EXPECT_THAT(Bodies(), ElementsAre("dwarf"));
  EXPECT_EQ(preview.Message(), "");
  EXPECT_THAT(asked, ElementsAre("elf", "orc", "dwarf"));
}

TEST_F(PreviewTest, HiddenOrCoveredItDrawsNothing) {
  Show("elf");
  Arrive("elf");
  // Holding the texture here lets the case check later that its contents were released, and not
  // just that the preview dropped its reference.
  const Ref<RenderTexture> picture = preview.Texture();
  preview.SetCovered(true);
  EXPECT_EQ(CamerasAtWork(), 0);
  preview.SetCovered(false);
  EXPECT_EQ(CamerasAtWork(), 1);

  Show("orc");
  // Hidden while the orc is still on its way: the late body must not appear, and the elf that was
  // shown must go as well.
  preview.SetVisible(false);
  Arrive("orc");
  EXPECT_THAT(Bodies(), IsEmpty());
  EXPECT_EQ(CamerasAtWork(), 0);
  EXPECT_FALSE(preview.Loading() || preview.Texture() || picture->HasContents());
}

TEST_F(PreviewTest, AFailureIsShownAndTriedAgainAfterAPause) {
  Show("elf");
  arrivals.at("elf").SetError(std::make_exception_ptr(IoError("Диск занят")));
  Step(2);
  // The clock has not moved, so this request only keeps the message and asks for nothing. After
  // RetrySeconds the same call starts a new load.
  Show("elf");
  EXPECT_EQ(preview.Message(), "Диск занят");
  EXPECT_EQ(asked.size(), 1u);
  clock.Advance(CharacterPreview::RetrySeconds);
  Show("elf");
  Arrive("elf");
  EXPECT_EQ(preview.Model(), "elf");

  Show("");
  EXPECT_EQ(preview.Message(), "Модель этой расы ещё не подготовлена.");
  EXPECT_FALSE(preview.Texture());
  // This turns off the pillar's only renderer, so the next body arrives with nothing to draw.
  pillar->FindBelow<Renderer>(Include::Everything)->SetEnabled(false);
  Show("ghost");
  Arrive("ghost");
  EXPECT_EQ(preview.Message(), "Пустая модель персонажа.");
}

TEST_F(PreviewTest, ItWaitsForTheClothesButNotForEver) {
  preview.Dress = [&](DressingOrder order) {
    // The profile is the job without its character- prefix.
    EXPECT_EQ(order.profile, "felf");
    return std::make_unique<ScriptedClothes>(wardrobe);
  };
  Show("character-felf");
  Arrive("character-felf");
  EXPECT_EQ(preview.Model(), "");
  // The clothes have ended with an error, which must not hold the body back any longer but is told
  // to the player.
  wardrobe = {.loading = false, .error = "нет шлема"};
  Step(2);
  EXPECT_EQ(preview.Message(), "Экипировка: нет шлема");
  Show("character-felf", {.hairColor = 2});
  EXPECT_EQ(wardrobe.look.hairColor, 2);

  // Assigning the whole struct sets loading back to true, so these clothes never finish and only
  // the DressingSeconds limit can end the wait.
  wardrobe = {.retryDue = true};
  Show("character-felf");
  Arrive("character-felf");
  clock.Advance(CharacterPreview::DressingSeconds);
  Step(2);
  EXPECT_EQ(preview.Message(), "Загрузка экипировки не завершилась");
}

TEST_F(PreviewTest, LoadingAheadGivesWayAndTakesEachJobOnce) {
  Show("elf");
  for (const char* job : {"orc", "elf", "orc", "dwarf"}) preview.Prewarm(job);
  Step(4);
  // The body to be shown is still loading, so none of the queued jobs may start yet.
  EXPECT_THAT(asked, ElementsAre("elf"));
  Arrive("elf");
  Step(2);
  arrivals.at("orc").SetError(std::make_exception_ptr(IoError("Gone")));
  Step(6);
  // The failed orc does not block the dwarf behind it, and neither the second orc nor the elf
  // already shown is asked for again.
  EXPECT_THAT(asked, ElementsAre("elf", "orc", "dwarf"));

  preview.SetVisible(false);
  // Once the preview was hidden, the same job may be asked for anew. The last entry was dwarf
  // until now, so orc can only come from this call.
  preview.Prewarm("orc");
  Step(2);
  EXPECT_EQ(asked.back(), "orc");
}

TEST_F(PreviewTest, ItTurnsForItsOwnerUntilTheFocusIsLost) {
  // The rotation starts at 180 and wraps at 360: 180 + 370 = 550 gives 190, and 190 - 210 = -20
  // gives 340.
  preview.Rotate(370);
  EXPECT_EQ(preview.Rotation(), 190);
  preview.Rotate(-210);
  EXPECT_EQ(preview.Rotation(), 340);
  preview.BeginRotation(this, 40);
  // An end from anyone but the owner is ignored, so 0.25 s at 40 degrees per second adds 10 and
  // gives 350.
  preview.EndRotation(&clock);
  engine.Step(0.25);
  EXPECT_NEAR(preview.Rotation(), 350, 0.01);
  engine.SetFocused(false);
  Step(3);
  EXPECT_NEAR(preview.Rotation(), 350, 0.01);
}

class DrawnPreviewTest : public PreviewTest {
 protected:
  DrawnPreviewTest() : PreviewTest(Pictures) {}
};

TEST_F(DrawnPreviewTest, WhatIsSeenFillsThePictureInALightOfItsOwn) {
  // The world around is made dark and full of blue fog, so a picture that took its light from
  // there would fail the check of the red channel.
  engine.drawing.surroundings.sun.on = false;
  engine.drawing.surroundings.fog = {.on = true, .color = {0, 0, 1}, .end = 1};
  // The block reaches from 2.0 to 2.4 m, so framing by bounds alone would leave the 2 m pillar too
  // small.
  AddBlock({{0, 2.2f, 0}, {}, Vec3(0.4f)});  // without a material: it widens the shape, but is not seen
  Show("pillar");
  Arrive("pillar");
  const auto covered = [&] { return PortraitStudio::CoveredArea(ReadPixels(*preview.Texture())).value(); };
  EXPECT_LT(covered().height, 0.75f);
  // The first picture is too small on purpose; the framing is corrected in later steps from what
  // the picture really covers.
  StepUntil([&] { return covered().height > 0.75f; });
  EXPECT_NEAR(covered().height, PortraitStudio::FilledShare, 0.01f);
  EXPECT_NEAR(covered().Center().y, 0.5f, 0.01f);

  const Pixel lit = PixelAt(BitmapOf(*preview.Texture()), PortraitStudio::Width / 2, PortraitStudio::Height / 2);
  EXPECT_GT(lit.r, 100);
}

}  // namespace
}  // namespace orvessa
