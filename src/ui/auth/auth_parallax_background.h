#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/render/texture.h"
#include "runtime/subscription.h"
#include "runtime/task.h"
#include "ui/auth/parallax_air.h"
#include "ui/auth/parallax_pictures.h"
#include "ui/base.h"

namespace orvessa {

/// Unpacks the pictures of the landscape asynchronously, so that building it delays no frame. The destructor unloads
/// the pictures that have arrived.
class AuthParallaxPictures {
 public:
  AuthParallaxPictures();
  ~AuthParallaxPictures();

  bool AreReady() const;

 private:
  const CancelSource end;
  std::vector<Task<Ref<Texture>>> pictures;
};

/// The harbour behind the sign-in and the lobby, seen from the deck of a ship. Its layers lie on one stage that covers
/// the host; they sway slowly and lean towards the pointer, the near ones more than the far ones.
class AuthParallaxBackground {
 public:
  static constexpr float Width = parallax::StageWidth, Height = parallax::StageHeight;

  enum class Start { Now, WhenReady };

  /// `input` is the element whose pointer steers the view. Throws when a picture is missing, and then leaves nothing
  /// behind. With Start::WhenReady, all this happens in a later Tick, and a plain colour is shown until then.
  AuthParallaxBackground(Ref<Element> host, Ref<Element> input, Start start = Start::Now);
  AuthParallaxBackground(const AuthParallaxBackground&) = delete;
  AuthParallaxBackground& operator=(const AuthParallaxBackground&) = delete;
  ~AuthParallaxBackground() { Dispose(); }

  /// Without `animate` the picture stands still and forgets the pointer.
  void Tick(double frameSeconds, bool animate);
  /// Removes the stage and unloads its pictures. Afterwards no call has any effect.
  void Dispose();
  /// Seconds of animation so far.
  double Elapsed() const { return seconds; }

 private:
  void Begin();
  void Build();
  void Listen();
  Ref<Element> Picture(const Ref<Element>& parent, const parallax::Cutout& cutout, Vec2 size = {Width, Height});
  void Fit();
  void Aim(const PointerEvent& event);
  void ForgetPointer();
  void Paint();
  void PaintBirds(Vec2 lean);

  std::unique_ptr<AuthParallaxPictures> pictures;
  Ref<Element> host, input, stage, sky, mistBack, mistFront, ship, ropeLeft, ropeRight;
  std::array<Ref<Element>, parallax::Birds.size()> birds;
  Ref<ParallaxAir> air;
  std::vector<Ref<Texture>> textures;
  Owned<Texture> toneTexture;
  std::vector<Subscription> handlers;

  Vec2 target{0}, look{0};  // -1 to 1, y downwards; `look` follows `target`
  double seconds = 0, pointerTime = 0;
  bool pointerActive = false;
};

}  // namespace orvessa
