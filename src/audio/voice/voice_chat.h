#pragma once

#include <array>
#include <functional>

#include "audio/voice/voice_chat_audio.h"
#include "runtime/task.h"

namespace orvessa {

class GameSession;
struct ClientState;

struct VoiceEndpoint {
  std::string host;  // blank: that of the game server
  std::int32_t port = VoiceProtocol::Port;
};

// Ties the voice chat to the game: asks the game server for a binding, keeps a transport open while the player is in
// the world and attends to the app, keeps the server's routes as the player has chosen, and moves the speech. Main
// thread.
class VoiceChat final : public MainTasks {
 public:
  static constexpr double VoiceSyncFirst = 5, VoiceSyncLongest = 60, ReconnectSeconds = 5, NoticeSeconds = 5;
  static constexpr double RouteSyncSeconds = 1.5;
  static constexpr int MostRouteTries = 8;

  VoiceChat(Engine& engine, ClientState& client);
  ~VoiceChat();

  void UpdateVoiceChat();
  // On a phone another app takes the player away, and may want the microphone. On a PC he hears and talks on while he
  // uses another window.
  bool IsAttended() const;
  bool ApplyVoicePacket(ByteSpan packet);
  // Closes microphone and transport. The binding stays, so the voice comes back by itself.
  void SuspendVoiceChat();
  void ResetVoiceChat();

  // ---- For the button and the nameplates
  // The microphone opens in the next update, if the server still allows it then.
  void RequestVoiceTransmission() { requested = true; }
  void StopVoiceTransmission();
  bool Requested() const { return requested; }
  bool Recording() const { return audio.Recording(); }
  bool Connected() const { return Status().connected; }
  bool MayTransmit() const { return Status().MayTransmit() && login.binding->transmit; }
  bool Audible(std::int32_t playerId) const { return audio.Audible(playerId); }
  void VoiceNotice(std::string text);
  // Empty once its time is over.
  std::string_view Notice() const;

  // ---- For the settings
  std::optional<VoiceControl> Control() const { return Status().control; }
  const std::optional<VoiceBinding>& Binding() const { return login.binding; }
  bool VoiceReady() const { return Connected() && !login.commandPending; }
  std::string VoiceStatus() const;
  // "tx_on", "tx_off", "listen_on", "listen_off", "radius_down", "radius_up", "volume_down" or "volume_up".
  void ChangeVoice(std::string action);
  void VoicePreferencesChanged();

  // Unset or none: the server of the built-in resource "VoiceChat".
  std::function<std::optional<VoiceEndpoint>()> otherEndpoint;

 private:
  // All that belongs to one stay in the world.
  struct Login {
    std::weak_ptr<GameSession> owner;
    std::optional<VoiceBinding> binding;
    double nextSync = 0, syncInterval = VoiceSyncFirst, reconnectAt = 0;
    bool commandPending = false;
    std::string notice;
    double noticeUntil = 0;
    double routeSyncAt = 0;
    std::array<double, 4> toggleShowsAt{};  // for each route: a control frame before this may predate its toggle
    int routeSyncTries = 0;
  };

  VoiceTransport::Status Status() const { return transport ? transport->Current() : VoiceTransport::Status(); }
  void FollowSession();
  void AskForBinding();
  void Connect();
  void SyncVoiceRoutes(const VoiceTransport::Status& status);
  void Speak();
  void Listen(const VoiceTransport::Status& status);
  Task<bool> VoiceCommand(std::string_view action);
  Task<> SendChange(std::string action);

  Engine& engine;
  ClientState& client;
  const VoiceEndpoint builtInEndpoint;
  Login login;
  std::optional<VoiceTransport> transport;
  VoiceChatAudio audio;
  bool requested = false;
};

}  // namespace orvessa
