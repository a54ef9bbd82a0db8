/*
 * Saves the current setup of the hunt under a name, applies a saved one to the current character,
 * and builds the tab for both. Saving combines the options, radius and shape of the hunt with the
 * skills and conditions known to the rules, and then writes the shared store. Applying goes the
 * other way, but hands the changes to the hunt and to the job queue, so its text says that the
 * profile is being applied, not that it has been. Overwriting and deleting need a second press,
 * whose state all rows share.
 */
#include "inventory/auto_hunt/auto_hunt_profiles.h"

#include "inventory/auto_hunt/auto_hunt_skills.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "windows/shared/item_views.h"

namespace orvessa {

AutoFarmProfileData AutoHuntProfiles::CaptureAutoProfile(std::string name) {
  const WorldStores& stores = slot.client.stores;
  // With the window open, the local copy may hold choices that the server has not confirmed yet,
  // and those are what the player sees and wants to keep. With it closed, the server's settings
  // count, if there are any.
  const bool edited = hunt.windowOpen || !hunt.Server().HasSettings();
  const AutoHunt::Options options = edited ? hunt.options : AutoHunt::Options::Of(hunt.Server().Settings());
  AutoFarmProfileData profile{.name = std::move(name),
                              .owner = stores.world.Player() ? stores.world.Player()->name : "",
                              .savedAt = ToLocal(slot.client.clock.Utc()),
                              .classId = rules.AutoRuleClass(),
                              .pickup = options.pickup,
                              .shortRange = options.shortRange,
                              .respectful = options.respectful,
                              .targetMode = options.targetMode,
                              .radius = hunt.Radius(),
                              .shape = hunt.Shape()};
  for (const AutoSkill& candidate : AutoSkillCandidates(stores.inventorySkills, rules, slot.items.labels)) {
    const std::optional<AutoFarmRuleDraft> draft = rules.AutoDraftFor(candidate.skill.id);
    // A skill is stored if it is automatic or its rule is known. An automatic skill whose rule has
    // not been read gets `hasRule` false, and applying the profile then leaves its conditions
    // alone.
    if (candidate.automatic || draft)
      profile.skills.push_back({candidate.skill.id, candidate.name, candidate.automatic, draft.has_value(),
                                draft.value_or(AutoFarmRuleDraft())});
  }
  return profile;
}

// Turns a failed write into text for the player. The change in memory is not undone.
std::string AutoHuntProfiles::WriteStore() {
  try {
    rules.AutoStore().Save();
    return "";
  } catch (const Error& error) {
    return L::T("Не удалось записать профиль: ") + error.what();
  }
}

std::string AutoHuntProfiles::SaveAutoProfile(std::string_view typed, bool overwrite) {
  // Trimmed before the cut, so that leading spaces do not use up the allowed length.
  const std::string_view wanted = Cut16(Trim(typed), LongestName);
  if (wanted.empty()) return L::T("Введите название профиля");
  AutoFarmStore& store = rules.AutoStore();
  AutoFarmProfileData* existing = store.Find(wanted);
  if (existing && !overwrite) return L::T("Профиль с таким названием уже есть — нажмите «Перезаписать» у него");
  // The limit concerns new names only; with a full list, an existing profile can still be
  // overwritten.
  if (!existing && store.profiles.size() >= AutoFarmStore::MaximumProfiles)
    return L::T("Слишком много профилей. Удалите ненужные");
  // Overwriting keeps the stored spelling, since Find ignores case: saving as "boss" over "Boss"
  // leaves the name "Boss".
  const AutoFarmProfileData profile = CaptureAutoProfile(existing ? existing->name : std::string(wanted));
  (existing ? *existing : store.profiles.emplace_back()) = profile;
  if (std::string failure = WriteStore(); !failure.empty()) return failure;
  // Counts the skills whose rule is neither known nor marked as unsupported. Their conditions are
  // absent from the profile just saved, so the player is told to save again later.
  const int unread = int(std::ranges::count_if(
      AutoSkillCandidates(slot.client.stores.inventorySkills, rules, slot.items.labels),
      [this](const AutoSkill& each) { return !rules.Rule(each.skill.id) && !rules.Unsupported(each.skill.id); }));
  return unread == 0 ? L::F("Профиль «{0}» сохранён: навыков {1}", profile.name, profile.skills.size())
                     : L::F("Профиль «{0}» сохранён. Условия {1} навыков ещё читаются с сервера — пересохраните позже",
                            profile.name, unread);
}

std::string AutoHuntProfiles::DeleteAutoProfile(const std::string& name) {
  std::vector<AutoFarmProfileData>& profiles = rules.AutoStore().profiles;
  const AutoFarmProfileData* found = rules.AutoStore().Find(name);
  if (!found) return "";
  // `found` points into the vector, so its distance from the start is the index to erase.
  // Afterwards it no longer refers to this profile, which is why the message uses `name`.
  profiles.erase(profiles.begin() + (found - profiles.data()));
  const std::string failure = WriteStore();
  return failure.empty() ? L::F("Профиль «{0}» удалён", name) : failure;
}

std::string AutoHuntProfiles::ApplyAutoProfile(const std::string& name) {
  const AutoFarmProfileData* found = rules.AutoStore().Find(name);
  if (!found || !CanRequestAutomation(slot.client)) return "";
  // A copy, because the calls below can start jobs that save the store, and saving may change the
  // list of profiles.
  const AutoFarmProfileData profile = *found;
  // If a request is pending, the options are parked and sent later, so the rest of the profile
  // need not wait for them. The mode is limited to 0 to 4, as the file may hold another number.
  hunt.ChangeOptions({profile.pickup, profile.shortRange, profile.respectful,
                      std::clamp(profile.targetMode, 0, AutoHunt::TargetModeCount - 1)});
  hunt.SetRadius(profile.radius);
  hunt.SetShape(profile.shape);
  int missing = 0;
  for (const AutoFarmProfileSkill& entry : profile.skills) {
    const KnownSkill* skill = slot.client.stores.inventorySkills.FindSkill(entry.skillId);
    // Profiles are shared between characters, so a skill may be unknown here. Passive ones count
    // as missing too, since they cannot be used automatically.
    if (!skill || skill->passive) {
      ++missing;
      continue;
    }
    if (entry.hasRule) {
      if (rules.editor.skill == skill->id) rules.DropEdits();  // the player has chosen these conditions instead
      rules.QueueAutoRuleWrite(skill->id, entry.rule);
    }
    // A switch of the profile that was applied before may still be on its way.
    if (entry.automatic != rules.IsAutoSkill(skill->id) || rules.AutoSwitchPending(skill->id))
      rules.QueueAutoSwitch(skill->id, entry.automatic);
  }
  // With 10 stored skills of which 3 are missing, the text reports 7 applied and 3 missing.
  const int applied = int(profile.skills.size()) - missing;
  return missing == 0
             ? L::F("Профиль «{0}» применяется: навыков {1}", profile.name, applied)
             : L::F("Профиль «{0}» применяется: навыков {1}, нет у персонажа: {2}", profile.name, applied, missing);
}

void AutoHuntProfiles::BuildAutoProfiles(ToolkitUI::Parent body) {
  const Ref<Element> list = ToolkitUI::Scroll(body, "af-profiles");
  list->SetName("auto-rules-profiles");
  ToolkitUI::Text(list,
                  L::T("Профиль хранит настройки охоты, навыки в автофарме и их условия. Профили общие для всех "
                       "персонажей на этом устройстве: навыки, которых у персонажа нет, пропускаются."),
                  "dim af-hint");
  const Ref<Element> create = ToolkitUI::Box(list, "row af-profile-create");
  ToolkitUI::Text(create, L::T("Новый профиль"), "af-row-title");
  ToolkitUI::Field(create, "", autoProfileName, [this](const std::string& typed) { autoProfileName = typed; },
                   {.name = "auto-profile-name", .classes = "af-profile-name", .maxLength = LongestName});
  const auto save = [this] {
    DropQuestion();
    rules.notice = SaveAutoProfile(autoProfileName, /*overwrite=*/false);
    // The typed name is kept if no profile of that name exists now, for example because the list
    // was full.
    if (rules.AutoStore().Find(Trim(autoProfileName))) autoProfileName.clear();
  };
  slot.toolkit.Button(create, L::T("Сохранить текущие"), save,
                      {.name = "auto-profile-save", .kind = ButtonKind::Primary, .classes = "af-small"});

  // Sorts pointers, newest first, so that the order in the store stays as it is. They are valid
  // only while the list does not change, and are used only during this build.
  std::vector<const AutoFarmProfileData*> profiles;
  for (const AutoFarmProfileData& profile : rules.AutoStore().profiles) profiles.push_back(&profile);
  std::ranges::stable_sort(profiles, std::greater(), &AutoFarmProfileData::savedAt);
  if (profiles.empty())
    ToolkitUI::Text(list, L::T("Профилей пока нет. Настройте охоту и навыки, затем сохраните их здесь."),
                    "dim af-hint af-empty");
  for (int place = 0; place < std::ssize(profiles); ++place) BuildProfile(list, *profiles[place], place);
}

std::string AutoHuntProfiles::Description(const AutoFarmProfileData& profile) const {
  // A time outside the range that can be formatted is left out, and the rest of the description is
  // still shown.
  constexpr UtcTicks LastTime = 3'155'378'975'999'999'999;  // the end of the year 9999
  // `savedAt` is already local time. Formatting it as UTC prints it unchanged, where another
  // conversion would shift it twice.
  const std::string time = profile.savedAt > 0 && profile.savedAt <= LastTime
                               ? FormatTime(profile.savedAt, "dd.MM.yyyy HH:mm", Zone::Utc)
                               : "";
  std::string text = L::F("Навыков: {0}, в автофарме: {1} · {2}", profile.skills.size(),
                          std::ranges::count(profile.skills, true, &AutoFarmProfileSkill::automatic), time);
  if (!profile.owner.empty()) text = profile.owner + " · " + text;
  return profile.classId == rules.AutoRuleClass() ? text : text + " · " + L::T("другой класс");
}

void AutoHuntProfiles::BuildProfile(ToolkitUI::Parent list, const AutoFarmProfileData& profile, int place) {
  // The buttons keep this copy, since the profile may have moved or gone by the time they are
  // pressed.
  const std::string name = profile.name;
  const Ref<Element> row = ToolkitUI::Box(list, "row af-profile"), text = ToolkitUI::Box(row, "af-profile-text");
  ToolkitUI::Text(text, name, "af-profile-title");
  ToolkitUI::Text(text, Description(profile), "dim af-profile-meta");
  const auto apply = [this, name] {
    DropQuestion();
    rules.notice = ApplyAutoProfile(name);
  };
  slot.toolkit.Button(row, L::T("Применить"), apply,
                      {.name = Concat("auto-profile-apply-", place), .classes = "af-small"});
  const auto twice = [&](std::string_view verb, std::string_view label, std::string_view question,
                         std::function<std::string()> action) {
    // The key joins action and name, as in "delete:Boss", so a first press on one button cannot
    // confirm another action or another profile.
    const std::string key = Concat(verb, ':', name);
    // Decides only how the button looks in this build. The press asks `confirm` again with the
    // time at which it happens.
    const bool armed = confirm.Armed(slot.client.clock.Now()) == key;
    const auto press = [this, key, action] {
      if (confirm.Press(key, slot.client.clock.Now())) rules.notice = action();
    };
    slot.toolkit.Button(row, armed ? question : label, press,
                        {.name = Concat("auto-profile-", verb, '-', place),
                         .kind = armed ? ButtonKind::Danger : ButtonKind::Plain,
                         .classes = armed ? "af-small af-warn" : "af-small"});
  };
  twice("overwrite", L::T("Перезаписать"), L::T("Точно перезаписать?"),
        [this, name] { return SaveAutoProfile(name, /*overwrite=*/true); });
  twice("delete", L::T("Удалить"), L::T("Точно удалить?"), [this, name] { return DeleteAutoProfile(name); });
}

}  // namespace orvessa
