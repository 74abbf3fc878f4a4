#pragma once

#include <stdint.h>

#include <string>

struct VN_Picture;

// Frames of video have two fields, whose lines take turns, and which can lie in files of their own. VN_pictureField2Full
// (picture.h) weaves them.

enum vn_PictureField : int16_t { VN_FIELD_NONE, VN_FIELD_ODD, VN_FIELD_EVEN, VN_FIELD_BOTH }; // of VN_Picture

// The even one has the top line. Both get new planes; the last line of an odd height is in both. False: told
bool vn_pictureSplit(const VN_Picture &full, VN_Picture *even, VN_Picture *odd);

// In which files a frame lies
enum vn_FrameFiles : int32_t {
    VN_FRAME_1_FIRST = 1, // NAME.FRAME.1 and NAME.FRAME.2, the first one odd
    VN_FRAME_2_FIRST,     // NAME.FRAME.1 and NAME.FRAME.2, the first one even
    VN_FRAME_WHOLE        // NAME.FRAME
};

// New planes, as a whole frame; a missing second field gets the lines of the first. frame below 0: there is no number. False:
// it isn't there, which nobody is told
bool vn_readFrame(const std::string &name, int frame, vn_FrameFiles files, VN_Picture *picture);
bool vn_writeFrame(const std::string &name, vn_FrameFiles files, VN_Picture *picture, const char *comment);
