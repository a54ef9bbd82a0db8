/*
 * Looks for a newer map catalog and, when one was applied, enters with the character that was
 * selected before. RefreshMissingWorldRegion guards against a second run, marks the client as busy
 * and waits for Refresh, which does the work and turns each outcome into a text for the player.
 * `request` holds the running refresh, so Cancel can reach it.
 */
#include "client/entry/world_catalog_refresh.h"

#include "actors/templates/actor_templates.h"
#include "client/entry/world_entry.h"
#include "host/content_host.h"
#include "protocol/localization.h"

namespace orvessa {

Task<> WorldCatalogRefresh::RefreshMissingWorldRegion(bool exitWorld) {
  if (client.busy || request) co_return;
  if (exitWorld) {
    // A copy, taken before the disconnect and put back after it, so that the reason is still known
    // whatever the disconnect resets.
    const std::optional<WorldRegionUnavailableError> why = with.recovery.UnavailableWorldRegion();
    with.disconnect({});
    with.recovery.ObserveWorldRegionFailure(why ? &*why : nullptr);
  }
  // Read after the disconnect, so the comparison below is with the session that is left, which may
  // be none.
  const std::shared_ptr<GameSession> owner = client.session;
  const std::optional<CharacterSlot> slot = SelectedSlot();
  const CancelSource source;
  request = source;
  const bool wasPreparing = std::exchange(client.preparingWorld, true);
  client.busy = ui.toolkitDirty = true;
  client.message = L::T("Проверка каталога карт…");

  const bool applied = co_await Refresh(source);
  if (client.session != owner || source.IsCancelled()) co_return;
  client.busy = false;
  ui.toolkitDirty = true;
  client.preparingWorld = wasPreparing;
  // The revision is read only now, while object and slot date from before the wait;
  // EnterLobbyCharacter checks that they still belong together.
  if (applied && slot && client.Stage() == SessionStage::Characters)
    co_await with.entry.EnterLobbyCharacter(owner, owner->Lobby()->Revision(), slot->objectId, slot->slot);
}

Task<bool> WorldCatalogRefresh::Refresh(CancelSource source) {
  // Compares first, so that a refresh that ends late does not clear the request of a newer one.
  const AtExit ended([&] {
    if (request == source) request.reset();
  });
  try {
    const bool applied =
        co_await with.host.Delivery().RefreshWorldCatalog([this] { return CanApply(); }, source.Token());
    source.Token().ThrowIfCancelled();
    if (applied) {
      with.recovery.ObserveWorldRegionFailure(nullptr);
      client.worldLoadError.clear();
      client.message = L::T("Каталог карт обновлён. Можно входить в игру.");
      co_return true;
    }
    const std::optional<WorldRegionUnavailableError>& why = with.recovery.UnavailableWorldRegion();
    ShowFailure(with.host.GameContentNotice() + (why ? '\n' + why->Message() : ""));
  } catch (const std::exception& error) {
    if (!source.IsCancelled()) ShowFailure(L::T("Не удалось обновить каталог карт: ") + error.what());
  }
  co_return false;
}

void WorldCatalogRefresh::Cancel() {
  if (const auto running = std::exchange(request, std::nullopt)) running->Cancel();
}

// Passed to the delivery as a callback, so it judges the state at the moment of the call and not
// at the start. Running template loads also forbid the change.
bool WorldCatalogRefresh::CanApply() const {
  return client.Stage() != SessionStage::InWorld && client.Stage() != SessionStage::Entering && !client.worldEntry &&
         with.templates.LoadsRunning() == 0;
}

void WorldCatalogRefresh::ShowFailure(std::string text) {
  client.message = std::move(text);
  if (client.Stage() == SessionStage::InWorld) client.worldLoadError = client.message;
}

// Returns a copy, which stays valid when the lobby's list changes during the refresh.
std::optional<CharacterSlot> WorldCatalogRefresh::SelectedSlot() const {
  if (client.Stage() != SessionStage::Characters) return {};
  const Snapshot<std::vector<CharacterSlot>> slots = client.session->Lobby()->Slots();
  if (client.selected < 0 || client.selected >= std::ssize(*slots)) return {};
  return (*slots)[client.selected];
}

}  // namespace orvessa
