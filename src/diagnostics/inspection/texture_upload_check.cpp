/*
 * Runs the ETC2 check, one at a time, and turns its proof or its exception into a status line.
 */
#include "diagnostics/inspection/texture_upload_check.h"

#include "protocol/localization.h"
#include "runtime/action.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

std::string Outcome(const ETC2DeviceCheck::Proof& proof) {
  if (proof.status == "passed")
    return Concat(L::T("Загрузка ETC2 проверена · "), proof.comparisons, L::T(" сравнений"));
  // Failures do not pass through here; CheckTextureUpload words them itself.
  return proof.status == "unsupported" ? L::T("Это устройство не поддерживает ETC2")
                                       : L::T("Для проверки недоступен графический формат");
}

}  // namespace

Task<> TextureUploadCheck::CheckTextureUpload() {
  if (busy) co_return;
  const HostOperation operation(host);
  busy = true;
  // Clears `busy` on every way out, cancellation included.
  const AtExit ending([this] { busy = false; });
  proof.reset();
  status = L::T("Проверка загрузки текстур…");
  try {
    proof = co_await ETC2DeviceCheck::Run(packagedRoot, host.lifetime.Token());
    status = Outcome(*proof);
  } catch (const CancelledError&) {
    // Cancelled because the host is ending.
  } catch (const std::exception& error) {
    // `scope` carries the error text here.
    proof = {.status = "failed", .scope = error.what()};
    status = Concat("Ошибка проверки текстур: ", error.what());  // untranslated
    LogException("[Inspection] The texture check failed", error);
  }
}

}  // namespace orvessa
