#pragma once

#include <stdint.h>
#include <stdio.h>
#include <vector>

#include "core/picture/picture.h"

// Files can end in a small picture of their content, the icon: at most 75 x 75 pixels, for lists of files. Code that
// reads the file itself never sees it. Rendered pictures get their icon with the first frame, others when they are
// first listed.
//
// The pictures that these functions return are new: free the planes or pixels, and the record. Null: there is no icon

int64_t VN_fileIconExists(FILE *file);                    // start of the icon, or -1; moves the file position
int VN_fileIconWrite(const char *path, VN_Picture *icon); // replaces an existing icon; 0: failed
VN_Picture *VN_fileIconRead(const char *path);

// ---- Icons of pictures

VN_Picture *VN_pictReadAsIcon(const char *path); // makes an icon of a picture file, without changing the file
int VN_addIconToPic(const char *path);           // makes an icon and adds it; 0: failed, with a message
VN_PictureRGBA *VN_iconLoadFromPicRGBA(VN_PictureRGBA *picture); // MAKES an icon of this picture

// ---- Icons of any file: its own icon, which is added to picture files that have none, else the icon for its type

VN_PictureRGBA *VN_getVantIcon(const char *path);
VN_PictureRGBA *VN_dbFileIconGet(const char *path);    // without icons for types, and without messages
VN_PictureRGBA *VN_dbChapterIconGet(const char *name); // a picture from the resource directory

// Makes an icon from the rows of a picture, which are added from the top down
class vn_IconMaker
{
  public:
    // Uses only the header of the picture. countsFromBelow: chooses the rows that VN_iconLoadFromPicRGBA would choose
    explicit vn_IconMaker(const VN_Picture &header, bool countsFromBelow = false);
    vn_IconMaker(const vn_IconMaker &) = delete;
    vn_IconMaker &operator=(const vn_IconMaker &) = delete;

    bool isDone() const { return next == icon.height; }
    // A null channel counts as 0
    void addRow(const uint8_t *red, const uint8_t *green, const uint8_t *blue, const uint8_t *alpha);

    VN_Picture icon; // its planes are freed with the maker

  private:
    int sourceRow(int row) const;

    const int width, height; // of the picture
    const bool countsFromBelow;
    int next = 0, nbSeen = 0; // rows done in the icon, and rows seen of the picture
    std::vector<uint8_t> planes;
};

// An icon as drawn in a list of files
struct VN_DbIcon {
    int32_t x, y, width, height;
    uint32_t *pixels; // bottom row first, shared by copies; null: no icon
};
