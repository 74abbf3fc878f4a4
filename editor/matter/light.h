#pragma once

struct __VN_Dialog;
struct __VN_GrafNode;
struct light;
struct VN_Event;

// Lights and the user

void VN_createLightDialog();
void VN_editLightDialog(__VN_GrafNode *node); // null = the light selected last
int VN_lightGetColMode();                     // how these show colours: vn_ColourModel

// ---- Place and time of a sun, which moves it. location 0: the time alone

void VN_displaySunPositionDialog(light *sun, int location);
int vn_askSunPosition(light *sun, int location);        // 0 it was cancelled
void VN_sunPutTime(__VN_Dialog *dialog, light *sun); // time fields

// ---- Selective lights, which only some models take

// Picks these models in the views. The mode starts with the selected light: 0 with a message when there is none, or it isn't
// selective. Each pick then takes a model, a branch (middle button) or a named selection into the light's set or out of it; 0
// the mode can't go on
int VN_setSelSelection();
int VN_selectiveLightHandler(VN_Event *event);

// A click on a selective light: 1 adds the selected models, else removes them
void VN_selLightHandler(VN_Event *event, int mode);
