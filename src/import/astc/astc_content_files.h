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

  // Fetches the companion only (of geometry-only content also the profile), to learn what else is needed.
  static Task<Snapshot<ASTCContentBinding>> Bind(Session session, std::string jobID, std::string geometryPath,
                                                 CancelToken token, FileProgressSink progress = {});
  static Task<PreparedASTCContent> Prepare(Session session, std::string jobID, std::string geometryPath,
                                           CancelToken token, FileProgressSink progress = {});
  static Task<> EnsureAll(Session session, std::string jobID, std::vector<ProfileMipFile> files, CancelToken token,
                          FileProgressSink progress = {});
};

// The same for a job that holds one geometry with its profile, which developers look at.
struct ASTCProfileDelivery {
  static constexpr const char* GeometryFile = "geometry.glb";

  static Task<PreparedASTCProfile> Prepare(ASTCContentFiles::Session session, std::string id, CancelToken token,
                                           FileProgressSink progress = {});
  // Blocks.
  static Bytes Read(const FilePath& path, const ProfileMipFile& file, const CancelToken& token);
};

}  // namespace orvessa
