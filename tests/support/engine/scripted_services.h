// Device services that do what a case tells them: it sets their public fields, and reads their Calls.
#pragma once

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "engine/device/connection_notice.h"
#include "engine/device/device.h"
#include "engine/device/exit_records.h"
#include "engine/device/image_picker.h"
#include "engine/device/login_viewport.h"
#include "engine/device/memory.h"
#include "engine/device/network_watch.h"
#include "engine/device/permissions.h"
#include "engine/device/power.h"
#include "engine/device/screen.h"
#include "engine/device/screen_recorder.h"
#include "engine/device/soft_keyboard.h"
#include "engine/device/speech_dictation.h"
#include "engine/device/stored_vault.h"
#include "engine/device/updater.h"
#include "engine/device/voice_input.h"
#include "runtime/text_numbers.h"

namespace engine {

/// `auto& power = PutScripted<ScriptedPower>(engine.device.power);`
template <class T, class Service>
T& PutScripted(std::shared_ptr<Service>& slot) {
  // The slot becomes the owner, so the returned reference is valid only while the slot, or a copy
  // of it, still holds this service.
  const auto scripted = std::make_shared<T>();
  slot = scripted;
  return *scripted;
}

// The recording half of each scripted service, inherited beside the device interface. Overrides
// that act go through Note, and questions go through Reply; both throw first while `failing` is
// set. The mutex guards the list of calls alone, so plain fields of the derived services need
// their own protection if several threads touch them.
class Scripted {
 public:
  /// The calls that do something, such as "Start ru-RU". Questions are not listed.
  std::vector<std::string> Calls() const {
    // Returns a copy made under the lock, so the caller can inspect it while other threads add
    // calls.
    const std::lock_guard lock(callsGate);
    return calls;
  }

  /// While set, every call and question throws InvalidOperationError.
  std::atomic<bool> failing = false;

 protected:
  // Joins the name and the arguments with spaces: Note("Pick", 512) lists "Pick 512". The check
  // comes first, so a failing call is not listed, and an override that notes before it changes
  // anything leaves its state as it was.
  template <class... V>
  void Note(std::string call, const V&... arguments) {
    Check();
    ((call += Concat(" ", arguments)), ...);
    const std::lock_guard lock(callsGate);
    calls.push_back(std::move(call));
  }
  // The argument is evaluated before the check, so any side effect in it happens even when the
  // reply then throws.
  template <class T>
  T Reply(T value) const {
    Check();
    return value;
  }
  void Check() const {
    if (failing) throw InvalidOperationError("The service failed");
  }

 private:
  mutable std::mutex callsGate;
  std::vector<std::string> calls;
};

// Keeps the secret in memory. Once `damaged` is set, loading throws until Reset or the case clears
// it; storing a new text does not repair the vault.
struct ScriptedVault final : StoredVault, Scripted {
  bool damaged = false;

  void Reset() override {
    Note("Reset");
    stored.Clear();
    damaged = false;
  }

 private:
  Secret Load() override {
    // The check for `failing` comes first, so a service that is both failing and damaged reports
    // InvalidOperationError.
    Check();
    if (damaged) throw DataError("The vault is damaged");
    return stored.Clone();
  }
  void Store(const Secret& text) override {
    // Lists only the name, so the secret does not end up in Calls.
    Note("Store");
    stored = text.Clone();
  }

  Secret stored;
};

struct ScriptedKeyboard final : SoftKeyboard, Scripted {
  bool reportsEdits = true, multiline = false, composing = false;
  KeyboardKind kind = KeyboardKind::Text;
  KeyboardState state = KeyboardState::Closed;
  std::string text;
  int caret = 0;
  Rect area;  // while it is open

  /// Types at the caret, as the player would.
  void Type(std::string_view typed) {
    // The caret counts bytes and must lie within the text, or insert throws. With "ab" and the
    // caret at 1, typing "xy" gives "axyb" and a caret of 3. A letter of two bytes moves it by
    // two.
    text.insert(std::size_t(caret), typed);
    caret += int(typed.size());
  }

  bool InstallEdits() override {
    Note("InstallEdits");
    return reportsEdits;
  }
  void Open(KeyboardKind newKind, bool lines, const std::string& newText, int newCaret) override {
    // The arguments are not listed; a case reads them from the fields, which the next line
    // overwrites together.
    Note("Open");
    std::tie(kind, multiline, text, caret) = std::tie(newKind, lines, newText, newCaret);
    state = KeyboardState::Open;
  }
  // The text and the caret survive closing, so they can still be read afterwards.
  void Close() override {
    Note("Close");
    state = KeyboardState::Closed;
  }
  KeyboardState State() override { return Reply(state); }
  std::string Text() override { return Reply(text); }
  int Caret() override { return Reply(caret); }
  bool Composing() override { return Reply(composing); }
  // Asks through State, so this question fails like the others while `failing` is set.
  Rect Area() override { return State() == KeyboardState::Open ? area : Rect{}; }
};

struct ScriptedViewport final : LoginViewport, Scripted {
  bool active = false;
  std::optional<Vec3> bounds;  // while it is active

