# Reads headers that many sources include once and for all. Each source still includes what it uses.
function(wren_ready_made target)
    target_precompile_headers(${target} PRIVATE ${ARGN})
    # The compiler cache reads this line in place of 300 MB, for every file.
    file(GENERATE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum
        CONTENT "${ARGN} ${JUCE_VERSION} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_BUILD_TYPE} ${WREN_SANITIZE}\n")
endfunction()

# A folder of src/ as a library.
#
#   wren_module(capture SOURCES ... USES nam dsp library [LINKS Some::Package] [OPTIMISED] [LIGHT])
#
# Rooms of a folder are modules too: panel/amp is the library wren_panel_amp.
# USES names the modules that the folder includes itself, and the test includes_of_<name> refuses one too few or too
# many. Headers take longer to read than most sources of ours, so eight are compiled together, whose private names must
# differ; CMake leaves those alone that have flags of their own.
# OPTIMISED folders are compiled for speed in debug builds too, because sound that is rendered late is not sound.
# LIGHT ones read so little of the framework that its ready-made headers would cost them more time than they save.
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
        # Headers that were read for another kind of code would not do.
        if(framework IN_LIST ARG_USES AND NOT ARG_LIGHT AND NOT (ARG_OPTIMISED AND CMAKE_BUILD_TYPE STREQUAL Debug))
            target_precompile_headers(${target} REUSE_FROM wren_headers)
        endif()
    else()
        add_library(${target} INTERFACE)
        set(scope INTERFACE)
    endif()

    target_include_directories(${target} ${scope} ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${target} ${scope} ${ARG_LINKS})
    foreach(lower IN LISTS ARG_USES)
        string(REPLACE "/" "_" lower wren_${lower})
        if(NOT TARGET ${lower})
            message(FATAL_ERROR "${name} may only use folders that stand above it, and ${lower} does not.")
        endif()
        target_link_libraries(${target} ${scope} ${lower})
    endforeach()

    add_test(NAME includes_of_${name}
        WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}
        COMMAND ${PROJECT_SOURCE_DIR}/cmake/check-includes.sh ${name} ${ARG_USES})
endfunction()

# Sources of the current folder for a program that all modules share.
function(wren_add_to program)
    cmake_parse_arguments(ARG "" "" "SOURCES;USES;LINKS" ${ARGN})
    target_sources(${program} PRIVATE ${ARG_SOURCES})
    # Eight sources at a time here too, and never those of two folders: a new test stirs up its own folder alone.
    set_target_properties(${program} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
    file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    string(MAKE_C_IDENTIFIER ${folder} folder)
    set(place 0)
    foreach(source IN LISTS ARG_SOURCES)
        math(EXPR batch "${place} / 8")
        math(EXPR place "${place} + 1")
        set_source_files_properties(${source} TARGET_DIRECTORY ${program} PROPERTIES UNITY_GROUP ${folder}_${batch})
    endforeach()
    list(TRANSFORM ARG_USES REPLACE "/" "_")
    list(TRANSFORM ARG_USES PREPEND wren_)
    target_link_libraries(${program} PRIVATE ${ARG_USES} ${ARG_LINKS})
endfunction()

# The tests of one module, all linked into the one test binary.
function(wren_tests)
    wren_add_to(wrenamp-tests ${ARGN})
endfunction()

# The measurements of one module, all linked into wrenamp-bench.
function(wren_bench)
    wren_add_to(wrenamp-bench ${ARGN})
endfunction()

# The framework's own flags, but for one: asking whether a number has changed is an exact comparison.
get_target_property(warnings juce::juce_recommended_warning_flags INTERFACE_COMPILE_OPTIONS)
list(REMOVE_ITEM warnings -Wfloat-equal)
add_library(wren_warnings INTERFACE)
target_compile_options(wren_warnings INTERFACE ${warnings})
