// Each action of the user is one step, which also contains the objects that it made. These are noted when they enter
// the graph list, and saved when the command ends: objects that were only made for a preview have been deleted by then.

#include <unordered_set>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

namespace
{
// New objects by the addresses of their records, since loads rename some of them before the command ends
struct NewObjects {
    std::vector<std::pair<void *, VN_GrafType>> objects;
    std::unordered_set<const void *> records; // the records of `objects`
    std::unordered_set<const void *> sons;    // models that entered the scene below one of them
};
} // namespace
static NewObjects &newObjects = *new NewObjects; // never destroyed, like the steps

void history::forgetNewObjects()
{
    newObjects = {};
}

bool history::isNewObject(const void *record)
{
    return newObjects.records.contains(record);
}

bool history::isPartOfNew(const void *model)
{
    return newObjects.sons.contains(model);
}

void vn_historyNoteNew(__VN_GrafNode *node)
{
    if (!commandIsOpen() || !records())
        return;
    newObjects.objects.emplace_back(node->data, node->type);
    newObjects.records.insert(node->data);
    __VN_Model *root = vn_modelOf(node);
    for (__VN_Model *son = root; son && (son = VN_modelNextSon(root, son));)
        newObjects.sons.insert(son);
}

static void saveModel(__VN_GrafNode *node, const __VN_Model *model)
{
    saveExistence(node);
    if (model->father && !stepHoldsParenting(model))
        saveFirstParenting(node, VN_findGlData(vn_currentGrafList(), model->father, VN_GRAF_MODEL));
}

void history::saveNewObjects()
{
    for (const auto &[record, type] : newObjects.objects) {
        __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), record, type);
        if (!node || stepHoldsNew(record))
            continue;
        const __VN_Model *model = vn_modelOf(node);
        if (model && model->father && isNewObject(model->father))
            continue; // saved with the top of its hierarchy
        if (model)
            saveModel(node, model);
        else if (node->type == VN_GRAF_MATERIAL)
            saveNewMaterial(node);
        else if (node->type == VN_GRAF_TEXTURE2D || node->type == VN_GRAF_TEXTURE3D)
            saveNewTexture(node);
        else if (node->type == VN_GRAF_WAVE)
            saveNewWave(node);
        else if (node->type == VN_GRAF_SELECTION)
            saveNewSelection(node);
        else if (vn_kindOfNode(node->type) == VN_CHAP_LIGHTS)
            saveExistence(node);
    }
    forgetNewObjects();
}
