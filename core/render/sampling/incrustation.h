#pragma once

// Draws the text of VN_incrust into the output row, if the current line crosses it
void vn_drawTextIntoRow(int count);
