#pragma once

#include <optional>
#include <variant>

#include "measure/base.h"
#include "runtime/crypto.h"

namespace orvessa {

// The game server's permission to use the voice server. It arrives hidden in a page, and is kept in memory only.
struct VoiceBinding {
  std::int32_t playerId = 0;
  Hash256 ticket{};  // signs all frames, in both directions
  bool transmit = false, listen = false;

  // Returns nullopt unless the packet is a page with a binding for this player. Throws DataError for a damaged page.
  static std::optional<VoiceBinding> TryRead(ByteSpan packet, std::int32_t ownPlayerId);
  bool SameLogin(const VoiceBinding& other) const { return playerId == other.playerId && ticket == other.ticket; }
};

// What the voice server currently allows this client.
struct VoiceControl {
  bool transmit = false, listen = false;
  int routes = 0;  // the bits of VoiceChatPreferences
  int volume = 0;  // per cent
  int radius = 0;  // in the server's units

  bool operator==(const VoiceControl&) const = default;
};

struct VoiceMedia {
  std::int32_t speaker = 0;
  Bytes coded;
};

// The datagrams between client and voice server: numbered and signed, not encrypted.
struct VoiceProtocol {
  static constexpr int SampleRate = 8000, FrameSamples = 160, MaximumMedia = 512, Port = 7788;

  enum class Type : Byte { Hello = 1, Audio = 2, Control = 3, TalkState = 4 };
  using ServerFrame = std::variant<VoiceControl, VoiceMedia>;

  // Throws ArgumentError for a frame that no client may send.
  static Bytes Encode(const VoiceBinding& binding, Type type, std::int64_t sequence, ByteSpan payload);
  // Returns nullopt for a frame that is malformed, forged or not newer than `lastSequence`. Only a valid frame advances
  // `lastSequence`.
  static std::optional<ServerFrame> TryDecode(ByteSpan data, const Hash256& key, std::int64_t& lastSequence);
};

}  // namespace orvessa
