#pragma once

namespace orvessa {

// The operation whose answer the lobby is waiting for.
enum class CharacterOperation { None, Templates, Create, Delete, Restore, Refresh };

}  // namespace orvessa
