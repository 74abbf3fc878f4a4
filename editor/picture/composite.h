#pragma once

#include <stdint.h>
#include <string>
#include <vector>

#include "core/picture/picture_fields.h"
#include "editor/picture/lay_picture.h"

// Pictures and sequences laid over each other, into a picture or a sequence

struct vn_Layer {
    struct State {
        float factor = 0.5f; // of MIX and GLOW
        int x = 0, y = 0; // of its lower left corner. Renders of a part of the picture know their own place
    };
    std::string name; // of the picture, or of its sequence
    int first = -1;   // frame of the sequence that is in the first picture made; below 0: it is one picture
    vn_FrameFiles files = VN_FRAME_WHOLE;
    vn_LayerMode mode = VN_LAYER_OVER;
    int radius = 0;   // of GLOW
    State start, end; // in the first and the last picture made; in between it goes evenly
};

struct vn_Composite {
    std::string name;
    bool isSequence = false; // NAME.first, first + step ... last
    int first = 1, last = 1, step = 1;
    int repeat = 1; // pictures made of each frame
    int width = 0, height = 0;
    float ratio = 1; // of a pixel
    uint8_t background[3] = {};
    bool keepsAlpha = true;
    // Nearer ones are in front, whatever their order: each has its depths beside it, NAME.Zpic, as renders write them. So has
    // what is made
    bool hasDepths = false;
    vn_FrameFiles files = VN_FRAME_WHOLE;
    bool isShown = false;
    std::vector<vn_Layer> layers; // the lowest first
};

bool vn_canComposite(const vn_Composite &job);                       // else the user is told why not
std::vector<std::string> vn_compositeFiles(const vn_Composite &job); // that exist, and that it would replace
bool vn_compositePictures(const vn_Composite &job); // false: not all were made, and the user is told why
