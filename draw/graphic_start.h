#pragma once

// Call once before anything is drawn: defines line styles, patterns and cursors, and the colours of VN_colorInit.
//
//     styles     1 dashes, 2 dots
//     patterns   1 and 4 checkerboard, 2 and 3 halftones, 5 diagonals
//     cursors    0 arrow, 1 to 4 corner marks (top left, bottom right, bottom left, top right), 5 hourglass, 6 to 11 turning
//                disc, 12 large arrow, 13 learn mode
void VN_graphicInit();
