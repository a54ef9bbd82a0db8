#pragma once

#include <atomic>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/event.h"
#include "runtime/files.h"

namespace orvessa {

// Switches between two ways of doing something costly, so that both can be compared on a device without a new build.
// Written on the main thread, read anywhere: `if (PerfFlags::dirCache)`. Describe() explains them.
class PerfFlags {
 public:
  template <class T>
  struct Flag {
    constexpr explicit Flag(T first) : first(first), now(first) {}
    operator T() const { return now.load(std::memory_order_relaxed); }
    const T first;
    std::atomic<T> now;
  };

  // Set while measuring: keeps the battery saver from limiting the frame rate, and load profiles from ending early.
  static inline Flag<bool> bench{false};
  static inline Flag<bool> cameraLoadPriority{true};
  static inline Flag<bool> sharedGroundCache{true};
  static inline Flag<bool> lazyClips{false};
  static inline Flag<bool> slimImports{true};
  static inline Flag<bool> compactCatalog{true};
  static inline Flag<bool> compactMeta{true};
  static inline Flag<bool> bodyFirst{true};
  static inline Flag<bool> primaryFirst{false};
  static inline Flag<bool> mergeLater{false};
  static inline Flag<bool> dirCache{true};
  static inline Flag<bool> ensureMemo{true};
  static inline Flag<bool> prefetchWide{false};
  static inline Flag<bool> packNeighboursLater{true};
  static inline Flag<bool> holeBurst{false};
  static inline Flag<bool> lobbyWarm{true};
  static inline Flag<bool> showSandboxPanel{true};  // false: hidden, so that it does not affect measurements
  static inline Flag<bool> shareMaterials{true};
  static inline Flag<bool> mergeDisableSources{false};
  static inline Flag<bool> denseJoinsGroups{true};
  static inline Flag<bool> foliageShading{true};
  static inline Flag<bool> groundPrefilter{true};
  static inline Flag<bool> packMerge{true};
  static inline Flag<bool> packMaterialNames{true};
  static inline Flag<bool> terrainFast{false};
  static inline Flag<bool> treeCrossFade{true};
  static inline Flag<bool> canopyBranches{true};
  static inline Flag<bool> fogGlow{true};
  static inline Flag<bool> cloudShadows{true};
  static inline Flag<bool> glows{true};
  static inline Flag<bool> slicedTeardown{true};
  static inline Flag<bool> mergeScratchPool{true};
  static inline Flag<bool> rollingGroundSync{true};
  static inline Flag<bool> cheapMasks{true};
  static inline Flag<bool> groundMemo{true};
  static inline Flag<bool> mergeInView{true};
  static inline Flag<bool> wetShade{true};
  static inline Flag<bool> backbufferColorDiscard{false};
  static inline Flag<int> backbufferDepthDiscard{0};
  static inline Flag<bool> ringOnce{true};
  static inline Flag<bool> actorLit{true};
  static inline Flag<bool> atlasMerge{false};
  static inline Flag<bool> serverPacks{true};  // regions are built from delivered packs; not in Describe()

  // False for an unknown key. "crowd" and "platesmesh" are preferences and so outlive the process.
  static bool Set(std::string_view key, int value);
  // "?" for an unknown key.
  static std::string Value(std::string_view key);
  // "bench=0 loadpriority=1 ..."
  static std::string Compact();
  // A line for each flag except serverPacks, with its meaning.
  static std::string Describe();
  // Applies the lines "key value" of perf-startup.txt, if the folder has one.
  static void LoadStartupFlags(const FilePath& dataFolder);

  // Raised with the key after every Set. Listen to it where a change requires an action, such as emptying a cache or
  // applying a setting.
  static Event<std::string_view>& Changed();
};

}  // namespace orvessa
