#include <benchmark/benchmark.h>

#include "protocol/game_packet_crypt.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/sandbox_servers.h"
#include "sandbox/world/population.h"
#include "session/drain/event_drain.h"
#include "session/queue/session_event_queue.h"
#include "session/world_stores.h"
#include "state/combat/combat_store.h"
#include "state/inventory/inventory_opcodes.h"
#include "support/allocations.h"
#include "support/await.h"
#include "support/session/jumping_clock.h"

namespace orvessa {
namespace {

using support::Await;

constexpr int CrowdSize = 1000;

// The client's stores, with so many actors in them.
struct Crowd {
  explicit Crowd(int size) {
    stores.Join(chain);
    stores.JoinChat(chain);
    stores.combat = std::make_unique<CombatStore>(1);
    for (int number = 0; number < size; ++number) {
      const sandbox::Actor actor = sandbox::Inhabitant(number);
      chain.ApplyWorldPacket({sandbox::InfoPacket(actor)});
      bodies.push_back(actor.body);
    }
  }

  std::vector<Bytes> Movements() const {
    std::vector<Bytes> moves;
    for (const WorldEntity& body : bodies) {
      moves.push_back(packets::MoveToLocation(body.objectId, SandboxSquare, body.position));
    }
    return moves;
  }

  bool AllHeadForTheSquare() const {
    return std::ranges::all_of(bodies, [this](const WorldEntity& body) {
      return stores.world.Find(body.objectId)->destination == SandboxSquare;
    });
  }

  WorldStores stores;
  PacketChain chain;
  std::vector<WorldEntity> bodies;
};

// A real session in the sandbox's empty world.
struct Connected {
  explicit Connected(const PacketChain& chain) : drain(chain, {}, clock) {
    Await(session->Login(servers.Host(), servers.Port(), servers.Login(), Secret(servers.Password())));
    SessionEvent event;
    while (!event.servers && session->TryEvent(event)) continue;
    Await(session->SelectServer(event.servers->front()));
    Await(session->SelectCharacter(0));
    Await(session->EnterWorld());
    MainThread::RunUntil(
        [&] { return session->TryEvent(event) && PacketKey(event.packet) == InventoryOpcode::Currency; });
  }

  // The clock outlives the workers of all sessions.
  static inline support::JumpingClock clock;
  SandboxServers servers{{.inhabitants = 0, .clock = &clock}};
  std::shared_ptr<GameSession> session = std::make_shared<GameSession>(nullptr, clock);
  EventDrain drain;
};

void CountPackets(benchmark::State& state, int perIteration, std::int64_t allocations) {
  const double packets = static_cast<double>(state.iterations()) * perIteration;
  state.counters["packets/s"] = {packets, benchmark::Counter::kIsRate};
  state.counters["allocations/packet"] = allocations / packets;
}

// The client's own work for a movement, on one thread. It allocates nothing.
void CrowdThroughCipherQueueAndStores(benchmark::State& state) {
  Crowd crowd(CrowdSize);
  const Bytes key(GamePacketCrypt::PrefixSize, 5);
  std::vector<Bytes> wire = crowd.Movements();
  GamePacketCrypt server(key, true);
  for (Bytes& body : wire) server.EncryptInPlace(body);

  SessionEventQueue queue;
  Bytes packet;
  SessionEvent event;
  const auto drain = [&] {
    while (queue.TryEvent(event)) crowd.chain.ApplyWorldPacket({event.packet});
  };
  const auto round = [&] {
    GamePacketCrypt client(key, true);
    int queued = 0;
    for (const Bytes& body : wire) {
      packet.assign(body.begin(), body.end());
      client.DecryptInPlace(packet);
      if (queue.PublishWorld(packet, 0)) state.SkipWithError("The queue is full");
      if (++queued % EventDrain::Normal.events == 0) drain();
    }
    drain();
  };
  for (int warm = 0; warm < 3; ++warm) round();

  const support::Allocations allocations;
  for (auto _ : state) round();
  CountPackets(state, CrowdSize, allocations.Count());
  if (!crowd.AllHeadForTheSquare()) state.SkipWithError("Movements were lost");
}
BENCHMARK(CrowdThroughCipherQueueAndStores)->Unit(benchmark::kMicrosecond);

// Also includes the server, the socket and the receiver's thread; the speed is limited by the server, which writes each
// packet separately. The allocations are those of the drain, which needs a few until all circulating buffers have their
// final size.
void CrowdOverLoopback(benchmark::State& state) {
  Crowd crowd(CrowdSize);
  const std::vector<Bytes> moves = crowd.Movements();
  Connected client(crowd.chain);
  std::int64_t allocations = 0;
  const auto round = [&] {
    for (const Bytes& move : moves) client.servers.Send(move);
    const support::Allocations draining;
    for (int taken = 0; taken < CrowdSize && client.session->Stage() == SessionStage::InWorld;) {
      taken += client.drain.Drain(client.session);
    }
    return draining.Count();
  };
  round();
  for (auto _ : state) allocations += round();
  CountPackets(state, CrowdSize, allocations);
  if (!crowd.AllHeadForTheSquare()) state.SkipWithError("Movements were lost");
}
BENCHMARK(CrowdOverLoopback)->UseRealTime()->Unit(benchmark::kMicrosecond);

// Measures the first frame after a stay in the background. The limit is 50 ms.
void Drain4096QueuedEvents(benchmark::State& state) {
  constexpr int Events = EventDrain::CatchingUp.events;
  // Four packets for each, none of which replaces another; one is its whole description.
  Crowd crowd(Events / 4);
  std::vector<Bytes> backlog = crowd.Movements();
  for (int number = 0; number < Events / 4; ++number) {
    const WorldEntity& body = crowd.bodies[number];
    backlog.push_back(sandbox::InfoPacket(sandbox::Inhabitant(number)));
    backlog.push_back(packets::StatusUpdate(body.objectId, {{StatusAttribute::Hp, 50}, {StatusAttribute::Mp, 20}}));
    backlog.push_back(packets::MoveType(body.objectId, true));
  }
  Connected client(crowd.chain);
  for (auto _ : state) {
    client.session->SetBackground(true);
    for (const Bytes& packet : backlog) client.servers.Send(packet);
    MainThread::RunUntil([&] { return client.session->ReadQueueMetrics().count >= Events; });
    client.clock.Advance(2 * EventDrain::LateSeconds);
    client.session->SetBackground(false);

    const std::int64_t start = Nanoseconds();
    const int taken = client.drain.Drain(client.session);
    state.SetIterationTime((Nanoseconds() - start) / 1e9);
    if (taken != Events) state.SkipWithError("One drain did not take them all");
    while (client.drain.Drain(client.session) > 0) continue;  // the answers to pings
  }
}
BENCHMARK(Drain4096QueuedEvents)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

// Measures the cost for the main thread. Argument 0 is the direct road, 1 the tunnelled one.
void StartAndStopTheSandbox(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(SandboxServers().Port(static_cast<SandboxRoad>(state.range())));
}
BENCHMARK(StartAndStopTheSandbox)->Arg(0)->Arg(1)->Iterations(50)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orvessa
