#pragma once

#include <functional>

#include "ui/base.h"

namespace orvessa {

class ToolkitUI;
struct ClientState;

// The own character: level with the ring of experience, name and meters. It follows the world in place.
void BuildHeroCard(const Ref<Element>& parent, ToolkitUI& toolkit, const ClientState& client,
                   const std::function<void()>& selectSelf);
// One line, seen while the session has something to say about its connection.
void BuildConnectionNotice(const Ref<Element>& layer, const ClientState& client);

}  // namespace orvessa
