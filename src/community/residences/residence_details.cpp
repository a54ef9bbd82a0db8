// One castle or clan hall: its facts, the clans that have signed up, and the actions of the player's clan.
#include <algorithm>

#include "community/residences/residence_names.h"
#include "community/residences/residences_window.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "session/senders/residence_senders.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

// Intervals in seconds handed to Every. The first redraws the siege countdown, the second sets how
// often a crest that has not arrived is asked for again.
constexpr double CountdownSeconds = 30, CrestPollSeconds = 1;

using Entry = SiegeClanEntry;

// The result points into the given list, so it is only good while that list stays unchanged. A
// null list means the list is not there yet and gives null, as does any id below 1, so a player
// without a clan (id 0) never matches an entry.
const Entry* FindSiegeClan(const SiegeClanList* clans, std::int32_t clanId) {
  if (!clans || clanId < 1) return nullptr;
  const auto found = std::ranges::find(*clans, clanId, &Entry::clanId);
  return found == clans->end() ? nullptr : &*found;
}

// An unknown kind gives an empty string, which leaves the row's figure blank instead of showing a
// wrong status.
std::string KindName(std::int32_t kind) {
  switch (kind) {
    case Entry::OwnerKind: return L::T("Владелец");
    case Entry::PendingKind: return L::T("Ждёт одобрения");
    case Entry::ApprovedKind: return L::T("Одобрен");
    default: return "";
  }
}

std::string HallTypeName(std::int32_t type) {
  return type == ResidenceHallInfo::Siege     ? L::T("Осада")
         : type == ResidenceHallInfo::Auction ? L::T("Аукцион")
                                              : L::T("Особый");
}

std::string WhoMaySignUp() { return L::T("Заявку на осаду подаёт лидер клана или участник с правом «Осада»."); }
std::string WhoMayWithdraw() { return L::T("Отменить заявку может лидер клана или участник с правом «Осада»."); }

}  // namespace

// The store holds one siege snapshot at a time, possibly for another residence. Comparing the id
// keeps one castle's data from appearing under another, so callers must expect null. The pointer
// refers to the store's own object and should not be kept, which is why the button callbacks copy
// ids instead.
const SiegeInfoSnapshot* ResidencesWindow::InfoOf(std::int32_t id) const {
  return store.Info() && store.Info()->residenceId == id ? &*store.Info() : nullptr;
}

// Ownership can be known from three sources that may each be missing: the owner entry in the
// defender list, the siege snapshot, or the player's clan overview. One match is enough. The check
// for clan 0 comes first because a snapshot with ownerClanId 0 would otherwise equal a missing
// clan and make a player without one the owner.
bool ResidencesWindow::Owns(const ResidenceCastleInfo& castle) const {
  if (OwnClan() == 0) return false;
  const Entry* defence = FindSiegeClan(store.Defenders(castle.id), OwnClan());
  const SiegeInfoSnapshot* info = InfoOf(castle.id);
  return (defence && defence->kind == Entry::OwnerKind) || (info && info->ownerClanId == OwnClan()) ||
         (Overview() && Overview()->castleId == castle.id);
}

// The snapshot's date wins when it is set (1 or more). Otherwise the date from the castle itself
// is used, which may also be unset, so callers test the result before calculating with it.
std::int32_t ResidencesWindow::SiegeDateOf(const ResidenceCastleInfo& castle) const {
  const SiegeInfoSnapshot* info = InfoOf(castle.id);
  return info && info->siegeDate >= 1 ? info->siegeDate : castle.siegeDate;
}

void ResidencesWindow::BuildDate(Parent pane, std::int32_t date, bool inProgress) {
  const Ref<Label> value = boards::Fact(pane, L::T("Осада"), "");
  // The callback copies the label reference, the date and the flag because the timer runs it long
  // after this method has returned.
  const auto show = [this, value, date, inProgress] {
    const std::string left = inProgress ? L::T("идёт сейчас") : SiegeCountdown(date, ToUnix(serverClock()));
    value->SetText(left.empty() ? SiegeDateText(date) : Concat(SiegeDateText(date), " · ", left));
  };
  // Fills the label at once, as it was created empty and would stay so until the first tick. The
  // timer is started only for a set date before the siege, since the text for a running siege does
  // not change.
  show();
  if (date > 0 && !inProgress) value->Every(CountdownSeconds, show);
}

