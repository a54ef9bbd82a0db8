#pragma once

#include "audio/bank/audio_bank.h"

namespace orvessa {

// Keeps short sounds decoded, so that a step or a click starts within its frame. An entry counts with its full size as
// soon as its decoding starts. Main thread.
class GameAudioClipCache final : public MainTasks {
  struct Entry;

 public:
  static constexpr std::int64_t MaximumClipBytes = 2 * Mebibyte;
  static constexpr double DecodeSeconds = 120;

  // Prevents the eviction of a clip for as long as it exists. Must not outlive the cache.
  class Lease {
   public:
    Lease() = default;
    Lease(Lease&&) noexcept = default;
    Lease& operator=(Lease other) noexcept;
    ~Lease();

    explicit operator bool() const { return entry != nullptr; }
    AudioClip* Clip() const;

   private:
    friend GameAudioClipCache;
    Lease(GameAudioClipCache& cache, std::shared_ptr<Entry> entry);

    GameAudioClipCache* cache = nullptr;
    std::shared_ptr<Entry> entry;
  };

  GameAudioClipCache(std::shared_ptr<AudioBank> bank, int systemMemoryMegabytes, Clock& clock);
  ~GameAudioClipCache();

  // Returns an empty lease unless the clip is already decoded. Never starts a decoding.
  Lease TryPin(std::string_view id);
  // Requests for the same file share its decoding, so `token` does not cancel it. Throws InvalidOperationError for a
  // file that is too long, and if all clips that would have to make room are in use.
  Task<Lease> Acquire(AudioBank::Track file, CancelToken token);
  void TrimIdle();
  void CancelPending();

 private:
  struct Budget {
    std::size_t clips;
    std::int64_t bytes;
  };

  static Budget BudgetFor(int systemMemoryMegabytes);
  std::shared_ptr<Entry> Reserve(const AudioBankFile& file);
  Task<> Load(Entry* entry);
  bool EvictOne();
  void Remove(const Entry& entry);

  const std::shared_ptr<AudioBank> bank;
  const Budget budget;
  Clock& clock;
  std::unordered_map<std::string, std::shared_ptr<Entry>, HashNoCase, EqualNoCase> entries;
  std::int64_t reserved = 0, touches = 0;
};

}  // namespace orvessa
