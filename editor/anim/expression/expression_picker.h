#pragma once

#include <string>
#include <vector>

struct __VN_Elem;

// The user chooses names for a formula from lists: an element, or a parameter of the element whose name ends before the
// cursor.

struct vn_ExpPicked {
    std::string text;              // to be inserted; "": nothing was chosen
    const char *message = nullptr; // why nothing could be chosen
};

vn_ExpPicked vn_expPickElement(const std::string &before);

// custom: a parameter of the custom effect whose icon the element is. isTarget: parameters that other expressions drive
// can't be chosen
vn_ExpPicked vn_expPickParameter(const std::string &before, bool custom, bool isTarget);

// Returns all parameters of the element that can be animated, followed by the values of its effect if it is an icon.
std::vector<std::string> vn_expParametersOf(__VN_Elem *elem, int chapter);
