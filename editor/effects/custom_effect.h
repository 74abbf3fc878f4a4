#pragma once

struct __VN_CustomStatus;
struct _vn_ChnDrv;
struct custom_command_list_struct;
struct custom_effect_list_struct;

// Menus and commands of custom effects

// Runs a loaded effect: the user picks objects and, with dialog 1, sets the values. update 1: an instance is evaluated.
// driver: for channel drivers, else null. Returns 1, 0 with a warning, or a negative number on failure
int VN_cusEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                 int dialog, _vn_ChnDrv *driver);

// Runs one command. *changed becomes 1 if the scene must be redrawn
int VN_cusCmd(__VN_CustomStatus *module, custom_effect_list_struct *effect,
              custom_command_list_struct *command, float time, int update, int *changed, _vn_ChnDrv *driver);

// Opens the dialog of an effect, and returns what vn_cusDialogHandle does. edit true: of an instance or a driver
int vn_cusShowDialog(custom_effect_list_struct *effect, bool edit);

// Run the effect of a menu entry, for the menus of each module
void VN_cusModelMenu(int menuId, int entry);
void VN_cusMotionMenu(int menuId, int entry); // also channel drivers and f-curve menus
void VN_cusMatterMenu(int menuId, int entry);
void VN_cusToolsMenu(int menuId, int entry);
void VN_cusActorMenu(int menuId, int entry);

// Adds the menus for curves of selected effects to the Motion module. Returns 0 if the module's menus weren't read yet
int VN_cusSetupDynamicMenus();
int VN_cusBuildFcvMenu(int module, int menuId); // fills one of these menus; returns 1 if it stays empty
bool vn_cusRunCurveMenu(int menuId, int entry); // runs an entry; false: it is in another menu

// ---- Commands on the selected icon

void VN_cusEditParameters();
void VN_cusActivateEffect(int on); // 0: detaches the effect
void VN_cusFreeze();
