/*
 * Starts opening the bank when a frame asks for it, and hands its Read function to EffectFiles
 * once it is open. The `requested` flag keeps it to one attempt at a time and stays set after
 * success; a failure clears it and leaves the growing pause to decide when the next frame may try
 * again.
 */
#include "effects/bank/effect_bank_opener.h"

#include "content/release/side_release.h"
#include "effects/bank/effect_bank.h"
#include "host/host_configuration.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr double TransferTimeoutSeconds = 120;

}  // namespace

EffectBankOpener::EffectBankOpener(EffectFiles& files, Clock& clock, FilePath dataFolder)
    : files(files), clock(clock), dataFolder(std::move(dataFolder)) {}

void EffectBankOpener::RequestEffectBank(const ReleaseSource& source, const std::shared_ptr<HttpTransport>& network) {
  if (!requested && pause.IsOver(clock.Now())) OpenEffectBank(source, network).Detach();
}

Task<> EffectBankOpener::OpenEffectBank(ReleaseSource source, std::shared_ptr<HttpTransport> network) {
  // Set before the await, so that the following frames do not start a second attempt while this
  // one runs.
  requested = true;
  const SideReleaseOptions options{.kind = "effects",
                                   .origin = source.origin,
                                   .key = source.key,
                                   .cacheRoot = dataFolder / "EffectsCache",
                                   .stateRoot = dataFolder / "EffectsReleaseState",
                                   .network = network,
                                   .transferTimeout = TransferTimeoutSeconds};
  try {
    bank = co_await EffectBank::Open(options, &clock, lifetime.Token());
  } catch (const std::exception& error) {
    const double delay = pause.Begin(clock.Now());
    LogWarning("VEZerovuv bank unavailable (attempt ", Failures(), ", retry in ", delay, " s): ", error.what());
    requested = false;
    co_return;
  }
  LogInfo("VEZerovuv bank ", bank->Source(), " · ", bank->FileCount(), " files in ", bank->PackCount(), " packs");
  // The bound function holds a shared pointer, so the bank lives as long as the reader does, even
  // after `bank` is cleared.
  files.SetReader(std::bind_front(&EffectBank::Read, bank));
  bank->PrefetchAll(EffectPrefetchDelay).Detach();
}

void EffectBankOpener::DisposeEffectBank() {
  StopTasks();
  // Cancels the old source and leaves a fresh one, without which a later opening would be
  // cancelled from the start.
  std::exchange(lifetime, {}).Cancel();
  files.Reset();
  if (bank) std::exchange(bank, nullptr)->Dispose();
  requested = false;
  pause = {};
}

}  // namespace orvessa
