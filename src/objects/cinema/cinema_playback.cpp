/*
 * Keeps the video on the town's screen in step with the broadcast that the CinemaStore reports.
 * Each Tick compares the store's frame with the open decoder and releases it, opens a new one, or
 * passes on to Follow, which plays or pauses the player unless Correct has to seek first. The
 * player's events lead back into the same methods, so a finished seek is followed up at once. The
 * decoder lives from Open to Release and owns its subscriptions; the mesh, material and screen
 * object stay for the whole life of the playback.
 */
#include "objects/cinema/cinema_playback.h"

#include "engine/render/renderer.h"
#include "protocol/localization.h"
#include "world/engine_position.h"
#include "world/materials/world_shaders.h"
#include "world/sky/air_layer.h"

namespace orvessa {
namespace {

const PropertyId MainTex("_MainTex");
// Left is the larger x, so range tests run from Right to Left.
constexpr float Left = 2.64f, Right = -2.28f, Bottom = -1.16f, Top = 1.6075f, Front = 0.189f, Back = 0.181f;
constexpr double OpenSeconds = 30, SeekSeconds = 15, RetrySeconds = 15, CorrectionSeconds = 2;
constexpr double ForcedDrift = 0.15, PlayingDrift = 1.25, PausedDrift = 0.1, LastMoment = 0.05;
constexpr const char *Waiting = L::N("Ожидание эфира…"), *Loading = L::N("Загрузка видео…");

Owned<Mesh> BuildScreenMesh() {
  std::vector<Vec3> points;
  std::vector<Vec2> uvs;
  for (const float z : {Front, Back}) {
    points.insert(points.end(), {{Left, Bottom, z}, {Right, Bottom, z}, {Right, Top, z}, {Left, Top, z}});
    uvs.insert(uvs.end(), {{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  }
  MeshData data;
  data.name = "Dunmar TV source screen planes";
  data.Write(Attribute::Position, points);
  data.Write(Attribute::Uv0, uvs);
  // Points 0 to 3 are the front plane and 4 to 7 the back one. The back triangles are wound the
  // other way, so the two planes face in opposite directions.
  data.AddPart(std::array<std::uint32_t, 12>{0, 1, 2, 0, 2, 3, 4, 6, 5, 4, 7, 6});
  data.FitBounds();
  return Mesh::Create(std::move(data), false);
}

}  // namespace

DunmarCinemaPlayback::DunmarCinemaPlayback(const CinemaStore& store, const Clock& clock,
                                           std::shared_ptr<HttpTransport> network)
    : store(store), clock(clock), network(std::move(network)), lastTick(clock.Now()), notice(Waiting) {
  Shader* shader = shading::UsableShader("Mobile/CinemaScreen");
  if (!shader) throw InvalidOperationError("Tavrin TV shader missing");
  mesh = BuildScreenMesh();
  material = Material::Create(*shader, "Tavrin TV screen");
  screen = Owned<SceneObject>(SceneObject::Create("Tavrin TV screen"));
  screen->SetPosition(EnginePosition(CinemaStore::ScreenPosition));
  auto& renderer = screen->Add<MeshRenderer>();
  renderer.mesh = mesh;
  renderer.materials = {material};
  renderer.castsShadows = renderer.receivesShadows = false;
}

bool DunmarCinemaPlayback::Hit(const Ray& ray) const {
  // Subtracting the position is enough, because the constructor gives the screen neither a
  // rotation nor a scale.
  const Ray own{ray.origin - screen->Position(), ray.direction};
  // A ray parallel to the screen would make the division below blow up.
  if (std::abs(own.direction.z) < 1e-5f) return false;
  const float distance = (Front - own.origin.z) / own.direction.z;
  const Vec3 point = own.At(distance);
  return distance > 0 && point.x >= Right && point.x <= Left && point.y >= Bottom && point.y <= Top;
}

void DunmarCinemaPlayback::Tick() {
  // The step is capped at 0.25 s, so after a long gap the volume below moves by 0.5 at most. The
  // clock is noted even when Tick returns early.
  const double now = clock.Now(), seconds = std::clamp(now - std::exchange(lastTick, now), 0.0, 0.25);
  const std::optional<CinemaFrame>& frame = store.Frame();
  // Tested before freshness, so that a stopped broadcast keeps its own notice when its frame grows
  // old.
  if (frame && frame->Stopped()) return Release(L::N("Эфир выключен"));
  // The lines below dereference the frame, so they rely on Fresh being false when there is none.
  if (!store.Fresh(now)) return Release(Waiting);
  // A change of session, track or address drops the old decoder. Clearing retryAt lets the new
  // video open in this same Tick instead of waiting out the failure of the last one.
  if (std::tie(frame->session, frame->track, frame->url) != std::tie(identity[0], identity[1], identity[2])) {
    Release(Loading);
    identity = {frame->session, frame->track, frame->url};
    retryAt = 0;
  }
  if (!decoder) return now < retryAt ? void() : Open(frame->url);
  const bool prepared = decoder->player->IsPrepared();
  // One deadline serves both waits: 30 s for opening, and 15 s for each seek.
  if ((!prepared || decoder->seeking) && now > decoder->deadline) return Fail();
  if (!prepared) return;
  // The flag stays set until Correct consumes it, so a revision that changes during a seek is
  // still acted on afterwards.
  decoder->forceSync |= std::exchange(decoder->revision, frame->revision) != frame->revision;
  // The frame's volume is in thousandths. At 2 per second, a fade from 0 to a volume of 500 (0.5)
  // takes a quarter of a second.
  decoder->audio->volume = MoveTowards(decoder->audio->volume, float(frame->volume) / 1000, 2 * float(seconds));
  if (!decoder->seeking) Follow(*frame);
}

void DunmarCinemaPlayback::Follow(const CinemaFrame& frame) {
  const double position = store.PositionSeconds(clock.Now());
  // Once a seek has begun, the player must stay paused, so nothing below may run.
  if (Correct(frame, position)) return;
  const bool running = frame.Playing() && position < double(frame.durationMs) / 1000;
  // A paused broadcast needs a first picture, too.
  running || !decoder->hasFrame ? decoder->player->Play() : decoder->player->Pause();
  notice = !running ? L::N("Пауза эфира") : decoder->hasFrame ? L::N("Прямой эфир") : Loading;
  decoder->audio->muted = !frame.Playing() || !decoder->hasFrame;
}

// Returns true if the video has drifted too far, and is being corrected.
bool DunmarCinemaPlayback::Correct(const CinemaFrame& frame, double position) {
  VideoPlayer& player = *decoder->player;
  // The target stays 0.05 s short of the end: with a length of 60 s, a position of 75 s gives
  // 59.95 s.
  const double target = std::min(position, std::max(0.0, player.Length() - LastMoment)),
               drift = std::abs(player.Time() - target);
  // After a new revision, even a small drift is corrected. While playing, a drift of 0.5 s leads
  // to a seek if forced, but is otherwise tolerated up to 1.25 s.
  const bool forced = std::exchange(decoder->forceSync, false) && drift > ForcedDrift;
  if (!(forced || drift > (frame.Playing() ? PlayingDrift : PausedDrift)) || clock.Now() < decoder->nextCorrection)
    return false;
  // All state is set before Seek is called, so that the event handlers find it complete whenever
  // they run.
  decoder->seeking = decoder->audio->muted = true;
  decoder->hasFrame = false;
  decoder->deadline = clock.Now() + SeekSeconds;
  decoder->nextCorrection = clock.Now() + CorrectionSeconds;
  player.Pause();
  player.Seek(target);
  return true;
}

void DunmarCinemaPlayback::Open(const std::string& url) {
  notice = Loading;
  Decoder& made = decoder.emplace(Decoder{});
  made.deadline = clock.Now() + OpenSeconds;
  made.texture = RenderTexture::Create({.name = "Tavrin TV 1024x576", .width = 1024, .height = 576, .depth = false});
  made.object = Owned<SceneObject>(SceneObject::Create("Tavrin TV decoder", screen.Get()));
  made.audio = made.object->Add<AudioSource>();
  made.audio->volume = 0;
  made.audio->muted = true;
  VideoPlayer& player = made.object->Add<VideoPlayer>(network);
  made.player = player;
  made.events.push_back(player.prepared.Subscribe([this] { Prepared(); }));
  made.events.push_back(player.pictureReady.Subscribe([this] { FrameReady(); }));
  // Seeking must be cleared before Tick, which otherwise would not call Follow. A picture that
  // arrived during the seek was held back by FrameReady and is shown now.
  made.events.push_back(player.seeked.Subscribe([this] {
    decoder->seeking = false;
    if (decoder->hasFrame) Show();
    Tick();
  }));
  made.events.push_back(player.ended.Subscribe([this] { decoder->audio->muted = true; }));
  made.events.push_back(player.failed.Subscribe([this](const std::string&) { Fail(); }));
  // Opened last, when all handlers are subscribed and the decoder is filled in.
  player.Open(url, made.texture, made.audio);
}

// A video that cannot seek or has no length cannot be kept in step, so it counts as failed.
void DunmarCinemaPlayback::Prepared() { decoder->player->CanSeek() && decoder->player->Length() > 0 ? Tick() : Fail(); }

void DunmarCinemaPlayback::FrameReady() {
  if (!store.Fresh(clock.Now())) return;
  decoder->hasFrame = true;
  if (decoder->seeking) return;
  Show();
  // For a paused broadcast, Follow lets the player run just to get this first picture.
  if (!store.Frame()->Playing()) decoder->player->Pause();
}

void DunmarCinemaPlayback::Show() { material->values.Set(MainTex, Ref<Texture>(decoder->texture.Get())); }

bool DunmarCinemaPlayback::ShowsPicture() const { return material->values.Holds(MainTex); }

std::string DunmarCinemaPlayback::Notice() const { return L::T(notice); }

// The identity is kept, so the next Tick does not clear retryAt and the same video waits 15 s
// before it is opened again.
void DunmarCinemaPlayback::Fail() {
  Release(L::N("Видео недоступно. Повторяем подключение…"));
  retryAt = clock.Now() + RetrySeconds;
}

// Destroys the decoder's texture, which makes the screen black again.
void DunmarCinemaPlayback::Release(const char* why) {
  decoder.reset();
  notice = why;
}

}  // namespace orvessa
