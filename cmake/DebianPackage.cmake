# What `cpack` reads each time it makes the Debian package.
set(project ${CMAKE_CURRENT_LIST_DIR}/..)

# What is committed later has a higher version. The sources may belong to another user.
set(ENV{TZ} UTC)
execute_process(COMMAND git -c safe.directory=* log -1 --date=format-local:%Y%m%d.%H%M%S "--format=%cd;%an <%ae>;%cD"
  WORKING_DIRECTORY ${project} OUTPUT_VARIABLE commit OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
list(POP_FRONT commit date CPACK_DEBIAN_PACKAGE_MAINTAINER CPACK_PACKAGE_DATE)
set(CPACK_DEBIAN_PACKAGE_VERSION ${CPACK_PACKAGE_VERSION}+${date})
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
file(GLOB former ${CPACK_PACKAGE_DIRECTORY}/lumedra_*.deb)
if(former)
  file(REMOVE ${former})
endif()

set(CPACK_DEBIAN_PACKAGE_SECTION science)
set(CPACK_DEBIAN_PACKAGE_DESCRIPTION "workstation for reading medical images
It finds studies in DICOM archives and on discs and lays them out over the
monitors to be read, measured, compared and reported.

This is a development version. It is not approved for diagnosis or treatment.")

# The libraries are found in the programs; what else it depends on and recommends is in the list.
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
file(READ ${project}/cmake/debian-packages.txt packages)
foreach(relation depends recommends)
  string(REGEX REPLACE ".*# At run time[^\n]* ${relation} [^\n]*\n([^#]*)\n\n.*" "\\1" names "${packages}")
  string(TOUPPER ${relation} field)
  string(REPLACE "\n" ", " CPACK_DEBIAN_PACKAGE_${field} "${names}")
endforeach()

set(CPACK_STRIP_FILES ON)
set(CPACK_PRE_BUILD_SCRIPTS ${project}/cmake/DebianFiles.cmake)
