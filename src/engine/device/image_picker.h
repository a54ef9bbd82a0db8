#pragma once

#include <string>

namespace engine {

/// Lets the player choose a picture.
class ImagePicker {
 public:
  enum class Phase { Idle, Picking, Decoding, Done, Cancelled, Failed };

  virtual ~ImagePicker() = default;

  /// Forgets an earlier pick and removes its file.
  virtual void Reset() = 0;
  /// Starts a pick; larger pictures are shrunk. False while another pick is in progress.
  virtual bool Pick(int longestSide) = 0;
  virtual Phase State() = 0;
  virtual int Width() = 0;
  virtual int Height() = 0;
  /// Path of a file of RGBA rows, bottom row first.
  virtual std::string Path() = 0;
  virtual std::string Error() = 0;
};

}  // namespace engine
