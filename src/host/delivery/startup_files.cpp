/*
 * Walks the roles of a release and collects two kinds of entries in one startup set: blobs to
 * download, and named resources with their hashes. Each role has its own manifest format, so a
 * branch per role decodes it and names its resources. Content jobs and interface atlases need
 * further documents, which are read while listing; the other roles are listed from what the
 * release already holds. A second entry point uses the same formats to get a role's version from
 * raw manifest bytes.
 */
#include "host/delivery/startup_files.h"

#include "audio/bank/audio_bank_data.h"
#include "content/delivery/ui_delivery_data.h"
#include "content/release/game_role_content.h"
#include "content/trust/signed_json.h"
#include "data/catalog/catalog_delivery_index.h"
#include "import/texture_bank/texture_bank_data.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "protocol/localization.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

// Adds the files of one role to the set.
struct Listing {
  // Both members are references, so copies of a listing share one target. The caller must keep the
  // release and the set alive until the listing coroutine has ended, which `PrepareStartupFiles`
  // does by awaiting it.
  const GameRoleSnapshot& role;
  GameStartupDownload& files;

  template <class Manifest>
  Manifest Decode() const {
    return FromSignedJson<Manifest>(role.Release().ManifestBytes());
  }
  // Each blob is stored together with the scope prefix of its role.
  void Add(const DeliveredFile& blob) const { files.Add(blob, role.ScopePrefix()); }
  void Add(const std::vector<DeliveredFile>& blobs) const {
    for (const DeliveredFile& blob : blobs) Add(blob);
  }
};

Task<> ListJobs(Listing list, std::shared_ptr<ContentDeliverySession> session, std::string variant, CancelToken token) {
  for (const ContentDeliveryJob& job : session->Jobs()) {
    // The filter runs before the job index is loaded, so a job that is not needed at startup costs
    // no read.
    if (!GameStartupDownload::IsStartupJob(session->Role(), job, variant)) continue;
    list.Add(job.descriptor);
    const Snapshot<ContentJobIndex> index = co_await session->LoadJob(job.id, token);
    for (const CatalogDeliveryFile& file : index->Files()) {
      // The resource carries the hash of the whole file, while the blobs to download are its
      // chunks. File "a.json" of job "index" in role "models" becomes "models/index/a.json".
      list.files.AddResource(Concat(session->Role(), "/", job.id, "/", file.path), file.sha256);
      for (const CatalogChunkReference& chunk : file.chunks) list.Add(chunk.blob);
    }
  }
}

void ListCatalog(Listing list) {
  const auto manifest = list.Decode<CatalogDeliveryManifest>();
  for (const CatalogDeliveryFile& file : manifest.files) list.files.AddResource("catalog/" + file.path, file.sha256);
  list.Add(manifest.blobs);
}

Task<> ListInterface(Listing list, std::shared_ptr<AssetBlobDownloader> downloader, CancelToken token) {
  const auto manifest = list.Decode<UIDeliveryManifest>();
  // The manifest is checked first, and the resulting table of declared blobs is what each atlas is
  // validated against below.
  const BlobTable declared = UIDeliveryData::ValidateManifest(manifest);
  for (const UIAtlasReference& reference : manifest.atlases) {
    const std::string name = "ui/atlas/" + reference.id;
    list.files.AddResource(name + "/descriptor", reference.descriptor.sha256);
    // The manifest gives only the descriptor of an atlas. Its pages and mips are known after that
    // blob has been read, so listing the interface can wait for the network.
    const Bytes bytes =
        co_await downloader->ReadVerifiedBlob(reference.descriptor, token, true, list.role.ScopePrefix());
    const auto atlas = FromSignedJson<UIAtlasDescriptor>(bytes, MaxBlobBytes);
    UIDeliveryData::ValidateAtlas(atlas, declared);
    for (const UIAtlasPage& page : atlas.pages) {
      for (const UIAtlasMip& mip : page.astcMips)
        list.files.AddResource(Concat(name, "/page/", page.page, "/mip/", mip.level), mip.blob.sha256);
    }
  }
  for (const UIGlyphReference& glyphs : manifest.glyphTables)
    list.files.AddResource("ui/glyph/" + glyphs.id, glyphs.table.sha256);
  list.Add(manifest.blobs);
}

