/*
 * Supplies the default data the sandbox servers start with: characters, the account that owns
 * them, and a varied world list. SandboxCharacter fills in what follows from level, race and
 * class, WithLook adds hair, face and equipment, and Own assembles the results into one account.
 */
#include "sandbox/sandbox_options.h"

#include "protocol/credential_cipher.h"
#include "runtime/numbers.h"
#include "sample_game/items.h"
#include "sandbox/inventory/outfits.h"
#include "sandbox/packets/spoken.h"

namespace orvessa {
namespace {

// The values are passed on as plain ints, from Human 0 to Dwarf 4, so the order must not change.
enum Race { Human, Elf, DarkElf, Orc, Dwarf };
enum Sex { Male, Female };
enum Class { HumanMystic = 10, ElfMystic = 25, DarkFighter = 31, OrcFighter = 44, DwarfFighter = 53 };

CharacterSlot WithLook(CharacterSlot character, int hairStyle, int hairColor, int face, const std::vector<int>& worn) {
  character.equipment = sandbox::Wearing(worn);
  character.hairStyle = hairStyle;
  character.hairColor = hairColor;
  character.face = face;
  return character;
}

}  // namespace

CharacterSlot SandboxCharacter(std::string name, int level, int race, int sex, int classId) {
  // Points grow linearly with the level, and a character starts with both at their maximum. Level
  // 76 gives 100 + 45 * 76 = 3520 hp and 40 + 18 * 76 = 1408 mp.
  const double hp = 100 + 45 * level, mp = 40 + 18 * level;
  return {.sex = sex,
          .race = race,
          .classId = classId,
          .baseClassId = classId,
          .level = level,
          .name = std::move(name),
          .position = SandboxSquare,
          .hp = hp,
          .mp = mp,
          .maxHp = hp,
          .maxMp = mp,
          .active = true,
          .equipment = std::make_shared<const EquipmentAppearance>()};
}

SandboxAccount SandboxAccount::Own(std::string password) {
  using sample::Outfit, sandbox::OutfitOf;
  namespace item = sample::item;
  constexpr int Hour = 3600, SeaCloak = 0, EmberCloak = 1, MossCloak = 2, NoCloak = -1;
  std::vector<CharacterSlot> characters{
      WithLook(SandboxCharacter(packets::Spoken("Мирта"), 76, Human, Female, HumanMystic), 0, 2, 0,
               OutfitOf(Outfit::Traveller, SeaCloak, {item::Hood, item::HarbourSword, item::Lantern})),
      WithLook(SandboxCharacter(packets::Spoken("Дорн"), 62, Dwarf, Male, DwarfFighter), 2, 1, 1,
               OutfitOf(Outfit::Guard, EmberCloak, {item::Helmet, item::Greatsword})),
      WithLook(SandboxCharacter(packets::Spoken("Лиора"), 41, Elf, Female, ElfMystic), 4, 2, 2,
               OutfitOf(Outfit::Scholar, NoCloak, {item::Staff})),
      WithLook(SandboxCharacter(packets::Spoken("Сайлас"), 20, DarkElf, Male, DarkFighter), 1, 3, 1,
               OutfitOf(Outfit::Traveller, MossCloak, {item::TwinBlades})),
      WithLook(SandboxCharacter(packets::Spoken("Гарук"), 7, Orc, Male, OrcFighter), 3, 0, 2,
               OutfitOf(Outfit::Guard, NoCloak, {item::Knuckles})),
  };
  // Both marks go by position, so reordering the list gives them to other characters. The deletion
  // has 53 * 3600 = 190800 seconds left.
  characters.front().highlighted = true;
  characters.back().deleteSeconds = 53 * Hour;
  // The generated password is cut to the longest one the credential cipher takes. A password from
  // the caller is kept as it is, whatever its length.
  if (password.empty()) password = NewId().substr(0, CredentialCipher::MaxPasswordLength);
  return {"sandbox", std::move(password), std::move(characters)};
}

std::vector<SandboxWorld> SandboxWorld::Several() {
  // The second world counts as full because its 500 players equal the default maximumPlayers; the
  // first keeps the default 12.
  return {{.id = 1}, {.id = 2, .players = 500}, {.id = 3, .up = false, .players = 0}};
}

}  // namespace orvessa
