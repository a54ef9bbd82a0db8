/*
 * Stores the flag's geometry and clips as separate blobs, each under a path made from its hash and
 * size, and writes the manifest that lists them last.
 */
#include "support/models/clip_files.h"

#include "content/trust/sha256_digest.h"
#include "runtime/json.h"
#include "runtime/text_numbers.h"

namespace orvessa {

DeliveredFile ClipFiles::Store(const support::TempFolder& folder, const std::string& root, const SharedBytes& file) {
  const DeliveredFile blob = DeliveredFile::Of(FastSha256::Hash(*file).Hex(), std::ssize(*file));
  folder.Write(Concat(root, '/', blob.path), AsText(*file));
  return blob;
}

ModelAnimationManifest ClipFiles::Write(const support::TempFolder& folder, const std::string& root) {
  ModelAnimationManifest manifest{1, "exact-clip-glb-v1", Store(folder, root, Geometry()), {}};
  // A clip's number is the list's size before it is added: 0 for "wave", 1 for "turn".
  for (const char* name : {"wave", "turn"})
    manifest.clips.push_back({name, int(manifest.clips.size()), 1, Store(folder, root, Clip(name))});
  folder.Write(Concat(root, '/', ModelAnimationManifest::FileName), ToJson(manifest));
  return manifest;
}

}  // namespace orvessa
