#pragma once

#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/file_name.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/system/text.h"

// The user names a scene as it is saved, and its elements take that name for their prefix; they get versions too, and for a
// backup directories of the other database. Unless all that is settled, the scene goes on with what it had: a file of the same
// name may hold an older state, or not be there. Pictures keep theirs, and their elements are made anew as they are copied.
class KeptNames
{
  public:
    explicit KeptNames(VN_ElemDict *dict)
    {
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            for (int i = 0; chapter != VN_cid.id[VN_CHAP_PICTURES] && i < dict->chapters[chapter].nbElems;
                 ++i) {
                __VN_Elem *elem = dict->chapters[chapter].elems[i];
                if (const VN_DbListNode *node = elem->deleteState != VN_ELEM_FREE ? elem->listNode : nullptr)
                    kept.push_back({elem, chapter, vn_FileName(node), elem->isNew, elem->dirty});
            }
    }
    ~KeptNames() { restore(); }
    KeptNames(const KeptNames &) = delete;
    KeptNames &operator=(const KeptNames &) = delete;

    void settle() { kept.clear(); }

    // alsoRenamed: those whose own name is another now get it back, too, as after a copy
    void restore(bool alsoRenamed = false)
    {
        for (const Names &names : kept) {
            VN_DbListNode *node = names.elem->listNode;
            if (!node)
                continue;
            const bool isScene = names.chapter == VN_cid.id[VN_CHAP_SCENES];
            if ((isScene || alsoRenamed) && !names.file.hasName(node)) {
                VN_strSet(&node->name, names.file.name.c_str());
                VN_edVantElemChangeName(names.elem, names.chapter, node->name);
            }
            names.file.giveBack(node);
            // One of two with the same name keeps the number that it got, and no file has that name yet.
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
