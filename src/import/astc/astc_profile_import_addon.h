#pragma once

#include <list>

#include "engine/gltf/add_on.h"
#include "engine/render/renderer.h"
#include "import/astc/editor_astc_decode_scope.h"
#include "import/astc/image_profile_astc_index.h"
#include "import/astc/world_texture_cache.h"
#include "runtime/collections.h"

namespace orvessa {

// Provides every image of one import from the ASTC files of its profile, and owns these textures until the import ends.
// The load priority, the levels to skip and the decoder are those in effect when it is created.
class ASTCProfileImportAddon final : public gltf::AddOn {
 public:
  // Called when a texture is replaced by a sharper one, to update materials of the import that are held elsewhere.
  using Retexture = std::function<void(const gltf::Import& import, std::span<const Ref<Renderer>> renderers,
                                       Ref<Texture> previous, Ref<Texture> next)>;

  struct Options {
    bool isYFlipped = false;
    bool shareTextures = false;
    Retexture retexture{};  // without it, only the import's own materials and those below its parent change
  };

  ASTCProfileImportAddon(Snapshot<ImageProfileASTCIndex> profile, std::string_view localASTCRoot, Options options);
  ~ASTCProfileImportAddon() override;

  void OnDocument(gltf::Import& import, gltf::Document& document) override;
  std::optional<Task<gltf::LoadedImage>> LoadImage(gltf::ImageRequest request) override;

  bool HasReducedTextures() const { return CanUpgrade(0); }
  bool CanUpgrade(int targetSkip) const;
  // Loads the levels that were left out, as far as the player's setting allows. After a failure, the remaining textures
  // can be upgraded later.
  Task<> UpgradeTextures(Ref<SceneObject> parent);
  double SharedWaitSeconds() const { return *sharedWait; }

  // The payloads of the levels from `start` on, each verified. On a worker.
  static Task<PooledBuffer> ReadChain(std::string root, Snapshot<ProfileASTCTexture> source, int start,
                                      CancelToken token);

 private:
  // A texture that is either owned or leased.
  struct Held {
    Ref<Texture> Get() const { return own ? Ref<Texture>(own) : lease.Texture(); }

    Snapshot<ProfileASTCTexture> source;
    int start = 0;
    Owned<Texture> own{};
    WorldTextureCache::Lease lease{};
  };

  Task<gltf::LoadedImage> Serve(Snapshot<ProfileASTCTexture> source, CancelToken token);
  Task<Held> Load(Snapshot<ProfileASTCTexture> source, int start, int priority, CancelToken token);
  Task<Held> LoadPrepared(Snapshot<ProfileASTCTexture> source, CancelToken token);
  void ReplaceTexture(SceneObject& parent, Texture& previous, Texture& next);

  const Snapshot<ImageProfileASTCIndex> index;
  const std::string root;
  const Options options;
  const int skipLevels, priority;
  const std::shared_ptr<IEditorASTCDecoder> preparationDecoder = EditorASTCDecodeScope::Current();
  const std::shared_ptr<double> sharedWait = std::make_shared<double>();
  CancelSource lifetime;
  gltf::Import* importer = nullptr;
  std::list<Held> held;
};

}  // namespace orvessa
