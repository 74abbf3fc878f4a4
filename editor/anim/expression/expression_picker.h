#pragma once

#include <string>
#include <vector>

struct __VN_Elem;

// Names for a formula that the user chooses from lists: of an element, or of a parameter of the element that stands before
// the cursor

struct vn_ExpPicked {
    std::string text;              // to be inserted; "" nothing was chosen
    const char *message = nullptr; // why nothing could be
};

vn_ExpPicked vn_expPickElement(const std::string &before);

// custom: of the effect whose icon it is. isTarget: what another expression drives can't be chosen
vn_ExpPicked vn_expPickParameter(const std::string &before, bool custom, bool isTarget);

// All that can be chosen there: what can be animated of the element, and at the end the values of an icon's effect
std::vector<std::string> vn_expParametersOf(__VN_Elem *elem, int chapter);
