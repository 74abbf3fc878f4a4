#pragma once

#include <string>
#include <vector>

#include "core/channel/channel.h"

struct __VN_Dialog;

// What the dialogs of this folder share.

std::string vn_chnFirstWord(__VN_Dialog *dialog, int item); // of a text field; names have no blanks
void vn_chnShowNumber(__VN_Dialog *dialog, int item, float value, const char *format);
std::string vn_chnDriverRow(const _vn_Chns &setup, int place); // state, type, name, mode, machine

// The connections of an object, or null: of channels only. first: the place of the one that is selected; -1: any
void vn_chnEditConnections(__VN_GrafNode *node, int first = -1);
std::vector<std::string> vn_chnParameters(__VN_GrafNode *node); // of its object, as formulas name them

struct vn_TakePlace {
    std::string directory, name;
    int number;
};
vn_TakePlace vn_chnTakePlace(const std::string &path); // of takes, of one take or of a file in it
