# cmake --install: the program looks for its folders beside itself, so all of it goes to one folder, with a link in bin.
set(program_folder lib/orvelle)
set(desktop ${CMAKE_SOURCE_DIR}/resources/desktop)

install(TARGETS orvelle web_view DESTINATION ${program_folder})
install(DIRECTORY ${CMAKE_SOURCE_DIR}/resources/folders/ DESTINATION ${program_folder})
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Lang DESTINATION ${program_folder} FILES_MATCHING PATTERN *.dll)
foreach(folder Library Patterns Mats Fonts)
  install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${folder} DESTINATION ${program_folder})
endforeach()
if(TARGET dwg_to_dxf)
  install(TARGETS dwg_to_dxf DESTINATION ${program_folder}/dwg)
  install(FILES ${dwg_files} DESTINATION ${program_folder}/dwg)
endif()

file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/install)
file(CREATE_LINK ../${program_folder}/orvelle ${CMAKE_BINARY_DIR}/install/orvelle SYMBOLIC)
install(FILES ${CMAKE_BINARY_DIR}/install/orvelle DESTINATION bin)

install(FILES ${desktop}/orvelle.desktop DESTINATION share/applications)
install(FILES ${desktop}/orvelle.xml DESTINATION share/mime/packages)
install(FILES ${CMAKE_SOURCE_DIR}/resources/icons/128-program.svg RENAME orvelle.svg
  DESTINATION share/icons/hicolor/scalable/apps)

# udev reads rules under /usr and /usr/local. The number must be below 73, where access is given.
add_executable(udev_rules tools/udev_rules/main.cpp)
target_link_libraries(udev_rules PRIVATE common_options devices)
set(rules ${CMAKE_BINARY_DIR}/install/70-orvelle.rules)
add_custom_command(OUTPUT ${rules} COMMAND udev_rules > ${rules} DEPENDS udev_rules)
add_custom_target(usb_rules DEPENDS ${rules})
add_dependencies(orvelle usb_rules)
install(FILES ${rules} DESTINATION lib/udev/rules.d)

# Desktops find the entry and the types through these caches. A package's own scripts renew them.
install(CODE "
  if(NOT DEFINED ENV{DESTDIR})
    set(data \"\${CMAKE_INSTALL_PREFIX}/share\")
    execute_process(COMMAND update-mime-database \"\${data}/mime\" OUTPUT_QUIET ERROR_QUIET)
    execute_process(COMMAND update-desktop-database \"\${data}/applications\" OUTPUT_QUIET ERROR_QUIET)
  endif()")
