/*
 * Tests the container format and the loader that builds engine objects from it. The format tests
 * change single values of one sound sample, Banner, and compare the refusal given by Parse. The
 * loader tests turn the same sample into nodes, renderers, clips and sockets, then check that
 * loading is spread over frames and that a cancelled or failed load leaves no objects behind.
 */
#include <gmock/gmock.h>

#include "engine/animation/clip_player.h"
#include "engine/render/renderer.h"
#include "models/container/ov_model_loader.h"
#include "support/await.h"
#include "support/content/refusals.h"
#include "support/engine/drawing_fixture.h"
#include "support/import/mutations.h"
#include "support/models/container_file.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using support::ContainerFile;

const ContainerFile Banner = ContainerFile::Banner();

std::string RefusalOf(ByteSpan file) {
  return support::Refusal([&] { OVModelFormat::Parse(file); });
}

TEST(ContainerFormat, ChecksItsFrame) {
  const Bytes whole = Banner.Pack();
  // Overwrites four bytes in a copy of the file. Checksums are mended by default, since the change
  // would otherwise be refused for its checksum before the rule in question is reached.
  const auto changed = [&](std::size_t at, std::uint32_t value, bool mend = true) {
    Bytes file = whole;
    WriteLittle(file, at, value);
    if (mend) ContainerFile::Mend(file);
    return RefusalOf(file);
  };
  constexpr std::size_t Second = 64 + 24;  // the entry of CLIP
  // Accepted without mending, so these last four bytes of the header are not covered by its
  // checksum.
  EXPECT_EQ(changed(60, 7, false), "");
  EXPECT_EQ(changed(8, 0, false), "OVM: Header CRC mismatch");
  EXPECT_EQ(changed(16, 64, false), "OVM: Declared length differs from the file length");
  EXPECT_EQ(changed(ContainerFile::DataStart, 1, false), "OVM: Section CRC mismatch");
  EXPECT_EQ(changed(4, 0x400002), "OVM: Not an OVM1 v1 container");
  EXPECT_EQ(changed(12, 0), "OVM: Section count out of range");
  EXPECT_EQ(changed(12, 3), "OVM: Required section missing");
  EXPECT_EQ(changed(Second, 0x41544144), "OVM: Duplicate section");
  // Byte 96 is inside the file but also inside the section table, whose second entry starts at 88
  // and is 24 long. The huge offset after it would wrap to a small number if its end were computed
  // in 32 bits.
  EXPECT_EQ(changed(Second + 8, 96), "OVM: Section outside the file");
  EXPECT_EQ(changed(Second + 8, 0xFFFFFFF0), "OVM: Section outside the file");
  EXPECT_EQ(changed(Second + 8, ContainerFile::DataStart), "OVM: Sections overlap");
  EXPECT_EQ(changed(Second + 16, 3), "OVM: Section length differs from its record count");
  EXPECT_EQ(RefusalOf(ByteSpan(whole).first(63)), "OVM: File size out of range");
}

