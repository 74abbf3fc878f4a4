/*
 * Evaluates the scene frame by frame and turns what the selected models do into keys, paths or
 * shapes. Both plotters work in two phases: a VN_PlotRun moves the scene through the range while
 * values or geometries are collected in memory, and the curves, paths or shapes are written only
 * after that, so that new keys can't affect frames still to be read. The commands check the
 * selection, ask for a range and pass it to vn_plotFrames or vn_plotShapes, which other code can
 * also call directly.
 */
#include <algorithm>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/frame_keys.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/plot.h"
#include "core/anim/plot_run.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/shape.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "editor/anim/dialogs.h"
#include "editor/anim/plot_commands.h"
#include "editor/model/duplicate.h"

// Reports an empty selection itself, so callers only have to return. The commands call it before
// they open a dialog, and the plotters call it again, as they can run without one.
static std::vector<VN_PathItem> selectedModels()
{
    std::vector<VN_PathItem> result;
    for (const __VN_GrafNode *node : vn_selectedPathItems())
        if (vn_graftypeIsModel(node->type))
            result.push_back(vn_pathItem(node->data, node->type));
    if (result.empty())
        VN_displayStatusError("Plot requires at least one model to be selected");
    return result;
}

// ---- What is plotted

// A vector of the model, and the relation of its three curves
struct Track {
    int relid;
    // Reads the model as it stands, so it must be called while the wanted frame is the evaluated
    // one.
    VN_Vector (*value)(__VN_Model *);
};

// Returns what formulas add to the vector. This part isn't plotted, as the formulas will add it to the keys again.
static VN_Vector addedByFormulas(__VN_Model *model, int firstType)
{
    return vn_exprAdded(vn_elementOf(model), firstType);
}

// Takes the formulas' part away in world space. That part is in the space of the father, so a line
// from the origin to it goes through the father's matrix, and the difference of its ends drops the
// father's own position. If the father is moved by (5,0,0) and the formula adds (1,0,0), the ends
// become (5,0,0) and (6,0,0), and (1,0,0) is subtracted.
static VN_Vector worldPosition(__VN_Model *model)
{
    VN_Vector position = {};
    VN_Vector added[] = {{}, addedByFormulas(model, VN_FCV_MODEL_TRANSLATION_X)}; // a line: its start and end
    if (model->role == VN_ALGO_EFFECTOR &&
        length(added[1]) > 0) // with the added part, the goal may be out of reach
        return vn_goalOf(model) - added[1];
    VN_constrLocation(model, VN_GRAF_MODEL, &position);
    if (model->father)
        VN_vectorMultiplyMatrix(added, model->father->gmat, added, 2);
    return position - (added[1] - added[0]);
}

// Effectors get the same value as for a trajectory, other models their translation below the
// father.
static VN_Vector localPosition(__VN_Model *model)
{
    return model->role == VN_ALGO_EFFECTOR
               ? worldPosition(model)
               : model->trans - addedByFormulas(model, VN_FCV_MODEL_TRANSLATION_X);
}

static VN_Vector rotationInDegrees(__VN_Model *model)
{
    // The factor is 180/pi: a vrot of 1.5708 gives 90. The formulas' part is subtracted after the
    // conversion, so it has to be in degrees.
    return float(57.29577951308232) * model->vrot - addedByFormulas(model, VN_FCV_MODEL_ROTATION_X);
}

// Any mode but the first three gets the velocity tracks. The index of a track is also its index in
// Plot::values, so its relid and its values stay together.
static const std::vector<Track> &tracksOf(VN_PlotMode mode)
{
    static const std::vector<Track> trajectory = {{VN_REL_EXPLICIT_PATH, worldPosition}};
    static const std::vector<Track> translation = {{VN_ATTR_MODEL_TRANSLATION, localPosition}};
    static const std::vector<Track> rotation = {{VN_ATTR_MODEL_ROTATION, rotationInDegrees}};
    static const std::vector<Track> velocity = {
        {VN_ATTR_LINEAR_VELOCITY, [](__VN_Model *model) { return model->kineInfo->v; }},
        {VN_ATTR_LINEAR_ACCEL, [](__VN_Model *model) { return model->kineInfo->a; }},
        {VN_ATTR_ANGULAR_VELOCITY, [](__VN_Model *model) { return model->kineInfo->w; }},
        {VN_ATTR_ANGULAR_ACCEL, [](__VN_Model *model) { return model->kineInfo->dw; }}};

    return mode == VN_PLOT_TRAJECTORY    ? trajectory
           : mode == VN_PLOT_TRANSLATION ? translation
           : mode == VN_PLOT_ROTATION    ? rotation
                                         : velocity;
}

namespace
{
struct Plot {
    VN_PathItem item;
    int first, last;                            // frames
    // Filled without gaps from `first` on: values[i][k] belongs to frame first + k. If the run is
    // stopped, the lists are shorter than the range, and the writers go by their length.
    std::vector<std::vector<VN_Vector>> values; // for each track, one value per frame
};
} // namespace

// ---- Curves

