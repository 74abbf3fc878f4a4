// The parameters of a shader instance: as text, as lists, and in the dialog of the shader.

#include "core/matter/udf.h"

#include "core/anim/custom_value.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader.h"
#include "core/matter/udf/element_names.h"
#include "core/matter/udf/swap_values.h"
#include "core/system/status.h"
#include "core/system/text.h"

int vn_udfParseValues(__VN_UDF *instance)
{
    if (!instance)
        return 0;
    if (instance->values || instance->dataValues)
        return 1;

    if (!instance->shader) {
        VN_displayStatusError("UDF Parse: No valid descriptor present");
        return 0;
    }
    VN_CustomDialog *dialog = VN_shaderGetDialog(instance->shader);
    if (!dialog) {
        VN_displayStatusError("UDF Parse: No dialog present. Cannot link symbols.");
        return 0;
    }

    instance->values = dialog->values.next ? vn_customValueListCopy(dialog->values.next) : nullptr;
    if (instance->valuesText) {
        const vn_SwapValues swapped(dialog, instance);
        instance->dataValues = VN_cusParseDataString(dialog, instance->valuesText, /*constants=*/1);
    }
    VN_strSet(&instance->valuesText, nullptr);
    return 1;
}

int vn_udfValuesToText(__VN_UDF *instance)
{
    if (!instance)
        return 0;
    if (instance->valuesText)
        return 1;

    VN_CustomDialog *dialog = instance->shader ? VN_shaderGetDialog(instance->shader) : nullptr;
    if (!dialog)
        return 0;

    const vn_SwapValues swapped(dialog, instance);
    instance->valuesText = VN_cusEncodeDataString(dialog, /*time=*/0, instance->dataValues);
    return instance->valuesText != nullptr;
}

VN_CustomDialog *vn_udfDialogOf(__VN_UDF *instance)
{
    if (!instance || instance->internal || !instance->shader)
        return nullptr;

    VN_CustomDialog *dialog = VN_shaderGetDialog(instance->shader);
    return dialog && vn_udfParseValues(instance) ? dialog : nullptr;
}

void VN_udfAttachArrayElements(__VN_UDF *instance)
{
    if (VN_CustomDialog *dialog = vn_udfDialogOf(instance)) {
        const vn_SwapValues swapped(dialog, instance);
        vn_cusDialogAttachArrayElements(dialog, instance);
    }
}

// Whether the instance is related to elements that the user chose in its dialog
static bool hasChosenElements(__VN_UDF *instance)
{
    const __VN_Elem *elem = vn_elementOf(instance);
    if (elem)
        for (const VN_ARelation &relation : vn_relations(elem->forward))
            if (relation.id == VN_REL_SHADER_REFERENCE)
                return true;
    return false;
}

void vn_udfTakeElements(__VN_UDF *copy, __VN_UDF *source)
{
    if (VN_CustomDialog *dialog = hasChosenElements(source) ? vn_udfDialogOf(copy) : nullptr) {
        const vn_SwapValues swapped(dialog, copy);
        vn_cusNameElements(dialog, source);
    }
}

static void attachArraysOfChapter(int chapter)
{
    const VN_ElemDict *dict = vn_currentDict();
    if (!dict || chapter < 0 || chapter >= dict->nbChapters)
        return;

    const VN_ElemList &list = dict->chapters[chapter];
    for (__VN_Elem *elem : vn_liveElements(list))
        VN_udfAttachArrayElements(vn_shaderOf(elem));
}

void VN_makeUDFArrayRelations()
{
    for (int kind = VN_CHAP_MATERIAL_SHADERS; kind <= VN_CHAP_ENVIRON_SHADERS; ++kind)
        attachArraysOfChapter(VN_cid.id[kind]);
}
