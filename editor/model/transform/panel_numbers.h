#pragma once

struct __VN_Model;
struct light;
struct VN_Vector;

// Scaling, rotation and translation as the control panel shows them, in the cells 0 to 8 (VN_SuperCell)

void vn_showInPanel(int firstCell, VN_Vector v);

// Return the values of a model or, if it lies on a curve or surface, of its place there. show 1: also display them in
// the panel. Rotations are in radians.
VN_Vector VN_displayModelScal(__VN_Model *model, int show);
VN_Vector VN_displayModelRot(__VN_Model *model, int show);
VN_Vector VN_displayModelTrans(__VN_Model *model, int show);

// Returns the centre of the tagged points along the axes that the user chose. Typed positions refer to it. At least one
// point must be tagged.
VN_Vector vn_middleOfTagged(__VN_Model *model);

void vn_showLightRotation(light *light);
void vn_showLightPosition(light *light);
void vn_showLightInterest(light *light); // position of its interest

void VN_refreshCounter(); // shows the values of the selection. After each command of a module this is done anyway
void VN_resetCounter(); // shows dots in place of the selection's values
