#pragma once

// Dialogs for fog, fading and ambient light. They edit VN_defaultControl.

void vn_dialogFading();
void vn_dialogFog();
void vn_dialogAmbiance();

int VN_depGetColMode(); // vn_ColourModel in which they show colours
