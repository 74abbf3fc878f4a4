// The slots in which scenes keep their state while another one is current

#include "sceneapi/scene_table.h"

#include <stdlib.h>
#include <string.h>

#include <utility>

#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/database/setupfile.h"
#include "core/kinematics/particle.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "sceneapi/types.h"

// Keeps one slot per scene, indexed by the scene's dictionary index, in parallel arrays that grow
// together. Initialization checks the versions, then adopts a table that already exists or builds
// one whose default slot takes over the core's state. Later slots are appended with start values,
// and nbScenes rises only after a slot is complete. Cameras have their own count, since most slots
// get theirs later, on request. The accessors return null for a scene that doesn't exist or has no
// slot yet.
QLN_SceneTable *qln_sceneTable = nullptr;

static constexpr const char *coreVersion = "3Dv3.70.2", *kitVersion = "SDKv1.70.2";

// --- slots

static bool exists(const QLN_Scene *scene)
{
    // The null test comes first because the others read the handle. A scene needs its dictionary
    // and both of its graph lists; if one is gone, the handle is no longer valid.
    return scene && VN_elemdictExists(scene->dictIndex) && VN_grafListExists(scene->grafIndex) &&
           VN_grafListExists(scene->fcvGrafIndex);
}

int qln_sceneVerify(const QLN_Scene *scene)
{
    return exists(scene) ? 0 : VN_error(QLN_ERR_SCENE, "qln_sceneVerify(): Invalid scene referenced");
}

static bool hasSlot(const QLN_Scene *scene)
{
    // A dictionary can exist before a slot has been added for it, so its index is compared with
    // the count as well.
    return qln_sceneTable && exists(scene) && scene->dictIndex < qln_sceneTable->nbScenes;
}

VN_UpdList *qln_sceneGetUpdateList(const QLN_Scene *scene)
{
    // This address points into the array itself, which may move when a slot is added, so it must
    // not be kept across the creation of a scene. The same holds for the play control, but not for
    // the render control and the camera, which are allocated one by one.
    return hasSlot(scene) ? &qln_sceneTable->updateLists[scene->dictIndex] : nullptr;
}

VN_RenControl *qln_sceneGetRenCtrl(const QLN_Scene *scene)
{
    return hasSlot(scene) ? qln_sceneTable->renControls[scene->dictIndex] : nullptr;
}

QLN_PlayControl *qln_sceneGetPlayCtrl(const QLN_Scene *scene)
{
    return hasSlot(scene) ? &qln_sceneTable->playControls[scene->dictIndex] : nullptr;
}

VN_Camera *qln_sceneGetCamera(const QLN_Scene *scene)
{
    // Checked against nbCameras instead of nbScenes: a scene can have a slot and still no camera,
    // and then the result is null.
    const bool hasCamera = qln_sceneTable && exists(scene) && scene->dictIndex < qln_sceneTable->nbCameras;
    return hasCamera ? qln_sceneTable->cameras[scene->dictIndex] : nullptr;
}

// --- growth

// Adds a cleared entry at the end and returns it. Returns null without memory, and leaves the array as it was
template <class T>
static T *addEntry(T *&array, int count)
{
    // The entries are moved as plain bytes, so T must be a type that allows this. The count is
    // left to the caller; a second call with the same count clears that entry anew.
    auto *grown = static_cast<T *>(VN_realloc(array, sizeof(T) * (size_t(count) + 1)));
    if (!grown)
        return nullptr;

    array = grown;
    return new (&array[count]) T();
}

static int addControls(int slot, bool ofCore)
{
    VN_RenControl **control = addEntry(qln_sceneTable->renControls, slot);
    QLN_PlayControl *play = addEntry(qln_sceneTable->playControls, slot);
    auto *render = static_cast<VN_RenControl *>(VN_calloc(1, sizeof(VN_RenControl)));
    // The pointer is stored before the check, so a failed allocation leaves a null in the entry.
    if (control)
        *control = render;
    if (!control || !play || !render)
        return VN_error(VN_ERR_MEMORY, "Insufficient memory for scene play & render control storage.");

    if (ofCore) {
        *render = VN_defaultControl;
        *play = qln_playCtrlOfCore();
        return 0;
    }

    // The memory is only zeroed so far; the nested parts for fading, fog and the tracer have start
    // values of their own, set after the general ones.
    VN_renControlInit(render);
    VN_fadeInit(&render->fade);
    VN_fogInit(&render->fog);
    VN_mentalRayInit(&render->tracer);
    qln_playCtrlInit(play);

    return 0;
}

static int addChannelSetup(int slot)
{
    return addEntry(qln_sceneTable->channelSetups, slot)
               ? 0
               : VN_error(VN_ERR_MEMORY, "Insufficient memory for channel setup storage.");
}

