#pragma once

#include <memory>
#include <optional>

#include "protocol/guard/guard_stream.h"
#include "protocol/wire_reader.h"
#include "sandbox/server/outbox.h"
#include "sandbox/server/realm.h"

namespace orvessa::sandbox {

// One connection to one of the servers, from its tunnel's opening to its end. It reads the requests and applies the
// planned faults; its two subclasses answer. Everything except Run is called under the realm's lock.
class Visit : public WorkerTasks {
 public:
  virtual ~Visit() = default;

  Task<> Run();

  Outbox& Out() const { return *out; }
  // The account that the game server has admitted, until it leaves.
  virtual const Account* Admitted() const { return nullptr; }
  // Closes the connection at once.
  void Cut();
  // Ends the visit with a last packet. Closing is left to the client, so that a reset cannot overtake that packet.
  void Dismiss(Bytes packet);

 protected:
  Visit(std::shared_ptr<Realm> realm, std::shared_ptr<Stream> stream, SandboxRoad road, SandboxStep tunnelStep);

  // Called before the first request.
  virtual Task<> Begin() { return Task<>::Done(); }
  virtual bool AcceptsTunnel(const GuardOpening& opening) = 0;
  // Throws DataError for a request that is not allowed now, which ends the visit like any malformed request.
  virtual SandboxStep StepOf(ByteSpan request) const = 0;
  virtual void Handle(SandboxStep step, ByteSpan request) = 0;
  // Handles the faults that send some answer.
  virtual void Misbehave(SandboxStep step, const SandboxFault& fault, ByteSpan request) = 0;
  // Called at the end of the visit, possibly more than once.
  virtual void Leave() {}

  // Handles one step, or applies its fault. Ends when the answer has been sent. Must not be called under the lock.
  Task<> Take(SandboxStep step, Bytes request);

  const std::shared_ptr<Realm> realm;
  const std::shared_ptr<GuardStream> tunnel;  // null on the direct road
  const std::shared_ptr<Outbox> out;

 private:
  Task<> Converse();
  Task<> OpenTunnel();
  // Counts the step, and waits until a silence is over. Returns any other fault.
  Task<std::optional<SandboxFault>> Reach(SandboxStep step);
  void End();

  const SandboxStep tunnelStep;
  bool ended = false;
};

// Both return random keys that a client cannot guess.
Bytes RandomKey(int size);
packets::KeyPair RandomKeyPair();

}  // namespace orvessa::sandbox
