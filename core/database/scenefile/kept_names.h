#pragma once

#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/file_name.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/system/text.h"

// Restores the names of all elements if a save doesn't complete. A save gives the scene the name that the user has
// chosen, and its elements that name as a prefix and new versions; a backup also changes their directories. After a
// failed save such names would lead to no file, or to one with an older state. Pictures are left out, since their
// elements are created again by each copy.
class KeptNames
{
  public:
    explicit KeptNames(VN_ElemDict *dict)
    {
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            for (int i = 0; chapter != chapters::pictures && i < dict->chapters[chapter].nbElems; ++i) {
                __VN_Elem *elem = dict->chapters[chapter].elems[i];
                if (const VN_DbListNode *node = elem->deleteState != VN_ELEM_FREE ? elem->listNode : nullptr)
                    kept.push_back({elem, chapter, vn_FileName(node), elem->isNew, elem->dirty});
            }
    }
    ~KeptNames() { restore(); }
    KeptNames(const KeptNames &) = delete;
    KeptNames &operator=(const KeptNames &) = delete;

    // Call it when the save is complete: the elements keep their new names.
    void keepNewNames() { kept.clear(); }

    // alsoRenamed: also restores the elements' own names if they were changed, as after a copy
    void restore(bool alsoRenamed = false)
    {
        for (const Names &names : kept) {
            VN_DbListNode *node = names.elem->listNode;
            if (!node)
                continue;
            const bool isScene = names.chapter == chapters::scenes;
            if ((isScene || alsoRenamed) && !names.file.hasName(node)) {
                VN_strSet(&node->name, names.file.name.c_str());
                VN_edVantElemChangeName(names.elem, names.chapter, node->name);
            }
            names.file.giveBack(node);
            // An element that was renamed because of an equal name keeps its new name, for which there is no file yet.
            if (names.file.hasName(node))
                names.elem->isNew = names.isNew;
            names.elem->dirty = names.dirty;
        }
        kept.clear();
    }

  private:
    struct Names {
        __VN_Elem *elem;
        int chapter;
        vn_FileName file;
        int isNew, dirty;
    };
    std::vector<Names> kept;
};
