// Starts the core for clients without a user interface

#include <filesystem>
#include <string>

#include "core/database/elemdict.h"
#include "core/database/elementfile.h"
#include "core/database/settings.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/kinematics/particle.h"
#include "core/matter/camera.h"
#include "core/matter/matter_start.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "platform/irix/plain_floats.h"
#include "sceneapi/scene.h"

// Leaves two lists: the one made current here, which gets the default camera unselected, and a
// further one for VN_scngl.
static void startGrafLists()
{
    VN_grafListCreate();
    VN_procData->camera = VN_newCamera("Perspective_def", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(&VN_grafLists[VN_procData->grafIndex], VN_procData->camera, VN_GRAF_CAMERA,
                       VN_ADD_UNSELECTED);

    // A negative index reports that no list could be added. VN_scngl is then null rather than an
    // address in front of the array.
    const int curves = VN_grafListAdd();
    VN_scngl = curves < 0 ? nullptr : &VN_grafLists[curves];
}

static void startSettings()
{
    VN_schematicInfoInit();
    VN_manipulationInit();
    VN_animationInfoInit();
    VN_matterInit();
    VN_cusInit();
}

static void readIcons(const std::string &resources)
{
    VN_lightIcon = VN_omodelBinaryRead((resources + "/LIGHT_ICON").c_str(), /*model=*/nullptr, /*mode=*/0);
    VN_bulbIcon = VN_omodelBinaryRead((resources + "/BULB_ICON").c_str(), /*model=*/nullptr, /*mode=*/0);
    VN_cameraIcon = VN_omodelBinaryRead((resources + "/CAMERA_ICON").c_str(), /*model=*/nullptr, /*mode=*/0);
}

// Fails only if the dictionaries can't be read. What is set before them stays set, and is simply
// set again if QLN_InitInternal() calls this another time.
static bool startCore(const char *resources, bool loadDatabases)
{
    // With an error code, current_path() returns an empty path on failure instead of throwing a
    // filesystem error, so an unreadable working directory doesn't stop the start.
    std::error_code unknown;
    VN_strSet(&VN_cwd, std::filesystem::current_path(unknown).c_str());
    VN_strSet(&VN_resdir, resources);

    VN_historySetActive(0);
    VN_standaloneRenderer = 1;
    VN_schematicNoRefresh(1); // there is no view of it
    if (!VN_initDictionaries(resources, /*readAll=*/1, loadDatabases))
        return false;

    startGrafLists();
    startSettings();
    readIcons(resources);
    VN_initParticle();
    VN_initWave();
    VN_metaballInit();
    VN_duplicationInfoInit(/*full=*/1);

    return true;
}

int QLN_Init(const char *resourcePath, int loadDatabases)
{
    return QLN_InitInternal(resourcePath, loadDatabases, /*sdkVersion=*/nullptr);
}

// A host may hold several tools, and each of them calls this. The scenes of earlier tools have to stay.
int QLN_InitInternal(const char *resourcePath, int loadDatabases, const char *sdkVersion)
{
    const irix::PlainFloats plain;
    if (!resourcePath)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_Init():path:");

    // Becomes true only when a start succeeds. From then on, resourcePath still must not be null,
    // but neither it nor loadDatabases has an effect. After a failed start, the next call tries
    // again with its own arguments.
    static bool started = false;
    if (!started)
        started = startCore(resourcePath, loadDatabases);

    return started ? QLN_sceneInitInternal(sdkVersion) : VN_ERR_ERROR;
}
