#pragma once

#include "editor/paint/session.h"

struct VN_Event;

// The dialog of the paint tool: its loop, the modes that held keys turn on, and what its items show.
//
// After each click the whole dialog is drawn again, with the picture and the model in it. So commands only change the
// session; what goes on while a button is held draws by itself.

// element: of the painted model; null: pictures alone. It begins with that of the texture, or else the model's current
// one. True: closed with OK, and the clips are saved
bool vn_paintDialog(__VN_Elem *element, __VN_LclMap *texture);
bool vn_paintDialogRun(); // its loop, for the session that has begun

void vn_paintPictureViewEvent(const VN_Event &event); // a press in the picture view
void vn_paint3DViewEvent(const VN_Event &event);
void vn_paintFastColourPick(int button); // goes through the colours as the pointer does, from their middle
void vn_paintGhostItems();               // greys out what can't be done now, and checks what is on

// What the mouse buttons do now; nothing while tool and modifier keys are those of the last time, unless it is forced
void vn_paintShowToolHelp(bool isForced);
void vn_paintChooseTool(vn_PaintTool tool);
void vn_paintFunctionKeys();
void vn_paintCheckSupra(); // enters or leaves the mode of a held key

// The list of clips, in the place of the picture
void vn_paintClipListShow();
void vn_paintShowPicture(); // of the chosen one
void vn_paintClipListRefresh();
void vn_paintClipListDraw();
void vn_paintClipListClick(bool isDouble);

// Files of pictures
void vn_paintPictureSave();
void vn_paintPictureLoad(); // becomes a clip
