/*
 * Keeps one character's ring as text in the preferences and reads it back. Load first settles the
 * key, then parses the buttons and the list of profiles. The setters change `buttons` and end in
 * Store, which writes the whole ring as one text, or in Commit, which also saves the preferences.
 * The active profile lives in `buttons` and under the main key, while the other profiles wait as
 * text rows, so a switch serializes one profile and parses another.
 */
#include "inventory/ring/combat_ring_layout.h"

#include <cmath>

#include "runtime/errors.h"
#include "runtime/numbers.h"
#include "runtime/preferences.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::string_view KeyPrefix = "mobile.combat-ring.";
constexpr std::string_view Version = "2", LegacyVersion = "1", ProfilesVersion = "1", FirstProfileName = "1";
constexpr char RecordSeparator = '\x1e', FieldSeparator = '\x1f';
constexpr std::size_t ProfilesHead = 3;  // version, active profile, owner
constexpr float LeastScaleStep = 0.001f, LeastOffsetStepSquared = 0.01f;

// Removes the separators of the stored text, so that a name cannot add parts to it: "A|b:c"
// becomes "Abc". Stored names are compared in this form.
std::string Clean(std::string_view name) {
  std::string cleaned(name);
  std::erase_if(cleaned, [](char sign) { return sign == '|' || sign == ',' || sign == ':'; });
  return cleaned;
}

// Dropping control characters also drops the two separators of the profile list. The second trim
// is needed because the cut can leave a blank at the end. The result may be empty, and the callers
// handle that.
std::string CleanProfileName(std::string_view name) {
  std::string kept;
  for (const char32_t sign : CodePoints(name)) {
    if (!IsControl(sign)) AppendCodePoint(kept, sign);
  }
  return std::string(Trim(Cut16(Trim(kept), CombatRingLayout::MaxProfileName)));
}

float ClampScale(double value) {
  return Clamp(float(value), CombatRingLayout::MinimumScale, CombatRingLayout::MaximumScale);
}
float ClampOffset(double value) {
  return Clamp(float(value), -CombatRingLayout::MaximumOffset, CombatRingLayout::MaximumOffset);
}
float Hundredths(float value) { return RoundEven(value * 100) / 100; }
float LengthSquared(Vec2 value) { return value.x * value.x + value.y * value.y; }

}  // namespace

CombatRingLayout::CombatRingLayout(std::int32_t ownerId, std::string_view name)
    : ownerId(ownerId), givenName(name), ownerName(Clean(name)), key(Concat(KeyPrefix, ownerId)) {}

CombatRingLayout CombatRingLayout::Load(std::int32_t ownerId, std::string_view name) {
  CombatRingLayout layout(ownerId, name);
  // Object ids are repeated in other game worlds, so the name is added to the key.
  if (layout.KeyHoldsAnotherName()) layout.key += '@' + layout.ownerName;
  // Read only now, because the key may just have been extended by the name. ProfilesKey is derived
  // from the same key and follows it.
  const std::string stored = Prefs().GetText(layout.key);
  layout.Parse(stored);
  layout.LoadProfiles();
  // A character with a stored ring never gets the starter skill, even if its mark is still there.
  layout.starterPending = stored.empty() && Prefs().GetInt(StarterKey(name)) == 1;
  return layout;
}

// Checks the buttons and the profile list under the plain key. If nothing is stored there, neither
// test matches, and the character takes the plain key.
bool CombatRingLayout::KeyHoldsAnotherName() const {
  const std::string layout = Prefs().GetText(key), kept = Prefs().GetText(ProfilesKey());
  const std::vector<std::string_view> parts = Split(layout, '|'), fields = Split(kept, RecordSeparator);
  return (parts.size() == 3 && parts[1] != ownerName) || (fields.size() > ProfilesHead && fields[2] != ownerName);
}

// Built from the name alone, since MarkCreated is given no id. Cleaning twice changes nothing, so
// ApplyStarter can pass `ownerName` and reach the same key.
std::string CombatRingLayout::StarterKey(std::string_view name) {
  return Concat(KeyPrefix, "starter.", ToLower(Clean(name)));
}

void CombatRingLayout::MarkCreated(std::string_view name) {
  if (IsBlank(name)) return;
  Prefs().Set(StarterKey(name), 1);
  Prefs().Save();
}

void CombatRingLayout::ApplyStarter(bool skillsKnown, bool hasStarterSkill) {
  // Stays pending until the skills are known, so it can be called repeatedly before that.
  if (!starterPending || !skillsKnown) return;
  starterPending = false;
  // The mark goes even if the skill is missing or the attack button is taken, so the starter is
  // decided once.
  Prefs().Remove(StarterKey(ownerName));
  if (hasStarterSkill && Item(Primary).Empty()) Set(Primary, {CombatRingKind::Skill, StarterSkillId});
  Prefs().Save();
}

