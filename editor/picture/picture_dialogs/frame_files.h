#pragma once

#include <string>

#include "core/picture/picture_fields.h"

struct __VN_Dialog;

// Functions shared by the dialogs for pictures and sequences

// Lets the user choose a picture. Returns its path without ".pic", or "" if the user cancels.
std::string vn_askForPicture(const char *start, const char *prompt);

std::string vn_sequenceName(const std::string &path); // "shots/walk" for "shots/walk.12.1.pic"
std::string vn_pictureName(const std::string &path);  // "shots/walk.12.1" for it

// Returns the last frame of the picture's sequence before a gap, or 0 if it isn't part of a sequence. With `step`, the
// frames can be further apart, and *step is set to their distance.
int vn_lastFrame(const std::string &path, int *step = nullptr);

// Returns the choice in a popup menu with "Full frame", "Field pair, 2 first" and "Field pair, 1 first".
vn_FrameFiles vn_frameFilesChosen(__VN_Dialog *dialog, int item);
