#pragma once

struct VN_RGBA;

// Colour models: red, green, blue; hue, lightness, saturation; hue, saturation, value. Each component is between 0 and
// 1.

enum vn_ColourModel { VN_COLOUR_RGB, VN_COLOUR_HLS, VN_COLOUR_HSV };

void VN_colorConvert(VN_RGBA colour, int fromModel, VN_RGBA *out, int toModel); // doesn't change out->alpha
