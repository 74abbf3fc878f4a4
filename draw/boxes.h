#pragma once

// Draws a filled box that includes both corners, which come in any order. The drawing layer's own filled boxes leave
// out the right column and the top row
void VN_sboxfi(int x1, int y1, int x2, int y2);
