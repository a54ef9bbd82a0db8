#pragma once

#include "measure/base.h"

namespace orvessa {

enum class AuthTab { Login, Accounts, Settings };

// The screen opens with the tab from which a sign-in last reached the lobby, but never with the settings.
AuthTab LoadAuthTab();
void RememberAuthTab(AuthTab tab);

}  // namespace orvessa
