# What belongs to whoever publishes the program: cmake -D <name>=<value>
set(MAKER_WEB_ADDRESS "www.tessivane.example" CACHE STRING "Where users find new versions")
set(BRAND_WEB_ADDRESS "www.quorvanta.example" CACHE STRING "Of this edition's brand: support and marketplace")
set(FORUM_WEB_ADDRESS "forums.tessivane.example" CACHE STRING "Where users meet")
set(UPDATE_FEED_HOST "" CACHE STRING "Has the feed of new versions; without one, none is looked for")
set(UPDATE_SERVER_ADDRESS "" CACHE STRING "https://host, asked at the start for the newest version; empty: nobody is")
set(ONLINE_SERVICE_ADDRESS "" CACHE STRING "Of accounts and store, https://host/plenar-marketplace; empty: there is none")
set(ORDER_PASSWORD "" CACHE STRING "With which the store enciphers orders; without it they are refused")
set(VIDEO_SITE_HOST "www.youtube.com" CACHE STRING "Whose embedded films may present shared designs")
set(SERVER_PASSWORD_KEY "7C4E1D9B60A5E" CACHE STRING "With the salt, enciphers the stored password of the local network's server")
set(SERVER_PASSWORD_SALT "3D7A5C1E" CACHE STRING "See SERVER_PASSWORD_KEY")
set(PACKAGE_KEY "5E90B7C2D41F8" CACHE STRING "With the salt, seals content packages: who exchanges them must have the same")
set(PACKAGE_SALT "A16F03D9" CACHE STRING "See PACKAGE_KEY")

set_source_files_properties(src/foundation/settings/stored_passwords.cpp PROPERTIES COMPILE_DEFINITIONS
  "SERVER_PASSWORD_KEY=\"${SERVER_PASSWORD_KEY}\";SERVER_PASSWORD_SALT=\"${SERVER_PASSWORD_SALT}\"")
foreach(name MAKER_WEB_ADDRESS BRAND_WEB_ADDRESS FORUM_WEB_ADDRESS UPDATE_FEED_HOST)
  set_property(SOURCE src/app/application.cpp src/ui/main_window/updates.cpp src/ui/main_window/commands/file_menu.cpp
    src/ui/main_window/commands/help_menu.cpp src/ui/main_window/web_addresses.cpp
    APPEND PROPERTY COMPILE_DEFINITIONS "${name}=L\"${${name}}\"")
endforeach()
set_source_files_properties(src/formats/native/digi_file.cpp PROPERTIES COMPILE_DEFINITIONS
  "PACKAGE_KEY=\"${PACKAGE_KEY}\";PACKAGE_SALT=\"${PACKAGE_SALT}\"")
foreach(name UPDATE_SERVER_ADDRESS ONLINE_SERVICE_ADDRESS ORDER_PASSWORD VIDEO_SITE_HOST)
  set_property(SOURCE src/library/online/online_service.cpp APPEND PROPERTY COMPILE_DEFINITIONS "${name}=L\"${${name}}\"")
endforeach()
