/*
 * Controls the device's screen recorder and estimates the size and bit rate of its video. Start
 * leads to Launch, either directly or after asking for the microphone, and Launch subscribes to
 * the application's events before it starts the recorder. Poll copies the recorder's state into
 * `cached` and limits how often the recorder is asked. Launch, Stop and Acknowledge get round that
 * limit, so that their effect is seen without delay.
 */
#include "diagnostics/video/screen_recording.h"

#include <algorithm>
#include <cmath>

#include "engine/device/device.h"
#include "engine/device/permissions.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr double PollSeconds = 0.25;
// Indexed by Resolution() and Parts(). A short side of 0 keeps the size of the screen.
constexpr int ShortSides[] = {0, 1080, 720, 540}, PartMinutes[] = {0, 15, 30, 60};
constexpr double BitsPerPixel[] = {0.06, 0.1, 0.16};
constexpr double SoundBits[] = {96'000, 128'000, 192'000};
// The limits are in bits per second and apply to the picture without sound. ShareAt60 makes 60
// frames per second cost as much as 45, not twice as much as 30.
constexpr double FewestVideoBits = 1'500'000, MostVideoBits = 60'000'000, ShareAt60 = 0.75, ShareOfH265 = 0.65;
constexpr double Mebibyte = 1 << 20, Gibibyte = 1 << 30;

// Encoders work in blocks of 16 pixels.
int Aligned(double side) { return std::max(16, 16 * int(std::nearbyint(side / 16))); }

ScreenRecorder::Texts NotificationTexts() {
  return {L::T("Запись игры"),          L::T("Готовые видео"),
          L::T("Идёт запись игры"),     L::T("Нажмите «Сохранить», чтобы закончить"),
          L::T("Пауза: игра свёрнута"), L::T("Сохранить"),
          L::T("Видео сохранено"),      L::T("Видео сохранено частями: %d"),
          L::T("Запись остановлена"),   L::T("Мало места на телефоне: запись сохранена"),
          L::T("Сохраняем видео…")};
}

// A failure of the recorder in these calls is not relevant for the player.
template <class F>
void Quietly(F call) {
  try {
    call();
  } catch (const std::exception&) {
  }
}

}  // namespace

bool ScreenRecording::Supported() const { return engine.device.recorder != nullptr; }

const ScreenRecording::Status& ScreenRecording::Poll(bool force) {
  if (!Supported()) return cached;
  const double now = engine.frame.now;
  if (!force && polledAt) {
    // An idle recorder with no result has nothing new to tell, so it is not asked again until a
    // forced poll, Launch or Stop.
    const bool canChange = maybeBusy || cached.result != Outcome::None;
    if (!canChange || now - *polledAt < PollSeconds) return cached;
  }
  polledAt = now;
  try {
    ScreenRecorder& recorder = *engine.device.recorder;
    // Filled as a copy, so that an exception halfway leaves `cached` as it was.
    Status seen = cached;
    seen.phase = std::clamp(recorder.State(), Phase::Idle, Phase::Saving);
    seen.result = std::clamp(recorder.Result(), Outcome::None, Outcome::Failed);
    seen.elapsedMilliseconds = recorder.ElapsedMs();
    seen.bytes = recorder.Bytes();
    seen.parts = recorder.Parts();
    const bool changed = seen.phase != cached.phase || seen.result != cached.result || seen.parts != cached.parts;
    // The texts are fetched only while the recorder is busy or when its state has just changed;
    // otherwise the earlier ones are kept.
    if (changed || seen.Busy()) {
      seen.error = recorder.Error();
      seen.note = recorder.Note();
      seen.details = recorder.Details();
      seen.lastName = recorder.LastName();
    }
    // Counts changes of phase, result or parts. Elapsed time and bytes do not count, so a caller
    // that compares revisions is not woken by them.
    revision += changed;
    maybeBusy = seen.Busy();
    cached = std::move(seen);
  } catch (const std::exception& error) {
    LogWarning("[ScreenRecording] poll failed: ", error.what());
    // Ends the regular polling after a failure, unless `cached` still holds a result.
    maybeBusy = false;
  }
  return cached;
}

std::int64_t ScreenRecording::Revision() {
  Poll(false);
  return revision;
}

// ---- Starting

std::string ScreenRecording::Start() {
  if (!Supported()) return L::T("Видеозапись доступна на телефоне.");
  // The forced poll keeps a second request from starting another recording on the strength of an
  // old status. An empty text means that there is no error to show.
  if (Poll(true).Busy()) return "";
  try {
    const auto& permissions = engine.device.permissions;
    if (Audio() == 0 || !permissions || permissions->Has(Permission::Microphone)) return Launch();
  } catch (const std::exception& error) {
    LogWarning("[ScreenRecording] start failed: ", DescribeError(error));
    return error.what();
  }
  maybeBusy = true;
  AskForMicrophone().Detach();
  // Says only that the request is under way; a later failure goes to `startFailed`.
  return "";
}

// Without the permission, the recorder continues without the microphone, and says so.
Task<> ScreenRecording::AskForMicrophone() {
  try {
    co_await engine.device.permissions->Request(Permission::Microphone);
  } catch (const std::exception& error) {
    LogWarning("[ScreenRecording] the microphone was not asked for: ", error.what());
  }
  // Start has already returned by now, so the callback is the only way to pass on a failure.
  if (std::string failure = Launch(); !failure.empty() && startFailed) startFailed(std::move(failure));
}