void ListMaterials(Listing list) {
  const auto manifest = list.Decode<MaterialDeliveryManifest>();
  const MaterialTextureCatalog catalog(manifest);
  for (const MaterialTextureRecord& texture : catalog.Textures()) {
    // Each mip level is a resource of its own: level 2 of object "o" in package "p" is named
    // "material/p/o/2".
    for (const MaterialTextureMip& mip : texture.Mips())
      list.files.AddResource(Concat("material/", texture.package, "/", texture.object, "/", mip.level),
                             mip.blob.sha256);
  }
  list.Add(manifest.blobs);
}

bool IsMediaBank(std::string_view role) { return role == TextureMediaBank.role || role == AudioMediaBank.role; }

}  // namespace

// Roles are handled one after another, and an exception from any of them ends the preparation with
// the set partly filled.
Task<> PrepareStartupFiles(std::shared_ptr<GameContentCoordinator> coordinator, std::string mobileVariant,
                           GameSnapshot release, std::shared_ptr<GameStartupDownload> files, CancelToken token,
                           GameProgressSink progress) {
  const GameRoleContent roles(coordinator);
  for (const GameReleaseRole& reference : release->Index().Roles()) {
    const std::string& name = reference.role;
    token.ThrowIfCancelled();
    ReportTo(progress, {GameUpdateStage::Preparing, L::T("Чтение списка файлов: ") + name});
    const Listing list{release->Role(name), *files};
    if (IsMediaBank(name)) {
      // For a media bank just the hash of its manifest is recorded. No blob is added, so the
      // bank's files do not become part of the startup download.
      files->AddResource("media/" + name + "/manifest", reference.manifestSha256);
    } else if (ContentDeliveryIndex::IsContentRole(name)) {
      co_await ListJobs(list, co_await roles.OpenContent(release, name, false, token), mobileVariant, token);
    } else if (name == "catalog") {
      ListCatalog(list);
    } else if (name == "ui") {
      co_await ListInterface(list, coordinator->Downloader(), token);
    } else {
      // The last branch must be the material role. A role that no branch knows stops the
      // preparation instead of being left out of the set.
      Demand(name == "material", L::T("Неизвестная роль игровых ресурсов"));
      ListMaterials(list);
    }
  }
}

std::string GameRoleVersion(const std::string& role, ByteSpan bytes) {
  if (ContentDeliveryIndex::IsContentRole(role)) return ContentDeliveryIndex::Decode(bytes, role).Version();
  if (role == "catalog") return CatalogDeliveryIndex(FromSignedJson<CatalogDeliveryManifest>(bytes)).Version();
  if (role == "ui") {
    const auto manifest = FromSignedJson<UIDeliveryManifest>(bytes);
    // The returned table is not needed; the call is here for its checks, which must pass before
    // the version is given out.
    UIDeliveryData::ValidateManifest(manifest);
    return manifest.version;
  }
  if (role == "material") {
    const auto manifest = FromSignedJson<MaterialDeliveryManifest>(bytes);
    // `valid` is not read again. It is built so that a manifest its constructor rejects yields no
    // version.
    const MaterialTextureCatalog valid(manifest);
    return manifest.version;
  }
  if (role == TextureMediaBank.role) return TextureBankData::VersionOf(bytes);
  // The texture bank has returned above, so of the two media banks only audio can pass this test.
  Demand(IsMediaBank(role), "Unknown game content role");
  return AudioBankData::VersionOf(bytes);
}

}  // namespace orvessa
