/*
 * Gives the player a toolbar button and a window to start, stop and configure a screen recording.
 * Everything shown comes from the status that `recording.Poll` returns. The clock, size and text
 * line are refreshed in place by a timer, while changes that need different buttons or choices go
 * through the two counters in `Key`: one for actions taken here, one copied from the recorder.
 * Messages for the player pass through `Say`, whether `Start` returns them at once or they arrive
 * later through `startFailed`.
 */
#include "diagnostics/video/video_recording_window.h"

#include <cmath>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "ui/menu/global_menu_bar.h"
#include "windows/settings/settings_rows.h"

namespace orvessa {
namespace {

using namespace settings_rows;
using Phase = ScreenRecording::Phase;
using Outcome = ScreenRecording::Outcome;

// The second name is both set on the watch element and searched for in `BuildHud`, which is how a
// second watch is avoided.
constexpr const char *VideoHudName = "hud-video", *VideoOpenWatchName = "video-open-watch";
constexpr double OpenWatchSeconds = 0.25, HudSeconds = 1, StatusSeconds = 0.5;

// Turns a note code of the recorder into a text. An unknown or empty code gives an empty text,
// which `LineOf` then leaves out.
std::string VideoNoteText(std::string_view note) {
  if (note == "no-audio-permission") return L::T("Нет разрешения на микрофон: видео записывается без звука.");
  if (note == "no-game-audio") return L::T("Звук игры недоступен на этом телефоне.");
  if (note == "no-microphone") return L::T("Микрофон занят или недоступен: записывается только звук игры.");
  if (note == "no-audio") return L::T("Звук не записывается: кодировщик звука недоступен.");
  return "";
}

// The code may stand anywhere in the error, so a longer message that contains it gets the readable
// text too. Other errors are shown as they come.
std::string VideoFailureText(const std::string& error) {
  const bool lowSpace = error.find("low-space") != error.npos;
  return lowSpace ? L::T("Мало места на телефоне: освободите хотя бы 300 МБ.") : error;
}

// The phase is decided first, because the outcome of an earlier recording may still be
// unacknowledged while a new one is under way. Only in the idle phase does the outcome choose the
// title.
std::string TitleOf(const ScreenRecording::Status& status) {
  switch (status.phase) {
    case Phase::Asking: return L::T("Подтвердите запись в окне Android");
    case Phase::Starting: return L::T("Запускаем запись…");
    case Phase::Recording: return L::T("Идёт запись");
    case Phase::Paused: return L::T("Пауза: игра свёрнута");
    case Phase::Saving: return L::T("Сохраняем видео…");
    case Phase::Idle: break;
  }
  switch (status.result) {
    case Outcome::Failed: return L::T("Не удалось записать видео");
    case Outcome::Denied: return L::T("Запись не разрешена");
    case Outcome::Saved:
      // One part, or none reported, counts as a plain saved video; 3 parts give the text with the
      // number 3.
      return status.parts < 2 ? L::T("Видео сохранено") : L::F("Сохранено частями: {0}", status.parts);
    case Outcome::None: break;
  }
  return L::T("Запись выключена");
}

// While the phase is asking, starting or saving, no branch applies and the note stands alone.
std::string LineOf(const ScreenRecording::Status& status) {
  std::string line;
  if (status.Capturing())
    line = status.details;
  else if (!status.Busy() && status.result == Outcome::Failed)
    line = VideoFailureText(status.error);
  else if (!status.Busy() && status.result == Outcome::Saved)
    line = L::F("Галерея → Movies/OVTavrin · {0}", status.lastName);
  const std::string note = VideoNoteText(status.note);
  // A line break is put in only between two texts. If either is empty, the sum is simply the other
  // one.
  return line.empty() || note.empty() ? line + note : line + "\n" + note;
}

}  // namespace

VideoRecordingWindow::VideoRecordingWindow(WindowSlot& slot, Engine& engine)
    : GameWindow(slot), recording(engine), engine(engine) {
  // Covers failures that come after `Start` has returned, for example once the microphone has been
  // asked for. They appear in the same notice as the immediate ones.
  recording.startFailed = [this](std::string failure) { Say(std::move(failure)); };
}

// ---- The HUD

void VideoRecordingWindow::BuildHud(Parent hud, Parent toolbar) {
  // The editor gets the button and the watch even if it has no recorder.
  if (!recording.Supported() && !engine.device.facts.isEditor) return;
  // The HUD may be built again on the same element. Without this check each build would add
  // another timer.
  if (!hud->Find(Concat('#', VideoOpenWatchName))) {
    const Ref<Element> watch = ToolkitUI::Ignored(ToolkitUI::Box(hud));
    watch->SetName(VideoOpenWatchName);
    // The watch shows nothing; it exists for its timer, which looks for requests made outside the
    // game. Taking a request clears it, so one request opens the window once.
    watch->Show(false);
    watch->Every(OpenWatchSeconds, [this] {
      if (recording.TakeOpenWindowRequest()) slot.Open(GameWindowKind::VideoRecording);
    });
  }
  // Comes after the watch, so that requests from outside are still answered on a HUD without a
  // toolbar.
  if (!toolbar) return;
  const Ref<Element> button = GlobalMenuBar::AddButton(toolbar, VideoHudName, "target", L::T("Видеозапись"),
                                                       [this] { slot.Open(GameWindowKind::VideoRecording); });
  button->AddClass("icon-button");
  button->tooltip = L::T("Запись игры на видео");
  // The caption is looked up once and kept in the closure, not searched for at each tick.
  const auto tick = [this, button, caption = button->Find<Label>(".hud-toolbar-caption")] {
    const ScreenRecording::Status& status = recording.Poll(false);
    button->ToggleClass("video-recording", status.Capturing());
    caption->SetText(status.Capturing() ? "● " + ScreenRecording::Clock(status.elapsedMilliseconds)
                                        : L::T("Видеозапись"));
  };
  // Sets the class and caption right away, so a HUD built during a recording shows the clock
  // without waiting for the timer.
  tick();
  button->Every(HudSeconds, tick);
}

// ---- The window

void VideoRecordingWindow::Say(std::string notice) {
  // An empty notice removes the previous one. The counter rises even if the text is the same, so
  // each call marks the content as changed.
  videoNotice = std::move(notice);
  ++videoUiRevision;
}

void VideoRecordingWindow::Open() {
  // Forced, since the last known state may date from before the window was opened.
  recording.Poll(true);
  Say("");
}

// The player has seen the outcome of a finished recording, so it is acknowledged.
void VideoRecordingWindow::Leaving() {
  // Cleared directly, without counting a revision; the next `Open` counts one through `Say`.
  videoNotice.clear();
  // A recording that is still running has no outcome to acknowledge yet, so leaving the window
  // does not touch it.
  if (!recording.Poll(false).Busy()) recording.Acknowledge();
}

void VideoRecordingWindow::Observe() {
  // `Key` is const and cannot call `Revision`, so the value is copied here beforehand, and only
  // while the window is open.
  if (IsOpen()) recorderRevision = recording.Revision();
}

WindowFrame VideoRecordingWindow::Frame() const {
  return {.title = L::T("Видеозапись"), .sheet = "MobileInterface/Video", .classes = "video-window"};
}

// Elapsed time and bytes are deliberately absent: they change constantly, and `ShowStatus` writes
// them into the existing labels. Any new state that alters buttons or choices must raise one of
// these counters.
void VideoRecordingWindow::Key(ViewKey& key) const { key.Add(videoUiRevision, recorderRevision); }

void VideoRecordingWindow::Build(const ToolkitWindow& window) {
  window.body->AddClass("settings-body video-body");
  const Ref<ScrollView> content = ToolkitUI::Scroll(window.body, "settings-content video-content");
  // Queried at once, so the pieces built below start from the present state and not from one up to
  // a quarter of a second old.
  recording.Poll(true);
  BuildStatus(content);
  BuildActions(content);
  // Needs the labels that `BuildStatus` has stored in `view`.
  ShowStatus();
  content->Every(StatusSeconds, [this] {
    // An idle recorder has no running values to refresh. The end of a recording is noticed through
    // its revision instead.
    if (recording.Poll(false).Busy()) ShowStatus();
  });
  BuildChoices(content);
}

void VideoRecordingWindow::BuildStatus(Parent content) {
  const Phase phase = recording.Poll(false).phase;
  const Ref<Element> box = ToolkitUI::Box(content, "video-status glass");
  box->ToggleClass("recording", phase == Phase::Recording);
  box->ToggleClass("paused", phase == Phase::Paused);
  const Ref<Element> head = ToolkitUI::Box(box, "row video-status-head");
  ToolkitUI::Ignored(ToolkitUI::Box(head, "video-dot"));
  // The labels start empty; `ShowStatus` fills them. They are replaced with each build, so the
  // timer writes through `view` and keeps no label of its own.
  view = {.title = ToolkitUI::Text(head, "", "video-status-title"),
          .time = ToolkitUI::Text(head, "", "video-status-time"),
          .line = ToolkitUI::Text(box, "", "settings-row-hint video-status-line")};
}

void VideoRecordingWindow::ShowStatus() {
  const ScreenRecording::Status& status = recording.Poll(false);
  // Time and size are shown while there is footage or a saved file; otherwise the label is
  // emptied.
  const bool timed = status.Capturing() || status.phase == Phase::Saving || status.result == Outcome::Saved;
  const std::string line = LineOf(status);
  view.title->SetText(TitleOf(status));
  view.time->SetText(timed ? Concat(ScreenRecording::Clock(status.elapsedMilliseconds), " · ",
                                    ScreenRecording::SizeText(double(status.bytes)))
                           : "");
  view.line->SetText(line);
  // Hidden when empty, so that it takes no part in what the player sees.
  view.line->Show(!line.empty());
}

void VideoRecordingWindow::BuildActions(Parent content) {
  const ScreenRecording::Status& status = recording.Poll(false);
  const Ref<Element> row = ToolkitUI::Box(content, "row wrap settings-actions video-actions");
  // Capturing is a special case of being busy, so it must be tested first; otherwise the stop
  // button would never be reached.
  if (status.Capturing()) {
    const auto stop = [this] {
      recording.Stop();
      // Counted here as well, without relying on the recorder to have changed its revision by now.
      ++videoUiRevision;
    };
    slot.toolkit.Button(row, L::T("Остановить и сохранить"), stop,
                        {.name = "video-stop", .kind = ButtonKind::Primary, .classes = "video-stop"});
    return;
  }
  if (status.Busy()) {
    // Asking, starting and saving can be neither stopped nor restarted from here, so the button is
    // disabled and its handler is empty.
    slot.toolkit.Button(row, L::T("Подождите…"), [] {}, {.classes = "video-wait", .enabled = false});
    return;
  }
  // `Start` returns an empty text on success, and `Say` then clears an old notice.
  slot.toolkit.Button(row, L::T("Начать запись"), [this] { Say(recording.Start()); },
                      {.name = "video-start", .kind = ButtonKind::Primary, .classes = "video-start"});
  // Opening needs a saved outcome with at least one part.
  if (status.result != Outcome::Saved || status.parts < 1) return;
  const auto open = [this] {
    if (!recording.OpenLast()) Say(L::T("Не удалось открыть видео."));
  };
  slot.toolkit.Button(row, L::T("Смотреть видео"), open, {.name = "video-open", .classes = "video-open"});
}

void VideoRecordingWindow::BuildChoices(Parent content) {
  using R = ScreenRecording;
  if (recording.Poll(false).Busy()) SettingsNote(content, L::T("Настройки меняются, когда запись остановлена."));
  SettingsHeading(content, L::T("Качество видео"));
  // The position of a text is the number that is stored, so the order here and the `last` of the
  // preference must agree: four resolutions go with 0 to 3. A new choice needs both changed.
  VideoChoice(content, L::N("Разрешение"), "video-resolution", {L::T("Как экран"), "1080p", "720p", "540p"},
              R::Resolution);
  VideoChoice(content, L::N("Кадров в секунду"), "video-fps", {"30", "60"}, R::FrameRate);
  VideoChoice(content, L::N("Качество"), "video-quality", {L::T("Экономно"), L::T("Высокое"), L::T("Максимум")},
              R::Quality);
  VideoChoice(content, L::N("Формат"), "video-codec", {L::T("H.264 — открывается везде"), L::T("H.265 — файл меньше")},
              R::Codec);
  SettingsHeading(content, L::T("Звук и файлы"));
  VideoChoice(content, L::N("Звук"), "video-audio", {L::T("Без звука"), L::T("Игра"), L::T("Игра и микрофон")},
              R::Audio);
  VideoChoice(content, L::N("Сохранять частями"), "video-parts",
              {L::T("Одним файлом"), L::T("По 15 мин"), L::T("По 30 мин"), L::T("По 60 мин")}, R::Parts);
  SettingsNote(content, L::T("Части идут подряд без пропусков; файл больше 3,9 ГБ делится всегда. Если игра закроется "
                             "аварийно, теряется только последняя часть."));
  // Calculated during the build. A new choice raises the revision in `VideoChoice`, which brings
  // the estimate up to date.
  ToolkitUI::Text(content, EstimateText(), "settings-note video-estimate");
  SettingsNote(content, L::T("Запись идёт аппаратным кодировщиком телефона и почти не влияет на FPS. 60 кадров и "
                             "«Максимум» сильнее греют телефон при долгой записи."));
  SettingsNote(content, L::T("Android спросит разрешение на запись экрана. Остановить можно здесь или кнопкой "
                             "«Сохранить» в шторке уведомлений. Пока игра свёрнута, запись на паузе: чужие приложения "
                             "не попадают в видео."));
}

// The preference is copied into the handler, which runs long after this call has ended. It is also
// passed as the current value, since calling it reads the stored number within its range.
void VideoRecordingWindow::VideoChoice(Parent content, const char* title, std::string name,
                                       std::vector<std::string> choices, const VideoPreference& preference) {
  ToolkitUI::Text(content, L::T(title), "settings-note video-choice-title");
  const Ref<TabBar> row = SettingsSegment(slot.toolkit, content,
                                          {.name = std::move(name),
                                           .choices = std::move(choices),
                                           .current = preference,
                                           .changed = [this, preference](int choice) {
                                             preference.Set(choice);
                                             ++videoUiRevision;
                                           }});
  // Locked during a recording, in line with the note at the top of the choices.
  row->SetEnabled(!recording.Poll(false).Busy());
}

std::string VideoRecordingWindow::EstimateText() {
  constexpr double BytesInBit = 0.125, SecondsInHour = 3600, MinutesInHour = 60;
  const ScreenRecording::Size size = recording.VideoSize(ScreenRecording::Resolution());
  // Bits per second become bytes per hour: 8,000,000 bits are 1,000,000 bytes a second, so 3.6
  // billion an hour and 60 million a minute.
  const double inHour = recording.BitsPerSecond() * BytesInBit * SecondsInHour;
  std::string text = L::F("{0}×{1} · ≈ {2} в минуту · ≈ {3} в час", size.width, size.height,
                          ScreenRecording::SizeText(inHour / MinutesInHour), ScreenRecording::SizeText(inHour));
  // Unreadable space counts as 0, and then the line is left out.
  if (const std::int64_t free = recording.FreeBytes().value_or(0); free > 0) {
    // Bytes divided by bytes per hour give hours. A rate of 0 gives infinity, which `VideoHours`
    // shows as a dash.
    text += "\n" + L::F("Свободно {0}: хватит примерно на {1}", ScreenRecording::SizeText(double(free)),
                        VideoHours(double(free) / inHour));
  }
  return text;
}

std::string VideoRecordingWindow::VideoHours(double hours) {
  if (!std::isfinite(hours) || hours <= 0) return "—";
  // Whole minutes, rounded down but at least 1: 0.21 hours are 12.6 and give 12, while 0.01 hours
  // are 0.6 and give 1.
  if (hours < 1) return L::F("{0} мин", std::max(1, int(std::floor(float(hours) * 60))));
  if (hours < 10) return L::F("{0} ч", Format(Culture::Current(), "{0:0.#}", hours));
  // From ten hours on the fraction is cut off: 12.9 gives 12.
  return L::F("{0} ч", std::int64_t(hours));
}

}  // namespace orvessa
