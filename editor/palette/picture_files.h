#pragma once

#include <string>

#include "core/picture/load_picture.h"
#include "core/picture/palette.h"

struct VN_PictureRGBA;

// Picture files of all formats that the image library knows. Names say the format: "leaf.png"

std::string vn_askPicturePath(const char *start, const char *title, bool writes); // "": cancelled
int vn_askImage(const std::string &path); // of a file with several, from 0: the user chooses. -1: cancelled
// As a file with a palette has it, at 8 bits a channel. False: it has none
bool vn_loadIndexedPicture(const std::string &path, int image, vn_IndexedPicture *picture,
                           vn_Palette *palette);
bool vn_canSave(const std::string &path); // else the user is told that no format is named
bool vn_savePicture(const std::string &path, const VN_PictureRGBA &picture);
bool vn_saveIndexedPicture(const std::string &path, const vn_IndexedPicture &picture,
                           const vn_Palette &palette);

// Files of palettes alone are texts, .pal, or pictures without pixels in a format that numbers its colours, .dgt
bool vn_loadPalette(const std::string &path, int image, vn_Palette *palette);
bool vn_savePalette(const std::string &path, const vn_Palette &palette);

// "walk.0007.pic" of a sequence: its name, another number and its format, "walk.12.pic"
std::string vn_framePath(const std::string &path, int frame);
