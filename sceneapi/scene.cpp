// Creates, destroys and switches scenes

#include "sceneapi/scene.h"

#include "core/database/elemdict.h"
#include "core/model/graflist.h"
#include "core/system/errors.h"
#include "core/system/memory_refusals.h"
#include "core/system/thread.h"
#include "sceneapi/camera.h"
#include "sceneapi/scene_table.h"
#include "sceneapi/types.h"

// Makes and removes the scenes of the API, and turns dictionary numbers back into scene handles.
// Creation adds a dictionary, its graph lists, a slot and a camera in that order, and takes the
// dictionary and lists away again if a step fails. The dictionary index ties these together, since
// it numbers the slot and fixes the numbers of the lists. Destruction makes its checks first, then
// empties the scene, and then gives back the slot, the lists and the dictionary.
static int outOfMemory()
{
    return VN_error(VN_ERR_ERROR, "Error allocating memory.");
}

static void removeComponents(QLN_Scene *scene)
{
    VN_elemdictRemove(scene->dictIndex);
    VN_grafListRemove(scene->grafIndex);
    VN_grafListRemove(scene->fcvGrafIndex);
    scene->dictIndex = scene->grafIndex = scene->fcvGrafIndex = -1;
}

// The numbers of a scene's graph lists follow from its dictionary i: 2i and 2i + 1. QLN_sceneGet relies on that.
static int addGrafLists(QLN_Scene *scene)
{
    // For dictionary 3 with VN_nbGrafLists at 4, lists are added until the count is 6, so that the
    // scene's own two can become 6 and 7.
    while (VN_nbGrafLists < 2 * scene->dictIndex)
        if (VN_grafListAdd() < 0)
            return outOfMemory();

    scene->grafIndex = VN_grafListAdd();
    scene->fcvGrafIndex = VN_grafListAdd();

    return scene->grafIndex < 0 || scene->fcvGrafIndex < 0 ? outOfMemory() : 0;
}

static int qln_sceneCreateComponents(QLN_Scene *scene)
{
    // Set before the first step that can fail, so that removeComponents doesn't work with values
    // that the client left in the handle.
    scene->grafIndex = scene->fcvGrafIndex = -1;
    scene->dictIndex = VN_elemdictAdd();
    if (scene->dictIndex < 0)
        return outOfMemory();

    VN_ElemDict *dict = VN_elemDicts[scene->dictIndex];
    VN_elemdictLoadChapters(dict, &scene->chapIds, /*isScene=*/1);
    VN_elemdictCreateDefaultDsc(dict);

    if (const int status = addGrafLists(scene))
        return status;
    return qln_sceneAddStorage(scene->dictIndex) == 0 ? 0 : outOfMemory();
}

int QLN_sceneCreate(QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneCreate(): scn:");
    if (!qln_sceneTable)
        return VN_error(VN_ERR_INTERNAL, "build/scene", __LINE__);

    // The calls that fill the dictionary give no status that is looked at here. A count that has
    // grown by the end tells that one of them may have run short.
    const int64_t refusals = vn_memoryRefusals();
    int status = qln_sceneCreateComponents(scene);
    if (status == 0)
        status = qln_cameraCreate(scene);
    if (status == 0 && vn_memoryRefusals() != refusals) // out of memory: the dictionary may lack chapters
        status = outOfMemory();
    if (status)
        removeComponents(scene);

    return status;
}

int QLN_sceneDestroy(QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneDestroy(): scn:");

    const QLN_Scene *defaultScene = qln_sceneTable ? &qln_sceneTable->defaultScene : nullptr;
    // Sharing one index with the core's own scene is enough to be refused, since removal would
    // take that part from the core. Without a render control there is no such scene, which also
    // stops a second destroy.
    if (!defaultScene || scene->dictIndex == defaultScene->dictIndex ||
        scene->grafIndex == defaultScene->grafIndex || !qln_sceneGetRenCtrl(scene))
        return VN_error(VN_ERR_DICTIONARY, "Invalid scene or not dynamically allocated via QUILLON.\n");

    const QLN_Scene current = qln_sceneOfCore();
    if (scene->dictIndex == current.dictIndex || scene->grafIndex == current.grafIndex)
        return VN_error(QLN_ERR_SCENE, "Can't destroy current scene\n");

    // Runs while the slot still exists, because the scene is made current for it. If it fails,
    // slot and components stay.
    if (const int status = QLN_sceneClear(scene))
        return status;

    // Needs dictIndex, which removeComponents overwrites with -1.
    qln_sceneFreeStorage(scene->dictIndex);
    removeComponents(scene);

    return 0;
}

int QLN_sceneGetNb(int *nbScenes)
{
    if (!nbScenes)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGetNb():nbScenes:");

    *nbScenes = VN_elemdictGetNb();

    return 0;
}

// Needs the scene table, and doesn't test whether the dictionary exists. The core's own scene may
// have other list numbers, so it is copied from the table. For another one, dictionary 3 gives
// lists 6 and 7.
QLN_Scene qln_sceneOfDict(int dictIndex)
{
    const QLN_Scene &defaultScene = qln_sceneTable->defaultScene;
    return dictIndex == defaultScene.dictIndex
               ? defaultScene
               : QLN_Scene{dictIndex, 2 * dictIndex, 2 * dictIndex + 1, defaultScene.chapIds};
}

int QLN_sceneGet(int nbScenes, QLN_Scene *scenes)
{
    if (!scenes)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneGet():scenes:");
    if (!qln_sceneTable)
        return VN_error(VN_ERR_INTERNAL, "build/scene", __LINE__);

    int status = 0;
    // A wrong count is remembered, but the array is filled all the same.
    if (nbScenes != VN_elemdictGetNb())
        status = VN_error(QLN_ERR_COUNT, "QLN_sceneGet(): nbScenes has wrong count");

    int filled = 0;
    // Numbers can have gaps. If dictionaries 0, 2 and 3 exist and nbScenes is 2, the handles of 0
    // and 2 are given.
    for (int i = 0; i < VN_nbElemDicts && filled < nbScenes; ++i)
        if (VN_elemdictExists(i))
            scenes[filled++] = qln_sceneOfDict(i);
    // With room for five and three scenes, the last two handles are marked as destroyed instead of
    // keeping what the client had there.
    for (; filled < nbScenes; ++filled)
        scenes[filled].dictIndex = scenes[filled].grafIndex = scenes[filled].fcvGrafIndex = -1;

    return status;
}
