#pragma once

#include "content/release/growing_pause.h"
#include "effects/bank/effect_files.h"
#include "runtime/files.h"

namespace runtime {
class HttpTransport;
}

namespace orvessa {

class EffectBank;
struct ReleaseSource;

// Opens the effect bank in the background and makes it available to EffectFiles. Failures are retried after growing
// pauses, while the game runs without effects.
class EffectBankOpener final : public MainTasks {
 public:
  static constexpr double EffectPrefetchDelay = 45;

  EffectBankOpener(EffectFiles& files, Clock& clock, FilePath dataFolder);
  ~EffectBankOpener() { DisposeEffectBank(); }

  // Once a frame. `network` may be null.
  void RequestEffectBank(const ReleaseSource& source, const std::shared_ptr<HttpTransport>& network);
  // Resets this object to its initial state.
  void DisposeEffectBank();

  // Returns null until the bank is open.
  const EffectBank* Bank() const { return bank.get(); }
  int Failures() const { return pause.Failures(); }

 private:
  Task<> OpenEffectBank(ReleaseSource source, std::shared_ptr<HttpTransport> network);

  EffectFiles& files;
  Clock& clock;
  const FilePath dataFolder;
  CancelSource lifetime;
  std::shared_ptr<EffectBank> bank;
  bool requested = false;
  GrowingPause pause;
};

}  // namespace orvessa
