# Reads headers that many sources include once and for all. Each source still includes what it uses.
function(wren_ready_made target)
    target_precompile_headers(${target} PRIVATE ${ARGN})
    # The compiler cache reads this line in place of 300 MB, for every file.
    file(GENERATE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum
        CONTENT "${ARGN} ${JUCE_VERSION} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_BUILD_TYPE} ${WREN_SANITIZE}\n")
endfunction()

# Gives a target sources of the current folder. Headers take longer to read than most sources of ours, so a first build
# joins eight sources at a time, whose private names must differ. One that changes later is compiled by itself from then
# on, and those with flags of their own always are.
function(wren_sources target)
    set(first_build ${CMAKE_CURRENT_BINARY_DIR}/${target}.first)
    if(NOT EXISTS ${first_build})
        file(WRITE ${first_build} "${ARGN}")
    endif()
    file(READ ${first_build} joined)

    set(alone ${ARGN})
    set(place 0)
    foreach(source IN LISTS joined)
        math(EXPR batch "${place} / 8")
        math(EXPR place "${place} + 1")
        get_filename_component(path ${source} ABSOLUTE)
        get_source_file_property(options ${source} TARGET_DIRECTORY ${target} COMPILE_OPTIONS)
        get_source_file_property(definitions ${source} TARGET_DIRECTORY ${target} COMPILE_DEFINITIONS)
        if(source IN_LIST alone AND NOT options AND NOT definitions AND NOT ${path} IS_NEWER_THAN ${first_build})
            list(REMOVE_ITEM alone ${source})
            set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${path})
            file(RELATIVE_PATH path ${PROJECT_SOURCE_DIR} ${path})
            string(APPEND batch_${batch} "#include \"${path}\"\n")
        endif()
    endforeach()

    foreach(number RANGE ${batch})
        if(batch_${number})
            set(file ${CMAKE_CURRENT_BINARY_DIR}/${target}-${number}.cpp)
            file(CONFIGURE OUTPUT ${file} CONTENT "${batch_${number}}" @ONLY)
            set_source_files_properties(${file} TARGET_DIRECTORY ${target}
                PROPERTIES INCLUDE_DIRECTORIES ${PROJECT_SOURCE_DIR})
            list(APPEND alone ${file})
        endif()
    endforeach()
    target_sources(${target} PRIVATE ${alone})
endfunction()

# A folder of src/ as a library.
#
#   wren_module(capture SOURCES ... USES nam dsp library [LINKS Some::Package] [OPTIMISED] [LIGHT])
#
# Rooms of a folder are modules too: panel/amp is the library wren_panel_amp.
# USES names the modules that the folder includes itself, and the test includes_of_<name> refuses one too few or too
# many. OPTIMISED folders are compiled for speed in debug builds too, because sound that is rendered late is not sound.
# LIGHT ones read so little of the framework that its ready-made headers would cost them more time than they save.
function(wren_module name)
    cmake_parse_arguments(ARG "OPTIMISED;LIGHT" "" "SOURCES;USES;LINKS" ${ARGN})
    string(REPLACE "/" "_" target wren_${name})

    if(ARG_SOURCES)
        add_library(${target} STATIC)
        wren_sources(${target} ${ARG_SOURCES})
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
        target_link_libraries(${target} ${scope} ${lower})
    endforeach()

    add_test(NAME includes_of_${name}
        WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}
        COMMAND ${PROJECT_SOURCE_DIR}/cmake/check-includes.sh ${name} ${ARG_USES})
endfunction()

# Sources of the current folder for a program that all modules share.
function(wren_add_to program)
    cmake_parse_arguments(ARG "" "" "SOURCES;USES;LINKS" ${ARGN})
    wren_sources(${program} ${ARG_SOURCES})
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
