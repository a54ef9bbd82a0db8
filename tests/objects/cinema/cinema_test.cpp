/*
 * Plays a film from a local TLS server, first through the cinema playback that follows a broadcast
 * and then through the video player itself. Broadcast puts a frame into the store, Tick makes the
 * playback act on it, and the notice and picture show the result. The server picks its answer by
 * the request's path, so a test chooses a whole film, a cut one, a redirect or silence by name.
 * The playback runs on a manual clock, so long pauses cost no real time.
 */
#include <gmock/gmock.h>

#include "engine/audio/audio.h"
#include "objects/cinema/cinema_playback.h"
#include "protocol/localization.h"
#include "runtime/files.h"
#include "runtime/resources.h"
#include "support/engine/engine_fixture.h"
#include "support/http_server.h"

namespace orvessa {
namespace {

// The sample film: ten seconds, with a bell at the first.
class Film : public EngineFixture {
 protected:
  Film() : EngineFixture(Pictures) {}

  void Answer(HttpExchange& exchange) {
    const std::string& name = exchange.Request().target;
    if (name == "/never") return exchange.Stall();
    if (name == "/moved") return exchange.Reply(302, "", {{"Location", "/whole"}});
    if (name == "/text") return exchange.Reply(200, "This is no video at all");
    if (name == "/list.m3u8")
      return exchange.Reply(
          200, "#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\n" + server.Origin() + "/whole\n#EXT-X-ENDLIST\n");
    // The first third of the film is handed out as if it were the whole: length and ranges agree
    // with each other, and what is missing shows in the video data alone.
    const ByteSpan file = ByteSpan(bytes).first(name == "/cut" ? bytes.size() / 3 : bytes.size());
    const std::optional<std::string> range = exchange.Request().headers.Find("Range");
    if (!range) return exchange.Reply(200, file);
    // For bytes=100-199 the number read is 100, as stoul stops at the dash; the end is ignored and
    // the rest of the file is sent.
    const std::size_t from = std::stoul(range->substr(range->find('=') + 1));
    exchange.Reply(206, file.subspan(from),
                   {{"Content-Range", Concat("bytes ", from, "-", file.size() - 1, "/", file.size())}});
  }

