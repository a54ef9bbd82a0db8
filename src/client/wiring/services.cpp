/*
 * Gives the try-on window a portrait renderer and lends the pet window functions of the HUD and
 * the controls. The portrait is made when the window asks for it, and an updater in the interface
 * pass suspends it as soon as it may not be rendered. Both windows must already be registered, and
 * the HUD and the controls must exist, because the callbacks keep pointers or references to them.
 */
#include "client/wiring/services.h"

#include "actors/character_preview.h"
#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/actions/action_buttons.h"
#include "hud/hero/pet_card.h"
#include "hud/hud_features.h"
#include "services/pet/pet_window.h"
#include "services/try_on/try_on_window.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

// A second portrait beside the lobby's, with the same bodies.
class TryOnPortrait final : public MerchantPortrait {
 public:
  // The resolvers are taken from the lobby's preview once, here, so they must be set there before
  // a portrait is made.
  explicit TryOnPortrait(ClientFeatures& f)
      : client(f.client), preview(f.engine, f.client.clock, &f.host, f.preview.LoadTemplate) {
    preview.resolveModel = f.preview.resolveModel;
    preview.Dress = f.preview.Dress;
  }

  // Only the clothes come from the caller; the body is that of the current player. Without a
  // player the portrait is hidden, because there is no model to resolve.
  void Show(const EquipmentAppearance& clothes) override {
    const WorldEntity* player = client.stores.world.Player();
    if (!player) return Hide();
    preview.SetVisible(true);
    preview.Show(ActorTemplates::ResolveCharacterModel(*player), &clothes, {});
  }
  void Hide() override { preview.SetVisible(false); }
  void Rotate(float degrees) override { preview.Rotate(degrees); }
  Ref<Texture> Picture() const override { return preview.Texture(); }
  bool Loading() const override { return preview.Loading(); }
  std::string Message() const override { return preview.Message(); }

 private:
  const ClientState& client;
  CharacterPreview preview;
};

// Stops drawing the portrait when nobody can see it. The window itself is not called while there is no world.
struct MerchantPreviewLifetime {
  std::function<bool()> mayRender;
  std::function<void()> suspend;

  // Suspends on each run while rendering is not allowed, not just at the change, so the callback
  // must bear being repeated.
  void operator()() const {
    if (!mayRender()) suspend();
  }
};

void WirePreview(ClientFeatures& f, MerchantPreviewWindow& window) {
  // The window and the updater share this one condition, so they cannot disagree about when the
  // portrait may be drawn.
  const auto mayRender = [&f] {
    return !f.client.applicationQuitting && !f.client.applicationPaused && f.client.InWorld() &&
           f.windows->Window() == GameWindowKind::MerchantPreview;
  };
  window.merchantPreviewMayRender = mayRender;
  window.merchantPreviewFactory = [&f] { return std::make_unique<TryOnPortrait>(f); };
  f.uiPass.updaters.push_back(
      {"merchant preview", MerchantPreviewLifetime{mayRender, [&window] { window.SuspendMerchantPreviewRenderer(); }}});
}

// The window reads and sets the automatic shots on the pet card's own object, so there is no
// second copy of that setting to keep in step. The forced attack flag is read anew at each call.
void WirePet(ClientFeatures& f, PetWindow& window) {
  PetCard& card = f.hud->Pet();
  window.ActionButton = std::bind_front(&ActionButtons::PetActionButton, &f.hud->Buttons());
  window.beastShotsAuto = std::bind_front(&BeastShots::BeastShotsAuto, &card.shots);
  window.setBeastShotsAuto = std::bind_front(&BeastShots::SetBeastShotsAuto, &card.shots);
  window.summonName = std::bind_front(&PetCard::OwnSummonName, &card);
  window.forceAttack = [&f] { return f.controls->combat.forceAttack; };
}

}  // namespace

void WireServices(ClientFeatures& f) {
  WirePreview(f, f.windows->Get<MerchantPreviewWindow>());
  WirePet(f, f.windows->Get<PetWindow>());
}

}  // namespace orvessa
