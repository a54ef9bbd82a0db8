/*
 * Holds the state of the pet window, decides when it opens and closes, and sends its requests.
 * Observe compares the companion's epoch and show revision with the remembered ones, and closes or
 * shows the window on a change. ClosePetView clears the input and raises generation, which tells a
 * request still under way in SendPet that its outcome no longer concerns the view. Key gathers
 * what the build depends on.
 */
#include "services/pet/pet_window.h"

#include "protocol/localization.h"
#include "windows/shared/amounts.h"

namespace orvessa {

// The sending flag allows one request at a time; SendPet sets it and clears it after the outcome.
bool PetWindow::PetCanAct() const {
  return slot.Window() == GameWindowKind::Pet && Online() && !sending && PlayerIsAlive() && HasPet();
}

void PetWindow::Remember() {
  observedEpoch = Pet().Epoch();
  observedShow = Pet().ShowRevision();
}

void PetWindow::Open() {
  Remember();
  wasActive = HasPet();
  ClosePetView();
}

void PetWindow::Observe() {
  const bool open = slot.Window() == GameWindowKind::Pet;
  // A new epoch means another companion, so nothing selected or typed for the former one may stay.
  if (Pet().Epoch() != observedEpoch) {
    open ? slot.Close() : ClosePetView();
    // This marks the current show revision as seen, say 5. The step back to 4 below makes the
    // later comparison find a difference, so the window opens.
    Remember();
    // A request of the server to show the window, which came with this companion, still counts.
    if (Pet().ShowEpoch() == observedEpoch) --observedShow;
  }
  if (!HasPet()) {
    // Closes only once, when a companion disappears. A window opened without one stays and shows
    // its empty state.
    if (std::exchange(wasActive, false) && slot.Window() == GameWindowKind::Pet) slot.Close();
    return;
  }
  wasActive = true;
  if (std::exchange(observedShow, Pet().ShowRevision()) == Pet().ShowRevision()) return;
  slot.Close();
  slot.Show(GameWindowKind::Pet);
}

void PetWindow::Teleported() { slot.Close(GameWindowKind::Pet); }

void PetWindow::ClosePetView() {
  source = Source::Pet;
  paging.page = 0;
  selection = 0;
  sending = returnConfirmation = false;
  amount = "1";
  name.clear();
  notice.clear();
  // Makes a SendPet that is still waiting drop its outcome, so it cannot touch the flag or notice
  // of the next view.
  ++generation;
}

void PetWindow::Reset() {
  ClosePetView();
  observedEpoch = observedShow = -1;
  wasActive = false;
}

std::string PetWindow::Notice() const { return sending ? L::T("Отправляем запрос…") : notice; }

void PetWindow::Key(ViewKey& key) const {
  const WorldEntity* player = Stores().world.Player();
  key.Add(player ? player->mountRevision : -1, PlayerIsAlive(), HasPet(), Pet().Epoch(), sending, notice);
  // Info() may be dereferenced only with a companion present.
  if (!HasPet()) return;
  const PetInfo& info = *Pet().Info();
  // Health, experience and the other figures are left out, because the status column refreshes
  // itself; including them would rebuild the window at each change.
  key.Add(info.dead, info.mountable, info.name, Pet().InventoryKnown(), Pet().Items(), Bag().BasicActions(), source,
          paging.page, selection, returnConfirmation, beastShotsAuto && beastShotsAuto());
  // The bag matters only while its list is shown.
  if (source == Source::Bag) key.Add(Bag().Items(), Bag().EquipmentOwner());
}

std::string PetWindow::PetTitle() const {
  if (!HasPet()) return L::T("Питомец и слуга");
  const PetInfo& info = *Pet().Info();
  // The naming hook is optional and may return nothing; the general word then takes its place.
  std::string title = summonName ? summonName() : "";
  if (title.empty()) title = info.IsPet() ? L::T("Питомец") : L::T("Слуга");
  return Concat(title, L::T(" · ур. "), info.level);
}

std::string PetWindow::PetClock(std::int64_t milliseconds) {
  constexpr std::int64_t Second = 1000, Minute = 60 * Second;
  // Negative time counts as zero and fractions of a second are dropped. Minutes are not split into
  // hours: 3725000 gives 62:05.
  const std::int64_t time = std::max<std::int64_t>(0, milliseconds), seconds = time % Minute / Second;
  return Concat(time / Minute, seconds < 10 ? ":0" : ":", seconds);
}

int PetWindow::GrowthPermille(const PetInfo& info) {
  constexpr std::int64_t Whole = 1000, Safe = std::numeric_limits<std::int64_t>::max() / Whole;
  // The subtraction cannot overflow, because none of the three is negative.
  const std::int64_t gained = info.experience - info.levelExperience,
                     span = info.nextLevelExperience - info.levelExperience;
  // From here on the span is positive and larger than the gain, so the result stays within 0 to
  // 1000.
  if (gained <= 0 || span <= 0) return 0;
  if (gained >= span) return Whole;
  // Level bounds 1000 and 3000 with experience 1500 give 500 * 1000 / 2000 = 250. A gain too large
  // to multiply divides the span first; the span is then larger still, so the divisor cannot be
  // zero.
  return int(gained <= Safe ? gained * Whole / span : gained / (span / Whole));
}

std::int64_t PetWindow::PetQuantity() const {
  const auto typed = AmountRange{1, std::numeric_limits<std::int64_t>::max()}.Parse(amount);
  // Throwing ends the action before its request is sent.
  if (!typed) throw ArgumentError(L::T("Введи целое положительное количество."));
  return *typed;
}

// Sends a request. Its outcome becomes the notice; only a change since the build makes the button fail.
Task<> PetWindow::SendPet(Shown shown, AsyncAction send) {
  if (!PetCanAct() || !Pet().IsCurrent(shown.owner, shown.epoch))
    throw InvalidOperationError(L::T("Питомец или подключение изменились. Открой окно заново."));
  // Compared after the wait: if the view was cleared meanwhile, sending and notice belong to its
  // successor and are left alone.
  const int own = generation;
  sending = true;
  notice.clear();
  const std::optional<std::string> failure = co_await FailureOf(std::move(send));
  if (own != generation) co_return;
  sending = false;
  notice = failure.value_or(L::T("Запрос отправлен. Результат появится после ответа сервера."));
}

}  // namespace orvessa
