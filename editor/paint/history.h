#pragma once

#include "editor/paint/session.h"

// What the paint tool can undo of a picture. Each of these keeps what is about to change, in the open step of a list: see
// core/picture/undo_list.h.

void vn_paintStartRemember(VN_UndoList &list);
void vn_paintStopRemember(VN_UndoList &list); // a step in which nothing was kept is none

// ---- The current clip's picture, in the step that is open in its history. With colour indexes these are kept

void vn_undoAreaSave(
    const vn_PaintArea &area); // cells of 16 x 16 pixels that it touches, each once in a step
void vn_undoClipChangeSave();  // size, crop and colour mode, with the pictures
