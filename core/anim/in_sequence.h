#pragma once

struct VN_UpdList;

// VN_updListUpdate for a time that may not be the next frame: what depends on how it came there looks as in its sequence
void vn_updListUpdateInSequence(VN_UpdList *list, float time);
