#pragma once

#include <stdint.h>

enum VN_ChannelOperations : int32_t;
struct VN_Event;

// Commands of the channel menu: devices, and what of the scene they move

void VN_channelMenuInit();                     // its check marks, menus 6512 and 6519, from the channel setup
void VN_channelMenuSet(int menuId, int entry); // a click on one of them

// A whole run. blind 1: records without drawing. Without a screen, where nobody could steer it, a run records from the
// current frame to the last one, and ends
void VN_chnFrameInput(VN_ChannelOperations kind, int blind);

// ---- Dialogs

void VN_dialogChnGlobalSetup(); // drivers
void VN_dialogChnItemSetup();   // connections of the selected object
void VN_chnCopySelection(VN_Event *event); // these, from the object picked to the selected ones

int VN_dialogChnSetupGet(int keepDrivers); // loads a setup; 0 none
void VN_dialogChnSetupSave();
void VN_dialogChnReset(int ask); // of the whole setup

void VN_dialogChnTakeRecordSetup();
void VN_dialogChnLoadTakeData();
