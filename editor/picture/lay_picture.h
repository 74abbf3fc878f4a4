#pragma once

#include <stdint.h>

struct VN_Picture;

// A picture is laid into another one, the frame, pixel by pixel. The frame has all four planes; a layer without alpha covers it

enum vn_LayerMode : int32_t {
    VN_LAYER_COPY,            // takes the place of what lies below
    VN_LAYER_OVER,            // by its alpha, with which its colours are multiplied already, as renders do it
    VN_LAYER_MIX,             // factor of it, the rest of what lies below
    VN_LAYER_LIGHTER,         // of each channel the lighter one
    VN_LAYER_INVERSE_LIGHTER, // the negative of that, where the layer isn't empty
    VN_LAYER_OVER_WIDE,       // OVER, but its depths are as wide and high as the frame
    VN_LAYER_GLOW,            // factor of it is added. As a layer of a composite: OVER, then vn_layGlow
    VN_LAYER_BRIGHTER,        // whole pixels, where it has at least as much light
    VN_LAYER_DIFFERENCE,
    VN_LAYER_OVER_PLAIN // OVER, but its colours aren't multiplied by its alpha
};

// The layer's lower left corner comes to x, y, counted from that of the frame. Depths are the nearer the greater; those of the
// frame change where the layer is in front. Null: the layer is
void vn_layPicture(const VN_Picture &frame, const VN_Picture &layer, int x, int y, vn_LayerMode mode,
                   float factor, float *depths = nullptr, const float *layerDepths = nullptr);

// What is brighter beside a layer that lies in the frame shines over its edges, up to radius pixels far
void vn_layGlow(const VN_Picture &frame, const VN_Picture &layer, int x, int y, int radius, float factor);

// By mode; OVER is OVER_PLAIN. Both have an alpha. Returns 0
int compositePicture(VN_Picture *frame, VN_Picture *layer, short x, short y, short mode, float factor);

// factor of it, the rest of the other one, which has the same size: else the user is told
void fadePicture(VN_Picture *picture, VN_Picture *other, float factor);
