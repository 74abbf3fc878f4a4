#pragma once

#include <stdint.h>
#include <string>
#include <vector>

#include "core/picture/picture_fields.h"
#include "editor/picture/lay_picture.h"

// Combines pictures and sequences, laid over each other, into a picture or a sequence

struct vn_Layer {
    struct State {
        float factor = 0.5f; // for MIX and GLOW
        int x = 0, y = 0;    // lower left corner; renders of a sub-region use the position in their file
    };
    std::string name; // of the picture, or of its sequence
    int first = -1;   // frame of the sequence in the first picture made; below 0: a single picture
    vn_FrameFiles files = VN_FRAME_WHOLE;
    vn_LayerMode mode = VN_LAYER_OVER;
    int radius = 0;   // for GLOW
    State start, end; // in the first and the last picture made; interpolated in between
};

struct vn_Composite {
    std::string name;
    bool isSequence = false; // NAME.first, first + step ... last
    int first = 1, last = 1, step = 1;
    int repeat = 1; // pictures made from each frame
    int width = 0, height = 0;
    float ratio = 1; // width / height of a pixel
    uint8_t background[3] = {};
    bool keepsAlpha = true;
    // Orders the layers by depth at each pixel. Each layer needs a file with its depths, NAME.Zpic, as renders write
    // it; the result gets one, too.
    bool hasDepths = false;
    vn_FrameFiles files = VN_FRAME_WHOLE;
    bool isShown = false;
    std::vector<vn_Layer> layers; // the lowest first
};

bool vn_canComposite(const vn_Composite &job);                       // if false, tells the user why
std::vector<std::string> vn_compositeFiles(const vn_Composite &job); // existing files that it would replace
bool vn_compositePictures(const vn_Composite &job); // if false, not all were made, and the user is told why
