#pragma once

#include <functional>
#include <optional>
#include <string>
#include <unordered_map>

#include "controls/targeting/actor_picking.h"
#include "controls/targeting/world_taps.h"
#include "settings/stored.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

class NearbyTargetSelection;

// Turns taps and buttons into requests for a target and for attacks. Never sets the target itself: CombatStore holds
// the server's answer. One request is under way at a time; an action that is not possible now is silently dropped.
class CombatInteraction final : public MainTasks {
 public:
  static constexpr StoredFlag CloseTargetOnKill{"mobile.controls.target-close-on-kill", false};
  static constexpr StoredFlag AutoTargetNext{"mobile.controls.target-auto-next", true};

  struct CastVisual {
    int skillId, level;
    double started, ends;
  };

  explicit CombatInteraction(const ControlContext& context) : picking(context), c(context), taps(context) {}
  ~CombatInteraction() { StopTasks(); }

  // ---- What the player asks for
  // Selecting an actor again acts on it: attacks it, talks to it, opens its store, or follows it.
  void Select(int id);
  void AutoSelect(int id);
  void AutoTarget(const NearbyTargetSelection& selection);
  void NextTarget();
  void Attack();
  // These two first select the actor, if necessary.
  void InteractWithNpc(int id);
  void AttackNearbyNpc(int id);
  void InteractWithStore();
  void Clear();
  void CancelCast();
  void ToggleRun();
  bool forceAttack = false;

  // ---- How it stands
  int TargetId() const;  // the confirmed one; 0: none
  bool Selecting() const { return turn.pending.id != 0; }
  bool CommandPending() const { return turn.commandPending; }
  bool CanAttack() const;
  bool FriendlyNpc() const;
  bool StoreTarget() const;
  bool Engaged(int id) const;
  bool AutoFarmRunning() const { return autoFarmActive && autoFarmActive(); }
  bool AutoTargetAllowed() const { return AutoTargetNext() && !AutoFarmRunning(); }
  bool IsAttacking(int id) const;
  // Null unless the actor is casting now.
  const CastVisual* Casting(int id) const;
  bool IsCasting(int id) const { return Casting(id); }
  bool CastingOwn() const { return IsCasting(World().PlayerId()); }
  double AttackSeconds(int id) const;
  // Returns a short text for the player; empty once it has expired.
  std::string_view CurrentNotice() const { return c.Now() < turn.noticeUntil ? turn.notice : std::string_view(); }
  void Notice(std::string text);

  // ---- For the frame
  // Call after the stores have applied the packet.
  void ObservePacket(const WorldPacket& packet);
  void Observe();
  void HandlePointer(const MobileJoystick& joystick, bool modal);
  void Tap(Vec2 point);
  // Returns the actor that a tap at this point selects; 0 if the tap goes to the world.
  int ActorAt(Vec2 point);
  void Reset();

  // ---- Provided by others. Each is ignored while it is unset.
  std::function<void(Vec2)> groundTap;
  std::function<bool()> autoFarmActive;
  std::function<Task<>(int id)> privateStoreInteraction;

  ActorPicking picking;

 private:
  // Something about an actor that holds for a limited time.
  struct Timed {
    int id = 0;
    double until = 0;
    bool Holds(int actor, double now) const { return id != 0 && id == actor && now < until; }
  };
  // The action that follows once the server has confirmed the selection.
  struct Companion : Timed {
    enum class Kind { Follow, Store, Talk, Attack } kind;
    bool confirmed = false;
    bool IsNearby() const { return kind == Kind::Talk || kind == Kind::Attack; }
  };
  struct Revisions {
    std::int64_t target = 0, failure = 0, attack = 0, use = 0, launch = 0, cancel = 0;
  };
  // State of one stay in the world.
  struct Turn {
    Timed pending, engaged, autoTargetSkip;
    std::optional<Companion> companion;
    int aliveTarget = 0;
    bool commandPending = false;
    double nextAutoTarget = 0, nextPrune = 0, noticeUntil = 0;
    std::string notice;
    Revisions seen;
    std::unordered_map<int, double> attackUntil;
    std::unordered_map<int, CastVisual> casting;
  };

  WorldState& World() const { return c.client.stores.world; }
  const CombatStore* Combat() const { return c.client.stores.combat.get(); }
  const WorldEntity* LivingTarget() const;
  bool Idle() const { return !CommandPending() && !Selecting(); }
  bool IsActive(int id) const;
  bool CanInteractWithNearbyNpc(int id, Companion::Kind kind) const;
  void Engage(int id, double seconds);
  float TapScale() const { return c.ui.uiScale * c.ui.scaleFactor; }

  void Request(AsyncAction send);
  Task<> Send(AsyncAction send);
  void SendAction(int id);
  void SelectCore(int id, bool selectOnly = false);
  void SelectFor(int id, Companion::Kind kind);

  void TakeAnswer(bool refused);
  void TakeAttack(const ServerAttack& attack, double age);
  void TakeSkillUse(const ServerSkillUse& use, double at);
  void FollowCompanion();
  void CloseOnKill();

  const ControlContext c;
  WorldTaps taps;
  Turn turn;
};

}  // namespace orvessa
