#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Keeps the automatic use of a companion's shots switched on for as long as the player carries some and wants that.
class BeastShots final : public MainTasks {
 public:
  explicit BeastShots(const HudContext& context) : c(context) {}
  ~BeastShots() { StopTasks(); }

  // The setting of this character; on until the player changes it.
  bool BeastShotsAuto() const;
  void SetBeastShotsAuto(bool on);
  // Call often while there is a companion.
  void SyncBeastShots(const PetInfo& pet);

 private:
  void Want(std::initializer_list<int> kinds, double& notBefore);
  Task<> DisableBeastShots();
  Task<> RequestBeastShot(int itemId, bool enabled);

  const HudContext& c;
  double nextCheck = 0, nextSoulRequest = 0, nextSpiritRequest = 0;
  mutable std::string key;  // name of the preference
};

}  // namespace orvessa
