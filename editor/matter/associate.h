#pragma once

struct VN_Event;

// The user picks a material or texture in a view for the selection. operation: VN_PickOperation of pick_command.h
void vn_materialDialAssociate(VN_Event *event, int operation);
int vn_texture2DDialAssociate(VN_Event *event, int operation); // 1: none was picked
int vn_texture3DDialAssociate(VN_Event *event, int operation); // returns 0
