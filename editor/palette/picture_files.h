#pragma once

#include <string>

#include "core/picture/load_picture.h"
#include "core/picture/palette.h"

struct VN_PictureRGBA;

// Picture files in all formats that the image library supports. The file name determines the format: "leaf.png"

std::string vn_askPicturePath(const char *start, const char *title, bool writes); // "" if the user cancels
// Returns the number of an image, from 0. If the file has several, the user chooses one; -1: cancelled.
int vn_askImage(const std::string &path);
// Loads a picture with its own palette, at 8 bits a channel. Returns false if the file has no palette.
bool vn_loadIndexedPicture(const std::string &path, int image, vn_IndexedPicture *picture,
                           vn_Palette *palette);
bool vn_canSave(const std::string &path); // if false, tells the user that the name has no known format
bool vn_savePicture(const std::string &path, const VN_PictureRGBA &picture);
bool vn_saveIndexedPicture(const std::string &path, const vn_IndexedPicture &picture,
                           const vn_Palette &palette);

// Palettes are saved alone as text, .pal, or in a picture format with a colour table but without pixels, .dgt.
bool vn_loadPalette(const std::string &path, int image, vn_Palette *palette);
bool vn_savePalette(const std::string &path, const vn_Palette &palette);

// Returns the file of another frame of a sequence, "walk.12.pic" for "walk.0007.pic".
std::string vn_framePath(const std::string &path, int frame);
