#pragma once

// What the start of the process sets up for looks and renders.

void VN_matterInit();     // default light, render control, text that is burnt into pictures, arena
void VN_matterFadeInit(); // depth fading of VN_defaultControl back to its defaults
