/*
 * Checks the rules for compressed textures that come with a model. The arithmetic of block sizes
 * and mip chains comes first, then the profile that lists the levels, which must agree with itself
 * and with the files that its job declares, and last the ETC2 container, which has exactly one
 * accepted layout. Most tests start from a valid sample, change one thing and compare the text of
 * the refusal.
 */
#include <gmock/gmock.h>

#include "import/astc/astc_chain_layout.h"
#include "import/astc/astc_content_binding.h"
#include "import/astc/astc_profile_import_addon.h"
#include "import/astc/etc2_texture_data.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"
#include "support/hex.h"
#include "support/import/mutations.h"
#include "support/import/textured_files.h"

namespace orvessa {
namespace {

using Manifest = ImageProfileASTCManifest;
using Declared = std::vector<DeclaredFile>;
using support::Refusal;

TEST(AstcChain, ItsArithmetic) {
  // Each started block of 6 by 6 pixels takes 16 bytes: a width of 13 needs three blocks and a
  // height of 6 needs one, so 3 × 16 = 48.
  EXPECT_EQ(ASTCChainLayout::LevelBytes(13, 6, 6), 48);
  // The seven levels from 100 × 60 down to 1 × 1 need 170, 45, 15, 4, 1, 1 and 1 blocks. That
  // makes 237 blocks of 16 bytes, or 3792.
  EXPECT_EQ(ASTCChainLayout::ChainBytes(100, 60, 6, 7, 0), 3792);
  // Two levels are to be skipped, but the longer side stays at 128 in the first two cases: 512 can
  // be halved twice and 256 once. A side of 100 is left alone, and a chain of one level has
  // nothing to skip.
  EXPECT_EQ(ASTCChainLayout::ReducedStart(512, 256, 10, 2), 2);
  EXPECT_EQ(ASTCChainLayout::ReducedStart(256, 128, 9, 2), 1);
  EXPECT_EQ(ASTCChainLayout::ReducedStart(100, 100, 7, 2), 0);
  EXPECT_EQ(ASTCChainLayout::ReducedStart(1024, 1024, 1, 2), 0);
}

TEST(AstcProfile, MustAgreeWithItself) {
  // The base mip must be the first level that fits the limit. A side of 125 halves to 62 and then
  // to 31, so for a limit of 32 it has to be 2, and 1 is refused.
  const auto reduced = [](int limit, int side, int baseMip) {
    return [=](Manifest& m) {
      m.maxDimension = limit;
      m.textures[0].sourceWidth = m.textures[0].sourceHeight = side;
      m.textures[0].baseMip = baseMip;
    };
  };
  // Adds a valid second image that shares the texture of the first, and returns it so that a case
  // can break one property of it. The reference is taken after the vector has grown.
  const auto secondImage = [](Manifest& m) -> ProfileImageBinding& {
    m.imageBindings.push_back(m.imageBindings[0]);
    m.imageBindings[1].imageIndex = 1;
    return m.imageBindings[1];
  };
  support::ExpectRefusals<Manifest>(
      support::FlagWithProfile("flag.glb", 31).manifest,
      [](const Manifest& m) { ImageProfileASTCIndex(m).ASTCFiles(); },
      {{reduced(32, 125, 2), ""},
       {reduced(32, 125, 1), "Mobile base mip differs from declared dimension policy"},
       {reduced(32, 9000, 2), "Invalid mobile source dimensions"},
       {reduced(48, 125, 2), "Invalid ASTC image profile"},
       {reduced(0, 125, 2), "Full texture profile has reduced source dimensions"},
       {[](Manifest& m) { m.quality = "fast"; }, "Invalid ASTC image profile"},
       {[](Manifest& m) { m.textures[0].maxDimension = 32; }, "Invalid per-image dimension override"},
       {[](Manifest& m) { m.textures[0].mips.pop_back(); }, "Invalid ASTC source texture identity"},
       {[](Manifest& m) { m.textures[0].mips[1].width = 16; }, "Invalid profile mip dimensions"},
       {[](Manifest& m) { m.textures[0].mips[1].astc.path = "../x.astc"; }, "Invalid profile mip file identity"},
       {[](Manifest& m) { m.mipAlgorithm = "area-linear-alpha-policy-v3"; }, "Invalid profile mip file identity"},
       {[](Manifest& m) { ++m.textures[0].mips[1].astc.bytes; }, "Profile ASTC payload size differs"},
       {[](Manifest& m) { m.textures.push_back(m.textures[0]); }, "Duplicate profile source texture/alpha policy"},
       {[](Manifest& m) { ++m.rgbaMipChainBytes; }, "Profile texture byte total differs"},
       {secondImage, ""},
       {[&](Manifest& m) { secondImage(m).alphaFilter = "straight"; }, "Invalid/duplicate source image binding"},
       {[&](Manifest& m) { secondImage(m).imageIndex = 0; }, "Invalid/duplicate source image binding"},
       {[&](Manifest& m) { secondImage(m).bytes = 2; }, "Conflicting source image identity"},
       {[&](Manifest& m) { secondImage(m).imageIndex = 2; }, "Source image has no ASTC binding"}});
}

TEST(AstcProfile, IsBoundOnlyToTheFilesThatItsJobDeclares) {
  const support::FlagWithProfile flag;
  Declared declared;  // the GLB, its companion, its profile, four levels
  // The files come in the order of their paths, which the numbered entries in the cases below rely
  // on.
  for (const auto& [path, content] : flag.files) declared.push_back(support::Declared(flag.files, path));
  const auto bind = [&](const Declared& files) {
    return ASTCContentBinding(flag.files.at("flag.glb.astc.json"), {}, files, "flag.glb", {});
  };
  EXPECT_EQ(bind(declared).Files().size(), 5u);
  // It has the length and the characters of a real hash, so a refusal is due to the difference and
  // not to the form.
  const std::string other(64, 'f');
  // Paths are matched exactly, so "Flag.glb" does not stand in for "flag.glb". Two declared paths
  // that differ only in case are refused all the same. The size of 33,554,433 is one byte more
  // than 32 MiB.
  support::ExpectRefusals<Declared>(
      declared, bind,
      {{[&](Declared& d) { d[0].sha256 = other; }, "ASTC companion geometry/profile identity differs"},
       {[&](Declared& d) { d[1].sha256 = other; }, "UI blob SHA-256 differs"},
       {[&](Declared& d) { d[2].sha256 = other; }, "ASTC companion geometry/profile identity differs"},
       {[&](Declared& d) { d[4].sha256 = other; }, "ASTC mip differs from selected job"},
       {[](Declared& d) { d[0].bytes = 33'554'433; }, "ASTC metadata/geometry exceeds bounded local load budget"},
       {[](Declared& d) { d.pop_back(); }, "ASTC dependency is outside selected job"},
       {[](Declared& d) { d[0].path = "Flag.glb"; }, "ASTC dependency is outside selected job"},
       {[&](Declared& d) { d.push_back({"FLAG.glb", other, 1}); }, "Duplicate/aliased declared ASTC path"}});
}

TEST(AstcProfile, ItsCompanionAndItsLevelsSurviveDamage) {
  const support::FlagWithProfile flag;
  support::ExpectToSurviveDamage(flag.files.at("flag.glb.astc.json"),
                                 [](ByteSpan file) { ImageProfileASTCIndex(DecodeASTCManifest(file)).ASTCFiles(); });

  // The damaged level is declared with its new hash and size, as a careless publisher would.
  const support::TempFolder folder;
  support::WriteAll(folder.Path(), flag.files);
  const std::string top = flag.manifest.textures[0].mips[0].astc.path;
  const auto read = [&](ByteSpan file) {
    // A fresh copy is made for each damaged file, so that the profile of the sample stays as it
    // is. An empty file is declared with one byte, as the size is kept at 1 or more.
    auto source = std::make_shared<ProfileASTCTexture>(flag.manifest.textures[0]);
    source->mips[0].astc = {top, support::HashOf(file), std::max<std::int64_t>(1, std::ssize(file))};
    folder.Write(top, file);
    // If the damaged level is accepted at all, the chain must still have its full size of seven
    // blocks, which is 112 bytes.
    EXPECT_EQ(ASTCProfileImportAddon::ReadChain(folder.Path(), source, 0, {}).Wait().size(), 7 * 16u);
  };
  // The function blocks its thread until the chain has been read, so the whole run is moved to a
  // worker and the test thread stays free while it awaits the result.
  support::Await(RunOnWorker([&] { support::ExpectToSurviveDamage(flag.files.at(top), read, {}, 400); }));
}

TEST(Etc2Container, IsExactlyOneLayout) {
  const Bytes payload(16, 7);
  const Bytes file = support::FromHex(
      "AB4B5458203131BB0D0A1A0A 01020304 00000000 01000000 00000000 79920000 08190000 01000000 02000000"
      "00000000 00000000 01000000 01000000 1C000000 17000000 4B54586F7269656E746174696F6E00 533D722C543D6400 00"
      "10000000 07070707070707070707070707070707");
  // The writer is compared byte for byte, and the reader then has to return the same payload from
  // those bytes.
  EXPECT_EQ(ETC2TextureData::Container(payload, 1, 2), file);
  // The identity is computed from the bytes as they are, damaged or not. It therefore always
  // agrees, and the refusals below come from the checks of the layout.
  const auto read = [](ByteSpan bytes) { return ETC2TextureData::Read(bytes, support::BlobOf(bytes), 1, 2); };
  EXPECT_EQ(read(file), payload);
  support::ExpectRefusals<Bytes>(file, read,
                                 {{[](Bytes& f) { f[1] = 0; }, "KTX1 identifier differs"},
                                  {[](Bytes& f) { f[56] = 2; }, "ETC2 KTX1 type/dimensions/mip layout differs"},
                                  {[](Bytes& f) { f[89] = 'u'; }, "ETC2 coordinate orientation differs"},
                                  {[](Bytes& f) { f.resize(80); }, "Truncated ETC2 orientation metadata"},
                                  {[](Bytes& f) { f.push_back(0); }, "ETC2 mip payload/trailing bytes differ"}});
  // One block of 4 × 4 pixels takes 16 bytes, so this size would need 256 MiB. It is refused by
  // the arithmetic alone, before there is any payload.
  EXPECT_EQ(Refusal([] { ETC2TextureData::PayloadBytes(16384, 16384); }), "ETC2 payload exceeds limit");
}

}  // namespace
}  // namespace orvessa
