#include "core/model/unsaved.h"

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/database/saved_state.h"

static void noteDigest(VN_ElemDict *dict)
{
    std::optional<vn_SceneDigest> &digest = vn_savedState(dict).digest;
    digest.reset(); // nothing to compare with
    digest = vn_sceneDigest(dict);
}

void vn_noteAllSaved()
{
    if (VN_ElemDict *dict = vn_currentDict()) {
        {
            const vn_UsersValues values(dict);
            vn_savedState(dict).places.noteSaved(*dict);
        }
        noteDigest(dict);
    }
}

void vn_noteSave()
{
    VN_ElemDict *dict = vn_currentDict();
    if (vn_savedStateKnown(dict))
        noteDigest(dict);
    else
        vn_noteAllSaved();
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
    return !saved || !vn_sceneDigestsEqual(*saved, vn_sceneDigest(dict));
}
