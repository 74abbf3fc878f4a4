#pragma once

#include "editor/paint/session.h"

// Saves parts of a picture for undo. Each function saves what is about to change, in the open step of an undo list (see
// core/picture/undo_list.h).

void vn_paintStartRemember(VN_UndoList &list);
void vn_paintStopRemember(VN_UndoList &list); // drops the step if it is empty

// ---- The current clip's picture, in the open step of its history. With colour indexes, these are saved

// Saves the cells of 16 x 16 pixels that the area touches, each once in a step
void vn_undoAreaSave(const vn_PaintArea &area);
void vn_undoClipChangeSave(); // saves size, crop and colour mode, with the pictures
