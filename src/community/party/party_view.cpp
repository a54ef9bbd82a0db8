/*
 * Draws the party window from the party store, the outstanding operation and the open question.
 * Build picks one body: an incoming invitation, else the party, else the form that starts one.
 * Within a party, a question or the invitation form replaces the member cards. Buttons keep ids,
 * names or generations rather than store records, because the store may change before they are
 * pressed, and the methods that send requests check the state again. State held by the window
 * itself shows up in a new drawing only if `changes` grows, while bars and countdowns are updated
 * between drawings.
 */
#include <algorithm>

#include "community/party/loot_rule_choice.h"
#include "community/party/party_panel.h"
#include "engine/ui/subject.h"
#include "runtime/culture.h"
#include "state/lobby/character_lobby.h"
#include "state/party/party_store.h"
#include "state/player_name.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/live_meter.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"
#include "windows/shared/countdown_notice.h"
#include "windows/shared/nearby_player.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Seconds between two updates of a member's card.
constexpr double CardSeconds = 0.25;

// One of a member's three bars. Hidden for points that he does not have.
struct PartyBar {
  void Show(std::int32_t value, std::int32_t maximum) {
    meter.Show(value, maximum);
    // A maximum of 0 hides the bar, while 0 of 500 points still shows an empty one.
    meter.Bar()->Show(maximum >= 1);
  }

  LiveMeter meter;
};

std::string MemberQuestionTitle(PartyMemberActionKind kind) {
  switch (kind) {
    case PartyMemberActionKind::Leave: return L::T("Покинуть группу?");
    case PartyMemberActionKind::Kick: return L::T("Исключить участника?");
    case PartyMemberActionKind::Transfer: return L::T("Передать лидерство?");
  }
  return {};
}

std::string MemberQuestionDetail(const PartyMemberAction& action) {
  switch (action.kind) {
    case PartyMemberActionKind::Leave: return L::T("Для возвращения потребуется новое приглашение.");
    case PartyMemberActionKind::Kick: return action.targetName + L::T(" будет исключён из текущей группы.");
    case PartyMemberActionKind::Transfer:
      return action.targetName + L::T(" станет лидером. Ты потеряешь право управлять группой.");
  }
  return {};
}

}  // namespace

WindowFrame PartyPanel::Frame() const {
  return {.title = L::T("Группа"), .sheet = "MobileInterface/Social", .classes = "party-window"};
}

std::string PartyPanel::Notice() const {
  // While an operation is pending, its state hides the stored text. Complete forgets the operation
  // before it stores the result, so the result is what appears next.
  if (!operation.Pending()) return notice;
  return uncertain ? L::T("Ответ не получен. Ожидаем подтверждение сервера; повторная отправка заблокирована.")
                   : L::T("Ожидаем ответ сервера…");
}

// OwnsContext is included because the buttons depend on it: losing the connection must redraw them
// even when neither counter moves.
void PartyPanel::Key(ViewKey& key) const { key.Add(Party().ViewRevision(), changes, OwnsContext()); }

void PartyPanel::Build(const ToolkitWindow& window) {
  window.body->AddClass("party-body");
  const Ref<Element> list = ToolkitUI::Scroll(window.body, "party-management-scroll");
  list->SetName("party-management-scroll");
  // Does not return: the way to end the wait is drawn above whichever body follows, since that
  // body's own buttons are disabled until the operation is gone.
  if (operation.Pending() && uncertain) BuildUnknownOutcome(list);
  if (Party().Inviter()) return BuildInvitation(list);
  if (Party().InParty()) return BuildParty(list, window.footer);
  // Also continues to the form, so after an expired invitation the player can at once invite
  // somebody himself.
  if (Party().InvitationExpired())
    ToolkitUI::Text(list, L::T("Срок приглашения истёк."), "dim")->SetName("party-invitation-expired");
  BuildInvitationForm(list);
}

void PartyPanel::BuildUnknownOutcome(Parent list) {
  slot.toolkit.Notice(list, L::T("Результат действия неизвестен"),
                      Concat(Notice(), L::T(" Сервер может прислать ответ позже.")), ToolkitNoticeKind::Info);
  slot.toolkit.Button(ToolkitUI::Box(list, "row wrap party-answers"), L::T("Завершить ожидание без повторной отправки"),
                      [this] { AbandonWaiting(); }, {.name = "party-abandon-waiting"});
}

