/*
 * Turns a parsed companion into lookup tables, after checking that its paths, mip sizes and totals
 * follow from its own hashes and dimensions. The constructor checks the head first, because the
 * later checks rely on its algorithm, color space and size limit. Then it takes each texture in
 * turn, compares the byte totals, and binds the images last, since a binding needs the finished
 * texture map. Textures are keyed by source hash and alpha filter, so several images can share
 * one. Only declarations are compared here; no image file is opened.
 */
#include "import/astc/image_profile_astc_index.h"

#include <bit>
#include <set>

#include "content/delivery/ui_delivery_data.h"
#include "content/trust/sha256_digest.h"
#include "import/astc/astc_chain_layout.h"
#include "measure/perf_flags.h"
#include "runtime/demand.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

using Manifest = ImageProfileASTCManifest;

constexpr std::size_t MostImages = 32'768;
constexpr int LargestSource = 8192;
constexpr std::string_view Premultiplied = "area-linear-premultiplied-alpha-v1";
constexpr std::string_view PerImageLimit = "per-image-limit-v1", Straight = "straight";

// Returns the suffix that an algorithm adds to the folder of its files. None for an unknown algorithm.
std::optional<std::string_view> FolderSuffixOf(std::string_view algorithm) {
  // An empty suffix is a valid answer and differs from the empty optional, which makes CheckHead
  // refuse the manifest.
  if (algorithm == Premultiplied || algorithm == "area-linear-alpha-policy-v2") return "";
  if (algorithm == "area-linear-alpha-policy-v3") return "-exact-alpha-v3";
  if (algorithm == "area-linear-fixed24-alpha-policy-v4") return "-fixed24-alpha-v4";
  return {};
}

// Powers of two from 32 to 2048: 512 is a limit, 768 and 0 are not. The range is tested first, so
// the cast never sees a negative side.
bool IsLimit(int side) { return side >= 32 && side <= 2048 && std::has_single_bit(unsigned(side)); }
bool IsAlphaFilter(std::string_view filter) { return filter.empty() || filter == Straight; }
bool IsCount(std::size_t count) { return count >= 1 && count <= MostImages; }
// An empty filter leaves the key with a slash at its end, so one source can be present both with
// and without the straight policy.
std::string TextureKey(std::string_view sha256, std::string_view filter) { return Concat(sha256, "/", filter); }
std::string SourceUri(std::string_view sha256, bool isPng) {
  return Concat("images/", sha256, isPng ? ".png" : ".jpg");
}

// The suffix must be known here, because CheckLevels dereferences it without a test. A maximum
// dimension of 0 means full size. The per-image policy is accepted only with a nonzero maximum,
// which then serves the textures that have no limit of their own.
void CheckHead(const Manifest& manifest) {
  Demand(manifest.schemaVersion == 1 && IsHash(manifest.version) && IsHash(manifest.profileSha256) &&
             IsHash(manifest.geometrySha256) && IsHash(manifest.encoderSha256) &&
             (manifest.colorSpace == "srgb" || manifest.colorSpace == "linear") && manifest.blockSize == "6x6" &&
             FolderSuffixOf(manifest.mipAlgorithm) && manifest.quality == "medium" &&
             (manifest.maxDimension == 0 || IsLimit(manifest.maxDimension)) &&
             (manifest.dimensionPolicy.empty() ||
              (manifest.dimensionPolicy == PerImageLimit && manifest.maxDimension != 0)) &&
             IsCount(manifest.textures.size()) && IsCount(manifest.imageBindings.size()),
         "Invalid ASTC image profile");
}

// Either extension is accepted at this point; Bind ties it to the MIME type later. The number of
// mips must follow from the width and height, so CheckLevels need only compare each level with its
// position.
void CheckIdentity(const ProfileASTCTexture& texture, const Manifest& manifest) {
  const std::string& hash = texture.sourceSha256;
  Demand(IsHash(hash) && (texture.sourceUri == SourceUri(hash, true) || texture.sourceUri == SourceUri(hash, false)) &&
             IsAlphaFilter(texture.alphaFilter) &&
             !(texture.alphaFilter == Straight && manifest.mipAlgorithm == Premultiplied) &&
             std::ssize(texture.mips) == UIDeliveryData::MipCount(texture.width, texture.height),
         "Invalid ASTC source texture identity");
}