  // Applies a frame of the broadcast, which the server sends once a second.
  void Broadcast(const std::string& name, std::int64_t positionMs, std::string status = "playing") {
    ASSERT_TRUE(store.Accept(
        {"session", "track", server.Origin() + name, std::move(status), ++revision, positionMs, 10'000, 1000},
        clock.Now(), 0));
  }
  void TickUntil(const char* notice) {
    // Tick is part of the condition, so the playback moves on with each step while the notice is
    // awaited.
    StepUntil([&] { return playback.Tick(), playback.Notice() == L::T(notice); });
  }

  // Members are destroyed from the last to the first: the playback goes before the store, clock
  // and network it was given, and the server before the bytes it sends.
  const Bytes bytes = ReadFile(ResourceFolder().parent_path() / "content/web/harbour.mp4", 16 << 20);
  support::HttpServer server{[this](HttpExchange& exchange) { Answer(exchange); }, support::HttpServer::Security::Tls};
  const std::shared_ptr<HttpTransport> network = MakeHttpTransport(server.ClientOptions());
  ManualClock clock;
  CinemaStore store;
  std::int64_t revision = 0;
  DunmarCinemaPlayback playback{store, clock, network};
};

constexpr const char* Unavailable = "Видео недоступно. Повторяем подключение…";

TEST_F(Film, TheScreenFollowsTheBroadcast) {
  Broadcast("/whole", 6000);
  TickUntil("Прямой эфир");
  EXPECT_TRUE(playback.ShowsPicture());
  Broadcast("/whole", 6000, "paused");
  TickUntil("Пауза эфира");
  // No frame arrives during these five seconds, so even a paused broadcast counts as lost and its
  // picture is hidden.
  clock.Advance(5);
  playback.Tick();
  EXPECT_EQ(std::pair(playback.Notice(), playback.ShowsPicture()), std::pair(L::T("Ожидание эфира…"), false));
}

TEST_F(Film, WhatIsNoWholeVideoLeavesTheScreenBlack) {
  for (const char* name : {"/cut", "/text", "/moved", "/list.m3u8"}) {
    Broadcast(name, 7000);
    TickUntil(Unavailable);
    EXPECT_FALSE(playback.ShowsPicture()) << name;
  }
  // The redirect and the playlist both lead to /whole, so a request for it would mean that one of
  // them was followed.
  EXPECT_THAT(server.Requests(), testing::Each(testing::Field(&ReceivedRequest::target, testing::Ne("/whole"))));
}

TEST_F(Film, AVideoThatNeverComesIsGivenUpAndTriedAgainLater) {
  const auto after = [&](double seconds) {
    // The clock moves first, so the new frame carries the current time; with a stale one the
    // notice would be about the broadcast and not about loading.
    clock.Advance(seconds);
    Broadcast("/never", 0);
    playback.Tick();
    return playback.Notice();
  };
  after(0);
  StepUntil([&] { return server.Requests().size() == 1; });
  EXPECT_EQ(after(30), L::T("Загрузка видео…"));
  // Loading still shows at 30 seconds and is given up by 30.5. At 45 the notice is unchanged, and
  // at 45.5, which is 15 seconds after giving up, loading begins again.
  EXPECT_EQ(after(0.5), L::T(Unavailable));
  StepUntil([&] { return server.ConnectionsOpen() == 0; });
  EXPECT_EQ(after(14.5), L::T(Unavailable));
  EXPECT_EQ(after(0.5), L::T("Загрузка видео…"));
}

class Player : public Film {
 protected:
  Owned<RenderTexture> picture = RenderTexture::Create({.width = 64, .height = 64, .depth = false});
  Owned<SceneObject> object{SceneObject::Create("player")};
  AudioSource& sound = object->Add<AudioSource>();
  VideoPlayer& player = object->Add<VideoPlayer>(network);
};

TEST_F(Player, SeeksBeforeItIsPreparedAndPlaysFittedAndWithSound) {
  bool arrived = false;
  const Subscription seeks = player.seeked.Subscribe([&] { arrived = true; });
  player.Open(server.Origin() + "/whole", picture.Get(), sound);
  player.Seek(1.1);
  StepUntil([&] { return arrived; });
  EXPECT_EQ(std::tuple(player.Time(), player.Width(), player.Height()), std::tuple(1.1, 640, 360));
  const Bytes pixels = ReadPixels(*picture);
  // Rows run from the bottom up, with four bytes a pixel and blue third. A picture of 640 by 360
  // fitted into 64 by 64 takes 36 rows and leaves bars of 14, so rows 5 and 58 are black while 16
  // and 42 lie inside the picture.
  const auto blue = [&](int row) { return int(pixels[(row * 64 + 60) * 4 + 2]); };
  EXPECT_EQ(std::pair(blue(5), blue(58)), std::pair(0, 0));
  EXPECT_GT(blue(42), blue(16)) << "the sky is above the water";

  player.Play();
  StepUntil([&] { return std::ranges::max(engine.audio.Mix(480)) > 0.02f; });
}

TEST_F(Player, MayBeClosedFromWithinEachEvent) {
  for (Event<>* event : {&player.prepared, &player.pictureReady, &player.seeked, &player.ended}) {
    bool closed = false;
    const Subscription closing = event->Subscribe([&] {
      player.Close();
      closed = true;
    });
    // Once closed, the player may report no further seek. When seeked is the event under test,
    // both handlers belong to the same report, so this one may find closed already true.
    const Subscription late = player.seeked.Subscribe([&] { EXPECT_TRUE(!closed || event == &player.seeked); });
    player.Open(server.Origin() + "/whole", picture.Get(), sound);
    // Close to the end of the ten seconds, so that ended comes soon.
    player.Seek(9.8);
    player.Play();
    StepUntil([&] { return closed; });
    Step();
    EXPECT_FALSE(player.IsPrepared());
  }
}

}  // namespace
}  // namespace orvessa
