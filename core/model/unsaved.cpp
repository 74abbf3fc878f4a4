/*
 * Tells whether the scene differs from its saved state by comparing digests. The saved digest sits
 * in the state kept for the current dictionary: noting a save fills it, noting unsaved work
 * empties it, and an empty one counts as unsaved.
 */
#include "core/model/unsaved.h"

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/database/saved_state.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"

void vn_noteSave()
{
    VN_ElemDict *dict = vn_currentDict();
    std::optional<vn_SceneDigest> &digest = vn_savedState(dict).digest;
    digest.reset(); // if the next line fails, nothing counts as saved
    digest = vn_sceneDigest(dict);
}

void vn_noteAllSaved()
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;
    {
        // The block ends the life of users before the models are changed and the digest is taken.
        const vn_WithUsersValues users(dict);
        vn_savedState(dict).values.noteSaved(*dict);
    }
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node))
            model->changed = 0; // loading marks models as changed
    vn_noteSave();
}

void vn_noteUnsavedWork()
{
    vn_savedState(vn_currentDict()).digest.reset();
}

bool vn_hasUnsavedWork()
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return false;
    const std::optional<vn_SceneDigest> &saved = vn_savedState(dict).digest;
    // The scene's digest is computed only if there is a saved one to compare it with.
    return !saved || !vn_sceneDigestsEqual(*saved, vn_sceneDigest(dict));
}
