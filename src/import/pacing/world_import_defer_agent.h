#pragma once

#include "import/pacing/import_load_diagnostics.h"

namespace orvessa {

// Lets code that builds parts of the world without a GLB import take turns with the imports, and traces it like one.
class WorldImportDeferAgent final : public gltf::DeferAgent {
 public:
  ~WorldImportDeferAgent() override { trace.Complete(); }

  bool ShouldDefer() override { return trace.Agent()->ShouldDefer(); }
  bool ShouldDefer(double duration) override { return trace.Agent()->ShouldDefer(duration); }
  Task<> BreakPoint() override { return trace.Agent()->BreakPoint(); }
  Task<> BreakPoint(double duration) override { return trace.Agent()->BreakPoint(duration); }

  static void SamplePerformance() { ImportLoadDiagnostics::SampleWorldPerformance(); }

 private:
  ImportTrace trace{ImportKind::World, {}};
};

}  // namespace orvessa
