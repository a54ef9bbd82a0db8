/*
 * Opens a packaged preview of one old model and applies its materials to instances. Open checks
 * the index against the caller's hash and the listed files against the index, and keeps the image
 * files in memory, from where Bind serves them. The model's file is only compared with its entry
 * at that stage and is read later by ReadModel. A preview is handed out only after all the checks
 * have passed.
 */
#include "models/previews/legacy_npc_preview.h"

#include <set>

#include "content/local/local_asset_reader.h"
#include "content/trust/sha256_digest.h"
#include "models/materials/legacy_surface_binding.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {

void Fields(auto& json, LegacyNPCPreview::Model& model) {
  json("id", model.id);
  json("name", model.name);
  json("path", model.path);
  json("sha256", model.sha256);
  json("bytes", model.bytes);
  json("graphs", model.graphs);
}

namespace {

constexpr const char* IndexName = "legacy-preview.json";
constexpr std::string_view ImageFolder = "images-bank/", ImageManifest = "manifest.json";
// Together with the checks in Open, the 7 files are the model, the image manifest and five more
// files of the image folder.
constexpr std::size_t FileCount = 7, GraphCount = 2;

struct Index {
  int schemaVersion = 0;
  LegacyNPCPreview::Model model;
  std::vector<DeclaredFile> files;
  std::string imageManifestSha256;
};
void Fields(auto& json, Index& index) {
  json("schema_version", index.schemaVersion);
  json("model", index.model);
  json("files", index.files);
  json("image_manifest_sha256", index.imageManifestSha256);
}

// Checks form and counts only; Open compares the entries with each other. The model's path has to
// follow from its id.
bool IsComplete(const Index& index) {
  const LegacyNPCPreview::Model& model = index.model;
  return index.schemaVersion == 1 && model.id == LegacyNPCPreview::ModelId &&
         model.path == Concat("models/", model.id, ".glb") && IsHash(model.sha256) && model.bytes >= 1 &&
         model.bytes <= MaxBlobBytes && model.graphs.size() == GraphCount && index.files.size() == FileCount &&
         IsHash(index.imageManifestSha256);
}

}  // namespace

Task<std::shared_ptr<const LegacyNPCPreview>> LegacyNPCPreview::Open(std::string root, std::string hash,
                                                                     CancelToken token) {
  Demand(IsHash(hash), "Legacy preview manifest hash required");
  const Bytes text = co_await LocalAssetReader::Read(root, IndexName, Mebibyte, false, token);
  VerifyBytes(text, DeliveredFile::Of(hash, std::ssize(text)));
  Index index = FromJson<Index>(SkipMark(DecodeUtf8(text)));
  Demand(IsComplete(index), "Exact legacy preview inventory required");

  const std::shared_ptr<LegacyNPCPreview> preview(new LegacyNPCPreview);
  std::set<std::string> seen;
  for (const DeclaredFile& file : index.files) {
    // The set refuses a repeated path, which would otherwise overwrite an image that has already
    // been read.
    Demand(!file.path.empty() && seen.insert(file.path).second, "Duplicate legacy preview file");
    if (file.path == index.model.path) {
      Demand(file.bytes == index.model.bytes && file.sha256 == index.model.sha256, "Legacy model inventory differs");
      continue;
    }
    Demand(file.path.starts_with(ImageFolder), "Legacy image bank path required");
    // The key drops the folder, so "images-bank/manifest.json" is stored as "manifest.json", the
    // form used for the lookup below.
    preview->images[file.path.substr(ImageFolder.size())] = co_await LocalAssetReader::ReadVerified(root, file, token);
  }
  const auto manifest = preview->images.find(ImageManifest);
  Demand(seen.contains(index.model.path) && manifest != preview->images.end(),
         "Legacy preview model/image manifest missing");
  VerifyBytes(manifest->second, DeliveredFile::Of(index.imageManifestSha256, std::ssize(manifest->second)));
  // The bindings are built and dropped at once, so a graph that their constructor refuses fails
  // here and not in Bind.
  for (const MaterialGraph& graph : index.model.graphs) static_cast<void>(LegacySurfaceBinding(graph));

  // The index is moved from only now, because the checks above still need its values.
  preview->root = std::move(root);
  preview->model = std::move(index.model);
  preview->imageManifestSha256 = std::move(index.imageManifestSha256);
  co_return preview;
}

Task<Bytes> LegacyNPCPreview::ReadModel(CancelToken token) const {
  return LocalAssetReader::ReadVerified(root, model.File(), std::move(token));
}

std::unique_ptr<LegacySurfaceMaterials> LegacyNPCPreview::Bind(const SceneObject& instance) const {
  // Serves files from memory only, so a path that the index did not list fails. It holds a plain
  // pointer to this preview, which must exist for as long as the function is used.
  const auto read = [this](const std::string& path) {
    const auto image = images.find(path);
    Demand(image != images.end(), "Unpackaged legacy image");
    return image->second;
  };
  return std::make_unique<LegacySurfaceMaterials>(instance, model.graphs, imageManifestSha256, read);
}

}  // namespace orvessa
