#pragma once

struct VN_RGBA;

// Colour models. In HLS and HSV, the fields red, green and blue of a VN_RGBA hold hue, lightness and saturation, or
// hue, saturation and value. Each component is between 0 and 1.

enum vn_ColourModel { VN_COLOUR_RGB, VN_COLOUR_HLS, VN_COLOUR_HSV };

void VN_colorConvert(VN_RGBA colour, int fromModel, VN_RGBA *out, int toModel); // doesn't change out->alpha
