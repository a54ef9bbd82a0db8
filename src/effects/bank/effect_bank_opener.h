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

// Opens the effect bank in the background and publishes it to the files. After a failure it waits longer and longer;
// meanwhile the game is played without effects.
class EffectBankOpener final : public MainTasks {
 public:
  static constexpr double EffectPrefetchDelay = 45;

  EffectBankOpener(EffectFiles& files, Clock& clock, FilePath dataFolder);
  ~EffectBankOpener() { DisposeEffectBank(); }

  // Once a frame. `network` may be null.
  void RequestEffectBank(const ReleaseSource& source, const std::shared_ptr<HttpTransport>& network);
  // Afterwards it is as new.
  void DisposeEffectBank();

  // Null until it is open.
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
