#pragma once

#include <functional>
#include <span>

#include "content/release/game_release_capabilities.h"
#include "import/astc/image_profile_astc_index.h"
#include "import/geometry/geometry_only_content.h"
#include "runtime/collections.h"

namespace orvessa {

class ContentJobIndex;

// A GLB of a job with its companion. Lists the files that its import will read, each as declared by the job. Immutable,
// for any thread.
class ASTCContentBinding {
 public:
  static constexpr std::int64_t LargestMetadata = 8 * Mebibyte;
  using Capabilities = std::optional<GameReleaseCapabilities>;

  // `metadata` is the companion. The source profile and the capabilities count for geometry-only content alone.
  ASTCContentBinding(ByteSpan metadata, ByteSpan verifiedProfile, const ContentJobIndex& job,
                     const std::string& geometryPath, const Capabilities& capabilities);
  ASTCContentBinding(ByteSpan metadata, ByteSpan verifiedProfile, std::span<const DeclaredFile> declaredFiles,
                     const std::string& geometryPath, const Capabilities& capabilities);

  const DeclaredFile& Geometry() const { return files.front(); }
  // The geometry first. The companion is not among them.
  const std::vector<DeclaredFile>& Files() const { return files; }
  bool IsGeometryOnly() const { return geometryOnly.has_value(); }
  const std::optional<GeometryOnlyContent>& GeometryOnly() const { return geometryOnly; }
  const Snapshot<ImageProfileASTCIndex>& Index() const;

 private:
  using Lookup = std::function<const DeclaredFile&(const std::string& path)>;

  void Bind(ByteSpan metadata, ByteSpan verifiedProfile, const Lookup& declared, const std::string& geometryPath,
            const Capabilities& capabilities);

  std::vector<DeclaredFile> files;
  Snapshot<ImageProfileASTCIndex> index;
  std::optional<GeometryOnlyContent> geometryOnly;
};

}  // namespace orvessa
