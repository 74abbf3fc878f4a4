#pragma once

// Initialization of materials, lights and render settings when the process starts.

void VN_matterInit();     // default light, render settings, font of the text burnt into pictures, arena
void VN_matterFadeInit(); // resets the depth fading of VN_defaultControl to its defaults
