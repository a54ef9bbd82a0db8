/*
 * Switches the controls, the camera and the player's body between play and watching. The optional
 * revision serves as the state: empty means not watching, and a new value aims the camera again
 * without leaving the mode. The body is hidden anew at intervals, and leaving gives back whatever
 * was hidden.
 */
#include "hud/observation/spectator_view.h"

#include "engine/render/renderer.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr std::uint32_t HidingReason = 1 << 7;  // the last of the bits that are left to the actors

}  // namespace

void SpectatorView::UpdateSpectator(const ObservationStatus* status) {
  if (!status || !status->Watching() || status->inMatch || !m.Player()) {
    if (revision) ExitSpectator();
    return;
  }
  if (!revision) EnterSpectator();
  // On entry the revision is still empty, so the first view is applied in the same frame.
  if (std::exchange(revision, status->revision) != status->revision) ApplySpectatorView(*status);
  if (m.Now() >= rehideAt) HideSpectatorBody();
}

void SpectatorView::EnterSpectator() {
  m.stick.Rest();
  m.marker.CancelMovementClickMarker();
  rehideAt = 0;
}

void SpectatorView::ExitSpectator() {
  revision.reset();
  m.state.spectating = false;
  m.state.spectatorOffset = {};
  m.camera.EndSpectatorView();
  m.stick.Rest();
  ShowSpectatorBody();
}

void SpectatorView::ApplySpectatorView(const ObservationStatus& status) {
  m.state.spectating = true;
  m.state.spectatorOffset = {};
  if (status.kind != ObservationStatus::Kind::Tower) return m.camera.BeginSpectatorView(FarthestCamera);
  // The pitch has a lower bound: 5 degrees become 12, while 30 stay 30.
  m.camera.BeginSpectatorView(FarthestCamera, ServerYaw(status.viewYaw), std::max(LeastPitch, float(status.viewPitch)));
}

void SpectatorView::HideSpectatorBody() {
  rehideAt = m.Now() + SpectatorRehideSeconds;
  // Starting from an empty list avoids duplicates and releases renderers that no longer belong to
  // the avatar.
  ShowSpectatorBody();
  const SceneObject* avatar = m.actors.Avatar(m.Player()->objectId);
  if (!avatar) return;
  std::vector<Renderer*> renderers;
  avatar->Collect(renderers, Include::Everything);
  for (Renderer* renderer : renderers) {
    renderer->Hide(HidingReason, true);
    hidden.emplace_back(renderer);
  }
}

void SpectatorView::ShowSpectatorBody() {
  for (const Ref<Renderer>& renderer : hidden) {
    if (renderer) renderer->Hide(HidingReason, false);
  }
  hidden.clear();
}

}  // namespace orvessa
