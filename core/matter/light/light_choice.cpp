// The models that a selective light shines on

#include <algorithm>

#include "core/database/sceneelem.h"
#include "core/matter/light.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

// A model without an element has the index -1, which no list contains.

bool vn_lightHasListed(const light *lig, const __VN_Model *model)
{
    return model->elem >= 0 && model->elem < lig->selectiveCount && lig->selectiveList[model->elem];
}

static void setListed(light *lig, const __VN_Model *model, bool isListed)
{
    const int index = model->elem;
    if (index < 0 || (!isListed && index >= lig->selectiveCount))
        return;

    if (index >= lig->selectiveCount) {
        void *list = VN_realloc(lig->selectiveList, (size_t(index) + 1) * sizeof(int32_t));
        if (!list)
            return;
        lig->selectiveList = static_cast<int32_t *>(list);
        std::fill(lig->selectiveList + lig->selectiveCount, lig->selectiveList + index, 0);
        lig->selectiveCount = index + 1;
    }
    lig->selectiveList[index] = isListed;
}

bool vn_lightSetListed(light *lig, __VN_Model *model, bool isListed)
{
    if (!lig->selective)
        return false;
    if (isListed && vn_lightHasListed(lig, model)) // a second relation would be too many
        return true;

    setListed(lig, model, isListed);
    if (isListed)
        VN_edModelSetLigSelection(lig, model);
    else
        VN_edModelRemoveLigSelection(lig, model);
    return true;
}
