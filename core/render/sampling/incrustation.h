#pragma once

// Burns the text of VN_incrust into the output row, when the current line crosses it
void vn_incrustration(int count);
