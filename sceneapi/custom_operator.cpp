// What custom effects tell of themselves

#include <string.h>

#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_effect.h"
#include "sceneapi/accessor.h"
#include "sceneapi/context.h"

int qln_cusEffectFcurveGet(custom_effect_list_struct *effect, const char *name, custom_value_struct **value,
                           fcurve **fcv)
{
    if (const int status =
            qln_refuseNull("qln_cusEffectFcurveGet():",
                           {{effect, "effect:"}, {name, "OATname:"}, {value, "cusVal:"}, {fcv, "fcv:"}}))
        return status;

    *fcv = nullptr;
    for (custom_value_struct *one = effect->dialog.values.next; one; one = one->next)
        if (one->name && strcmp(one->name, name) == 0) {
            *value = one;
            *fcv = one->fcv[0];
            break;
        }
    return 0;
}
