// One choice, button or press of the user is one step, with the objects that it made. Those are noted as they enter the
// graph list, and looked at when the command ends: what was only there for a preview has gone by then.

#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/history/made.h"
#include "core/model/history/state.h"
#include "core/model/model.h"

using namespace history;

static std::vector<Object> &noted = *new std::vector<Object>; // as the steps: it outlives the scene

void history::forgetMade()
{
    noted.clear();
}

bool history::isNoted(const void *record)
{
    return std::any_of(noted.begin(), noted.end(),
                       [record](const Object &object) { return object.record() == record; });
}

void vn_historyNoteMade(__VN_GrafNode *node)
{
    if (commandIsOpen() && records())
        noted.emplace_back(node);
}

static void saveModel(__VN_GrafNode *node, const __VN_Model *model)
{
    saveExistence(node);
    if (model->father && !stepJoined(model))
        saveFirstParenting(node, VN_findGlData(vn_currentGrafList(), model->father, VN_GRAF_MODEL));
}

void history::saveMade()
{
    std::unordered_set<const void *> made;
    for (const Object &object : noted)
        made.insert(object.record());
    for (const Object &object : noted) {
        __VN_GrafNode *node = object.node();
        if (!node || stepMade(object.record()))
            continue;
        const __VN_Model *model = vn_grafnodeModel(node);
        if (model && model->father && made.count(model->father))
            continue; // a hierarchy comes and goes with its top
        if (model)
            saveModel(node, model);
        else if (node->type == VN_GRAF_MATERIAL)
            saveMadeMaterial(node);
        else if (node->type == VN_GRAF_TEXTURE2D || node->type == VN_GRAF_TEXTURE3D)
            saveMadeTexture(node);
        else if (node->type == VN_GRAF_WAVE)
            saveMadeWave(node);
        else if (node->type == VN_GRAF_SELECTION)
            saveMadeSelection(node);
        else if (vn_kindOfNode(node->type) == VN_CHAP_LIGHTS)
            saveExistence(node);
    }
    forgetMade();
}
