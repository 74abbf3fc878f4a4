#pragma once

struct VN_RGBA;

// Colours by red, green and blue; by hue, lightness and saturation; by hue, saturation and value. Each component is between 0
// and 1.

enum vn_ColourModel { VN_COLOUR_RGB, VN_COLOUR_HLS, VN_COLOUR_HSV };

void VN_colorConvert(VN_RGBA colour, int fromModel, VN_RGBA *out, int toModel); // leaves out->alpha
