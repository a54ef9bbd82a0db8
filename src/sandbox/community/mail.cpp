/*
 * Keeps an inbox and an outbox for each player in memory and plays the companions' side of the
 * correspondence. Requests look a letter up on one of the two boards, change it there and tell the
 * player what changed. A letter to a companion is filed in the outbox, and a timer later empties
 * it and puts a reply in the inbox, with the money if a price was asked. Incoming letters go
 * through Arrive, which marks them unread, and both directions go through File, which gives the id
 * and expiry. Timers carry ids and copies, because letters can move or vanish meanwhile.
 */
#include <algorithm>
#include <map>

#include "runtime/text.h"
#include "sample_game/items.h"
#include "sandbox/community/companions.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/mail_packets.h"
#include "state/mail/mail_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

constexpr packets::PostFees Fees{100, 50};
constexpr double AnswerSeconds = 2, FirstLetterSeconds = 40;
// Fifteen days, or 1,296,000 seconds, which File adds to the current Unix time.
constexpr std::int32_t KeptSeconds = 15 * 24 * 3600;

// Every player's boards. Companions pay what a letter asks for, and write back. Command: "letter [PRICE]".
class Mail final : public Feature {
 public:
  explicit Mail(World& world) : Feature(world) {
    world.On(MailRequest::Inbox, [this](Request r) { TellInbox(r.player); });
    world.On(MailRequest::Outbox, [this](Request r) { r.player.Tell(packets::Outbox(Now(), Entries(Of(r, false)))); });
    world.On(MailRequest::ReceivedDetails, [this](Request r) { Read(r, true); });
    world.On(MailRequest::SentDetails, [this](Request r) { Read(r, false); });
    world.On(MailRequest::Items, [](Request r) { TellItems(r.player); });
    world.On(MailRequest::Send, [this](Request r) { Send(r); });
    world.On(MailRequest::Receive, [this](Request r) { Receive(r); });
    world.On(MailRequest::Reject, [this](Request r) { Remove(r, true, MailChange::Rejected); });
    world.On(MailRequest::CancelSent, [this](Request r) { Remove(r, false, MailChange::Gone); });
    world.On(MailRequest::DeleteInbox, [this](Request r) { Delete(r, true); });
    world.On(MailRequest::DeleteOutbox, [this](Request r) { Delete(r, false); });
    // Without an argument the price is 0, so the plain command brings a gift.
    world.OnCommand("letter", [this](const Command& c) { Write(c.player, c.Number(0, 0)); });
  }

 private:
  struct Letter {
    std::string correspondent, subject, body;
    std::vector<InventoryItem> items{};
    std::int64_t price = 0;
    std::int32_t id = 0, expires = 0;
    bool unread = false;
  };
  struct Boards {
    std::vector<Letter> received, sent;
  };

  std::int32_t Now() const { return std::int32_t(ToUnix(world.Utc())); }
  // The map creates empty boards on a player's first request, so callers needn't check for a
  // missing entry. References to the boards stay valid as other players are added, but pointers to
  // single letters don't survive a change to their vector.
  std::vector<Letter>& Of(const Request& r, bool received) {
    Boards& own = boards[r.player.Id()];
    return received ? own.received : own.sent;
  }
  // The pointer leads into the vector, so adding or erasing a letter there can invalidate it. An
  // unknown id gives null.
  static Letter* Find(std::vector<Letter>& letters, std::int32_t id) {
    const auto found = std::ranges::find(letters, id, &Letter::id);
    return found == letters.end() ? nullptr : &*found;
  }

  // Builds the summary rows that both boards show. A letter counts as locked as long as it has a
  // price, so paying unlocks it without a separate flag.
  static std::vector<MailEntry> Entries(const std::vector<Letter>& letters) {
    std::vector<MailEntry> entries;
    for (const Letter& letter : letters)
      entries.push_back({.id = letter.id,
                         .subject = letter.subject,
                         .correspondent = letter.correspondent,
                         .expirationSeconds = letter.expires,
                         .locked = letter.price > 0,
                         .unread = letter.unread,
                         .canReply = true,
                         .hasAttachments = !letter.items.empty()});
    return entries;
  }

  void TellInbox(Actor& player) { player.Tell(packets::Inbox(Now(), Entries(boards[player.Id()].received), Fees)); }

  // Counts afresh from the inbox, so there is no stored total to keep in step when letters are
  // read, removed or deleted.
  void TellUnread(Actor& player) {
    player.Tell(
        packets::UnreadMail(std::int32_t(std::ranges::count(boards[player.Id()].received, true, &Letter::unread))));
  }

  void File(std::vector<Letter>& letters, Letter letter) {
    // One counter serves all players and both boards, so an id is not given twice while this
    // object lives. Any id set by the caller is overwritten.
    letter.id = nextId++;
    letter.expires = Now() + KeptSeconds;
    letters.push_back(std::move(letter));
  }

