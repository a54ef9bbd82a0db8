#pragma once

namespace orvessa {

// What the lobby is waiting for.
enum class CharacterOperation { None, Templates, Create, Delete, Restore, Refresh };

}  // namespace orvessa
