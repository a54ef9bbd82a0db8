#pragma once

#include "effects/markers/source_cubic_visual.h"

namespace orvessa {

// Effects on an avatar: a hero's aura, the burst for a new level, the glow above a spoiled corpse, and a rolled die
// beside it.
class ActorEventVisual final : public Component {
 public:
  static constexpr double LevelSourceMaximumSeconds = 14, DiceSeconds = 4;
  static constexpr int MaximumSpoilGlows = 6;

  explicit ActorEventVisual(SourceCubicVisual::Stock stock) : stock(std::move(stock)) {}

  static bool Wanted(const WorldEntity& actor);
  static bool SpoilWanted(const WorldEntity& actor);
  // Direction of the side with this number of pips.
  static Vec3 Face(int face);

  // Called once a frame: Step for players, StepCorpse for dead NPCs.
  void Step(const WorldEntity& actor, double now);
  void StepCorpse(const WorldEntity& actor, double now);
  void ReleaseSpoil();

  bool LevelVisible() const { return levelVisible; }
  bool HeroVisible() const { return hero.visible; }
  bool SpoilVisible() const { return spoil.visible; }
  bool DiceVisible() const { return die && die->IsActive(); }
  int DisplayedDice() const { return displayedDice; }
  const SceneObject* Die() const { return die.Get(); }

  void OnDisable() override;
  void OnDestroy() override;

 private:
  // An effect that lasts as long as its reason.
  struct Aura {
    SourceCubicVisual::Made effect;
    bool unavailable = false;  // not tried again until its cause has ended
    bool visible = false;
  };

  void StepHero(const WorldEntity& actor, double now);
  void StepLevelUp(const WorldEntity& actor, double now);
  void StepDie(const WorldEntity& actor, double now);
  void Show(Aura& aura, const WorldEntity& actor, float height, float scale, double now);
  SceneObject& CreateDie();
  float SourceHeight() const;

  SourceCubicVisual::Stock stock;
  Aura hero, spoil;
  SourceCubicVisual::Made levelUp;
  std::int64_t levelRevision = -1;
  bool levelPending = false, levelVisible = false;
  AttachmentGeometry geometry;
  Owned<SceneObject> die;
  int displayedDice = 0;
};

}  // namespace orvessa
