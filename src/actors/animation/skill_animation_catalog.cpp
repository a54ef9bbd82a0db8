/*
 * Loads a table of skill animations from JSON and answers which clip or sequence belongs to a
 * skill. The constructor checks the table, drops unusable rows and builds maps, which the const
 * lookups then read without changing them. For a character, TryCombo leads from skill and level to
 * a combo, and ClipOf from body, phase and weapon family to a clip; NpcSequence goes straight from
 * NPC and skill to a name. SharedSkillAnimationCatalog has the text parsed on a worker and returns
 * null until that is done.
 */
#include "actors/animation/skill_animation_catalog.h"

#include <algorithm>
#include <cmath>

#include "actors/animation/skill_cast_pose.h"
#include "runtime/json.h"
#include "runtime/log.h"
#include "runtime/resources.h"

namespace orvessa {
namespace {

constexpr int Schema = 1, LoopCast = 1;

struct ComboRow {
  std::vector<int> slots;
  int loop = 0;
};
struct LevelRow {
  int id = 0, min = 0, max = 0, combo = 0, cool = 0;
};
// The clips are indexes into Data::clips, one for each weapon family in FamilyOrder.
struct PawnRow {
  int body = 0, slot = 0;
  std::vector<int> clips;
};
// The two lists run in parallel: seqs[i] is the index in npcSeqs for skills[i].
struct NpcRow {
  int npc = 0;
  std::vector<int> skills, seqs;
};
struct Data {
  int schema = 0;
  std::vector<std::string> families, bodies, npcSeqs;
  // Both run parallel to clips.
  std::vector<float> clipSeconds, clipShots;
  // Optional, so that a list absent from the JSON can be told from an empty one; IsWhole demands
  // the four that are declared this way.
  std::optional<std::vector<std::string>> clips;
  std::optional<std::vector<ComboRow>> combos;
  std::optional<std::vector<LevelRow>> skills;
  std::optional<std::vector<PawnRow>> pawns;
  std::vector<NpcRow> npcs;
};

void Fields(auto& json, ComboRow& row) {
  json("slots", row.slots);
  json("loop", row.loop);
}
void Fields(auto& json, LevelRow& row) {
  json("id", row.id);
  json("min", row.min);
  json("max", row.max);
  json("combo", row.combo);
  json("cool", row.cool);
}
void Fields(auto& json, PawnRow& row) {
  json("body", row.body);
  json("slot", row.slot);
  json("clips", row.clips);
}
void Fields(auto& json, NpcRow& row) {
  json("npc", row.npc);
  json("skills", row.skills);
  json("seqs", row.seqs);
}
void Fields(auto& json, Data& data) {
  json("schema", data.schema);
  json("families", data.families);
  json("bodies", data.bodies);
  json("clips", data.clips);
  json("npcSeqs", data.npcSeqs);
  json("clipSeconds", data.clipSeconds);
  json("clipShots", data.clipShots);
  json("combos", data.combos);
  json("skills", data.skills);
  json("pawns", data.pawns);
  json("npcs", data.npcs);
}

bool IsWhole(const Data& data) {
  const auto playable = [](const ComboRow& combo) {
    return !combo.slots.empty() && combo.slots.size() <= SkillCastPose::MaximumPhases;
  };
  // The families must match FamilyOrder in content and order, because a family's position there
  // selects the clip in each pawn row. The lists are tested for presence before the combos are
  // read through the optional.
  return data.schema == Schema && data.clips && data.combos && data.skills && data.pawns &&
         std::ranges::equal(data.families, SkillAnimationCatalog::FamilyOrder) &&
         data.bodies.size() == SkillAnimationCatalog::BodyNames.size() && std::ranges::all_of(*data.combos, playable);
}

bool IsIndex(int index, const auto& list) { return index >= 0 && index < std::ssize(list); }

}  // namespace

SkillAnimationCatalog::SkillAnimationCatalog(std::string_view json) {
  Data data = FromJson<Data>(json);
  if (!IsWhole(data)) throw DataError("Invalid skill animation catalog");

  // Timing is used only when both lists are as long as the clips; otherwise every clip keeps its
  // defaults.
  const bool timed = data.clipSeconds.size() == data.clips->size() && data.clipShots.size() == data.clips->size();
  for (std::size_t i = 0; i < data.clips->size(); ++i) {
    Clip& clip = clips.emplace_back(Clip{std::move((*data.clips)[i])});
    // The negated comparison refuses NaN along with 0 and negative lengths. The shot is skipped
    // too, so it is never set without a length.
    if (!timed || !(data.clipSeconds[i] > 0) || !std::isfinite(data.clipSeconds[i])) continue;
    clip.seconds = data.clipSeconds[i];
    if (data.clipShots[i] >= 0 && data.clipShots[i] <= 1) clip.shot = data.clipShots[i];
  }
  // Combos are stored first and without gaps, since the skill rows below refer to them by index.
  for (ComboRow& row : *data.combos) combos.push_back({std::move(row.slots), row.loop == LoopCast});
  for (const LevelRow& row : *data.skills) {
    // Rows with an unknown combo are dropped before the map is touched. So each skill in the map
    // has at least one row, and TryCombo can use its combo index unchecked.
    if (IsIndex(row.combo, combos)) skills[row.id].push_back({row.min, row.max, row.combo, row.cool});
  }
  for (PawnRow& row : *data.pawns) {
    // A row of any other size is dropped, so ClipOf can index it by family. A later row for the
    // same body and slot replaces the earlier one.
    if (row.clips.size() == FamilyOrder.size()) pawnSlots[{row.body, row.slot}] = std::move(row.clips);
  }
  for (const NpcRow& row : data.npcs) {
    // Stops at the shorter list, so an entry without a partner is ignored.
    for (std::size_t i = 0; i < std::min(row.skills.size(), row.seqs.size()); ++i) {
      if (IsIndex(row.seqs[i], data.npcSeqs)) npcSkills[{row.npc, row.skills[i]}] = data.npcSeqs[row.seqs[i]];
    }
  }
}

int SkillAnimationCatalog::Body(std::string_view characterModel) {
  // Built once, on the first call. The comparison is exact, so the given model must already be in
  // lower case.
  static const auto models = [] {
    std::array<std::string, BodyNames.size()> models;
    std::ranges::transform(BodyNames, models.begin(),
                           [](std::string_view name) { return "character-" + ToLower(name); });
    return models;
  }();
  const auto found = std::ranges::find(models, characterModel);
  return found == models.end() ? -1 : int(found - models.begin());
}

std::string_view SkillAnimationCatalog::BodyName(int body) { return IsIndex(body, BodyNames) ? BodyNames[body] : ""; }

int SkillAnimationCatalog::Family(std::string_view family) {
  const auto found = std::ranges::find(FamilyOrder, family);
  // An unknown family becomes 0, the first in the order, whereas Body reports an unknown model as
  // -1.
  return found == FamilyOrder.end() ? 0 : int(found - FamilyOrder.begin());
}

std::optional<SkillAnimationCatalog::Skill> SkillAnimationCatalog::TryCombo(int skillId, int level) const {
  const auto found = skills.find(skillId);
  if (found == skills.end()) return {};
  const std::vector<SkillRow>& rows = found->second;
  auto row = std::ranges::find_if(rows, [&](const SkillRow& one) { return one.min <= level && level <= one.max; });
  // A level outside every range gets the row with the highest maximum: with rows 1 to 5 and 6 to
  // 10, level 12 uses the second, and so does level 0.
  if (row == rows.end()) row = std::ranges::max_element(rows, {}, &SkillRow::max);
  // The combo is a pointer into this catalog and must not outlive it.
  return Skill{&combos[row->combo], row->cool};
}

const SkillAnimationCatalog::Clip* SkillAnimationCatalog::ClipOf(int body, const Combo& combo, int phase,
                                                                 int family) const {
  if (body < 0 || !IsIndex(phase, combo.slots) || !IsIndex(family, FamilyOrder)) return nullptr;
  // The phase gives a slot, body and slot give a row, and the family gives the clip's index in it.
  // A body without a row or an index outside the clips ends in null.
  const auto row = pawnSlots.find({body, combo.slots[phase]});
  return row != pawnSlots.end() && IsIndex(row->second[family], clips) ? &clips[row->second[family]] : nullptr;
}

std::string_view SkillAnimationCatalog::NpcSequence(int npcId, int skillId) const {
  const auto found = npcSkills.find({npcId, skillId});
  return found == npcSkills.end() ? std::string_view() : found->second;
}

const SkillAnimationCatalog* SharedSkillAnimationCatalog::Get() {
  // Set before reading, so the resource is asked for once, even if it is missing.
  if (!std::exchange(asked, true)) {
    if (std::optional<std::string> text = ReadTextResource("SkillAnimations/catalog")) {
      reading = RunOnWorker([text = std::move(*text)] { return std::make_shared<const SkillAnimationCatalog>(text); });
      reading.Ignore();
    }
  }
  // Wait is called only on a finished task, so Get does not block for the parsing. Callers get
  // null meanwhile and can ask again.
  if (reading && reading.IsCompleted()) {
    // Emptying the member makes sure the result is handled once. After an error the catalog stays
    // null, because nothing starts a second reading.
    const auto read = std::exchange(reading, {});
    if (read.Error())
      LogWarning("OVSkillAnimation catalog rejected");
    else
      catalog = read.Wait();
  }
  return catalog.get();
}

}  // namespace orvessa
