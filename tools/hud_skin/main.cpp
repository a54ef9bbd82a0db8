/*
 * Packs the HUD's style sheet and two layouts, with a generated bundle.json, into one zip, and
 * copies the layout description beside it. The manifest is written last and refers to both files
 * by their names after "@blob:", so a file renamed in one place has to be renamed in the other.
 */
#include "engine/device/this_device.h"
#include "modelling/json.h"
#include "modelling/output.h"
#include "runtime/files.h"
#include "runtime/zip.h"

namespace modelling {
namespace {

// Passed as the limit for each part read from the skin's folder: 65536 bytes.
constexpr std::size_t LargestPart = 1 << 16;

void MakeSkin(const std::filesystem::path& folder) {
  const std::filesystem::path skin = SKIN_FOLDER;
  const std::string version(engine::EngineVersion);
  // The bundle names the engine without the last part of its version: "1.2.3" becomes "1.2". A
  // version without a dot stays whole, as substr then takes everything.
  const std::string about = Json::Object({{"format", 1}, {"engine", version.substr(0, version.rfind('.'))}}).Text();
  std::vector<runtime::ZipSource> entries{{"bundle.json", runtime::Bytes(about.begin(), about.end())}};
  for (const char* name : {"HudSkin.css", "HudJoystick.xml", "HudActionSlot.xml"})
    entries.push_back({name, runtime::ReadFile(skin / name, LargestPart)});
  SaveFile(folder / "skin.bundle", runtime::AsText(runtime::MakeZip(entries)));
  SaveFile(folder / "hud-layout.txt", runtime::AsText(runtime::ReadFile(skin / "hud-layout.json", LargestPart)));

  // The bundle is the same for both systems.
  std::vector<Json> bundles;
  for (const char* target : {"StandaloneLinux64", "Android"})
    bundles.push_back(Json::Object({{"target", target}, {"blob", "@blob:skin.bundle"}}));
  const Json manifest = Json::Object({{"schema_version", 1},
                                      {"ui_api", 1},
                                      {"version", "@version"},
                                      {"engine", version},
                                      {"layout", "@blob:hud-layout.txt"},
                                      {"bundles", Json::List(bundles)}});
  SaveFile(folder / "manifest.json", manifest.Text());
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeSkin); }
