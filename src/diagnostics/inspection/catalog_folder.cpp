/*
 * Opens a converted catalog in two steps, each of which vouches for the next. The manifest, read
 * under a fixed size limit, names the description file with its size and hash. The description is
 * then read under that declared size and compared with both before it is parsed. A failed check
 * throws, so the caller gets either an opened catalog or an error.
 */
#include "diagnostics/inspection/catalog_folder.h"

#include <algorithm>

#include "content/cache/delivered_file.h"
#include "content/trust/sha256_digest.h"
#include "protocol/localization.h"
#include "runtime/demand.h"
#include "runtime/file.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

constexpr std::int64_t MostMetadataBytes = Mebibyte;
constexpr std::size_t PieceBytes = 64 * 1024;

struct CatalogFolderJob {
  std::string id, status;
  std::vector<DeclaredFile> outputs;
};
void Fields(auto& json, CatalogFolderJob& job) {
  json("id", job.id);
  json("status", job.status);
  json("outputs", job.outputs);
}

struct CatalogFolderManifest {
  int schemaVersion = 0;
  std::vector<CatalogFolderJob> jobs;
};
void Fields(auto& json, CatalogFolderManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("jobs", manifest.jobs);
}

Bytes ReadBounded(const FilePath& path, std::int64_t limit, const CancelToken& token) {
  token.ThrowIfCancelled();
  File file(path, File::Mode::Read);
  // Checked before the buffer is allocated, so an oversized file costs no memory. An empty file is
  // refused too.
  Demand(file.Size() >= 1 && file.Size() <= limit, L::T("Размер метаданных превышает предел"));
  Bytes bytes(file.Size());
  // Reads in pieces so that a cancellation is noticed between them: 150000 bytes are read as
  // 65536, 65536 and 18928.
  for (std::size_t at = 0; at < bytes.size(); at += PieceBytes) {
    token.ThrowIfCancelled();
    file.ReadExactly(std::span(bytes).subspan(at, std::min(PieceBytes, bytes.size() - at)));
  }
  return bytes;
}

DeclaredFile DescriptorOf(const CatalogFolderManifest& manifest) {
  const auto job = std::ranges::find_if(
      manifest.jobs, [](const CatalogFolderJob& job) { return job.id == "shards" && job.status == "converted"; });
  Demand(manifest.schemaVersion == 1 && job != manifest.jobs.end(), L::T("Проверенный пакет каталога отсутствует"));
  // The slash is part of the suffix: "a/shards.json" matches, a bare "shards.json" does not.
  const auto file = std::ranges::find_if(
      job->outputs, [](const DeclaredFile& output) { return output.path.ends_with("/shards.json"); });
  // The end test must stay first, since the others dereference `file`. The path has to remain
  // inside the folder, because it is appended to it.
  Demand(file != job->outputs.end() && file->path.find("..") == std::string::npos &&
             file->path.find_first_of("\\:") == std::string::npos && !file->path.starts_with('/') && file->bytes >= 1 &&
             file->bytes <= MostMetadataBytes,
         L::T("Ссылка на каталог повреждена"));
  return *file;
}

}  // namespace

std::shared_ptr<ShardedCatalog> OpenCatalogFolder(const FilePath& folder, const CancelToken& token) {
  const Bytes manifest = ReadBounded(folder / "manifest.json", MostMetadataBytes, token);
  const DeclaredFile file = DescriptorOf(FromJson<CatalogFolderManifest>(AsText(manifest)));
  const FilePath path = folder / file.path;
  // The declared size is the limit here, so a longer file fails before it is read. A shorter one
  // fails the comparison below.
  const Bytes descriptor = ReadBounded(path, file.bytes, token);
  Demand(std::ssize(descriptor) == file.bytes && FastSha256::Hash(descriptor).Hex() == file.sha256,
         L::T("Размер или хэш описания каталога не совпал"));
  return std::make_shared<ShardedCatalog>(path.parent_path(), FromJson<CatalogDescriptor>(AsText(descriptor)));
}

}  // namespace orvessa