std::string ScreenRecording::Launch() {
  try {
    WatchApplication();
    ScreenRecorder& recorder = *engine.device.recorder;
    recorder.SetTexts(NotificationTexts());
    const bool started = recorder.Start(ShortSides[Resolution()], FrameRate() == 1 ? 60 : 30, Quality(), Codec() == 1,
                                        Audio(), PartMinutes[Parts()]);
    maybeBusy = true;
    // Without the reset, Poll could return the status from before the start for up to a quarter of
    // a second.
    polledAt.reset();
    ++revision;
    return started ? "" : L::T("Запись уже идёт.");
  } catch (const std::exception& error) {
    LogWarning("[ScreenRecording] start failed: ", DescribeError(error));
    return error.what();
  }
}

void ScreenRecording::WatchApplication() {
  // Subscribes once, at the first launch; otherwise each new recording would add another set of
  // handlers.
  if (!watches.empty()) return;
  const auto returned = [this] {
    // Both a resume and a regained focus can lead here. With `|=`, a second call that finds no
    // request does not erase the one already noted.
    Quietly([this] { openWindowRequested |= engine.device.recorder->TakeOpenRequest(); });
  };
  watches.push_back(engine.pauseChanged.Subscribe([returned](bool paused) {
    if (!paused) returned();
  }));
  watches.push_back(engine.focusChanged.Subscribe([returned](bool focused) {
    if (focused) returned();
  }));
  watches.push_back(engine.quitting.Subscribe([this] { Quietly([this] { engine.device.recorder->StopNow(); }); }));
}

// ---- The rest of what the player can do

void ScreenRecording::Stop() {
  if (!Supported()) return;
  try {
    engine.device.recorder->Stop();
    maybeBusy = true;
    polledAt.reset();
  } catch (const std::exception& error) {
    LogWarning("[ScreenRecording] stop failed: ", error.what());
  }
}

void ScreenRecording::Acknowledge() {
  if (!Supported()) return;
  Quietly([this] { engine.device.recorder->Acknowledge(); });
  // Forced, so that the caller does not go on seeing the acknowledged result from `cached`.
  Poll(true);
}

bool ScreenRecording::OpenLast() {
  bool opened = false;
  if (Supported()) Quietly([&] { opened = engine.device.recorder->OpenLast(); });
  return opened;
}

std::optional<std::int64_t> ScreenRecording::FreeBytes() {
  // Stays empty if there is no recorder or the query fails, which differs from 0 free bytes.
  std::optional<std::int64_t> free;
  if (Supported()) Quietly([&] { free = engine.device.recorder->FreeBytes(); });
  return free;
}

// ---- Estimates

ScreenRecording::Size ScreenRecording::VideoSize(int resolution) const {
  const DeviceFacts& facts = engine.device.facts;
  const double longSide = std::max(facts.width, facts.height), shortSide = std::min(facts.width, facts.height);
  const int wanted = ShortSides[std::clamp(resolution, 0, 3)];
  // Only ever scales down. A screen of 2400 x 1080 with a wanted side of 720 gives 1600 x 720.
  // Rounding to blocks can still enlarge a side slightly: 1080 becomes 1088.
  const double scale = wanted > 0 && wanted < shortSide ? wanted / shortSide : 1;
  return {Aligned(scale * longSide), Aligned(scale * shortSide)};
}

double ScreenRecording::BitsPerSecond() const {
  const Size size = VideoSize(Resolution());
  const bool fast = FrameRate() == 1;
  // For 1600 x 720 at 60 frames per second and 0.1 bits per pixel, this is 0.1 * 1,152,000 * 45 =
  // 5,184,000, or 3,369,600 with H.265. Sound is added after the limits are applied.
  const double video = BitsPerPixel[Quality()] * size.width * size.height * (fast ? 60 * ShareAt60 : 30) *
                       (Codec() == 1 ? ShareOfH265 : 1);
  return std::clamp(video, FewestVideoBits, MostVideoBits) + (Audio() == 0 ? 0 : SoundBits[Quality()]);
}

std::string ScreenRecording::Clock(std::int64_t milliseconds) {
  // Negative times count as 0. 3,725,000 ms are 3725 s, or 62 whole minutes, and are shown as
  // 1:02:05; below an hour the hours are left out.
  const std::int64_t seconds = std::max<std::int64_t>(0, milliseconds / 1000), minutes = seconds / 60;
  const Culture& culture = Culture::Invariant();
  if (minutes < 60) return Format(culture, "{0}:{1:00}", minutes, seconds % 60);
  return Format(culture, "{0}:{1:00}:{2:00}", minutes / 60, minutes % 60, seconds % 60);
}

std::string ScreenRecording::SizeText(double bytes) {
  if (bytes >= Gibibyte) return L::F("{0} ГБ", Format(Culture::Current(), "{0:0.0}", bytes / Gibibyte));
  // Whole mebibytes, rounded down, with negative sizes shown as 0.
  return L::F("{0} МБ", std::max<std::int64_t>(0, std::int64_t(bytes / Mebibyte)));
}

}  // namespace orvessa
