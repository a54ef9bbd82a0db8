#pragma once

#include "content/delivery/content_delivery_session.h"
#include "import/astc/astc_content_binding.h"

namespace orvessa {

struct PreparedASTCContent {
  std::string root;
  Snapshot<ASTCContentBinding> binding;
};

struct PreparedASTCProfile {
  std::string root;
  Snapshot<ImageProfileASTCIndex> index;
};

// Makes the files of an import local and verified. For any thread; the work is done on workers.
struct ASTCContentFiles {
  using Session = std::shared_ptr<ContentDeliverySession>;
  static constexpr int TransfersAtOnce = 8;

  // Downloads only the companion, and for geometry-only content the profile, to determine the other files needed.
  static Task<Snapshot<ASTCContentBinding>> Bind(Session session, std::string jobID, std::string geometryPath,
                                                 CancelToken token, FileProgressSink progress = {});
  static Task<PreparedASTCContent> Prepare(Session session, std::string jobID, std::string geometryPath,
                                           CancelToken token, FileProgressSink progress = {});
  static Task<> EnsureAll(Session session, std::string jobID, std::vector<DeclaredFile> files, CancelToken token,
                          FileProgressSink progress = {});
};

// The same for a job with a single geometry and its profile, which developers use for inspection.
struct ASTCProfileDelivery {
  static constexpr const char* GeometryFile = "geometry.glb";

  static Task<PreparedASTCProfile> Prepare(ASTCContentFiles::Session session, std::string id, CancelToken token,
                                           FileProgressSink progress = {});
  // Reads a file; blocks.
  static Bytes Read(const FilePath& path, const DeclaredFile& file, const CancelToken& token);
};

}  // namespace orvessa
