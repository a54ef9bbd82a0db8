/*
 * Runs one client's connection for both servers and leaves the protocol to the derived class. Run
 * registers the visit; Converse opens the tunnel, if there is one, and then takes one request at a
 * time: StepOf names it, Reach asks the fault plan, and Handle, Misbehave or Cut follows. The
 * realm's gate is held for these decisions and released while packets are awaited. Dismiss ends a
 * visit but lets queued packets go out, while Cut drops them.
 */
#include "sandbox/server/visit.h"

#include "runtime/log.h"
#include "runtime/numbers.h"

namespace orvessa::sandbox {

using Kind = SandboxFault::Kind;

Visit::Visit(std::shared_ptr<Realm> realm, std::shared_ptr<Stream> stream, SandboxRoad road, SandboxStep tunnelStep)
    : realm(std::move(realm)),
      tunnel(road == SandboxRoad::Tunnelled ? std::make_shared<GuardStream>(stream) : nullptr),
      out(std::make_shared<Outbox>(tunnel ? tunnel : stream)),
      tunnelStep(tunnelStep) {}

Task<> Visit::Run() {
  {
    std::lock_guard lock(realm->gate);
    realm->visits.push_back(this);
    if (realm->stopped) Cut();
  }
  // Runs however the conversation ends, so the player is taken out of the world and the realm
  // keeps no pointer to a finished visit.
  const AtExit goodbye([this] {
    std::lock_guard lock(realm->gate);
    Cut();
    std::erase(realm->visits, this);
  });
  try {
    co_await Converse();
  } catch (const DataError& error) {
    LogWarning("[Sandbox] a client broke the protocol: ", error.Message());
  } catch (const IoError&) {
    // The client has disconnected.
  } catch (const DisposedError&) {
    // The server has closed the connection.
  }
}

Task<> Visit::Converse() {
  if (tunnel) co_await OpenTunnel();
  co_await Begin();
  while (true) {
    Bytes request = co_await out->Connection().Receive(out->Lifetime());
    std::unique_lock lock(realm->gate);
    // After Dismiss the loop reads on and discards requests until the connection ends, which gives
    // the last packet time to go out.
    if (ended) continue;
    const SandboxStep step = StepOf(request);
    lock.unlock();
    co_await Take(step, std::move(request));
  }
}

Task<> Visit::OpenTunnel() {
  const GuardOpening opening = co_await tunnel->Accept(out->Lifetime());
  const std::optional<SandboxFault> fault = co_await Reach(tunnelStep);
  {
    std::lock_guard lock(realm->gate);
    if (fault && fault->kind == Kind::Cut) {
      Cut();
    } else if (fault || opening.serverId != realm->tunnelWorld || !AcceptsTunnel(opening)) {
      const std::string code = fault && !fault->text.empty() ? fault->text : "not_admitted";
      out->Add([tunnel = tunnel, code](CancelToken token) { return tunnel->Reject(code, token); });
      End();
    } else {
      out->Add([tunnel = tunnel, opening](CancelToken token) { return tunnel->Admit(opening, token); });
    }
  }
  co_await out->Flush();
}

Task<std::optional<SandboxFault>> Visit::Reach(SandboxStep step) {
  std::optional<SandboxFault> fault;
  {
    std::lock_guard lock(realm->gate);
    if (!ended) fault = realm->faults.Reach(step);
    // The step goes on as if there were no fault, but its packets pile up, and the Flush below
    // waits until Resume or Close.
    if (fault && fault->kind == Kind::Silence) {
      out->Silence();
      fault.reset();
    }
  }
  co_await out->Flush();
  co_return fault;
}

Task<> Visit::Take(SandboxStep step, Bytes request) {
  const std::optional<SandboxFault> fault = co_await Reach(step);
  {
    std::lock_guard lock(realm->gate);
    // Another visit may have dismissed this one while Reach was waiting, and the account may then
    // be gone.
    if (ended) co_return;
    if (!fault) {
      Handle(step, request);
    } else if (fault->kind == Kind::Cut) {
      Cut();
    } else {
      Misbehave(step, *fault, request);
    }
  }
  co_await out->Flush();
}

void Visit::Cut() {
  out->Close();
  End();
}

void Visit::Dismiss(Bytes packet) {
  out->Send(std::move(packet));
  End();
}

void Visit::End() {
  ended = true;
  Leave();
}

Bytes RandomKey(int size) {
  Bytes key(size);
  RandomBytes(key);
  return key;
}

packets::KeyPair RandomKeyPair() {
  const Bytes key = RandomKey(sizeof(packets::KeyPair));
  WireReader reader(key);
  return {reader.D(), reader.D()};
}

}  // namespace orvessa::sandbox