CombatRingSlot CombatRingLayout::Item(int index) const {
  if (!Has(index)) throw RangeError("The ring has no such position", "index");
  return buttons[index].slot;
}

bool CombatRingLayout::Customized(int index) const {
  return std::abs(Scale(index) - 1) > LeastScaleStep || LengthSquared(Offset(index)) > LeastOffsetStepSquared;
}

void CombatRingLayout::Set(int index, CombatRingSlot slot) {
  // The exchange stores the new slot and returns the old one, so setting an equal slot neither
  // raises a revision nor writes.
  if (Has(index) && std::exchange(buttons[index].slot, slot) != slot) Commit();
}

void CombatRingLayout::SetPresence(int index, CombatRingPresence presence) {
  if (Has(index) && index != Primary && std::exchange(buttons[index].presence, presence) != presence) Commit();
}

void CombatRingLayout::SetScale(int index, float value) {
  if (!Has(index) || !std::isfinite(value)) return;
  // Rounded before the comparison, so small drag steps within one hundredth write nothing: 1.237
  // becomes 1.24, and a following 1.241 is dropped. A value of 2 ends at 1.6.
  const float scale = ClampScale(Hundredths(value));
  if (std::abs(scale - Scale(index)) < LeastScaleStep) return;
  buttons[index].scale = scale;
  Store();
}

void CombatRingLayout::SetOffset(int index, Vec2 offset) {
  if (!Has(index) || !std::isfinite(offset.x) || !std::isfinite(offset.y)) return;
  // Whole units match what Serialize writes, so a set offset is read back unchanged. For example,
  // 12.4 becomes 12 and -700 becomes -600.
  const Vec2 whole(RoundEven(ClampOffset(offset.x)), RoundEven(ClampOffset(offset.y)));
  if (LengthSquared(whole - Offset(index)) < LeastOffsetStepSquared) return;
  buttons[index].offset = whole;
  Store();
}

void CombatRingLayout::ResetGeometry(int index) {
  // Also stops an index outside the ring: Scale and Offset return their defaults for it, so it
  // never counts as customized.
  if (!Customized(index)) return;
  buttons[index].scale = 1;
  buttons[index].offset = Vec2(0);
  Store();
}

void CombatRingLayout::Store() {
  ++revision;
  Prefs().Set(key, Serialize());
}

// For changes of content, presence or profile. The raised assignment revision tells views to
// rebuild, which Store alone does not do.
void CombatRingLayout::Commit() {
  ++assignmentRevision;
  Store();
  Prefs().Save();
}

void CombatRingLayout::SwitchProfile(int index) {
  if (!HasProfile(index) || index == activeProfile) return;
  // The outgoing buttons must be kept before they are cleared. Clearing is needed because Parse
  // leaves unread parts alone: with an empty row, the old profile's buttons would otherwise
  // remain.
  profiles[activeProfile].row = Serialize();
  buttons = {};
  Parse(std::exchange(profiles[index].row, ""));
  // Must be set before StoreProfiles, which writes an empty row for the active profile. Commit
  // then writes the new buttons under the main key and saves both texts.
  activeProfile = index;
  StoreProfiles();
  Commit();
}

int CombatRingLayout::AddProfile(std::string_view name, bool copy) {
  if (!CanAddProfile()) return -1;
  const std::string cleaned = CleanProfileName(name);
  // An unnamed profile gets its number as name, so the third one is called "3". An empty row gives
  // default buttons when SwitchProfile parses it.
  profiles.push_back({cleaned.empty() ? Concat(ProfileCount() + 1) : cleaned, copy ? Serialize() : ""});
  SwitchProfile(ProfileCount() - 1);
  return activeProfile;
}

void CombatRingLayout::RenameProfile(int index, std::string_view name) {
  const std::string cleaned = CleanProfileName(name);
  if (cleaned.empty() || !HasProfile(index) || cleaned == profiles[index].name) return;
  profiles[index].name = cleaned;
  StoreProfiles();
  // The buttons are unchanged, but Commit raises the revision by which views notice the new name.
  Commit();
}

void CombatRingLayout::DeleteProfile(int index) {
  if (ProfileCount() == 1 || !HasProfile(index)) return;
  // The active profile is left first, since its content is in `buttons`. With three profiles,
  // deleting 0 switches to 1, and after the erase the index below drops from 1 to 0.
  if (index == activeProfile) SwitchProfile(index == 0 ? 1 : index - 1);
  profiles.erase(profiles.begin() + index);
  if (activeProfile > index) --activeProfile;
  StoreProfiles();
  Commit();
}

