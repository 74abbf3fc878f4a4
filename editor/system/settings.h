#pragma once

struct VN_Event;

void VN_menuPreference(VN_Event *event);            // a choice in menu 160
