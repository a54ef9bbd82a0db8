/*
 * Implements the microphone, screen, connection notice and permissions for a Linux desktop. The
 * first two go through SDL, while the notice only writes to the log and permissions are always
 * granted. The functions at the end hand each one out behind its interface, so callers never see
 * these classes.
 */
#include <SDL2/SDL.h>

#include <mutex>
#include <set>

#include "engine/device/connection_notice.h"
#include "engine/device/linux/linux_services.h"
#include "engine/device/permissions.h"
#include "engine/device/screen.h"
#include "engine/device/voice_input.h"
#include "runtime/log.h"

namespace engine {
namespace {

// A nonzero `device` means that the microphone is open and holds one reference to SDL's audio
// subsystem, which Close gives back.
class Microphone final : public VoiceInput {
 public:
  ~Microphone() override { Close(); }

  void Start() override {
    if (device) return;
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) throw Failure();
    const SDL_AudioSpec wanted{.freq = Rate, .format = AUDIO_S16SYS, .channels = 1, .samples = BlockSamples};
    // Asks for the default capture device. Passing no place for the obtained format makes SDL
    // convert to the wanted one, and without a callback the samples queue up for Read.
    device = SDL_OpenAudioDevice(nullptr, SDL_TRUE, &wanted, nullptr, 0);
    if (!device) {
      // Takes the message before the subsystem is shut down, since later SDL calls may replace
      // what SDL_GetError returns.
      const NotSupportedError failure = Failure();
      SDL_QuitSubSystem(SDL_INIT_AUDIO);
      throw failure;
    }
    // SDL opens devices paused, so nothing would be recorded without this.
    SDL_PauseAudioDevice(device, SDL_FALSE);
  }
  std::vector<std::int16_t> Read() override {
    if (!device) return {};
    if (SDL_GetAudioDeviceStatus(device) == SDL_AUDIO_STOPPED) throw IoError("The microphone is gone");
    // Never waits: it takes what has queued up since the last call, which may be nothing. The
    // second resize trims the result to what SDL really handed over.
    std::vector<std::int16_t> samples(SDL_GetQueuedAudioSize(device) / sizeof(std::int16_t));
    const auto bytes = Uint32(samples.size() * sizeof(std::int16_t));
    samples.resize(SDL_DequeueAudio(device, samples.data(), bytes) / sizeof(std::int16_t));
    return samples;
  }
  void Close() override {
    if (!device) return;
    // Clears `device` while closing, so that a second Close, such as the one in the destructor,
    // does nothing.
    SDL_CloseAudioDevice(std::exchange(device, 0));
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }

 private:
  // One fiftieth of a second of sound, or 20 ms.
  static constexpr Uint16 BlockSamples = Rate / 50;

  static NotSupportedError Failure() { return NotSupportedError(std::string("No microphone: ") + SDL_GetError()); }

  SDL_AudioDeviceID device = 0;
};

// Without a real display, brightness aside, each call has a fallback: the clipboard becomes a
// plain string in this object, links report false, and KeepAwake does nothing.
class DesktopScreen final : public Screen {
 public:
  void SetBrightness(float) override {}
  void KeepAwake(bool awake) override {
    if (HasDesktop()) awake ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
  }
  void Copy(const std::string& text) override {
    if (!HasDesktop()) {
      clipboard = text;
    } else if (SDL_SetClipboardText(text.c_str()) != 0) {
      throw IoError(std::string("The clipboard refused the text: ") + SDL_GetError());
    }
  }
  std::string Paste() override {
    if (!HasDesktop()) return clipboard;
    // SDL allocates the text, and the caller must release it with SDL_free.
    const std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), &SDL_free);
    return text ? text.get() : "";
  }
  bool OpenLink(const std::string& address) override {
    // The order matters: an address that IsSafeLink refuses never reaches SDL.
    return IsSafeLink(address) && HasDesktop() && SDL_OpenURL(address.c_str()) == 0;
  }

 private:
  static bool HasDesktop() {
    // Null until SDL's video is initialised, which counts as no desktop.
    const char* driver = SDL_GetCurrentVideoDriver();
    return driver && std::string_view(driver) != "offscreen";
  }

  std::string clipboard;
};

// The texts are the player's business, so only the changes of state are logged.
class LoggedNotice final : public ConnectionNotice {
 public:
  void Retain(const std::string& owner) override {
    // Logs only when the set goes from empty to one owner: retaining "a", "a" and "b" logs once,
    // and only the release of the last of the two logs again.
    if (Changes([&] { return owners.insert(owner).second && owners.size() == 1; })) Log("kept alive");
  }
  void Release(const std::string& owner) override {
    if (Changes([&] { return owners.erase(owner) && owners.empty(); })) Log("released");
  }
  void SetStatus(const std::string&, const std::string&, const std::string&, int, State now) override {
    // An empty `state` differs from every value, so the first status after a start or ClearStatus
    // is logged too.
    if (Changes([&] { return std::exchange(state, now) != now; })) {
      Log(now == State::Alive ? "alive" : now == State::Dead ? "dead" : "offline");
    }
  }
  void ClearStatus() override {
    if (Changes([&] { return std::exchange(state, {}).has_value(); })) Log("no status");
  }
  void Alert(const std::string& title, const std::string&) override { Log("alert: " + title); }
  void ClearAlert() override {}

 private:
  template <class F>
  bool Changes(F change) {
    // Calls may come from any thread. The lock covers only the change, and the caller logs after
    // it is released.
    const std::lock_guard lock(gate);
    return change();
  }
  static void Log(const std::string& what) { LogInfo("[ConnectionNotice] ", what); }

  std::mutex gate;
  std::set<std::string> owners;
  std::optional<State> state;
};

class GrantedPermissions final : public Permissions {
 public:
  bool Has(Permission) override { return true; }
  Task<Answer> Request(Permission) override { return Task<Answer>::Done(Answer::Granted); }
  void OpenSettings() override {}
};

}  // namespace

std::shared_ptr<VoiceInput> MakeMicrophone() { return std::make_shared<Microphone>(); }
std::shared_ptr<Screen> MakeDesktopScreen() { return std::make_shared<DesktopScreen>(); }
std::shared_ptr<ConnectionNotice> MakeLoggedNotice() { return std::make_shared<LoggedNotice>(); }
std::shared_ptr<Permissions> MakeGrantedPermissions() { return std::make_shared<GrantedPermissions>(); }

}  // namespace engine
