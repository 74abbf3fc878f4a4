#pragma once

struct VN_Canvas;

enum : int {
    VN_MENU_DONE,
    VN_MENU_NO_MEMORY,
    VN_MENU_UNKNOWN,
    VN_MENU_NO_ENTRY,
    VN_MENU_NOT_DYNAMIC,
    VN_MENU_NOT_IN_PARENT = 6
};

// Marks that were set before this module had its panel
void vn_menuPutWaitingMarks(VN_Canvas *canvas, int module);
