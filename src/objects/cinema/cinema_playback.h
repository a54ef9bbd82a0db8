#pragma once

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/video/video_player.h"
#include "runtime/clock.h"
#include "settings/base.h"
#include "state/messages/cinema.h"

namespace orvessa {

// The town's screen, and the decoder that it keeps in step with the server's broadcast. Without a picture it is black.
class DunmarCinemaPlayback {
 public:
  // InvalidOperationError without its shader.
  DunmarCinemaPlayback(const MainCinemaState& state, const Clock& clock, std::shared_ptr<HttpTransport> network);

  // Once a frame.
  void Tick();
  bool Hit(const Ray& ray) const;

  bool ShowsPicture() const;
  // How the broadcast stands, for the player. Nothing shows it yet.
  std::string Notice() const;

 private:
  // All that goes with one opening of a video.
  struct Decoder {
    Owned<RenderTexture> texture;
    Owned<SceneObject> object;
    Ref<VideoPlayer> player;
    Ref<AudioSource> audio;
    std::vector<Subscription> events;
    std::int64_t revision = -1;
    bool seeking = false, hasFrame = false, forceSync = true;
    double deadline = 0, nextCorrection = 0;
  };

  void Open(const std::string& url);
  void Follow(const MainCinemaFrame& frame);
  bool Correct(const MainCinemaFrame& frame, double position);
  void Prepared();
  void FrameReady();
  void Show();
  void Fail();
  void Release(const char* why);

  const MainCinemaState& state;
  const Clock& clock;
  std::shared_ptr<HttpTransport> network;
  Owned<Mesh> mesh;
  Owned<Material> material;
  Owned<SceneObject> screen;
  std::optional<Decoder> decoder;
  std::array<std::string, 3> identity;  // session, track and address
  double retryAt = 0, lastTick;
  const char* notice;
};

}  // namespace orvessa
