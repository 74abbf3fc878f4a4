#pragma once

#include "editor/paint/session.h"

struct VN_Event;

// The dialog of the paint tool: its event loop, the modes of held keys, and the state of its items.
//
// After each click the whole dialog is redrawn, including picture and model. So commands only change the session, and
// draw only while a button is held.

// Opens the dialog. element: the painted model; null: only pictures are painted. Starts with the clip of `texture` or,
// without one, of the model's current texture. Returns true if the dialog was closed with OK and the clips are saved.
bool vn_paintDialog(__VN_Elem *element, __VN_LclMap *texture);
bool vn_paintDialogRun(); // event loop of the current session

void vn_paintPictureViewEvent(const VN_Event &event); // for a press in the picture view
void vn_paint3DViewEvent(const VN_Event &event);
void vn_paintFastColourPick(int button); // starts at the centre of the colours and follows the pointer
void vn_paintGhostItems();               // greys out unavailable items and updates check marks

// Shows what the mouse buttons do. Unless isForced, does nothing if tool and modifier keys are the same as at the last
// call.
void vn_paintShowToolHelp(bool isForced);
void vn_paintChooseTool(vn_PaintTool tool);
void vn_paintFunctionKeys();
void vn_paintCheckSupra(); // starts or ends the mode of a held key

// The list of clips, which replaces the picture
void vn_paintClipListShow();
void vn_paintShowPicture(); // shows that of the chosen clip
void vn_paintClipListRefresh();
void vn_paintClipListDraw();
void vn_paintClipListClick(bool isDouble);

// Loading and saving pictures
void vn_paintPictureSave();
void vn_paintPictureLoad(); // makes a clip of it
