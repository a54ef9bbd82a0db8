/*
 * Builds the contents of the command channel window from the channel store, the party store and
 * the window's own fields. Build chooses between four states: no party, a party in a channel, the
 * leader of a party outside one, and a member of such a party. A pending invitation comes before
 * any of them. The buttons start the request tasks of the window, and the view follows once a
 * value collected in Key has changed.
 */
#include <algorithm>

#include "community/command_channel/command_channel_window.h"
#include "engine/ui/subject.h"
#include "state/lobby/character_lobby.h"
#include "state/party/party_store.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/countdown_notice.h"
#include "windows/shared/nearby_player.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

constexpr int MostNearby = 12;
constexpr double DrainSeconds = 0.25;

}  // namespace

WindowFrame CommandChannelWindow::Frame() const {
  return {.title = L::T("Командный канал"),
          .sheet = "MobileInterface/Social",
          .classes = "channel-window",
          .maxWidth = 720};
}

// The armed button is read with the current time, so a confirmation that has run out changes the
// key without any event, and the button returns to its plain text. The typed name is left out on
// purpose of the form: typing updates the submit button directly.
void CommandChannelWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), changes, Stores().party.ViewRevision(), InWorld(), destroying.Armed(Now()));
}

void CommandChannelWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> list = ToolkitUI::Scroll(window.body, "party-management-scroll");
  list->SetName("channel-content");
  if (store.Inviter()) BuildInvitationBlock(list);
  if (!Stores().party.InParty()) {
    // An invitation can be pending without a party; then its block stands alone, without the
    // advice to gather a party first.
    if (store.Inviter()) return;
    ToolkitUI::EmptyState(list, L::T("Командный канал объединяет группы"), "party",
                          L::T("Сначала соберите группу: в канал приглашают лидеров групп."));
    slot.toolkit.Button(ToolkitUI::Box(list, "row channel-middle"), L::T("Группа"),
                        [this] { slot.Open(GameWindowKind::Party); },
                        {.name = "channel-party-window", .kind = ButtonKind::Primary, .enabled = InWorld()});
  } else if (store.InChannel()) {
    BuildRoster(list);
  } else if (LeadsParty()) {
    ToolkitUI::Text(list, L::T("Ваша группа не в командном канале"), "party-invite-title");
    BuildInviteForm(list);
  } else {
    ToolkitUI::EmptyState(list, L::T("Ваша группа не в командном канале"), "party",
                          L::T("Пригласить группу в канал может её лидер."));
  }
}

// The answer buttons keep the generation that was current when they were built. Answer gives up if
// the store does not hand out the invitation for that number, so a late press is not meant for
// whichever invitation is pending by then.
void CommandChannelWindow::BuildInvitationBlock(Parent list) {
  const std::int64_t generation = store.InvitationGeneration();
  const auto timeLeft = [this] { return std::max(0.0, store.InvitationDeadline() - Now()); };
  // Rounds up: with 4.2 seconds left the text says 5, and 0 appears only at the deadline. The
  // clamp above keeps the number from going negative until Observe declines the invitation.
  const auto secondsLeft = [timeLeft] { return int(std::ceil(timeLeft())); };
  const auto text = [](int seconds) {
    return Concat(L::T("Приглашает вашу группу в командный канал"), " · ", seconds, L::T(" с"));
  };
  const Ref<Element> notice = CountdownNotice(slot.toolkit, list, *store.Inviter(), secondsLeft, text);
  notice->SetName("channel-invitation");
  const Ref<Element> fill =
      ToolkitUI::Ignored(ToolkitUI::Box(ToolkitUI::Box(notice, "invitation-track"), "invitation-fill"));
  const auto drain = [timeLeft, fill] {
    fill->Set(style::Width, Percent(float(timeLeft() / CommandChannelStore::InvitationSeconds * 100)));
  };
  // Sets the width at once; the timer then repeats it every quarter of a second. With half of
  // InvitationSeconds left the bar is 50 percent wide.
  drain();
  fill->Every(DrainSeconds, drain);
  const Ref<Element> answers = ToolkitUI::Box(list, "row wrap party-answers");
  SetSubject(answers, Concat(generation));
  slot.toolkit.Request(answers, L::T("Отклонить"), [this, generation] { return Answer(generation, false); },
                       {.name = "channel-invitation-reject", .kind = ButtonKind::Weighty});
  slot.toolkit.Request(answers, L::T("Принять"), [this, generation] { return Answer(generation, true); },
                       {.name = "channel-invitation-accept", .kind = ButtonKind::Primary});
}

