/*
 * Stands in for a picture chooser by always picking one fixed PNG file. Pick starts a worker that
 * decodes the picture, shrinks it and writes its raw pixels to a new file, while the caller polls
 * State. The size and path are given out only once the phase is Done. The picker and the worker
 * share the picked file, which is deleted when both have let go.
 */
#include <algorithm>
#include <array>

#include "engine/bitmap.h"
#include "engine/device/image_picker.h"
#include "engine/device/linux/linux_services.h"
#include "runtime/files.h"
#include "runtime/numbers.h"
#include "runtime/task.h"

namespace engine {
namespace {

constexpr std::size_t LargestFile = 64 << 20;
constexpr int LargestSide = 8192;

// Appends the mean colour of a block of pixels, weighted by alpha, so that the colours of transparent pixels do not
// show at an edge.
void AppendMean(const Bitmap& image, glm::ivec2 from, glm::ivec2 to, Bytes& result) {
  // Needs 64 bits: a block of 8192 by 8192 opaque white pixels sums to about 4.4 million million.
  std::array<std::uint64_t, 4> sums{};
  for (int y = from.y; y < to.y; ++y) {
    for (int x = from.x; x < to.x; ++x) {
      const Byte* pixel = &image.pixels[(std::size_t(y) * std::size_t(image.width) + std::size_t(x)) * 4];
      for (int i = 0; i < 3; ++i) sums[i] += unsigned(pixel[i] * pixel[3]);
      sums[3] += pixel[3];
    }
  }
  const auto count = std::uint64_t(to.x - from.x) * std::uint64_t(to.y - from.y);
  // Adding half the divisor rounds to nearest, and a fully transparent block becomes zero instead
  // of dividing by zero. Opaque red beside a transparent pixel stays 255 red, with alpha (255 + 1)
  // / 2 = 128.
  for (int i = 0; i < 3; ++i) result.push_back(sums[3] ? Byte((sums[i] + sums[3] / 2) / sums[3]) : 0);
  result.push_back(Byte((sums[3] + count / 2) / count));
}

Bitmap Shrunk(Bitmap image, int longestSide) {
  const glm::ivec2 size(image.width, image.height);
  const int longest = std::max(size.x, size.y);
  if (longest <= longestSide) return image;
  // Keeps the proportions, rounded: 4000 x 3000 with a longest side of 1000 gives 1000 x 750. The
  // lower bound of 1 keeps very thin pictures from vanishing.
  const glm::ivec2 small = glm::max((size * longestSide + longest / 2) / longest, 1);
  Bitmap result{small.x, small.y};
  for (glm::ivec2 at(0); at.y < small.y; ++at.y) {
    // Each block ends where the next begins, so every pixel counts once: 5 columns shrunk to 2 are
    // split into 0–1 and 2–4. No block is empty, because the result is never larger than the
    // source.
    for (at.x = 0; at.x < small.x; ++at.x) AppendMean(image, at * size / small, (at + 1) * size / small, result.pixels);
  }
  return result;
}

/// A picked file, removed with its last holder, which may be the worker of a pick that has since been reset.
struct PickedFile {
  FilePath path;
  BitmapSize size;

  ~PickedFile() {
    // A destructor must not throw, and the file may never have been written.
    std::error_code ignored;
    std::filesystem::remove(path, ignored);
  }
};

class FilePicker final : public ImagePicker {
 public:
  FilePicker(FilePath picture, FilePath folder) : picture(std::move(picture)), folder(std::move(folder)) {}
  ~FilePicker() override { Reset(); }

  void Reset() override {
    // Does not wait for a running worker, which keeps its own share of the file and so cleans up
    // when it finishes.
    if (decoding) decoding->Ignore();
    decoding.reset();
    picked.reset();
  }
  bool Pick(int longestSide) override {
    if (longestSide < 1) throw RangeError("A picture has at least one pixel", "longestSide");
    if (State() == Phase::Decoding) return false;
    Reset();
    picked = std::make_shared<PickedFile>();
    // A fresh name for each pick keeps the late cleanup of an earlier one from deleting this file.
    picked->path = folder / (NewId() + ".rgba");
    decoding = RunOnWorker([picture = picture, file = picked, longestSide]() mutable {
      // Moves the worker's share into a local, so that it ends with this body, even by an
      // exception, and not with the lambda.
      const std::shared_ptr<PickedFile> result = std::move(file);
      const Bitmap image = Shrunk(DecodePng(ReadFile(picture, LargestFile), LargestSide), longestSide);
      MakeFolders(result->path.parent_path());
      WriteFileSafely(result->path, image.pixels);
      // Written on the worker without a lock; Width and Height read it only after the task has
      // completed.
      result->size = {image.width, image.height};
    });
    return true;
  }
  Phase State() override {
    if (!decoding) return Phase::Idle;
    if (!decoding->IsCompleted()) return Phase::Decoding;
    // Picking and Cancelled never occur here, as there is no dialog.
    return decoding->Error() ? Phase::Failed : Phase::Done;
  }
  int Width() override { return State() == Phase::Done ? picked->size.width : 0; }
  int Height() override { return State() == Phase::Done ? picked->size.height : 0; }
  std::string Path() override { return State() == Phase::Done ? picked->path.string() : ""; }
  std::string Error() override {
    const std::exception_ptr failure = State() == Phase::Failed ? decoding->Error() : nullptr;
    const auto* error = failure ? ErrorAs<std::exception>(failure) : nullptr;
    return error ? error->what() : "";
  }

 private:
  FilePath picture, folder;
  std::shared_ptr<PickedFile> picked;
  std::optional<Task<>> decoding;
};

}  // namespace

std::shared_ptr<ImagePicker> MakeFilePicker(FilePath picture, FilePath folder) {
  return std::make_shared<FilePicker>(std::move(picture), std::move(folder));
}

}  // namespace engine