  // The letter is filed before the player is told, so that the count sent by TellUnread already
  // includes it.
  void Arrive(Actor& player, Letter letter) {
    letter.unread = true;
    File(boards[player.Id()].received, std::move(letter));
    player.Tell(packets::MailArrived());
    TellUnread(player);
  }

  // Sends the player a companion's letter with a gift or, with a price, goods.
  void Write(Actor& player, std::int64_t price) {
    // The writer is the last companion in the list, which must therefore not be empty.
    const std::string writer = Companions(world).back().name;
    // A zero or negative price falls through to the gift. With "letter 300" the lantern stays
    // locked until Receive has taken 300.
    if (price > 0) {
      Arrive(player, {.correspondent = writer,
                      .subject = "Фонарь, как договорились",
                      .body = "Почти новый. Жду оплату, и он твой.",
                      .items = {Bag::Record(0, sample::item::Lantern, 1)},
                      .price = price});
    } else {
      Arrive(player, {.correspondent = writer,
                      .subject = "С приездом",
                      .body = "Говорят, ты теперь в Дунмаре. Это тебе в дорогу.",
                      .items = {Bag::Record(0, sample::item::Bread, 5)}});
    }
  }

  // Shows one letter in full. Attachments are copied for display, so the ids given to them here
  // never reach the stored items.
  void Read(Request r, bool received) {
    Letter* letter = Find(Of(r, received), r.fields.D());
    if (!letter) return r.Refuse();
    MailDetails details{.board = received ? MailBoard::Inbox : MailBoard::Outbox,
                        .id = letter->id,
                        .correspondent = letter->correspondent,
                        .subject = letter->subject,
                        .body = letter->body,
                        .locked = letter->price > 0,
                        .hasAttachments = !letter->items.empty(),
                        .requiredOstra = letter->price};
    for (InventoryItem item : letter->items) {
      // Numbers the attachments by letter and position, taking the size before the item is added:
      // letter 7 shows its first two items as 700 and 701.
      item.objectId = letter->id * 100 + int(details.items.size());
      details.items.push_back(item);
    }
    r.player.Tell(packets::MailDetails(details));
    // Only the first reading of an arrived letter goes on to report a change. Sent letters are
    // never marked unread, so for the outbox the method ends here.
    if (!std::exchange(letter->unread, false)) return;
    r.player.Tell(packets::MailChanges(details.board, {{{letter->id, MailChange::Read}}}));
    TellUnread(r.player);
  }

  // Leaves out what the player is wearing and quest items, so neither is offered as an attachment.
  static std::vector<InventoryItem> Sendable(const Actor& player) {
    std::vector<InventoryItem> items;
    std::ranges::copy_if(player.items, std::back_inserter(items),
                         [](const InventoryItem& item) { return !item.equipped && !item.IsQuestItem(); });
    return items;
  }

  static void TellItems(const Actor& player) {
    const std::vector<InventoryItem> items = Sendable(player);
    player.Tell(packets::SendableItemsStart(int(items.size())));
    player.Tell(packets::SendableItems(items));
  }

  // Reads the whole request before acting, and in a fixed order, because each read moves on
  // through the fields. The price comes last and is read only when the flag before the subject is
  // 1.
  void Send(Request r) {
    Letter letter{.correspondent = r.fields.S(MailCodec::MaximumReceiverLength)};
    const bool cod = r.fields.D() == 1;
    letter.subject = r.fields.S(MailCodec::MaximumSubjectLength);
    letter.body = r.fields.S(MailCodec::MaximumBodyLength);
    std::vector<MailSelection> chosen(r.fields.Count(MailCodec::MaximumAttachments));
    // Braces guarantee evaluation from left to right, so the object id is read before the count.
    for (MailSelection& item : chosen) item = {r.fields.D(), r.fields.Q()};
    letter.price = cod ? r.fields.Q() : 0;

    // The receiver is checked before anything is charged, so a mistyped name costs nothing.
    const auto companion = FindCompanion(world, letter.correspondent);
    if (!companion) return r.player.Tell(MessageId::RecipientNotFound);
    Bag& bag = world.Get<Bag>();
    // Postage is the message fee plus one slot fee for each chosen attachment. It is taken before
    // the items, so a player who can't pay keeps them all.
    if (!bag.Take(r.player, Bag::Money, Fees.message + Fees.slot * std::int64_t(chosen.size())))
      return r.player.Tell(MessageId::NotEnoughForPostage);
    for (const MailSelection& item : chosen) {
      if (const auto taken = bag.TakeFrom(r.player, item.objectId, item.count)) letter.items.push_back(*taken);
    }
    // Stores the companion's own name in place of what the player typed, so the outbox and the
    // reply both show it.
    letter.correspondent = companion->name;
    File(Of(r, false), std::move(letter));
    r.player.Tell(packets::MailSent(true));
    // File has just set the id on the stored copy, so the letter is read back from the end of the
    // outbox.
    AwaitAnswer(r.player, Of(r, false).back());
  }

