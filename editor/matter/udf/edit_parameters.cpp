/*
 * Edits a shader instance through its own dialog; a positive answer marks the instance dirty and
 * clears its header and values texts.
 */
#include "core/dialog/value_dialog.h"
#include "core/matter/udf/swap_values.h"
#include "core/system/text.h"
#include "editor/effects/custom_dialog.h"
#include "editor/matter/udf.h"

int VN_udfEditParms(__VN_UDF *instance)
{
    VN_CustomDialog *dialog = vn_udfDialogOf(instance);
    if (!dialog)
        return 0;

    int answer;
    {
        // The inner block ends the swap before the answer is acted on.
        const vn_SwapValues swapped(dialog, instance);
        answer = vn_cusDialogHandle(dialog, /*edit=*/1, instance, /*description=*/nullptr);
    }
    if (answer > 0) {
        vn_udfSetDirty(instance, /*dirty=*/1);
        VN_strSet(&instance->headerText, nullptr);
        VN_strSet(&instance->valuesText, nullptr);
    }
    return 1;
}
