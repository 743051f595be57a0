# What the desktop wants of an application, and `cmake --install`.
include(GNUInstallDirs)

set(desktop ${CMAKE_CURRENT_LIST_DIR})
file(COPY ${desktop}/icons DESTINATION ${CMAKE_BINARY_DIR})     # for a program started where it was built

install(TARGETS canvora RUNTIME)
# Not below share: in ~/.local that is the folder of the user's own files, which have the same names.
install(DIRECTORY ${CMAKE_BINARY_DIR}/resources/ DESTINATION lib/canvora)
install(FILES ${desktop}/canvora.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
install(FILES ${desktop}/canvora.xml DESTINATION ${CMAKE_INSTALL_DATADIR}/mime/packages)
install(FILES ${desktop}/canvora.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
foreach(size 16 32 48 128)
    install(FILES ${desktop}/icons/${size}.png RENAME canvora.png
            DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/${size}x${size}/apps)
endforeach()
install(DIRECTORY ${CMAKE_SOURCE_DIR}/docs/licenses DESTINATION ${CMAKE_INSTALL_DOCDIR})

# A package does this itself for the system it is installed on.
install(CODE [[
    if("$ENV{DESTDIR}" STREQUAL "")
        # The desktop's search path may lack the folder, as it does with a ~/.local/bin that is new.
        set(installed ${CMAKE_INSTALL_PREFIX}/bin/canvora)
        set(entry ${CMAKE_INSTALL_PREFIX}/share/applications/canvora.desktop)
        if(installed MATCHES "^/[A-Za-z0-9/._+-]+$")      # others would need quotes, which not every desktop reads
            file(READ ${entry} text)
            string(REPLACE "Exec=canvora" "Exec=${installed}" text "${text}")
            file(WRITE ${entry} "${text}")
        endif()
        foreach(command "update-mime-database;mime" "update-desktop-database;applications")
            list(POP_FRONT command program folder)
            find_program(${program} ${program})
            if(${program})
                execute_process(COMMAND ${${program}} "${CMAKE_INSTALL_PREFIX}/share/${folder}" OUTPUT_QUIET ERROR_QUIET)
            endif()
        endforeach()
    endif()
]])
