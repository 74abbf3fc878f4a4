#pragma once

#include <stdint.h>
#include <stdio.h>
#include <vector>

#include "core/picture/picture.h"

// Files end in a small picture of themselves, their icon: at most 75 x 75 pixels, for lists of files. Whoever reads the
// file doesn't meet it. Rendered pictures get theirs with the first frame, others when they are first looked at.
//
// Pictures that these functions give are new: free the planes or pixels, and the record. Null: there is none

int64_t VN_fileIconExists(FILE *file);                    // where it begins, -1 none; moves the file position
int VN_fileIconWrite(const char *path, VN_Picture *icon); // takes the place of an older one; 0 failed
VN_Picture *VN_fileIconRead(const char *path);

// ---- Of pictures

VN_Picture *VN_pictReadAsIcon(const char *path); // of a picture file, which stays as it is
int VN_addIconToPic(const char *path);           // writes it into the file; 0 failed, with a message
VN_PictureRGBA *VN_iconLoadFromPicRGBA(VN_PictureRGBA *picture);

// ---- Of any file: its own, which picture files get here, else one for its kind

VN_PictureRGBA *VN_getVantIcon(const char *path);
VN_PictureRGBA *VN_dbFileIconGet(const char *path);    // without the kinds, and without messages
VN_PictureRGBA *VN_dbChapterIconGet(const char *name); // a picture of the resource directory

// Makes an icon while the rows of a picture come by, from the top
class vn_IconMaker
{
  public:
    // Of the picture only the header counts. countsFromBelow: rows are chosen as in packed pictures
    explicit vn_IconMaker(const VN_Picture &header, bool countsFromBelow = false);
    vn_IconMaker(const vn_IconMaker &) = delete;
    vn_IconMaker &operator=(const vn_IconMaker &) = delete;

    bool isDone() const { return next == icon.height; }
    void addRow(const uint8_t *red, const uint8_t *green, const uint8_t *blue,
                const uint8_t *alpha); // null: 0

    VN_Picture icon; // its planes go with the maker

  private:
    int sourceRow(int row) const;

    const int width, height; // of the picture
    const bool countsFromBelow;
    int next = 0, nbSeen = 0; // rows of the icon, and of the picture
    std::vector<uint8_t> planes;
};

// An icon in a list of files, as it is drawn
struct VN_DbIcon {
    int32_t x, y, width, height;
    uint32_t *pixels; // bottom row first, shared by copies; null: there is none
};
