#pragma once

#include <filesystem>
#include <memory>

#include "engine/base.h"
#include "engine/device/device.h"

namespace engine {

// `root` is where /proc and /sys are looked for: tests have their own.
std::shared_ptr<NetworkWatch> MakeRouteWatch(std::filesystem::path root = "/");
std::shared_ptr<Power> MakeSysPower(std::filesystem::path root = "/");
std::shared_ptr<Memory> MakeProcMemory(std::filesystem::path root = "/");
/// Has the C library return large blocks to the system as soon as they are freed, and lets threads share heaps.
void ReturnLargeBlocks();

/// An image picker that always picks `picture`, a PNG file, without asking, and writes the result into `folder`.
std::shared_ptr<ImagePicker> MakeFilePicker(std::filesystem::path picture, std::filesystem::path folder);
std::shared_ptr<VoiceInput> MakeMicrophone();
/// A screen without brightness control. Without a window it keeps a clipboard of its own and opens no link.
std::shared_ptr<Screen> MakeDesktopScreen();
std::shared_ptr<ConnectionNotice> MakeLoggedNotice();
std::shared_ptr<Permissions> MakeGrantedPermissions();

}  // namespace engine
