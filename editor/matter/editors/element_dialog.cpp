#include "editor/matter/editors/element_dialog.h"

#include <stdlib.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/system/text.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"

std::optional<vn_ElementFile> vn_chooseElementFile(VN_ChapKind chapter, const char *suffix)
{
    std::optional<vn_ElementFile> file;
    char *fullName = nullptr;
    if (VN_dbGetElement(VN_cid.id[chapter], &fullName, suffix, VN_DBLEVEL_ELEMENTS) == 1) {
        VN_DbListNode *names = fullName ? VN_dbScnGetListNode(fullName, nullptr, 0) : nullptr;
        file = {names && names->name ? names->name : "", VN_dBWorkFname};
        VN_dbListNodeFree(names);
    }
    free(fullName);
    return file;
}

std::optional<vn_ElementFile> vn_placeElementFile(VN_ChapKind chapter, const char *suffix,
                                                  const std::string &name)
{
    std::optional<vn_ElementFile> file;
    char *placed = stringCopy(name.c_str());
    if (VN_dbSaveElement(VN_cid.id[chapter], &placed, suffix, 0) == 1)
        file = {placed ? placed : "", VN_dBWorkFname};
    free(placed);
    return file;
}

bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter, const char *prefix)
{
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
    return vn_renameElement(dialog, item, elem, chapter,
                            elem && elem->listNode ? elem->listNode->prefix : nullptr);
}
