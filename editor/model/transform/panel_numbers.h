#pragma once

struct __VN_Model;
struct light;
struct VN_Vector;

// Scaling, rotation and translation as the control panel shows them, in the cells 0 to 8 (VN_SuperCell)

void vn_showInPanel(int firstCell, VN_Vector v);

// Of a model, or of its fitting where it has one. show 0: only the answer. Rotations in radians
VN_Vector VN_displayModelScal(__VN_Model *model, int show);
VN_Vector VN_displayModelRot(__VN_Model *model, int show);
VN_Vector VN_displayModelTrans(__VN_Model *model, int show);

// The middle of the tagged points, by the axes that the user chose: a typed place is theirs. There has to be one
VN_Vector vn_middleOfTagged(__VN_Model *model);

void vn_displayLigRot(light *light);
void vn_displayLigTrans(light *light);
void vn_displayLitTrans(light *light); // of its interest

void VN_resetCounter(); // dots in place of the values of what is selected
