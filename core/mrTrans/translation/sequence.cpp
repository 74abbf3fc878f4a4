// Writes the text of a whole run: a header and then all frames. Several machines may share a sequence: each frame is
// rendered by the machine that has created its lock file.

#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <stdlib.h>
#include <string.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <utility>

#include "core/anim/fcurve.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/matter/camera.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/scene_text.h"
#include "core/matter/udf.h"
#include "core/mrTrans/tracer_run.h"
#include "core/mrTrans/tracer_run/run_lock.h"
#include "core/mrTrans/translation/geometry.h"
#include "core/mrTrans/translation/pictures.h"
#include "core/mrTrans/translation/statements.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/render/render_dictionary.h"
#include "core/render/sampling/picture_effects.h"
#include "core/system/child_process.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/parallel.h"
#include "core/system/pipeio.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

using OwnedText = std::unique_ptr<char, void (*)(void *)>;

namespace
{

// Reserves a frame for this machine as long as the object exists. `file` is the picture or the scene file of the
// frame
class FrameLock
{
  public:
    explicit FrameLock(const std::string &file) : name(file + ".sema")
    {
        // O_EXCL makes the check and the creation one step, so only one machine succeeds. EEXIST
        // means that another one has the frame, which isn't an error.
        descriptor = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0);
        if (descriptor < 0 && errno != EEXIST)
            sfatal("cannot lock a frame with %s: %s", name.c_str(), strerror(errno));
        // This check has to follow the lock. If it came first, another machine could finish the
        // frame and unlock it in between, and the frame would be rendered twice.
        if (descriptor >= 0 && access(file.c_str(), F_OK) == 0)
            release(); // another machine has rendered it
    }
    ~FrameLock() { release(); }
    FrameLock(const FrameLock &) = delete;

    bool isHeld() const { return descriptor >= 0; }

    void release()
    {
        // Only a held lock is removed, so the file of another machine stays. The descriptor
        // becomes -1, so a second call, such as that of the destructor, does nothing.
        if (descriptor >= 0) {
            close(std::exchange(descriptor, -1));
            unlink(name.c_str());
        }
    }

  private:
    std::string name;
    int descriptor;
};

// Translates one run. translate() chooses between a file for each frame and one text for all; both
// ways lead through writeFrames() and translateFrame(). On the way the scene moves through the
// frames, so the destructor puts the frame number and the scene back, also after an exception.
class Sequence
{
  public:
    explicit Sequence(VN_renderExecuteParms *parameters);
    ~Sequence();
    Sequence(const Sequence &) = delete;

    void translate();

  private:
    struct SequenceFrame {
        int frame, index, field; // `index` is that of the frame in the run; index and field count from 0
    };

    static float timeOf(const SequenceFrame &sequenceFrame)
    {
        const vn_FieldMoment moment(sequenceFrame.field);
        return vn_shownTime(sequenceFrame.frame);
    }
    int nbFields() const { return VN_ren.onfields ? 2 : 1; }
    int fieldNumber(const SequenceFrame &sequenceFrame) const
    {
        // 1 or 2 with fields; -1 keeps the field out of the file name.
        return VN_ren.onfields ? sequenceFrame.field + 1 : -1;
    }
    void writeFrames();
    void translateFrame(const SequenceFrame &sequenceFrame);
    void writeFrame(const SequenceFrame &sequenceFrame);
    void writeFrameFile(const SequenceFrame &sequenceFrame, const std::string &file);
    void writeHeader() const;
    void writeStillPictures();
    void evaluate(const SequenceFrame &sequenceFrame);
    void evaluateAt(float time) const;
    void writeScript(const char *script, const SequenceFrame &sequenceFrame) const;
    bool waitFor(const std::string &picture) const;
    void waitForTracer() const;

    VN_renderExecuteParms *parms;
    const int frameBefore = VN_frameCurrent;
    bool hasMoved = false;           // whether the scene was evaluated for other frames
    // A list, because splice can hand over its nodes: a FrameLock can't be copied, and destroying
    // one removes the lock file.
    std::list<FrameLock> unfinished; // frames that the tracer completes later
    const bool hasFileForEach;       // a scene file for each frame
    // Must stay before motion: members are initialized in the order of declaration, and motion
    // depends on this one.
    const bool blurs;
    vn_Motion motion;
    vn_TracedPictures pictures;
    const VN_KeepThreads threads;
};

} // namespace

// ---- Names

