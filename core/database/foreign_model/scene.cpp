#include "core/database/elemdict.h"
#include "core/database/foreign_model.h"

#include <stdlib.h>

#include "core/graphic/graflist.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include <utility>

__VN_GrafNode *vn_sceneTakeModel(__VN_Model *root)
{
    VN_modelUpdateSonState(nullptr, root, 1);
    __VN_GrafNode *node = VN_graflistAddData(vn_currentGrafList(), root, VN_GRAF_MODEL, 0);
    if (node)
        VN_dbConvertModelMatTxt2DB(root, 0, 1);

    return node;
}

// Without elements nobody counts who uses a material: each model has its own.
static void disposeMaterials(__VN_Model *model)
{
    __VN_Material **materials = std::exchange(model->mtrl, nullptr);
    for (int i = std::exchange(model->nbMtrl, 0); i-- > 0;) {
        __VN_Material *material = materials[i];
        VN_materialDispose(nullptr, &materials[i]);
        free(material);
    }
    free(materials);
    for (__VN_Model *son = model->son; son; son = son->brother)
        disposeMaterials(son);
}

void vn_foreignModelDispose(__VN_Model **root)
{
    if (*root)
        disposeMaterials(*root);
    VN_modelDispose(root, 0);
}
