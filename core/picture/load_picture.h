#pragma once

#include <memory>
#include <string>

#include "core/picture/image.h"

struct VN_PictureRGBA;

// Reads picture files of all formats that the image library knows

struct vn_CloseImage {
    void operator()(VN_ImageFile *file) const
    {
        file->close();
        delete file;
    }
};
using vn_ImageFilePtr = std::unique_ptr<VN_ImageFile, vn_CloseImage>;

// The file, with its header read. image: number of the image in the file, from 0. Null: it can't be read
vn_ImageFilePtr vn_openImage(const std::string &path, int image = 0);
VN_PictureRGBA *vn_loadPicture(const std::string &path, int image = 0); // a new picture, or null

// A message for a file of unknown format. listsKnown: lists all known formats, for which the status line has no room
std::string VN_whyUnknownPicture(const std::string &path, bool listsKnown = true);
