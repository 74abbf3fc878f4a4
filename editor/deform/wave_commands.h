#pragma once

// Commands on the selected wave, or on one that the user picks

void VN_waveCreateItem();
void VN_waveEditItem();
void VN_waveAttachItem(int branch); // to a model that the user picks; branch 1: with all its descendants
void VN_waveDetachItem();
void VN_waveChangeProfile();
void VN_waveFreeze(); // the model keeps its deformed shape
