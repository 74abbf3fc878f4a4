#pragma once

// Custom effects in the menus

// Run the effect behind an entry, each in the menus of its module
void VN_cusModelMenu(int menuId, int entry);
void VN_cusMotionMenu(int menuId, int entry); // also channel drivers and f-curve menus
void VN_cusMatterMenu(int menuId, int entry);
void VN_cusToolsMenu(int menuId, int entry);
void VN_cusActorMenu(int menuId, int entry);

// The Motion module's menus for curves of selected effects; once its menus are read. 0 they aren't there
int VN_cusSetupDynamicMenus();
int VN_cusBuildFcvMenu(int module, int menuId); // fills one; 1: it stays empty
bool vn_cusCurveMenu(int menuId, int entry);    // a choice in them; false: it was in another one

// ---- On the selected icon

void VN_cusEditParameters();
void VN_cusActivateEffect(int on); // 0 detaches
void VN_cusFreeze();
