#pragma once

#include <list>
#include <map>

#include "effects/bank/effect_files.h"
#include "engine/render/material.h"
#include "settings/base.h"

namespace orvessa {

class TextureBank;

// The textures and materials that emitters draw with. Each is loaded once: from the game's texture bank if that has
// it, and else from the effect files. Those that nobody holds stay for a while.
class EffectTextures final : public MainTasks {
 public:
  static constexpr int IdleRetained = 160, LargestSide = 4096;
  static constexpr double RetrySeconds = 10;

  EffectTextures(const EffectFiles& files, Clock& clock);
  ~EffectTextures();

  // May be null. What has failed gets another chance.
  void UseBank(std::shared_ptr<TextureBank> bank);
  // Starts to load one that the bank has.
  void Warm(const std::string& path);

  // Held until Release. Null: not now; Pending says whether to ask again.
  Texture* Acquire(const std::string& path);
  bool Pending(const std::string& path) const;
  // Of a texture that is held.
  Material* MaterialOf(const std::string& path, Shader& shader, int drawStyle);
  void Release(const std::string& path);
  void TrimIdle(int keep);

  int Loaded() const { return int(entries.size()); }
  int Idle() const { return int(idle.size()); }

 private:
  enum class State { Loading, Loaded, NotInBank, Unreadable, Missing };
  struct Entry {
    State state = State::Loading;
    bool fromBank = false;
    int references = 0;
    double retryAt = 0;  // of one that is unreadable
    Owned<Texture> texture{};
    std::map<std::pair<ObjectId, int>, Owned<Material>> materials{};
  };

  const std::map<std::string, std::string, std::less<>>& BankIds();
  bool StartBankLoad(const std::string& path);
  Task<> LoadFromBank(std::string path, std::string id);
  Task<> LoadFromFiles(std::string path);
  void Arrive(const std::string& path, Owned<Texture> texture, State otherwise);
  void Park(const std::string& path);

  const EffectFiles& files;
  Clock& clock;
  std::map<std::string, Entry> entries;  // one that is loading is never removed by others
  std::list<std::string> idle;           // the oldest first
  std::optional<std::map<std::string, std::string, std::less<>>> bankIds;
  std::shared_ptr<TextureBank> bank;
  CancelSource bankLoads;
  Subscription memoryPressure;
};

}  // namespace orvessa