  void AwaitAnswer(const Actor& player, const Letter& letter) {
    // Name, price and id are captured by value: the outbox may grow or shrink before the timer
    // fires, which would leave a reference to the letter dangling.
    world.After(AnswerSeconds, player,
                [this, name = letter.correspondent, price = letter.price, id = letter.id](Actor& writer) {
                  Answer(writer, id, name, price);
                });
  }

  // Empties the letter that the companion has received, and sends his reply.
  void Answer(Actor& player, std::int32_t id, const std::string& companion, std::int64_t price) {
    // The player may have called the letter back or deleted it meanwhile. Then there is no reply
    // and no payment.
    Letter* sent = Find(boards[player.Id()].sent, id);
    if (!sent) return;
    // Emptying the letter also marks it as answered: Entered awaits an answer only for letters
    // that still hold items, and calling it back later returns nothing.
    sent->items.clear();
    sent->price = 0;
    Letter reply{.correspondent = companion, .subject = "Получено", .body = "Всё дошло, спасибо."};
    // The price asked comes back as an attachment, so 500 asked means a reply holding 500 money,
    // which the player collects through Receive.
    if (price > 0) reply.items = {Bag::Record(0, Bag::Money, price)};
    Arrive(player, std::move(reply));
  }

  void Receive(Request r) {
    Letter* letter = Find(Of(r, true), r.fields.D());
    if (!letter) return r.Refuse();
    Bag& bag = world.Get<Bag>();
    // Payment comes first. If it fails, the letter keeps its price and items, and the player can
    // try again.
    if (letter->price > 0 && !bag.Take(r.player, Bag::Money, letter->price))
      return r.player.Tell(MessageId::NotEnoughForParcel);
    // The items are moved out of the letter before they are handed over, so a repeated request
    // finds none.
    for (const InventoryItem& item : std::exchange(letter->items, {})) bag.Receive(r.player, item);
    letter->price = 0;
    TellInbox(r.player);
  }

  // Removes a letter. The items of a sent letter that is called back are returned.
  void Remove(Request r, bool received, std::int32_t state) {
    std::vector<Letter>& letters = Of(r, received);
    const Letter* letter = Find(letters, r.fields.D());
    if (!letter) return r.Refuse();
    if (!received) {
      for (const InventoryItem& item : letter->items) world.Get<Bag>().Receive(r.player, item);
    }
    // Copies the id, because the erasure below invalidates the letter pointer.
    const MailChange change{letter->id, state};
    std::erase_if(letters, [&change](const Letter& each) { return each.id == change.id; });
    r.player.Tell(packets::MailChanges(received ? MailBoard::Inbox : MailBoard::Outbox, {{change}}));
  }

  // Deletes several letters at once. The same list selects the letters and forms the answer, so
  // ids that match nothing are reported as gone too, where Remove would refuse.
  void Delete(Request r, bool received) {
    std::vector<MailChange> changes;
    for (int left = r.fields.Count(MailRequests::MaximumDeletions); left > 0; --left)
      changes.push_back({r.fields.D(), MailChange::Gone});
    std::erase_if(Of(r, received), [&changes](const Letter& letter) {
      return std::ranges::count(changes, letter.id, &MailChange::id) > 0;
    });
    r.player.Tell(packets::MailChanges(received ? MailBoard::Inbox : MailBoard::Outbox, changes));
  }

  void Entered(Actor& player) override {
    if (!boards[player.Id()].received.empty()) TellUnread(player);
    // Takes up again the letters whose answer is outstanding, recognised by their items. A sent
    // letter without items is not taken up here.
    for (const Letter& letter : boards[player.Id()].sent) {
      if (!letter.items.empty()) AwaitAnswer(player, letter);  // he left before it came
    }
    if (world.inhabitants == 0) return;
    world.After(FirstLetterSeconds, player, [this](Actor& self) {
      // The inbox is checked when the timer fires, so a letter that arrived in the meantime
      // prevents the welcome gift.
      if (boards[self.Id()].received.empty()) Write(self, /*price=*/0);
    });
  }

  // Entries outlast a visit, which is what lets Entered find unread and unanswered letters.
  std::map<std::int32_t, Boards> boards;  // by player
  std::int32_t nextId = 1;
};

}  // namespace

void AddMail(World& world) { world.Add<Mail>(); }

}  // namespace orvessa::sandbox
