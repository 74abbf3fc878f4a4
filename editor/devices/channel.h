#pragma once

#include "core/channel/channel.h"

struct VN_Event;

void VN_chnCopySelection(VN_Event *event); // from the object picked to the selected ones

// A whole run. blind 1: records without drawing. Without a screen, where nobody could steer it, a run records from the
// current frame to the last one, and ends
void VN_chnFrameInput(VN_ChannelOperations kind, int blind);

void VN_dialogChnGlobalSetup();
void VN_dialogChnItemSetup();
int VN_dialogChnSetupGet(int keepDrivers); // loads a setup; 0 none
void VN_dialogChnSetupSave();
void VN_dialogChnTakeRecordSetup();
void VN_dialogChnLoadTakeData();
