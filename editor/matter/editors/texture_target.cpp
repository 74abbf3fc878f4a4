/*
 * Finds what a texture editor should work on and makes sure that a model has a material. If the
 * selection contains a model, models decide and selected textures are ignored; otherwise exactly
 * one texture of the wanted type is needed. An added default material is removed on destruction
 * unless keep() was called.
 */
#include "editor/matter/editors/texture_target.h"

#include <algorithm>
#include <vector>

#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/status.h"
#include "editor/matter/pick_command.h"

vn_TextureTarget vn_textureTarget(VN_GrafType type, const vn_TextureRefusals &refusals)
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedNodes();
    if (std::any_of(nodes.begin(), nodes.end(), vn_modelOf)) {
        const std::vector<__VN_Model *> models = vn_selectedForLooks();
        if (models.size() > 1)
            displayStatusWarning(refusals.severalModels);
        return {models.size() == 1 ? models[0] : nullptr, nullptr};
    }

    const auto isTexture = [type](const __VN_GrafNode *node) { return node->type == type; };
    const auto count = std::count_if(nodes.begin(), nodes.end(), isTexture);
    if (count == 0)
        VN_displayStatusMessage(refusals.nothing);
    else if (count > 1)
        displayStatusWarning(refusals.severalTextures);
    return {nullptr, count == 1 ? *std::find_if(nodes.begin(), nodes.end(), isTexture) : nullptr};
}

vn_GivenMaterial::vn_GivenMaterial(__VN_Model *owner, bool isGlobal) : model(owner)
{
    const auto find = [=] {
        return isGlobal && owner->nbMtrl > 0 ? owner->mtrl[0] : vn_modelCurrentMaterial(owner);
    };
    // Searched again after adding, since the first search found nothing. isAdded is set just in
    // that case, so a material the model already had is never removed.
    given = find();
    if (given || !VN_mdlAddDefaultMaterial(model))
        return;
    given = find();
    isAdded = true;
    VN_displayStatus("A default material has been added.");
}

vn_GivenMaterial::~vn_GivenMaterial()
{
    if (!isAdded)
        return;
    // Detached from the model before it is freed.
    VN_materialDisassociate(model, given, /*relax=*/1, /*askReset=*/0);
    VN_edDisposeMaterial(given, /*freeIt=*/1);
    VN_displayStatus("The default material has been deleted.");
}