// The button's own action is empty because the rules live in its tooltip, and showOnTap makes them
// reachable without hovering. Title and lines are copied into the callback, which builds the text
// each time it is asked for.
void ResidencesWindow::BuildRules(Parent row, std::string title, std::vector<std::string> lines) {
  const Ref<ui::Button> link =
      slot.toolkit.Button(row, L::T("Правила"), [] {}, {.name = "res-rules", .classes = "board-segment"});
  slot.toolkit.Tip(link, [title, lines] { return TooltipText{title, Join(lines, "\n")}; }, {.showOnTap = true});
}

// ---- A castle

void ResidencesWindow::BuildCastleDetail(Parent pane, const ResidenceCastleInfo& castle) {
  const SiegeInfoSnapshot* info = InfoOf(castle.id);
  // True when the player's clan owns the castle and either Leads() or the snapshot's ownerLeader
  // flag says so. This one value opens all the owner's controls: answers to defenders, the choice
  // of siege time and the emblem link.
  const bool ownerLeads = Owns(castle) && (Leads() || (info && info->ownerLeader));
  const Ref<Element> text = ToolkitUI::Scroll(pane, "grow board-list");
  const Ref<Element> head = ToolkitUI::Box(text, "row res-head");
  const Ref<Element> name = ToolkitUI::Box(head, "grow");
  ToolkitUI::Text(name, CastleName(castle.id), "title");
  if (castle.inProgress) ToolkitUI::Text(name, L::T("Идёт осада"), "commerce-short");
  BuildRules(
      head, L::T("Правила осады замка"),
      {L::T("• Заявку подаёт лидер клана или участник с правом «Осада»."),
       L::F("• Клан {0}-го уровня и выше, без собственного замка; не больше одной осады в день.", MinimumClanLevel),
       L::F("• На каждой стороне не больше {0} кланов.", MaximumClansPerSide),
       L::T("• Регистрация закрывается за сутки до начала осады."),
       L::T("• Защитники попадают в список после одобрения лидера клана-владельца."),
       L::T("• Нельзя нападать на замок своего альянса; кланы одного альянса не встают по разные стороны."),
       L::T("• Замок без владельца защищают NPC: в защиту записаться нельзя."),
       L::T("• Владелец выбирает час осады у камергера замка, пока время не назначено.")});
  boards::Fact(text, L::T("Владелец"), castle.ownerClan.empty() ? "NPC" : castle.ownerClan);
  if (info && !info->ownerLeaderName.empty()) boards::Fact(text, L::T("Лидер"), info->ownerLeaderName);
  if (info && !info->allyName.empty()) boards::Fact(text, L::T("Альянс"), info->allyName);
  boards::Fact(text, L::T("Налог"), Concat(castle.taxPercent, '%'));
  BuildDate(text, SiegeDateOf(castle), castle.inProgress);
  BuildSides(text, castle, ownerLeads);
  if (info && ownerLeads && !info->timeChoices.empty()) BuildTimeChoice(text, *info);
  // The button row is added to the pane and not to the scrolled text, so it does not scroll away
  // with a long clan list.
  const Ref<Element> actions = ToolkitUI::Box(pane, "row wrap board-buttons res-actions");
  const std::string hint = BuildCastleActions(actions, castle, ownerLeads);
  // Visibility can only be decided after BuildCastleActions has run, because several of its paths
  // add no button and return just a hint.
  actions->Show(actions->Count() > 0);
  if (!hint.empty()) ToolkitUI::Text(pane, hint, "dim board-hint");
}

// A tab header carries a count only when its list has been received, so "0" means nobody signed up
// while no number means not known yet. The manages flag is passed on to BuildClans, which lets it
// take effect on the defence side alone.
void ResidencesWindow::BuildSides(Parent pane, const ResidenceCastleInfo& castle, bool manages) {
  const SiegeClanList *attackers = store.Attackers(castle.id), *defenders = store.Defenders(castle.id);
  const Ref<TabBar> tabs =
      slot.toolkit.Tabs(pane,
                        {attackers ? L::F("Нападение · {0}", int(attackers->size())) : L::T("Нападение"),
                         defenders ? L::F("Защита · {0}", int(defenders->size())) : L::T("Защита")},
                        int(side), [this](int index) {
                          side = Side(index);
                          // Replaces the press state when the side changes, so nothing held for
                          // the previous side carries over.
                          press = {ConfirmSeconds};
                        });
  tabs->Header(0)->SetName("res-side-attack");
  tabs->Header(1)->SetName("res-side-defence");
  BuildClans(pane, castle.id, side == Side::Attack ? attackers : defenders, side, manages);
}

