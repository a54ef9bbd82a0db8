/*
 * Turns source folders into the content of a release: a manifest, and the blobs that it names by
 * hash. A Cutter splits files into chunks, hashes them and remembers where the bytes of each
 * distinct chunk can be read. Content roles go through JobContent, which groups files into jobs,
 * and other kinds through ListedContent, which fills in the references in the JSON documents of
 * the source. Chunks of source files are read a second time when they are written, so the folders
 * must not change in between.
 */
#include "release/release_content.h"

#include <algorithm>
#include <set>

#include "content/delivery/content_delivery_index.h"
#include "content/delivery/content_job_index.h"
#include "content/release/media_bank.h"
#include "content/trust/game_release_json.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/file.h"
#include "runtime/json.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::string_view ManifestName = "manifest.json";

std::string HashOf(std::string_view text) { return FastSha256::Hash(AsBytes(text)).Hex(); }

// Relative paths, sorted.
std::vector<std::string> FilesBelow(const FilePath& folder) {
  std::vector<std::string> paths;
  for (const FileInfo& info : ListFolder(folder, true)) {
    Demand(!info.link, Concat("A link cannot be delivered: ", info.path));
    if (!info.folder) paths.push_back(info.path.lexically_relative(folder).string());
  }
  return paths;
}

std::vector<DeliveredFile> BlobsOf(const std::vector<CatalogDeliveryFile>& files) {
  std::vector<DeliveredFile> blobs;
  // The views point into `files`, which outlives the set. Chunks h1, h2 of one file and h2, h3 of
  // the next give h1, h2, h3, in the order of their first use.
  std::set<std::string_view> seen;
  for (const CatalogDeliveryFile& file : files) {
    for (const CatalogChunkReference& chunk : file.chunks) {
      if (seen.insert(chunk.blob.sha256).second) blobs.push_back(chunk.blob);
    }
  }
  return blobs;
}

// Cuts files into chunks, and collects the blobs.
class Cutter {
 public:
  CatalogDeliveryFile CutFile(const std::string& path, const FilePath& source) {
    File file(source, File::Mode::Read);
    // Reads on from where the last piece ended. `offset` is only recorded for BlobSource::Read, so
    // Cut has to ask for the pieces in order.
    return Cut(path, file.Size(), [&](std::int64_t offset, std::int64_t count, Bytes& piece) {
      piece.resize(count);
      file.ReadExactly(piece);
      return BlobSource{.file = source, .offset = offset};
    });
  }

  CatalogDeliveryFile CutText(const std::string& path, std::string_view text) {
    return Cut(path, std::ssize(text), [&](std::int64_t offset, std::int64_t count, Bytes& piece) {
      piece = ToBytes(text.substr(offset, count));
      // This text is not on the disk in the same form, so the blob keeps a copy of its bytes
      // instead of a place in a file.
      return BlobSource{.made = piece};
    });
  }

  std::int64_t BlobBytes() const {
    std::int64_t total = 0;
    // `blobs` is keyed by hash, so a chunk that several files share counts once.
    for (const auto& [hash, source] : blobs) total += source.blob.bytes;
    return total;
  }

  BlobSources blobs;

 private:
  template <class Read>
  CatalogDeliveryFile Cut(const std::string& path, std::int64_t size, Read read) {
    Demand(size >= 1 && size <= ContentDeliveryIndex::MaxFileBytes && ContentDeliveryIndex::SafePath(path),
           "A file that is empty, too large or has such a name cannot be delivered: " + path);
    CatalogDeliveryFile file{.path = path, .bytes = size};
    FastSha256 whole;
    Bytes piece;
    // A file of two and a half chunks gives two full pieces and a half one. Each piece gets its
    // own hash and also goes into that of the whole file, so one reading is enough for both.
    for (std::int64_t offset = 0; offset < size; offset += ContentChunkBytes) {
      BlobSource source = read(offset, std::min(ContentChunkBytes, size - offset), piece);
      whole.Append(piece);
      source.blob = DeliveredFile::Of(FastSha256::Hash(piece).Hex(), std::ssize(piece));
      file.chunks.push_back({offset, source.blob});
      // An equal chunk from earlier keeps its first source. The key comes from the copy in
      // `file.chunks`, because `source` is moved away in the same call.
      blobs.try_emplace(file.chunks.back().blob.sha256, std::move(source));
    }
    file.sha256 = whole.Finish().Hex();
    return file;
  }
};

