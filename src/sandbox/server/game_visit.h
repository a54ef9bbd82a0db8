/*
 * Declares the game server's side of a connection, where requests are matched to private handlers
 * by stage and opcode. The base class drives it through the overrides, and its fields are used
 * under the realm's gate.
 */
#pragma once

#include "sandbox/server/visit.h"

namespace orvessa::sandbox {

// A client at the game server: handshake, lobby, and entering and leaving the world. Its requests inside the world are
// answered by the world's features.
class GameVisit final : public Visit {
 public:
  GameVisit(std::shared_ptr<Realm> realm, std::shared_ptr<Stream> stream, SandboxRoad road);

  const Account* Admitted() const override { return account; }

 private:
  // SendKey, Admit, Choose and Enter each move one stage on; LeaveWorld goes back from InWorld to
  // Lobby.
  enum class Stage { Arrived, Keyed, Lobby, Entering, InWorld };
  struct Route;

  bool AcceptsTunnel(const GuardOpening& opening) override;
  SandboxStep StepOf(ByteSpan request) const override;
  void Handle(SandboxStep step, ByteSpan request) override;
  void Misbehave(SandboxStep step, const SandboxFault& fault, ByteSpan request) override;
  void Leave() override;
  const Route* RouteOf(ByteSpan request) const;

  void SendKey(WireReader& request);
  void Admit(WireReader& request);
  void ListTemplates(WireReader& request);
  void Create(WireReader& request);
  void Delete(WireReader& request);
  void Restore(WireReader& request);
  void Refresh(WireReader& request);
  void Select(WireReader& request);
  void AnswerQuestion(WireReader& request);
  void Enter(WireReader& request);
  void Ping(WireReader& request);
  void Return(WireReader& request);

  void ListCharacters();
  void RefuseDeletion(int reason);
  void AskToTakeOver(int slot);
  void Choose(int slot);
  void LeaveWorld();
  CharacterSlot& Chosen() const;

  Stage stage = Stage::Arrived;
  // Null until Admit and again after Leave. It points into the realm's roster.
  Account* account = nullptr;
  int chosenId = 0;
  // The slot of a pending take-over question, or -1 for none.
  int askedSlot = -1;
};

}  // namespace orvessa::sandbox