void CommandChannelWindow::BuildRoster(Parent list) {
  const Ref<Element> summary = ToolkitUI::Box(list, "row wrap party-summary");
  ToolkitUI::Text(summary,
                  store.LeaderName().empty() ? L::T("Командный канал") : L::F("Лидер канала: {0}", store.LeaderName()),
                  "party-summary-title");
  // Being in the channel can be known before its list of parties is. Until the list is there a
  // loading sign takes its place, but the actions below are built either way, so leaving does not
  // wait for the roster.
  if (store.RosterKnown()) {
    ToolkitUI::Text(summary, L::F("Групп: {0} · игроков: {1}", store.Parties().size(), store.MemberCount()),
                    "party-summary-meta");
    for (const CommandChannelParty& party : store.Parties()) BuildParty(list, party);
  } else {
    ToolkitUI::Loading(list);
  }
  BuildActions(list);
}

// A party is identified by the id of its leader, which also serves as the value of `expanded`. At
// most one party is unfolded, since that field holds a single id.
void CommandChannelWindow::BuildParty(Parent list, const CommandChannelParty& party) {
  const std::int32_t id = party.leaderId;
  const bool own = id == Stores().party.LeaderId(), open = id == expanded;
  const Ref<Element> box = ToolkitUI::Box(list, "channel-party");
  box->SetName(Concat("channel-party-", id));
  const Ref<Element> line = ToolkitUI::Box(box, "row channel-party-line");
  slot.toolkit.Request(line, party.leaderName, [this, id] { return ToggleParty(id); },
                       {.name = Concat("channel-show-", id),
                        .classes = "channel-party-name",
                        .enabled = InWorld(),
                        .glyph = open ? "chevron-up" : "chevron-down",
                        .hint = L::T("Показать состав группы")});
  if (own) ToolkitUI::Text(line, L::T("ваша группа"), "dim channel-chip");
  ToolkitUI::Text(line, Concat(party.memberCount, " / ", PartyStore::PartyCapacity), "channel-chip");
  // The request takes the leader's name, not the id. The lambda keeps its own copy, because
  // `party` refers to an entry of the store's list and the press comes later. The player's own
  // party gets no such button, even for the channel leader.
  if (!own && LeadsChannel())
    DangerButton(line, Concat("channel-oust-", id), L::T("Исключить"), L::T("Точно исключить?"),
                 [this, name = party.leaderName] { return Oust(name); });
  if (!open) return;
  const Ref<Element> members = ToolkitUI::Box(box, "row wrap channel-members");
  // Null means that the members are not known yet, which differs from an empty list: the first
  // shows a loading sign, the second nothing. ToggleParty has already asked for them when the row
  // was unfolded.
  const CommandChannelStore::Members* known = store.MembersOf(id);
  if (!known) {
    ToolkitUI::Loading(members);
    return;
  }
  for (const CommandChannelMember& member : *known)
    ToolkitUI::Text(members, Concat(member.name, " · ", CharacterLobby::ClassName(member.classId)), "channel-member");
}

// A button that acts on the second press. The first press makes its name the armed key, so the
// rebuilt button shows the question in the danger style; the second runs the action. The name must
// therefore be unique in the window, which is why the buttons of the parties carry the leader's
// id, as in channel-oust-7.
void CommandChannelWindow::DangerButton(Parent row, std::string name, std::string_view text, std::string_view question,
                                        AsyncAction action) {
  const bool armed = destroying.Armed(Now()) == name;
  slot.toolkit.Request(row, armed ? question : text, [this, name, action] { return Armed(name, action); },
                       {.name = name,
                        .kind = armed ? ButtonKind::Danger : ButtonKind::Plain,
                        .classes = "party-small",
                        .enabled = InWorld()});
}

