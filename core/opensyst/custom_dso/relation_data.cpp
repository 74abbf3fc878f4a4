// The data of the relations that custom effects create

#include <stdlib.h>

#include <string>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/opensyst/custom_dso.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

// Connects a result, which the effect changes, with an argument, which it reads. Both are named by their line in the
// effect's description, their place among the elements of this line, and a relation group.
VN_CustomRelData *VN_cusRelDataCreate(__VN_Model *icon, int resLine, int argLine, int resOccurrence,
                                      int argOccurrence, int argGroup, int resGroup, const char *effect,
                                      const char *module)
{
    const __VN_Elem *elem = vn_elementOf(icon);
    auto *data = elem ? static_cast<VN_CustomRelData *>(VN_calloc(1, sizeof(VN_CustomRelData))) : nullptr;
    if (!data)
        return nullptr;

    data->iconElem = elem->index;
    data->resLine = resLine;
    data->argLine = argLine;
    data->resGroup = resGroup;
    data->argGroup = argGroup;
    data->resOccurrence = resOccurrence;
    data->argOccurrence = argOccurrence;
    data->effectName = stringCopy(effect);
    data->moduleName = stringCopy(module);
    VN_cusRelDataSetDscId(data, elem->dscId);
    return data;
}

int VN_cusRelDataSetDscId(VN_CustomRelData *data, int id)
{
    if (!data)
        return 0;
    VN_strSet(&data->dscId, std::to_string(id).c_str());
    return data->dscId != nullptr;
}

void VN_cusRelDataDestroy(VN_CustomRelData **data)
{
    if (!data || !*data)
        return;

    free((*data)->dscId);
    free((*data)->effectName);
    free((*data)->moduleName);
    free(*data);
    *data = nullptr;
}
