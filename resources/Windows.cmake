# Packs the images, themes and texts of the client's windows into Qt's resources. The images are drawn as SVG; the
# build makes the other formats from them.

find_program(RSVG_CONVERT rsvg-convert REQUIRED)
find_program(ICOTOOL icotool REQUIRED)
find_program(LRELEASE lrelease HINTS /usr/lib/qt5/bin REQUIRED)

set(images ${CMAKE_CURRENT_SOURCE_DIR}/images)
set(made ${CMAKE_CURRENT_BINARY_DIR}/windows)
file(MAKE_DIRECTORY ${made}/chat ${made}/files)

# bundle(FOLDER NAME FILE): the file is found as :/FOLDER/NAME.
set(bundled_files)
set(bundle_description "<RCC>")
macro(bundle folder name file)
  list(APPEND bundled_files ${file})
  string(APPEND bundle_description
         "<qresource prefix=\"/${folder}\"><file alias=\"${name}\">${file}</file></qresource>\n")
endmacro()

macro(dark drawing)
  add_custom_command(OUTPUT ${made}/${drawing}-dark.svg
                     COMMAND sed -f ${images}/dark.sed ${images}/${drawing}.svg > ${made}/${drawing}-dark.svg
                     DEPENDS ${images}/${drawing}.svg ${images}/dark.sed VERBATIM)
endmacro()

macro(png drawing height output)
  add_custom_command(OUTPUT ${made}/${output}.png
                     COMMAND ${RSVG_CONVERT} -h ${height} ${drawing}.svg -o ${made}/${output}.png
                     DEPENDS ${drawing}.svg VERBATIM)
endmacro()

macro(icon drawing output)
  png(${images}/${drawing} 256 ${output}-256)
  set(sizes)
  foreach(size 16 24 32 48 64)
    png(${images}/${drawing} ${size} ${output}-${size})
    list(APPEND sizes ${made}/${output}-${size}.png)
  endforeach()
  add_custom_command(OUTPUT ${made}/${output}.ico
                     COMMAND ${ICOTOOL} --create --output=${made}/${output}.ico --raw=${made}/${output}-256.png ${sizes}
                     DEPENDS ${made}/${output}-256.png ${sizes} VERBATIM)
  bundle(qtPlatform ${output}.ico ${made}/${output}.ico)
endmacro()

foreach(drawing chat/sendfile chat/sendmessage chat/pause chat/resume chat/exit Alert Tick CrossFail Question
                files/back files/forward files/up files/newfolder files/list files/details files/folder files/file
                files/computer)
  dark(${drawing})
  bundle(qtPlatform ${drawing}.svg ${images}/${drawing}.svg)
  bundle(qtPlatform ${drawing}-dark.svg ${made}/${drawing}-dark.svg)
endforeach()
foreach(drawing avatars/agentAvatar avatars/customerAvatar tarrow)
  bundle(qtPlatform ${drawing}.svg ${images}/${drawing}.svg)
endforeach()
# Four times the size at which a window shows them, for the sharpest screens.
foreach(drawing veyra solvane)
  dark(${drawing})
  png(${images}/${drawing} 168 ${drawing})
  png(${made}/${drawing}-dark 168 ${drawing}-dark)
  bundle(qtPlatform ${drawing}.png ${made}/${drawing}.png)
  bundle(qtPlatform ${drawing}-dark.png ${made}/${drawing}-dark.png)
endforeach()
foreach(drawing vdklogo solvanelogo)
  png(${images}/${drawing} 256 ${drawing})
  bundle(qtPlatform ${drawing}.png ${made}/${drawing}.png)
endforeach()
# On a sharper screen, Qt takes the second file by itself.
png(${images}/ProgressBarBackground 15 ProgressBarBackground)
png(${images}/ProgressBarBackground 30 ProgressBarBackground@2x)
bundle(qtPlatform ProgressBarBackground.png ${made}/ProgressBarBackground.png)
bundle(qtPlatform ProgressBarBackground@2x.png ${made}/ProgressBarBackground@2x.png)
icon(vdklogo vdkicon)
icon(solvanelogo solvaneicon)
icon(tarrow tarrowicon)

foreach(theme light dark)
  bundle(themes ${theme}.json ${CMAKE_CURRENT_SOURCE_DIR}/themes/${theme}.json)
endforeach()

# The client's texts, and Qt's own for its message boxes and file dialogs, which are English without a catalogue.
set(messages ${CMAKE_CURRENT_SOURCE_DIR}/messages)
set(translations ${CMAKE_CURRENT_SOURCE_DIR}/translations)
foreach(language en de es fr it hu pt_BR)
  string(TOLOWER ${language} file)
  string(REPLACE _ - file ${file})
  set(catalogue ${made}/strings_${language})
  add_custom_command(
    OUTPUT ${catalogue}.qm
    COMMAND python3 ${translations}/make-catalogue.py ${translations}/texts.txt ${messages}/en.txt
            ${messages}/${file}.txt ${catalogue}.ts
    COMMAND ${LRELEASE} -silent ${catalogue}.ts -qm ${catalogue}.qm
    DEPENDS ${translations}/make-catalogue.py ${translations}/texts.txt ${messages}/en.txt ${messages}/${file}.txt
    VERBATIM)
  bundle(localization strings_${language}.qm ${catalogue}.qm)
  if(NOT language STREQUAL en)
    find_file(qt_texts_${language} qtbase_${language}.qm PATHS /usr/share/qt5/translations REQUIRED NO_DEFAULT_PATH)
    bundle(localization qtbase_${language}.qm ${qt_texts_${language}})
  endif()
endforeach()

file(CONFIGURE OUTPUT ${made}/windows.qrc CONTENT "${bundle_description}</RCC>\n" @ONLY)
# The first format has no times of files in it, so that every checkout gets the same.
add_custom_command(OUTPUT ${made}/Windows.cpp
                   COMMAND Qt5::rcc --format-version 1 --name windows --output ${made}/Windows.cpp ${made}/windows.qrc
                   DEPENDS ${bundled_files} ${made}/windows.qrc
                   COMMENT "Packing what the windows show" VERBATIM)
add_library(window-resources STATIC ${made}/Windows.cpp)
target_link_libraries(window-resources PRIVATE Qt5::Core)
set_target_properties(window-resources PROPERTIES AUTOMOC OFF)