char *VN_generateMIPerFrameFileName(const char *base, int perFrame, int frame, int field)
{
    // scene.mi with frame 12 and field 2 becomes scene.12.2.mi, and with field -1 scene.12.mi.
    // Without perFrame, both numbers are ignored. The caller frees the result, which is null if
    // the copy fails.
    std::string name = base ? base : "";
    if (name.ends_with(".mi"))
        name.resize(name.size() - 3);
    if (perFrame)
        name += "." + std::to_string(frame);
    if (perFrame && field != -1)
        name += "." + std::to_string(field);
    char *text = stringCopy((name + ".mi").c_str());
    if (!text)
        VN_statusDisplayMessage("Memory error\n", VN_SEVERITY_ERROR);
    return text;
}

static std::string sceneFileOf(int frame, int field)
{
    const OwnedText name(VN_generateMIPerFrameFileName(VN_ren.tracer.mroutnam, /*perFrame=*/1, frame, field),
                         free);
    return name ? name.get() : "";
}

static std::string pictureOf(int frame, int field)
{
    const OwnedText name(
        VN_buildPicFileName(VN_ren.rleprefx, frame, VN_ren.onfields, field, /*withSuffix=*/0), free);
    // Without a known suffix the name ends in .pic. translateFrame() locks and awaits the file
    // under this name, so it has to match what the tracer writes.
    const OwnedText suffix(VN_getRenderImgSuffix(VN_ren.tracer.mrsubtop), free);
    return std::string(name ? name.get() : "") + "." + (suffix ? suffix.get() : "pic");
}

// Quotes a text so that the shell reads it as one word
static std::string shellWord(const std::string &text)
{
    // An empty text isn't plain: without quotes the word would vanish, and the arguments after it
    // would move up.
    const bool isPlain = !text.empty() && std::all_of(text.begin(), text.end(), [](char c) {
        return isalnum(static_cast<unsigned char>(c)) || strchr("/._-+", c);
    });
    if (isPlain)
        return text;
    std::string word = "'";
    // A quote inside ends the quoted part, adds an escaped quote and opens a new part: it's
    // becomes 'it'\''s'.
    for (const char c : text)
        word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + "'";
}

// ---- Start and end of a text

static void writeEnd()
{
    VN_mrpipeFPRINTF("\n# The end...\n\n");
    vn_TextOutput::flush();
}

static std::string withoutQuotes(const std::string &quoted)
{
    return quoted.substr(1, quoted.size() - 2);
}

void Sequence::writeHeader() const
{
    const time_t now = time(nullptr);
    char date[64] = "\n";
    // The date brings its own newline, so the # after it in the format starts a new line.
    ctime_r(&now, date);
    const char *scene = parms->sceneName ? parms->sceneName : "";
    VN_mrpipeFPRINTF("#\n# generated from Vantor file %s\n# %s#\n",
                     withoutQuotes(vn_sceneQuoted(scene)).c_str(), date);
    VN_mrpipeFPRINTF("verbose %s\n", parms->verbose ? "on" : "off");
    if (VN_ren.tracer.mrlnkstr)
        VN_mrpipeFPRINTF("\n\n%s\n", VN_ren.tracer.mrlnkstr);
    VN_mrpipeFPRINTF("\n");

    VN_udfGenerateCodes();
    VN_udfGenerateLinks();
    VN_udfGenerateDeclares();
    if (VN_resdir)
        VN_mrpipeFPRINTF("$include %s\n", vn_sceneQuoted(std::string(VN_resdir) + "/vantor.mi").c_str());
    else
        VN_mrpipeFPRINTF("$include <vantor.mi>\n");
    if (parms->commandLine)
        VN_mrpipeFPRINTF("# raytracer call options: %s\n",
                         withoutQuotes(vn_sceneQuoted(parms->commandLine)).c_str());
}

// Defines all pictures that don't change once for the whole run, also for models that only become visible later.
void Sequence::writeStillPictures()
{
    const vn_RunLock locked(parms);
    pictures.defineStill(vn_TracedScene(parms->renderDict, parms->modelChoice == 1, /*hidden=*/true));
}

// ---- A frame

void Sequence::evaluate(const SequenceFrame &sequenceFrame)
{
    // Set even if the scene isn't evaluated, because shader parameters are written for
    // VN_frameCurrent.
    VN_frameCurrent = sequenceFrame.frame;
    if (!blurs && parms->mode == VN_TRACER_PREVIEW) // the scene is rendered as the user sees it
        return;

    // Tells the destructor to evaluate the scene again. A preview without blur doesn't get here
    // and leaves the scene as it was.
    hasMoved = true;
    const vn_FieldMoment moment(sequenceFrame.field);
    evaluateAt(vn_shownTime(sequenceFrame.frame));
}

