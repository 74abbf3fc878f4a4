#pragma once

// Line styles 1 dashes, 2 dots. Patterns 1 and 4 checkerboard, 2, 3 halftones, 5 diagonals. Cursors 0 arrow, 1 to 4
// corner marks (top left, bottom right, bottom left, top right), 5 hourglass, 6 to 11 turning disc, 12 large arrow, 13
// learn mode. Then VN_colorInit
void VN_graphicInit();
