# What belongs to whoever publishes the program: cmake -D <name>=<value>
set(MAKER_WEB_ADDRESS "www.tessivane.example" CACHE STRING "Where users find new versions")
set(SERVER_PASSWORD_KEY "7C4E1D9B60A5E" CACHE STRING "With the salt, enciphers the stored password of the local network's server")
set(SERVER_PASSWORD_SALT "3D7A5C1E" CACHE STRING "See SERVER_PASSWORD_KEY")

set_source_files_properties(src/foundation/stored_passwords.cpp PROPERTIES COMPILE_DEFINITIONS
  "SERVER_PASSWORD_KEY=\"${SERVER_PASSWORD_KEY}\";SERVER_PASSWORD_SALT=\"${SERVER_PASSWORD_SALT}\"")
set_source_files_properties(src/app/application.cpp PROPERTIES COMPILE_DEFINITIONS
  "MAKER_WEB_ADDRESS=L\"${MAKER_WEB_ADDRESS}\"")