void Sequence::evaluateAt(float time) const
{
    const vn_RunLock locked(parms);
    const TemporaryValue standalone(VN_standaloneRenderer, 1);
    VN_renderSceneUpdate(time, &VN_database.camera, parms->sceneDict, parms->renderDict);
    // The update may have changed the camera, so the copy from which the frame is written is taken
    // again.
    VN_database.camera = **parms->cameras;
}

// Makes the tracer run a script before or after the frame
void Sequence::writeScript(const char *script, const SequenceFrame &sequenceFrame) const
{
    if (VN_emptyString(script))
        return;
    // The script pre.sh with prefix shot, frame 12, index 2 and field 0 runs as: pre.sh shot 12 2
    // 1. The script isn't quoted, so it may bring arguments of its own.
    const std::string command =
        std::string(script) + " " + shellWord(VN_ren.rleprefx ? VN_ren.rleprefx : "") + " " +
        std::to_string(sequenceFrame.frame) + " " + std::to_string(sequenceFrame.index) + " " +
        std::to_string(sequenceFrame.field + 1);
    VN_mrpipeFPRINTF("system %s\n\n", vn_sceneQuoted(command).c_str());
}

void Sequence::writeFrame(const SequenceFrame &sequenceFrame)
{
    std::string progress = "Translating Frame " + std::to_string(sequenceFrame.frame);
    if (VN_ren.onfields)
        progress += "  Field " + std::to_string(sequenceFrame.field + 1);
    if (!parms->batch)
        progress += "... Escape ends it.";
    {
        const vn_RunLock locked(parms);
        vn_statusWork(progress.c_str());
    }

    // Has to come first: the traced scene and the camera matrix below are made from the evaluated
    // state.
    evaluate(sequenceFrame);
    VN_ElemDict *dict = parms->renderDict;
    const VN_Camera *camera = &VN_database.camera;
    vn_TracedScene scene(dict, parms->modelChoice == 1);
    float toCamera[4][4];
    vn_tracedCameraMatrix(camera, toCamera);

    writeScript(VN_ren.prescrpt, sequenceFrame);
    VN_mrpipeFPRINTF("frame %d %f\n\n", sequenceFrame.frame, vn_shownTime(sequenceFrame.frame));
    const vn_FieldMoment moment(sequenceFrame.field); // shader values are also those of the field
    VN_udfGenerateTextureDefs(sequenceFrame.frame, /*instance=*/nullptr);
    {
        const vn_RunLock locked(parms);
        // Puts the picture numbers and sizes into the scene's textures, so it must precede
        // vn_writeTextures.
        pictures.defineFrame(&scene, sequenceFrame.frame);
    }
    vn_writeLights(scene, toCamera, /*withShaders=*/true);
    vn_writeTextures(scene);
    vn_writeView(dict, VN_ren, camera, sequenceFrame.frame, sequenceFrame.field + 1);
    vn_writeMaterials(scene);
    vn_writeObjects(scene, toCamera, &motion);
    VN_mrpipeFPRINTF("end frame\n\n");
}

void Sequence::writeFrameFile(const SequenceFrame &sequenceFrame, const std::string &file)
{
    NewFile target(file.c_str());
    // Only this frame is lost, and the run goes on. translate() gives up in the same case, since
    // there all frames share the file.
    if (!target.file()) {
        const vn_RunLock locked(parms);
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot open mi file <%s>", file.c_str());
        return;
    }
    {
        const vn_TextOutput output(fileno(target.file()), &parms->stop, &parms->buffer);
        // Each file must stand alone. With an empty list and no still pictures, defineFrame()
        // defines all that the frame needs, numbered from 0.
        pictures = {};
        writeHeader();
        writeFrame(sequenceFrame);
        writeScript(VN_ren.pstscrpt, sequenceFrame);
        writeEnd();
    }
    // Placed after the block, so that the output object has ended before the file is kept.
    if (!target.keep())
        sfatal("cannot write %s", file.c_str());
}