static void writeAxis(fcurve *fcv, int first, const std::vector<VN_Vector> &values, float VN_Vector::*axis)
{
    // Follows from the number of values, not from Plot::last: 5 values from frame 10 end at 14.
    // After a stopped run, former keys behind the last plotted frame thus stay.
    const int last = first + int(values.size()) - 1;
    // The margin lets former keys exactly on the first or last frame count as inside in spite of
    // rounding. They are replaced, not doubled.
    const float start = VN_frameToSec(first) - 1e-5f, end = VN_frameToSec(last) + 1e-5f;
    std::vector<VN_Fcvkey> keys = vn_frameKeys(first, last, VN_KEY_FREE, fcv->interp,
                                               [&](int frame) { return values[frame - first].*axis; });
    const VN_Fcvkey *former = fcv->keys, *formerEnd = former + fcv->nbKeys;
    // Relies on former keys sorted by time. Those before `from` and those starting with `to` are
    // put around the new ones; the ones between are dropped. `former` points into the curve, so
    // the merging has to be finished before vn_fcurveReplaceKeys.
    const auto from = std::find_if(former, formerEnd, [=](const VN_Fcvkey &key) { return key.time > start; });
    const auto to = std::find_if(from, formerEnd, [=](const VN_Fcvkey &key) { return key.time > end; });
    keys.insert(keys.begin(), former, from);
    keys.insert(keys.end(), to, formerEnd);

    // A curve with keys takes its snapshot before they are replaced, so the snapshot holds the
    // former ones. A curve without keys has nothing to keep and takes it afterwards, with the new
    // keys.
    const bool hadKeys = fcv->nbKeys > 0;
    if (hadKeys)
        VN_fcvSnapshot(fcv);
    vn_fcurveReplaceKeys(fcv, keys);
    if (!hadKeys)
        VN_fcvSnapshot(fcv);
}

static void writeCurves(const Plot &plot, int relid, const std::vector<VN_Vector> &values)
{
    if (values.empty())
        return;

    fcurve *curves[3];
    VN_getFcvTriplet(plot.item.elem, &curves[0], &curves[1], &curves[2], VN_RELGR_TRANSFO, relid);
    float VN_Vector::*const axes[] = {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z};
    for (int i = 0; i < 3; ++i) {
        // The types of the three curves follow each other, x first, so type + i is the axis i. If
        // a curve can't be added, the other axes are still written.
        if (!curves[i])
            curves[i] = vn_pathItemAddCurve(plot.item, VN_relGetFcvType(relid) + i);
        if (curves[i])
            writeAxis(curves[i], plot.first, values, axes[i]);
    }
}

static void writePath(const Plot &plot, const std::vector<VN_Vector> &points)
{
    __VN_Model *path = points.empty() ? nullptr : vn_pathOfPoints(/*model=*/nullptr, points);
    if (path)
        vn_explicitPathConnect(plot.item.model, path, plot.first);
}

// ---- Plotting

bool vn_plotFrames(VN_PlotMode mode, int from, int to)
{
    std::vector<Plot> plots;
    int first = from, last = to;
    for (const VN_PathItem &item : selectedModels()) {
        Plot plot = {item, from, to, {}};
        int pathStart, pathEnd;
        // If the model already has a path with a time, the range grows to cover it: frames 20 to
        // 50 with a path from 1 to 100 plot 1 to 100.
        if (mode == VN_PLOT_TRAJECTORY && vn_checkTrajectoryAndTime(item.elem, &pathStart, &pathEnd)) {
            plot.first = std::min(from, pathStart);
            plot.last = std::max(to, pathEnd);
        }
        // The run covers the ranges of all models together, and each plot then takes only its own
        // frames from it.
        first = std::min(first, plot.first);
        last = std::max(last, plot.last);
        // The velocity tracks read kineInfo without a check, so it must exist before the first
        // frame.
        if (mode == VN_PLOT_VELOCITY && !item.model->kineInfo)
            item.model->kineInfo = VN_modelKineStateAllocate();
        plots.push_back(plot);
    }
    if (plots.empty())
        return false;

    const std::vector<Track> &tracks = tracksOf(mode);
    {
        VN_PlotRun run(mode, "Generating values... Please wait");
        // If the range starts at 10, the run starts at 8. Frames 8 and 9 update the kinetic state
        // but store nothing, as plot.first is still 10.
        if (mode == VN_PLOT_VELOCITY) // speeds and accelerations need the two frames before
            first -= 2;
        // When evaluate returns false the loop ends, but the values collected so far are still
        // written and the result is true.
        for (int frame = first; frame <= last && run.evaluate(float(frame), float(first), float(last));
             ++frame)
            for (Plot &plot : plots) {
                if (mode == VN_PLOT_VELOCITY)
                    VN_modelKineStateCompute(plot.item.model, 1.0f / VN_frameRate);
                plot.values.resize(tracks.size());
                for (size_t i = 0; i < tracks.size() && frame >= plot.first && frame <= plot.last; ++i)
                    plot.values[i].push_back(tracks[i].value(plot.item.model));
            }
    }

    bool hasJoints = false;
    for (const Plot &plot : plots) {
        for (size_t i = 0; i < plot.values.size(); ++i)
            if (mode == VN_PLOT_TRAJECTORY)
                writePath(plot, plot.values[i]);
            else
                writeCurves(plot, tracks[i].relid, plot.values[i]);
        hasJoints |= plot.item.model->type == VN_MODELTYPE_JOINT;
    }
    if (hasJoints && mode != VN_PLOT_VELOCITY)
        displayStatusWarning("Deactivate inverse kinematics before the playback.");
    return true;
}

