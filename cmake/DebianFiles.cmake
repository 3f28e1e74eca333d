# Makes of the installed files what Debian wants, before `cpack` packs them.
set(share ${CPACK_TEMPORARY_DIRECTORY}/usr/share)

# The titles of the commits tell what has changed; each of them is a version.
set(changes ${share}/doc/lumedra/changelog)
execute_process(COMMAND git log --date=format-local:%Y%m%d.%H%M%S
  "--format=lumedra (${CPACK_PACKAGE_VERSION}+%cd) stable; urgency=medium%n%n%w(80,2,4)* %s%w(0)%n%n -- %an <%ae>  %cD%n"
  WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR} OUTPUT_FILE ${changes})
file(GLOB manual_pages ${share}/man/man1/*.1)
execute_process(COMMAND gzip -9n ${changes} ${manual_pages})

execute_process(COMMAND chmod -R u=rwX,go=rX ${CPACK_TEMPORARY_DIRECTORY}/usr) # whatever the umask was
