// Renders with the external ray tracer: the frames of a sequence, or one frame with quick settings for the editors.

#include <stdlib.h>

#include <string>
#include <utility>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/render_choice.h"
#include "core/matter/udf.h"
#include "core/model/instance.h"
#include "core/mrTrans/tracer_run.h"
#include "core/picture/picture.h"
#include "core/render/render_dictionary.h"
#include "core/render/sampling/picture_effects.h"
#include "core/render/sequence.h"
#include "core/render/subregion.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary.h"
#include "core/system/temporary_value.h"
#include "core/system/tokens.h"

namespace
{

// Pauses, so that the user can read the message; callers pass 0 when frames are rendered in a row.
void tell(const char *text, int severity, float seconds)
{
    VN_statusDisplayMessage(text, severity);
    VN_pause(seconds);
}

// The current scene as a dictionary for the tracer
class RenderDictionary
{
  public:
    RenderDictionary()
    {
        VN_setRegisterInstMatArraysBool(/*on=*/0);
        VN_makeUDFArrayRelations();
        defaultMaterial = VN_createRenderDictionary(scene, &render, expands, addsDefault);
    }
    // Takes the same scene, `render` and `expands` as the constructor's call, and the material
    // which that call returned. Keep the two calls in step.
    ~RenderDictionary() { VN_deleteRenderDictionary(scene, &render, defaultMaterial, expands); }
    RenderDictionary(const RenderDictionary &) = delete;

    // Kept from construction on, so that the destructor passes the dictionary that `render` was
    // made from, even if another one has become current.
    VN_ElemDict *const scene = vn_currentDict();
    VN_ElemDict render = {};

  private:
    static constexpr int expands = 1, addsDefault = 1;
    __VN_Elem *defaultMaterial;
};

// Limits the camera's blur to what the tracer supports while the object lives.
class BlurClamped
{
  public:
    // `former` receives the earlier limit through the pointer, and the destructor hands it back
    // with the same `batch`.
    explicit BlurClamped(int isBatch) : batch(isBatch) { VN_clampMaxcoc(batch, &former); }
    ~BlurClamped() { VN_assignMaxcoc(batch, former); }
    BlurClamped(const BlurClamped &) = delete;

  private:
    int batch;
    float former = 0;
};

// The common last step of sequences and previews. It works on its own copy of the settings, in
// which the output is forced to the tracer, and returns what the tracer run reports. `pictures`
// may be null if the caller doesn't need the list of finished pictures.
bool run(RenderDictionary *dictionary, const VN_RenControl &control, bool batch, int modelChoice,
         bool preview, std::vector<vn_FinishedPicture> *pictures = nullptr)
{
    VN_renderExecuteParms parms = {};
    parms.renderDict = &dictionary->render;
    parms.sceneDict = dictionary->scene;
    parms.control = control;
    parms.control.output = VN_RENDER_TRACER;
    parms.modelChoice = modelChoice;
    parms.batch = batch;
    VN_Camera *camera = VN_getRenderCamera(/*verbose=*/0);
    // A list with one entry, which is a local variable: `parms` must not be used after this
    // function returns.
    parms.cameras = &camera;
    parms.nbCameras = 1;
    parms.verbose = control.tracer.mrverbos;
    int index;
    const __VN_Elem *scene = VN_elemdictGetElemFromScene(&dictionary->render, &index);
    parms.sceneName = scene && scene->listNode ? scene->listNode->fullName : nullptr;
    parms.mutex = parms.sceneOutput = -1;
    parms.catchFaults = 1;
    parms.pictures = pictures;

    // Lives until the function returns, so the limit holds for the tracer run and for the cleanup
    // after it.
    const BlurClamped clamped(batch);
    const bool isWhole = VN_mentalRunTracer(&parms, preview);
    VN_cleanupTranslator(&parms);
    return isWhole;
}

// Decides whether a sequence goes through the tracer, or into a scene file: if there is no tracer, or the user wants a
// file
void chooseOutput(VN_RenControl *control, bool batch)
{
    VN_MentalRay &tracer = control->tracer;
    const float pause = batch ? 0 : 1;
    // Batch renders don't use the display. This must come before the tests below, which can only
    // switch it off.
    control->dispfb = !batch;
    if (!tracer.mroutfil && !getenv("VN_MI_TRACER")) {
        tracer.mroutfil = 1;
        tell("VN_MI_TRACER isn't set: the render goes into a file.", VN_SEVERITY_WARNING, pause);
    }
    if (tracer.mroutfil)
        control->dispfb = 0;
    // The restrictions for contours matter only if the tracer makes the picture now, not if a
    // scene file is written.
    if (!tracer.mrcont || tracer.mroutfil)
        return;

    // Clears the switch in any case, but tells the user only if it was on. In a batch it is
    // already 0, so there is no message.
    if (std::exchange(control->dispfb, int16_t(0)))
        tell("Contours can't be shown while they are rendered.", VN_SEVERITY_WARNING, pause);
    // Any other value also becomes 0, but without a message.
    if (std::exchange(tracer.mrameth, 0) == 1)
        tell("Contours are rendered with ray classification.", VN_SEVERITY_WARNING, pause);
}

} // namespace

