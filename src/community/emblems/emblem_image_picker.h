#pragma once

#include <memory>
#include <optional>

#include "community/emblems/emblem_source.h"
#include "engine/device/image_picker.h"
#include "runtime/files.h"
#include "runtime/task.h"

namespace orvessa {

// Lets the player choose a picture, and reads the file that the device has made of it.
class EmblemImagePicker final : public MainTasks {
 public:
  static constexpr int LongestSide = 1024, LargestSide = 4096;
  enum class Phase { Idle, Picking, Decoding, Ready, Cancelled, Failed };

  // `device` is null when the device has no pictures to choose from.
  explicit EmblemImagePicker(std::shared_ptr<engine::ImagePicker> device) : device(std::move(device)) {}
  ~EmblemImagePicker() { StopTasks(); }

  bool Supported() const { return device != nullptr; }
  Phase CurrentPhase() const { return phase; }
  bool Busy() const { return phase == Phase::Picking || phase == Phase::Decoding; }
  const std::string& Error() const { return error; }

  // Returns false when the choice cannot start.
  bool Start();
  // To be called once a frame. Returns the picture as soon as it has been read.
  std::shared_ptr<const EmblemSource> Poll();
  // Called when a failure or cancellation has been handled.
  void Forget();

  // Reads a file of RGBA rows, bottom row first. Any thread.
  static std::shared_ptr<const EmblemSource> Read(const FilePath& path, int width, int height);

 private:
  void Follow();
  void Fail(std::string text);
  void Release() const;

  std::shared_ptr<engine::ImagePicker> device;
  Phase phase = Phase::Idle;
  std::optional<Task<std::shared_ptr<const EmblemSource>>> reading;
  std::string error;
};

}  // namespace orvessa
