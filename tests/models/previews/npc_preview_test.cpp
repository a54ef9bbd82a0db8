/*
 * Opens previews of NPC models from packages written into a temporary folder, and checks what a
 * sound package yields and with which message a spoilt one is refused. The fixtures write a
 * manifest and open the folder with the hash of that very text, so an altered manifest is judged
 * by its content. Models that are read go through the glTF import into the scene, where the
 * preview binds materials to the resulting object.
 */
#include <gmock/gmock.h>

#include "engine/gltf/import.h"
#include "engine/render/mesh.h"
#include "models/previews/legacy_npc_preview.h"
#include "models/previews/native_npc_preview.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"
#include "support/models/captured_npc_package.h"
#include "support/models/old_npc_package.h"

namespace orvessa {
namespace {

using support::HashOf;
using support::Thrown;
using testing::HasSubstr;

class NPCPreview : public EngineFixture {
 protected:
  // Adds the model to the scene, as the viewer binds it.
  SceneObject& Show(const SharedBytes& glb) {
    EXPECT_TRUE(Await(import.Load(glb, "npc")));
    return *Await(import.Instantiate());
  }

  support::TempFolder folder;
  gltf::Import import;
};

// ---- One old model

class OldNPC : public NPCPreview {
 protected:
  std::shared_ptr<const LegacyNPCPreview> Open(const std::string& index) {
    // Write returns the hash that Open expects, taken from the index as given, so a case with an
    // altered index does not fail on the hash first.
    return Await(LegacyNPCPreview::Open(folder.Path() / "old", package.Write(index), {}));
  }

  const OldNPCPackage package{folder, "old"};
  const std::vector<DeclaredFile>& files = package.files;
  const std::string& imagesHash = package.imagesHash;
};

TEST_F(OldNPC, IsOpenedWholeAndWearsItsMaterials) {
  const auto preview = Open(package.Index());
  const SharedBytes glb = Share(Await(preview->ReadModel({})));
  const auto materials = preview->Bind(Show(glb));
  EXPECT_EQ(materials->BoundSlots(), 2);
  EXPECT_EQ(materials->ImageCount(), 5);
}

TEST_F(OldNPC, AnythingElseThanItsSevenFilesIsRefused) {
  const std::string index = package.Index(), last = ToJson(files.back());
  const struct {
    std::string from, to;
    const char* refusal;
  } cases[] = {
      {"\"schema_version\":1,\"model\"", "\"schema_version\":2,\"model\"", "Exact legacy preview inventory"},
      {"," + last, "", "Exact legacy preview inventory"},
      {last, ToJson(files[1]), "Duplicate legacy preview file"},
      {last, Replace(last, "images-bank/", "images/"), "Legacy image bank path required"},
      {Concat("\"bytes\":", files[0].bytes, ",\"graphs\""), "\"bytes\":5,\"graphs\"", "Legacy model inventory differs"},
      {imagesHash + "\"}", files[0].sha256 + "\"}", "UI blob"},
      {"\"FrameBufferBlending\",\"data\":\"Ag==\"", "\"FrameBufferBlending\",\"data\":\"Bg==\"",
       "captured alpha blending"}};
  for (const auto& [from, to, refusal] : cases) {
    // If the text were absent, the case would open a sound package; this check tells a stale
    // pattern from a missing refusal.
    ASSERT_THAT(index, HasSubstr(from));
    EXPECT_THAT(Thrown([&] { Open(Replace(index, from, to)); }), HasSubstr(refusal));
  }
  EXPECT_THAT(
      Thrown([&] { Await(LegacyNPCPreview::Open(folder.Path() / "old", ToUpper(HashOf(AsBytes(index))), {})); }),
      HasSubstr("Legacy preview manifest hash required"));
}

// ---- Groups of captured models

class CapturedNPCs : public NPCPreview {
 protected:
  std::shared_ptr<const NativeNPCPreview> Open(const std::string& root, const std::string& hash) {
    return Await(NativeNPCPreview::Open(folder.Path() / root, hash, {}));
  }
  // Rewrites package one with the change applied and returns the message of the refusal, or an
  // empty string if the package opens.
  std::string RefusalOf(std::function<void(std::string&)> change) {
    return Thrown([&] { Open("one", first.Write(folder, change)); });
  }

