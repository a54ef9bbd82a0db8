#pragma once

#include <list>
#include <set>

#include "effects/skills/effect_assets.h"
#include "effects/skills/effect_layer.h"

namespace orvessa {

// Effects of skills, shots and states, under a common budget. Those that matter less to the player make room for more
// important ones.
class EffectLayers {
 public:
  static constexpr int MaximumEmitters = 64, MaximumParticles = 512, MaximumVertices = 24576, ParticleCap = 64;
  static constexpr double BudgetRetrySeconds = 0.2;

  // Reason for not showing a layer, as written to the log. Empty when it is shown.
  using Reject = std::string_view;
  static constexpr Reject RejectNotReady = "not-ready", RejectAdmission = "admission", RejectBroken = "broken",
                          RejectLoading = "loading", RejectBudget = "budget", RejectUnusable = "unusable";

  EffectLayers(EffectAssets& assets, bool enabled);

  bool Ready() const { return enabled && assets.Shared() && assets.ParticleShader(); }

  // ---- Steps of a frame: Begin, Expire, all Add and Touch calls, End.
  void Begin(const EffectFrame& inputs);
  void Expire();
  // Adds a layer, or keeps it alive if it already exists.
  Reject Add(const LayerRequest& request, const EffectData::Binding& stage);
  // Keeps an existing layer alive; returns whether there is one.
  bool Touch(const LayerRequest& request);
  void RemoveEarlier(const WorldEntity& source, int code, double before);
  void End();

  // Decides by the player's setting and the distance. Refusals are counted.
  bool Admitted(const WorldEntity& source, const WorldEntity& target) const;
  // Reports a layer that will not be shown, with one warning for each skill and component.
  void Report(int skill, const std::string& component, std::string_view reason, EffectFrame::Priority priority);

  const EffectFrame& Frame() const { return frame; }
  EffectAnchors& Anchors() { return anchors; }
  const std::list<EffectLayer>& Groups() const { return groups; }
  const EmitterPool::Amount& Admitted() const { return pool.Used(); }
  int ActiveEmitters() const { return activeEmitters; }
  int VisibleParticles() const { return visibleParticles; }
  std::string DescribeGroups() const;

  struct Losses {
    int layersDeferred = 0, layersLate = 0, layersLost = 0;
    std::string lastLost;  // skill and component
  };
  const Losses& Lost() const { return losses; }

 private:
  using LayerKey = std::tuple<int, LayerKind, int, std::int64_t, double>;
  using Outcome = EmitterPool::Outcome;

  static LayerKey KeyOf(const LayerRequest& request);
  Reject Defer(const LayerRequest& request);
  Reject Start(EffectLayer& layer);
  bool MakeRoom(const EffectLayer& layer);
  Outcome Configure(EffectLayer& layer, int index);
  bool Evict(const EffectLayer& wanting);
  void FillLate(EffectLayer& layer);
  void Draw(EffectLayer& layer, bool thinFar);
  void RemoveIf(auto gone);

  EffectAssets& assets;
  const bool enabled;
  EmitterPool pool;
  EffectFrame frame;
  int frameNumber = 0;
  ViewportTest viewport;
  EffectAnchors anchors{frame};

  std::list<EffectLayer> groups;  // the oldest first
  std::set<std::string> broken;
  std::map<LayerKey, double> deferred;
  std::set<std::pair<int, std::string>> reported;
  int activeEmitters = 0, visibleParticles = 0;
  Losses losses;
};

}  // namespace orvessa
