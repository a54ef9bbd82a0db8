/*
 * Turns update reports into the status line and the player's notice; the revision rises with each
 * notice, even if its text is unchanged.
 */
#include "host/host_state.h"

#include "content/byte_sizes.h"
#include "protocol/localization.h"

namespace orvessa {

void ReportGameContent(HostState& host, GameUpdateProgress progress) {
  if (host.lifetime.IsCancelled()) return;
  host.status = progress.detail;
  if (progress.stage == GameUpdateStage::Downloading && progress.ByteTotalKnown()) {
    host.status +=
        L::F(" · {0:0.0} / {1:0.0} МБ", double(progress.readyBytes) / Mebibyte, double(progress.totalBytes) / Mebibyte);
  }
  // Moved last, since the status text above still reads its fields.
  host.gameContentProgress = std::move(progress);
  SetGameContentNotice(host, host.status);
}

void SetGameContentNotice(HostState& host, std::string notice) {
  host.gameContentNotice = std::move(notice);
  ++host.gameContentRevision;
}

}  // namespace orvessa
