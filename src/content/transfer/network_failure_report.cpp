/*
 * Remembers the latest failed transfer of the process and turns it into texts that explain it to
 * the player. Record replaces the stored failure; FinalAttempt or StartProbe then starts at most
 * one check of the file server for it. RunProbe makes that request on a worker, stores the outcome
 * in the failure and sends a crash report. Verdict, Details and Text work on a copy and can be
 * called at any stage, also while the check is running. The gate guards the stored failure and the
 * settings, while the counters and the state of the game connection are atomics.
 */
#include "content/transfer/network_failure_report.h"

#include <atomic>
#include <mutex>
#include <optional>

#include "content/transfer/asset_headers.h"
#include "content/trust/release_names.h"
#include "content/trust/signed_asset_envelope.h"
#include "measure/crash_reports.h"
#include "protocol/deployment.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/reset.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int MaxCleanLength = 220;
// RunProbe writes the second value out in its text "timeout 10s", so the two have to change
// together.
constexpr double ExplainsSeconds = 600, ProbeSeconds = 10;
constexpr std::int64_t SlowMs = 3000;

using Reachability = NetworkFailureReport::Reachability;

// The first three fields are a snapshot from the start of the check; the others are filled in when
// it finishes.
struct Probe {
  Reachability network;
  int gamePing;
  bool gameAlive;
  bool done = false;
  int status = 0;  // 0 when there was no complete response, for `reason`
  std::int64_t ms = 0;
  std::string reason;
};

// Without a probe no check has started; a probe that is not done is still running. `attempts`
// stays 0 until FinalAttempt matches this failure.
struct Failure {
  NetworkFailureReport::FailedTransfer transfer;
  double at;
  UtcTicks date;
  std::string reason, detail;
  int attempts = 0;
  std::optional<Probe> probe;
};

struct State {
  std::mutex gate;
  std::shared_ptr<Failure> last;  // shared with its check, which keeps it when a newer failure replaces it
  Clock* clock = &Clock::System();
  CancelSource lifetime;
  std::function<Reachability()> network;
  std::optional<Uri> gameFolder;
  std::atomic<int> failures = 0, successes = 0, gamePing = -1;
  std::atomic<bool> gameAlive = false;

  std::optional<Failure> Last() {
    const std::lock_guard lock(gate);
    return last ? std::optional(*last) : std::nullopt;
  }
};

// The state is never destroyed, so a detached check can still use it while the process shuts down.
State& Shared() {
  static auto* state = [] {
    AddRuntimeReset([] { NetworkFailureReport::Reset(); });
    return new State;
  }();
  return *state;
}

std::string VerdictOf(const Failure& failure) {
  if (!failure.probe || !failure.probe->done) return L::T("Проверяем сервер файлов…");
  const Probe& probe = *failure.probe;
  // The order of the cases matters: a phone without a network explains the failure whatever the
  // server check gave.
  if (probe.network == Reachability::None) {
    return L::T("Причина: на телефоне нет интернета (Android сообщает, что сеть недоступна).");
  }
  // An answer after exactly 3000 ms still counts as fast; 3001 ms gives the next text.
  if (probe.status == HttpOk && probe.ms <= SlowMs) {
    return Concat(L::T("Сервер файлов сейчас работает (ответ за "), probe.ms,
                  L::T(" мс). Сбой был временным — связь прервалась во время скачивания. Нажмите «Повторить»."));
  }
  if (probe.status == HttpOk) {
    return Concat(L::T("Сервер файлов отвечает, но очень медленно ("), probe.ms,
                  L::T(" мс). Вероятно, слабая связь у игрока или перегружен сервер. Нажмите «Повторить»."));
  }
  if (probe.status > 0) {
    return Concat(L::T("Сервер файлов отвечает ошибкой "), probe.status,
                  L::T(". Проблема на сервере (orvessa-content / файлы обновления)."));
  }
  return probe.gameAlive ? L::T(
                               "Сервер файлов не отвечает, а игровой сервер на связи. Проблема на сервере файлов "
                               "(orvessa-content, порт 8182 или файрвол).")
                         : L::T(
                               "Нет связи ни с сервером файлов, ни с игровым сервером. Пропал интернет у игрока или "
                               "недоступен весь сервер.");
}

std::string ProbeOutcome(const Probe& probe) {
  if (!probe.done) return "…";
  const std::string answer = probe.status == HttpOk ? "OK"
                             : probe.status > 0     ? Concat("HTTP ", probe.status)
                                                    : Concat(L::T("нет ответа"), " (", probe.reason, ")");
  return Concat(answer, ", ", probe.ms, L::T(" мс"));
}

