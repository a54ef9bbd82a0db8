#pragma once

#include <string>
#include <vector>

#include "models/previews/model_animation_bank.h"
#include "support/engine/glb_file.h"
#include "support/temp_folder.h"

namespace orvessa {

/// The flag's clips "wave" and "turn" as they are delivered apart from its geometry.
struct ClipFiles {
  static SharedBytes Geometry() { return Cut(engine::gltf::GlbFile::Flag(), "\"animations\":", "\"accessors\":"); }
  static SharedBytes Clip(std::string_view name) {
    engine::gltf::GlbFile file = engine::gltf::GlbFile::Flag().With(R"("mesh":0,"skin":0,)", "");
    if (name == "turn") {
      Erase(file.json, "{\"name\":\"wave\"", "{\"name\":\"turn\"");
    } else {
      Erase(file.json, ",\n {\"name\":\"turn\"", "],\n\"accessors\"");
    }
    return Cut(std::move(file), "\"meshes\":", "\"animations\":");
  }

  /// Writes a blob below the folder.
  static DeliveredFile Store(const support::TempFolder& folder, const std::string& root, const SharedBytes& file);
  /// Writes the files and the manifest of a bank of both clips, and returns the manifest.
  static ModelAnimationManifest Write(const support::TempFolder& folder, const std::string& root);

 private:
  static void Erase(std::string& text, std::string_view from, std::string_view to) {
    const std::size_t begin = text.find(from);
    text.erase(begin, text.find(to, begin) - begin);
  }
  static SharedBytes Cut(engine::gltf::GlbFile file, std::string_view from, std::string_view to) {
    Erase(file.json, from, to);
    return file.Pack();
  }
};

}  // namespace orvessa
