#pragma once

#include <string>
#include <vector>

#include "core/channel/channel.h"

struct __VN_Dialog;

// Functions shared by the dialogs of this folder

std::string vn_chnFirstWord(__VN_Dialog *dialog, int item); // of a text field, as names have no blanks
void vn_chnShowNumber(__VN_Dialog *dialog, int item, float value, const char *format);
std::string vn_chnDriverRow(const _vn_Chns &setup, int index); // state, type, name, mode and machine

// Opens the dialog for the connections of an object; node null: for those between channels. first: index of the
// connection that is selected; -1: any
void vn_chnEditConnections(__VN_GrafNode *node, int first = -1);
std::vector<std::string> vn_chnParameters(__VN_GrafNode *node); // of an object, as formulas name them

struct vn_TakeName {
    std::string directory, name;
    int number;
};
vn_TakeName vn_takeNameOfPath(const std::string &path); // path: of all takes, a take, or a file in it
