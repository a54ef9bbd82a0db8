/*
 * Keeps the pointer to the running engine, which the constructor and destructor of Engine::Systems
 * set and clear.
 */
#include "engine/engine.h"

namespace engine {

Engine* Engine::current = nullptr;

Engine& Engine::Current() {
  CheckMainThread("The engine");
  if (!current) throw InvalidOperationError("There is no engine");
  return *current;
}

bool Engine::Exists() { return current != nullptr; }

}  // namespace engine
