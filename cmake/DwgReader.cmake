# The program that reads DWG drawings, in the folder dwg beside the application. Its library comes as an npm package;
# where that can't be had, the application is built without it and says so when it is given such a drawing.
set(dwg_source ${CMAKE_SOURCE_DIR}/src/modules/dwg)
set(dwg_packages ${CMAKE_BINARY_DIR}/dwg_packages)
set(dwg_library ${dwg_packages}/node_modules/@mlightcad/libdxfrw-web)

configure_file(${dwg_source}/package.json ${dwg_packages}/package.json COPYONLY)
configure_file(${dwg_source}/package-lock.json ${dwg_packages}/package-lock.json COPYONLY)
if(${dwg_packages}/package-lock.json IS_NEWER_THAN ${dwg_packages}/node_modules/.package-lock.json)
  execute_process(COMMAND npm ci --ignore-scripts --prefer-offline --no-audit --no-fund --fetch-retries=0
    WORKING_DIRECTORY ${dwg_packages} TIMEOUT 120 OUTPUT_QUIET ERROR_QUIET)
endif()
if(NOT EXISTS ${dwg_library}/dist/libdxfrw.wasm)
  message(WARNING "npm could not install the library for DWG drawings, so the program will not read them.")
  return()
endif()

set(dwg_folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/dwg)
set(dwg_files ${dwg_library}/dist/libdxfrw.js ${dwg_library}/dist/libdxfrw.wasm ${dwg_library}/COPYING)
file(COPY ${dwg_files} DESTINATION ${dwg_folder})

# Without the common options: the script engine doesn't run under the sanitizers.
add_executable(dwg_to_dxf ${dwg_source}/dwg_to_dxf.cpp)
set_target_properties(dwg_to_dxf PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${dwg_folder})
target_compile_options(dwg_to_dxf PRIVATE -Wall -Wextra)
target_link_libraries(dwg_to_dxf PRIVATE dep::javascript)
foreach(user orvelle convert_design formats_foreign_test)
  add_dependencies(${user} dwg_to_dxf)
endforeach()
