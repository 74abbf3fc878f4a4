// Renders the frames that a scene's render control asks for

#include <stdlib.h>
#include <unistd.h>

#include "core/database/dbdir.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/hiddenline.h"
#include "core/render/sequence.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "sceneapi/database.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/settings.h"

// --- where the pictures go

// The folder that was set; else that of pictures in the database that is written to; else the current folder.
static int choosePictureDirectory()
{
    if (VN_picturePath && access(VN_picturePath, F_OK) == 0)
        return 0;

    int database = 0;
    if (const int status = QLN_databaseGetCurrent(&database, /*input=*/0))
        return status;

    VN_DbInfo *db = nullptr;
    if (database != 0) {
        if (const int status = QLN_databaseQLN2VANT(database, &db))
            return status;
        VN_dbSetChapter(db, "RENDER_PICTURES");
        VN_dbfilepathBuild(db);
    }

    const bool intoDatabase = db && VN_dbChapterCheckAccess(db, W_OK);
    VN_strSet(&VN_picturePath, intoDatabase ? db->curChapPath : VN_cwd);

    return 0;
}

// --- the kinds of renders

struct TracerWork {
    VN_ProcData scene;
    int isDone = 0;
};

// Each thread has its own record of the scene that it works on.
static void qln_tracerThread(void *argument)
{
    TracerWork *work = static_cast<TracerWork *>(argument);
    VN_threadStorageInit(&work->scene);
    work->isDone = VN_sequenceRenderMental(/*batch=*/1);
}

// The renderer has already reported the reason of a failure.
static int statusOf(bool isDone)
{
    return isDone ? 0 : VN_ERR_ERROR;
}

static int traceInThread()
{
    TracerWork work = {*VN_procData};
    const int thread = VN_mrthreadCreate(qln_tracerThread, &work, /*priority=*/0);
    if (thread == -1)
        return VN_error(VN_ERR_ERROR, "Unable to create Mental Ray thread");

    int status = 0;
    if (!VN_mrthreadWait(thread))
        status = VN_error(VN_ERR_ERROR, "Unable to wait for Mental Ray thread");
    if (!VN_mrthreadDestroy(thread) && status == 0)
        status = VN_error(VN_ERR_ERROR, "Unable to destroy Mental Ray thread");

    return status ? status : statusOf(work.isDone);
}

static int renderAs(int type)
{
    switch (type) {
    case VN_RENDER_WIRE:
        return statusOf(VN_sequenceWireFrame());
    case VN_RENDER_HIDDEN1:
    case VN_RENDER_HIDDEN2:
        return statusOf(VN_sequenceHiddenLine(type == VN_RENDER_HIDDEN1));
    case VN_RENDER_BUILT_IN:
        return statusOf(VN_sequenceRender());
    case VN_RENDER_TRACER:
        if (VN_standaloneRenderer)
            return traceInThread();
        return statusOf(VN_sequenceRenderMental(/*batch=*/0));
    default:
        VN_error(VN_ERR_ERROR, "Rendering type not supported or improperly specified.  Using \n the Vantor "
                               "Renderer...\n");
        VN_sequenceRender();
        return VN_ERR_ERROR;
    }
}

// Without a screen the frames only go into files.
static int renderFrames(const QLN_Scene *scene)
{
    const TemporaryValue window(VN_defaultControl.dispfb, !VN_standaloneRenderer),
        file(VN_defaultControl.outtofil);
    if (VN_standaloneRenderer)
        VN_defaultControl.outtofil = 1;

    int type = 0;
    const int status = QLN_sceneGetRenCtrlRenderType(scene, &type);
    return status == 0 ? renderAs(type) : status;
}

int QLN_sceneRender(const QLN_Scene *scene)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneRender()scn:");

    return qln_inScene(scene, [&] {
        char *const formerPath = stringCopy(VN_picturePath);
        int status = choosePictureDirectory();
        if (status == 0)
            status = renderFrames(scene);

        VN_strSet(&VN_picturePath, formerPath);
        free(formerPath);

        return status;
    });
}
