#pragma once

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/video/video_player.h"
#include "runtime/clock.h"
#include "settings/base.h"
#include "state/messages/cinema.h"

namespace orvessa {

// The town's screen, with a decoder that is kept in step with the server's broadcast. Black while there is no picture.
class DunmarCinemaPlayback {
 public:
  // Throws InvalidOperationError if the screen's shader is missing.
  DunmarCinemaPlayback(const CinemaStore& store, const Clock& clock, std::shared_ptr<HttpTransport> network);

  // Once a frame.
  void Tick();
  bool Hit(const Ray& ray) const;

  bool ShowsPicture() const;
  // Returns the state of the broadcast as a text for the player. Not shown anywhere yet.
  std::string Notice() const;

 private:
  // Everything that belongs to one opened video.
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
  void Follow(const CinemaFrame& frame);
  bool Correct(const CinemaFrame& frame, double position);
  void Prepared();
  void FrameReady();
  void Show();
  void Fail();
  void Release(const char* why);

  const CinemaStore& store;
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