TEST(ContainerFormat, ChecksEveryRecord) {
  // Each row breaks one rule and keeps its neighbours intact. Weights of 0.4 and 0.6 sum to 1 but
  // rise, so only their order is wrong; 0.7 and 0.2 are in order but sum to 0.9.
  const std::pair<ContainerFile, const char*> cases[] = {
      {Banner.With("NODE", 52, 1), "Node parent must precede the node"},
      {Banner.With("NODE", 32, 0.4f), "Node rotation is not a unit quaternion"},
      {Banner.With("NODE", 0, -1), "String index out of range"},
      {Banner.With("STRS", 84, Byte{0xFF}), "Invalid UTF-8 string"},
      {Banner.With("SKIN", 4, 16), "Joint table outside the DATA section"},
      {Banner.With("DATA", 164, 2), "Joint node out of range"},
      {Banner.With("DATA", 208, 1e8f), "Non-finite or huge value at 720"},
      {Banner.With("MATL", 5, Byte{1}), "Material state out of range"},
      {Banner.With("SUBM", 0, 3), "Submesh outside the index buffer"},
      {Banner.With("MESH", 20, Byte{1}), "Layout 0 is required exactly for skinned meshes"},
      {Banner.With("MESH", 12, 65'537), "16-bit indices need at most 65536 vertices"},
      {Banner.With("DATA", 100, Byte{3}), "Index outside the vertex range"},
      {Banner.With("DATA", 20, NAN), "Non-finite vertex value"},
      {Banner.With("DATA", 114, Byte{3}), "Bone count out of range"},
      {Banner.With("DATA", 144, 0.4f).With("DATA", 152, 0.6f), "Bone weight invalid or unsorted"},
      {Banner.With("DATA", 144, 0.7f).With("DATA", 152, 0.2f), "Bone weights do not sum to 1"},
      {Banner.With("DATA", 192, 3600.5f), "Curve key invalid or out of order"},
      {Banner.With("CURV", 4, Byte{1}), "Clip curves belong to another clip"},
      {Banner.With("CLIP", 48, 0), "Clip curve range invalid"},
      {Banner.With("CLIP", 28, 3), "Baked matrices outside the DATA section"},
      {Banner.With("SOCK", 8, 2), "Socket invalid"}};
  for (const auto& [file, said] : cases) EXPECT_EQ(RefusalOf(file.Pack()), Concat("OVM: ", said));
  EXPECT_EQ(OVModelFormat::Parse(Banner.Pack(), {}, OVModelFormat::BakedTables::Include).bakedMatrices.size(), 48u);
}

TEST(ContainerFormat, WhatItAcceptsOfDamagedFilesTheEngineCanTake) {
  const auto decode = [](ByteSpan file) {
    for (const OVModelMesh& mesh : OVModelFormat::Parse(file, {}, OVModelFormat::BakedTables::Include).meshes)
      PreparedMesh(mesh.data);
  };
  // Mending after each damage lets the file get past the checksums. It must then be refused by
  // Parse, or yield meshes that PreparedMesh can take.
  support::ExpectToSurviveDamage(Banner.Pack(), decode, ContainerFile::Mend, 10'000);
}

class ContainerLoader : public DrawingFixture {
 protected:
  OVModelLoader::MaterialFactory Factory() {
    return [this](const OVModelMaterialSpec&) -> Ref<Material> {
      ++asked;
      return red;
    };
  }

  Material& red = Unlit(RedLight);
  int asked = 0;
  OVModelLoader loader;
};

TEST_F(ContainerLoader, MakesNodesRenderersClipsAndSockets) {
  const support::TempFolder folder;
  const OVModelInstance banner = Await(loader.LoadAsync(folder.Write("banner.ovm", Banner.Pack()), {}, Factory(), {}));
  EXPECT_EQ(banner.root->name, "banner");
  // The container has a skinned and a plain renderer, yet the factory is asked for one material.
  EXPECT_EQ(asked, 1);
  EXPECT_EQ(banner.nodes[0]->LocalRotation(), Quat(1, 0, 0, 0));
  EXPECT_EQ(banner.nodes[0]->Find<SkinnedRenderer>()->bones, banner.nodes);
  EXPECT_TRUE(banner.root->AtPath("hip/plate")->Find<MeshRenderer>());
  EXPECT_EQ(banner.Socket("hand"), banner.nodes[1].Get());
  EXPECT_EQ(banner.root->Find<ClipPlayer>()->State("rest")->wrap, ClipWrap::Once);
  Shoot();
  EXPECT_THAT(At(0.3f, 0.3f), IsAbout(Red));
  ClipPlayer::Sample(*banner.clips[0], 0.5f, *banner.root);
  EXPECT_EQ(banner.nodes[1]->LocalPosition(), Vec3(3, 1, 0));
}

TEST_F(ContainerLoader, SharesTheVerticesOfAFrameAndLeavesNothingWhenItFails) {
  auto data = std::make_shared<OVModelData>(OVModelFormat::Parse(Banner.Pack()));
  data->meshes[0] = data->meshes[1];
  // Sets the vertex count and the matching buffer size of 24 bytes a vertex together. One mesh of
  // 40,000 vertices is handled in a frame, but not two.
  for (OVModelMesh& mesh : data->meshes) mesh.data.streams[0].resize(24 * (mesh.data.vertexCount = 40'000));
  Step();
  // Compared at the very end, so the count covers both the cancelled load and the one whose
  // factory fails.
  const int before = LiveObjectCount();
  CancelSource wanted;
  auto load = loader.InstantiateAsync(data, {}, Factory(), wanted.Token());
  StepUntil([&] { return asked == 1; });
  EXPECT_FALSE(load.IsCompleted()) << "the second mesh waits for the next frame";
  wanted.Cancel();
  EXPECT_THROW(Await(std::move(load)), CancelledError);

  // The same data is used again after the cancelled load. A null material must be reported by the
  // name of its spec.
  const auto nothing = [](const OVModelMaterialSpec&) { return Ref<Material>(); };
  EXPECT_EQ(support::Refusal([&] { Await(loader.InstantiateAsync(data, {}, nothing, {})); }),
            "OVM material factory returned null for dyed");
  EXPECT_EQ(LiveObjectCount(), before);
}

}  // namespace
}  // namespace orvessa
