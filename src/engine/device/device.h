#pragma once

#include <memory>

#include "engine/device/device_facts.h"

namespace engine {

class AccountVault;
class ConnectionNotice;
class ExitRecords;
class ImagePicker;
class LoginViewport;
class Memory;
class NetworkWatch;
class Permissions;
class Power;
class Screen;
class ScreenRecorder;
class SoftKeyboard;
class SpeechDictation;
class StackDump;
class Updater;
class VoiceInput;

/// Facts about the device and the services that it offers. An empty service means that the platform does not have it.
/// Unless stated otherwise, services are called on the main thread, and are polled: they never call back. A call that
/// fails throws; a reading that fails is empty, never the old value.
struct Device {
  DeviceFacts facts;

  std::shared_ptr<AccountVault> vault;
  std::shared_ptr<SoftKeyboard> keyboard;
  std::shared_ptr<LoginViewport> loginViewport;
  std::shared_ptr<NetworkWatch> network;
  std::shared_ptr<Updater> updater;
  std::shared_ptr<ImagePicker> imagePicker;
  std::shared_ptr<ScreenRecorder> recorder;
  std::shared_ptr<SpeechDictation> dictation;
  std::shared_ptr<VoiceInput> voice;
  std::shared_ptr<ConnectionNotice> connectionNotice;
  std::shared_ptr<Permissions> permissions;
  std::shared_ptr<Power> power;
  std::shared_ptr<Memory> memory;
  std::shared_ptr<ExitRecords> exitRecords;
  std::shared_ptr<Screen> screen;
  std::shared_ptr<StackDump> stackDump;
};

}  // namespace engine
