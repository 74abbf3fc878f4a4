#pragma once

#include <deque>
#include <functional>
#include <stdint.h>
#include <vector>

// The undo list of the picture tools: steps of records. A record keeps what an edit replaced. Exchanged with what is
// there now it undoes the edit, and once more it redoes it. All lists share one room in memory: where it ends, the oldest
// steps of the list that is written go.

struct vn_UndoRecord {
    int64_t size;                   // bytes that it keeps
    std::function<void()> exchange; // a lambda that owns them: [kept = std::move(pixels)]() mutable { ... }
    bool isOfIndexes = false;       // of a picture in the colours of a palette: goes with it
};

// Owned by its tool or paint clip
struct VN_UndoList {
    std::deque<std::vector<vn_UndoRecord>> steps; // the oldest one first
    size_t done = 0;                              // steps; those behind them are undone, or one is open
    bool isOpen = false;

    VN_UndoList() = default;
    VN_UndoList(const VN_UndoList &) = delete;
    ~VN_UndoList();
};

// ---- Recording, before the edit or after it
void VN_startRemember(VN_UndoList *list); // opens a step, drops undone ones
void VN_insertUndoNode(VN_UndoList *list, vn_UndoRecord record);
void VN_stopRemember(VN_UndoList *list);  // closes the step; an empty one is none
void VN_abortRemember(VN_UndoList *list); // drops the open step; what it changed stays

bool VN_isUndo(const VN_UndoList *list); // a step can be undone
bool VN_isRedo(const VN_UndoList *list);
void VN_gamesUndo(VN_UndoList *list);
void VN_gamesRedo(VN_UndoList *list);

void VN_filterColindUndos(VN_UndoList *list); // drops what is of indexes: their picture is no more
void VN_undoDisposeList(VN_UndoList *list);   // empties it
