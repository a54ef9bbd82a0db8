/*
 * Keeps the account's characters, the creation templates, and the last opcode with its refusal
 * reason, all fed by Apply. The opcode chooses how a packet is read; the fields change only after
 * its checks, and the revision rises once for each accepted packet. Both lists are replaced, not
 * edited, so older snapshots stay valid. The arrival time is stored with the character list,
 * because DeleteSecondsLeft counts from it. The static methods turn codes into text and use none
 * of a lobby object's own state.
 */
#include "state/lobby/character_lobby.h"

#include <algorithm>
#include <set>

#include "protocol/localization.h"
#include "protocol/wire_reader.h"
#include "runtime/numbers.h"
#include "state/packet_checks.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

constexpr int TemplateLimit = 32;
constexpr int StatLimit = 10'000;
constexpr int ReasonLimit = 65'535;

constexpr CodedText RaceNames[] = {
    {0, L::N("Человек")}, {1, L::N("Эльф")}, {2, L::N("Тёмный эльф")}, {3, L::N("Орк")}, {4, L::N("Гном")},
};

constexpr CodedText BaseClassNames[] = {
    {0, L::N("Воин")},           {10, L::N("Мистик")},       {18, L::N("Воин эльфов")},
    {25, L::N("Мистик эльфов")}, {31, L::N("Тёмный воин")},  {38, L::N("Тёмный мистик")},
    {44, L::N("Воин орков")},    {49, L::N("Мистик орков")}, {53, L::N("Воин гномов")},
};

// 0 is a reason here, so Error() alone cannot tell this refusal from success; LastOpcode() can.
constexpr CodedText CreationRefusals[] = {
    {0, L::N("Сервер не смог создать персонажа.")},
    {1, L::N("Все слоты аккаунта заняты.")},
    {2, L::N("Это имя уже занято.")},
    {3, L::N("Имя должно содержать не больше 16 символов.")},
    {4, L::N("Сервер не разрешает такое имя.")},
    {5, L::N("Создание персонажей сейчас закрыто.")},
    {6, L::N("Выбери другой игровой мир.")},
};

constexpr CodedText DeletionRefusals[] = {
    {1, L::N("Удаление не выполнено. Повтори позже.")},
    {2, L::N("Сначала выйди из клана.")},
    {3, L::N("Главу клана удалить нельзя.")},
};

std::function<std::string(int)> classNameResolver;

std::vector<CharacterTemplate> ReadTemplates(WireReader& reader) {
  std::vector<CharacterTemplate> templates(reader.Count(TemplateLimit));
  std::set<int> classIds;
  for (CharacterTemplate& entry : templates) {
    entry.race = reader.D();
    entry.classId = reader.D();
    // insert reports false for a class id already seen, so a duplicate is refused.
    Demand(IsLobbyRace(entry.race) && entry.classId >= 0 && classIds.insert(entry.classId).second,
           "Character template identity");
    for (int i = 0; i < CharacterTemplate::StatCount; ++i) {
      // Each stat comes as maximum, base, minimum: 50, 30, 20 passes, but 50, 60, 20 does not.
      const int maximum = entry.maximum[i] = reader.D();
      const int base = entry.stats[i] = reader.D();
      const int minimum = entry.minimum[i] = reader.D();
      Demand(0 <= minimum && minimum <= base && base <= maximum && maximum <= StatLimit, "Character template stats");
    }
  }
  reader.End();
  return templates;
}

}  // namespace

// The lists start empty, not null. The clock is kept by pointer and must outlive the lobby and its
// copies.
CharacterLobby::CharacterLobby(Clock& clock)
    : clock(&clock),
      slots(std::make_shared<std::vector<CharacterSlot>>()),
      templates(std::make_shared<std::vector<CharacterTemplate>>()),
      slotsReceivedAt(clock.Now()) {}

bool CharacterLobby::Apply(ByteSpan packet) {
  WireReader reader(packet);
  const int opcode = reader.C();
  int reason = 0;
  switch (opcode) {
    case CharacterList: ApplyCharacters(reader); break;
    case TemplateList: templates = std::make_shared<std::vector<CharacterTemplate>>(ReadTemplates(reader)); break;
    case CreationAccepted:
      Demand(reader.D() == 1, "Character create acknowledgement");
      reader.End();
      break;
    case DeletionAccepted: reader.End(); break;
    case CreationRefused:
    case DeletionRefused:
      reason = reader.D();
      reader.End();
      Demand(reason >= 0 && reason <= ReasonLimit, "Character failure code");
      break;
    default: return false;
  }
  lastOpcode = opcode;
  // The reason is still 0 unless this was a refusal, so an earlier error is cleared.
  error = reason;
  ++revision;
  return true;
}

void CharacterLobby::ApplyCharacters(WireReader& reader) {
  // Copied before Characters moves the reader on, so that the leading fields can be read a second
  // time.
  WireReader header = reader;
  std::vector<CharacterSlot> characters = WorldState::Characters(reader);
  header.D();  // the number of characters
  const int maximum = header.D();
  const int locked = header.C();
  Demand(maximum >= 1 && maximum <= SlotLimit && locked <= 1 && maximum >= std::ssize(characters),
         "Character slot limits");
  slots = std::make_shared<std::vector<CharacterSlot>>(std::move(characters));
  maximumSlots = maximum;
  creationLocked = locked == 1;
  slotsReceivedAt = clock->Now();
}

// Looks for the slot number, not the place in the list. The pointer is good only while that list
// exists.
const CharacterSlot* CharacterLobby::FindSlot(int slot) const {
  const auto found = std::ranges::find(*slots, slot, &CharacterSlot::slot);
  return found == slots->end() ? nullptr : &*found;
}

std::int64_t CharacterLobby::DeleteSecondsLeft(const CharacterSlot& slot) const {
  // Part seconds are dropped: 100 seconds, looked at after 30.7, leave 70. The slot must be from
  // the current list, whose arrival time is used.
  return std::max<std::int64_t>(0, slot.deleteSeconds - TruncateTo<std::int64_t>(clock->Now() - slotsReceivedAt));
}

std::string CharacterLobby::RaceName(int race) { return L::Coded(RaceNames, race, L::N("Раса #")); }

std::string CharacterLobby::ClassName(int id) {
  // An empty name from the resolver falls back to the table, then to the numbered form.
  std::string name = classNameResolver ? classNameResolver(id) : std::string();
  return name.empty() ? L::Coded(BaseClassNames, id, L::N("Класс #")) : name;
}

std::string CharacterLobby::Failure(int opcode, int reason) {
  // Stays empty for other opcodes, which leaves the general text with the code.
  std::span<const CodedText> texts;
  if (opcode == CreationRefused) texts = CreationRefusals;
  if (opcode == DeletionRefused) texts = DeletionRefusals;
  return L::Coded(texts, reason, L::N("Сервер отклонил действие, код "));
}

void CharacterLobby::SetClassNameResolver(std::function<std::string(int)> resolver) {
  classNameResolver = std::move(resolver);
}

}  // namespace orvessa
