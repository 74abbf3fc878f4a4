#pragma once

struct VN_RGBA;

VN_RGBA VN_dialogPalettes(VN_RGBA colour, int model); // modal; the same colour after Cancel
