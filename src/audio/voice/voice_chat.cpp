/*
 * Advances the voice chat by one step per update: it asks for a binding, opens a transport,
 * matches the routes, and then sends and plays speech. Each stage returns early until the one
 * before it is done. The binding arrives separately through ApplyVoicePacket, and commands leave
 * as chat messages. What belongs to one stay in the world is kept in `login`, which is replaced as
 * a whole when the session changes.
 */
#include "audio/voice/voice_chat.h"

#include <bit>

#include "engine/audio/audio.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/json.h"
#include "runtime/resources.h"
#include "session/client_state.h"
#include "session/senders/message_senders.h"
#include "settings/sound/voice_chat_preferences.h"
#include "state/messages/chat.h"

namespace orvessa {

void Fields(auto& json, VoiceEndpoint& endpoint) {
  json("host", endpoint.host);
  json("port", endpoint.port);
}

namespace {

// SyncVoiceRoutes uses a bit's number as index here and in `toggleShowsAt`, so the order is fixed,
// and only bits 0 to 3 may be set in the masks.
constexpr std::string_view RouteToggles[] = {"toggle_party", "toggle_clan", "toggle_near",
                                             "toggle_alliance"};  // by bit of the route
constexpr int MostFramesPerUpdate = 24, FramesPerSecond = VoiceProtocol::SampleRate / VoiceProtocol::FrameSamples;

std::string UnreachableText() { return L::T("Голосовое соединение недоступно"); }

// On an error the default endpoint is returned; its blank host makes Connect use the host of the
// session.
VoiceEndpoint ReadEndpoint() {
  try {
    return FromJson<VoiceEndpoint>(ReadTextResource("VoiceChat").value_or("{}"));
  } catch (const Error& error) {
    LogWarning("[OVVoice] endpoint unusable: ", error.Message());
    return {};
  }
}

}  // namespace

VoiceChat::VoiceChat(Engine& engine, ClientState& client)
    : engine(engine), client(client), builtInEndpoint(ReadEndpoint()), audio(engine, client.clock) {}

// SendChange writes to `login` after its wait, so no task may outlive this object.
VoiceChat::~VoiceChat() { StopTasks(); }

void VoiceChat::UpdateVoiceChat() {
  if (client.Stage() != SessionStage::InWorld || client.stores.world.PlayerId() < 1) {
    // Resets only if something is left of a stay, not in every update outside the world.
    if (!login.owner.expired() || login.binding) ResetVoiceChat();
    return;
  }
  FollowSession();
  if (!IsAttended() || client.preparingWorld || !VoiceChatPreferences::enabled()) return SuspendVoiceChat();
  if (!login.binding) return AskForBinding();
  if (!transport) Connect();
  if (!transport) return;

  const VoiceTransport::Status status = transport->Current();
  if (status.failed) {
    // Shown only once: the attempts that follow every few seconds would keep it on the screen permanently.
    if (!login.unreachable) VoiceNotice(UnreachableText());
    // Must follow VoiceNotice, which clears this flag.
    login.unreachable = true;
    return SuspendVoiceChat();
  }
  if (status.connected && login.unreachable) VoiceNotice("");
  // This also withdraws the request to speak, so Speak is not reached below without permission,
  // and the player has to ask again.
  if (!status.MayTransmit() || !login.binding->transmit) StopVoiceTransmission();
  if (status.connected) SyncVoiceRoutes(status);
  try {
    if (requested) Speak();
    Listen(status);
  } catch (const Error& error) {
    LogWarning("[OVVoice] audio unavailable: ", error.Message());
    SuspendVoiceChat();
    login.reconnectAt = client.clock.Now() + ReconnectSeconds;
    VoiceNotice(L::T("Не удалось открыть аудиочат. Проверьте микрофон и разрешение приложения."));
  }
}

bool VoiceChat::IsAttended() const { return !client.applicationPaused && engine.HasFocus(); }

void VoiceChat::FollowSession() {
  if (login.owner.lock() == client.session) return;
  ResetVoiceChat();
  login.owner = client.session;
}

// Asks at once, then after 5, 10, 20, 40 and 60 s, and every 60 s from there on, until a binding
// arrives.
void VoiceChat::AskForBinding() {
  if (client.clock.Now() < login.nextSync) return;
  login.nextSync = client.clock.Now() + login.syncInterval;
  login.syncInterval = std::min(VoiceSyncLongest, 2 * login.syncInterval);
  VoiceCommand("native_sync").Ignore();
}

void VoiceChat::Connect() {
  if (client.clock.Now() < login.reconnectAt) return;
  VoiceEndpoint endpoint = (otherEndpoint ? otherEndpoint() : std::nullopt).value_or(builtInEndpoint);
  // Only the host is replaced; the port remains that of the chosen endpoint.
  if (IsBlank(endpoint.host)) endpoint.host = client.session->VoiceHost();
  if (endpoint.host.empty()) return;
  transport.emplace(endpoint.host, endpoint.port, *login.binding, client.clock);
  // Counts from the opening, so a transport that fails is replaced 5 s after its start at the
  // earliest.
  login.reconnectAt = client.clock.Now() + ReconnectSeconds;
}

// The server can only toggle a route. So one toggle is sent at a time, and repeated only when it has clearly been lost,
// since a second one would undo the first.
void VoiceChat::SyncVoiceRoutes(const VoiceTransport::Status& status) {
  const unsigned wanted = VoiceChatPreferences::Routes(), active = status.control->routes;
  if (wanted == active) login.routeSyncTries = 0;
  const double now = client.clock.Now();
  // The tries are counted over all routes together. After 8 toggles without a match this gives up
  // until the routes match or the login is reset.
  if (wanted == active || login.commandPending || now < login.routeSyncAt || login.routeSyncTries >= MostRouteTries)
    return;
  // Missing routes are switched on before surplus ones are switched off. With 0101 wanted and 0010
  // active, bit 0 is toggled first, then bit 2, and bit 1 last.
  const unsigned missing = wanted & ~active;
  const int route = std::countr_zero(missing != 0 ? missing : active & ~wanted);
  // A control frame from before this time may still show the state before the last toggle, and
  // acting on it would undo that toggle.
  if (status.controlAt < login.toggleShowsAt[route]) return;
  login.routeSyncAt = login.toggleShowsAt[route] = now + RouteSyncSeconds;
  ++login.routeSyncTries;
  VoiceCommand(RouteToggles[route]).Ignore();
}

void VoiceChat::Speak() {
  audio.StartMicrophone();
  transport->Talk(true);
  audio.Capture(*transport);
}

void VoiceChat::Listen(const VoiceTransport::Status& status) {
  const bool mayListen = status.MayListen() && login.binding->listen;
  // The player's and the server's volume multiply: 0.5 and 80 give 0.4.
  const float volume = mayListen ? VoiceChatPreferences::volume() * float(status.control->volume) / 100 : 0;
  if (volume <= 0 || engine.audio.volume <= 0 || engine.audio.paused) {
    // Speech that arrives while nothing can be heard is thrown away, or it would be played late
    // once the sound returns.
    transport->DiscardAudio();
    return audio.Silence();
  }
  // Bounds the decoding work of one update; the remaining frames wait for the next.
  for (int taken = 0; taken < MostFramesPerUpdate; ++taken) {
    const std::optional<VoiceTransport::Frame> frame = transport->TryReceive();
    if (!frame) break;
    if (frame->speaker != login.binding->playerId) audio.Receive(*frame, volume);
  }
  audio.Tick(volume);
}

bool VoiceChat::ApplyVoicePacket(ByteSpan packet) {
  const std::optional<VoiceBinding> binding = VoiceBinding::TryRead(packet, client.stores.world.PlayerId());
  if (!binding) return false;
  // Must come before the binding is stored: a change of session found later would reset the login
  // and lose it.
  FollowSession();
  // A binding for the same login only updates the permissions and keeps the transport. A different
  // one closes it and allows an immediate reconnection.
  if (!login.binding || !login.binding->SameLogin(*binding)) {
    SuspendVoiceChat();
    login.reconnectAt = 0;
  }
  login.binding = binding;
  login.commandPending = false;
  if (!binding->transmit) StopVoiceTransmission();
  if (!binding->listen) audio.Silence();
  return true;
}

void VoiceChat::StopVoiceTransmission() {
  requested = false;
  if (transport) transport->Talk(false);
  audio.StopMicrophone();
}

// The transport is told that the talk has ended before it is destroyed.
void VoiceChat::SuspendVoiceChat() {
  StopVoiceTransmission();
  transport.reset();
  audio.Silence();
}

void VoiceChat::ResetVoiceChat() {
  // A SendChange from the former stay must not write to the new login.
  StopTasks();
  SuspendVoiceChat();
  login = {};
}

void VoiceChat::VoiceNotice(std::string text) {
  login.notice = std::move(text);
  login.noticeUntil = client.clock.Now() + NoticeSeconds;
  login.unreachable = false;
}

// The view points into `login` and holds until the next notice or reset.
std::string_view VoiceChat::Notice() const {
  return client.clock.Now() < login.noticeUntil ? login.notice : std::string_view();
}

std::string VoiceChat::VoiceStatus() const {
  const VoiceTransport::Status status = Status();
  if (!VoiceChatPreferences::enabled()) return L::T("Аудиочат выключен");
  if (status.connected) return L::F("Подключено · принято голоса: {0} с", status.audioFrames / FramesPerSecond);
  return login.unreachable ? UnreachableText() : L::T("Подключение к голосовому серверу…");
}

void VoiceChat::ChangeVoice(std::string action) {
  StopVoiceTransmission();
  if (client.Stage() == SessionStage::InWorld) SendChange(std::move(action)).Detach();
}

// Without a binding, the next update asks for one at once instead of waiting out a long interval.
void VoiceChat::VoicePreferencesChanged() {
  StopVoiceTransmission();
  login.nextSync = 0;
  login.syncInterval = VoiceSyncFirst;
  if (!VoiceChatPreferences::enabled()) SuspendVoiceChat();
}

Task<bool> VoiceChat::VoiceCommand(std::string_view action) {
  return senders::Say(*client.session, Concat(".voice ", action), ChatChannel::Say);
}

Task<> VoiceChat::SendChange(std::string action) {
  // Holds back the route toggles, which must not mix with this command. An accepted binding also
  // ends the wait.
  login.commandPending = true;
  bool sent = false;
  try {
    sent = co_await VoiceCommand(action);
  } catch (const Error& error) {
    LogWarning("[OVVoice] command failed: ", error.Message());
  }
  if (!sent) VoiceNotice(L::T("Не удалось изменить настройки аудиочата"));
  login.commandPending = false;
}

}  // namespace orvessa