  void SetActive(bool value) override {
    Note("SetActive", value);
    active = value;
  }
  // The bounds are hidden while inactive but not erased, so they show again after the next
  // activation.
  std::optional<Vec3> Bounds() override { return Reply(active ? bounds : std::nullopt); }
};

struct ScriptedNetwork final : NetworkWatch, Scripted {
  std::atomic<std::int64_t> generation = 0;
  std::atomic<int> reachability = Local;

  // The network is stored before the generation rises, so a thread that sees the new generation
  // also sees the new network. In the other order it could pair the new generation with the old
  // network.
  void ChangeTo(int network) {
    reachability = network;
    ++generation;
  }

  std::int64_t Generation() override { return Reply(generation.load()); }
  int Reachability() override { return Reply(reachability.load()); }
  void HoldSession() override { Note("HoldSession"); }
  void ReleaseSession() override { Note("ReleaseSession"); }
};

// Downloads and installations never advance by themselves. The methods set the first phase, and
// the case then sets the later phases, the received bytes and the errors.
struct ScriptedUpdater final : Updater, Scripted {
  std::int64_t versionCode = 1, received = 0;
  std::string signers, archive, downloadError, installError;
  DownloadPhase download = DownloadPhase::Idle;
  InstallPhase install = InstallPhase::Idle;
  bool canInstall = true;

  std::int64_t VersionCode() override { return Reply(versionCode); }
  std::string Signers() override { return Reply(signers); }
  std::string Path(const std::string& name) override { return Reply("/updates/" + name); }
  // The same answer for every path; the argument plays no part.
  std::string Archive(const std::string&) override { return Reply(archive); }
  void Download(const std::string& url, const std::string& path, std::int64_t bytes, const std::string& hash) override {
    Note("Download", url, path, bytes, hash);
    download = DownloadPhase::Running;
  }
  void CancelDownload() override {
    Note("CancelDownload");
    // A download that has already ended keeps its phase, so a late cancel does not hide its
    // outcome.
    if (download == DownloadPhase::Running) download = DownloadPhase::Cancelled;
  }
  void ResetDownload() override {
    Note("ResetDownload");
    download = DownloadPhase::Idle;
    received = 0;
    downloadError.clear();
  }
  DownloadPhase DownloadState() override { return Reply(download); }
  std::int64_t Received() override { return Reply(received); }
  std::string DownloadError() override { return Reply(downloadError); }
  bool CanInstall() override { return Reply(canInstall); }
  void OpenInstallSettings() override { Note("OpenInstallSettings"); }
  void Install(const std::string& path) override {
    Note("Install", path);
    // Stays in this phase until the case changes it. The value of `canInstall` is not consulted
    // here, and InstallWithSystem leaves the phase alone.
    install = InstallPhase::Copying;
  }
  void InstallWithSystem(const std::string& path) override { Note("InstallWithSystem", path); }
  InstallPhase InstallState() override { return Reply(install); }
  std::string InstallError() override { return Reply(installError); }
  void Cleanup(const std::string& keep) override { Note("Cleanup", keep); }
};

// The case may fill in the size, path and error in advance, because each is shown only in the
// phase it belongs to. Reset changes only the phase, which is enough to hide them.
struct ScriptedPicker final : ImagePicker, Scripted {
  Phase state = Phase::Idle;
  int width = 0, height = 0;
  std::string path, error;

  void Reset() override {
    Note("Reset");
    state = Phase::Idle;
  }
  bool Pick(int longestSide) override {
    Note("Pick", longestSide);
    // A second pick while one is under way is listed but refused. After Done or Failed a new pick
    // may start, and the old results disappear with the phase.
    if (state == Phase::Picking || state == Phase::Decoding) return false;
    state = Phase::Picking;
    return true;
  }
  Phase State() override { return Reply(state); }
  int Width() override { return State() == Phase::Done ? width : 0; }
  int Height() override { return State() == Phase::Done ? height : 0; }
  std::string Path() override { return State() == Phase::Done ? path : ""; }
  std::string Error() override { return State() == Phase::Failed ? error : ""; }
};

struct ScriptedRecorder final : ScreenRecorder, Scripted {
  Phase state = Phase::Idle;
  Outcome result = Outcome::None;
  // The shift gives 16 GiB of free space; it needs the long long literal, since 34 bits exceed a
  // 32-bit int.
  std::int64_t elapsedMs = 0, bytes = 0, freeBytes = 1ll << 34;
  int parts = 0;
  std::string error, note, details, lastName;
  Texts texts;
  bool openRequested = false;