// Repeats the reduction from the source size and compares the result with what the texture
// declares. With a limit of 1024, a source of 4096 x 2048 takes two steps to 1024 x 512, so its
// base mip must be 2.
void CheckDimensions(const ProfileASTCTexture& texture, const Manifest& manifest) {
  // CheckHead ties the policy to a nonzero manifest limit, so a profile of full size cannot
  // contain an override.
  Demand(texture.maxDimension == 0 || (manifest.dimensionPolicy == PerImageLimit && IsLimit(texture.maxDimension)),
         "Invalid per-image dimension override");
  int width = texture.sourceWidth, height = texture.sourceHeight, halvings = 0;
  if (manifest.maxDimension == 0)
    return Demand(width == 0 && height == 0 && texture.baseMip == 0,
                  "Full texture profile has reduced source dimensions");

  // The upper bound also keeps the loop short: from 8192 down to the smallest limit, 32, there are
  // 8 halvings.
  Demand(std::min(width, height) >= 1 && std::max(width, height) <= LargestSource, "Invalid mobile source dimensions");
  const int limit = texture.maxDimension != 0 ? texture.maxDimension : manifest.maxDimension;
  for (; std::max(width, height) > limit; ++halvings) {
    width = ASTCChainLayout::Side(width, 1);
    height = ASTCChainLayout::Side(height, 1);
  }
  Demand(halvings == texture.baseMip && width == texture.width && height == texture.height,
         "Mobile base mip differs from declared dimension policy");
}

void CheckFile(const DeclaredFile& file, std::string_view path) {
  Demand(file.path == path && IsHash(file.sha256) && file.bytes >= 1 && file.bytes <= MaxBlobBytes,
         "Invalid profile mip file identity");
}

// Derives the path of each level from the texture, so a manifest cannot choose its own file names.
// A straight texture of a linear profile with the v3 algorithm has its first level in
// textures/linear/HASH-straight-exact-alpha-v3/mip-00.astc.
void CheckLevels(const ProfileASTCTexture& texture, const Manifest& manifest) {
  const std::string folder =
      Concat("textures/", manifest.colorSpace, "/", texture.sourceSha256,
             texture.alphaFilter.empty() ? "" : "-straight", *FolderSuffixOf(manifest.mipAlgorithm));
  for (int level = 0; level < std::ssize(texture.mips); ++level) {
    const ProfileASTCMip& mip = texture.mips[level];
    Demand(mip.level == level && mip.width == ASTCChainLayout::Side(texture.width, level) &&
               mip.height == ASTCChainLayout::Side(texture.height, level),
           "Invalid profile mip dimensions");
    const std::string stem = Concat(folder, level < 10 ? "/mip-0" : "/mip-", level);
    CheckFile(mip.png, stem + ".png");
    CheckFile(mip.astc, stem + ".astc");
    // With the block size fixed by CheckHead, the payload depends on the dimensions alone, so the
    // declared length must match to the byte, file header included.
    Demand(mip.astc.bytes == UIDeliveryData::PayloadBytes(mip.width, mip.height) + ASTCChainLayout::FileHeaderBytes,
           "Profile ASTC payload size differs");
  }
}

}  // namespace

// Only parses. The rules are applied when the result is given to ImageProfileASTCIndex.
ImageProfileASTCManifest DecodeASTCManifest(ByteSpan bytes) { return FromJson<Manifest>(AsText(bytes)); }

