#pragma once

#include <list>
#include <map>

#include "effects/bank/effect_files.h"
#include "engine/render/material.h"
#include "settings/base.h"

namespace orvessa {

class TextureBank;

// Textures and materials for emitters. Each texture is loaded once, from the game's texture bank or, if that does not
// contain it, from the effect files. Unused ones are kept for a while.
class EffectTextures final : public MainTasks {
 public:
  static constexpr int IdleRetained = 160, LargestSide = 4096;
  static constexpr double RetrySeconds = 10;

  EffectTextures(const EffectFiles& files, Clock& clock);
  ~EffectTextures();

  // `bank` may be null. Failed textures are tried again.
  void UseBank(std::shared_ptr<TextureBank> bank);
  // Starts loading a texture if the bank contains it.
  void Warm(const std::string& path);

  // Returns a texture, which stays loaded until Release. Null when it is not available now; Pending tells whether to
  // ask again.
  Texture* Acquire(const std::string& path);
  bool Pending(const std::string& path) const;
  // Returns the material for an acquired texture.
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
    double retryAt = 0;  // for an unreadable texture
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
  std::map<std::string, Entry> entries;  // an entry that is loading is removed only by its own load
  std::list<std::string> idle;           // the oldest first
  std::optional<std::map<std::string, std::string, std::less<>>> bankIds;
  std::shared_ptr<TextureBank> bank;
  CancelSource bankLoads;
  Subscription memoryPressure;
};

}  // namespace orvessa
