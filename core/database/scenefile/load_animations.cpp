// An animation file contains the curves and static values of a whole hierarchy. In the scene each curve is an element.

#include <stdlib.h>

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/load_steps.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Reads an animation file into one hierarchy object, and later turns its curves into elements of
// the scene. Items read from the file are attached to named hierarchy entries, and the finished
// object becomes the data of the file's element. Expansion needs that data, so it must run after
// reading. It adds one element per curve, one level below the file's element and with the same
// version and precision.
VN_HierAnim *vn_elemdictReadHierAnimFile(VN_ElemDict *dict, const char *path)
{
    const ElementInput input(path, "");
    if (!input.file()) {
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: Cannot open file %s", path);
        return nullptr;
    }
    VN_HierAnim *anim = VN_hieranimAllocate(/*chapter=*/0);
    if (!anim)
        return nullptr;

    const int isOldFile = VN_dbfileReadBinHeader(input.file(), &VN_versionInput, nullptr) == -1;
    vn_hieranimBinaryRead(dict, anim, input.file());
    // Checked before the loop, so that it concerns the hierarchy alone: feof is set only after a
    // read has met the end of the file.
    vn_fileWasCut |= feof(input.file()) != 0;

    void *data;
    int kind, entry, relation, occurrence = 0, active;
    while (VN_elemdictReadAnimation(path, input.file(), &data, &kind, &entry, &relation, &occurrence,
                                    /*toDegrees=*/isOldFile, &active)) {
        // An item whose entry has no name isn't added to the hierarchy, so it is released here in
        // the way its kind requires.
        if (VN_hieranimGetName(anim, entry)) {
            VN_hieranimAddItem(anim, entry, kind, relation, occurrence, active, data);
        } else if (kind == VN_HIERITEM_CURVE) {
            auto *curve = static_cast<fcurve *>(data);
            VN_fcurveDispose(&curve);
        } else {
            free(data);
        }
    }
    return anim;
}

static void expandItem(VN_ElemDict *dict, int index, const char *name, void *data)
{
    const __VN_Elem *file = VN_elemdictGetElem(dict, chapters::animation, index);

    VN_DbListNode *node = vn_dbListNodeNamed(name, VN_fcvGetName(data));
    if (!node)
        return;
    VN_strSet(&node->vers, file->listNode->vers);
    VN_strSet(&node->prec, file->listNode->prec);
    // Must follow the two assignments above, since the full name is formatted from the node.
    node->fullName = VN_dbFormatFullName(node);

    // A file at level 0 gives its curves level 1, with the file's index as their root.
    const int level = file->hierLevel + 1;
    const int added = VN_elemdictAddElem(dict, chapters::animation, node, data);
    if (__VN_Elem *elem = VN_elemdictGetElem(dict, chapters::animation, added)) {
        elem->hierLevel = level;
        elem->hierRoot = index;
    }
}

void vn_expandAnimation(VN_ElemDict *dict, int index)
{
    const __VN_Elem *file = VN_elemdictGetElem(dict, chapters::animation, index);
    const VN_HierAnim *anim = vn_animationOf(file);
    // Without an animation object the loop doesn't run, so a file that couldn't be read adds
    // nothing.
    for (int i = 0; anim && i < anim->nbElems; ++i) {
        const VN_HierAnimElem &entry = anim->elems[i];
        char prefix[1024], name[1024], version[1024], precision[1024], suffix[1024];
        dbfilenameExpand(entry.name, prefix, name, version, precision, suffix);

        // Static values stay in the list of the file.
        for (int item = 0; item < entry.nbItems; ++item)
            if (entry.kind[item] == VN_HIERITEM_CURVE && entry.data[item])
                expandItem(dict, index, name, entry.data[item]);
    }
}

// Expands only files from the current load. The added curves have level 1, so the level test skips
// them if the loop reaches them.
void VN_elemdictExpandAnimations(VN_ElemDict *dict)
{
    // Elements that are added within the loop are curves.
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::animation]))
        if (elem->isNew == VN_ELEM_LOADING && elem->hierLevel == 0)
            vn_expandAnimation(dict, elem->index);
}