void ResidencesWindow::BuildClans(Parent pane, std::int32_t residence, const SiegeClanList* clans, Side which,
                                  bool manages) {
  const Ref<Element> list = ToolkitUI::Box(pane);
  list->SetName("res-clans");
  const bool defence = which == Side::Defence;
  const std::string_view glyph = defence ? "equip-shield" : "attack";
  // A null list and an empty one mean different things. Null is a list that has not been received,
  // and BuildMissing is told whether the wait recorded for this side is for this very residence.
  // An empty list is an answer: nobody has signed up.
  if (!clans)
    return BuildMissing(list, (defence ? waits.defenders : waits.attackers) == residence, L::T("Список не получен"),
                        glyph);
  if (clans->empty()) {
    // Clan halls have no defending side here, so they are tested first and get a neutral text
    // instead of the castle wording about attackers.
    if (IsClanHallId(residence)) {
      ToolkitUI::EmptyState(list, L::T("Пока никто не записался"), glyph);
    } else if (defence) {
      ToolkitUI::EmptyState(list, L::T("Защитников нет"), glyph,
                            L::T("Замок защищают владелец и одобренные им кланы."));
    } else {
      ToolkitUI::EmptyState(list, L::T("Нападающих нет"), glyph,
                            L::T("Записаться в нападение можно до закрытия регистрации — за сутки до осады."));
    }
  }
  // After an empty state the loop simply has nothing to do. Attackers never get answer buttons,
  // even for the owner, because manages counts only together with defence.
  for (const Entry& clan : *clans) BuildClan(list, residence, clan, which, manages && defence);
}

void ResidencesWindow::BuildClan(Parent list, std::int32_t residence, const Entry& clan, Side which, bool manages) {
  // The test against 0 stops an entry without a clan id from being marked as the player's own when
  // the player has no clan either.
  const bool mine = clan.clanId == OwnClan() && clan.clanId != 0, pending = clan.kind == Entry::PendingKind;
  std::vector<std::string> detail;
  if (!clan.leader.empty()) detail.push_back(L::F("Лидер: {0}", clan.leader));
  if (!clan.allyName.empty()) detail.push_back(L::F("Альянс: {0}", clan.allyName));
  const Ref<Element> row = boards::Row(slot.toolkit, list,
                                       {.name = Concat("res-clan-", clan.clanId),
                                        .title = mine ? L::F("{0} · ваш клан", clan.name) : clan.name,
                                        .detail = Join(detail, " · "),
                                        .figure = which == Side::Defence ? KindName(clan.kind) : "",
                                        .chosen = mine});
  BuildCrest(row, /*ofAlliance=*/false, clan);
  BuildCrest(row, /*ofAlliance=*/true, clan);
  // The owner's entry gets no buttons, so the owning clan cannot be removed from its own defence.
  if (!manages || clan.kind == Entry::OwnerKind) return;
  const bool enabled = Online() && !ActionPending();
  // Makes the callback for either answer. Both send ConfirmSiegeDefender and differ only in the
  // flag; false serves to reject a pending clan as well as to remove an approved one. The clan id
  // is copied because the entry belongs to the store's list.
  const auto answer = [this, residence, id = clan.clanId](bool approved) {
    return [this, residence, id, approved] {
      return Act(residence, With(senders::ConfirmSiegeDefender, residence, id, approved));
    };
  };
  // Placed before the other button, which would otherwise take its place.
  if (pending)
    slot.toolkit.Request(row, L::T("Одобрить"), answer(true),
                         {.name = Concat("res-approve-", clan.clanId), .classes = "res-answer", .enabled = enabled});
  // The key contains the clan id, for example "remove:42", so that each row's confirmation is told
  // apart from the others.
  ArmedButton(row, pending ? L::T("Отклонить") : L::T("Исключить"), Concat("remove:", clan.clanId), answer(false),
              {.name = Concat("res-remove-", clan.clanId),
               .classes = "res-answer",
               .enabled = enabled,
               .hint = L::T("Нажмите ещё раз для подтверждения.")},
              L::T("Точно?"));
}

