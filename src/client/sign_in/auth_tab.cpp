/*
 * Keeps the sign-in tab as a number in the preferences, where a stored 2 loads as the accounts
 * tab, just like 1.
 */
#include "client/sign_in/auth_tab.h"

#include "runtime/preferences.h"

namespace orvessa {
namespace {
constexpr std::string_view Preference = "mobile.auth.tab";
}

AuthTab LoadAuthTab() { return Prefs().GetInt(Preference) > 0 ? AuthTab::Accounts : AuthTab::Login; }

void RememberAuthTab(AuthTab tab) {
  // The default of -1 matches no tab, so a missing value is written even for Login, which is 0.
  if (Prefs().GetInt(Preference, -1) == int(tab)) return;
  Prefs().Set(Preference, int(tab));
  Prefs().Save();
}

}  // namespace orvessa
