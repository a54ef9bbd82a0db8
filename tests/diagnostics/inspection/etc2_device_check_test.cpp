/*
 * Runs the ETC2 check on a copy of its packaged fixture, where files can be changed or deleted. A
 * full run must match the stored controls at every mip level, a changed fixture must be refused,
 * and the panel on top must turn each outcome into a status. A small texture made by hand then
 * pins down the tolerance, and a variant without graphics tests the reading of damaged fixtures
 * alone.
 */
#include "diagnostics/inspection/texture_upload_check.h"

#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "engine/render/texture.h"
#include "runtime/json.h"
#include "runtime/resources.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/engine/engine_fixture.h"
#include "support/import/mutations.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::StartsWith;

class ETC2Check : public EngineFixture {
 protected:
  explicit ETC2Check(const EngineOptions& options = Pictures) : EngineFixture(options) {
    std::filesystem::copy(ResourceFolder().parent_path() / "packaged/ETC2Check", folder / "ETC2Check",
                          std::filesystem::copy_options::recursive);
  }
  ETC2DeviceCheck::Proof Run() { return Await(ETC2DeviceCheck::Run(folder.Path().string(), {})); }
  // Swaps one piece of the fixture, runs the check and puts the original back, so calls do not
  // affect each other. The result is empty if nothing was thrown.
  std::string Refusal(std::string_view from, std::string_view to) {
    const std::string fixture = folder.ReadText("ETC2Check/fixture.json");
    folder.Write("ETC2Check/fixture.json", Replace(fixture, from, to));
    const std::string refusal = Thrown([&] { Run(); });
    folder.Write("ETC2Check/fixture.json", fixture);
    return refusal;
  }

  support::TempFolder folder;
};

TEST_F(ETC2Check, ProvesEveryPixelOfEveryLevelInBothColourSpaces) {
  const ETC2DeviceCheck::Proof proof = Run();
  EXPECT_EQ(proof.status, "passed");
  EXPECT_EQ(proof.textures, 3);
  // The three textures have 7, 8 and 5 levels, 20 together, and each level is compared in two
  // colour spaces, which gives 40.
  EXPECT_EQ(proof.comparisons, 2 * (7 + 8 + 5));
  EXPECT_EQ(proof.results.size(), 40u);
  // Just above one step of an 8-bit channel, 1/255 or about 0.0039.
  EXPECT_LE(proof.maxError, 0.004f);
  EXPECT_THAT(ToJson(proof), StartsWith(R"({"status":"passed","engine_version":)"));

  EXPECT_EQ(Refusal(R"("schema_version":1)", R"("schema_version":2)"), "DataError: ETC2 diagnostic fixture differs");
  EXPECT_EQ(Refusal(R"("width":128)", R"("width":64)"), "DataError: ETC2 diagnostic control dimensions differ");

  HostState host;
  const std::string root = folder.Path().string();
  TextureUploadCheck check(host, root);
  const auto status = [&] {
    Await(check.CheckTextureUpload());
    return check.Status();
  };
  EXPECT_EQ(status(), "Загрузка ETC2 проверена · 40 сравнений");
  DeleteTree(folder / "ETC2Check");
  EXPECT_THAT(status(), StartsWith("Ошибка проверки текстур: "));
  EXPECT_EQ(check.LastProof()->status, "failed");
  // The fixture is still deleted, yet the answer is about the device: support is checked before
  // files are read.
  engine.device.facts.textures.erase(TextureFormat::Etc2Rgba8);
  EXPECT_EQ(status(), "Это устройство не поддерживает ETC2");
}

TEST_F(ETC2Check, NamesThePixelThatIsTooFarOff) {
  const Owned<Texture> texture =
      Texture::Create({.width = 2, .height = 1, .linear = true}, Bytes{10, 20, 30, 40, 50, 60, 70, 80});
  const auto compare = [&](Byte blue) {
    const Bytes control{10, 20, 30, 40, 50, 60, blue, 80};
    return Thrown([&] { EXPECT_GT(ETC2DeviceCheck::Compare(*texture, control, 2, 1, 0, true), 0.007f); });
  };
  // A blue of 72 against 70 is off by 2/255, about 0.0078, and passes. At 73 it is 3/255, about
  // 0.0118, and is refused. The 0.27 in the message is the texture's own value, 70/255.
  EXPECT_EQ(compare(72), "");
  EXPECT_THAT(compare(73), StartsWith("DataError: ETC2 sample differs at mip 0, pixel 1, channel 2: 0.27"));
  EXPECT_EQ(Thrown([&] { ETC2DeviceCheck::Compare(*texture, Bytes(4), 1, 1, 0, true); }),
            "DataError: ETC2 comparator texture/control dimensions differ");
}

// Without graphics, the check ends where it would compare the first picture.
struct ETC2CheckUnseen : ETC2Check {
  ETC2CheckUnseen() : ETC2Check({.graphics = Graphics::None}) {}
};

// Damage to a file name in the fixture can end in an IoError. That is a refusal too, so it is
// passed on as a DataError.
TEST_F(ETC2CheckUnseen, ADamagedFixtureIsRefusedOrHarmless) {
  const auto run = [&](ByteSpan fixture) {
    folder.Write("ETC2Check/fixture.json", fixture);
    try {
      Run();
    } catch (const NotSupportedError&) {
      // There is nothing to compare.
    } catch (const IoError& error) {
      throw DataError(error.Message());
    }
  };
  support::ExpectToSurviveDamage(AsBytes(folder.ReadText("ETC2Check/fixture.json")), run, {}, 300);
}

}  // namespace
}  // namespace orvessa
