#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/collections.h"

namespace orvessa {

struct ClanInvitation {
  std::int32_t inviterId = 0;
  std::string inviterName, clanName;
};

// An invitation into a clan, from its prompt until the server has confirmed the membership.
class ClanInvitationStore {
 public:
  static constexpr double ConfirmationSeconds = 5;
  static constexpr int LongestStatus = 160;

  // Identifies an answer that is being sent. It becomes void once the prompt changes in any way.
  struct Answer {
    std::int64_t generation;
    Snapshot<ClanInvitation> invitation;
    bool accepted;
  };

  // Replaces any prompt, and any answer in progress.
  void Offer(Snapshot<ClanInvitation> invitation);
  bool CanAnswer(const Snapshot<ClanInvitation>& expected) const { return expected && expected == prompt && !sending; }
  // Throws InvalidOperationError, with a message for the player, unless CanAnswer.
  Answer Begin(const Snapshot<ClanInvitation>& expected, bool accepted, double now);
  // Both return false for a void `answer`. After a failure the prompt stays for another try.
  bool Complete(const Answer& answer, double now);
  bool Failed(const Answer& answer, std::string_view message);
  void Observe(double now);
  void Joined();
  void DismissStatus();
  void Reset() { EndWith({}); }

  const Snapshot<ClanInvitation>& Prompt() const { return prompt; }
  bool Sending() const { return sending; }
  bool AwaitingMembership() const { return awaitingMembership; }
  const std::string& Status() const { return status; }
  bool Visible() const { return prompt || sending || awaitingMembership || !status.empty(); }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ClanInvitationStore&) const = default;

 private:
  bool Owns(const Answer& answer) const { return answer.generation == generation && answer.invitation == prompt; }
  void EndWith(std::string lastStatus);

  Snapshot<ClanInvitation> prompt;
  bool sending = false, awaitingMembership = false;
  std::string status;
  double started = 0;
  std::int64_t generation = 0, revision = 0;
};

}  // namespace orvessa
