# What `cmake --install` puts where.
set(CMAKE_INSTALL_DOCDIR share/doc/lumedra)
include(GNUInstallDirs)

# All that the program looks for beside itself, and copies to discs as their viewer. What lies in bin starts it there.
set(own_folder libexec/lumedra)
set(own_targets Lumedra Disctor QorLogMgr lumedra-settings)
set_target_properties(${own_targets} PROPERTIES INSTALL_RPATH $ORIGIN)
install(TARGETS ${own_targets} RUNTIME DESTINATION ${own_folder} LIBRARY DESTINATION ${own_folder})
install(PROGRAMS sources/Lumedra/view-images DESTINATION ${own_folder})
install(FILES "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Lumedra Help.pdf" DESTINATION ${own_folder})

add_custom_target(installed DEPENDS ${own_targets}) # what has to be built for it

set(package resources/package)
install(PROGRAMS ${package}/lumedra TYPE BIN)
install(PROGRAMS ${package}/lumedra TYPE BIN RENAME lumedra-settings)
install(FILES ${package}/lumedra.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
install(FILES ${package}/org.lumedra.Workstation.service DESTINATION ${CMAKE_INSTALL_DATADIR}/dbus-1/services)
install(FILES resources/pictures/lumedra.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
install(FILES ${package}/lumedra.1 ${package}/lumedra-settings.1 DESTINATION ${CMAKE_INSTALL_MANDIR}/man1)
install(FILES README.md INFORMATION-SYSTEMS.md ${package}/copyright TYPE DOC)
file(CREATE_LINK "../../../${own_folder}/Lumedra Help.pdf" "${CMAKE_BINARY_DIR}/Lumedra Help.pdf" SYMBOLIC)
install(FILES "${CMAKE_BINARY_DIR}/Lumedra Help.pdf" TYPE DOC)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME lumedra)
set(CPACK_PACKAGE_VERSION ${PROJECT_VERSION})
set(CPACK_PROJECT_CONFIG_FILE ${CMAKE_SOURCE_DIR}/cmake/DebianPackage.cmake)
include(CPack)
