#include "core/render/hiddenline.h"

#include "core/editor_calls.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/render/hiddenline/line_scene.h"
#include "core/render/hiddenline/line_view.h"
#include "core/render/hiddenline/shown_parts.h"
#include "core/render/hiddenline/soft_pipeline.h"
#include "core/render/hiddenline/visible_lines.h"
#include "core/render/linefile.h"
#include "core/render/render_scene.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/status.h"

// ---- What is looked at

// The highlighted view, else the one that fills the screen, else one in perspective
static __VN_Grafport *chooseView()
{
    __VN_Grafport *chosen = nullptr;
    VN_windowGetHilite(&chosen);
    if (chosen && !chosen->visible)
        chosen = nullptr;
    for (__VN_Grafport *view = nullptr; !chosen && VN_windowGetNextVisible(&view);)
        if (view->zoomed)
            chosen = view;
    for (__VN_Grafport *view = nullptr; !chosen && VN_windowGetNextVisible(&view);)
        if (view->camera && view->camera->viewType == VN_VIEW_PERSPECTIVE)
            chosen = view;

    if (chosen && vn_showsScene(chosen))
        return chosen;
    VN_displayStatusError(chosen ? "Pick a Front, Top, Right, Perspective or Ortho view."
                                 : "Please first select a view !");
    return nullptr;
}

// ---- The screen

namespace
{
// Hidden lines are drawn where a view draws its wire.
class WireMode
{
  public:
    explicit WireMode(__VN_Grafport *ofView)
        : view(ofView), former(view ? view->displayType : VN_DISPLAY_WIRE)
    {
        if (former != VN_DISPLAY_WIRE)
            VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    }
    ~WireMode()
    {
        if (former != VN_DISPLAY_WIRE)
            VN_dispModeToggle(view, former);
    }
    WireMode(const WireMode &) = delete;

  private:
    __VN_Grafport *view;
    const VN_DisplayType former;
};
} // namespace

// ---- The drawing

static bool isDrawn(const __VN_Model *model)
{
    return !vn_isIcon(model) && model->role != VN_ALGO_CUS_ICON && model->matteMode != 1;
}

// False when the user has stopped it
static bool addModels(vn_LineScene *scene)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        VN_showActivity();
        if (VN_abortion())
            return false;
        if (__VN_Model *model = vn_isShown(node) ? vn_grafnodeModel(node) : nullptr)
            vn_eachShownPart(model, [scene](__VN_Model *part) {
                if (isDrawn(part))
                    scene->add(part);
            });
    }
    return true;
}

static int writeLines(const char *file, const VN_Vector &half, const std::vector<vn_VisibleLine> &lines)
{
    if (!vn_linInit(file, &half))
        return 0;
    for (const vn_VisibleLine &line : lines) {
        vn_linMove(line.from.x * half.x, line.from.y * half.y);
        vn_linDraw(line.to.x * half.x, line.to.y * half.y);
    }
    return vn_linClose();
}

static vn_LineScene makeScene(vn_LineView *look, int allEdges)
{
    float matrix[4][4];
    vn_softginit(nullptr, nullptr, nullptr, nullptr, nullptr);
    vn_softsetcam(look->view, &look->camera);
    vn_softgetmatrix(matrix);
    return {matrix, !VN_defaultControl.dobkcull, allEdges != 0};
}

int VN_hiddenRefresh(const char *file, int display, int wait, int allEdges)
{
    __VN_Grafport *view = VN_standaloneRenderer ? nullptr : chooseView();
    const VN_Camera *camera = VN_standaloneRenderer ? VN_getRenderCamera(0) : view ? view->camera : nullptr;
    if (!camera)
        return 0;

    const VN_KeepThreads threads;
    const WireMode mode(view);
    vn_LineView look(view, *camera);
    vn_LineScene scene = makeScene(&look, allEdges);
    const bool isWhole = addModels(&scene);
    const bool isEmpty = scene.edges.empty();
    const std::vector<vn_VisibleLine> lines =
        isWhole ? vn_findVisibleLines(&scene) : std::vector<vn_VisibleLine>();
    VN_stopActivity();
    if (!isWhole) {
        vn_refreshAll();
        return 0;
    }

    const int done = file ? writeLines(file, look.half, lines) : 1;
    const bool isOnScreen = view && (display || !file) && view->active && view->visible;
    if (isOnScreen)
        vn_drawVisibleLines(view, lines);
    if (view && wait && !isEmpty)
        vn_waitAtDrawing();
    if (isOnScreen && wait) {
        constexpr int all = VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR;
        VN_refreshSystem(nullptr, nullptr, all | VN_REFRESH_SWAP);
        VN_refreshSystem(nullptr, nullptr, all);
    }
    return done;
}
