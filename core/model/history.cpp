// The undo history: a list of steps, the newest last. A step is a record, or several that a command saved between
// VN_historyOpenCluster and VN_historyCloseCluster.

#include "core/model/history.h"

#include <cstdlib>

#include "core/graphic/graflist.h"
#include "core/system/alloc.h"

int32_t VN_historyActive = 0;

namespace
{

struct Steps {
    VN_HistoryRecord *first, *last;
    VN_HistoryRecord *undo, *redo; // those that the next undo and the next redo replay
    int count;
};

Steps steps = {};
int mostSteps = 5;
bool recording = true;
bool groupOpen = false;
VN_HistoryRecord *groupLast = nullptr; // of the open group; null until it has a record

} // namespace

void VN_historySetActive(int on)
{
    recording = on != 0;
}

int VN_historyOpenCluster()
{
    if (groupOpen)
        return 0;

    groupOpen = true;
    groupLast = nullptr;
    return 1;
}

int VN_historyCloseCluster()
{
    const bool wasOpen = groupOpen;
    groupOpen = false;
    groupLast = nullptr;
    return wasOpen;
}

static void freeStep(VN_HistoryRecord *record)
{
    while (record) {
        VN_HistoryRecord *next = record->groupNext;
        if (record->type == VN_HIST_NODE_DELETED)
            VN_grafnodeDispose(&record->gn);
        free(record->data);
        free(record);
        record = next;
    }
}

static void dropLast()
{
    VN_HistoryRecord *step = steps.last;
    steps.last = step->stepPrev;
    (steps.last ? steps.last->stepNext : steps.first) = nullptr;
    --steps.count;
    freeStep(step);
}

static void dropFirst()
{
    VN_HistoryRecord *step = steps.first;
    steps.first = step->stepNext;
    (steps.first ? steps.first->stepPrev : steps.last) = nullptr;
    --steps.count;
    freeStep(step);
}

static void push(VN_HistoryRecord *record)
{
    // What was undone can't be redone after a new change.
    while (steps.last != steps.undo)
        dropLast();

    if (groupOpen && groupLast) {
        groupLast->groupNext = record;
        record->groupPrev = groupLast;
    } else {
        record->stepPrev = steps.last;
        (steps.last ? steps.last->stepNext : steps.first) = record;
        steps.last = record;
        ++steps.count;
    }
    if (groupOpen)
        groupLast = record;

    if (steps.count > mostSteps)
        dropFirst();
    steps.undo = steps.last;
    steps.redo = nullptr;
}

int VN_grafnodeSaveHistoryDelete(__VN_GrafNode *node)
{
    if (!node)
        return 0;

    auto *record =
        recording ? static_cast<VN_HistoryRecord *>(VN_calloc(1, sizeof(VN_HistoryRecord))) : nullptr;
    if (!record) {
        VN_grafnodeDispose(&node);
        return 0;
    }

    record->type = VN_HIST_NODE_DELETED;
    record->gn = node;
    record->object = node->data;
    record->grafType = node->type;
    push(record);
    return 1;
}

void VN_historyDispose()
{
    while (steps.first)
        dropFirst();
    steps = {};
    groupLast = nullptr; // an open group begins anew
}
