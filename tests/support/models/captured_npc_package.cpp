/*
 * Writes a package of NPC models that share one geometry file and one captured material, and
 * returns the hash of its manifest. Content files are stored first, because the manifest gives
 * their hashes and sizes. The order of `files` matters: the animation manifest is at 0 and the
 * model at 1, where the model entries look them up.
 */
#include "support/models/captured_npc_package.h"

#include "models/materials/recovered_native_model_materials.h"
#include "runtime/json.h"
#include "support/content/content_site.h"
#include "support/models/captured_bank.h"
#include "support/models/clip_files.h"
#include "support/models/old_npc_package.h"

namespace orvessa {

using support::CapturedBank;
using support::HashOf;

std::string CapturedNPCPackage::Write(const support::TempFolder& folder,
                                      const std::function<void(std::string&)>& change) const {
  const std::string animations = Concat("animations/", recoveryGroup, "npc0"),
                    bank = animations + "/animation-manifest.json";
  // The clips come first, since the next statement reads their manifest back from the folder.
  ClipFiles::Write(folder, Concat(root, '/', animations));
  std::vector<DeclaredFile> files = {StoreFile(folder, root, bank, AsBytes(folder.ReadText(Concat(root, '/', bank)))),
                                     StoreFile(folder, root, "models/npc.glb", *ClipFiles::Geometry())};

  CapturedBank captured;
  support::Files inputs = captured.Pack();
  constexpr int Side = CapturedBank::WeaveSide;
  // An opaque white picture of 4 * 12 * 12 = 576 bytes before encoding. It joins `inputs` here so
  // that the loop below stores it with the bank.
  const Bytes& cloth = inputs["cloth.png"] = EncodePng({Side, Side, Bytes(4 * Side * Side, 255)});
  const MaterialGraph& weave = captured.WeaveGraph();
  const RecoveredMaterialImage picture{weave.package, weave.sourceSha256,    "cloth.png",
                                       HashOf(cloth), weave.rootExportIndex, Side,
                                       Side,          int(cloth.size())};
  for (const auto& [path, content] : inputs) files.push_back(StoreFile(folder, root, path, content));

  const std::string slots = ToJson(std::vector<RecoveredMaterialSlot>{{0, 2, false, false, weave}});
  std::string list;
  for (int i = 0; i < models; ++i) {
    const std::string id = Concat(recoveryGroup, "npc", i);
    list += Concat(i ? "," : "", R"({"id":")", id, R"(","name":"Сторож","path":"models/npc.glb","sha256":")",
                   files[1].sha256, R"(","bytes":)", files[1].bytes, R"(,"vertices":4,"npc_id":)", 30000 + i,
                   R"(,"native_slots":)", slots);
    if (i == 0)
      list += Concat(R"(,"animation_root":")", animations, R"(","source_sha256":")", files[0].sha256,
                     R"(","animation_manifest":)", ToJson(files[0]));
    // With three models and one unavailable, only index 2 is marked, as 2 >= 3 - 1.
    if (i >= models - unavailable) list += R"(,"render_unavailable":"cube","unavailable_reason":"Нет куба")";
    list += '}';
  }
  std::string pictures = ToJson(picture);
  // Only the first entry describes a picture and the others are empty objects. It is written even
  // if `images` is 0.
  for (int i = 1; i < images; ++i) pictures += ",{}";
  std::string manifest = Concat(R"({"schema_version":1,"bank_sha256":")", HashOf(inputs["material-manifest.json"]),
                                R"(","recovery_group":")", recoveryGroup, R"(","models":[)", list, R"(],"images":[)",
                                pictures, R"(],"files":)", ToJson(files), '}');
  // The change comes before the hash, so the returned hash fits the text on disk even when that is
  // spoilt.
  if (change) change(manifest);
  folder.Write(root + "/native-preview.json", manifest);
  return HashOf(AsBytes(manifest));
}

}  // namespace orvessa
