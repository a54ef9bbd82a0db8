/*
 * Describes an audio bank as plain structs, each with a `Fields` overload that hands its members
 * to `json` under their key names. A pointer declares the manifest; the manifest lists the tracks
 * itself or refers to shards, and the document of a shard lists its own tracks. The overloads
 * check nothing, so a reader must still test versions, counts and ranges before it relies on a
 * record.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

// The JSON records of an audio bank. AudioBankData validates them.
namespace orvessa {

// How many of its source files the bank contains.
struct AudioBankCoverage {
  std::int32_t sourceFiles = 0, convertedSources = 0;
  bool complete = false;

  // Two coverages are equal only if both counts and the flag agree.
  bool operator==(const AudioBankCoverage&) const = default;
};
void Fields(auto& json, AudioBankCoverage& coverage) {
  json("source_files", coverage.sourceFiles);
  json("converted_sources", coverage.convertedSources);
  json("complete", coverage.complete);
}

struct AudioBankPointer {
  std::int32_t schemaVersion = 0;
  AudioBankCoverage coverage;
  DeclaredFile manifest;
};
void Fields(auto& json, AudioBankPointer& pointer) {
  json("schema_version", pointer.schemaVersion);
  // Handing on the same `json` puts the coverage keys beside `schema_version` instead of into a
  // nested object. The manifest declaration below joins them in the same way, so the key names of
  // all three must stay distinct.
  Fields(json, pointer.coverage);
  Fields(json, pointer.manifest);
}

// One track.
struct AudioBankFile {
  std::string id, source, sourceSha256, object, kind, codec;
  std::int32_t sampleRate = 0, channels = 0;
  double durationSeconds = 0;  // 0: not known
  DeliveredFile blob;
};
void Fields(auto& json, AudioBankFile& file) {
  json("id", file.id);
  json("source", file.source);
  json("source_sha256", file.sourceSha256);
  json("object", file.object);
  json("kind", file.kind);
  json("codec", file.codec);
  json("sample_rate", file.sampleRate);
  json("channels", file.channels);
  json("duration_seconds", file.durationSeconds);
  json("blob", file.blob);
}

// A shard holds the one track `exactId`, or tracks whose ids begin with `prefix`.
struct AudioBankPackageReference {
  std::string source, sourceSha256, exactId, prefix;
  DeclaredFile document;
  std::int32_t clips = 0;
};
void Fields(auto& json, AudioBankPackageReference& reference) {
  json("source", reference.source);
  json("source_sha256", reference.sourceSha256);
  json("exact_id", reference.exactId);
  json("prefix", reference.prefix);
  Fields(json, reference.document);
  json("clips", reference.clips);
}

struct AudioBankPackage {
  std::int32_t schemaVersion = 0;
  std::string source, sourceSha256;
  std::vector<AudioBankFile> files;
};
void Fields(auto& json, AudioBankPackage& package) {
  json("schema_version", package.schemaVersion);
  json("source", package.source);
  json("source_sha256", package.sourceSha256);
  json("files", package.files);
}

struct AudioBankManifest {
  // The default `schemaVersion` of 0 is neither value, so an unfilled manifest does not pass for
  // either layout.
  static constexpr std::int32_t Flat = 1, Sharded = 2;

  std::int32_t schemaVersion = 0;
  AudioBankCoverage coverage;
  std::string version;
  std::int32_t clips = 0;
  // Has 64 bits because a signed 32-bit total would end just below 2 GiB.
  std::int64_t bytes = 0;
  std::vector<AudioBankFile> files;                 // only if flat
  std::vector<AudioBankPackageReference> packages;  // only if sharded
};
void Fields(auto& json, AudioBankManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  Fields(json, manifest.coverage);
  json("version", manifest.version);
  json("clips", manifest.clips);
  json("bytes", manifest.bytes);
  json("files", manifest.files);
  json("packages", manifest.packages);
}

}  // namespace orvessa
