#pragma once

#include "core/games/paint/session.h"

struct VN_Event;

// The dialog of the paint tool: its loop, the modes that held keys turn on, and what its items show.

bool vn_paintDialog(__VN_Elem *element,
                    __VN_LclMap *texture); // true: closed with OK, and the clips are saved

void vn_paintPictureViewEvent(const VN_Event &event); // a press in the picture view
void vn_paint3DViewEvent(const VN_Event &event);
void vn_paintGhostItems(); // greys out what can't be done now, and checks what is on
void vn_paintShowToolHelp(bool isForced);
void vn_paintFunctionKeys();
void vn_paintCheckSupra(); // enters or leaves the mode of a held key

// The list of clips
void vn_paintClipListRefresh();
vn_PaintClip *vn_paintClipListSelected(); // null: none
void vn_paintShowPicture();
