/*
 * Brings the shapes and the shape curves of each live model back into agreement. The number of
 * geometries decides which side is left over: a model with shape 0 alone loses its curves, and one
 * with keys but no animated shape element loses the keys.
 */
#include "core/deform/shape.h"

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/model/model.h"

// A file may contain shapes without curves, or curves of a model whose shapes are gone.
void VN_shapeCleanAll(VN_ElemDict *dict)
{
    const VN_ElemList &models = dict->chapters[chapters::models];
    for (__VN_Elem *elem : vn_liveElements(models)) {
        __VN_Model *model = vn_modelOf(elem);
        if (!model)
            continue;

        __VN_Elem *shape =
            VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_GEOM, VN_REL_SHAPE_ANIMATION,
                                       chapters::shapes, nullptr, nullptr);
        if (model->nbdef < 2) {
            if (shape)
                VN_modelResetShape(model);
        } else if (!shape || !VN_edIsElementAnimated(dict, chapters::shapes, shape, VN_ELEMENT_ALONE,
                                                     VN_WITH_INTEREST)) {
            // Goes from the last key down, so that a deletion doesn't shift the numbers still to
            // come: nbdef 4 deletes 3, 2, 1. Shape 0 stays.
            for (int last = model->nbdef - 1; last >= 1; --last)
                VN_modelDeleteIDefinition(model, last);
        }
    }
}