std::string ProbeLines(const Probe& probe) {
  const std::string network = probe.network == Reachability::None           ? L::T("нет")
                              : probe.network == Reachability::LocalNetwork ? "Wi-Fi"
                                                                            : L::T("мобильная");
  const std::string ping = probe.gamePing >= 0 ? Concat(L::T(", пинг "), probe.gamePing, L::T(" мс")) : "";
  return Concat(L::T("Сеть телефона: "), network, "\n", L::T("Игровой сервер: "),
                probe.gameAlive ? L::T("на связи") : L::T("нет связи"), ping, "\n", L::T("Проверка сервера файлов: "),
                ProbeOutcome(probe), "\n");
}

std::string DetailsOf(const Failure& failure) {
  const bool reading = failure.transfer.stage == NetworkFailureReport::Stage::Read;
  std::string text = Concat(L::T("Сбой: "), FormatTime(failure.date, "HH:mm:ss"), " · ",
                            reading ? L::T("при чтении файла") : L::T("при запросе файла"), " · ",
                            failure.transfer.elapsedMs, L::T(" мс"), "\n");
  text += Concat(L::T("Файл: "), failure.transfer.path, "\n", L::T("Ошибка: "), failure.reason);
  if (!failure.detail.empty() && failure.detail != failure.reason) text += " — " + failure.detail;
  text += "\n";
  if (failure.attempts > 0) text += Concat(L::T("Попыток: "), failure.attempts, "\n");
  // These totals cover all transfers since the last reset, not just the attempts for this file.
  text += Concat(L::T("Запросов за сеанс: удачных "), Shared().successes.load(), L::T(", сбоев "),
                 Shared().failures.load(), "\n");
  if (failure.probe) text += ProbeLines(*failure.probe);
  return text + L::T("Версия: ") + Deployment::Current().versionName;
}

// Bypasses the content transport, which would record a failed check as a new failure.
Task<> RunProbe(std::shared_ptr<Failure> failure, Uri folder, Probe probe, Clock* clock, CancelToken lifetime) {
  // The check is detached, so it owns its arguments by value. Its time is measured from here on,
  // without the wait for a worker.
  co_await ToWorker();
  const double started = clock->Now();
  CancelSource deadline(lifetime);
  deadline.CancelAfter(ProbeSeconds, *clock);
  try {
    const HttpRequest request{.uri = folder.Resolve(ReleaseFileName(GameKind)).value(),
                              .headers = {{"Accept-Encoding", "identity"}}};
    const HttpResponse response = co_await failure->transfer.network->Send(request, deadline.Token());
    co_await ReadToEnd(response.body, AssetEnvelopeJson::MaxEnvelopeBytes, deadline.Token());
    // Set only after the whole body has been read, so an answer that breaks off keeps status 0 and
    // is shown with its reason instead.
    probe.status = response.status;
  } catch (const std::exception& error) {
    probe.reason = deadline.Token().IsCancelled() ? "timeout 10s" : NetworkFailureReport::Clean(error.what());
  }

  std::unique_lock lock(Shared().gate);
  // After a Reset the result is dropped and no report is sent.
  if (lifetime.IsCancelled()) co_return;
  probe.ms = RoundTo<std::int64_t>((clock->Now() - started) * 1000);
  probe.done = true;
  failure->probe = std::move(probe);
  // Copied under the gate so that the texts and the report are made without holding it.
  const Failure checked = *failure;
  lock.unlock();
  CrashReports::Report("net-failure", VerdictOf(checked), DetailsOf(checked));
}

void StartProbeOf(std::unique_lock<std::mutex> lock) {
  State& state = Shared();
  const std::shared_ptr<Failure> failure = state.last;
  // The probe is stored before the gate is released, so a second call for the same failure returns
  // here. The lock passed in must hold the gate of the shared state.
  if (!failure || failure->probe) return;
  Reachability network = Reachability::LocalNetwork;
  // The callback runs while the gate is held, so it must not call a function here that locks it.
  // Without a callback the network counts as local.
  if (state.network) LogFailure("[NetFailure] the network is not known", [&] { network = state.network(); });
  const Probe probe{network, state.gamePing, state.gameAlive};
  failure->probe = probe;
  Clock* clock = state.clock;
  const CancelToken lifetime = state.lifetime.Token();
  // Without a game folder the check goes to the origin of the failed transfer.
  const Uri folder = state.gameFolder.value_or(failure->transfer.origin);
  lock.unlock();
  RunProbe(failure, folder, probe, clock, lifetime).Detach();
}

}  // namespace

void NetworkFailureReport::PublishGame(int ping, bool alive) {
  Shared().gamePing = ping;
  Shared().gameAlive = alive;
}

