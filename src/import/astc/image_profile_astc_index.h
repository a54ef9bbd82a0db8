#pragma once

#include <map>

#include "import/astc/image_profile_astc_manifest.h"

namespace orvessa {

ImageProfileASTCManifest DecodeASTCManifest(ByteSpan bytes);

// A validated companion. Immutable, for any thread.
class ImageProfileASTCIndex {
 public:
  // DataError for the first rule that is broken.
  explicit ImageProfileASTCIndex(ImageProfileASTCManifest manifest);

  const std::string& GeometryHash() const { return geometryHash; }
  const std::string& ProfileHash() const { return profileHash; }
  bool IsLinear() const { return linear; }
  int ImageCount() const { return static_cast<int>(bindings.size()); }

  const ProfileImageBinding& Binding(int imageIndex) const;
  // `linear` is how it will be sampled, which must be how it was encoded.
  const ProfileASTCTexture& Texture(int imageIndex, bool linear) const;
  // Returns the files of each texture once, in the order of the images.
  std::vector<DeclaredFile> ASTCFiles() const;

 private:
  void Bind(std::vector<ProfileImageBinding> all);

  std::string geometryHash, profileHash;
  bool linear = false;
  std::map<std::string, ProfileASTCTexture> textures;  // by source and alpha policy
  std::map<int, ProfileImageBinding> bindings;
};

}  // namespace orvessa
