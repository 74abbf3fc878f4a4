#pragma once

struct VN_Event;

// the user picks a material for the selection: VN_PickOperation of pick_command.h
void vn_materialDialAssociate(VN_Event *event, int operation);
