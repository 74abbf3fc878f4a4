#pragma once

#include <memory>
#include <string>

#include "core/picture/image.h"

struct VN_PictureRGBA;

// Picture files of all formats that the image library knows

struct vn_CloseImage {
    void operator()(VN_ImageFile *file) const
    {
        file->close();
        delete file;
    }
};
using vn_ImageFilePtr = std::unique_ptr<VN_ImageFile, vn_CloseImage>;

// With its header read; of a file with several images that one, from 0. Null: it can't be read
vn_ImageFilePtr vn_openImage(const std::string &path, int image = 0);
VN_PictureRGBA *vn_loadPicture(const std::string &path, int image = 0); // new, or null

// A sentence on a file of no known format. The status area has no room for the known ones
std::string VN_whyUnknownPicture(const std::string &path, bool listsKnown = true);
