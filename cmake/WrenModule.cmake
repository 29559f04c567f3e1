# Precompiles headers for a target. Each source still includes all headers that it uses.
function(wren_precompile_headers target)
    target_precompile_headers(${target} PRIVATE ${ARGN})
    # ccache reads this short file for every source file. Otherwise it would read the precompiled header of 300 MB.
    file(GENERATE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum
        CONTENT "${ARGN} ${JUCE_VERSION} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_BUILD_TYPE} ${WREN_SANITIZE}\n")
endfunction()

# Defines a library with the sources of a folder in src/.
#
#   wren_module(capture SOURCES ... USES nam dsp library [LINKS Some::Package] [OPTIMISED] [LIGHT])
#
# The library is called wren_capture. A subfolder can be a module too: panel/amp becomes the library wren_panel_amp.
# USES must name exactly those modules whose headers the folder includes. The test includes_of_<name> checks this.
# LINKS names other libraries.
# OPTIMISED modules are also optimised in debug builds, which would otherwise be too slow to play in real time.
# LIGHT modules do not use JUCE's precompiled headers. They include so little of JUCE that this is faster.
#
# Eight source files are compiled together, because parsing the headers takes longer than compiling most source files.
# Names in unnamed namespaces must therefore be unique within a folder. CMake compiles a source file separately if it
# has its own compile options.
function(wren_module name)
    cmake_parse_arguments(ARG "OPTIMISED;LIGHT" "" "SOURCES;USES;LINKS" ${ARGN})
    string(REPLACE "/" "_" target wren_${name})

    if(ARG_SOURCES)
        add_library(${target} STATIC ${ARG_SOURCES})
        set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 8)
        set(scope PUBLIC)
        target_link_libraries(${target} PRIVATE wren_warnings)
        if(ARG_OPTIMISED)
            target_compile_options(${target} PRIVATE $<$<CONFIG:Debug>:-O2>)
        endif()
        # GCC accepts a precompiled header only if the optimisation level is the same.
        if(framework IN_LIST ARG_USES AND NOT ARG_LIGHT AND NOT (ARG_OPTIMISED AND CMAKE_BUILD_TYPE STREQUAL Debug))
            target_precompile_headers(${target} REUSE_FROM wren_headers)
        endif()
    else()
        add_library(${target} INTERFACE)
        set(scope INTERFACE)
    endif()

    target_include_directories(${target} ${scope} ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${target} ${scope} ${ARG_LINKS})
    foreach(used IN LISTS ARG_USES)
        string(REPLACE "/" "_" used wren_${used})
        if(NOT TARGET ${used})
            message(FATAL_ERROR "${name} uses ${used}. CMakeLists.txt must add that module before ${name}.")
        endif()
        target_link_libraries(${target} ${scope} ${used})
    endforeach()

    add_test(NAME includes_of_${name}
        WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}
        COMMAND ${PROJECT_SOURCE_DIR}/cmake/check-includes.sh ${name} ${ARG_USES})
endfunction()

# Adds source files of the current folder to wrenamp-tests or wrenamp-bench, which contain the tests and benchmarks of
# all modules.
function(wren_add_to program)
    cmake_parse_arguments(ARG "" "" "SOURCES;USES;LINKS" ${ARGN})
    target_sources(${program} PRIVATE ${ARG_SOURCES})
    # Eight source files are compiled together here too, but never files of two folders. After adding a test, only the
    # tests of its folder are compiled again.
    set_target_properties(${program} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
    file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    string(MAKE_C_IDENTIFIER ${folder} folder)
    set(index 0)
    foreach(source IN LISTS ARG_SOURCES)
        math(EXPR batch "${index} / 8")
        math(EXPR index "${index} + 1")
        set_source_files_properties(${source} TARGET_DIRECTORY ${program} PROPERTIES UNITY_GROUP ${folder}_${batch})
    endforeach()
    list(TRANSFORM ARG_USES REPLACE "/" "_")
    list(TRANSFORM ARG_USES PREPEND wren_)
    target_link_libraries(${program} PRIVATE ${ARG_USES} ${ARG_LINKS})
endfunction()

# Adds the tests of one module to wrenamp-tests.
function(wren_tests)
    wren_add_to(wrenamp-tests ${ARGN})
endfunction()

# Adds the benchmarks of one module to wrenamp-bench.
function(wren_bench)
    wren_add_to(wrenamp-bench ${ARGN})
endfunction()

# JUCE's recommended warnings without -Wfloat-equal, because exact comparisons show whether a value has changed.
get_target_property(warnings juce::juce_recommended_warning_flags INTERFACE_COMPILE_OPTIONS)
list(REMOVE_ITEM warnings -Wfloat-equal)
add_library(wren_warnings INTERFACE)
target_compile_options(wren_warnings INTERFACE ${warnings})
