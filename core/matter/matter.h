#pragma once

#include <stdint.h>

enum VN_SelectOper : int32_t;
struct VN_Event;
struct VN_RGBA;

// Constants used all over: radians = degrees x 0.0174532925, degrees = radians x 57.29577951308232,
// texel scale 0.003922, equality tolerance 0.0001
// Colour models everywhere: 0 RGB, 1 HLS, 2 HSV, all parts 0..1
extern int32_t vn_prevRenderer; // = 1 built-in, 2 tracer
extern int32_t VN_mtrMod;       // others ask VN_mtrGetMode
void VN_matterInit();     // start-up: default light, render control, burn-in text, arena
void VN_matterFadeInit(); // depth fading of VN_defaultControl back to its defaults

// event loop of the module; 0 after LEAVE or CLEAN, the event left in *event
int VN_matterClient(VN_Event **event);
int VN_mtrGetMode(); // 0 = no command under way
void VN_mtrstatus(); // shows the mode's prompts

// The modes of the f-curve gadgets
void VN_matSetCutPasteKeyMode();      // 1000
void VN_matSetEditKeyMode();          // 1001
void VN_matSetSlopeManagementMode();  // 1002
void VN_matSetInterpManagementMode(); // 1003
void VN_matSetSetKeyMode();           // 1004
void VN_matSetEditFcvMode();          // 1005
void VN_matSetEditTagMode();          // 1006

// picks NODES: left button a node, middle a branch, right a tree
void VN_ptsSelect(VN_Event *event, VN_SelectOper oper);

// 0 RGB, 1 HLS, 2 HSV; leaves out->alpha
void VN_colorConvert(VN_RGBA colour, int fromModel, VN_RGBA *out, int toModel);
VN_RGBA VN_dialogPalettes(VN_RGBA colour, int model); // modal; the same colour after Cancel
