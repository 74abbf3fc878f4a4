#pragma once

struct __VN_Dialog;
struct __VN_GrafNode;
struct light;
struct VN_Event;

// Commands and dialogs for lights

void VN_createLightDialog();
void VN_editLightDialog(__VN_GrafNode *node); // null: the light selected last
int VN_lightGetColMode();                     // how these dialogs show colours: vn_ColourModel

// ---- Place and time of a sun, which set its direction. canChangeLocation 0: only the time

void VN_displaySunPositionDialog(light *sun, int canChangeLocation);
bool vn_askSunPosition(light *sun, bool canChangeLocation); // false: cancelled
void VN_sunPutTime(__VN_Dialog *dialog, light *sun); // fills the time fields

// ---- Selective lights, which only light some models

// The mode in which the user picks the models of the selected light. VN_setSelSelection() starts it, and returns 0 with
// a message if no selective light is selected. Each pick then adds or removes a model, a branch (middle button) or a
// named selection. The handler returns 0 if the mode can't continue
int VN_setSelSelection();
int VN_selectiveLightHandler(VN_Event *event);

enum VN_SelectiveLightMode : int { VN_SELECTIVE_ADD = 1, VN_SELECTIVE_REMOVE };

// Handles a click on a selective light: adds or removes the selected models
void VN_selLightHandler(VN_Event *event, int mode);
