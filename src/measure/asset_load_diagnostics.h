#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/cancel.h"
#include "runtime/flow.h"

namespace orvessa {

enum class AssetLoadStage {
  BindJob,
  BankEnsure,
  BankRead,
  BankBinding,
  AstcPrepare,
  GlbRead,
  MetadataGateWait,
  DescriptorRead,
  FileLeaseWait,
  AssemblyGateWait,
  AssemblyWork,
  BlobGateWait,
  TransferWait,
  HttpHeaders,
  HttpBodyDisk,
  BlobVerify,
};

// Times the stages of loading content while a recording runs, grouped into one flow for each content job. Producers
// call it on any thread and never fail; the recorder switches and drains it. Switched off, a call reads one flag.
//
//   auto scope = AssetLoadDiagnostics::Measure(AssetLoadStage::BlobVerify, token);  Verify();  scope.Complete();
class AssetLoadDiagnostics {
  struct State;
  struct Flow;

 public:
  static constexpr int Capacity = 256, MaximumFlows = 64, MaximumWindowEvents = 512;
  static constexpr std::string_view BytesCounter = "AssetLoad.HttpReceivedBytes",
                                    DropsCounter = "AssetLoad.DiagnosticDrops";
  // In the order of the stages.
  static constexpr std::array<std::string_view, 16> CounterNames{
      "AssetLoad.BindJobWallUs",      "AssetLoad.BankEnsureWallUs",  "AssetLoad.BankReadWallUs",
      "AssetLoad.BankBindingWallUs",  "AssetLoad.AstcPrepareWallUs", "AssetLoad.GlbReadWallUs",
      "AssetLoad.MetadataGateWaitUs", "AssetLoad.DescriptorReadUs",  "AssetLoad.FileLeaseWaitUs",
      "AssetLoad.AssemblyGateWaitUs", "AssetLoad.AssemblyWorkUs",    "AssetLoad.BlobGateWaitUs",
      "AssetLoad.TransferWaitUs",     "AssetLoad.HttpHeadersUs",     "AssetLoad.HttpBodyDiskUs",
      "AssetLoad.BlobVerifyUs"};

  enum class Outcome { Completed = 1, Cancelled, Failed };
  // 0 and empty outside a flow.
  struct FlowIdentity {
    std::int64_t id = 0;
    std::string job;
  };
  struct Observation {
    AssetLoadStage stage{};
    std::int64_t started = 0, finished = 0;  // as Nanoseconds()
    FlowIdentity flow;
    Outcome outcome{};
  };
  // Stages that completed within a millisecond are only summed up.
  struct Aggregate {
    std::int64_t count = 0, totalTicks = 0, maxTicks = 0, started = 0, finished = 0;
    void Observe(std::int64_t from, std::int64_t to);
    void Merge(const Aggregate& other);
  };
  struct Drained {
    int count = 0;
    std::int64_t receivedBytes = 0, ringDropped = 0, admissionDropped = 0;
    std::int64_t Dropped() const { return ringDropped + admissionDropped; }
  };

  // Makes the flow apply to everything that is started during its lifetime.
  class [[nodiscard]] FlowLease {
   public:
    FlowLease() = default;
    ~FlowLease();

   private:
    friend AssetLoadDiagnostics;
    explicit FlowLease(std::shared_ptr<const Flow> flow);
    std::shared_ptr<const Flow> flow;
    std::optional<runtime::detail::FlowScope> ambient;
  };

  class [[nodiscard]] Scope {
   public:
    Scope() = default;
    Scope(const Scope&) = delete;
    ~Scope() { Dispose(); }
    // Marks the stage as completed. Otherwise it counts as cancelled or failed, depending on its token.
    void Complete() { completed = true; }
    void ReceivedBytes(std::int64_t bytes);
    void Dispose();

   private:
    friend AssetLoadDiagnostics;
    Scope(std::shared_ptr<State> state, std::shared_ptr<const Flow> flow, AssetLoadStage stage, CancelToken token);
    std::shared_ptr<State> state;
    std::shared_ptr<const Flow> flow;
    AssetLoadStage stage{};
    CancelToken token;
    std::int64_t started = 0;
    bool completed = false;
  };

  // Flows do not nest: the outer one stays.
  static FlowLease BeginFlow(std::string_view manifestJobId);
  static FlowIdentity CurrentFlow();
  static Scope Measure(AssetLoadStage stage, const CancelToken& token = {});

  // For the recorder.
  static void Enable();
  static void Disable();
  // Stops collecting but keeps what there is. Gives the number of stages that are still open.
  static std::int64_t Freeze();
  static Drained Drain(std::span<Observation> destination);
  static void DrainAggregates(std::span<Aggregate> destination);

 private:
  struct Shared;
  static Shared shared;
};

}  // namespace orvessa
