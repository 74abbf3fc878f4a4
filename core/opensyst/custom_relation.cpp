// The records that custom effects leave on the relations between their elements

#include <stdlib.h>

#include "core/opensyst/custom_dso.h"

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
