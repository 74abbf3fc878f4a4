/*
 * Settles what must be known before a render starts: its camera and the limit of its blur, the
 * names of pictures, the script around a frame, and whether there are triangles at all. Blur is
 * limited and later restored on the camera that cameraOf picks, so both calls need the same batch
 * argument and an unchanged choice of view in between. The search for triangles descends from the
 * top elements and ends at the first hit.
 */
#include "core/matter/render/render_choice.h"

#include <fstream>
#include <iterator>
#include <sstream>
#include <string.h>
#include <string>
#include <string_view>
#include <unistd.h>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "core/system/tokens.h"

// ---- The camera

VN_Camera *VN_getRenderCamera(int verbose)
{
    VN_Camera *sceneCamera = VN_procData->camera;
    // The standalone renderer skips the search through views and makes the scene's camera a
    // perspective one, which it stays after the call.
    if (VN_standaloneRenderer) {
        if (sceneCamera)
            sceneCamera->viewType = VN_VIEW_PERSPECTIVE;
        return sceneCamera;
    }

    __VN_Grafport *view = nullptr;
    VN_windowGetHilite(&view);
    // The highlighted view wins whatever its view type, while VN_mdlPers counts only if it is
    // perspective. The last resort may be null.
    if (view && view->camera)
        return view->camera;
    if (VN_mdlPers && VN_mdlPers->camera && VN_mdlPers->camera->viewType == VN_VIEW_PERSPECTIVE)
        return VN_mdlPers->camera;
    if (verbose)
        VN_statusDisplayMessage("Using perspective camera of default view B", VN_SEVERITY_WARNING);
    return sceneCamera;
}

static VN_Camera *cameraOf(bool batch)
{
    return batch ? VN_procData->camera : VN_getRenderCamera(/*verbose=*/0);
}

// *saved is set even if nothing needs clamping, but stays untouched if there is no camera, so the
// caller must initialise it.
void VN_clampMaxcoc(int batch, float *saved)
{
    VN_Camera *camera = cameraOf(batch);
    if (!camera)
        return;
    *saved = camera->maxCoc;
    if (camera->dofType != VN_DOF_EXPLICIT)
        return;

    // With xres 1000 the limit is 200: a value of 250 becomes 200, -3 becomes 0, and 200 itself
    // stays.
    const double limit = 0.2 * VN_defaultControl.xres;
    const bool isBelow = camera->maxCoc < 0;
    if (!isBelow && !(camera->maxCoc > limit))
        return;
    camera->maxCoc = isBelow ? 0 : float(limit);
    if (isBelow)
        vn_printMessage(VN_SEVERITY_WARNING, "Max COC negative. Clamping at 0");
    else
        vn_printMessage(VN_SEVERITY_WARNING, "Max COC exceeds limit. Clamping at %f", double(camera->maxCoc));
    if (!batch)
        VN_pause(2);
}

void VN_assignMaxcoc(int batch, float value)
{
    VN_Camera *camera = cameraOf(batch);
    if (camera && camera->dofType == VN_DOF_EXPLICIT)
        camera->maxCoc = value;
}

int VN_perspectiveNotBView()
{
    // Hidden views and views without a camera are counted too, so the fourth view that
    // VN_windowGetNext delivers is passed over.
    int number = 0;
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view); ++number)
        if (number != 3 && view->visible && view->camera && view->camera->viewType == VN_VIEW_PERSPECTIVE)
            return 1;
    return 0;
}

// ---- Names

char *VN_buildPicFileName(const char *base, int frame, int withField, int field, int withSuffix)
{
    // With picture path /pics, base shot, frame 7, field 1 and a suffix this gives
    // /pics/shot.7.1.pic. A base with a leading slash ignores the path.
    std::string name = base ? base : "";
    if (!name.starts_with('/') && VN_picturePath) {
        const std::string path = VN_picturePath;
        name = path + (path.ends_with('/') ? "" : "/") + name;
    }
    name += "." + std::to_string(frame);
    if (withField)
        name += "." + std::to_string(field);
    if (withSuffix)
        name += ".pic";

    char *text = stringCopy(name.c_str());
    if (!text)
        VN_statusDisplayMessage("Memory error\n", VN_SEVERITY_ERROR);
    return text;
}

char *VN_getRenderImgSuffix(int format)
{
    static const char *const suffixes[] = {"pic", "rgb", "ct16", "qntpal", "qntntsc", "lin"};
    return format >= 0 && format < int(std::size(suffixes)) ? stringCopy(suffixes[format]) : nullptr;
}

// Whether a script names its interpreter, or is an ELF program. csh runs all other scripts, even executable ones.
static bool runsByItself(const std::string &file)
{
    std::ifstream stream(file, std::ios::binary);
    // Bytes that can't be read stay zero, so a missing or very short file matches neither mark.
    char start[2] = {};
    stream.read(start, sizeof start);
    const std::string_view mark(start, sizeof start);
    return (mark == "#!" || mark == "\177E") && access(file.c_str(), X_OK) == 0;
}

void vn_runFrameScript(const VN_RenControl &control, const char *script, int frame, int index, int pass)
{
    if (VN_emptyString(script))
        return;

    std::vector<std::string> words;
    if (access(script, F_OK) == 0) { // the name may contain blanks
        words = {script};
    } else {
        std::istringstream stream(script);
        for (std::string word; stream >> word;)
            words.push_back(word);
    }
    // For example, "after -v" with pictures shot, frame 12, index 2 and pass 1 runs as: csh after
    // -v shot 12 2 1.
    if (!runsByItself(words[0]))
        words.insert(words.begin(), "csh");
    else if (words[0].find('/') == std::string::npos)
        words[0].insert(0, "./");
    words.insert(words.end(), {control.rleprefx ? control.rleprefx : "", std::to_string(frame),
                               std::to_string(index), std::to_string(pass)});

    // The pointers lead into the strings of words, which must not change until the program has
    // been started.
    std::vector<const char *> arguments;
    for (const std::string &word : words)
        arguments.push_back(word.c_str());
    arguments.push_back(nullptr);
    if (VN_runProgram(arguments.data()) == -1)
        vn_printMessage(VN_SEVERITY_WARNING, "Script %s could not be run: is it executable, with \"#!\"?",
                        script);
}

// ---- Is there something to render?

static bool hasTriangles(VN_ElemDict *dict, __VN_Elem *elem, int mode)
{
    __VN_Model *model = vn_modelOf(elem);
    if (elem->deleteState != VN_ELEM_LIVE || !model)
        return false;

    if (model->role == VN_ALGO_INSTANCE)
        vn_printMessage(VN_SEVERITY_ERROR, "%s,%d: Error: non-expanded instance found <%s>", __FILE__,
                        __LINE__, model->name);
    else if (model->role != VN_ALGO_CUS_ICON && vn_modelHasSurface(model) && elem->dispState &&
             (mode == VN_VISIBLE_MODELS ||
              (elem->selState >= VN_SELECTED_NODE && elem->selState <= VN_SELECTED_HEAD)) &&
             VN_modelNbTriangles(model) > 0)
        return true;

    // Sons are searched even if their father is hidden, unselected or an instance that was just
    // reported. Only a deleted element, or one without a model, ends its branch.
    for (__VN_Elem *son = VN_elemdictFindSon(dict, elem); son; son = VN_elemdictFindNextSon(dict, elem))
        if (hasTriangles(dict, son, mode))
            return true;
    return false;
}

int VN_checkAllModels(VN_ElemDict *dict, int mode)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
        if (elem->hierLevel == 0 && hasTriangles(dict, elem, mode))
            return 1;
    return 0;
}
