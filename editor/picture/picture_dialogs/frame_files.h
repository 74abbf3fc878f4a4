#pragma once

#include <string>

#include "core/picture/picture_fields.h"

struct __VN_Dialog;

// What dialogs about pictures and sequences of them share.

// The user chooses one, which is told without ".pic"; "": cancelled
std::string vn_askForPicture(const char *start, const char *prompt);

std::string vn_sequenceName(const std::string &path); // "shots/walk" of "shots/walk.12.1.pic"
std::string vn_pictureName(const std::string &path);  // "shots/walk.12.1" of it

// Of the sequence that the picture belongs to, without a gap; 0: it is none. With a step, frames may lie as far apart as the
// next two, which it then tells
int vn_lastFrame(const std::string &path, int *step = nullptr);

// Of the popup menu with "Full frame", "Field pair, 2 first" and "Field pair, 1 first"
vn_FrameFiles vn_frameFilesChosen(__VN_Dialog *dialog, int item);
