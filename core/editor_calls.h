#pragma once

#include <initializer_list>

// What the core calls of the editor. Programs without one link core/no_editor.cpp in its place.

// A question or notice: the buttons come first in each of these dialogs, then the lines, of which the last may be typed.
// returnCancels: Return means the button that changes nothing. The pressed button from 0, -1 not shown
int vn_ask(int dialog, std::initializer_list<const char *> buttons, std::initializer_list<const char *> lines,
           bool returnCancels = false);

int vn_askProjection(); // VN_T2D_, from which a mesh gets the coordinates of its texture; 0 none

// ---- While a picture is rendered

void vn_tellOverPicture(const char *text, int seconds);
bool vn_userStops(int useStatusLine); // asks, there or over the picture

void vn_showEvaluated(int nodes); // VN_REFRESH_ALL, or 0 for the selection: the scene is at its frame

int vn_wantsToInterrupt(); // the user, a drawing of the scene that takes long
