// The Show menu: which parts of the scene the views draw.

#include "core/database/shown_parts.h"
#include "core/model/edits.h"
#include "editor/ui/keymode.h"

void vn_toggleShown(VN_ShownPart part)
{
    vn_setPartShown(part, !vn_isShownByChoice(part));
    vn_countEdit();
}
