#pragma once

// The Motion module, where the scene is animated: its modes, its constraint commands, and what its menus show.

extern char *VN_sceneFile;               // owned name of the scene that was loaded last, or null
void VN_sceneFileReset();                // forgets it
