/*
 * Keeps each list as a queue of steps: the first ones, done in number, can be undone, and those
 * after them redone. Undo and redo move that border and let the records swap their data. An open
 * step is the last one, just past the border, until it is closed. Whoever adds or removes records
 * must adjust bytesInUse, or the shared limit drifts.
 */
#include "core/picture/undo_list.h"

#include <algorithm>
#include <ranges>
#include <utility>

static constexpr int64_t room = int64_t(256) << 20; // bytes: 16 pictures of 2048 x 2048 pixels
static int64_t bytesInUse;                          // in all lists together

using Step = std::vector<vn_UndoRecord>;

static void release(const Step &step)
{
    for (const vn_UndoRecord &record : step)
        bytesInUse -= record.size;
}

static void dropOldest(VN_UndoList &list)
{
    release(list.steps.front());
    list.steps.pop_front();
    --list.done;
}

static void dropNewest(VN_UndoList &list)
{
    release(list.steps.back());
    list.steps.pop_back();
}

VN_UndoList::~VN_UndoList()
{
    VN_undoDisposeList(this);
}

// ---- Recording

void VN_startRemember(VN_UndoList *list)
{
    VN_stopRemember(list);
    // Undone steps belong to a state that the new edit replaces, so they can't be redone after it.
    while (list->steps.size() > list->done)
        dropNewest(*list);
    list->steps.emplace_back();
    list->isOpen = true;
}

void VN_insertUndoNode(VN_UndoList *list, vn_UndoRecord record)
{
    if (!list->isOpen)
        VN_startRemember(list);
    bytesInUse += record.size;
    list->steps.back().push_back(std::move(record));
    // Stops at done 0, so the open step stays even if it alone exceeds the limit.
    while (bytesInUse > room && list->done > 0)
        dropOldest(*list);
}

void VN_stopRemember(VN_UndoList *list)
{
    // Without an open step, done must not move to the end, or undone steps would count as
    // undoable.
    if (!std::exchange(list->isOpen, false))
        return;
    if (list->steps.back().empty())
        list->steps.pop_back();
    list->done = list->steps.size();
}

void VN_abortRemember(VN_UndoList *list)
{
    if (std::exchange(list->isOpen, false))
        dropNewest(*list);
}

// ---- Undo

bool VN_isUndo(const VN_UndoList *list)
{
    return list->done > 0;
}

bool VN_isRedo(const VN_UndoList *list)
{
    return !list->isOpen && list->done < list->steps.size();
}

void VN_gamesUndo(VN_UndoList *list)
{
    VN_stopRemember(list);
    // Records of a step may cover the same data, so the last one is swapped first; redo goes
    // forwards.
    if (VN_isUndo(list))
        for (vn_UndoRecord &record : std::views::reverse(list->steps[--list->done]))
            record.exchange();
}

void VN_gamesRedo(VN_UndoList *list)
{
    if (VN_isRedo(list))
        for (vn_UndoRecord &record : list->steps[list->done++])
            record.exchange();
}

void VN_filterColindUndos(VN_UndoList *list)
{
    VN_stopRemember(list);
    size_t kept = 0, done = 0;
    for (size_t i = 0; i < list->steps.size(); ++i) {
        Step &step = list->steps[i];
        std::erase_if(step, [](const vn_UndoRecord &record) {
            if (!record.isOfIndexes)
                return false;
            bytesInUse -= record.size;
            return true;
        });
        if (step.empty())
            continue;
        // With three steps, done 2 and the first one emptied, kept ends at 2 and done at 1.
        done += i < list->done;
        if (kept != i)
            list->steps[kept] = std::move(step);
        ++kept;
    }
    list->steps.resize(kept);
    list->done = done;
}

void VN_undoDisposeList(VN_UndoList *list)
{
    std::ranges::for_each(list->steps, release);
    list->steps.clear();
    list->done = 0;
    list->isOpen = false;
}