// Waits for a picture; true: it exists. A tracer may be waiting itself, for more text before it renders, or after it
// couldn't write the picture. In batch nobody could stop it, so if it is idle for long, the run goes on.
bool Sequence::waitFor(const std::string &picture) const
{
    constexpr int longestIdle = 30; // tenths of a second
    double timeUsed = 0;
    // Counts the rounds in which the tracer used no processor time; 30 of them, about 3 seconds,
    // end the wait without a picture. If there is no tracer object, the count restarts in each
    // round, and only the picture, a stop or a broken pipe ends the wait.
    for (int idle = 0; access(picture.c_str(), R_OK) != 0; ++idle) {
        if (const double now = parms->tracer ? parms->tracer->processorTime() : 0;
            now != timeUsed || !parms->tracer) {
            timeUsed = now;
            idle = 0;
        }
        if (idle == longestIdle)
            return false;
        // No events are requested, so poll reports only conditions such as errors, and with the
        // timeout 0 it returns at once. POLLERR means that nobody reads the pipe any more.
        pollfd pipe = {parms->sceneOutput, 0, 0};
        if (parms->stop)
            throw vn_TranslationEnd{VN_TRACER_STOPPED};
        if (poll(&pipe, 1, 0) > 0 && pipe.revents & POLLERR)
            throw vn_TranslationEnd{VN_TRACER_BROKEN_PIPE};
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return true;
}

// The frame locks must stay until the tracer has ended, so that other machines leave these frames alone.
void Sequence::waitForTracer() const
{
    while (!unfinished.empty() && parms->tracer && parms->tracer->isRunning())
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

void Sequence::translateFrame(const SequenceFrame &sequenceFrame)
{
    if (parms->stop)
        throw vn_TranslationEnd{VN_TRACER_STOPPED};

    const std::string target = hasFileForEach ? sceneFileOf(sequenceFrame.frame, fieldNumber(sequenceFrame))
                                              : pictureOf(sequenceFrame.frame, sequenceFrame.field + 1);
    std::list<FrameLock> lock;
    // A single scene file contains all frames, so its frames aren't locked.
    if (VN_ren.jump && (hasFileForEach || parms->mode != VN_TRACER_SCENE_FILE)) {
        lock.emplace_back(target);
        // Another machine has the frame or has finished it. Nothing is written for it, not even
        // the scripts.
        if (!lock.back().isHeld())
            return;
    }

    if (hasFileForEach)
        return writeFrameFile(sequenceFrame, target);
    writeFrame(sequenceFrame);
    if (parms->pictures)
        parms->pictures->push_back(
            {pictureOf(sequenceFrame.frame, sequenceFrame.field + 1), timeOf(sequenceFrame)});
    if (!lock.empty()) {
        // The tracer needs the whole frame before the wait, or it would itself wait for text that
        // is still in the buffer.
        vn_TextOutput::flush();
        // If the picture is missing, the lock moves to unfinished without being released, and
        // clear() finds an empty list. Otherwise clear() releases the frame.
        if (!waitFor(target))
            unfinished.splice(unfinished.end(), lock);
        lock.clear();
    }
    writeScript(VN_ren.pstscrpt, sequenceFrame);
}

// ---- All frames

// Evaluates the scene for the current frame again.
Sequence::~Sequence()
{
    VN_frameCurrent = frameBefore;
    try {
        if (hasMoved)
            evaluateAt(VN_frameToSec(frameBefore));
    } catch (const vn_RenderStopped &) { // the user was told already
    }
}

// Reads VN_ren, so the settings must be in place before. A preview blurs only if its own switch is
// on as well.
Sequence::Sequence(VN_renderExecuteParms *parameters)
    : parms(parameters), hasFileForEach(parms->mode == VN_TRACER_SCENE_FILE && VN_ren.tracer.mroutfrm),
      blurs(VN_ren.tracer.mrshtspd != 0 && VN_ren.tracer.mrmotblr &&
            (parms->mode != VN_TRACER_PREVIEW || VN_ren.prv.domotblr)),
      motion(blurs ? VN_ren.tracer.mrshtspd : 0)
{
}

void Sequence::writeFrames()
{
    // An increment of 0 or less counts as 1, otherwise the loop below wouldn't advance.
    const int first = VN_ren.rstrtfrm, last = VN_ren.rendfrm, step = std::max<int>(VN_ren.rfrminc, 1);
    if (blurs) { // motion blur in the first frame needs the positions before it
        // Takes the last field of the frame before: with first 10, step 2 and fields, this is
        // frame 8, field 1. It is remembered but not written.
        evaluate({first - step, 0, nbFields() - 1});
        float toCamera[4][4];
        vn_tracedCameraMatrix(&VN_database.camera, toCamera);
        vn_rememberObjects(vn_TracedScene(parms->renderDict, parms->modelChoice == 1), toCamera, &motion);
    }
    // Frames 1 to 10 in steps of 4 are 1, 5 and 9 with the indices 0, 1 and 2. With fields, each
    // frame is translated twice in a row. If last is less than first, there are none.
    for (int frame = first, index = 0; frame <= last; frame += step, ++index)
        for (int field = 0; field < nbFields(); ++field)
            translateFrame({frame, index, field});
}

void Sequence::translate()
{
    // writeFrameFile() gives each file its own header and end, so the common ones below aren't
    // needed.
    if (hasFileForEach)
        return writeFrames();

    std::optional<NewFile> file;
    int descriptor = parms->sceneOutput;
    if (parms->mode == VN_TRACER_SCENE_FILE) {
        const char *name = VN_ren.tracer.mroutnam ? VN_ren.tracer.mroutnam : "out.mi";
        file.emplace(name);
        if (!file->file()) {
            const vn_RunLock locked(parms);
            vn_printMessage(VN_SEVERITY_ERROR, "Cannot open mi file <%s>", name);
            throw vn_TranslationEnd{VN_TRACER_FAULT};
        }
        descriptor = fileno(file->file());
    }
    {
        const vn_TextOutput output(descriptor, &parms->stop, &parms->buffer);
        writeHeader();
        // Without this call, nbStill stays 0 and each frame defines its still pictures again.
        if (!vn_miText.optimizeDefeat)
            writeStillPictures();
        writeFrames();
        writeEnd();
    }
    if (file && !file->keep())
        sfatal("cannot write %s", VN_ren.tracer.mroutnam);
    // Must precede the wait, as a tracer that still expects text wouldn't end.
    VN_pipeioDestroy(&parms->sceneOutput); // ends the tracer's input
    waitForTracer();
}

void sequence_mental(VN_renderExecuteParms *parms)
{
    if (getenv("VN_REN_DEBUG")) {
        fprintf(stderr, "\n\n --- Rendering dictionary --- \n\n");
        VN_elemdictDump(parms->renderDict);
    }
    if (!parms->cameras || !*parms->cameras)
        sfatal("there is no camera");

    // The constructor of Sequence already reads VN_ren. The camera is copied here too, because a
    // preview without blur skips evaluateAt() and would be written with an old one.
    VN_ren = parms->control;
    VN_database.camera = **parms->cameras;
    try {
        // The temporary object is destroyed within this statement, so the scene is put back before
        // the function returns or the catch block runs.
        Sequence(parms).translate();
    } catch (const vn_RenderStopped &) { // the user was told already
        throw vn_TranslationEnd{VN_TRACER_FAULT};
    }
}

void VN_cleanupTranslator(VN_renderExecuteParms *parms)
{
    // The text outputs of a run share this buffer, and it outlives them. As the pointer becomes
    // null, a second call does nothing.
    free(std::exchange(parms->buffer, nullptr));
}

// ---- Before a run

int VN_checkHighlightedWindow()
{
    const VN_Camera *camera = VN_getRenderCamera(/*verbose=*/1);
    if (!camera) {
        VN_statusDisplayMessage("No defined camera for selected or default view\n", VN_SEVERITY_ERROR);
        return 0;
    }
    const struct {
        int type;
        const char *refusal; // null: the view can be rendered
    } views[] = {
        {VN_VIEW_FRONT, nullptr},
        {VN_VIEW_TOP, nullptr},
        {VN_VIEW_RIGHT, nullptr},
        {VN_VIEW_PERSPECTIVE, nullptr},
        {VN_VIEW_ORTHOGRAPHIC, nullptr},
        {VN_VIEW_FCURVES, "Cannot render/preview: fcurve view is selected.\n"},
        {VN_VIEW_SCHEMATIC, "Cannot render/preview: schematic view selected.\n"},
        {VN_VIEW_DOPESHEET, "Cannot render/preview: dopesheet view is selected.\n"},
    };
    // The answer for types that aren't in the table. A listed type replaces it, with null if the
    // view can be rendered; the result is then 1.
    const char *refusal = "The selected view type is not supported\n";
    for (const auto &view : views)
        if (view.type == camera->viewType)
            refusal = view.refusal;
    if (refusal)
        VN_statusDisplayMessage(refusal, VN_SEVERITY_ERROR);
    return !refusal;
}