// The evaluation remembers the list that it used last. That may be one of these, which move when the array grows.
static int addUpdateList(int slot)
{
    // The position has to be worked out before the array grows, since the old addresses mean
    // nothing afterwards. If the last list was the third of four, index is 2, and the evaluation
    // is then pointed at entry 2 of the new array.
    const VN_UpdList *before = qln_sceneTable->updateLists, *last = VN_updListGetCurrent();
    const bool isInTable = before && last >= before && last < before + slot;
    const ptrdiff_t index = isInTable ? last - before : 0;
    if (!addEntry(qln_sceneTable->updateLists, slot))
        return VN_error(VN_ERR_MEMORY, "Insufficient memory for scene updateList storage.");

    if (isInTable)
        vn_updListSetCurrent(&qln_sceneTable->updateLists[index]);
    return 0;
}

static int addManipulation(int slot, bool ofCore)
{
    VN_Manipulation *settings = addEntry(qln_sceneTable->manipSettings, slot);
    if (!settings)
        return VN_error(VN_ERR_MEMORY, "scene global manipulation flags.");

    // VN_manipulationInit writes its start values into the global, from where they are copied to
    // the slot. The temporary value keeps this from changing the settings of the current scene.
    const TemporaryValue current(VN_glbManip);
    if (!ofCore)
        VN_manipulationInit();
    *settings = VN_glbManip;
    return 0;
}

static int addParticles(int slot, bool ofCore)
{
    VN_ParticleStatus *particles = addEntry(qln_sceneTable->particles, slot);
    if (!particles)
        return VN_error(VN_ERR_MEMORY, "scene particles.");

    *particles = ofCore ? vn_particleStatus : vn_particleSetupMake();
    return 0;
}

// New scenes begin with the preferences that the process had at its start.
static int addPreferences(int slot)
{
    // Taken once, when the first slot is added, and reused for later slots, so preferences changed
    // in the meantime don't leak into new scenes.
    static const VN_ScenePreferences start = VN_scenePreferencesGet();
    VN_ScenePreferences *preferences = addEntry(qln_sceneTable->preferences, slot);
    if (!preferences)
        return VN_error(VN_ERR_MEMORY, "scene preferences.");

    *preferences = start;
    return 0;
}

static int addSlot(int slot)
{
    // The default scene must already be entered in the table, or this comparison would pick the
    // wrong slot to take over the core's state.
    const bool ofCore = slot == qln_sceneTable->defaultScene.dictIndex;
    if (ofCore) {
        // Only the default slot gets its camera right away, because that camera exists already.
        // This also fills in cameras for slots before it.
        if (const int status = qln_sidCameraReallocate(/*forCameraCreate=*/0))
            return status;
    } else if (VN_cusStatPersistentListsAdd() == -1)
        return VN_error(VN_ERR_ERROR, "Error allocating memory.");

    if (addControls(slot, ofCore) || addChannelSetup(slot) || addUpdateList(slot))
        return VN_error(VN_ERR_ERROR, "Error allocating memory.");

    if (const int status = addManipulation(slot, ofCore))
        return status;
    if (const int status = addParticles(slot, ofCore))
        return status;

    return addPreferences(slot);
}

int qln_sceneAddStorage(int dictIndex)
{
    // Slots are added without gaps, as the index of a slot is its place in the arrays. With
    // nbScenes = 2 and dictIndex = 4, slots 2, 3 and 4 are added and the count ends at 5. An index
    // that has its slot already adds nothing.
    while (qln_sceneTable->nbScenes <= dictIndex) {
        if (const int status = addSlot(qln_sceneTable->nbScenes))
            return status;
        ++qln_sceneTable->nbScenes;
    }
    return 0;
}

// Frees the large parts only. Slots are never used again: the handle of a destroyed scene must not mean another one.
void qln_sceneFreeStorage(int dictIndex)
{
    // A reference, so that the null assigned below lands in the table and no freed pointer stays
    // behind there.
    VN_RenControl *&control = qln_sceneTable->renControls[dictIndex];
    VN_renControlFreeTexts(control);
    free(control);
    control = nullptr;
    vn_cusStatPersistentListsFree(dictIndex);
    vn_chnDispose(std::exchange(qln_sceneTable->channelSetups[dictIndex], nullptr));
    free(std::exchange(qln_sceneTable->particles[dictIndex].Name, nullptr));

    // The scene may never have asked for its camera, and then the array can be too short for this
    // index.
    if (dictIndex < qln_sceneTable->nbCameras) {
        VN_Camera **camera = &qln_sceneTable->cameras[dictIndex];
        cameraFree(*camera);
        disposeCamera(camera);
    }
}

static VN_Camera *cameraFor(int slot)
{
    // The default slot shares the camera of the process and doesn't copy it.
    if (slot == qln_sceneTable->defaultScene.dictIndex)
        return VN_procData->camera;

    VN_Camera *camera = VN_newCamera("Camera1", VN_CAMERA_PERSPECTIVE);
    if (camera)
        camera->aspect = camera->customAspect;
    return camera;
}