DeliveredFile OnlyBlobOf(const CatalogDeliveryFile& file) {
  // Job descriptors and "@blob:" references name one hash, so their file has to fit into a single
  // chunk.
  Demand(file.chunks.size() == 1, "Too large for one blob: " + file.path);
  return file.chunks[0].blob;
}

using Jobs = std::map<std::pair<std::string, std::string>, ContentJobDescriptor>;  // by kind and id

struct JobList {
  std::vector<ContentSourceJob> jobs;
};
void Fields(auto& json, JobList& list) { json("jobs", list.jobs); }

// Adds the jobs listed in manifest.json, whose files already have the paths that clients use.
void AddListedJobs(const FilePath& folder, Cutter& cutter, Jobs& jobs) {
  std::map<std::string, CatalogDeliveryFile> files;
  const Bytes list = ReadFile(folder / ManifestName, ContentDeliveryIndex::MaxFileBytes);
  for (const ContentSourceJob& source : FromJson<JobList>(AsText(list)).jobs) {
    // `jobs` is shared by all the folders of the role, so a job that two manifests list is refused
    // as well.
    const auto [job, isNew] = jobs.try_emplace({source.kind, source.id});
    Demand(isNew, "A job is listed twice: " + source.id);
    for (const ContentSourceOutput& output : source.outputs) {
      Demand(ContentDeliveryIndex::SafePath(output.path), "A job's file leaves the folder: " + output.path);
      // Several jobs may name the same file. It is cut once, but the hash is compared for each job
      // that names it.
      const auto [file, isFirst] = files.try_emplace(output.path);
      if (isFirst) file->second = cutter.CutFile(output.path, folder / output.path);
      Demand(file->second.sha256 == output.sha256, "A file differs from its manifest: " + output.path);
      job->second.files.push_back(file->second);
    }
  }
}

// Without a manifest each folder JOB-KIND/JOB-ID is a job.
void AddFolderJobs(const FilePath& folder, Cutter& cutter, Jobs& jobs) {
  for (const std::string& path : FilesBelow(folder)) {
    const auto names = Split(path, '/');
    Demand(names.size() >= 3, Concat("Not in a folder JOB-KIND/JOB-ID: ", folder / path));
    // The kind is left out of the delivered path: "mesh/rock/a.bin" becomes the file "rock/a.bin"
    // in the job "rock" of the kind "mesh". Files in deeper folders go to the same job.
    jobs[{std::string(names[0]), std::string(names[1])}].files.push_back(
        cutter.CutFile(path.substr(names[0].size() + 1), folder / path));
  }
}

