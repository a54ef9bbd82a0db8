#pragma once

#include <optional>
#include <variant>

#include "measure/base.h"
#include "runtime/crypto.h"

namespace orvessa {

// The game server's leave to use the voice server. It comes hidden in a page, and is kept in memory only.
struct VoiceBinding {
  std::int32_t playerId = 0;
  Hash256 ticket{};  // the key of all frames, both ways
  bool transmit = false, listen = false;

  // None for any packet but a page with a binding for that player. DataError for a page that is damaged.
  static std::optional<VoiceBinding> TryRead(ByteSpan packet, std::int32_t ownPlayerId);
  bool SameLogin(const VoiceBinding& other) const { return playerId == other.playerId && ticket == other.ticket; }
};

// What the voice server allows this client at present.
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

  // ArgumentError for what no client may send.
  static Bytes Encode(const VoiceBinding& binding, Type type, std::int64_t sequence, ByteSpan payload);
  // None for a frame that is malformed, forged or not newer than `lastSequence`, which only a good one moves on.
  static std::optional<ServerFrame> TryDecode(ByteSpan data, const Hash256& key, std::int64_t& lastSequence);
};

}  // namespace orvessa
