#pragma once

#include <deque>
#include <functional>
#include <stdint.h>
#include <vector>

// Undo list of the picture tools, made of steps, each a list of records. A record keeps the data that an edit replaced:
// exchanging it with the present data undoes the edit, and exchanging again redoes it. All lists share a limit on
// memory; beyond the limit, a list drops its oldest steps when it records.

struct vn_UndoRecord {
    int64_t size;                   // bytes of data that it keeps
    std::function<void()> exchange; // a lambda that owns the data: [kept = std::move(pixels)]() mutable {...}
    bool isOfIndexes = false;       // keeps palette indexes of a picture; see VN_filterColindUndos
};

// Owned by a tool or a paint clip
struct VN_UndoList {
    std::deque<std::vector<vn_UndoRecord>> steps; // oldest first
    size_t done = 0;                              // steps to undo; later ones can be redone, or one is open
    bool isOpen = false;

    VN_UndoList() = default;
    VN_UndoList(const VN_UndoList &) = delete;
    ~VN_UndoList();
};

// ---- Recording. An edit can be recorded before or after it is made
void VN_startRemember(VN_UndoList *list); // opens a step, and drops all undone steps
void VN_insertUndoNode(VN_UndoList *list, vn_UndoRecord record);
void VN_stopRemember(VN_UndoList *list);  // closes the step; drops it if it is empty
void VN_abortRemember(VN_UndoList *list); // drops the open step without undoing its changes

bool VN_isUndo(const VN_UndoList *list); // whether a step can be undone
bool VN_isRedo(const VN_UndoList *list);
void VN_gamesUndo(VN_UndoList *list);
void VN_gamesRedo(VN_UndoList *list);

void VN_filterColindUndos(VN_UndoList *list); // drops records of palette indexes, when their picture is gone
void VN_undoDisposeList(VN_UndoList *list);   // removes all steps
