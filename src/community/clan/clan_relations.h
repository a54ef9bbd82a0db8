#pragma once

#include "state/clan/clan_relations_store.h"
#include "state/friends/social_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// The data to request again after a change.
struct ClanReread {
  bool wars = false, alliance = false, roster = false;
};

// Sends changes of wars, the alliance and members, requests the affected data again, and keeps the server's answer.
class ClanRelations final : public WindowFeature {
 public:
  static constexpr double AnswerSeconds = 4, AllyInfoSilenceSeconds = 5, InvitationSeconds = 15;

  using Reread = ClanReread;
  // A change that the player has not confirmed yet.
  struct Question {
    std::string title, detail, action;
    AsyncAction send;
    Reread reread;
  };

  using WindowFeature::WindowFeature;

  ClanRelationsStore store;
  Reread shown;  // the data shown on the open page of the clan window

  std::int32_t ClanId() const { return Stores().social.OwnClanId(Stores().world); }
  bool CanSend() const { return !sending && Online(); }
  Task<> SendRelation(AsyncAction send, Reread reread = {});
  // Requests the data in `shown`. A failure becomes the notice.
  Task<> Refresh();
  Task<> RequestWars();
  Task<> RequestAlliance();

  void Ask(Question next);
  const std::optional<Question>& Asked() const { return question; }
  void DropQuestion() { question.reset(); }
  const std::string& Notice() const { return notice; }
  void ClearNotice() { notice.clear(); }
  void Key(ViewKey& key) const;
  void ResetView();

  // The time until which the store's invitation can be accepted.
  double InvitationDeadline() const { return invitationDeadline; }

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override { store.ObserveClan(ClanId()); }
  void Reset() override;
  bool Hear(ByteSpan message);
  Task<> SendAndReread(AsyncAction send, Reread reread);

  std::optional<Question> question;
  int questions = 0, view = 0;
  bool sending = false;
  std::string notice;
  double answersUntil = 0, silentUntil = 0, invitationDeadline = 0;
};

}  // namespace orvessa
