/*
 * Plays one scripted visit, awaiting each step before the next begins. The player acts as the
 * client, while the servers move the character and cut the connection.
 */
#include "sandbox/player/sandbox_tour.h"

namespace orvessa {

Task<> TakeSandboxTour(SandboxPlayer* player, SandboxServers* servers, std::string name) {
  constexpr WorldPosition Well{SandboxSquare.x + 400, SandboxSquare.y - 300, SandboxSquare.z};

  co_await player->SignIn(servers->Login(), Secret(servers->Password()));
  co_await player->ChooseWorld(player->Worlds().at(0).id);
  if (!co_await player->Create(name)) throw InvalidOperationError(player->Status());
  co_await player->Enter(name);
  co_await player->WalkTo(Well);
  co_await player->Say("Добрый вечер!");    // untranslated
  servers->RunCommand("teleport pasture");  // the server's walkers cannot get around the houses
  // RunCommand acts on the server, so the stores may still show Well. The fight waits until the
  // new position has arrived.
  co_await player->Until([&] { return player->Self().position != Well; });
  co_await player->AttackBeast();

  servers->CutConnections();
  // InWorld alone could still be true just after the cut; the count proves the loss was noticed.
  co_await player->Until([player] { return player->Reconnections() > 0 && player->InWorld(); });

  const std::int32_t beast = co_await player->AttackBeast();
  co_await player->Until([=] { return player->Stores().world.Find(beast)->dead || player->Self().dead; });
  if (!co_await player->ReturnToLobby()) throw InvalidOperationError("The server keeps the player in the world");
  player->Leave();
}

}  // namespace orvessa
