# What the desktop wants of an application, and `cmake --install`.
include(GNUInstallDirs)

set(desktop ${CMAKE_CURRENT_LIST_DIR})
file(COPY ${desktop}/icons DESTINATION ${CMAKE_BINARY_DIR})     # for a program started where it was built

install(TARGETS canvora RUNTIME)
install(DIRECTORY ${CMAKE_BINARY_DIR}/resources/ DESTINATION ${CMAKE_INSTALL_DATADIR}/canvora)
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
    if(NOT "$ENV{DESTDIR}")
        foreach(command "update-mime-database;mime" "update-desktop-database;applications")
            list(POP_FRONT command program folder)
            find_program(${program} ${program})
            if(${program})
                execute_process(COMMAND ${${program}} "${CMAKE_INSTALL_PREFIX}/share/${folder}" OUTPUT_QUIET ERROR_QUIET)
            endif()
        endforeach()
    endif()
]])
