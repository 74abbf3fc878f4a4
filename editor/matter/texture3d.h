#pragma once

struct VN_Event;

// the user picks a texture for the selection: VN_PickOperation of pick_command.h; always 0
int vn_texture3DDialAssociate(VN_Event *event, int operation);
