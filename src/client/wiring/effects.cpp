/*
 * Connects the effects to the shader warm-up, the interface pass and the leaving of a region. The
 * effects must exist beforehand, because the callbacks keep a reference to them.
 */
#include "client/wiring/effects.h"

#include "client/client_features.h"
#include "effects/effect_features.h"

namespace orvessa {

void WireEffects(ClientFeatures& f) {
  EffectFeatures& effects = *f.effects;
  f.shaderWarmUp.preloadSkillEffects = [&f, &effects] {
    effects.Preload();
    f.scenery.environment.glows.Prepare();
  };
  f.uiPass.updaters.push_back({"effect bank", [&effects] { effects.RequestBank(); }});
  f.wires.push_back(f.regionEntry.Leaving.Subscribe([&effects] { effects.combat.ResetCombatVisualPool(); }));
}

}  // namespace orvessa
