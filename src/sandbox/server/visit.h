#pragma once

#include <memory>
#include <optional>

#include "protocol/guard/guard_stream.h"
#include "protocol/wire_reader.h"
#include "sandbox/server/outbox.h"
#include "sandbox/server/realm.h"

namespace orvessa::sandbox {

// One connection to one of the servers, from its tunnel's opening to its end. It reads the requests and lets the
// planned faults happen; the two kinds below it answer. Everything but Run is called under the realm's lock.
class Visit : public WorkerTasks {
 public:
  virtual ~Visit() = default;

  Task<> Run();

  Outbox& Out() const { return *out; }
  // The account that the game server has let in, until it leaves.
  virtual const Account* Admitted() const { return nullptr; }
  // Ends it at once.
  void Cut();
  // Ends it with a last packet. The client hangs up, so that no reset overtakes that packet.
  void Dismiss(Bytes packet);

 protected:
  Visit(std::shared_ptr<Realm> realm, std::shared_ptr<Stream> stream, SandboxRoad road, SandboxStep tunnelStep);

  // Before the first request.
  virtual Task<> Begin() { return Task<>::Done(); }
  virtual bool AcceptsTunnel(const GuardOpening& opening) = 0;
  // DataError for a request that may not come now. It ends the visit, as does any other malformed request.
  virtual SandboxStep StepOf(ByteSpan request) const = 0;
  virtual void Handle(SandboxStep step, ByteSpan request) = 0;
  // For the faults that answer in some way.
  virtual void Misbehave(SandboxStep step, const SandboxFault& fault, ByteSpan request) = 0;
  // It may be called more than once.
  virtual void Leave() {}

  // One step, or its fault; ends when the answer has left. Not under the lock.
  Task<> Take(SandboxStep step, Bytes request);

  const std::shared_ptr<Realm> realm;
  const std::shared_ptr<GuardStream> tunnel;  // null on the direct road
  const std::shared_ptr<Outbox> out;

 private:
  Task<> Converse();
  Task<> OpenTunnel();
  // Counts the step, and waits out a silence. Gives any other fault.
  Task<std::optional<SandboxFault>> Reach(SandboxStep step);
  void End();

  const SandboxStep tunnelStep;
  bool ended = false;
};

// For keys that a client must not be able to guess.
Bytes RandomKey(int size);
packets::KeyPair RandomKeyPair();

}  // namespace orvessa::sandbox
