#pragma once

// Whether the scene has unsaved work: a save would write something else than its files contain.

void vn_noteAllSaved();    // the scene is as it was loaded, or empty
void vn_noteSave();        // a save has written all changes
void vn_noteUnsavedWork(); // there is unsaved work, whatever a comparison would say
bool vn_hasUnsavedWork();
