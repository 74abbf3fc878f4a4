#pragma once

#include <string>

struct VN_ElemDict;

// What the files of a scene say, as it was loaded or saved last.

struct vn_SavedState {
    // Sections of the setup file that are about the editor, as they stand there. Programs without one only pass them on
    std::string editorSetup;
};

vn_SavedState &vn_savedState(const VN_ElemDict *dict);
void vn_savedStateForget(const VN_ElemDict *dict); // the scene was emptied, or is gone
