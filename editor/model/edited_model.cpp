/*
 * Completes an edit of a model: its geometry is touched, and skins get their new vertices
 * assigned.
 */
#include "core/deform/envelope.h"
#include "core/model/model.h"
#include "editor/deform/envelope.h"
#include "editor/model/commands.h"

void vn_finishModelEdit(__VN_Model *model)
{
    VN_modelTouchGeometry(model);
    if (vn_modelIsSkin(model))
        VN_envelopNewVertAssign(model);
    VN_modelChangeName(model, model->name);
}
