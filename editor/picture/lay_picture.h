#pragma once

#include <stdint.h>

struct VN_Picture;

// Lays a picture, the layer, pixel by pixel into another one, the frame. The frame has all four channels. A layer
// without alpha is opaque.

enum vn_LayerMode : int32_t {
    VN_LAYER_COPY,            // replaces what is below
    VN_LAYER_OVER,            // by its alpha; colours are premultiplied, as in renders
    VN_LAYER_MIX,             // blends `factor` of the layer with the rest from below
    VN_LAYER_LIGHTER,         // the lighter value of each channel
    VN_LAYER_INVERSE_LIGHTER, // the negative of LIGHTER, where the layer isn't transparent
    VN_LAYER_OVER_WIDE,       // OVER, but the layer's depths have the size of the frame
    VN_LAYER_GLOW,            // adds `factor` of the layer. In a composite: OVER, then vn_layGlow
    VN_LAYER_BRIGHTER,        // whole pixels, where the layer is at least as bright
    VN_LAYER_DIFFERENCE,
    VN_LAYER_OVER_PLAIN // OVER for colours that aren't premultiplied
};

// x, y: position of the layer's lower left corner in the frame. Greater depths are nearer; the frame's depths are
// updated where the layer is in front. layerDepths null: the layer is in front everywhere.
void vn_layPicture(const VN_Picture &frame, const VN_Picture &layer, int x, int y, vn_LayerMode mode,
                   float factor, float *depths = nullptr, const float *layerDepths = nullptr);

// Makes bright pixels of the frame next to a layer glow over the layer's edges, up to `radius` pixels.
void vn_layGlow(const VN_Picture &frame, const VN_Picture &layer, int x, int y, int radius, float factor);

// Lays the layer into the frame; OVER means OVER_PLAIN. Both pictures need an alpha channel. Always returns 0.
int compositePicture(VN_Picture *frame, VN_Picture *layer, short x, short y, short mode, float factor);

// Blends `factor` of the picture with the rest from the other one. If their sizes differ, tells the user.
void fadePicture(VN_Picture *picture, VN_Picture *other, float factor);