// Proposes the frames from the current one to the end of the scene. The selection comes first, so
// that no dialog opens when there is nothing to plot.
static bool askAndPlot(VN_PlotMode mode)
{
    int from = VN_frameCurrent, to = VN_frameEnd;
    return !selectedModels().empty() && vn_dialogPlotConfirm(&from, &to, mode) == 1 &&
           vn_plotFrames(mode, from, to);
}

int VN_scenePlotExplicitFcvsFromAnim(int mode)
{
    // Other modes are refused with 0: velocities and shapes have their own commands.
    return mode >= VN_PLOT_TRAJECTORY && mode <= VN_PLOT_ROTATION ? askAndPlot(VN_PlotMode(mode)) : 0;
}

int VN_scenePlotKinStateFromAnim()
{
    return askAndPlot(VN_PLOT_VELOCITY);
}

// ---- Shapes

namespace
{
// A model as it was shown at a frame
struct Shape {
    __VN_Model *model;
    int frame;
    void *geometry; // null: the model can't have shapes
};
} // namespace

// Meshes are folded, since there may be hundreds. former: the shape of the frame before, or null
static void *copyShownShape(const __VN_Model *model, const void *former)
{
    void *const shown = vn_modelShownCopy(model);
    if (!shown || model->type != VN_MODELTYPE_MESH)
        return shown;
    // The full copy is needed only until it is folded, so vn_MeshPtr owns it and the caller gets
    // just the folded one.
    const vn_MeshPtr mesh(static_cast<VN_Mesh *>(shown));
    return vn_meshFoldedCopy(mesh.get(), static_cast<const VN_Mesh *>(former));
}

static void addShape(const Shape &shape)
{
    __VN_Model *model = shape.model;
    // VN_shapeAddKey isn't given a frame, so the global one is set to that of the shape first.
    VN_frameCurrent = shape.frame;
    {
        // The copy stands in for the definition only while the key is made. The inner block puts
        // the model's own definition back before the copy is disposed of.
        const TemporaryValue shown(model->definition, shape.geometry);
        VN_shapeAddKey(model, VN_REPLACE_KEY, VN_KEY_FROM_GEOMETRY);
    }
    if (shape.geometry)
        vn_geometryKind(model->type)->dispose(shape.geometry);
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
}

bool vn_plotShapes(float start, float end, float step, int copies)
{
    std::vector<VN_PathItem> items = selectedModels();
    // Models without a definition have no geometry to copy. If none is left, the result is false.
    std::erase_if(items, [](const VN_PathItem &item) { return item.model->nbdef == 0; });
    if (items.empty())
        return false;

    const VN_PlotSteps steps(start, end, step, copies);
    VN_PlotRun run(VN_PLOT_SHAPES, "Generating shapes... Please wait");

    // The first keys would change the frames that follow, so all shapes are copied before.
    std::vector<Shape> shapes;
    for (int i = 0; i < steps.count && run.evaluate(steps.at(i), start, steps.last()); ++i)
        for (const VN_PathItem &item : items) {
            // Each frame appends one record per model in the same order, so the model's former
            // shape lies items.size() places before the end. With 3 models, the second model at
            // the second frame finds 4 records, and end()[-3] is index 1, its own shape.
            // std::ssize is signed, as negating an unsigned size would wrap.
            const void *former = i > 0 ? shapes.end()[-std::ssize(items)].geometry : nullptr;
            shapes.push_back({item.model, VN_frameCurrent, copyShownShape(item.model, former)});
        }
    std::ranges::for_each(shapes, addShape);
    if (std::ranges::any_of(shapes, [](const Shape &shape) { return VN_isModelDeformed(shape.model); }))
        displayStatusWarning("Remove the deformations: the shapes contain them now.");
    return true;
}

int VN_scenePlotShapeFromAnim()
{
    static float start = 1, end = 100, step = 1; // what the user entered last
    static int copies = 10, byStep = 1;
    if (selectedModels().empty() ||
        VN_dialogCopiesVsSteps("Plot Shape", &start, &end, &step, &copies, &byStep) != 1)
        return 0;

    // The copies include both ends, so there is one gap less than copies: 10 copies from 1 to 100
    // are 11 frames apart. One copy has no gap, and the test avoids a division by zero.
    const float between = copies > 1 ? (end - start) / float(copies - 1) : 0.0f;
    return vn_plotShapes(start, end, byStep ? step : between, copies);
}