// Makes the frames and fills `pictures`. The dictionary and the temporary settings end with this
// function, before the caller works on the finished files. Returns false if there is nothing to
// render or the run wasn't complete.
static bool trace(bool batch, std::vector<vn_FinishedPicture> *pictures)
{
    if (!batch && !VN_checkHighlightedWindow())
        return false;
    VN_initializePreviewStruct(&VN_prevStruct);
    // Declared before the dictionary, so that it is in force while the dictionary is built,
    // rendered and deleted.
    const vn_IgnoreDopeZone wholeSceneMoves;
    RenderDictionary dictionary;
    // A host needs its frame even if nothing is visible.
    if (!batch && !VN_checkAllModels(&dictionary.render, VN_VISIBLE_MODELS)) {
        tell("No models visible", VN_SEVERITY_WARNING, /*seconds=*/2);
        return false;
    }

    // Must precede the copy on the next line, which takes over the changed value.
    const TemporaryValue wholeFrame(VN_defaultControl.prvsbfrm, 0);
    VN_RenControl control = VN_defaultControl;
    chooseOutput(&control, batch);
    // `control` gets a pointer into this string, so the string must outlive the run and stay
    // unchanged after `data()`. An empty name becomes "out.mi", "shot" becomes "shot.mi", and
    // "shot.mi" stays.
    std::string file = VN_emptyString(control.tracer.mroutnam) ? "out.mi" : control.tracer.mroutnam;
    if (!file.ends_with(".mi"))
        file += ".mi";
    control.tracer.mroutnam = file.data();

    VN_mentalShaderScan(&dictionary.render, &control, /*wholeScene=*/1);
    // Writing a scene file makes no pictures, so the list isn't passed on and the caller's stays
    // empty.
    return run(&dictionary, control, batch, VN_VISIBLE_MODELS, /*preview=*/false,
               control.tracer.mroutfil ? nullptr : pictures);
}

// The effects are applied before the pictures are marked as rendered, and both steps also run
// after an incomplete render, for the pictures that were finished. Only paths that end with ".pic"
// are marked.
int VN_sequenceRenderMental(int batch)
{
    std::vector<vn_FinishedPicture> pictures;
    const bool isWhole = trace(batch, &pictures);
    vn_applyEffectsToFiles(pictures);
    for (const vn_FinishedPicture &picture : pictures)
        if (picture.path.ends_with(".pic"))
            vn_markRendered(picture.path.c_str());
    return isWhole;
}

// Settings for speed, not quality, and without files that would be left behind
static void usePreviewSettings(VN_RenControl *control)
{
    const VN_RenSwitches &own = control->prv;
    const bool isFine = own.dotxt; // the main switch for all the others
    control->dotxt = own.dotxt;
    control->do2dtxt = isFine && own.do2dtxt;
    control->do3dtxt = isFine && own.do3dtxt;
    control->doreflct = isFine && own.doreflct;
    control->dorefrct = isFine && own.dorefrct;
    control->doshadow = isFine && own.doshadow;
    // Motion blur doesn't depend on the main switch: it is taken over even if `dotxt` is off.
    control->domotblr = own.domotblr;
    control->xres = own.xres;
    control->yres = own.yres;

    control->prescrpt = control->pstscrpt = nullptr;
    control->onfields = 0;
    control->jump = 0;
    // First and last frame are the same, so the range holds just the current frame.
    control->rstrtfrm = control->rendfrm = int16_t(VN_frameCurrent);
    control->rfrminc = 1;

    VN_MentalRay &tracer = control->tracer;
    // With `mroutfil` at 0 no scene file is written, which is why the preview needs the tracer
    // itself and doesn't call `chooseOutput`.
    tracer.mroutfil = tracer.mroutfrm = tracer.mrcont = tracer.mrzpic = tracer.mrnormal = tracer.mrverbos = 0;
    tracer.mroutnam = nullptr;
    tracer.mrantali = tracer.mrmotblr = tracer.mrdesat = 0;
    tracer.mradapt = 1;
    tracer.mrmaxsmp = 0;
    tracer.mrminsmp = -2;
    tracer.mrcontrr = tracer.mrcontrg = tracer.mrcontrb = tracer.mrcontra = 0.2f;
    tracer.mrameth = 1;
    tracer.mrbspsiz = 6;
    tracer.mrbspdep = 40;
    tracer.mrfiltt = 1;
}

// Renders the current frame once with the quick settings, for the visible or the selected models
// depending on `mode`. Each check returns early with a message, and the dictionary and the changed
// default setting are then restored by their destructors.
void VN_mentalPreview(int mode)
{
    if (!VN_checkHighlightedWindow())
        return VN_pause(/*seconds=*/2);
    vn_dopeCatchUp();
    RenderDictionary dictionary;
    const TemporaryValue wholeFrame(VN_defaultControl.rndsbfrm, 0);
    if (!VN_checkAllModels(&dictionary.render, mode))
        return tell(mode == VN_SELECTED_MODELS ? "No models visible or selected for preview"
                                               : "No models visible",
                    VN_SEVERITY_WARNING, /*seconds=*/2);
    if (!getenv("VN_MI_TRACER"))
        return tell("Env variable VN_MI_TRACER is not set", VN_SEVERITY_ERROR, /*seconds=*/1);

    VN_RenControl control = VN_defaultControl;
    usePreviewSettings(&control);
    Temporary folder;
    if (!folder.makeFolder(VN_temporaryDirectory()))
        return VN_displayStatusError("There is no place for the preview's picture");
    // `rleprefx` points into this string, and the string names a place in `folder`: both must live
    // until `run` has returned.
    std::string picture = folder.path() + "/preview";
    control.rleprefx = picture.data();

    // The scan covers the whole scene only if all visible models are shown, not for a preview of
    // selected ones.
    VN_mentalShaderScan(&dictionary.render, &control, mode == VN_VISIBLE_MODELS);
    run(&dictionary, control, /*batch=*/false, mode, /*preview=*/true);
}
