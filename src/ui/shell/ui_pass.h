#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "session/fault_window.h"
#include "ui/shell/display_lookup_watch.h"
#include "ui/shell/interface_document.h"
#include "ui/shell/toolkit_rebuild_diagnostics.h"
#include "ui/shell/toolkit_rebuild_gate.h"

namespace orvessa {

class GameSession;

// Brings the interface up to date, once a frame and after all updates. It lays out the safe area, and builds the screen
// and modal layers anew when the state key has changed or somebody has asked for it. Features join its lists; steps
// and builders are guarded, so one that fails takes no neighbour with it. A still frame allocates nothing.
class UiPass {
 public:
  struct View {
    std::string_view name;  // for the log
    std::function<bool()> wanted;
    std::function<void(const Ref<Element>& layer)> build;
    // For a screen that has another form: told when no further try follows, and the fault notice then stays away.
    std::function<void()> giveUp{};
  };
  struct Step {
    std::string_view name;
    std::function<void()> run;
  };

  UiPass(Engine& engine, ClientState& client, UiState& ui, InterfaceDocument& document);

  // In every frame, in this order, before the scale and the safe area are laid out.
  std::vector<Step> updaters;
  // The same, after them.
  std::vector<Step> placers;
  // The first screen that is wanted is built, and every modal that is.
  std::vector<View> screens, modals;
  // One more part of the state key: a rebuild follows when its number changes. `place` names what its owner shows, for
  // the reason of the rebuild.
  void AddKey(std::string_view name, std::function<std::int64_t()> read, std::function<std::string_view()> place = {});

  // Each is left out while it is unset.
  std::function<void(bool plainDirty)> rebuildHud;  // the first step of a rebuild; plain: no widget asked for it
  std::function<int()> frameRateCap;
  std::function<std::int64_t()> urgentKey;  // a rebuild for a change of this does not wait for its turn
  std::function<bool()> suspended;          // the interface is hidden, and nothing is laid out or built
  // Nothing but the settings is open: what happens in the world then takes no slider from under the finger.
  std::function<bool()> settingsOnly;

  void Run();

  // A change waits for its turn.
  bool RebuildPending() const { return gate.Pending() || waitingForHandsSince || ui.toolkitDirty; }
  int RebuildCount() const { return rebuilds; }
  const std::string& LastReason() const { return reason; }

 private:
  bool AwaitsEnd();
  bool WorldOpens();
  void ChooseFrameRate();
  void FollowSettings();
  bool IsPressed() const;
  void LayOutSafeArea();
  bool SettingsOnly() const;
  bool StateChanged();
  void NotePlaces();
  bool AdmitRebuild(bool changed);
  void Rebuild();
  void BuildScreen();
  void BuildModals();
  static bool Wanted(const View& view);
  bool Build(const View& view, const Ref<Element>& layer);

  Engine& engine;
  ClientState& client;
  UiState& ui;
  InterfaceDocument& document;

  std::vector<std::string_view> keyNames;
  std::vector<std::function<std::int64_t()>> keyParts;
  std::vector<std::function<std::string_view()>> keyPlaces;
  std::vector<std::int64_t> key, keyBefore;
  std::weak_ptr<GameSession> sessionSeen;
  int languageSeen = -1;
  float bottomBefore = 0;  // what lay below the windows in the last pass, in pixels
  bool modalShown = false;
  std::int64_t urgentKeySeen = 0;
  OpenInterface openShown;

  DisplayLookupWatch display;
  ToolkitRebuildGate gate;
  ToolkitRebuildDiagnostics diagnostics;
  std::optional<double> waitingForHandsSince, endedSince;
  double openingSince = 0;
  FaultWindow faults;
  int rebuilds = 0;
  std::string reason;
};

}  // namespace orvessa
