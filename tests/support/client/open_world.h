#pragma once

#include <exception>
#include <optional>

#include "host/world_host.h"
#include "support/host/flat_world.h"

namespace orvessa {

// A host whose world is empty and opens everywhere. Give it to the rig, which it must outlive.
class OpenWorld final : public WorldHost, public MainTasks {
 public:
  ~OpenWorld() { StopTasks(); }

  // While `held`, opening the world waits at the fraction `heldAt`. While `filesHeld`, fetching files waits.
  bool held = false, filesHeld = false;
  float heldAt = 0.5f;
  std::exception_ptr failure;  // thrown by opening the world
  bool delivers = false;
  FlatWorld ground;
  WorldBacklog backlog;
  HostActivity activity;

  int openings = 0;
  bool open = false, preparing = false;
  std::optional<Vec3> openedAt;
  std::vector<std::string> fetchedModels;

  bool UsesGameDelivery() const override { return delivers; }
  Task<> EnsureNetworkFiles(Vec3, std::string model, CancelToken token, GameProgressSink progress) override {
    fetchedModels.push_back(model);
    progress({GameUpdateStage::Downloading, "Скачиваем файлы области…", 50, 100});
    do co_await NextFrame(token);
    while (filesHeld);
  }
  Task<> OpenNetworkWorld(Vec3 position, CancelToken token, PhaseSink progress, FractionSink completed,
                          Surface) override {
    ++openings;
    preparing = true;
    progress("Строим мир…");
    completed(heldAt);
    do co_await NextFrame(token);
    while (held);
    if (failure) std::rethrow_exception(failure);
    open = true;
    openedAt = position;
  }
  void CompleteNetworkWorldPreparation() override { preparing = false; }
  void CloseNetworkWorld() override { open = preparing = false; }
  StreamedWorld& World() override { return ground; }
  const WorldBacklog& Backlog() const override { return backlog; }
  const HostActivity& Activity() const override { return activity; }
};

}  // namespace orvessa