// While a slot is being added, nbScenes doesn't count it yet. When a scene asks for its camera, it does.
int qln_sidCameraReallocate(int forCameraCreate)
{
    // With three finished slots, adding the fourth asks for 4 cameras, while a request from an
    // existing scene asks for 3.
    const int wanted = qln_sceneTable->nbScenes + (forCameraCreate ? 0 : 1);
    for (int &count = qln_sceneTable->nbCameras; count < wanted; ++count) {
        VN_Camera **camera = addEntry(qln_sceneTable->cameras, count);
        // The count rises only after the camera exists, so a failure here leaves the entry
        // uncounted and a later call tries it again.
        if (!camera || !(*camera = cameraFor(count)))
            return VN_error(VN_ERR_MEMORY, "qln_sidCameraReallocate");
    }
    return 0;
}

// --- versions

// Reads the next number and moves `text` behind it; -1 at the end of the text
static int64_t nextNumber(const char *&text)
{
    text += strcspn(text, "0123456789");
    if (!*text)
        return -1;

    int64_t number = 0;
    for (; *text >= '0' && *text <= '9'; ++text)
        if (number < INT32_MAX)
            number = number * 10 + (*text - '0');
    return number;
}

// Compares the numbers in both texts one by one. A text that ends earlier is the older version: 3.70 comes before
// 3.70.2
static int qln_versionCompare(const char *a, const char *b)
{
    // A missing version is older than any text, and two missing ones are equal.
    if (!a || !b)
        return (a != nullptr) - (b != nullptr);

    int64_t inA, inB;
    do {
        // For 3.70 and 3.70.2 the pairs are 3 and 3, 70 and 70, then -1 and 2, which gives -1. If
        // both texts end together, the pair is -1 and -1, the loop stops and the result is 0.
        inA = nextNumber(a);
        inB = nextNumber(b);
    } while (inA == inB && inA >= 0);

    return (inA > inB) - (inA < inB);
}

int QLN_versionCheck(const char *releaseTitle)
{
    // A title that is null or starts differently counts as too old. The 3 in the prefix is
    // compared as a number too, but is the same on both sides.
    return releaseTitle && strncmp(releaseTitle, "3Dv", 3) == 0
               ? qln_versionCompare(releaseTitle, coreVersion)
               : -1;
}

static int refuseVersion(int code, const char *text)
{
    VN_error(code, "QLN_sceneInitInternal:");
    if (!VN_standaloneRenderer)
        VN_statusDisplayMessage(text, VN_SEVERITY_ERROR);
    return code;
}

static int checkVersions(const char *sdkVersion)
{
    const int core = QLN_versionCheck(VN_cusGetReleaseTitle());
    if (core < 0)
        return refuseVersion(QLN_ERR_OLD_CORE, "VANTOR|3D version too old for QUILLON enabler");
    if (core > 0)
        return refuseVersion(QLN_ERR_OLD_API, "QUILLON enabler version too old for VANTOR|3D");
    // Only a client newer than this kit is refused. The null that QLN_sceneInit passes compares as
    // older and so gets through.
    if (qln_versionCompare(sdkVersion, kitVersion) > 0)
        return refuseVersion(QLN_ERR_NEW_CLIENT, "QUILLON enabler version too old for the custom effect");

    return 0;
}

// --- start

int QLN_sceneInit()
{
    return QLN_sceneInitInternal(nullptr);
}

int QLN_sceneInitInternal(const char *sdkVersion)
{
    if (const int status = checkVersions(sdkVersion))
        return status;

    // An effect that runs in the application uses the application's scenes.
    if (!qln_sceneTable)
        qln_sceneTable = static_cast<QLN_SceneTable *>(VN_customInitDataGet());
    if (qln_sceneTable)
        return 0;

    VN_grafListCreate();
    const QLN_Scene defaultScene = qln_sceneOfCore();
    qln_sceneTable = static_cast<QLN_SceneTable *>(VN_calloc(1, sizeof(QLN_SceneTable)));
    if (!qln_sceneTable)
        return VN_error(VN_ERR_ERROR, "Error allocating memory.");

    // Has to come before the storage is added, because the slots are compared with this handle to
    // find the one that takes over the core's state.
    qln_sceneTable->defaultScene = defaultScene;
    if (qln_sceneAddStorage(defaultScene.dictIndex) != 0) {
        // With the pointer null again, the accessors find no slots and another initialization
        // starts from the beginning.
        qln_sceneTable = nullptr;
        return VN_error(VN_ERR_ERROR, "Error allocating memory.");
    }

    QLN_verifyFlagInitialize();
    // Published only once the default slot is complete, so nobody can pick up a half-built table
    // through the init data.
    VN_customInitDataSet(qln_sceneTable);

    return 0;
}
