#pragma once

#include <map>

#include "engine/bitmap.h"
#include "import/astc/image_profile_astc_manifest.h"
#include "import/texture_bank/texture_bank_documents.h"
#include "runtime/files.h"
#include "support/engine/glb_file.h"

namespace support {

using Files = std::map<std::string, runtime::Bytes>;

orvessa::DeclaredFile Declared(const Files& files, const std::string& path);
void WriteAll(const runtime::FilePath& root, const Files& files);

// A square mip level in blocks of 6 by 6 pixels: red above blue, the top row first. Levels with another `mark` have
// other bytes.
runtime::Bytes AstcLevel(int side, int mark = 0);

// The flag with its picture outside the file, its two companions and its ASTC files.
struct FlagWithProfile {
  explicit FlagWithProfile(std::string path = "flag.glb", int side = 12,
                           engine::gltf::GlbFile flag = engine::gltf::GlbFile::Flag(), int mark = 0);

  std::string path;
  orvessa::ImageProfileASTCManifest manifest;
  Files files;
};

// A texture bank of one package, "Paint", with a square texture for each name and side.
struct SmallBank {
  static inline const std::string SourceHash = std::string(64, 'c');

  explicit SmallBank(const std::map<std::string, int>& sides = {{"Paint.Cloth.Flag", 12}});

  // The flag, with its image named as a texture of this bank.
  static engine::gltf::GlbFile Flag(const std::string& id = "Paint.Cloth.Flag");

  orvessa::TextureBankPackage package;
  orvessa::TextureBankManifest manifest;
  Files files;  // with "manifest.json"
};

}  // namespace support