// Adds the crest in front of the row's text, as soon as it is available.
void ResidencesWindow::BuildCrest(Parent row, bool ofAlliance, const Entry& clan) const {
  if (!crest || (ofAlliance ? clan.allyCrestId : clan.crestId) <= 0) return;
  const Ref<ui::Image> image = ToolkitUI::Ignored(row->Add<ui::Image>());
  image->AddClass(ofAlliance ? "res-crest res-crest-ally" : "res-crest");
  // Each crest is moved to the very front. BuildClan adds the clan crest first and the alliance
  // crest second, so the alliance crest ends up leftmost.
  image->MoveTo(0);
  // The callback must pause its own timer, but Every returns that timer only after it has taken
  // the callback. The shared holder bridges this: the callback keeps a copy of the pointer, and
  // the timer is stored in it afterwards. For that reason show is not called directly here, as the
  // holder would still be empty.
  const auto timer = std::make_shared<Timer>();
  const auto show = [this, image, ofAlliance, clan, timer] {
    const Ref<Texture> picture = crest(ofAlliance, clan);
    // No picture yet means the timer keeps running and asks again at the next tick. Once there is
    // one, the timer is paused.
    if (!picture) return;
    image->SetSprite({.texture = picture});
    timer->Pause();
  };
  *timer = image->Every(CrestPollSeconds, show);
}

// One button for each time offered in the snapshot. The same formatted date is the label and part
// of the confirmation question, and the time is part of the key, so arming one choice is distinct
// from arming another.
void ResidencesWindow::BuildTimeChoice(Parent pane, const SiegeInfoSnapshot& info) {
  const Ref<Element> row = ToolkitUI::Box(pane, "row wrap board-buttons");
  ToolkitUI::Text(row, L::T("Время осады:"), "dim board-label");
  for (const std::int32_t time : info.timeChoices) {
    const std::string text = SiegeDateText(time);
    ArmedButton(
        row, text, Concat("time:", time),
        [this, id = info.residenceId, time] { return Act(id, With(senders::SetCastleSiegeTime, id, time)); },
        {.name = Concat("res-time-", time),
         .enabled = Online() && !ActionPending(),
         .hint = L::T("Нажмите ещё раз, чтобы назначить. Изменить время потом нельзя.")},
        L::F("Назначить {0}?", text));
  }
}

// Returns the reason why the clan cannot sign up; empty when it can.
std::string ResidencesWindow::CastleObstacle(const ResidenceCastleInfo& castle) const {
  const std::int32_t date = SiegeDateOf(castle);
  if (castle.inProgress) return L::T("Идёт осада: регистрация закрыта.");
  // Registration counts as closed from the exact moment of the deadline. With a lead of 86400
  // seconds, a siege at 1000000 closes at 913600.
  if (date >= 1 && ToUnix(serverClock()) >= date - RegistrationLeadSeconds)
    return L::T("Регистрация закрыта: она заканчивается за сутки до осады.");
  if (Overview() && Overview()->castleId != 0) return L::T("Клан, владеющий замком, не участвует в чужих осадах.");
  // The lower bound of 1 keeps a level of 0 from being reported as too low.
  if (Overview() && Between(Overview()->level, 1, MinimumClanLevel - 1))
    return L::F("Нужен клан {0}-го уровня и выше.", MinimumClanLevel);
  return "";
}

