// Bindings of skins to skeletons. They end when the two no longer belong to the same hierarchy, and undo restores them.

#include "core/model/history/held_skins.h"

#include <algorithm>
#include <utility>

#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/records.h"
#include "core/deform/envelope/skeleton.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"

using namespace history;

void HeldSkins::clear()
{
    for (JointSkins &part : parts)
        VN_envelopInfoDispose(&part.record);
    parts.clear();
}

void HeldSkins::keep(__VN_Model *root)
{
    clear();
    VN_GrafList *list = vn_currentGrafList();
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
        const __VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_MODEL);
        if (!node || (model->envRole == VN_ENV_NONE && !model->envInfo))
            continue;
        JointSkins part = {Object(node), model->envRole, nullptr, {}, {}};
        if (model->envRest)
            part.rest = *model->envRest;
        if (model->envInfo)
            part.record = vn_envelopInfoCopy(model->envInfo, true);
        for (const envlist *held = vn_firstSkin(model->envInfo); held; held = held->next)
            if (const __VN_GrafNode *skin = VN_findGlData(list, held->model, VN_GRAF_MODEL))
                part.skins.emplace_back(skin);
        parts.push_back(std::move(part));
    }
}

static bool hasSkinsOrJoints(__VN_Model *branch)
{
    for (__VN_Model *model = branch; model; model = VN_modelNextSon(branch, model))
        if (model->envRole != VN_ENV_NONE || model->envInfo)
            return true;
    return false;
}

void HeldSkins::keepIfTied(__VN_Model *branch)
{
    clear();
    // Thousands of models may join one hierarchy, so it isn't searched for each of them
    if (!hasSkinsOrJoints(branch))
        return;
    __VN_Model *root = VN_modelRoot(branch);
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
        if (!model->envInfo)
            continue;
        const bool isInside = VN_modelIsFather(branch, model);
        for (const envlist *held = model->envInfo->lists; held; held = held->next)
            if (held->model && bool(VN_modelIsFather(branch, held->model)) != isInside)
                return keep(root);
    }
}

bool HeldSkins::isAny() const
{
    return std::any_of(parts.begin(), parts.end(),
                       [](const JointSkins &part) { return !part.skins.empty(); });
}

void HeldSkins::bringBack()
{
    std::vector<__VN_Model *> skins;
    for (JointSkins &part : parts) {
        __VN_Model *model = part.model.model();
        if (!model)
            continue;
        model->envRole = part.role;
        if (part.record) {
            VN_envelopInfoDispose(&model->envInfo);
            model->envInfo = std::exchange(part.record, nullptr);
            nameSkins(model->envInfo, part.skins);
        }
        if (part.rest) {
            vn_takeRest(model);
            *model->envRest = *part.rest;
        }
        if (vn_isLocalEnvelope(model) || vn_isGlobalEnvelope(model))
            skins.push_back(model);
    }
    clear();
    vn_envelopPointsChanged();
    for (__VN_Model *skin : skins) {
        vn_skinFollows(skin);
        VN_envelopCompUpdate(skin);
    }
}

void HeldSkins::nameSkins(__VN_EnvSkelJnt *record, const std::vector<Object> &skins)
{
    size_t i = 0;
    for (envlist *held = record->lists; held; ++i) {
        envlist *next = held->next;
        held->model = i < skins.size() ? skins[i].model() : nullptr;
        if (!held->model)
            vn_envelopListDispose(held, record);
        held = next;
    }
}