  const CapturedNPCPackage first{"one", "", 10, 38};
};

TEST_F(CapturedNPCs, TwoGroupsAreOneSetOfModels) {
  const CapturedNPCPackage legacy{"all/groups/legacy", "", 10, 38}, gr3{"all/groups/gr3", "gr3", 14, 86, 2};
  const std::string entries =
      Concat(R"([{"id":"legacy","path":"groups/legacy","manifest_sha256":")", legacy.Write(folder),
             R"("},{"id":"gr3","path":"groups/gr3","manifest_sha256":")", gr3.Write(folder), "\"}]");
  const auto open = [&](const std::string& groups) {
    const std::string manifest = Concat(R"({"schema_version":2,"inspection_profile":"seen","groups":)", groups, '}');
    folder.Write("all/native-preview.json", manifest);
    return Open("all", HashOf(AsBytes(manifest)));
  };
  const auto npcs = open(entries);
  EXPECT_TRUE(npcs->Models().size() == 24 && npcs->AvailableModels() == 22 && npcs->Profile() == "seen");
  // Models keep the order of their groups: index 10 is the first of gr3, after the ten of legacy,
  // and 23 is the last of its fourteen. Two of gr3 are unavailable, this last one among them,
  // which leaves 22 of 24.
  const NativeNPCPreview::Model &moving = *npcs->Models()[10], &missing = *npcs->Models()[23];
  EXPECT_THAT(npcs->AnimationRootFor(moving), testing::EndsWith("all/groups/gr3/animations/gr3npc0"));
  EXPECT_TRUE(moving.animationBank && !missing.animationBank);
  SceneObject& figure = Show(Share(Await(npcs->ReadModel(moving, {}))));
  EXPECT_EQ(Thrown([&] { npcs->Bind(figure, missing); }), "NotSupportedError: Нет куба");
  EXPECT_EQ(npcs->Bind(figure, moving)->Counted().boundSlots, 1);

  const std::string picture = R"("path":"cloth.png","sha256":)";
  const auto other = Open("one", first.Write(folder, [&](std::string& manifest) {
    // Renames the first mention of the picture and nothing else. The package still opens, and the
    // missing input comes to light when a model is bound. If the text is absent, find gives npos
    // and replace throws std::out_of_range.
    manifest.replace(manifest.find(picture), picture.size(), Replace(picture, "cloth", "lost"));
  }));
  EXPECT_THAT(Thrown([&] { other->Bind(figure, *other->Models()[1]); }),
              HasSubstr("Missing packaged NPC material input"));
  // The model was taken from npcs, and a preview refuses models that are not its own.
  EXPECT_THAT(Thrown([&] { other->RootFor(moving); }), HasSubstr("NPC model belongs to another preview"));
  // The quotes in the pattern limit the change to the id and leave the path groups/legacy alone.
  EXPECT_THAT(Thrown([&] { open(Replace(entries, "\"legacy\"", "\"old\"")); }),
              HasSubstr("Exact NPC preview groups required"));
  EXPECT_THAT(Thrown([&] { Open("one", std::string(64, 'A')); }), HasSubstr("Pinned NPC manifest hash required"));
}

TEST_F(CapturedNPCs, AGroupIsCompleteOrRefused) {
  const auto swap = [](std::string from, std::string to) {
    // Captures by value, because the returned function runs after from and to are gone.
    return [=](std::string& manifest) {
      ASSERT_THAT(manifest, HasSubstr(from));
      manifest = Replace(manifest, from, to);
    };
  };
  EXPECT_THAT(RefusalOf(swap("[{\"package\"", "[{},{\"package\"")),
              HasSubstr("Complete packaged NPC preview required"));
  EXPECT_THAT(RefusalOf(swap("\"npc1\"", "\"npc2\"")), HasSubstr("Invalid NPC preview model"));
  EXPECT_THAT(RefusalOf(swap("\"npc_id\":30003", R"("render_unavailable":"x","unavailable_reason":"y")")),
              HasSubstr("Explicit unsupported NPC explanation required"));
  EXPECT_THAT(RefusalOf(swap("\"animation_root\":\"animations/npc0\"", "\"animation_root\":\"animations/npc1\"")),
              HasSubstr("Exact NPC animation bank reference required"));
  // Without a change the same package opens, so the refusals above come from the edits. This also
  // puts a good manifest back for the next step.
  EXPECT_EQ(RefusalOf({}), "");
  // The replacement has the same length, so the size still agrees and the digest has to catch it.
  folder.Write("one/cloth.png", std::string(folder.ReadText("one/cloth.png").size(), 'b'));
  EXPECT_THAT(Thrown([&] { Open("one", HashOf(AsBytes(folder.ReadText("one/native-preview.json")))); }),
              HasSubstr("SHA-256"));
}

}  // namespace
}  // namespace orvessa
