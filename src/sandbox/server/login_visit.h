#pragma once

#include "sandbox/server/visit.h"

namespace orvessa::sandbox {

// A client at the login server: greeting, session check, credentials, world list, and leave to play.
class LoginVisit final : public Visit {
 public:
  // `gamePort` belongs to the same road.
  LoginVisit(std::shared_ptr<Realm> realm, std::shared_ptr<Stream> stream, SandboxRoad road, int gamePort);

 private:
  Task<> Begin() override;
  bool AcceptsTunnel(const GuardOpening& opening) override { return opening.role == GuardOpening::LoginRole; }
  SandboxStep StepOf(ByteSpan request) const override;
  void Handle(SandboxStep step, ByteSpan request) override;
  void Misbehave(SandboxStep step, const SandboxFault& fault, ByteSpan request) override;

  void Greet(ByteSpan packet);
  void CheckSession(WireReader& request);
  void CheckCredentials(WireReader& request);
  void ListWorlds(WireReader& request);
  void AllowPlay(WireReader& request);
  void RequireKeys(WireReader& request) const;
  void SendTicket();

  const int gamePort;
  const std::int32_t sessionId = RandomKeyPair().first;
  const packets::KeyPair keys = RandomKeyPair();
  const Bytes cipherKey;
  bool checked = false;
  Account* account = nullptr;
};

}  // namespace orvessa::sandbox
