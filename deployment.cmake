# The settings of one deployment: where its servers are and whom the client trusts. The program reads them through
# protocol/deployment.h. These are the development settings; for other ones, copy the file and configure with
# -DORVESSA_DEPLOYMENT=/path/to/the/copy.

# The identifier of the app on a phone. An update must carry the same.
set(PACKAGE_NAME "local.orvessa.client")
set(VERSION_NAME "${PROJECT_VERSION}")
# Releases name the lowest code that may load them; the media banks need 46.
set(VERSION_CODE 46)

# What the sign-in screen offers at first.
set(DEFAULT_HOST "127.0.0.1")
set(DEFAULT_PORT 2106)
# Typed as the login, it starts the servers inside the app, with the characters of the sample game. Empty: no login does.
set(SANDBOX_ACCESS_WORD "devyard")

# The protected tunnel: one IPv4 address, and the one game world behind it.
set(TRUSTED_HOST "127.0.0.2")
set(TRUSTED_LOGIN_PORT 2106)
set(TRUSTED_GAME_PORT 7777)
set(TRUSTED_WORLD_ID "1")
# The PEM file of the only root that the tunnel trusts, as an absolute path. Empty: the build makes a development root
# and server certificate.
set(ROOT_CERTIFICATE "")

# Shared with the servers, in hexadecimal: the key of the first login packet, and the second half of the game key.
set(LOGIN_STATIC_KEY "a73c19e5027fd4b8c61e93570fa2d84b")
set(GAME_KEY_SUFFIX "3e91c07bd45a28f6")

# 27 printable ASCII characters, shared with whoever signs releases.
set(SIGNING_DOMAIN "Orvessa.asset-release.dev.1")
# PEM files of the public release keys (RSA, 4096 bits), as absolute paths. Both empty: the build makes development keys.
# Their private halves are in the program, so a deployment with players needs a current key and a root of its own. It
# needs no previous key.
set(CURRENT_RELEASE_KEY "")
set(PREVIOUS_RELEASE_KEY "")
# Their ids, 64 lower-case hexadecimal digits. Empty: the SHA-256 of the public key in DER form.
set(CURRENT_RELEASE_KEY_ID "")
set(PREVIOUS_RELEASE_KEY_ID "")

# What the content server expects with a problem report: 32 lower-case hexadecimal digits.
set(REPORT_KEY "5d0c8e1f7b2a4693c4e8a17f90b3d652")

# The only host from which the town's video screen plays.
set(PUBLIC_WEB_HOST "www.orvessa.example")

# What the links of the sign-in screen and of the menu open: https addresses. Empty: there is no such link.
set(CABINET_LINK "https://www.orvessa.example/cabinet")
set(FORUM_LINK "https://forum.orvessa.example/")
set(TELEGRAM_LINK "https://telegram.example/orvessa")
set(TIKTOK_LINK "https://tiktok.example/orvessa")

# ON: the build makes the sample game, and a server inside the app delivers it in place of CONTENT_ORIGIN. It needs the
# development root and release keys.
set(SAMPLE_CONTENT ON)
# An https address that ends with a slash. Empty, with SAMPLE_CONTENT off: nothing is delivered. For developers the program
# then opens the content that is packaged with it, and goes up to the lobby; there is no land to enter.
set(CONTENT_ORIGIN "https://content.orvessa.example/android/")
# The only two origins that may be asked without TLS, and only for signed content. Empty: there is none.
set(MIGRATION_ORIGIN "http://legacy.orvessa.example:8182/android/")
set(LEGACY_ORIGIN "http://legacy.orvessa.example:8082/android/")
