#pragma once

// Whether there is work that no file holds yet. Every step of the undo history is such work, an undone one as well.

void vn_noteUnsavedWork();
void vn_noteAllSaved(); // the whole scene was saved or loaded, or is gone
bool vn_hasUnsavedWork();
bool vn_commandHasMade(); // objects, by the command that is under way
