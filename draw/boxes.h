#pragma once

// Filled, with both corners, which come in any order. The drawing layer's own ones leave out the right column and the top row
void VN_sboxfi(int x1, int y1, int x2, int y2);