  bool Start(int shortSide, int framesPerSecond, int quality, bool hevc, int audio, int partMinutes) override {
    // The qualifier is needed because this struct's own Note, which returns the recorder's note,
    // hides the inherited one.
    Scripted::Note("Start", shortSide, framesPerSecond, quality, hevc, audio, partMinutes);
    // The call is already listed at this point, so Calls also shows the starts that were refused.
    if (state != Phase::Idle) return false;
    state = Phase::Asking;
    return true;
  }
  void Stop() override {
    Scripted::Note("Stop");
    // From any phase but Idle, even while still asking, this moves to Saving and waits there for
    // the case to finish it.
    if (state != Phase::Idle) state = Phase::Saving;
  }
  void StopNow() override {
    Scripted::Note("StopNow");
    // Becomes idle at once, but reports a saved result only if the old phase was Recording or a
    // later one. This depends on the order in which Phase declares its values.
    if (std::exchange(state, Phase::Idle) >= Phase::Recording) result = Outcome::Saved;
  }
  void Acknowledge() override {
    Scripted::Note("Acknowledge");
    result = Outcome::None;
  }
  bool OpenLast() override {
    Scripted::Note("OpenLast");
    return !lastName.empty();
  }
  Phase State() override { return Reply(state); }
  Outcome Result() override { return Reply(result); }
  std::int64_t ElapsedMs() override { return Reply(elapsedMs); }
  std::int64_t Bytes() override { return Reply(bytes); }
  int Parts() override { return Reply(parts); }
  std::int64_t FreeBytes() override { return Reply(freeBytes); }
  std::string Error() override { return Reply(error); }
  std::string Note() override { return Reply(note); }
  std::string Details() override { return Reply(details); }
  std::string LastName() override { return Reply(lastName); }
  // Passing the value through Reply makes the call fail when told to, without listing it. The old
  // texts then remain.
  void SetTexts(const Texts& value) override { texts = Reply(value); }
  // A request is handed out once. Reply runs before the exchange, so a failing call leaves the
  // request in place for the next one.
  bool TakeOpenRequest() override { return std::exchange(openRequested, Reply(false)); }
};

struct ScriptedDictation final : SpeechDictation, Scripted {
  Phase state = Phase::Idle;
  std::string partial, error;
  std::optional<std::string> result;
  float level = 0;

  // Drops the words of the previous session, but leaves the error and the level as the case set
  // them.
  void Start(const std::string& language) override {
    Note("Start", language);
    state = Phase::Starting;
    partial.clear();
    result.reset();
  }
  // Only listed: the phase and the result stay as they are until the case supplies the ending.
  void Stop() override { Note("Stop"); }
  void Cancel() override {
    Note("Cancel");
    state = Phase::Idle;
  }
  Phase State() override { return Reply(state); }
  std::string Partial() override { return Reply(partial); }
  std::optional<std::string> Result() override { return Reply(result); }
  std::string Error() override { return Reply(error); }
  float Level() override { return Reply(level); }
};

struct ScriptedVoice final : VoiceInput, Scripted {
  bool open = false;

  void Hear(const std::vector<std::int16_t>& samples) {
    // Samples that arrive while the input is closed are dropped, as the player is not being
    // recorded then.
    if (open) heard.insert(heard.end(), samples.begin(), samples.end());
  }

  void Start() override {
    Note("Start");
    open = true;
  }
  // Hands out everything heard since the previous read and empties the buffer, so no sample is
  // returned twice.
  std::vector<std::int16_t> Read() override { return Reply(std::exchange(heard, {})); }
  void Close() override {
    Note("Close");
    open = false;
    // Samples not yet read are lost, so the next start begins with an empty buffer.
    heard.clear();
  }

 private:
  std::vector<std::int16_t> heard;
};

// Tracks owners by name rather than by count. An owner that retains twice is gone after one
// release, and releasing an unknown owner changes nothing.
struct ScriptedNotice final : ConnectionNotice, Scripted {
  bool IsRetained() const {
    const std::lock_guard lock(gate);
    return !owners.empty();
  }

  void Retain(const std::string& owner) override {
    // Note has released its own lock before the next line takes `gate`, so the two locks are never
    // held together.
    Note("Retain", owner);
    const std::lock_guard lock(gate);
    owners.insert(owner);
  }
  void Release(const std::string& owner) override {
    Note("Release", owner);
    const std::lock_guard lock(gate);
    owners.erase(owner);
  }
  void SetStatus(const std::string& title, const std::string& line, const std::string& details, int perMille,
                 State state) override {
    // The state appears as its number, at the end of the listed call.
    Note("SetStatus", title, line, details, perMille, int(state));
  }
  void ClearStatus() override { Note("ClearStatus"); }
  void Alert(const std::string& title, const std::string& text) override { Note("Alert", title, text); }
  void ClearAlert() override { Note("ClearAlert"); }

