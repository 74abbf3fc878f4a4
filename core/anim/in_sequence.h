#pragma once

struct VN_UpdList;

// Like VN_updListUpdate, for a time that may not be the next frame. Everything that depends on earlier frames gets the
// state that it has in a normal sequence of frames
void vn_updListUpdateAsInSequence(VN_UpdList *list, float time);