// Writes a text like "2|Arin|1:1177:0:1:0:0,0:0:0:1:0:0,…": kind, id, presence, scale and offset of each button.
std::string CombatRingLayout::Serialize() const {
  std::vector<std::string> records;
  for (const Button& button : buttons) {
    // Rounds again because Parse only clamps: a stored scale of 0.777 is written back as 0.78.
    records.push_back(Concat(button.slot.kind, ':', button.slot.id, ':', button.presence, ':', Hundredths(button.scale),
                             ':', std::lround(button.offset.x), ':', std::lround(button.offset.y)));
  }
  return Concat(Version, '|', ownerName, '|', Join(records, ","));
}

// Parts that cannot be read are left unchanged.
void CombatRingLayout::Parse(std::string_view text) {
  const std::vector<std::string_view> parts = Split(text, '|');
  if (parts.size() != 3 || (parts[0] != Version && parts[0] != LegacyVersion) || parts[1] != ownerName) return;
  const std::vector<std::string_view> records = Split(parts[2], ',');
  // Missing records leave their buttons as they are, and surplus ones are ignored.
  for (int index = 0; index < std::min(Count, int(records.size())); ++index) ParseRecord(index, records[index]);
}

void CombatRingLayout::ParseRecord(int index, std::string_view record) {
  enum Field { Kind, Id, Shown, Size, X, Y, FieldCount };
  const std::vector<std::string_view> fields = Split(record, ':');
  if (fields.size() <= Id) return;
  const std::optional<int> kind = ParseInteger<int>(fields[Kind]), id = ParseInteger<int>(fields[Id]);
  if (!kind || !id) return;
  Button& button = buttons[index];
  // Kind 0 is skipped, which leaves the slot empty after a reset. The constructor of the slot also
  // empties "1:0", but keeps "3:0", because an action may have the id 0.
  if (*kind > 0 && *kind <= int(CombatRingKind::Macro) && *id >= 0) button.slot = {CombatRingKind(*kind), *id};
  // A record with fewer than six fields sets only the slot.
  if (fields.size() < FieldCount) return;
  const int presence = ParseInteger<int>(fields[Shown]).value_or(-1);
  // The attack button keeps its presence whatever the text says. An unreadable number became -1
  // and fails the range check.
  if (index != Primary && presence >= 0 && presence <= int(CombatRingPresence::Removed))
    button.presence = CombatRingPresence(presence);
  if (const std::optional<double> scale = ParseDouble(fields[Size])) button.scale = ClampScale(*scale);
  const std::optional<double> x = ParseDouble(fields[X]), y = ParseDouble(fields[Y]);
  if (x && y) button.offset = {ClampOffset(*x), ClampOffset(*y)};
}

void CombatRingLayout::LoadProfiles() {
  const std::string stored = Prefs().GetText(ProfilesKey());
  const std::vector<std::string_view> fields = Split(stored, RecordSeparator);
  const bool own = fields.size() > ProfilesHead && fields[0] == ProfilesVersion && fields[2] == ownerName;
  const std::optional<int> active = own ? ParseInteger<int>(fields[1]) : std::nullopt;
  for (std::size_t at = ProfilesHead; active && at < fields.size() && CanAddProfile(); ++at) {
    const std::size_t cut = fields[at].find(FieldSeparator);
    if (cut == std::string_view::npos) continue;
    // Entries without a separator are skipped, so positions can shift. If the stored active
    // profile is 2 and entry 1 is skipped, it lands at index 1, the current count.
    if (*active == int(at - ProfilesHead)) activeProfile = ProfileCount();
    const std::string name = CleanProfileName(fields[at].substr(0, cut));
    profiles.push_back({name.empty() ? Concat(ProfileCount() + 1) : name, std::string(fields[at].substr(cut + 1))});
  }
  // There is at least one profile from here on, which the accesses by `activeProfile` rely on.
  if (profiles.empty()) profiles.push_back({std::string(FirstProfileName), ""});
}

void CombatRingLayout::StoreProfiles() const {
  // A single profile with the default name needs no entry, because LoadProfiles creates the same
  // one when it finds none.
  if (ProfileCount() == 1 && profiles[0].name == FirstProfileName) return Prefs().Remove(ProfilesKey());
  std::string text = Concat(ProfilesVersion, RecordSeparator, activeProfile, RecordSeparator, ownerName);
  for (int index = 0; index < ProfileCount(); ++index)
    text += Concat(RecordSeparator, profiles[index].name, FieldSeparator,
                   index == activeProfile ? "" : profiles[index].row);
  Prefs().Set(ProfilesKey(), text);
}

}  // namespace orvessa