 private:
  mutable std::mutex gate;
  std::set<std::string> owners;
};

struct ScriptedPermissions final : Permissions, Scripted {
  std::set<Permission> granted;
  std::optional<Answer> answer = Answer::Granted;  // nothing: requests wait for Decide

  // Answers what still waits, so that no task is left without a result when the service goes away.
  ~ScriptedPermissions() override { Decide(Answer::Dismissed); }
  void Decide(Answer decision) {
    // The list is emptied before any result is set. A request made in response then joins the new
    // list instead of altering the one being walked.
    for (const auto& [which, request] : std::exchange(waiting, {})) {
      // Recorded before the result is set, so code that resumes on the answer already finds the
      // permission granted.
      if (decision == Answer::Granted) granted.insert(which);
      request.SetResult(decision);
    }
  }

  bool Has(Permission which) override { return Reply(granted.contains(which)); }
  Task<Answer> Request(Permission which) override {
    Note("Request", which == Permission::Microphone ? "Microphone" : "Notifications");
    // A permission held already is answered at once and never waits. Refusals are not remembered,
    // so the next request asks again.
    if (Has(which)) return Task<Answer>::Done(Answer::Granted);
    // The task is taken before Decide runs, because Decide empties the list that holds its source.
    // With an answer set, the task is complete when it is returned; otherwise it waits for the
    // case.
    const Task<Answer> task = waiting.emplace_back(which, TaskSource<Answer>()).second.Task();
    if (answer) Decide(*answer);
    return task;
  }
  void OpenSettings() override { Note("OpenSettings"); }

 private:
  std::vector<std::pair<Permission, TaskSource<Answer>>> waiting;
};

struct ScriptedPower final : Power, Scripted {
  BatteryFigures battery;
  bool saving = false;
  std::optional<int> thermalStatus;
  std::optional<float> headroom;

  BatteryFigures Battery() override { return Reply(battery); }
  bool IsSaving() override { return Reply(saving); }
  std::optional<int> ThermalStatus() override { return Reply(thermalStatus); }
  // The argument is ignored: the same headroom is reported whatever is asked.
  std::optional<float> ThermalHeadroom(int) override { return Reply(headroom); }
};

struct ScriptedMemory final : Memory, Scripted {
  void Set(std::optional<MemoryFigures> value) {
    // Locked because the figures may be replaced while another thread asks for them; Figures
    // copies them under the same lock.
    const std::lock_guard lock(gate);
    figures = value;
  }

  std::optional<MemoryFigures> Figures() override {
    const std::lock_guard lock(gate);
    return Reply(figures);
  }

 private:
  std::mutex gate;
  std::optional<MemoryFigures> figures;
};

struct ScriptedExitRecords final : ExitRecords, Scripted {
  std::vector<ExitRecord> records;  // the newest first
  std::map<std::int64_t, std::vector<std::string>> traces;
  std::string threads;

  std::vector<ExitRecord> Latest(int count) override { return First(records, count); }
  // An unknown time yields an empty trace rather than an error, because the lookup creates an
  // empty entry for it.
  std::vector<std::string> Trace(std::int64_t time, int lines) override { return First(traces[time], lines); }
  std::string DumpThreads() override { return Reply(threads); }

 private:
  template <class T>
  std::vector<T> First(std::vector<T> all, int count) {
    // Cuts the copy, not the original: of three records a count of 2 returns the first two, and a
    // count of 5 returns all three. The minimum keeps resize from padding the list with empty
    // entries.
    all.resize(std::min(all.size(), std::size_t(count)));
    return Reply(all);
  }
};

// Brightness, wakefulness and the clipboard are not listed as calls; a case checks the fields.
// They pass through Reply, so a failing call leaves them unchanged.
struct ScriptedScreen final : Screen, Scripted {
  float brightness = SystemBrightness;
  bool awake = false;
  std::string clipboard;

  void SetBrightness(float level) override {
    // A negative level means a return to the system's brightness. Others are clamped, so 2 becomes
    // 1 and 0 becomes LowestBrightness.
    brightness = Reply(level < 0 ? SystemBrightness : std::clamp(level, LowestBrightness, 1.f));
  }
  void KeepAwake(bool value) override { awake = Reply(value); }
  void Copy(const std::string& text) override { clipboard = Reply(text); }
  std::string Paste() override { return Reply(clipboard); }
  bool OpenLink(const std::string& address) override {
    // A rejected address returns false before Note, so it is not listed and does not throw even
    // while `failing` is set.
    if (!IsSafeLink(address)) return false;
    Note("OpenLink", address);
    return true;
  }
};

}  // namespace engine
