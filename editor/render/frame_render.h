#pragma once

struct __VN_Dialog;

// One frame on the screen, in the dialog's panel or (null) a window
void vn_frameRender(int allVisible, __VN_Dialog *dialog);
