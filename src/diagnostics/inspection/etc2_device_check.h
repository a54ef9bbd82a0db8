#pragma once

#include <string>
#include <vector>

#include "content/cache/delivered_file.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace engine {
class Texture;
}

namespace orvessa {

// Checks that this GPU decodes ETC2 textures to the right colours: uploads three textures of the program in the same
// way as all materials, draws each of their levels, and compares every pixel with a picture that was decoded elsewhere.
// Main thread.
struct ETC2DeviceCheck {
  static constexpr float Tolerance = 0.009f;

  // Result for one level in one pass.
  struct Result {
    std::string package;
    int exportIndex = 0, level = 0, width = 0, height = 0;
    bool linear = false;
    float maxError = 0;
  };

  struct Proof {
    std::string status;  // "passed", "unsupported", "float-target-unavailable"; the caller sets "failed"
    std::string engineVersion, device, api, colorSpace, scope, fixtureSha256, sourceBankSha256;
    bool etc2Supported = false;
    int textures = 0, comparisons = 0, pixels = 0;
    float tolerance = 0, maxError = 0;
    std::vector<Result> results;
  };

  // `packagedRoot` is the root of local assets that holds the folder "ETC2Check". Fails with the first difference.
  static Task<Proof> Run(std::string packagedRoot, CancelToken token);
  // Returns the largest difference between a level and its reference picture, which has 4 bytes per pixel.
  static float Compare(Texture& texture, ByteSpan rgba, int width, int height, int level, bool linear);
  static std::string Hash(ByteSpan bytes);
};
void Fields(auto& json, ETC2DeviceCheck::Result& result) {
  json("package", result.package);
  json("export_index", result.exportIndex);
  json("level", result.level);
  json("width", result.width);
  json("height", result.height);
  json("linear", result.linear);
  json("max_error", result.maxError);
}
void Fields(auto& json, ETC2DeviceCheck::Proof& proof) {
  json("status", proof.status);
  json("engine_version", proof.engineVersion);
  json("device", proof.device);
  json("api", proof.api);
  json("color_space", proof.colorSpace);
  json("scope", proof.scope);
  json("fixture_sha256", proof.fixtureSha256);
  json("source_bank_sha256", proof.sourceBankSha256);
  json("etc2_supported", proof.etc2Supported);
  json("textures", proof.textures);
  json("comparisons", proof.comparisons);
  json("pixels", proof.pixels);
  json("tolerance", proof.tolerance);
  json("max_error", proof.maxError);
  json("results", proof.results);
}

}  // namespace orvessa
