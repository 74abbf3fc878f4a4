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

// The copied records belong to this object until restore() hands them to models and leaves null
// here.
void HeldSkins::clear()
{
    for (JointSkins &joint : joints)
        VN_envelopInfoDispose(&joint.record);
    joints.clear();
}

void HeldSkins::keep(__VN_Model *root)
{
    clear();
    VN_GrafList *list = vn_currentGrafList();
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
        const __VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_MODEL);
        // Models that are neither joint nor skin need no entry, nor do those without a node in the
        // current list, since an Object is made from the node.
        if (!node || (model->envRole == VN_ENV_NONE && !model->envInfo))
            continue;
        JointSkins joint = {Object(node), model->envRole, nullptr, {}, {}};
        if (model->envRest)
            joint.rest = *model->envRest;
        if (model->envInfo)
            joint.record = vn_envelopInfoCopy(model->envInfo, /*withLists=*/true);
        for (const envlist *held = vn_firstSkin(model->envInfo); held; held = held->next)
            if (const __VN_GrafNode *skin = VN_findGlData(list, held->model, VN_GRAF_MODEL))
                joint.skins.emplace_back(skin);
        joints.push_back(std::move(joint));
    }
}

static bool hasSkinsOrJoints(__VN_Model *branch)
{
    for (__VN_Model *model = branch; model; model = VN_modelNextSon(branch, model))
        if (model->envRole != VN_ENV_NONE || model->envInfo)
            return true;
    return false;
}

// Keeps the whole hierarchy as soon as one joint and one of its skins lie on different sides of
// the branch's border. With a joint inside and its skin outside, true meets false and keep() runs;
// with both inside, the pair stays together and nothing is kept for it.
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

// A joint without skins doesn't count, so this can be false although entries were kept.
bool HeldSkins::hasSkins() const
{
    return std::any_of(joints.begin(), joints.end(),
                       [](const JointSkins &joint) { return !joint.skins.empty(); });
}

void HeldSkins::restore()
{
    std::vector<__VN_Model *> skins;
    for (JointSkins &joint : joints) {
        __VN_Model *model = joint.model.model();
        // A model that can't be found is passed over, and clear() below disposes of its record.
        if (!model)
            continue;
        model->envRole = joint.role;
        if (joint.record) {
            VN_envelopInfoDispose(&model->envInfo);
            // Ownership passes to the model; the null left behind keeps clear() from disposing of
            // a record in use.
            model->envInfo = std::exchange(joint.record, nullptr);
            setSkins(model->envInfo, joint.skins);
        }
        if (joint.rest) {
            // Called before the copy, which writes through envRest and so needs it to exist.
            vn_saveRestPose(model);
            *model->envRest = *joint.rest;
        }
        if (vn_isLocalEnvelope(model) || vn_isGlobalEnvelope(model))
            skins.push_back(model);
    }
    clear();
    vn_envelopRecordsChanged();
    // Skins are recomputed in a second pass, when all joints have their records back, since a skin
    // may depend on joints that come later in the list.
    for (__VN_Model *skin : skins) {
        vn_skinBegins(skin);
        VN_envelopCompUpdate(skin);
    }
}

void HeldSkins::setSkins(__VN_EnvSkelJnt *record, const std::vector<Object> &skins)
{
    size_t i = 0;
    for (envlist *held = record->lists; held; ++i) {
        // Read before the entry may be disposed of. Entries are matched to skins by position, and
        // those left without a model are removed: with three entries and two skins, the third
        // goes.
        envlist *next = held->next;
        held->model = i < skins.size() ? skins[i].model() : nullptr;
        if (!held->model)
            vn_envelopListDispose(held, record);
        held = next;
    }
}
