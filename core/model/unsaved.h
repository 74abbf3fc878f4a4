#pragma once

// Whether there is work that no file holds yet: a save would write something else than the scene's files say.

void vn_noteAllSaved();    // as the current scene is now, it was loaded, or is empty
void vn_noteSave();        // all of it that had to be written was written
void vn_noteUnsavedWork(); // whatever it is compared with
bool vn_hasUnsavedWork();
