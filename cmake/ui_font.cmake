# The interface font goes into the program as a byte array, so that it needs no file at run time.
find_file(VH_UI_FONT Roboto-Medium.ttf
    PATHS /usr/share/fonts/truetype/roboto/unhinted/RobotoTTF
    DOC "the TrueType file of the interface font"
    NO_CMAKE_FIND_ROOT_PATH
    REQUIRED)
set(font_source ${CMAKE_BINARY_DIR}/generated/ui_font.c)
if(${VH_UI_FONT} IS_NEWER_THAN ${font_source} OR NOT VH_UI_FONT STREQUAL VH_UI_FONT_EMBEDDED)
  file(READ ${VH_UI_FONT} font_bytes HEX)
  string(REGEX REPLACE "(..)" "0x\\1," font_bytes "${font_bytes}")
  file(WRITE ${font_source} "const unsigned char vhUiFontFile[] = {${font_bytes}};\n")
  set(VH_UI_FONT_EMBEDDED ${VH_UI_FONT} CACHE INTERNAL "")
endif()
add_library(vh_ui_font STATIC ${font_source})
