#pragma once

#include <deque>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "windows/frame/game_window.h"
#include "windows/frame/window_order.h"

namespace orvessa {

class UiPass;
struct UiState;

// Host of the game's windows: owns the one slot, and calls the features in the order of window_order.h. It does not
// depend on any of them; client/window_table.cpp adds them. Main thread.
class GameWindows final : public MainTasks {
 public:
  static constexpr int RouteFaultLimit = 5;

  GameWindows(ClientState& client, UiState& ui, ToolkitUI& toolkit);
  ~GameWindows();

  // Creates an F from the slot and these helpers. Throws InvalidOperationError if the place is taken.
  template <class F, class Place, class... A>
  F& Add(Place place, A&&... helpers) {
    return static_cast<F&>(Adopt(place, std::make_unique<F>(slot, std::forward<A>(helpers)...)));
  }
  // Throws KeyNotFoundError if the table has no such feature.
  template <class F>
  F& Get() const {
    for (const Entry& entry : entries) {
      if (F* found = dynamic_cast<F*>(entry.feature.get())) return *found;
    }
    throw KeyNotFoundError("The window table has no such feature");
  }
  void Join(PacketChain& packets, UiPass& uiPass);

  GameWindowKind Window() const { return window; }
  bool IsOpen() const { return window != GameWindowKind::Closed; }
  // Whether the table has a window of this kind. Without one, no button for it is needed.
  bool Has(GameWindowKind kind) const { return Find(kind) != nullptr; }
  // These are described at WindowSlot.
  bool IsOpen(GameWindowKind kind) const { return kind == window || kind == behind; }
  void Open(GameWindowKind kind);
  void Show(GameWindowKind kind);
  void ShowQuestion(GameWindowKind kind);
  void Close(GameWindowKind kind);
  // Closes the open window and the one behind it.
  void Close();
  Task<> Run(AsyncAction request);
  void Answered(GameWindowKind kind);

  // Throws the exceptions of features that are no routes, and any UnsupportedPacketError.
  bool Apply(const WorldPacket& packet);
  void Observe();
  void Pause();
  // Call after a disconnect.
  void Reset();

  // Returns a number that changes whenever the open window has to be rebuilt.
  std::int64_t ToolkitKey();
  // Closes the window if building it throws.
  void BuildToolkit(ToolkitUI::Parent layer);
  // Key and builder for the blocks that features put on the HUD. `toolbar` may be null.
  std::int64_t HudScopeKey();
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar);

 private:
  const std::unique_ptr<ItemViews> items;
  const std::unique_ptr<MessageTexts> messages;

 public:
  WindowSlot slot;

 private:
  using Place = window_order::Place;
  struct Entry {
    Place place;
    std::unique_ptr<WindowFeature> feature;
    GameWindow* window = nullptr;  // the feature, if it is a window
    bool route = false;
    int faults = 0;
    bool disabled = false, wasVisible = false;
  };

  // One station of Walk: a feature, or a step of the host.
  struct Stop {
    Entry* entry = nullptr;
    window_order::Host host = window_order::Host::Routes;
  };

  WindowFeature& Adopt(Place place, std::unique_ptr<WindowFeature> feature);
  Entry* Find(Place place) const;
  Entry* ViewOf(GameWindowKind kind) const;
  const std::vector<Stop>& WayOf(std::span<const Place> order);
  void SetWindow(GameWindowKind kind);
  void Leave(GameWindowKind kind);
  // Visits the features in order, until `visit` returns true.
  template <class F>
  bool Walk(std::span<const Place> order, F visit);
  template <class F>
  void Tell(std::span<const Place> order, std::string_view stage, F hook);
  template <class F>
  void TellAll(std::string_view stage, F hook);
  template <class F>
  bool Guard(Entry& entry, std::string_view stage, F call);
  void RouteFault(Entry& route, std::string_view stage, const std::exception& error);
  bool Offer(Entry& entry, const WorldPacket& packet);
  bool ApplyOwn(window_order::Host step, ByteSpan packet);
  void Reject();
  void ObserveRequestTimeout();
  void BuildWindow(ToolkitUI::Parent layer, Entry& entry);
  void BuildFooter(ToolkitUI::Parent footer, const GameWindow& view);

  ClientState& client;
  UiState& ui;
  mutable std::deque<Entry> entries;
  std::map<const Place*, std::vector<Stop>> ways;  // by the list from which they were made
  GameWindowKind window = GameWindowKind::Closed;  // the open one
  GameWindowKind behind = GameWindowKind::Closed;  // the one that a question has replaced
  GameWindowKind waitingFor = GameWindowKind::Closed;
  bool closing = false;
  ViewKey key, hudKey;
};

}  // namespace orvessa