void CommandChannelWindow::BuildActions(Parent list) {
  const bool leader = LeadsChannel();
  if (leader && inviting) BuildInviteForm(list);
  const Ref<Element> actions = ToolkitUI::Box(list, "row wrap party-actions");
  if (leader) {
    // `inviting` is not part of Key itself, so the counter has to rise for the form to appear.
    // Cancelling does the same.
    const auto invite = [this] {
      inviting = true;
      ++changes;
    };
    if (!inviting)
      slot.toolkit.Button(actions, L::T("Пригласить группу…"), invite,
                          {.name = "channel-open-invite", .classes = "party-small", .enabled = InWorld()});
    DangerButton(actions, "channel-dismiss", L::T("Распустить канал"), L::T("Точно распустить?"),
                 [this] { return Command(CommandChannelRequests::DismissCommand); });
  } else if (LeadsParty()) {
    DangerButton(actions, "channel-leave", L::T("Покинуть канал"), L::T("Точно покинуть?"),
                 [this] { return Command(CommandChannelRequests::LeaveCommand); });
  }
  slot.toolkit.Request(actions, L::T("Обновить"), [this] { return AskRoster(/*mustBe=*/false); },
                       {.name = "channel-refresh", .classes = "party-small", .enabled = InWorld()});
  if (!LeadsParty()) ToolkitUI::Text(list, L::T("Покинуть канал может лидер вашей группы."), "dim matching-hint");
}

// Serves two places: it stands permanently for a party leader outside a channel, and opens on
// request for the channel leader. The hint under the field differs accordingly.
void CommandChannelWindow::BuildInviteForm(Parent list) {
  const bool enabled = InWorld();
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap party-invite-row");
  const auto allowed = [this] { return InWorld() && IsPlayerName(inviteName); };
  // Looks the submit button up by name when the text changes, as the button is added to the row
  // only further below. `changes` stays as it is, so a keystroke alone does not ask for a rebuild
  // of the field being typed in.
  const auto typed = [this, row, allowed](const std::string& now) {
    inviteName = now;
    row->Find("#channel-invite-submit")->SetEnabled(allowed());
  };
  ToolkitUI::Field(row, "", inviteName, typed,
                   {.name = "channel-invite-name",
                    .classes = "party-invite-name",
                    .enabled = enabled,
                    .maxLength = MaximumPlayerNameLength,
                    .placeholder = L::T("Имя игрока из другой группы")});
  const auto cancel = [this] {
    inviting = false;
    ++changes;
  };
  if (inviting) PressOnBack(slot.toolkit.Button(row, L::T("Отмена"), cancel, {.name = "channel-invite-cancel"}));
  slot.toolkit.Request(row, L::T("Пригласить"), [this] { return Invite(inviteName); },
                       {.name = "channel-invite-submit", .kind = ButtonKind::Primary, .enabled = allowed()});
  ToolkitUI::Text(list,
                  store.InChannel()
                      ? L::T("Приглашение получит лидер группы этого игрока.")
                      : L::T("Канал создаёт лидер клана от 5 уровня с навыком «Голос командира» или тот, кто "
                             "израсходует «Книгу командира»."),
                  "dim matching-hint");

  // Needs a party: Build gets to this form only after its InParty check, and the roster is
  // dereferenced without another one.
  const PartyRoster& own = *Stores().party.Members();
  const Ref<Element> chips = ToolkitUI::Box(list, "row wrap party-nearby-list");
  for (const auto& [id, actor] : Stores().world.Entities()) {
    if (!IsNearbyPlayer(Stores().world, *actor) || actor->dead || own.Contains(id) || !IsPlayerName(actor->name))
      continue;
    // Counts the chips made, not the entities visited, so skipped ones do not use up the limit.
    // The first twelve that fit are taken in the order of Entities(), with no sorting here.
    if (chips->Count() == MostNearby) break;
    // A chip sends the invitation straight away, without going through the field. It copies the
    // name, since the actor may be gone by the time of the press.
    slot.toolkit.Request(chips, actor->name, [this, name = actor->name] { return Invite(name); },
                         {.name = Concat("channel-nearby-", id),
                          .kind = ButtonKind::Weighty,
                          .classes = "party-chip",
                          .enabled = enabled});
  }
  if (chips->Count() == 0) ToolkitUI::Text(list, L::T("Рядом нет других игроков — введите имя."), "dim matching-hint");
}

}  // namespace orvessa