void PartyPanel::BuildInvitation(Parent list) {
  const std::int64_t generation = Party().InvitationGeneration();
  // The inviter and the rule are copied because the text is made again as the seconds run down,
  // when the store may no longer hold this invitation. Build has checked that there is an inviter.
  const auto text = [inviter = *Party().Inviter(), offered = Party().InviteLootRule()](int seconds) {
    return Concat(inviter, L::T(" приглашает тебя присоединиться.\nДобыча: "), PartyLootRule::Name(offered),
                  L::F(". Осталось {0} сек.", seconds));
  };
  CountdownNotice(
      slot.toolkit, list, L::T("Приглашение в группу"), [this] { return Party().InvitationSecondsRemaining(); }, text)
      ->SetName("party-incoming-invitation");
  const bool enabled = Ready() && Party().CanAnswerInvitation(OwnId(), generation);
  const Ref<Element> answers = ToolkitUI::Box(list, "row wrap party-answers");
  SetSubject(answers, Concat(generation));
  // Answer reads the generation anew when it runs. Without this check, a press on buttons drawn
  // for invitation 4 could answer invitation 5 that has just replaced it.
  const auto answer = [this, generation](bool accepted) {
    return Party().CanAnswerInvitation(OwnId(), generation) ? Answer(accepted) : Task<>::Done();
  };
  slot.toolkit.Request(answers, L::T("Принять"), [answer] { return answer(true); },
                       {.name = "party-invitation-accept", .kind = ButtonKind::Primary, .enabled = enabled});
  slot.toolkit.Request(answers, L::T("Отклонить"), [answer] { return answer(false); },
                       {.name = "party-invitation-reject", .kind = ButtonKind::Weighty, .enabled = enabled});
}

void PartyPanel::BuildParty(Parent list, Parent footer) {
  const PartyStore& party = Party();
  // Looks in the member list first. A leader missing there is shown as a dash unless he is the
  // player himself, who gets his own name or, while that is unknown, the word for "you".
  const auto leaderName = [&]() -> std::string {
    if (const PartyMember* leader = party.Members()->Find(party.LeaderId())) return leader->name;
    const WorldEntity* self = Stores().world.Player();
    if (party.LeaderId() != party.ActorId()) return "—";
    return self && !self->name.empty() ? self->name : L::T("Ты");
  };
  const Ref<Element> summary = ToolkitUI::Box(list, "row wrap party-summary");
  summary->SetName("party-summary");
  ToolkitUI::Text(summary, Concat(L::T("Участники · "), party.PartySize(OwnId()), " / ", PartyStore::PartyCapacity),
                  "party-summary-title");
  ToolkitUI::Text(summary, L::T("Лидер: ") + leaderName(), "party-summary-meta");
  ToolkitUI::Text(summary, L::T("Добыча: ") + PartyLootRule::Name(party.LootRule()), "party-summary-meta")
      ->SetName("party-loot-current");
  // Drawn before the choice of body, so a running vote stays visible while a question or the
  // invitation form is open.
  BuildLootVote(list);

  // The questions come before `inviting`, and each returns, so at most one of them uses the
  // footer.
  if (memberQuestion) return BuildMemberQuestion(list, footer);
  if (lootQuestion) return BuildLootQuestion(list, footer);
  if (!inviting) {
    BuildCards(list);
    return BuildActions(list);
  }
  // DropQuestions resets `inviting` and counts a change, which brings the member cards back.
  slot.toolkit.Button(ToolkitUI::Box(list, "row party-answers"), L::T("К составу группы"), [this] { DropQuestions(); },
                      {.name = "party-close-invite", .classes = "party-small"});
  BuildInvitationForm(list);
}

