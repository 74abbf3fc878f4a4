#pragma once

// Dialogs for what lies between the camera and the scene. They edit VN_defaultControl.

void vn_dialogFading();
void vn_dialogFog();
void vn_dialogAmbiance();

int VN_depGetColMode(); // how they show colours: vn_ColourModel
