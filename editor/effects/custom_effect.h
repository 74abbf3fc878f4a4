#pragma once

// Menus and commands of custom effects

// Run the effect of a menu entry, for the menus of each module
void VN_cusModelMenu(int menuId, int entry);
void VN_cusMotionMenu(int menuId, int entry); // also channel drivers and f-curve menus
void VN_cusMatterMenu(int menuId, int entry);
void VN_cusToolsMenu(int menuId, int entry);
void VN_cusActorMenu(int menuId, int entry);

// Adds the menus for curves of selected effects to the Motion module. Returns 0 if the module's menus weren't read yet
int VN_cusSetupDynamicMenus();
int VN_cusBuildFcvMenu(int module, int menuId); // fills one of these menus; returns 1 if it stays empty
bool vn_cusCurveMenu(int menuId, int entry);    // runs an entry; false: it is in another menu

// ---- Commands on the selected icon

void VN_cusEditParameters();
void VN_cusActivateEffect(int on); // 0: detaches the effect
void VN_cusFreeze();
