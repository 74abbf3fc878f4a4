#include "core/model/unsaved.h"

#include "core/database/elemdict.h"
#include "core/database/saved_state.h"

void vn_noteAllSaved()
{
    if (VN_ElemDict *dict = vn_currentDict())
        vn_savedState(dict).digest = vn_sceneDigest(dict);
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
