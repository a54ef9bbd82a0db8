/*
 * Plain structs for the companion, each with a Fields function that pairs its members with their
 * JSON names. The visitor `json` gets the nested structs and lists in the same way as the numbers,
 * so one call for the manifest covers the whole document. Nothing is checked here: members start
 * as 0 or empty, and ImageProfileASTCIndex decides which values are acceptable.
 */
#pragma once

#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

// Companion of a GLB file in its stored form, before validation. It lists the ASTC files that replace the images.
namespace orvessa {

inline constexpr std::string_view ASTCCompanionSuffix = ".astc.json", SourceProfileSuffix = ".profile.json";

struct ProfileASTCMip {
  int level = 0, width = 0, height = 0;
  DeclaredFile png, astc;  // only `astc` is delivered
};

void Fields(auto& json, ProfileASTCMip& mip) {
  json("level", mip.level);
  json("width", mip.width);
  json("height", mip.height);
  json("png", mip.png);
  json("astc", mip.astc);
}

// The source hash and the alpha filter together identify a texture. The filter is empty or
// "straight".
struct ProfileASTCTexture {
  std::string sourceUri, sourceSha256, alphaFilter;
  // Size of level 0 as encoded, after any reduction. A source of 2048 x 1024 under a limit of 512
  // has a base mip of 2 and is 512 x 256 here.
  int width = 0, height = 0;
  int sourceWidth = 0, sourceHeight = 0, baseMip = 0, maxDimension = 0;  // all 0 in a profile of full size
  std::vector<ProfileASTCMip> mips;
};

void Fields(auto& json, ProfileASTCTexture& texture) {
  json("source_uri", texture.sourceUri);
  json("source_sha256", texture.sourceSha256);
  json("alpha_filter", texture.alphaFilter);
  json("width", texture.width);
  json("height", texture.height);
  json("source_width", texture.sourceWidth);
  json("source_height", texture.sourceHeight);
  json("base_mip", texture.baseMip);
  json("max_dimension", texture.maxDimension);
  json("mips", texture.mips);
}

// Several image indices may name the same hash and filter, and then share one texture.
struct ProfileImageBinding {
  int imageIndex = 0, sourceBufferView = 0, bytes = 0;
  std::string uri, mimeType, sha256, alphaFilter;
};

void Fields(auto& json, ProfileImageBinding& binding) {
  json("image_index", binding.imageIndex);
  json("source_buffer_view", binding.sourceBufferView);
  json("bytes", binding.bytes);
  json("uri", binding.uri);
  json("mime_type", binding.mimeType);
  json("sha256", binding.sha256);
  json("alpha_filter", binding.alphaFilter);
}

struct ImageProfileASTCManifest {
  int schemaVersion = 0, maxDimension = 0;
  std::string version, profileSha256, geometrySha256, encoderSha256;
  std::string colorSpace, blockSize, mipAlgorithm, quality, dimensionPolicy;
  std::vector<ProfileImageBinding> imageBindings;
  std::vector<ProfileASTCTexture> textures;
  // Sums over all levels of all textures. A chain of 4 x 4, 2 x 2 and 1 x 1 has 21 pixels and adds
  // 84 to the first; the second leaves out the header of each ASTC file.
  std::int64_t rgbaMipChainBytes = 0, astcPayloadBytes = 0;
};

void Fields(auto& json, ImageProfileASTCManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("max_dimension", manifest.maxDimension);
  json("version", manifest.version);
  json("profile_sha256", manifest.profileSha256);
  json("geometry_sha256", manifest.geometrySha256);
  json("encoder_sha256", manifest.encoderSha256);
  json("color_space", manifest.colorSpace);
  json("block_size", manifest.blockSize);
  json("mip_algorithm", manifest.mipAlgorithm);
  json("quality", manifest.quality);
  json("dimension_policy", manifest.dimensionPolicy);
  json("image_bindings", manifest.imageBindings);
  json("textures", manifest.textures);
  json("rgba_mip_chain_bytes", manifest.rgbaMipChainBytes);
  json("astc_payload_bytes", manifest.astcPayloadBytes);
}

}  // namespace orvessa