void NetworkFailureReport::WatchNetwork(std::function<Reachability()> network) {
  const std::lock_guard lock(Shared().gate);
  Shared().network = std::move(network);
}

void NetworkFailureReport::SetGameFolder(Uri folder) {
  const std::lock_guard lock(Shared().gate);
  Shared().gameFolder = std::move(folder);
}

void NetworkFailureReport::Success() { ++Shared().successes; }

void NetworkFailureReport::Record(FailedTransfer transfer, const std::exception& error) {
  State& state = Shared();
  ++state.failures;
  std::string detail = Clean(error.what());
  LogWarning("[NetFailure] ", transfer.stage == Stage::Read ? "read " : "request ", transfer.path, " ",
             transfer.elapsedMs, "ms ", detail);
  transfer.path = Clean(transfer.path);
  const std::lock_guard lock(state.gate);
  // A new object starts without attempts or probe, so it can be checked in its turn. A check that
  // is still running writes to the older object it holds.
  state.last = std::make_shared<Failure>(
      Failure{std::move(transfer), state.clock->Now(), state.clock->Utc(), FailureReason(error), std::move(detail)});
}

void NetworkFailureReport::FinalAttempt(std::string_view path, int attempts) {
  const std::string given = Clean(path);
  State& state = Shared();
  std::unique_lock lock(state.gate);
  // An empty text has to be excluded, because every string ends with it.
  if (given.empty() || !state.last) return;
  // The transport records the complete path of a request, while callers know only a part of it, or put a word before
  // it.
  const std::string& recorded = state.last->transfer.path;
  // "a/b.bin" matches a recorded "/files/a/b.bin", and so does "archive /files/a/b.bin". Without a
  // match the stored failure belongs to another transfer and is left alone.
  if (recorded.empty() || !(recorded.ends_with(given) || given.ends_with(recorded))) return;
  state.last->attempts = attempts;
  StartProbeOf(std::move(lock));
}

void NetworkFailureReport::StartProbe() { StartProbeOf(std::unique_lock(Shared().gate)); }

bool NetworkFailureReport::Explains(std::string_view message) {
  State& state = Shared();
  const std::lock_guard lock(state.gate);
  if (!state.last || state.clock->Now() - state.last->at > ExplainsSeconds) return false;
  // The messages of AssetHttpTransport are recognised by these words, the first two with exact
  // case. A new message there needs one of them to be explained.
  return message.find("HTTPS") != message.npos || message.find("Asset") != message.npos ||
         FindNoCase(message, "transfer") != message.npos || FindNoCase(message, "response status") != message.npos;
}

std::string NetworkFailureReport::Verdict() {
  const auto failure = Shared().Last();
  return failure ? VerdictOf(*failure) : "";
}

std::string NetworkFailureReport::Details() {
  const auto failure = Shared().Last();
  return failure ? DetailsOf(*failure) : "";
}

std::string NetworkFailureReport::Text() {
  // One copy serves both parts, so the verdict and the details describe the same failure even if a
  // new one is recorded meanwhile.
  const auto failure = Shared().Last();
  return failure ? VerdictOf(*failure) + "\n" + DetailsOf(*failure) : "";
}

std::string NetworkFailureReport::Counts() {
  return Concat("ok ", Shared().successes.load(), ", failed ", Shared().failures.load());
}

std::string NetworkFailureReport::Clean(std::string_view text) {
  const std::string wellFormed = DecodeUtf8Lossy(AsBytes(text));
  // The limit counts UTF-16 units. Control characters become spaces before the trim, so a line
  // break at the end disappears and one in the middle leaves a single line.
  std::u16string units = ToUtf16(Cut16(wellFormed, MaxCleanLength));
  for (char16_t& unit : units) {
    if (IsControl(unit)) unit = u' ';
  }
  return std::string(Trim(FromUtf16(units)));
}

// Names the innermost error, because the outer one is often just a wrapper such as HttpError.
std::string NetworkFailureReport::FailureReason(const std::exception& error) { return ErrorName(RootCause(error)); }

void NetworkFailureReport::Reset(Clock& clock) {
  State& state = Shared();
  std::unique_lock lock(state.gate);
  // Checks started from now on get a fresh token, while the old source still reaches those that
  // are running. The clock is kept by address and has to outlive its use here.
  CancelSource ended = std::exchange(state.lifetime, CancelSource());
  state.last.reset();
  state.gameFolder.reset();
  state.clock = &clock;
  state.failures = state.successes = 0;
  // WatchNetwork locks the gate itself and would deadlock if it were still held.
  lock.unlock();
  PublishGame(-1, false);
  WatchNetwork({});
  // Cancelled with the gate free, because a check that ends takes it too.
  ended.Cancel();
}

}  // namespace orvessa
