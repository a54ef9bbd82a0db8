#pragma once

#include <string>
#include <vector>

namespace orvessa {

struct ActionEntry {
  int id = 0;
  int page = 0, x = 0, y = 0, width = 0, height = 0;  // its icon, in pixels from the top left of the page
  std::string title, description;
  std::string command;
  std::string category;  // "basic", "party", "social", "pet", or starts with "summon"
};
void Fields(auto& json, ActionEntry& entry) {
  json("id", entry.id);
  json("page", entry.page);
  json("x", entry.x);
  json("y", entry.y);
  json("width", entry.width);
  json("height", entry.height);
  json("title", entry.title);
  json("description", entry.description);
  json("command", entry.command);
  json("category", entry.category);
}

struct ActionPage {
  std::string resource;
  int width = 0, height = 0;
};
void Fields(auto& json, ActionPage& page) {
  json("resource", page.resource);
  json("width", page.width);
  json("height", page.height);
}

// The basic actions, which the server sends as numbers only. For their pictures see ActionIcons. Main thread.
struct MobileActionCatalog {
  // Returns the action with texts in the language of the game data, or null for an unknown id.
  static const ActionEntry* Find(int id);
  // Returns null when the entry names no page.
  static const ActionPage* PageOf(const ActionEntry& entry);
  static const std::vector<ActionPage>& Pages();
};

// The commands for pets and summoned creatures. Main thread.
struct SummonActionCatalog {
  static bool IsSkillAction(int action) { return SkillOf(action) != 0; }
  // Returns the skill that the action casts, or 0.
  static int SkillOf(int action);
  // Returns the commands in the order of their display.
  static const std::vector<int>& For(int templateId);
  // Without the table, every action is allowed.
  static bool Allowed(int action, int templateId);
  static bool Passive(int templateId);
};

}  // namespace orvessa