ReleaseContent JobContent(std::string_view role, const std::vector<FilePath>& folders) {
  Cutter cutter;
  ContentDeliveryManifest manifest{.schemaVersion = 1, .role = std::string(role), .chunkBytes = ContentChunkBytes};
  Jobs jobs;
  for (const FilePath& folder : folders)
    (InfoOf(folder / ManifestName) ? AddListedJobs : AddFolderJobs)(folder, cutter, jobs);

  std::vector<ContentSourceJob> sources;
  // Jobs come in the order of kind and id, whichever folder they were found in.
  for (auto& [key, job] : jobs) {
    const auto& [kind, id] = key;
    job.schemaVersion = 1;
    job.sourceJob = {id, kind, "converted"};
    for (const CatalogDeliveryFile& file : job.files) {
      job.sourceJob.outputs.push_back({file.path, file.sha256, file.bytes});
      // A file in two jobs counts twice here, while `manifest.bytes` below counts its chunks once.
      manifest.fileBytes += file.bytes;
    }
    job.blobs = BlobsOf(job.files);
    // The descriptor becomes a blob too. It is cut only now, because its text includes the outputs
    // and blobs that were just collected.
    manifest.jobs.push_back({id, kind, OnlyBlobOf(cutter.CutText("descriptor.json", ToJson(job)))});
    sources.push_back(job.sourceJob);
    // Nothing reads this object; it is built for what its constructor does with the finished
    // descriptor. It comes last because the job is moved into it.
    const ContentJobIndex acceptable(std::move(job), manifest.jobs.back());
  }
  manifest.sourceManifest = cutter.CutText(std::string(ManifestName), R"({"jobs":)" + ToJson(sources) + "}");
  // The version is the hash of the list of jobs, which holds the hash of each file, so a change to
  // any of them gives a new version.
  manifest.version = manifest.sourceManifestSha256 = manifest.sourceManifest.sha256;
  // Counted after the last cut, because the descriptors and the source manifest are among the
  // blobs.
  manifest.blobCount = static_cast<int>(cutter.blobs.size());
  manifest.bytes = cutter.BlobBytes();
  const ContentDeliveryIndex acceptable(manifest, role);
  return {ToJson(manifest), std::move(cutter.blobs)};
}

// A database of a catalog, as its descriptor lists it.
struct CatalogShard {
  ContentSourceOutput file;
};
void Fields(auto& json, CatalogShard& shard) { json("file", shard.file); }

struct CatalogFiles {
  ContentSourceOutput shared;
  std::vector<CatalogShard> shards;
};
void Fields(auto& json, CatalogFiles& files) {
  json("shared", files.shared);
  json("shards", files.shards);
}

// Content of the kinds whose formats are defined by their readers: the documents are part of the source, and refer to
// the files by their paths.
class ListedContent {
 public:
  explicit ListedContent(FilePath folder) : folder(std::move(folder)) {}

  ReleaseContent Make(std::string_view kind) {
    const int schema = kind == AudioMediaBank.role ? AudioMediaBank.schemaVersion : 1;
    // Used when the folder has no manifest.json. Each mark is later replaced together with its
    // quotes, so a number or a list can take the place of a string.
    std::string manifest =
        Concat(R"({"schema_version":)", schema,
               R"(,"version":"@version","complete":true,"files":"@files","blobs":"@blobs","bytes":"@bytes"})");
    const bool isBank = kind == AudioMediaBank.role || kind == TextureMediaBank.role;
    std::map<std::string, FilePath> packages;
    std::vector<CatalogDeliveryFile> all;
    for (const std::string& path : FilesBelow(folder)) {
      if (path == ManifestName) {
        // Does not go through FileAt, because the manifest is the release document itself and
        // cannot be one of the files that it lists.
        manifest = Resolved(path);
      } else if (isBank && path.starts_with("packages/")) {
        // Kept out of `all`, so these documents are neither cut into blobs nor listed;
        // ReleaseMaker copies them whole.
        packages[path] = folder / path;
      } else {
        all.push_back(FileAt(path));
      }
    }
    if (kind == "catalog" && files.contains(CatalogDescriptor)) CheckCatalog();
    // Hashed while the marks are still in the text, because a version cannot be part of its own
    // hash. It changes with the manifest's own text and with any listed file.
    const std::string listing = ToJson(all), version = HashOf(manifest + listing);
    manifest = Replace(manifest, R"("@version")", JsonQuote(version));
    manifest = Replace(manifest, R"("@bytes")", Concat(cutter.BlobBytes()));
    manifest = Replace(manifest, R"("@blobs")", ToJson(BlobsOf(all)));
    manifest = Replace(manifest, R"("@files")", listing);
    GameReleaseJson::ValidateDocument(AsBytes(manifest));
    return {std::move(manifest), std::move(cutter.blobs), std::move(packages)};
  }

 private:
  static constexpr const char* CatalogDescriptor = "descriptor.json";

