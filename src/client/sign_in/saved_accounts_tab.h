#pragma once

#include "ui/base.h"

namespace orvessa {

class SavedAccounts;
class SignIn;
class ToolkitUI;
struct ClientState;

// The second tab of the sign-in form: a card for each saved account, or why there are none.
void BuildSavedAccounts(const Ref<Element>& parent, ToolkitUI& toolkit, const ClientState& client,
                        SavedAccounts& accounts, SignIn& signIn);

}  // namespace orvessa
