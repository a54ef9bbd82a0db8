/*
 * Takes one picture choice through its phases. Start asks the device for a picture, Poll follows
 * the device once a frame, and when the device is done a worker reads the finished file. Poll then
 * returns the picture a single time and goes back to Idle. Exceptions from starting, following or
 * reading end in Fail, which sets the text and the phase together.
 */
#include "community/emblems/emblem_image_picker.h"

#include "protocol/localization.h"
#include "runtime/log.h"

namespace orvessa {

bool EmblemImagePicker::Start() {
  if (Busy()) return false;
  reading.reset();
  error.clear();
  if (!device) {
    Fail(L::T("Выбор изображения доступен на телефоне."));
    return false;
  }
  try {
    device->Reset();
    if (!device->Pick(LongestSide)) return false;
    phase = Phase::Picking;
    return true;
  } catch (const std::exception& problem) {
    Fail(problem.what());
    return false;
  }
}

std::shared_ptr<const EmblemSource> EmblemImagePicker::Poll() {
  if (reading && reading->IsCompleted()) {
    // Taking the task out first leaves `reading` empty, so the result is delivered once and a
    // failure rethrown by Wait does not come back in the next frame.
    const Task<std::shared_ptr<const EmblemSource>> finished = *std::exchange(reading, {});
    phase = Phase::Idle;
    Release();
    try {
      return finished.Wait();
    } catch (const std::exception& problem) {
      Fail(RootCause(problem).what());
      return nullptr;
    }
  }
  if (Busy() && !reading) {
    try {
      Follow();
    } catch (const std::exception& problem) {
      Fail(problem.what());
    }
  }
  return nullptr;
}

void EmblemImagePicker::Follow() {
  using Device = engine::ImagePicker::Phase;
  switch (device->State()) {
    // Follow runs only while a choice is under way, so a device that is idle again counts as a
    // cancellation.
    case Device::Idle:
    case Device::Cancelled: phase = Phase::Cancelled; break;
    case Device::Picking: phase = Phase::Picking; break;
    case Device::Decoding: phase = Phase::Decoding; break;
    case Device::Done:
      phase = Phase::Decoding;
      // Path and size are copied here, so the worker does not touch the device. Once `reading` is
      // set, Poll stops calling Follow and waits for the task.
      reading = RunOnWorker([path = FilePath(device->Path()), width = device->Width(), height = device->Height()] {
        return Read(path, width, height);
      });
      break;
    case Device::Failed: Fail(device->Error());
  }
}

std::shared_ptr<const EmblemSource> EmblemImagePicker::Read(const FilePath& path, int width, int height) {
  if (!Between(width, 1, LargestSide) || !Between(height, 1, LargestSide)) throw DataError("Invalid picture size");
  const std::size_t size = std::size_t(width) * std::size_t(height) * 4;
  // At the limit of 4096 x 4096 the size is 67,108,864 bytes. The extra byte keeps a longer file
  // from being cut to a length that would pass the check below.
  Bytes pixels = ReadFile(path, size + 1);
  if (pixels.size() != size) throw DataError("Truncated picture");
  return std::make_shared<const EmblemSource>(std::move(pixels), width, height);
}

void EmblemImagePicker::Fail(std::string text) {
  error = std::move(text);
  phase = Phase::Failed;
}

void EmblemImagePicker::Forget() {
  if (!Busy()) phase = Phase::Idle;
}

void EmblemImagePicker::Release() const {
  if (!LogFailure("[ResidenceEmblem] picker reset failed", [this] { device->Reset(); })) return;
}

}  // namespace orvessa
