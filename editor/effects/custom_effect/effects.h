#pragma once

// A choice in the menus of curves: false, it was in another one
bool vn_cusCurveMenu(int menuId, int entry);
