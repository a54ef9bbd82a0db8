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

// Connects the voice chat with the game: requests a binding from the game server, keeps a transport open while the
// player is in the world and uses the app, sets the server's routes to the player's choice, and passes on the speech.
// Main thread.
class VoiceChat final : public MainTasks {
 public:
  static constexpr double VoiceSyncFirst = 5, VoiceSyncLongest = 60, ReconnectSeconds = 5, NoticeSeconds = 5;
  static constexpr double RouteSyncSeconds = 1.5;
  static constexpr int MostRouteTries = 8;

  VoiceChat(Engine& engine, ClientState& client);
  ~VoiceChat();

  void UpdateVoiceChat();
  // False while another app or window is in front.
  bool IsAttended() const;
  bool ApplyVoicePacket(ByteSpan packet);
  // Closes the microphone and the transport. The binding is kept, so the voice chat resumes by itself.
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
  // Empty once the notice has expired.
  std::string_view Notice() const;

  // ---- For the settings
  std::optional<VoiceControl> Control() const { return Status().control; }
  const std::optional<VoiceBinding>& Binding() const { return login.binding; }
  bool VoiceReady() const { return Connected() && !login.commandPending; }
  std::string VoiceStatus() const;
  // "tx_on", "tx_off", "listen_on", "listen_off", "radius_down", "radius_up", "volume_down" or "volume_up".
  void ChangeVoice(std::string action);
  void VoicePreferencesChanged();

  // While this is unset or returns nullopt, the server from the built-in resource "VoiceChat" is used.
  std::function<std::optional<VoiceEndpoint>()> otherEndpoint;

 private:
  // State of one stay in the world.
  struct Login {
    std::weak_ptr<GameSession> owner;
    std::optional<VoiceBinding> binding;
    double nextSync = 0, syncInterval = VoiceSyncFirst, reconnectAt = 0;
    bool commandPending = false;
    std::string notice;
    double noticeUntil = 0;
    bool unreachable = false;  // the notice says that there is no connection
    double routeSyncAt = 0;
    std::array<double, 4> toggleShowsAt{};  // by route: an earlier control frame may not show its toggle yet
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
