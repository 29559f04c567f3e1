# `cpack` makes a Debian package of what `cmake --install` installs.
set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME wrenamp)
set(CPACK_PACKAGE_CONTACT "The developers of WrenAmp")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Guitar amplifier that plays neural captures")
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION sound)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
# The framework opens these when it runs.
set(CPACK_DEBIAN_PACKAGE_DEPENDS "libx11-6, libxext6, libxcursor1, libxinerama1, libxrandr2, libxrender1")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "fonts-dejavu-core, libjack-jackd2-0 | pipewire-jack, xdg-utils")
include(CPack)
