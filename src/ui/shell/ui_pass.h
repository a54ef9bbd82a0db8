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

// Updates the interface once a frame, after all other updates. It lays out the safe area, and rebuilds the screen and
// modal layers when the state key has changed or a rebuild was requested. Features join its lists; steps and builders
// are guarded, so a failing one does not affect the others. A frame without changes allocates nothing.
class UiPass {
 public:
  struct View {
    std::string_view name;  // for the log
    std::function<bool()> wanted;
    std::function<void(const Ref<Element>& layer)> build;
    // For a screen with a replacement: called when no further attempt follows, instead of showing the fault notice.
    std::function<void()> giveUp{};
  };
  struct Step {
    std::string_view name;
    std::function<void()> run;
  };

  UiPass(Engine& engine, ClientState& client, UiState& ui, InterfaceDocument& document);

  // Called in every frame, in this order, before the scale and the safe area are laid out.
  std::vector<Step> updaters;
  // Called in the same way, but after the layout.
  std::vector<Step> placers;
  // The first screen that is wanted is built, and every modal that is.
  std::vector<View> screens, modals;
  // Adds a part of the state key: a rebuild follows when its number changes. `place` names what its owner shows, for
  // the reason of the rebuild.
  void AddKey(std::string_view name, std::function<std::int64_t()> read, std::function<std::string_view()> place = {});

  // Callbacks; each may be unset.
  std::function<void(bool plainDirty)> rebuildHud;  // first step of a rebuild; `plainDirty`: no widget has requested it
  std::function<int()> frameRateCap;
  std::function<std::int64_t()> urgentKey;  // when this changes, the rebuild does not have to wait
  std::function<bool()> suspended;          // true: the interface is hidden, and nothing is laid out or built
  // True while only the settings are open: changes in the world then do not rebuild them, so no slider is taken from
  // under the finger.
  std::function<bool()> settingsOnly;

  void Run();

  // True while a change waits for its rebuild.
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
  float bottomBefore = 0;  // height below the windows in the last pass, in pixels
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