void PartyPanel::BuildLootVote(Parent list) {
  const std::optional<PartyLootVote>& vote = Party().LootVote();
  // Without a vote there is nothing to answer; an expired one leaves only a line saying that the
  // result is awaited.
  if (!vote) {
    if (Party().LootVoteExpired())
      ToolkitUI::Text(list, L::T("Время ответа истекло. Ожидаем итог сервера; текущее правило пока не изменено."),
                      "dim")
          ->SetName("party-loot-expired");
    return;
  }
  // Holds copies, so the countdown can go on making its text without reading a vote that may have
  // ended.
  const auto text = [requester = vote->requester, proposed = vote->proposedRule,
                     current = Party().LootRule()](int seconds) {
    return Concat(requester, L::T(" предлагает: "), PartyLootRule::Name(proposed), L::T(".\nТекущее: "),
                  PartyLootRule::Name(current), L::F(". Осталось {0} сек.", seconds));
  };
  CountdownNotice(
      slot.toolkit, list, L::T("Голосование о добыче"), [this] { return Party().LootVoteSecondsRemaining(); }, text)
      ->SetName("party-loot-vote-prompt");
  // Set through MarkLootVoteAnswered once the answer was sent. The prompt stays, but without its
  // buttons, so that the same vote is not answered twice.
  if (vote->answered) {
    ToolkitUI::Text(list, L::T("Ответ отправлен. Правило изменится только после итога сервера."), "dim");
    return;
  }
  // Goes along with the answer: AnswerLootVote does nothing if the store no longer accepts an
  // answer for this generation.
  const std::int64_t generation = vote->generation;
  const bool enabled = Ready() && Party().CanAnswerLootVote(OwnId(), generation);
  const Ref<Element> answers = ToolkitUI::Box(list, "row wrap party-answers");
  SetSubject(answers, Concat(generation));
  slot.toolkit.Request(answers, L::T("Согласен"), [this, generation] { return AnswerLootVote(generation, true); },
                       {.name = "party-loot-vote-yes", .kind = ButtonKind::Primary, .enabled = enabled});
  slot.toolkit.Request(answers, L::T("Против"), [this, generation] { return AnswerLootVote(generation, false); },
                       {.name = "party-loot-vote-no", .kind = ButtonKind::Weighty, .enabled = enabled});
}

// The answers are in the footer: the pressed button above could be anywhere.
void PartyPanel::BuildMemberQuestion(Parent list, Parent footer) {
  // BuildParty calls this only with a question present. The copy serves the text and the enabled
  // state; the button's handler reads memberQuestion again, and ConfirmMemberAction refuses it if
  // the party has changed.
  const PartyMemberAction shown = *memberQuestion;
  slot.toolkit.Notice(list, MemberQuestionTitle(shown.kind), MemberQuestionDetail(shown), ToolkitNoticeKind::Info)
      ->SetName("party-member-confirmation");
  slot.toolkit.Request(
      footer, L::T("Подтвердить"), [this] { return ConfirmMemberAction(); },
      {.name = "party-confirm-member", .kind = ButtonKind::Confirm, .enabled = Ready() && Party().IsCurrent(shown)});
  PressOnBack(slot.toolkit.Button(footer, L::T("Отмена"), [this] { DropQuestions(); },
                                  {.name = "party-cancel-member", .enabled = !operation.Pending()}));
}

void PartyPanel::BuildLootQuestion(Parent list, Parent footer) {
  slot.toolkit.Notice(list, L::T("Предложить новое правило?"),
                      Concat(L::T("Текущее: "), PartyLootRule::Name(Party().LootRule()), L::T(".\nПредлагается: "),
                             PartyLootRule::Name(proposedRule), L::T(". Остальные участники получат голосование.")),
                      ToolkitNoticeKind::Info);
  // Enabled as of this drawing only; ConfirmLootRule repeats the check when pressed.
  slot.toolkit.Request(footer, L::T("Начать голосование"), [this] { return ConfirmLootRule(); },
                       {.name = "party-loot-confirm", .kind = ButtonKind::Primary, .enabled = ProposalIsCurrent()});
  PressOnBack(slot.toolkit.Button(footer, L::T("Отмена"), [this] { DropQuestions(); },
                                  {.name = "party-loot-cancel", .enabled = !operation.Pending()}));
}

void PartyPanel::BuildCards(Parent list) {
  std::vector<const PartyMember*> members;
  for (const auto& [id, member] : *Party().Members()) members.push_back(&member);
  // The leader comes first, the others follow by name in the order of the current culture. If B
  // leads A and C, the cards read B, A, C. Names are compared only when neither or both sides are
  // the leader, which keeps the order consistent for the sort.
  std::ranges::sort(members, [leader = Party().LeaderId()](const PartyMember* a, const PartyMember* b) {
    if ((a->id == leader) != (b->id == leader)) return a->id == leader;
    return Culture::Current().Compare(a->name, b->name) < 0;
  });
  const Ref<Element> cards = ToolkitUI::Box(list, "row wrap party-cards");
  for (const PartyMember* member : members) BuildMember(cards, *member);
}

