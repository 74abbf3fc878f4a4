#pragma once

#include <stdint.h>

enum VN_ChannelOperations : int32_t;
struct VN_Event;

// Commands of the channel menu. Channels connect devices with parameters of the scene.

void VN_channelMenuInit();                     // sets the check marks from the channel setup
void VN_channelMenuSet(int menuId, int entry); // handles a click on an entry with a check mark

// Runs the channels until the user ends the run. blind 1: records without drawing. Programs without a screen record
// from the current frame to the last one
void VN_chnFrameInput(VN_ChannelOperations kind, int blind);

// ---- Dialogs

void VN_dialogChnGlobalSetup(); // drivers
void VN_dialogChnItemSetup();   // connections of the selected object
void VN_chnCopySelection(VN_Event *event); // copies connections from the picked object to the selected ones

int VN_dialogChnSetupGet(int keepDrivers); // loads a setup; returns 0 if none was loaded
void VN_dialogChnSetupSave();
void VN_dialogChnReset(int ask); // resets the whole setup; ask 1: asks the user first

void VN_dialogChnTakeRecordSetup();
void VN_dialogChnLoadTakeData();
