# Makes of the installed files what Debian wants, before `cpack` packs them.
set(share ${CPACK_TEMPORARY_DIRECTORY}/usr/share)

# The titles of the commits tell what has changed, and since when.
set(changes ${share}/doc/lumedra/changelog)
execute_process(COMMAND git -c safe.directory=* log --date=format-local:%Y-%m-%d "--format=%w(80,2,4)* %cd: %s"
  WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR} OUTPUT_VARIABLE titles)
file(WRITE ${changes} "lumedra (${CPACK_DEBIAN_PACKAGE_VERSION}) stable; urgency=medium\n\n${titles}\n"
  " -- ${CPACK_DEBIAN_PACKAGE_MAINTAINER}  ${CPACK_PACKAGE_DATE}\n")
file(GLOB manual_pages ${share}/man/man1/*.1)
execute_process(COMMAND gzip -9n ${changes} ${manual_pages})

execute_process(COMMAND chmod -R u=rwX,go=rX ${CPACK_TEMPORARY_DIRECTORY}/usr) # whatever the umask was