// Adds the buttons that fit the clan's situation and returns the hint shown below them. The order
// matters: no clan, owner, already signed up, no privilege, lists missing, and only then the
// sign-up buttons, so each later step can rely on the earlier cases being ruled out.
std::string ResidencesWindow::BuildCastleActions(Parent row, const ResidenceCastleInfo& castle, bool ownerLeads) {
  if (OwnClan() == 0) return L::T("Участвовать в осаде может только клан.");
  const SiegeClanList *attackers = store.Attackers(castle.id), *defenders = store.Defenders(castle.id);
  if (Owns(castle)) {
    if (ownerLeads) BuildEmblemLink(row);
    const int waiting = defenders ? int(std::ranges::count(*defenders, Entry::PendingKind, &Entry::kind)) : 0;
    return ownerLeads && waiting > 0
               ? L::F("Ваш клан владеет замком. Ждут одобрения: {0} — на вкладке «Защита».", waiting)
               : L::T("Ваш клан владеет замком и защищает его автоматически.");
  }
  const bool free = Online() && !ActionPending(), may = Allows(ClanPrivilege::Siege);
  const std::int32_t id = castle.id;
  // Builds the request callback for both signing up and withdrawing; the first argument picks the
  // side, the second tells joining from leaving.
  const auto join = [this, id](bool attacker, bool joining) {
    return [this, id, attacker, joining] { return Act(id, With(senders::JoinSiege, id, attacker, joining)); };
  };
  const Entry *attack = FindSiegeClan(attackers, OwnClan()), *defence = FindSiegeClan(defenders, OwnClan());
  if (attack || defence) {
    ToolkitUI::Box(row, "grow");  // away from the button for signing up, maybe for the other side
    // The side to withdraw from follows from the list in which the clan was found. Without the
    // privilege the button stays visible but disabled, and the hint explains who may use it.
    slot.toolkit.Request(row, L::T("Отменить заявку"), join(attack != nullptr, false),
                         {.name = "res-cancel", .enabled = free && may && !castle.inProgress});
    if (!may) return WhoMayWithdraw();
    if (attack) return L::T("Ваш клан записан в нападение.");
    return defence->kind == Entry::PendingKind ? L::T("Ваш клан ждёт одобрения владельца замка.")
                                               : L::T("Ваш клан записан в защиту.");
  }
  if (!may) return WhoMaySignUp();
  // Without both lists it is unknown whether the clan is already signed up or a side is full, so
  // no button is offered.
  if (!attackers || !defenders) return "";
  const std::string obstacle = CastleObstacle(castle);
  const bool open = obstacle.empty() && free, owned = !castle.ownerClan.empty();
  const bool attackFull = std::ssize(*attackers) >= MaximumClansPerSide;
  // The owner's entry does not use up a place, while pending clans do. An owner with two approved
  // clans and one pending gives 3.
  const auto guests = std::ranges::count_if(*defenders, [](const Entry& e) { return e.kind != Entry::OwnerKind; });
  const bool defenceFull = guests >= MaximumClansPerSide;
  slot.toolkit.Request(row, L::T("Нападать"), join(true, true),
                       {.name = "res-join-attack", .kind = ButtonKind::Primary, .enabled = open && !attackFull});
  slot.toolkit.Request(row, L::T("Защищать"), join(false, true),
                       {.name = "res-join-defence", .enabled = open && !defenceFull && owned});
  // Both buttons are already in place, possibly disabled, and the hint gives one reason. An
  // obstacle that holds for both sides comes before those that concern a single side.
  if (!obstacle.empty()) return obstacle;
  if (attackFull && defenceFull) return L::T("Обе стороны заполнены.");
  if (attackFull) return L::T("Сторона нападения заполнена.");
  if (!owned) return L::T("Замком владеют NPC: защищать его нельзя, только нападать.");
  return defenceFull ? L::T("Сторона защиты заполнена.")
                     : L::T("Защитник попадает в список после одобрения владельца замка.");
}

void ResidencesWindow::BuildEmblemLink(Parent row) {
  // The link is left out when this window kind is not available in the slot.
  if (!slot.Has(GameWindowKind::ResidenceEmblem)) return;
  slot.toolkit.Button(row, L::T("Логотип резиденции"), [this] { slot.Open(GameWindowKind::ResidenceEmblem); },
                      {.name = "res-emblem",
                       .hint = L::T("Редактор логотипа. Отправка — через «Логотип» у управляющего резиденцией.")});
}

// ---- A clan hall

