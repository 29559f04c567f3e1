# Settings for `cpack`, which makes a Debian package with the same files that `cmake --install` installs.
file(STRINGS ${PROJECT_SOURCE_DIR}/src/tables/Services.h host REGEX "siteHost =")
string(REGEX REPLACE ".*\"(.*)\".*" "\\1" host "${host}")

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME wrenamp)
set(CPACK_PACKAGE_CONTACT "The developers of WrenAmp <wrenamp@${host}>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "guitar amplifier that plays neural captures")
set(CPACK_DEBIAN_PACKAGE_DESCRIPTION
"WrenAmp plays an electric guitar live, through neural captures of real
amplifiers, effects and a speaker cabinet. It also has a tuner.

Amplifiers and cabinets are included. You can add device packs, single
captures (.nam, .vodo) and impulse responses.")
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_HOMEPAGE https://${host})
set(CPACK_DEBIAN_PACKAGE_SECTION sound)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
# JUCE loads these libraries at run time.
set(CPACK_DEBIAN_PACKAGE_DEPENDS "libx11-6, libxext6, libxcursor1, libxinerama1, libxrandr2")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "fonts-dejavu-core, libjack-jackd2-0 | pipewire-jack, xdg-utils")
include(CPack)

# Our licence, and the licences of all libraries and fonts that are built into the program.
file(READ resources/package/copyright licences)
foreach(part
        "The font Michroma:${PROJECT_SOURCE_DIR}/resources/fonts/Michroma-OFL.txt"
        "The font Science Gothic:${PROJECT_SOURCE_DIR}/resources/fonts/ScienceGothic-OFL.txt"
        "The JUCE framework:/usr/share/doc/juce-modules-source/copyright"
        "Eigen:/usr/share/doc/libeigen3-dev/copyright"
        "JSON for Modern C++:/usr/share/doc/nlohmann-json3-dev/copyright")
    string(REGEX MATCH "^(.*):(.*)$" part "${part}")
    if(EXISTS ${CMAKE_MATCH_2})
        file(READ ${CMAKE_MATCH_2} licence)
        string(APPEND licences "\n\n==== ${CMAKE_MATCH_1} ====\n\n${licence}")
    endif()
endforeach()
file(WRITE ${PROJECT_BINARY_DIR}/doc/copyright "${licences}")

file(STRINGS resources/package/changelog newest LIMIT_COUNT 1)
if(NOT newest MATCHES "\\(${PROJECT_VERSION}\\)")
    message(FATAL_ERROR "resources/package/changelog does not say what is new in ${PROJECT_VERSION}.")
endif()
configure_file(resources/package/changelog doc/changelog @ONLY)
configure_file(resources/package/WrenAmp.1 doc/WrenAmp.1 COPYONLY)
execute_process(COMMAND gzip -9nf changelog WrenAmp.1 WORKING_DIRECTORY ${PROJECT_BINARY_DIR}/doc COMMAND_ERROR_IS_FATAL ANY)
install(FILES ${PROJECT_BINARY_DIR}/doc/copyright ${PROJECT_BINARY_DIR}/doc/changelog.gz DESTINATION share/doc/wrenamp)
install(FILES ${PROJECT_BINARY_DIR}/doc/WrenAmp.1.gz DESTINATION share/man/man1)
