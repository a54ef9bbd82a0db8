#pragma once

#include <set>
#include <string>
#include <vector>

#include "engine/math.h"

namespace engine {

enum class TextureFormat;

/// Code checks these facts instead of the platform, so a test can pretend to be a phone with 2 GB and without ASTC.
/// The engine itself refuses what the facts deny.
struct DeviceFacts {
  bool isPhone = false, isDevelopmentBuild = false;
  bool isEditor = false;  // inside a tool that prepares content; the project has none, so only tests set it
  std::string platform, model, system, processor, gpu, graphicsApi, appVersion, engineVersion, buildId, language;
  int processors = 0, processorMhz = 0, memoryMb = 0, gpuMemoryMb = 0, maxTextureSize = 0;
  std::set<TextureFormat> textures;  // can be sampled
  std::set<TextureFormat> targets;   // can be drawn into
  int width = 0, height = 0;
  Rect safeArea;                    // pixels from the bottom left
  float dpi = 0;                    // 0: unknown
  std::vector<float> refreshRates;  // the one in use comes first
};

}  // namespace engine
