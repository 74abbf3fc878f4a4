#pragma once

struct __VN_Model;

// Call it before the points of a skin get the colours of the joints that hold them. The model may not have been a skin
// until now
void vn_envelopeSaveHistoryColours(__VN_Model *skin);
