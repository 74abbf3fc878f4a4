#pragma once

struct VN_RGBA;

VN_RGBA VN_dialogPalettes(VN_RGBA colour, int model); // modal; returns `colour` after Cancel
