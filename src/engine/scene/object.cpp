#include "engine/scene/object.h"

#include <algorithm>
#include <limits>
#include <map>
#include <tuple>
#include <vector>

#include "engine/scene/object_table.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"
#include "runtime/task.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

struct Table {
  std::vector<detail::ObjectSlot> slots{1};  // the first stays empty: it is where an unset Ref leads
  std::vector<std::uint32_t> freeSlots;
  std::vector<Object*> hollow;
  std::map<ObjectId, std::string> forgotten;
  ObjectId lastId = 0;
};

// Never destroyed, so that a static Owned may still ask it when the program ends.
Table& TheTable() {
  static Table& table = *new Table;
  return table;
}

constinit detail::ObjectSlot noSlot;

}  // namespace

constinit detail::ObjectSlot* detail::objectSlots = &noSlot;

Object::Object(std::string name) : name(std::move(name)) { ObjectTable::Enter(*this); }

// The object is still registered only if the constructor of a derived class threw.
Object::~Object() { ObjectTable::Leave(*this); }

void ObjectTable::Enter(Object& object) {
  RequireMainThread("Creating an object");
  Table& table = TheTable();
  if (table.lastId == std::numeric_limits<ObjectId>::max()) throw OverflowError("No object id is left");
  if (table.freeSlots.empty()) {
    object.objectSlot = std::uint32_t(table.slots.size());
    table.slots.emplace_back();
    detail::objectSlots = table.slots.data();
  } else {
    object.objectSlot = table.freeSlots.back();
    table.freeSlots.pop_back();
  }
  object.objectId = ++table.lastId;
  table.slots[object.objectSlot] = {&object, object.objectId};
}

bool ObjectTable::Leave(Object& object) {
  Table& table = TheTable();
  detail::ObjectSlot& slot = table.slots[object.objectSlot];
  if (slot.id != object.objectId) return false;
  slot = {};
  table.freeSlots.push_back(object.objectSlot);
  return true;
}

void ObjectTable::Retire(Object& object) {
  object.dying = true;
  if (Leave(object)) TheTable().hollow.push_back(&object);
}

void ObjectTable::Dispose(Object& object) {
  object.dying = true;
  try {
    object.Dispose();
  } catch (...) {
    LogException(Concat("[Engine] destroying '", object.name, "'"), std::current_exception());
  }
  Retire(object);
}

void ObjectTable::FreeHollow() {
  std::vector<Object*>& hollow = TheTable().hollow;
  // Iterates by index, because a destructor may drop an Owned, which adds to the list.
  for (std::size_t i = 0; i < hollow.size(); ++i) {
    Object* object = hollow[i];
    if (auto* tasks = dynamic_cast<MainTasks*>(object)) tasks->StopTasks();
    delete object;
  }
  hollow.clear();
}

void ObjectTable::DestroyAll() {
  Table& table = TheTable();
  table.forgotten.clear();
  FreeHollow();
  while (LiveObjectCount() > 0) {
    // Destroys objects held by an Owned first, together with their parts, so that the parts are not counted as
    // forgotten.
    std::vector<std::pair<bool, Ref<Object>>> alive;
    for (const detail::ObjectSlot& slot : table.slots) {
      if (slot.object) alive.emplace_back(!slot.object->heldByOwned, slot.object);
    }
    std::ranges::sort(alive);
    for (const auto& [loose, object] : alive) {
      if (!object) continue;
      table.forgotten[object.Id()] = object->name;
      Dispose(*object);
      FreeHollow();
    }
  }
}

std::vector<std::string> ObjectTable::Forgotten() {
  std::vector<std::string> names;
  for (const auto& [id, name] : TheTable().forgotten) names.push_back(Concat("'", name, "' (", id, ")"));
  return names;
}

void Destroy(Ref<Object> object) {
  RequireMainThread("Destroying an object");
  if (Object* found = object.Get(); found && !found->IsDying()) ObjectTable::Dispose(*found);
}

int LiveObjectCount() { return int(TheTable().slots.size() - TheTable().freeSlots.size()) - 1; }

void detail::ThrowObjectGone(ObjectId id) { throw DisposedError(id ? Concat("Object ", id) : "An unset object"); }

void detail::SetOwned(Ref<Object> object, bool owned) {
  if (Object* found = object.Get()) ObjectTable::SetOwned(*found, owned);
}

void detail::DropOwned(Ref<Object> object) noexcept {
  if (!MainThread::IsCurrent()) return MainThread::Post([object] { DropOwned(object); });
  TheTable().forgotten.erase(object.Id());
  Destroy(object);
}

}  // namespace engine
