#pragma once

struct __VN_Dialog;

// Renders the current frame on the screen: in the dialog's panel or, if `dialog` is null, in a window. allVisible 0:
// only what is selected.
void vn_frameRender(int allVisible, __VN_Dialog *dialog = nullptr);
