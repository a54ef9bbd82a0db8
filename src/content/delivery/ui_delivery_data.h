/*
 * Describes the delivered UI data as plain structs and declares the checks on it. A manifest
 * refers to its atlases and glyph tables by delivered file, an atlas descriptor lists pages and
 * sprites, and each page lists its mips, which again refer to delivered files. The Fields
 * overloads tie JSON keys to members. ValidateManifest returns a BlobTable and ValidateAtlas takes
 * one, so the manifest is checked before the atlases that it refers to.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

namespace orvessa {

struct UIAtlasReference {
  std::string id;
  DeliveredFile descriptor;
};
// Being a template over `json`, this works with whatever can be called with a key and a member.
// The atlas is passed by non-const reference, so such a visitor can also fill it in.
void Fields(auto& json, UIAtlasReference& atlas) {
  json("id", atlas.id);
  json("descriptor", atlas.descriptor);
}

struct UIGlyphReference {
  std::string id;
  DeliveredFile table;
};
void Fields(auto& json, UIGlyphReference& glyphs) {
  json("id", glyphs.id);
  json("table", glyphs.table);
}

// The manifest of the role "ui".
struct UIDeliveryManifest {
  // The zero here and in the other structs gives an object that was never filled in a defined
  // value instead of an indeterminate one.
  int schemaVersion = 0;
  std::string version, sourceManifestSha256, textureEncoding, coordinateOrigin;
  std::vector<UIAtlasReference> atlases;
  std::vector<UIGlyphReference> glyphTables;
  std::vector<DeliveredFile> blobs;
  std::int64_t bytes = 0;
};
// The key strings are the format of the delivered file: a member can be renamed freely, but a
// changed key no longer matches manifests that already exist.
void Fields(auto& json, UIDeliveryManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("version", manifest.version);
  json("source_manifest_sha256", manifest.sourceManifestSha256);
  json("texture_encoding", manifest.textureEncoding);
  json("coordinate_origin", manifest.coordinateOrigin);
  json("atlases", manifest.atlases);
  json("glyph_tables", manifest.glyphTables);
  json("blobs", manifest.blobs);
  json("bytes", manifest.bytes);
}

struct UIAtlasMip {
  int level = 0;
  DeliveredFile blob;
};
void Fields(auto& json, UIAtlasMip& mip) {
  json("level", mip.level);
  json("blob", mip.blob);
}

struct UIAtlasPage {
  int page = 0, width = 0, height = 0;
  std::vector<UIAtlasMip> astcMips;
};
void Fields(auto& json, UIAtlasPage& page) {
  json("page", page.page);
  json("width", page.width);
  json("height", page.height);
  json("astc_mips", page.astcMips);
}

struct UIAtlasSprite {
  std::string name;
  int page = 0, x = 0, y = 0, width = 0, height = 0;
};
void Fields(auto& json, UIAtlasSprite& sprite) {
  json("name", sprite.name);
  json("page", sprite.page);
  json("x", sprite.x);
  json("y", sprite.y);
  json("width", sprite.width);
  json("height", sprite.height);
}

struct UIAtlasDescriptor {
  int schemaVersion = 0, maxRecommendedMip = 0;
  std::string coordinateOrigin, deliveryTextureEncoding, sourceAtlasSha256;
  bool srgb = false;
  std::vector<UIAtlasPage> pages;
  std::vector<UIAtlasSprite> sprites;
};
void Fields(auto& json, UIAtlasDescriptor& atlas) {
  json("schema_version", atlas.schemaVersion);
  json("max_recommended_mip", atlas.maxRecommendedMip);
  json("coordinate_origin", atlas.coordinateOrigin);
  json("delivery_texture_encoding", atlas.deliveryTextureEncoding);
  json("source_atlas_sha256", atlas.sourceAtlasSha256);
  json("srgb", atlas.srgb);
  json("pages", atlas.pages);
  json("sprites", atlas.sprites);
}

// The rules of delivered atlases and of their pictures, which are ASTC files with blocks of 6 by 6.
struct UIDeliveryData {
  // 8 * 1024 * 1024 = 8,388,608 bytes.
  static constexpr std::int64_t MaxManifestBytes = 8 * Mebibyte;

  static BlobTable ValidateManifest(const UIDeliveryManifest& manifest);
  static void ValidateAtlas(const UIAtlasDescriptor& atlas, const BlobTable& blobs);
  static void ValidatePage(const UIAtlasPage& page);

  // Width and height are in pixels of the full-size picture; each further mip halves them, down to
  // 1 at the least.
  static int MipCount(int width, int height);
  // ASTC stores 16 bytes for each block, and partly filled blocks at the edges count whole: 100 by
  // 50 pixels at 6 by 6 make 17 * 9 = 153 blocks, or 2448 bytes.
  static int PayloadBytes(int width, int height);
  // A 24-bit little-endian number.
  static int Dimension(ByteSpan data, std::size_t offset);
  // Both verify the container first.
  static Bytes ReadASTCPayload(ByteSpan container, const DeliveredFile& blob, int width, int height);
  static int CopyASTCPayload(ByteSpan container, const DeliveredFile& blob, int width, int height,
                             std::span<Byte> destination);
};

}  // namespace orvessa