  // Clients refuse a catalog whose databases have changed behind their descriptor.
  void CheckCatalog() {
    const Bytes text = ReadFile(folder / CatalogDescriptor, ContentDeliveryIndex::MaxFileBytes);
    const auto described = FromJson<CatalogFiles>(AsText(text));
    const auto check = [this](const ContentSourceOutput& file) {
      Demand(FileAt(file.path).sha256 == file.sha256,
             Concat("A file differs from its descriptor: ", folder / file.path));
    };
    check(described.shared);
    for (const CatalogShard& shard : described.shards) check(shard.file);
  }

  const CatalogDeliveryFile& FileAt(const std::string& path) {
    // A finished file is found here, so it can be named many times. One that has begun but is not
    // here is still being resolved: if a.json names b.json and b.json names a.json, the second
    // request for a.json is refused below instead of recursing without end.
    if (const auto known = files.find(path); known != files.end()) return known->second;
    Demand(ContentDeliveryIndex::SafePath(path) && path != ManifestName && begun.insert(path).second,
           "A reference leaves the folder or goes round in a circle: " + path);
    // A JSON file is cut after its references are filled in. Its hash therefore covers the hashes
    // of the files it names, and a change in one of those changes it too.
    CatalogDeliveryFile file =
        path.ends_with(".json") ? cutter.CutText(path, Resolved(path)) : cutter.CutFile(path, folder / path);
    // The reference stays valid during later calls, because a std::map does not move its elements
    // when it grows.
    return files[path] = std::move(file);
  }

  std::string Resolved(const std::string& path) {
    std::string text(AsText(ReadFile(folder / path, ContentDeliveryIndex::MaxFileBytes)));
    for (const bool asBlob : {true, false}) {
      const std::string_view mark = asBlob ? "\"@blob:" : "\"@file:";
      for (std::size_t at = 0; (at = text.find(mark, at)) != text.npos;) {
        const std::size_t start = at + mark.size(), end = text.find('"', start);
        Demand(end != text.npos, "A reference does not end: " + path);
        const CatalogDeliveryFile& file = FileAt(text.substr(start, end - start));
        const std::string reference = asBlob ? ToJson(OnlyBlobOf(file)) : ToJson(file);
        // Takes out the quotes as well. For "@file:a.bin" with its first quote at 10, `start` is
        // 17 and `end` is 22, so 13 characters go. The search then continues behind the inserted
        // JSON.
        text.replace(at, end + 1 - at, reference);
        at += reference.size();
      }
    }
    return text;
  }

  const FilePath folder;
  Cutter cutter;
  std::map<std::string, CatalogDeliveryFile> files;
  std::set<std::string> begun;
};

}  // namespace

Bytes BlobSource::Read() const {
  if (file.empty()) return made;
  File source(file, File::Mode::Read);
  source.Seek(offset);
  Bytes bytes(blob.bytes);
  source.ReadExactly(bytes);
  // The hash was taken when the file was cut. Comparing again keeps bytes that were edited since
  // then from being published under the old hash.
  Demand(FastSha256::Hash(bytes).Matches(blob.sha256), Concat("Changed while the release was made: ", file));
  return bytes;
}

std::vector<FilePath> PartsOf(const FilePath& kind) {
  std::vector<FilePath> parts;
  // A manifest in the folder itself wins over those further down. When there is none at either
  // level, the folder is its own single part, so the result is never empty.
  if (!InfoOf(kind / ManifestName)) {
    for (const FileInfo& part : ListFolder(kind))
      if (part.folder && InfoOf(part.path / ManifestName)) parts.push_back(part.path);
  }
  return parts.empty() ? std::vector{kind} : parts;
}

ReleaseContent ReleaseContent::Of(std::string_view kind, const std::vector<FilePath>& folders) {
  if (ContentDeliveryIndex::IsContentRole(kind)) return JobContent(kind, folders);
  Demand(folders.size() == 1, Concat("One folder holds the source of ", kind));
  return ListedContent(folders[0]).Make(kind);
}

}  // namespace orvessa
