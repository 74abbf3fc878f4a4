#pragma once

void VN_cusModelMenu(int menuId, int entry);  // runs the effect behind an entry; one function a module
void VN_cusMotionMenu(int menuId, int entry); // also channel drivers and f-curve menus
void VN_cusMatterMenu(int menuId, int entry);
void VN_cusToolsMenu(int menuId, int entry);
void VN_cusActorMenu(int menuId, int entry);

// The Motion module's menus for curves of selected effects; once its menus are read. 0 they aren't there
int VN_cusSetupDynamicMenus();
int VN_cusBuildFcvMenu(int module, int menuId); // fills one; 1: it stays empty

// On the selected icon
void VN_cusFreeze();
void VN_cusActivateEffect(int on); // 0 detaches
void VN_cusEditParameters();