void ResidencesWindow::BuildHallDetail(Parent pane, const ResidenceHallInfo& hall) {
  const bool siege = hall.type == ResidenceHallInfo::Siege;
  const Ref<Element> text = ToolkitUI::Scroll(pane, "grow board-list");
  const Ref<Element> head = ToolkitUI::Box(text, "row res-head");
  const Ref<Element> name = ToolkitUI::Box(head, "grow");
  ToolkitUI::Text(name, ClanHallName(hall.id), "title");
  ToolkitUI::Text(name, HallTypeName(hall.type), "dim");
  if (siege)
    BuildRules(head, L::T("Правила осады кланхолла"),
               {L::T("• Заявку подаёт лидер клана или участник с правом «Осада»."),
                L::F("• Клан {0}-го уровня и выше, без собственного кланхолла.", MinimumClanLevel),
                L::T("• Одновременно можно участвовать только в одной осаде кланхолла."),
                L::F("• Не больше {0} кланов-участников.", MaximumClansPerSide),
                L::T("• Во время осады и перед самим боем регистрация закрыта.")});
  if (const std::string town = ClanHallTownName(hall.id); !town.empty()) boards::Fact(text, L::T("Город"), town);
  boards::Fact(text, L::T("Владелец"), hall.ownerClan.empty() ? L::T("Свободен") : hall.ownerClan);
  if (!hall.ownerLeader.empty()) boards::Fact(text, L::T("Лидер"), hall.ownerLeader);
  if (!siege) {
    if (hall.type == ResidenceHallInfo::Auction) {
      ToolkitUI::EmptyState(text, L::T("Кланхолл продаётся на аукционе"), "crest",
                            L::T("Ставки принимает аукционист кланхоллов в городе."));
    } else {
      ToolkitUI::EmptyState(text, L::T("Кланхолл не продаётся и не осаждается"), "crest");
    }
    return;
  }
  // Unlike a castle, a hall takes its date only from the snapshot, so the row is missing until a
  // snapshot for this hall with a set date is there.
  if (const SiegeInfoSnapshot* info = InfoOf(hall.id); info && info->siegeDate > 0)
    BuildDate(text, info->siegeDate, /*inProgress=*/false);
  // A hall siege has a single list of participants, kept in the store as attackers. It is
  // therefore drawn with Side::Attack and without the owner's answer buttons.
  const SiegeClanList* clans = store.Attackers(hall.id);
  ToolkitUI::Text(text, clans ? L::F("Участники осады · {0}", int(clans->size())) : L::T("Участники осады"), "section");
  BuildClans(text, hall.id, clans, Side::Attack, /*manages=*/false);
  const Ref<Element> actions = ToolkitUI::Box(pane, "row wrap board-buttons res-actions");
  const std::string hint = BuildHallActions(actions, hall);
  actions->Show(actions->Count() > 0);
  if (!hint.empty()) ToolkitUI::Text(pane, hint, "dim board-hint");
}

// Works like BuildCastleActions but with one side. Ownership comes from the clan overview alone;
// without one, own is 0 and the clan is treated as owning no hall.
std::string ResidencesWindow::BuildHallActions(Parent row, const ResidenceHallInfo& hall) {
  if (OwnClan() == 0) return L::T("Участвовать в осаде может только клан.");
  const std::int32_t id = hall.id, own = Overview() ? Overview()->clanHallId : 0;
  if (own == id) {
    if (Leads()) BuildEmblemLink(row);
    return L::T("Ваш клан владеет кланхоллом и защищает его.");
  }
  const bool free = Online() && !ActionPending(), may = Allows(ClanPrivilege::Siege);
  const SiegeClanList* clans = store.Attackers(id);
  const auto join = [this, id](bool joining) {
    // The attacker flag is fixed to true because halls have no defending side to sign up for.
    return [this, id, joining] { return Act(id, With(senders::JoinSiege, id, true, joining)); };
  };
  if (FindSiegeClan(clans, OwnClan())) {
    ToolkitUI::Box(row, "grow");
    slot.toolkit.Request(row, L::T("Отменить заявку"), join(false), {.name = "res-cancel", .enabled = free && may});
    return may ? L::T("Ваш клан записан на осаду.") : WhoMayWithdraw();
  }
  if (!may) return WhoMaySignUp();
  if (!clans) return "";
  std::string obstacle;
  // The clan's own hall was handled above, so any id other than 0 here means it owns a different
  // hall. The chain keeps only the first obstacle found.
  if (own != 0) {
    obstacle = L::T("Клан, владеющий кланхоллом, не участвует в осадах других кланхоллов.");
  } else if (Overview() && Between(Overview()->level, 1, MinimumClanLevel - 1)) {
    obstacle = L::F("Нужен клан {0}-го уровня и выше.", MinimumClanLevel);
  } else if (std::ssize(*clans) >= MaximumClansPerSide) {
    obstacle = L::T("Список участников заполнен.");
  }
  // The button is shown even when an obstacle exists, but disabled, and the returned obstacle
  // tells the player why. An empty result means the clan meets the conditions checked here.
  slot.toolkit.Request(row, L::T("Записаться на осаду"), join(true),
                       {.name = "res-join-attack", .kind = ButtonKind::Primary, .enabled = free && obstacle.empty()});
  return obstacle;
}

}  // namespace orvessa
