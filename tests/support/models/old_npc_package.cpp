/*
 * Writes an old NPC package in steps. The constructor stores the model and pictures and records
 * them in `files`; Index builds the JSON from these records, and Write stores the text it is given
 * and hashes it. A caller can therefore change the index in between.
 */
#include "support/models/old_npc_package.h"

#include "models/previews/legacy_npc_preview.h"
#include "runtime/json.h"
#include "support/models/captured_nodes.h"

namespace orvessa {
namespace {

// A model with one part for each surface.
SharedBytes TwoFlags() {
  const gltf::GlbFile flag = gltf::GlbFile::Flag();
  // The cut stops before the bracket that closes the list, so the part can be repeated with a
  // comma between.
  const std::size_t begin = flag.json.find("{\"attributes\""), end = flag.json.find("]}],\n\"materials\"");
  const std::string part = flag.json.substr(begin, end - begin);
  return flag.With(part, Concat(part, ',', part)).Pack();
}

}  // namespace

DeclaredFile StoreFile(const support::TempFolder& folder, const std::string& root, std::string path, ByteSpan content) {
  folder.Write(Concat(root, '/', path), content);
  return {std::move(path), support::HashOf(content), std::ssize(content)};
}

OldNPCPackage::OldNPCPackage(const support::TempFolder& folder, std::string root)
    : folder(folder), root(std::move(root)) {
  CapturedImageSet set{1, false};
  support::Files images;
  // Each texture of Surfaces needs a colour here, or Paint throws.
  support::captured::Paint(support::captured::Surfaces(),
                           {{"Skin", {1}}, {"Face", {2}}, {"Coat", {3}}, {"Cut", {4}}, {"Hall", {5}}}, set, images);
  // Made after Paint has filled the set, whose images it lists.
  images["manifest.json"] = ToBytes(ToJson(set));
  imagesHash = support::HashOf(images["manifest.json"]);
  // `this->root` is needed, as the parameter `root` has been moved from. The model goes in first
  // because Index reads it as files[0].
  files.push_back(StoreFile(folder, this->root, Concat("models/", LegacyNPCPreview::ModelId, ".glb"), *TwoFlags()));
  for (const auto& [path, content] : images)
    files.push_back(StoreFile(folder, this->root, "images-bank/" + path, content));
}

std::string OldNPCPackage::Index() const {
  return Concat(R"({"schema_version":1,"model":{"id":")", LegacyNPCPreview::ModelId, R"(","name":"Сторож","path":")",
                files[0].path, R"(","sha256":")", files[0].sha256, R"(","bytes":)", files[0].bytes, R"(,"graphs":)",
                ToJson(support::captured::Surfaces()), R"(},"files":)", ToJson(files), R"(,"image_manifest_sha256":")",
                imagesHash, "\"}");
}

std::string OldNPCPackage::Write(const std::string& index) const {
  folder.Write(root + "/legacy-preview.json", index);
  return support::HashOf(AsBytes(index));
}

}  // namespace orvessa
