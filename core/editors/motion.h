#pragma once

struct VN_Event;
struct __VN_GrafNode;
struct __VN_Model;

// The Motion module, where the scene is animated: its modes, its constraint commands, and what its menus show.

// runs the module; *event: the one that ended it; 1 left, 0 cleaned up
int VN_motionClient(VN_Event **event);
int VN_scnGetMode();                     // 0 none
void VN_scnmodStatus();                  // help of the mode
void VN_motionRefreshMulti();            // panel buttons; handed to VN_setSingleSelection and its like
void VN_motionDirectionFlagSet(int on);  // as VN_actorDirectionFlagSet
void VN_setInterpDot(__VN_Model *model); // check marks of shape and cluster interpolation; null clears
extern char *VN_sceneFile;               // owned name of the scene that was loaded last, or null
void VN_sceneFileReset();                // forgets it

// The f-curve modes, as the Actor and Tools modules have them (ui/canvas.h)
void VN_motSetEditFcvMode();
void VN_motSetCutPasteKeyMode();
void VN_motSetEditKeyMode();
void VN_motSetSlopeManagementMode();
void VN_motSetInterpManagementMode();
void VN_motSetSetKeyMode();
void VN_motSetEditTagMode();

void vn_tellConstrained(); // names the selected ones, which the next one constrains: of a chain it may be the root

// the node picked becomes the reference for all selected ones
void VN_motionSelectConstraint(VN_Event *event, int relation);

// The user picks two or three models; the caller's mode always ends after it.
void VN_motionSelect2PntsConstr(VN_Event *event, int unused);
void VN_motionSelect3PntsConstr(VN_Event *event, int unused);
int VN_motionRelaxConstraint(); // 1 several on one item: let the user pick; takes nothing
void VN_flashObject(__VN_GrafNode *node, int unused); // up to a second
void VN_channelMenuInit();                     // check marks of menus 6512, 6519 from the channel setup
void VN_channelMenuSet(int menuId, int entry); // a click on one of them
