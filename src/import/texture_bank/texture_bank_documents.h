/*
 * Plain structs for the JSON documents of a bank, each with a Fields overload that pairs the JSON
 * keys with the members. An overload takes its struct by mutable reference and hands each member
 * to `json`, so the visitor decides what happens to the value. Overloads call one another for
 * shared parts, and lists of structs are passed on under a single key. No value is checked here.
 */
#pragma once

#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

// Documents of a texture bank in their stored form, before validation. A pointer refers to the manifest, the manifest
// to the packages, and these to the payloads.
namespace orvessa {

// The part of its source that a bank contains.
struct TextureBankCoverage {
  int sourcePackages = 0, convertedPackages = 0, skippedProtectedPackages = 0;
  bool complete = false;

  bool operator==(const TextureBankCoverage&) const = default;
};

void Fields(auto& json, TextureBankCoverage& coverage) {
  json("source_packages", coverage.sourcePackages);
  json("converted_packages", coverage.convertedPackages);
  json("skipped_protected_packages", coverage.skippedProtectedPackages);
  json("complete", coverage.complete);
}

struct TextureBankPointer {
  int schemaVersion = 0;
  TextureBankCoverage coverage;
  DeclaredFile manifest;
};

void Fields(auto& json, TextureBankPointer& pointer) {
  json("schema_version", pointer.schemaVersion);
  // Coverage and file are visited with the same `json`, without a key of their own. Their keys
  // therefore lie beside "schema_version" and not in nested objects, and must not collide with the
  // other keys of this document.
  Fields(json, pointer.coverage);
  Fields(json, pointer.manifest);
}

struct TextureBankPackageReference {
  std::string source;
  DeclaredFile document;
  int textures = 0;
};

void Fields(auto& json, TextureBankPackageReference& reference) {
  json("source", reference.source);
  Fields(json, reference.document);
  json("textures", reference.textures);
}

struct TextureBankOmission {
  std::string source, sourceSha256, reason;
};

void Fields(auto& json, TextureBankOmission& omission) {
  json("source", omission.source);
  json("source_sha256", omission.sourceSha256);
  json("reason", omission.reason);
}

struct TextureBankManifest {
  int schemaVersion = 0, textures = 0;
  TextureBankCoverage coverage;
  std::string version;
  std::int64_t bytes = 0;
  std::vector<TextureBankPackageReference> packages;
  std::vector<TextureBankOmission> omittedPackages;
};

void Fields(auto& json, TextureBankManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  // A count here, whereas "textures" in a package document is the list itself.
  json("textures", manifest.textures);
  Fields(json, manifest.coverage);
  json("version", manifest.version);
  json("bytes", manifest.bytes);
  json("packages", manifest.packages);
  json("omitted_packages", manifest.omittedPackages);
}

struct TextureBankTexture {
  // Normal maps hold directions and not colours, so they count as linear data too.
  bool IsLinear() const { return kind == "linear" || kind == "normal"; }

  std::string id, object, path, kind, format, codec;
  // `rawBytes` is the length of the mip chain after decompression. Readers rent their buffer by
  // it, and decoding must fill that buffer exactly.
  int width = 0, height = 0, mipCount = 0, rawBytes = 0;
  DeliveredFile blob;               // the ASTC mip chain, compressed with gzip
  std::string sourcePackageSha256;  // copied from the package when it is validated
};

// `sourcePackageSha256` has no key here, so it is still empty after this visit.
void Fields(auto& json, TextureBankTexture& texture) {
  json("id", texture.id);
  json("object", texture.object);
  json("path", texture.path);
  json("kind", texture.kind);
  json("format", texture.format);
  json("codec", texture.codec);
  json("width", texture.width);
  json("height", texture.height);
  json("mip_count", texture.mipCount);
  json("raw_bytes", texture.rawBytes);
  // Unlike the file of a pointer or of a package reference, the blob has a key of its own.
  json("blob", texture.blob);
}

struct TextureBankPackage {
  int schemaVersion = 0;
  std::string source, sourceSha256;
  std::vector<TextureBankTexture> textures;
};

void Fields(auto& json, TextureBankPackage& package) {
  json("schema_version", package.schemaVersion);
  json("source", package.source);
  json("source_sha256", package.sourceSha256);
  json("textures", package.textures);
}

}  // namespace orvessa
