/*
 * Hands VN_edElementChangeName() a heap copy of the typed text, since the call gets the address of
 * the pointer and may put another name there.
 */
#include "editor/matter/editors/element_dialog.h"

#include <stdlib.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/system/text.h"

bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter, const char *prefix)
{
    // Nothing to rename counts as success.
    if (!elem)
        return true;
    char *name = stringCopy(vn_typedText(dialog, item).c_str());
    const bool isRenamed = VN_edElementChangeName(elem, VN_cid.id[chapter], prefix, &name) != 0;
    if (!isRenamed)
        VN_setTexed(dialog, item, name ? name : "");
    free(name);
    return isRenamed;
}

bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter)
{
    // Without a list node there is no prefix to keep, so null is passed.
    return vn_renameElement(dialog, item, elem, chapter,
                            elem && elem->listNode ? elem->listNode->prefix : nullptr);
}