void PartyPanel::BuildMember(Parent cards, const PartyMember& member) {
  // The handlers below keep this id and not the reference, since the member's record may be gone
  // when they run.
  const std::int32_t id = member.id;
  const Ref<Element> card = ToolkitUI::Box(cards, "party-member");
  card->SetName(Concat("party-member-", id));
  slot.toolkit.Request(
      card, member.name + (id == Party().LeaderId() ? L::T(" · лидер") : ""), [this, id] { return Target(id); },
      {.name = Concat("party-target-", id), .classes = "party-member-target", .enabled = OwnsContext()});
  const Ref<Label> info = ToolkitUI::Text(card, "", "party-member-info");
  const auto bar = [&card](std::string_view kind) {
    return PartyBar{LiveMeter(card, Concat("party-bar party-bar-", kind, ' ', kind))};
  };
  // The lambda is mutable because it remembers the level and class last shown. Both start at -1,
  // so that the first run writes the text.
  auto refresh = [this, id, info, cp = bar("cp"), hp = bar("hp"), mp = bar("mp"), level = -1, classId = -1]() mutable {
    const PartyMember* now = Party().Members()->Find(id);
    // A member who has left keeps his last values until the window is drawn again.
    if (!now) return;
    // The text is made anew only when one of the two differs: going from level 40 to 41 rewrites
    // it, while a loss of health only moves the bar.
    if (std::pair(level, classId) != std::pair(now->level, now->classId)) {
      std::tie(level, classId) = std::pair(now->level, now->classId);
      info->SetText(Concat(L::T("Ур. "), level, " · ", CharacterLobby::ClassName(classId)));
    }
    cp.Show(now->cp, now->maxCp);
    hp.Show(now->hp, now->maxHp);
    mp.Show(now->mp, now->maxMp);
  };
  // Runs once directly, or the card would stay empty for the first quarter of a second. It must
  // precede the next line, which moves the lambda away.
  refresh();
  card->Every(CardSeconds, std::move(refresh));

  // The rest of the card is for managing members, so it is drawn only when the player leads the
  // party.
  if (Party().LeaderId() != OwnId()) return;
  const bool enabled = Ready() && Party().CanManage(OwnId(), id);
  const Ref<Element> actions = ToolkitUI::Box(card, "row party-member-actions");
  // Captures the question and confirms it in the same press, so no question is drawn. The transfer
  // button below only captures, and BuildMemberQuestion then asks.
  const auto kick = [this, id] {
    BeginMember(PartyMemberActionKind::Kick, id);
    return ConfirmMemberAction();
  };
  slot.toolkit.Request(actions, L::T("Исключить"), kick,
                       {.name = Concat("party-kick-", id),
                        .kind = ButtonKind::Weighty,
                        .classes = "party-small party-kick",
                        .enabled = enabled});
  slot.toolkit.Button(actions, L::T("Лидер…"), [this, id] { BeginMember(PartyMemberActionKind::Transfer, id); },
                      {.name = Concat("party-transfer-", id), .classes = "party-small", .enabled = enabled});
}

void PartyPanel::BuildActions(Parent list) {
  const bool leads = Party().LeaderId() == OwnId();
  const Ref<Element> actions = ToolkitUI::Box(list, "row wrap party-actions");
  if (leads) {
    const auto invite = [this] {
      if (!Ready()) return;
      // Must precede the next line, because DropQuestions sets `inviting` to false. It also counts
      // the change that makes the form appear.
      DropQuestions();
      inviting = true;
    };
    slot.toolkit.Button(actions, L::T("Пригласить…"), invite,
                        {.name = "party-open-invite",
                         .classes = "party-small",
                         .enabled = Ready() && Party().PartySize(OwnId()) < PartyStore::PartyCapacity});
  }
  // Leaving has no target, hence the 0.
  slot.toolkit.Button(actions, L::T("Покинуть группу…"), [this] { BeginMember(PartyMemberActionKind::Leave, 0); },
                      {.name = "party-begin-leave", .classes = "party-small", .enabled = Ready()});
  if (slot.Has(GameWindowKind::CommandChannel))
    slot.toolkit.Button(actions, L::T("Командный канал"), [this] { slot.Open(GameWindowKind::CommandChannel); },
                        {.name = "party-command-channel", .classes = "party-small", .enabled = OwnsContext()});
  if (leads) BuildLootProposal(ToolkitUI::Box(list, "row wrap party-loot-proposal"));
}

