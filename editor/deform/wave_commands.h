#pragma once

// Waves: the selected one, or one that the user picks

void VN_waveCreateItem();
void VN_waveEditItem();
void VN_waveAttachItem(int branch); // to a model that the user picks; branch 1: with all below it
void VN_waveDetachItem();
void VN_waveChangeProfile();
void VN_waveFreeze(); // the model keeps its shape
