/*
 * Ties the game's sounds together: it owns the playback, the cues, the listener and the sources of
 * world, combat and footstep sounds. `BindAudioBank` comes first, as nothing plays without a bank;
 * the combat bindings arrive later through a task. `UpdateGameAudio` runs the frame: it watches
 * the output, updates the world's sounds and then ticks the playback. Packets and clicks come in
 * between. The playback is created on demand and dropped when the output restarts, so the other
 * parts must let go of it first.
 */
#include "audio/gameplay/game_audio.h"

#include "audio/sound_names.h"
#include "engine/audio/audio.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "runtime/format.h"
#include "session/client_state.h"
#include "state/combat/combat_store.h"
#include "state/messages/message_opcodes.h"
#include "state/messages/play_sound.h"

namespace orvessa {
namespace {

constexpr Vec3 EarsAboveFeet(0, 1.5f, 0);
constexpr double ShortestClickSeconds = 0.07;
constexpr float ClickVolume = 0.5f;
constexpr int TileShift = 15, TileOfOriginX = 20, TileOfOriginY = 18;

// A tile is 32768 units wide. The shift rounds down for negative numbers too, so x = 40000 and y =
// -1 give "21_17".
std::string TileName(WorldPosition at) {
  return Concat((at.x >> TileShift) + TileOfOriginX, '_', (at.y >> TileShift) + TileOfOriginY);
}

}  // namespace

GameAudio::GameAudio(Engine& engine, ClientState& client, const SoundScene& scene)
    : engine(engine),
      client(client),
      scene(scene),
      cues(client.stores.world, scene),
      clicks(GameAudioSettings::InterfaceClicked().Subscribe([this] { InterfaceAudioClicked(); })) {}

// A running `AcceptBindings` uses members of this object, so it must end before they are
// destroyed.
GameAudio::~GameAudio() { StopTasks(); }

void GameAudio::BindAudioBank(std::shared_ptr<AudioBank> opened) {
  // Stops a load that was meant for the previous bank, and the reset ends the old playback before
  // the bank is replaced.
  StopTasks();
  ResetGameAudio();
  bank = std::move(opened);
  if (bank && !combat) AcceptBindings().Detach();
}

Task<> GameAudio::AcceptBindings() {
  try {
    const Snapshot<GameAudioBindings> bindings = co_await GameAudioBindings::Load();
    // The bindings name clips of one bank version. With another version combat stays silent, while
    // the other sounds still work.
    if (bindings->BankVersion() == bank->Version())
      combat.emplace(client.stores.world, scene, cues, bindings);
    else
      LogWarning("Таблица игровых звуков относится к другой версии аудиоресурсов.");  // untranslated
  } catch (const Error& error) {
    // Only the first failure is logged, as each newly bound bank may try again.
    if (std::exchange(bindingsFailed, true)) co_return;
    LogWarning("Таблица игровых звуков недоступна: ", RootCause(error).what());  // untranslated
  }
}

// Gives null without a bank or while the application is paused. The pointer must not be kept
// across frames, because a restart of the output replaces the playback.
GameAudioPlayback* GameAudio::EnsureGameAudio() {
  if (!bank || client.applicationPaused) return nullptr;
  if (playback) return playback.get();
  const auto position = [this](int objectId) -> std::optional<Vec3> {
    // The drawn position comes first, so that a sound matches what is seen. The position in the
    // world state serves actors that are not drawn.
    if (const std::optional<Vec3> presented = scene.PresentedPosition(objectId)) return presented;
    const WorldEntity* actor = client.stores.world.Find(objectId);
    return actor ? std::optional(SoundPlace(actor->position)) : std::nullopt;
  };
  playback = std::make_unique<GameAudioPlayback>(bank, client.clock, engine.device.facts.memoryMb, position);
  playback->started = [this](std::string_view name) { SoundStarted.Raise(name); };
  return playback.get();
}

void GameAudio::UpdateGameAudio() {
  // The same condition as in `EnsureGameAudio`, which is why its result can be dereferenced below.
  if (!bank || client.applicationPaused) return;
  // Runs first because it may end the playback, which is then created anew in the same frame.
  WatchAudioOutput();
  if (const WorldEntity* player = client.stores.world.Player(); player && client.Stage() == SessionStage::InWorld)
    UpdateGameplayAudio(*player, *EnsureGameAudio());
  // Also ticks outside the world, where clicks and sounds from packets can still play.
  if (playback) playback->Tick();
}

void GameAudio::UpdateGameplayAudio(const WorldEntity& player, GameAudioPlayback& sounds) {
  UpdateGameplayListener(player);
  if (!worldAudio) worldAudio.emplace(client.clock);
  worldAudio->SetNight(night);
  worldAudio->Tick(TileName(player.position), SoundPlace(player.position), sounds);
  cues.Update(client.clock.Now(), sounds);
  if (const SceneObject* body = scene.Avatar(player.objectId))
    footsteps.Update(player, body->Position(), client.clock.Now(), cues, sounds);
}

void GameAudio::UpdateGameplayListener(const WorldEntity& player) {
  if (!listener) {
    listener = Owned<SceneObject>(&SceneObject::Create("PlayerAudioListener"));
    engine.audio.listener = listener.Get();
  }
  // The ears are at the character but turn with the camera, so distance follows the body while
  // left and right match the picture.
  listener->SetPosition(scene.PlaceOf(player) + EarsAboveFeet);
  if (const SceneObject* camera = scene.GameplayCamera()) listener->SetRotation(camera->Rotation());
}

// A missing output is searched for repeatedly, since headphones may be plugged in during the game.
void GameAudio::WatchAudioOutput() {
  // A phone is expected to be heard only while it has the focus, other devices at any time.
  const bool hears = engine.HasFocus() || !engine.device.facts.isPhone;
  const std::optional<std::string> reason = watchdog.Watch({.now = client.clock.Now(),
                                                            .mixerClock = engine.audio.Clock(),
                                                            .expected = hears && engine.audio.WantsOutput(),
                                                            .frameSeconds = client.InWorld() ? engine.frame.delta : 0});
  if (reason) RestartAudioOutput(*reason);
}

void GameAudio::RestartAudioOutput(std::string_view reason) {
  // True from the second failed attempt in a row. The first one is logged and ends the playback;
  // later ones try again quietly and keep the sounds. With an output present, `missesOutput` is
  // not touched here.
  const bool missedBefore = !engine.audio.HasOutput() && std::exchange(missesOutput, true);
  if (!missedBefore)
    LogWarning("OVAudio output restarted · ", reason,
               Format(Culture::Invariant(), " · dsp={0:F2}", engine.audio.Clock()));
  engine.audio.Restart();
  if (engine.audio.HasOutput())
    missesOutput = false;
  else if (missedBefore)
    return;  // keeps the loaded sounds
  EndPlayback();
  GameAudioSettings::ApplyMaster();
}

void GameAudio::EndPlayback() {
  // The world sounds and the cues let go of the playback before it is destroyed. It may already be
  // null.
  if (worldAudio) worldAudio->Reset(playback.get());
  cues.ForgetPlaying();
  playback.reset();
}

void GameAudio::ResetGameAudio() {
  EndPlayback();
  worldAudio.reset();
  cues.ClearPendingAudio();
  // The object itself stays, so the bindings need not be loaded again; just its event revisions
  // are cleared.
  if (combat) combat->Reset();
  footsteps = {};
  listener.Reset();
}

void GameAudio::PauseGameAudio(bool paused) {
  if (paused && worldAudio) worldAudio->SuspendAmbience(playback.get());
  // Otherwise cues that fell due during the pause would sound late, after the game resumes.
  if (paused) cues.ClearPendingAudio();
  if (playback) playback->SetPaused(paused);
  watchdog.Pause(paused, client.clock.Now());
}

bool GameAudio::ApplyAudioPacket(const WorldPacket& packet) {
  if (PacketKey(packet.bytes) != MessageOpcode::PlaySound) return false;
  const PlaySound sound = PlaySound::Decode(packet.bytes);
  if (GameAudioPlayback* sounds = EnsureGameAudio()) sounds->Observe(sound, packet.age);
  // The packet counts as handled even if there is no playback to hear it.
  return true;
}

bool GameAudio::HearsFights() const {
  return combat && bank && !client.applicationPaused && client.Stage() == SessionStage::InWorld;
}

void GameAudio::ObserveGameplayAudio(const WorldPacket& packet) {
  const int key = PacketKey(packet.bytes);
  // The time of day is noted before `HearsFights` is asked, so it stays right while the
  // application is paused or the bindings are still loading.
  if (packet.bytes.size() == 1 && (key == MessageOpcode::Sunrise || key == MessageOpcode::Sunset))
    night = key == MessageOpcode::Sunset;
  else if (HearsFights() && client.stores.combat)
    combat->Observe(packet, *client.stores.combat);
}

void GameAudio::QueueAnimationSounds(const WorldEntity& npc, const ClipState& state) {
  if (HearsFights()) combat->QueueAnimationSounds(npc, state, client.clock.Now());
}

void GameAudio::InterfaceAudioClicked() {
  // A suppressed click does not move `lastClick`: after one at 10.00 s, a click at 10.05 s is
  // dropped and one at 10.08 s is heard.
  if (client.clock.Now() - lastClick < ShortestClickSeconds) return;
  lastClick = client.clock.Now();
  if (GameAudioPlayback* sounds = EnsureGameAudio())
    sounds->Play({.name = SoundNames::Click, .channel = GameAudioChannel::Interface, .volume = ClickVolume});
}

}  // namespace orvessa