void PartyPanel::BuildLootProposal(Parent row) {
  // A choice made earlier survives a new drawing. With proposedRule at its initial -1, the party's
  // current rule is selected.
  const int selected = Between(proposedRule, 0, PartyLootRule::Last) ? proposedRule : Party().LootRule();
  ToolkitUI::Text(row, L::T("Добыча"), "dim");
  const Ref<DropDown> choice = LootRuleChoice(row, "party-loot-proposal-rule", selected, Ready());
  // Reads the drop-down each time it is called, so one check serves both the first state of the
  // button and every later choice.
  const auto allowed = [this, choice] { return Ready() && Party().CanRequestLootRule(OwnId(), choice->Value()); };
  const Ref<ui::Button> propose =
      slot.toolkit.Button(row, L::T("Предложить…"), [this, choice] { BeginLootProposal(choice->Value()); },
                          {.name = "party-loot-propose", .classes = "party-small", .enabled = allowed()});
  // Updates the button in place and leaves `changes` alone, so choosing a rule does not rebuild
  // the drop-down under the player's hand.
  choice->OnChange([this, allowed, propose](int now, int) {
    proposedRule = now;
    propose->SetEnabled(allowed());
  });
}

void PartyPanel::BuildInvitationForm(Parent list) {
  const bool inParty = Party().InParty(), enabled = Ready();
  ToolkitUI::Text(list, inParty ? L::T("Пригласить в группу") : L::T("Собрать группу"), "party-invite-title");
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap party-invite-row");
  // Looks the button up by name, because it is added to the row only after the field; the name
  // must match the one given below. `changes` is not touched, so typing does not rebuild the
  // field.
  const auto typed = [this, row](const std::string& now) {
    name = now;
    row->Find("#party-invite-submit")->SetEnabled(CanInvite(name));
  };
  const Ref<TextField> field = ToolkitUI::Field(row, "", name, typed,
                                                {.name = "party-invite-name",
                                                 .classes = "party-invite-name",
                                                 .enabled = enabled,
                                                 .maxLength = MaximumPlayerNameLength,
                                                 .placeholder = L::T("Имя персонажа")});
  // Submitting from the keyboard obeys the same condition as the button. As CanInvite requires
  // Ready, a repeated key press sends nothing while an invitation is pending.
  ToolkitKeyboardSubmit::Bind(
      field, [this] { slot.toolkit.Run([this] { return Invite(name, rule); }, true).Detach(); },
      [this] { return CanInvite(name); });
  // The rule can be chosen only for a new party. Within one, Invite replaces the argument by the
  // party's own rule, which is shown below instead.
  if (!inParty) {
    const Ref<DropDown> choice = LootRuleChoice(row, "party-invite-rule", rule, enabled);
    choice->tooltip = L::T("Распределение добычи");
    choice->OnChange([this](int now, int) { rule = now; });
  }
  slot.toolkit.Request(row, L::T("Пригласить"), [this] { return Invite(name, rule); },
                       {.name = "party-invite-submit",
                        .kind = ButtonKind::Primary,
                        .classes = "party-invite-submit",
                        .enabled = CanInvite(name)});
  if (inParty) ToolkitUI::Text(list, L::T("Добыча: ") + PartyLootRule::Name(Party().LootRule()), "dim");
  BuildNearby(list);
}

void PartyPanel::BuildNearby(Parent list) {
  std::vector<const WorldEntity*> players;
  for (const auto& [id, actor] : Stores().world.Entities()) {
    // Invitations go by name, so a player without a valid name is left out, as are the dead. The
    // pointers are used only during this drawing.
    if (IsNearbyPlayer(Stores().world, *actor) && !actor->dead && IsPlayerName(actor->name)) players.push_back(&*actor);
  }
  std::ranges::sort(players, [](const WorldEntity* a, const WorldEntity* b) {
    return Culture::Current().Compare(a->name, b->name) < 0;
  });
  const Ref<Element> nearby = ToolkitUI::Box(list, "party-nearby");
  ToolkitUI::Text(nearby, L::T("Игроки рядом · нажмите имя, чтобы пригласить"), "party-nearby-title");
  if (players.empty())
    ToolkitUI::EmptyState(nearby, L::T("Рядом нет других игроков"), "party", L::T("Пригласите по имени."));
  const Ref<Element> chips = ToolkitUI::Box(nearby, "row wrap party-nearby-list");
  for (const WorldEntity* player : players) {
    // Invites at once and leaves the typed name alone. The name is copied, since the player may
    // have left the area before the press.
    slot.toolkit.Request(chips, player->name, [this, who = player->name] { return Invite(who, rule); },
                         {.name = Concat("party-nearby-", player->objectId),
                          .kind = ButtonKind::Weighty,
                          .classes = "party-chip",
                          .enabled = CanInvite(player->name)});
  }
}

}  // namespace orvessa
