/*
 * Holds the documents as plain structs, each with a Fields function that ties the written names to
 * the members. They form a chain: the manifest lists jobs, a job names the blob of its descriptor,
 * the descriptor lists files, and a file lists the chunks to join. ContentDeliveryIndex and
 * ContentJobIndex check the values afterwards.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

// The documents of the roles "models", "world" and "collision" as they are written, before anything is checked.
namespace orvessa {

// Files are cut into chunks of exactly this size; the last holds the rest.
inline constexpr std::int64_t ContentChunkBytes = 8 * Mebibyte;

// The offset repeats what the sizes of the earlier chunks already say. Validation requires both to
// agree.
struct CatalogChunkReference {
  std::int64_t offset = 0;
  DeliveredFile blob;
};
// The quoted names are the format of signed documents. Members can be renamed freely, the strings
// cannot.
void Fields(auto& json, CatalogChunkReference& chunk) {
  json("offset", chunk.offset);
  json("blob", chunk.blob);
}

// Size and hash are those of the joined file. One of 9 MiB has a chunk of 8 MiB and one of 1 MiB,
// each with a hash of its own.
struct CatalogDeliveryFile {
  std::string path, sha256;
  std::int64_t bytes = 0;
  std::vector<CatalogChunkReference> chunks;
};
void Fields(auto& json, CatalogDeliveryFile& file) {
  json("path", file.path);
  json("sha256", file.sha256);
  json("bytes", file.bytes);
  json("chunks", file.chunks);
}

struct ContentDeliveryJob {
  std::string id, kind;
  DeliveredFile descriptor;
};
void Fields(auto& json, ContentDeliveryJob& job) {
  json("id", job.id);
  json("kind", job.kind);
  json("descriptor", job.descriptor);
}

// Here `version` must be a hash, not a number. `chunkBytes` must equal ContentChunkBytes, so
// changing that constant makes manifests with the old size unreadable.
struct ContentDeliveryManifest {
  int schemaVersion = 0, blobCount = 0;
  std::string role, version, sourceManifestSha256;
  CatalogDeliveryFile sourceManifest;
  std::vector<ContentDeliveryJob> jobs;
  std::int64_t bytes = 0, fileBytes = 0, chunkBytes = 0;
};
void Fields(auto& json, ContentDeliveryManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("blob_count", manifest.blobCount);
  json("role", manifest.role);
  json("version", manifest.version);
  json("source_manifest_sha256", manifest.sourceManifestSha256);
  json("source_manifest", manifest.sourceManifest);
  json("jobs", manifest.jobs);
  json("bytes", manifest.bytes);
  json("file_bytes", manifest.fileBytes);
  json("chunk_bytes", manifest.chunkBytes);
}

// Has no chunks: it is the record against which the path, hash and size of a delivered file are
// compared.
struct ContentSourceOutput {
  std::string path, sha256;
  std::int64_t bytes = 0;
};
void Fields(auto& json, ContentSourceOutput& output) {
  json("path", output.path);
  json("sha256", output.sha256);
  json("bytes", output.bytes);
}

struct ContentSourceJob {
  std::string id, kind, status;
  std::vector<ContentSourceOutput> outputs;
};
void Fields(auto& json, ContentSourceJob& job) {
  json("id", job.id);
  json("kind", job.kind);
  json("status", job.status);
  json("outputs", job.outputs);
}

// `blobs` lists a chunk once even if several files share it, and leaves none unused.
struct ContentJobDescriptor {
  int schemaVersion = 0;
  ContentSourceJob sourceJob;
  std::vector<CatalogDeliveryFile> files;
  std::vector<DeliveredFile> blobs;
};
void Fields(auto& json, ContentJobDescriptor& descriptor) {
  json("schema_version", descriptor.schemaVersion);
  json("source_job", descriptor.sourceJob);
  json("files", descriptor.files);
  json("blobs", descriptor.blobs);
}

}  // namespace orvessa
