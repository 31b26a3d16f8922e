# The resource compiler, and what it makes.
file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/rescomp/*.cpp)
add_executable(rescomp ${sources})
target_link_libraries(rescomp PRIVATE common_options platform)
set(run_rescomp env LSAN_OPTIONS=detect_leaks=0 $<TARGET_FILE:rescomp>)

# resource_names(<folder>)
# The names that code uses, as headers: "resources/icons.h", "resources/dialogs/effects.h" for dialogs/effects.txt, ...
function(resource_names folder)
  set(names ${CMAKE_BINARY_DIR}/names)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*)
  list(FILTER files EXCLUDE REGEX "/(lang|folders|desktop|library)/")
  set(headers icons cursors pictures menus accelerators)
  file(GLOB texts CONFIGURE_DEPENDS RELATIVE ${folder} ${folder}/dialogs/*.txt ${folder}/strings/*.txt)
  list(REMOVE_ITEM texts strings/names.txt) # found by their words
  string(REPLACE .txt "" texts "${texts}")
  list(APPEND headers ${texts})
  list(TRANSFORM headers PREPEND ${names}/resources/)
  list(TRANSFORM headers APPEND .h)
  add_custom_command(OUTPUT ${names}/written BYPRODUCTS ${headers}
    COMMAND ${run_rescomp} names ${folder} ${names}/resources
    COMMAND ${CMAKE_COMMAND} -E touch ${names}/written DEPENDS ${files} rescomp VERBATIM)
  add_custom_target(write_resource_names DEPENDS ${names}/written)
  add_library(resource_names INTERFACE)
  target_include_directories(resource_names INTERFACE ${names})
  add_dependencies(resource_names write_resource_names)
endfunction()

# resource_module(<name> <folder>)
# The folder's texts and drawings as a library: a program that links it brings them along.
function(resource_module name folder)
  set(work ${CMAKE_BINARY_DIR}/resources/${name})
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*)
  list(FILTER files EXCLUDE REGEX "/(lang|folders|desktop)/")
  add_custom_command(OUTPUT ${work}/program_resources.o
    COMMAND ${run_rescomp} module ${folder} ${work}/program_resources ${work}/drawn
    COMMAND ${CMAKE_LINKER} -r -b binary -z noexecstack -o program_resources.o program_resources
    WORKING_DIRECTORY ${work} DEPENDS ${files} rescomp VERBATIM)
  file(MAKE_DIRECTORY ${work})
  add_custom_target(${name}_module DEPENDS ${work}/program_resources.o)
  add_library(${name} INTERFACE)
  target_link_libraries(${name} INTERFACE ${work}/program_resources.o)
  add_dependencies(${name} ${name}_module)
endfunction()

# language_modules(<folder>)
# One file for each language, where the program looks for them.
function(language_modules folder)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*.txt)
  list(FILTER files EXCLUDE REGEX "/(lang|folders|resources/library)/")
  file(GLOB languages CONFIGURE_DEPENDS ${folder}/lang/*.txt)
  foreach(texts IN LISTS languages)
    get_filename_component(language ${texts} NAME_WE)
    string(TOUPPER ${language} language)
    string(REPLACE "-" "_" language ${language}) # as in foundation/language.cpp
    set(module ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Lang/VORN5_${language}.dll)
    add_custom_command(OUTPUT ${module} COMMAND ${run_rescomp} language ${folder} ${texts} ${module}
      DEPENDS ${files} ${texts} rescomp VERBATIM)
    list(APPEND modules ${module})
  endforeach()
  add_custom_target(languages ALL DEPENDS ${modules})
endfunction()

# program_folders(<folder>)
# What lies in it is copied beside the program.
function(program_folders folder)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${folder} ${folder}/*)
  foreach(file IN LISTS files)
    configure_file("${folder}/${file}" "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${file}" COPYONLY)
  endforeach()
endfunction()

# program_font()
# The font by which dialogs are measured goes beside the program, for computers that don't have it.
function(program_font)
  set(packages liberation2 liberation) # the newer one's licence is the more liberal
  list(TRANSFORM packages PREPEND /usr/share/fonts/truetype/ OUTPUT_VARIABLE folders)
  find_path(own_font LiberationSans-Regular.ttf PATHS ${folders} NO_DEFAULT_PATH REQUIRED)
  get_filename_component(package ${own_font} NAME)
  foreach(face Regular Bold Italic BoldItalic)
    file(COPY ${own_font}/LiberationSans-${face}.ttf DESTINATION ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Fonts)
  endforeach()
  configure_file(/usr/share/doc/fonts-${package}/copyright ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Fonts/LICENSE COPYONLY)
endfunction()
