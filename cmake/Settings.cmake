# What belongs to whoever publishes the program: cmake -D <name>=<value>
set(MAKER_WEB_ADDRESS "www.tessivane.example" CACHE STRING "Where users find new versions")
set(SERVER_PASSWORD_KEY "7C4E1D9B60A5E" CACHE STRING "With the salt, enciphers the stored password of the local network's server")
set(SERVER_PASSWORD_SALT "3D7A5C1E" CACHE STRING "See SERVER_PASSWORD_KEY")
set(PACKAGE_KEY "5E90B7C2D41F8" CACHE STRING "With the salt, seals content packages: who exchanges them must have the same")
set(PACKAGE_SALT "A16F03D9" CACHE STRING "See PACKAGE_KEY")

set_source_files_properties(src/foundation/settings/stored_passwords.cpp PROPERTIES COMPILE_DEFINITIONS
  "SERVER_PASSWORD_KEY=\"${SERVER_PASSWORD_KEY}\";SERVER_PASSWORD_SALT=\"${SERVER_PASSWORD_SALT}\"")
set_source_files_properties(src/app/application.cpp PROPERTIES COMPILE_DEFINITIONS
  "MAKER_WEB_ADDRESS=L\"${MAKER_WEB_ADDRESS}\"")
set_source_files_properties(src/formats/native/digi_file.cpp PROPERTIES COMPILE_DEFINITIONS
  "PACKAGE_KEY=\"${PACKAGE_KEY}\";PACKAGE_SALT=\"${PACKAGE_SALT}\"")
