#pragma once

// Numbers of the line styles, patterns and cursors that VN_graphicInit defines. 0 is a filled area among patterns,
// and the arrow among cursors; VN_CURSOR_BUSY is in core/dialog/on_screen.h
enum : int { VN_STYLE_SOLID, VN_STYLE_DASHED, VN_STYLE_DOTTED };
enum : int {
    VN_PATTERN_CHECKED = 1,
    VN_PATTERN_DENSE,
    VN_PATTERN_HALFTONE,
    VN_PATTERN_CHECKED2, // looks like VN_PATTERN_CHECKED
    VN_PATTERN_DIAGONAL
};
enum : int {
    VN_CURSOR_TOP_LEFT = 1, // corners, for dragging a rectangle
    VN_CURSOR_BOTTOM_RIGHT,
    VN_CURSOR_BOTTOM_LEFT,
    VN_CURSOR_TOP_RIGHT,
    VN_CURSOR_DISC = 6, // six pictures of a turning disc
    VN_CURSOR_LARGE = 12,
    VN_CURSOR_LEARN // while the program learns keys
};

// Call once before anything is drawn: defines the styles, patterns and cursors, and the colours of VN_colorInit.
void VN_graphicInit();
