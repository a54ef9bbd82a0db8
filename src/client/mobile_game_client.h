#pragma once

#include <optional>

#include "client/client_features.h"
#include "engine/scene/component.h"
#include "session/drain/event_drain.h"

namespace orvessa {

// The component that owns the running client. It builds the features and calls each at the right time: in the frame,
// for an event of the session, at a pause and at a disconnect. It never connects by itself.
class MobileGameClient final : public Component {
 public:
  MobileGameClient(Engine& engine, ClientOptions options) : engine(engine), options(std::move(options)) {}

  // False when building the features has failed; the log says why.
  bool IsBuilt() const { return drain.has_value(); }
  ClientFeatures& Features() { return *features; }

  // Resets the features. A failing step is logged, and the others still run. `message` and the lists are kept.
  void Disconnect(Keep keep = {});

  void OnCreate() override;
  void OnUpdate() override;
  void OnInterface() override;
  void OnGui() override;
  void OnPause(bool paused) override;
  void OnDestroy() override;

 private:
  void ObserveLoading();
  void UpdateSession();
  void AnswerStage();
  void UpdateWorld();
  void ObserveEvent(GameSession& session, const SessionEvent& event);
  void TakeCharacters(Snapshot<std::vector<CharacterSlot>> characters);
  void ObserveEnd(GameSession& session, SessionStage stage);
  void PrepareWorld(ByteSpan confirmation);

  Engine& engine;
  const ClientOptions options;
  std::optional<ClientFeatures> features;
  std::optional<EventDrain> drain;
  Subscription quitting;
};

}  // namespace orvessa
