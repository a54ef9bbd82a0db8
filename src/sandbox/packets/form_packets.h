/*
 * Declares one builder that takes a whole form and one that needs only its id.
 */
#pragma once

#include "state/messages/tavrin_ui_protocol.h"

namespace orvessa::packets {

Bytes ServerForm(const TavrinForm& form);
Bytes ServerFormClosed(std::string_view formId);

}  // namespace orvessa::packets
