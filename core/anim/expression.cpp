// The records that expressions leave on the relations to their elements

#include "core/anim/expression.h"

#include <stdlib.h>

void VN_exprRelDataDispose(VN_ExprRelData *data)
{
    if (!data)
        return;

    for (int i = 0; data->random && i < data->nbRandom; ++i)
        free(data->random[i]);
    free(data->random);
    free(data->customName);
    free(data);
}