ImageProfileASTCIndex::ImageProfileASTCIndex(ImageProfileASTCManifest manifest)
    : geometryHash(manifest.geometrySha256),
      profileHash(manifest.profileSha256),
      linear(manifest.colorSpace == "linear") {
  // The initializer has already compared the color space, but an unknown one is refused here, so a
  // false `linear` surely means srgb.
  CheckHead(manifest);
  // The sums need 64 bits: one level of 8192 x 8192 takes 268,435,456 bytes as RGBA, and eight of
  // those exceed an int.
  std::int64_t pixelBytes = 0, payloadBytes = 0;
  for (ProfileASTCTexture& texture : manifest.textures) {
    CheckIdentity(texture, manifest);
    CheckDimensions(texture, manifest);
    CheckLevels(texture, manifest);
    for (ProfileASTCMip& mip : texture.mips) {
      pixelBytes += std::int64_t{mip.width} * mip.height * 4;
      payloadBytes += mip.astc.bytes - ASTCChainLayout::FileHeaderBytes;
      // The PNG record has been checked by now and is dropped to save memory. The ASTC record must
      // stay, because ASTCFiles returns it.
      if (PerfFlags::compactMeta) (void)std::exchange(mip.png, {});
    }
    // The key is built as a separate string before the texture is moved into the map.
    const std::string key = TextureKey(texture.sourceSha256, texture.alphaFilter);
    Demand(textures.try_emplace(key, std::move(texture)).second, "Duplicate profile source texture/alpha policy");
  }
  Demand(pixelBytes == manifest.rgbaMipChainBytes && payloadBytes == manifest.astcPayloadBytes,
         "Profile texture byte total differs");
  Bind(std::move(manifest.imageBindings));
}

void ImageProfileASTCIndex::Bind(std::vector<ProfileImageBinding> all) {
  std::set<std::string> used;
  // The views and pointers refer to bindings inside the member map, whose nodes stay in place
  // while others are inserted.
  std::map<std::string_view, const ProfileImageBinding*> firstOfSource;
  for (ProfileImageBinding& binding : all) {
    const auto texture = textures.find(TextureKey(binding.sha256, binding.alphaFilter));
    const bool isPng = binding.mimeType == "image/png";
    // The comparison with end() must stay ahead of the use of texture->second.
    Demand(binding.imageIndex >= 0 && binding.sourceBufferView >= 0 && binding.bytes >= 1 && IsHash(binding.sha256) &&
               texture != textures.end() && binding.uri == texture->second.sourceUri &&
               (isPng || binding.mimeType == "image/jpeg") && binding.uri == SourceUri(binding.sha256, isPng) &&
               !bindings.contains(binding.imageIndex),
           "Invalid/duplicate source image binding");
    const int index = binding.imageIndex;
    const ProfileImageBinding& kept = bindings[index] = std::move(binding);
    // Bindings of one source may differ in alpha filter, but must agree with the first of them on
    // URI and length.
    const ProfileImageBinding& first = *firstOfSource.try_emplace(kept.sha256, &kept).first->second;
    Demand(first.uri == kept.uri && first.bytes == kept.bytes, "Conflicting source image identity");
    used.insert(texture->first);
  }
  // Each used key was found among the textures, so equal counts prove that no texture is left
  // without an image.
  Demand(used.size() == textures.size(), "Profile texture has no image binding");
}

const ProfileImageBinding& ImageProfileASTCIndex::Binding(int imageIndex) const {
  const auto found = bindings.find(imageIndex);
  Demand(found != bindings.end(), "Source image has no ASTC binding");
  return found->second;
}

const ProfileASTCTexture& ImageProfileASTCIndex::Texture(int imageIndex, bool sampledLinear) const {
  Demand(sampledLinear == linear, "Texture sampling color space differs from encoded mip policy");
  const ProfileImageBinding& binding = Binding(imageIndex);
  // Bind has found a texture for each binding it kept, so at() finds the key.
  return textures.at(TextureKey(binding.sha256, binding.alphaFilter));
}

std::vector<DeclaredFile> ImageProfileASTCIndex::ASTCFiles() const {
  std::vector<DeclaredFile> files;
  std::set<const ProfileASTCTexture*> seen;
  // Asks for the indices 0 to ImageCount() - 1, so the bindings must have no gap: with images 0
  // and 2 alone, the lookup of 1 fails.
  for (int image = 0; image < ImageCount(); ++image) {
    const ProfileASTCTexture& texture = Texture(image, linear);
    // Images that share a texture get the same address from the map, so its files are listed at
    // the first of them only.
    if (!seen.insert(&texture).second) continue;
    for (const ProfileASTCMip& mip : texture.mips) files.push_back(mip.astc);
  }
  return files;
}

}  // namespace orvessa
