#pragma once

#include <optional>
#include <string>
#include <vector>

namespace orvessa {

struct ChatMessage;

enum class ChatSoundKind { Whisper, Party, Clan, Alliance };

// Chimes for new lines in the chat. Each kind of line has its own switch, sound and volume. The sounds are synthesized,
// so they need no bank, and of the other volumes only the master volume applies. Process-wide, main thread.
class ChatSounds {
 public:
  static constexpr int KindCount = 4, SoundCount = 6;
  static constexpr double CooldownSeconds = 1.5, StaleSeconds = 5;

  static bool Enabled(ChatSoundKind kind);
  static int Sound(ChatSoundKind kind);
  static float Volume(ChatSoundKind kind);
  // A `level` that is not a finite number leaves the volume unchanged.
  static void Set(ChatSoundKind kind, bool on, int choice, float level);
  static void RestoreDefaults();

  static std::string Key(ChatSoundKind kind);
  static std::string Label(ChatSoundKind kind);
  static std::vector<std::string> SoundNames();
  static std::optional<ChatSoundKind> KindOf(int channel);

  // Returns whether a sound was played for the line.
  static bool Observe(const ChatMessage& message, int selfId, double packetAgeSeconds);
  // Plays the sound even if its kind is switched off.
  static void Preview(ChatSoundKind kind) { Play(Sound(kind), Volume(kind)); }
  static void Play(int choice, float level);
};

}  // namespace orvessa
