// The lists of shader instances in dialogs: a line for each instance, and an empty one at the end for adding another

#include <stdlib.h>
#include <string.h>

#include <string>
#include <utility>

#include "core/matter/udf.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/textlist.h"

// Returns a new text: "[X]    glass" for an active instance.
static char *lineOf(__VN_UDF *instance)
{
    const char *name = VN_udfGetName(instance);
    // Internal instances are tested first and get blanks as wide as the marks, so they show no
    // switch even when active.
    std::string line = VN_udfIsInternal(instance) ? "       "
                       : VN_udfIsActive(instance) ? "[X]    "
                                                  : "[ ]    ";
    line += name && *name ? name : "<<no name>>";
    return stringCopy(line.c_str());
}

// Makes room for that many lines and the zero record behind them.
static bool resize(VN_Textlist *list, int count)
{
    // One record more than the lines, for the zero record. The list's pointer changes only on
    // success.
    void *entries = VN_realloc(list->entries, (size_t(count) + 1) * sizeof(__VN_Textnode));
    if (!entries)
        return false;

    list->entries = static_cast<__VN_Textnode *>(entries);
    return true;
}

static bool insert(VN_Textlist *list, int index, char *text, __VN_UDF *instance)
{
    // Takes over the text even when it fails, so callers can pass the result of lineOf or
    // stringCopy unchecked. The instance is only pointed to.
    if (!text || !resize(list, list->count + 1)) {
        free(text);
        return false;
    }

    __VN_Textnode *entry = list->entries + index;
    // Moves the lines from index on. With 3 lines and index 2, one record moves to 3, and the new
    // zero record goes to 4.
    memmove(entry + 1, entry, size_t(list->count - index) * sizeof *entry);
    *entry = {};
    entry->text = text;
    entry->user = instance;
    list->entries[++list->count] = {};
    return true;
}

VN_Textlist *VN_shdlistFill(__VN_UDF **instances, int count)
{
    auto *list = count < 0 ? nullptr : static_cast<VN_Textlist *>(VN_calloc(1, sizeof(VN_Textlist)));
    if (!list)
        return nullptr;

    bool isComplete = true;
    // Null entries get no line, so line numbers match array indices only in an array without them.
    for (int i = 0; instances && i < count && isComplete; ++i)
        if (instances[i])
            isComplete = insert(list, list->count, lineOf(instances[i]), instances[i]);
    if (isComplete && insert(list, list->count, stringCopy("       << Empty >>"), /*instance=*/nullptr))
        return list;

    // Frees the lines made so far; a partly filled list is not returned.
    VN_textListDispose(&list);
    return nullptr;
}

int VN_shdlistAdd(VN_Textlist *list, __VN_UDF *instance)
{
    // The index of the last line, so that the empty line stays at the end: with 3 lines the new
    // one gets index 2.
    return list && instance && list->count > 0 && insert(list, list->count - 1, lineOf(instance), instance);
}

int VN_shdlistDelete(VN_Textlist *list, int index)
{
    if (!list || index < 0 || index >= list->count)
        return 0;

    __VN_Textnode *entry = list->entries + index;
    free(entry->text);
    memmove(entry, entry + 1, size_t(list->count - index) * sizeof *entry); // moves the zero record, too
    --list->count;
    return 1;
}

void VN_shdlistMoveup(VN_Textlist *list, int index)
{
    // The upper limit keeps the empty line last. Whole records are swapped, so text and instance
    // stay together.
    if (list && index > 0 && index < list->count - 1)
        std::swap(list->entries[index - 1], list->entries[index]);
}

void VN_shdlistModify(VN_Textlist *list, int index, __VN_UDF *instance)
{
    // The new text is made before the old one is freed, so the line stays as it was if memory runs
    // out.
    char *text = list && instance && index >= 0 && index < list->count ? lineOf(instance) : nullptr;
    if (!text)
        return;

    free(list->entries[index].text);
    list->entries[index].text = text;
    list->entries[index].user = instance;
}
