/*
 * Runs the table of window features and the slot in which one window is shown, perhaps while
 * another waits behind it. A packet walks through the features in a fixed order until one handles
 * it, and each frame in the world calls their Observe hooks. Errors in hooks are caught per
 * feature; a route that fails is reset, and disabled after repeated faults. The window in front
 * changes through SetWindow, which also drops the pending request and the notice.
 */
#include "windows/game_windows.h"

#include <algorithm>

#include "engine/ui/panels.h"
#include "measure/crash_reports.h"
#include "measure/run_step.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "state/combat/combat_opcodes.h"
#include "state/friends/social_store.h"
#include "state/messages/message_opcodes.h"
#include "state/packet_checks.h"
#include "state/world/world_opcodes.h"
#include "ui/shell/ui_pass.h"
#include "windows/shared/item_views.h"
#include "windows/shared/message_texts.h"

namespace orvessa {
namespace {

using window_order::Host;
using Kind = GameWindowKind;

constexpr StepArea WindowArea{"[GameWindows]", "window"};

std::string_view PlaceName(const window_order::Place& place) {
  const Kind* kind = std::get_if<Kind>(&place);
  return kind ? NameOf(*kind) : NameOf(std::get<WindowStep>(place));
}

std::string ApplyStage(ByteSpan packet) { return Concat("Apply 0x", Hex(packet.first(1))); }

void ReportFault(std::string_view name, std::string_view stage, const std::exception& error) {
  CrashReports::Report(WindowArea.kind, Concat(name, ' ', stage, ": ", ErrorName(error)), DescribeError(error));
}

}  // namespace

GameWindows::GameWindows(ClientState& client, UiState& ui, ToolkitUI& toolkit)
    : items(std::make_unique<ItemViews>(toolkit)),
      messages(std::make_unique<MessageTexts>(client.stores.world)),
      slot(*this, client, toolkit, *items, *messages),
      client(client),
      ui(ui) {}

GameWindows::~GameWindows() {
  StopTasks();
  for (const Entry& entry : entries) entry.feature->StopTasks();
  // Destroys later features first, because they refer to earlier ones.
  while (!entries.empty()) entries.pop_back();
}

WindowFeature& GameWindows::Adopt(Place place, std::unique_ptr<WindowFeature> feature) {
  auto* asWindow = dynamic_cast<GameWindow*>(feature.get());
  const Kind* kind = std::get_if<Kind>(&place);
  // Leave and Open use the `window` of a kind's entry without a check, so each kind must come with
  // a GameWindow.
  if (kind && (*kind == Kind::Closed || !asWindow)) throw InvalidOperationError("Incomplete NPC service route");
  if (Find(place)) throw InvalidOperationError(Concat("The window table has a second ", PlaceName(place)));
  const bool route = kind && std::ranges::count(window_order::Routes, *kind) > 0;
  // The cached ways lack the new feature. Clearing them destroys the list that a Walk goes
  // through, so no feature may be adopted during one.
  ways.clear();
  return *entries.emplace_back(Entry{place, std::move(feature), asWindow, route}).feature;
}

void GameWindows::Join(PacketChain& packets, UiPass& uiPass) {
  packets.Set(PacketConsumer::Windows, [this](const WorldPacket& packet) { return Apply(packet); });
  uiPass.updaters.push_back({"observe windows", [this] {
                               if (client.InWorld()) Observe();
                             }});
  uiPass.AddKey("windowsKey", [this] { return ToolkitKey(); }, [this] { return NameOf(window); });
  uiPass.screens.push_back({.name = "window",
                            .wanted = [this] { return client.InWorld() && IsOpen(); },
                            .build = [this](const Ref<Element>& layer) { BuildToolkit(layer); },
                            .giveUp = [] {}});  // the window has closed: the world needs no notice
}

// ---- Calling the features

GameWindows::Entry* GameWindows::Find(Place place) const {
  const auto found = std::ranges::find(entries, place, &Entry::place);
  return found == entries.end() ? nullptr : &*found;
}

// A prompt that stands in for the kind wins over the kind's own window. Without one, a missing or
// disabled window gives null, so showing it does nothing.
GameWindows::Entry* GameWindows::ViewOf(Kind kind) const {
  if (kind == Kind::Closed) return nullptr;
  for (Entry& entry : entries) {
    if (entry.window && entry.window->StandsInFor(kind)) return &entry;
  }
  Entry* entry = Find(kind);
  return entry && !entry->disabled ? entry : nullptr;
}

// Returns the features of the list in its order, followed by all others.
const std::vector<GameWindows::Stop>& GameWindows::WayOf(std::span<const Place> order) {
  // The address of the list is the cache key, so callers must pass lists that live on and do not
  // change, such as the arrays in window_order.
  std::vector<Stop>& way = ways[order.data()];
  if (!way.empty()) return way;
  const auto add = [&](Place place) {
    if (Entry* entry = Find(place)) way.push_back({entry});
  };
  for (const Place& place : order) {
    const Host* step = std::get_if<Host>(&place);
    if (!step) {
      add(place);
    } else if (*step == Host::Routes) {
      std::ranges::for_each(window_order::Routes, add);
    } else {
      way.push_back({.host = *step});
    }
  }
  for (Entry& entry : entries) {
    if (std::ranges::count(way, &entry, &Stop::entry) == 0) way.push_back({&entry});
  }
  return way;
}

// Calls `visit` with each enabled entry, or with a step of the host, until it returns true.
template <class F>
bool GameWindows::Walk(std::span<const Place> order, F visit) {
  // Whether an entry is disabled is tested when its turn comes, so the cached way stays usable
  // when a route is disabled in the middle of a walk.
  return std::ranges::any_of(WayOf(order), [&](const Stop& stop) {
    return !(stop.entry && stop.entry->disabled) && visit(stop.entry, stop.host);
  });
}

template <class F>
void GameWindows::Tell(std::span<const Place> order, std::string_view stage, F hook) {
  Walk(order, [&](Entry* entry, Host) {
    if (entry) Guard(*entry, stage, [&] { hook(*entry->feature); });
    return false;
  });
}

// Calls the hook of every feature, including disabled routes.
template <class F>
void GameWindows::TellAll(std::string_view stage, F hook) {
  for (Entry& entry : entries) Guard(entry, stage, [&] { std::invoke(hook, *entry.feature); });
}

// Returns false if the call threw. A route is reset through RouteFault; another feature is only
// reported, and its state is left as it is.
template <class F>
bool GameWindows::Guard(Entry& entry, std::string_view stage, F call) {
  try {
    call();
    return true;
  } catch (const std::exception& error) {
    if (entry.route) {
      RouteFault(entry, stage, error);
    } else {
      ReportFailedStep(WindowArea, Concat(PlaceName(entry.place), ' ', stage), std::current_exception());
    }
    return false;
  }
}

void GameWindows::RouteFault(Entry& route, std::string_view stage, const std::exception& error) {
  const std::string_view name = PlaceName(route.place);
  LogError(WindowArea.tag, ' ', name, ' ', stage, " failed (", ++route.faults, "): ", DescribeError(error));
  ReportFault(name, stage, error);
  route.disabled |= route.faults >= RouteFaultLimit;
  route.wasVisible = false;
  try {
    // Coroutines stop first, so none of them writes into the state that Reset has cleared. If
    // either call throws, the route is disabled at once, whatever its count.
    route.feature->StopTasks();
    route.feature->Reset();
  } catch (const std::exception& second) {
    route.disabled = true;
    LogError(WindowArea.tag, ' ', name, " reset failed: ", DescribeError(second));
  }
  if (route.place == Place(behind)) behind = Kind::Closed;
  // SetWindow is called directly, so the failed route gets no Leaving here. The window behind it,
  // if there is one, comes to the front.
  if (route.place == Place(window)) SetWindow(std::exchange(behind, Kind::Closed));
}

// ---- The slot

void GameWindows::SetWindow(Kind kind) {
  window = kind;
  ui.open.gameWindow = IsOpen();
  ui.open.windowKind = int(kind);
  // Also reached when Show repeats the window in front, so an update from the server ends the wait
  // and clears the notice, too.
  slot.request.Forget();
  slot.notice.clear();
}

void GameWindows::Leave(Kind kind) {
  if (Entry* left = Find(kind)) Guard(*left, "Leaving", [&] { left->window->Leaving(); });
}

void GameWindows::Show(Kind kind) {
  if (!ViewOf(kind)) return;
  if (kind != window) {
    // Leaving must come before SetWindow: ServerFormWindow, for example, sends its waiting sliders
    // only while it is still the window in front.
    Leave(window);
    if (behind != kind) Leave(behind);
    behind = Kind::Closed;
  }
  SetWindow(kind);
}

void GameWindows::ShowQuestion(Kind kind) {
  if (!ViewOf(kind)) return;
  slot.toolkit.HideTooltip();  // it would lie over the question
  // With Map open, a Party question puts Map behind. A Clan question then replaces Party, and Map
  // still waits. If the kind asked for is itself the one behind, the two change places.
  if (kind != window && (behind == Kind::Closed || behind == kind)) {
    behind = window;
  } else if (kind != window) {
    Leave(window);  // an earlier question, which has replaced what lies behind
  }
  SetWindow(kind);
}

// With Party in front of Map, closing Map only empties the place behind, and closing Party brings
// Map back. A window with nothing behind it goes through the full Close, which calls the hook of
// every feature. On an empty slot, Closed matches the first branch and nothing happens.
void GameWindows::Close(Kind kind) {
  if (kind == behind) {
    Leave(std::exchange(behind, Kind::Closed));
  } else if (kind == window && behind == Kind::Closed) {
    Close();
  } else if (kind == window) {
    Leave(window);
    SetWindow(std::exchange(behind, Kind::Closed));
  }
}

void GameWindows::Open(Kind kind) {
  // Only the server can begin a dialogue.
  if (kind == Kind::Dialogue || !ViewOf(kind)) return;
  Show(kind);
  // Runs after Show, so that the hook can close the window again, as ServerFormWindow does when it
  // has no form.
  if (Entry* entry = Find(kind)) Guard(*entry, "Open", [&] { entry->window->Open(); });
}

void GameWindows::Close() {
  // A Close hook may itself close the slot; the flag ends that inner call at once.
  if (std::exchange(closing, true)) return;
  Leave(std::exchange(behind, Kind::Closed));
  // All features get Close below, so Observe must not send it to a route once more.
  for (Entry& entry : entries) entry.wasVisible = false;
  TellAll("Close", &WindowFeature::Close);
  SetWindow(Kind::Closed);
  closing = false;
}

void GameWindows::Pause() { TellAll("Pause", &WindowFeature::Pause); }

void GameWindows::Reset() {
  StopTasks();
  for (const Entry& entry : entries) entry.feature->StopTasks();
  Close();
  for (Entry& entry : entries) {
    // Cleared before the hooks run, so that a fault in Reset still counts afterwards.
    entry.faults = 0;
    entry.disabled = false;
  }
  TellAll("Reset", &WindowFeature::Reset);
  items->Release();
}

// ---- The one request

Task<> GameWindows::Run(AsyncAction request) {
  if (client.Stage() != SessionStage::InWorld || !slot.request.Begin(true, client.clock.Now())) co_return;
  const int number = slot.request.serial;
  slot.notice.clear();
  waitingFor = window;
  try {
    co_await request();
  } catch (const std::exception& error) {
    if (number != slot.request.serial) co_return;  // the slot has a newer request or another window
    slot.request.End();
    slot.notice = error.what();
  }
}

void GameWindows::Answered(Kind kind) {
  // A friend list that arrives after the player has gone to the Clan window leaves the wait and
  // the notice of that window alone.
  if (waitingFor != kind || window != kind) return;
  slot.request.End();
  slot.notice.clear();
}

void GameWindows::ObserveRequestTimeout() {
  if (!slot.request.Overdue(client.clock.Now())) return;
  slot.request.End();
  // If there is a notice already, it is the server's own answer.
  if (const Entry* shown = ViewOf(window); shown && slot.notice.empty()) shown->window->Unanswered();
}

// ---- Packets

bool GameWindows::Apply(const WorldPacket& packet) {
  Demand(!packet.bytes.empty(), "Empty game window packet");
  const bool teleport = PacketKey(packet.bytes) == WorldOpcode::Teleport;
  // The four bytes after the opcode hold the id of the one who teleports. All features are told
  // before the walk, because one that handles the packet would end it.
  if (teleport && WirePacket::Int32At(packet.bytes, 1) == client.stores.world.PlayerId())
    TellAll("Teleported", &WindowFeature::Teleported);
  return Walk(window_order::Apply,
              [&](Entry* entry, Host step) { return entry ? Offer(*entry, packet) : ApplyOwn(step, packet.bytes); });
}

// A malformed packet does not count as a fault of the route, which keeps its state.
bool GameWindows::Offer(Entry& entry, const WorldPacket& packet) {
  if (!entry.route) return entry.feature->Apply(packet);
  try {
    return entry.feature->Apply(packet);
  } catch (const UnsupportedPacketError&) {
    throw;
  } catch (const DataError& error) {
    const std::string stage = ApplyStage(packet.bytes);
    LogWarning(WindowArea.tag, ' ', PlaceName(entry.place), ' ', stage, " dropped: ", error.Message());
    ReportFault(PlaceName(entry.place), stage, error);
  } catch (const std::exception& error) {
    RouteFault(entry, ApplyStage(packet.bytes), error);
  }
  // A dropped or failed packet counts as handled, so the walk ends and no later feature sees it.
  return true;
}

bool GameWindows::ApplyOwn(Host step, ByteSpan packet) {
  if (step == Host::SystemMessage && PacketKey(packet) == MessageOpcode::SystemMessage) {
    const Snapshot<SystemMessage> message = client.stores.chat.ApplySystem(packet);
    Tell(window_order::ServerMessage, "ServerMessage",
         [&](WindowFeature& feature) { feature.ServerMessage(*message); });
    return true;
  }
  // Not handled completely: the stores behind the windows need the refusal, too.
  if (step == Host::Rejection && PacketKey(packet) == CombatOpcode::ActionFailed) Reject();
  return false;
}

void GameWindows::Reject() {
  Tell(window_order::Rejected, "Rejected", [](WindowFeature& feature) { feature.Rejected(); });
  // Servers end many dialogue actions with a refusal, even if they were carried out.
  if (slot.request.End() && window != Kind::Dialogue) slot.notice = L::T("Действие отклонено сервером");
}

// ---- The frame

void GameWindows::Observe() {
  Walk(window_order::Observe, [this](Entry* entry, Host) {
    // Without an entry this can only be RequestTimeout: WayOf expands Routes, and the list names
    // no other step of the host.
    if (!entry) {
      ObserveRequestTimeout();
      return false;
    }
    Guard(*entry, "Observe", [&] {
      const Kind* kind = std::get_if<Kind>(&entry->place);
      const bool visible = kind && IsOpen(*kind);
      // Show sends a replaced window only Leaving, so a route gets its Close here when it is next
      // observed. One that waits behind a question still counts as visible.
      if (std::exchange(entry->wasVisible, visible) && !visible && entry->route) entry->feature->Close();
      entry->feature->Observe();
    });
    return false;
  });
  items->Observe(Engine::Current().frame.now);
}

std::int64_t GameWindows::ToolkitKey() {
  Entry* shown = ViewOf(window);
  key.Add(window, shown ? PlaceName(shown->place) : "", shown && slot.Pending());
  if (shown) Guard(*shown, "Key", [&] { shown->window->Key(key); });
  return key.Finish();
}

void GameWindows::BuildToolkit(ToolkitUI::Parent layer) {
  try {
    if (Entry* shown = ViewOf(window)) BuildWindow(layer, *shown);
  } catch (...) {
    // Empties the slot, so that the screen no longer asks for the window that could not be built.
    Close();
    throw;
  }
}

void GameWindows::BuildWindow(ToolkitUI::Parent layer, Entry& entry) {
  GameWindow& view = *entry.window;
  const WindowFrame frame = view.Frame();
  // A rebuild may come later than a change of the slot: the cross of a window that has left it must not close another
  // one.
  const ToolkitWindow built = slot.toolkit.Window(layer, frame.title, [this, &entry] {
    // Compares entries instead of kinds, because a prompt may stand in for the kind in the slot.
    if (ViewOf(window) == &entry) Guard(entry, "Dismiss", [&] { entry.window->Dismiss(); });
  });
  built.cross->SetName("window-close");
  built.shell->SetName(frame.name.empty() ? Concat("window-", PlaceName(entry.place)) : frame.name);
  built.shell->AddClass(frame.classes);
  built.shell->Set(style::MaxWidth, frame.maxWidth);
  if (frame.heightPercent > 0) {
    built.shell->Set(style::Height, Percent(frame.heightPercent));
    built.shell->AddClass("tall");
  }
  if (!frame.sheet.empty()) built.shell->AddSheet(Engine::Current().panels.LoadSheet(frame.sheet));
  if (frame.footer) BuildFooter(built.footer, view);
  view.Build(built);
  if (frame.footer) built.KeepStatusLine();
}

void GameWindows::BuildFooter(ToolkitUI::Parent footer, const GameWindow& view) {
  // `shown` lives in the closure and holds the last key, so the result is true once after a change
  // of slot.notice or Busy, and false until the next one.
  auto changed = [this, &view, status = ViewKey(), shown = std::int64_t(0)]() mutable {
    status.Add(slot.notice, view.Busy());
    const std::int64_t now = status.Finish();
    return std::exchange(shown, now) != now;
  };
  ToolkitUI::FooterStatus(
      footer, [&view] { return view.Notice(); }, [&view] { return view.Busy(); }, std::move(changed));
}

std::int64_t GameWindows::HudScopeKey() {
  hudKey.Add(client.stores.social.Revision());
  Tell(window_order::Hud, "HudKey", [this](WindowFeature& feature) { feature.HudKey(hudKey); });
  return hudKey.Finish();
}

void GameWindows::BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) {
  Tell(window_order::Hud, "BuildHud", [&](WindowFeature& feature) { feature.BuildHud(hud, toolbar); });
}

}  // namespace orvessa
