#pragma once

#include <stdint.h>

struct VN_UndoList;
struct vn_undo;

// The undo list of the picture tools: steps of records. A record holds what an edit changed; exchanged with what is
// there now it undoes the edit, and once more it redoes it.

// a record; prev, next: same step
struct vn_undo {
    uint32_t kind;
    int64_t size;
    void *data;
    vn_undo *prevStep, *nextStep, *prev, *next;
};

// zeroed = empty; owned by its tool or paint clip
struct VN_UndoList {
    vn_undo *first, *last, *position;
    uint32_t freedKinds;
};
extern VN_UndoList *VN_undoList;                            // of the active tool
void VN_startRemember(VN_UndoList *list);                   // opens a step, drops undone ones
void VN_undoReserveMemory(VN_UndoList *list, int64_t size); // before each record
void VN_insertUndoNode(VN_UndoList *list, vn_undo *record); // the list owns it
void VN_stopRemember(VN_UndoList *list);                    // closes the step
void VN_abortRemember(VN_UndoList *list);                   // frees the open step
int VN_isUndo(VN_UndoList *list);                           // a step can be undone
int VN_isRedo(VN_UndoList *list);
void VN_gamesUndo(VN_UndoList *list);
void VN_gamesRedo(VN_UndoList *list);
void VN_undoDisposeList(VN_UndoList *list);   // empties it, the record stays
void VN_filterColindUndos(VN_UndoList *list); // drops colour-index copies
