#pragma once

struct __VN_Model;

// Before the points of a skin, which may have been none until now, get the colours of joints that hold them
void vn_envelopeSaveHistoryColours(__VN_Model *skin);
