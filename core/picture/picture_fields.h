#pragma once

#include <stdint.h>

#include <string>

struct VN_Picture;

// A video frame consists of two fields with alternating lines, which can be stored in separate files.
// VN_pictureField2Full (picture.h) combines them.

// The even field has the top line. Allocates planes for both; if the height is odd, both get the last line. False:
// failed, with a message
bool vn_pictureSplit(const VN_Picture &full, VN_Picture *even, VN_Picture *odd);

// The files of a frame
enum vn_FrameFiles : int32_t {
    VN_FRAME_1_FIRST = 1, // NAME.FRAME.1 and NAME.FRAME.2; the first is the odd field
    VN_FRAME_2_FIRST,     // NAME.FRAME.1 and NAME.FRAME.2; the first is the even field
    VN_FRAME_WHOLE        // NAME.FRAME
};

// Reads a whole frame into new planes. If the second field is missing, lines of the first are used twice. frame below
// 0: the name has no frame number. False: there is no such file; shows no message for that
bool vn_readFrame(const std::string &name, int frame, vn_FrameFiles files, VN_Picture *picture);
bool vn_writeFrame(const std::string &name, vn_FrameFiles files, VN_Picture *picture, const char *comment);
