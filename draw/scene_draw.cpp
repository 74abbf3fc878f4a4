/*
 * Turns the settings of a view into bits of dispType and draws the live, shown elements of a scene
 * by them. VN_sceneDraw collects the models once, has their surfaces prepared and then sends the
 * same list through several passes. VN_elemDraw draws a single element or a branch and shares
 * drawModel and the functions for lights and waves. In the model passes, an answer other than
 * VN_DRAW_DONE stops further models, but the GL state is still put back. The passes talk to other
 * drawing code through globals such as VN_elementIsSelected and VN_currentDisplayType, so two
 * drawings must not overlap.
 */
#include <stdio.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/render/render_scene.h"
#include "core/render/shading/shadow_map.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "draw/colours.h"
#include "draw/geometry.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/icons.h"
#include "draw/overlay.h"
#include "draw/scene_draw.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Draws a scene into the current window: first held-out objects, then surfaces and lines, then the marks of the
// selection, and at last the lines of lights, waves and cameras.

int32_t VN_elementIsSelected = 0;

// Bits of VN_GraphicProps::dispType
static constexpr int WIRE = 4, SHADED = 8, TEXTURED = 0x10, MATTE = 0x80;

static constexpr float white[4] = {1, 1, 1, 1}, red[4] = {1, 0, 0, 1}, grey[4] = {0.5f, 0.5f, 0.5f, 1},
                       black[4] = {0, 0, 0, 1}, lightColour[4] = {0.7f, 0.2f, 0, 1},
                       waveColour[4] = {0, 0.3f, 0, 1}, latticeColour[4] = {1, 1, 0, 1},
                       instanceColour[4] = {0.1f, 0, 0.5f, 1};

// Stays set between drawings and overrides the shading setting of every view, for whole scenes and
// for single elements.
static bool onlyLines = false;

void VN_setWirePass(int on)
{
    onlyLines = on;
}

static int typeFromSettings(const VN_GraphicProps &props)
{
    if (!props.material.shade || onlyLines)
        return WIRE;
    // A matte takes precedence over a texture. Shading with an active texture and icons gives 8 +
    // 0x10 + 4 = 0x1C; a matte gives 0x88, with or without icons.
    const int type = props.material.matte   ? SHADED | MATTE
                     : props.texture.active ? SHADED | TEXTURED
                                            : SHADED;
    // A matte shows surfaces only
    return props.icons && !props.material.matte ? type | WIRE : type;
}

// The later code relies on this test: it uses the data and the node of an element without asking
// for null again.
static bool isDrawn(const __VN_Elem *elem)
{
    return elem->deleteState == VN_ELEM_LIVE && elem->data && elem->grafNode &&
           elem->grafNode->display != VN_SHOW_HIDDEN;
}

namespace
{
// Pairs an element with its data in the right type. It owns neither, so it is valid only as long
// as the scene keeps the element.
template <class T>
struct DrawnObject {
    const __VN_Elem *elem;
    T *object;
    const __VN_GrafNode &node() const { return *elem->grafNode; }
};
} // namespace

// T has to be the type that this kind of chapter stores, since the cast isn't checked. The result
// keeps the order in which vn_liveElements gives the elements.
template <class T>
static std::vector<DrawnObject<T>> drawnOf(VN_ElemDict *dict, VN_ChapKind kind)
{
    std::vector<DrawnObject<T>> drawn;
    for (const __VN_Elem *elem : vn_liveElements(vn_chapterOfKind(dict, kind)))
        if (isDrawn(elem))
            drawn.push_back({elem, static_cast<T *>(elem->data)});
    return drawn;
}

using Models = std::vector<DrawnObject<__VN_Model>>;

// ---- Models

// Switches selective lights off for a model that they don't light, and with `back` on again.
static void switchSelectiveLights(const __VN_Model *model, bool back)
{
    // Switching off touches only the lights that miss the model, while switching back sets all
    // selective lights. Slot 2, for example, gets 0 and later 3 again. Both calls have to enclose
    // the drawing, or the next model would lack lights.
    for (int i = 0; i < VN_selLights.count; ++i) {
        const auto &[source, slot] = VN_selLights.entries[i];
        if (back || !vn_lightReaches(source, model->elem))
            VN_glLight(slot, back ? slot + 1 : 0);
    }
}

static void setLineColour(const __VN_Model *model, const __VN_GrafNode &node, const VN_GraphicProps &props)
{
    constexpr int BY_INDEX = 9; // the first class of VN_changePointColor that is a colour index
    // The palette is used only in views with icons, outside the viewer, and for nodes without a
    // key colour.
    const bool hasPalette = props.icons && props.glbVar->palette && !props.inViewer && !node.keyColour,
               isBone = model->type == VN_MODELTYPE_JOINT && model->envInfo;
    // White marks a selection, except on a bone with envInfo in a palette view, which goes on to
    // the palette below.
    if (node.selected && !(hasPalette && isBone))
        return VN_glColor4fv(white);

    // Selected bones keep their own colours, which the skin that they hold shows too.
    if (hasPalette) {
        // A selected bone of colour 5 asks for class 9 + 5 = 14. For unselected nodes the bits
        // outside VN_unselectWM are dropped first.
        VN_changePointColor(BY_INDEX + (node.selected ? node.colour : node.colour & VN_unselectWM),
                            /*force=*/1);
        return;
    }
    // A null directly below a joint belongs to its chain and is red. This comes before the test
    // for instances, so an instance of that kind is red too.
    const bool isInChain =
        model->type == VN_MODELTYPE_NULL && model->father && model->father->type == VN_MODELTYPE_JOINT;
    VN_glColor4fv(isInChain                         ? red
                  : model->role == VN_ALGO_INSTANCE ? instanceColour
                  : props.icons                     ? black
                                                    : grey);
}

static void drawLines(__VN_Model *model, const __VN_GrafNode &node, const VN_GraphicProps &props)
{
    const bool overSurfaces = props.dispType & SHADED, isGhost = node.display == VN_SHOW_GHOSTED;
    // Says whether the lines of surfaces are wanted as well. Over shading they would hide it, so
    // only ghosts and custom icons, whose surfaces drawModel doesn't fill, get them there.
    const bool surfaces = !overSurfaces || isGhost || model->role == VN_ALGO_CUS_ICON;
    const bool isDotted = isGhost && !node.selected;
    // A shaded model with a surface has nothing left to draw here. Instances go on all the same,
    // with `surfaces` false.
    if (!surfaces && model->role != VN_ALGO_INSTANCE && vn_modelHasSurface(model))
        return;

    VN_glLighting(0);
    setLineColour(model, node, props);
    // The pattern 0xaaaa sets every other bit. It is GL state and must be switched off after the
    // model, or the lines of later models would be dotted too.
    if (isDotted)
        VN_glLineStipple(/*unused=*/1, 0xaaaa, /*on=*/1);
    vn_drawInPlace(model, [&](__VN_Model *shown) { vn_modelDrawLines(shown, surfaces); });
    if (isDotted)
        VN_glLineStipple(/*unused=*/1, 0xaaaa, /*on=*/0);
    VN_glLighting(1);
}

// All processors fill surfaces together, but each line has to wait for the surfaces before it. So all lines of a scene
// are drawn after all surfaces.
enum Parts { SURFACES = 1, LINES = 2, ALL = SURFACES | LINES };

static int drawModel(VN_ElemDict *dict, __VN_Model *model, const __VN_GrafNode &node, VN_GraphicProps *props,
                     Parts parts = ALL)
{
    // A hidden icon counts as done, so the caller goes on with the next model. A stopped drawing
    // gives a different answer, which ends the caller's loop.
    if (vn_isHiddenIcon(model))
        return VN_DRAW_DONE;
    if (vn_drawStopped(props))
        return VN_DRAW_STOPPED;

    const bool isGhost = node.display == VN_SHOW_GHOSTED;
    if (parts & SURFACES && props->dispType & SHADED && !isGhost && model->role != VN_ALGO_CUS_ICON) {
        // Restores dispType at the end of this block. Without that, a model that loses its texture
        // here would take it from all models after it.
        const TemporaryValue type(props->dispType);
        if (props->texture.selected && !node.selected)
            props->dispType &= ~TEXTURED;
        switchSelectiveLights(model, /*back=*/false);
        vn_drawInPlace(model, [&](__VN_Model *shown) { vn_modelDrawSurface(dict, shown, props); });
        switchSelectiveLights(model, /*back=*/true);
    }
    // Ghosts show their lines even in a view without the WIRE bit, since their surfaces were left
    // out above.
    if (parts & LINES && (props->dispType & WIRE || isGhost))
        drawLines(model, node, *props);
    return VN_DRAW_DONE;
}

// Draws held-out objects first: the scene doesn't cover them.
static bool drawMattes(VN_ElemDict *dict, const Models &models, VN_GraphicProps *props)
{
    bool inUse = false;
    for (const auto &drawn : models) {
        if (drawn.object->matteMode != 1)
            continue;
        // The mode is switched on at the first matte only, so a scene without mattes never touches
        // it. The result tells VN_sceneDraw whether to call VN_glSetOutOfGMatteToFgnd at the end.
        if (!inUse && !VN_glEnableGMatte(props))
            break; // this window can't draw mattes
        inUse = true;
        if (drawModel(dict, drawn.object, drawn.node(), props) != VN_DRAW_DONE)
            break;
    }
    if (inUse)
        VN_glDisableGMatte(props);
    return inUse;
}

static int makeSurfaces(const Models &models, VN_GraphicProps *props)
{
    std::vector<__VN_Model *> shaded;
    // Leaves out ghosts, as drawModel does, so no surfaces are made for them. In a wire view the
    // list stays empty.
    for (const auto &drawn : models)
        if (props->dispType & SHADED && drawn.node().display != VN_SHOW_GHOSTED)
            shaded.push_back(drawn.object);
    return vn_makeGlistsAhead(shaded, props);
}

static int drawModels(VN_ElemDict *dict, const Models &models, VN_GraphicProps *props)
{
    // Mattes were already drawn by drawMattes if there are surfaces. In a wire view that pass is
    // skipped, so they are drawn here like other models.
    const bool hasSurfaces = props->dispType != WIRE;
    int answer = VN_DRAW_DONE;
    // The answer is shared by all passes: once it isn't VN_DRAW_DONE, the later passes draw
    // nothing, yet the displacement below is still reset.
    const auto draw = [&](Parts parts, const auto &isWanted) {
        for (const auto &drawn : models)
            if (answer == VN_DRAW_DONE && !(hasSurfaces && drawn.object->matteMode == 1) &&
                isWanted(drawn.node()))
                answer = drawModel(dict, drawn.object, drawn.node(), props, parts);
    };
    draw(SURFACES, [](const __VN_GrafNode &node) { return !node.selected; });
    // Selected surfaces are displaced backwards so that their lines lie in front. They are drawn last, or others would
    // show through them.
    gl::displacepolygon((props->dispType & WIRE) != 0);
    draw(SURFACES, [](const __VN_GrafNode &node) { return node.selected != VN_SELECTED_NOT; });
    gl::displacepolygon(0);
    draw(LINES, [](const __VN_GrafNode &) { return true; });
    return answer;
}

// In the Matter module the user has to see the surface: a box marks a selected model there, and only its tagged
// polygons are drawn over it.
static bool keepsItsLook(const __VN_Model *model)
{
    return VN_active == VN_MODULE_MATTER && VN_glbManip.target != VN_MANIP_TAG &&
           VN_glbManip.target != VN_MANIP_POL && vn_modelHasSurface(model);
}

bool vn_drawMarkingBox(__VN_Model *model)
{
    // False tells the caller that no box was drawn and that the lines of the model have to mark
    // it.
    if (!keepsItsLook(model))
        return false;
    // The box is computed anew just before bmin and bmax are read.
    VN_modelComputeBounding(model);
    VN_drawBox(&model->bmin, &model->bmax);
    return true;
}

// The lines of selected surfaces, over their shading
static void drawSelection(const Models &models, const VN_GraphicProps &props)
{
    // The width is cut to a whole number, so 0.8 becomes 0 and switches the highlight off. The old
    // width is put back at the end, since the models below change it.
    const int width = int(props.highlightWidth), before = gl::getlwidth();
    if (width < 1)
        return;

    VN_glLighting(0);
    VN_glColor4fv(white);
    for (const auto &drawn : models)
        if (drawn.node().selected && drawn.node().display == VN_SHOW_VISIBLE)
            vn_drawInPlace(drawn.object, [width](__VN_Model *shown) {
                if (!vn_modelHasSurface(shown))
                    return;
                // Set for each model again, because a fine surface before it may have left the
                // width at 1. With a width of 3, surfaces whose lines are less than 12 pixels
                // apart get thin ones.
                gl::linewidth(width);
                if (vn_drawMarkingBox(shown))
                    return;
                if (vn_pixelsApart(shown) < float(4 * width))
                    gl::linewidth(1); // wide lines would cover a fine surface completely
                vn_modelDrawLines(shown, /*surfaces=*/true);
            });
    gl::linewidth(before);
    VN_glLighting(1);
}

static void drawOverlays(const Models &models, const VN_GraphicProps &props)
{
    // The overlay is drawn slightly nearer to the eye, since a point is wider than the corner that it marks.
    constexpr int NEARER = gl::Z_FAR >> 15;
    // The shift makes the gap 1/32768 of Z_FAR. The full range has to return after the loop, or
    // later drawing would also lie in front of the scene.
    gl::lsetdepth(/*zNear=*/0, gl::Z_FAR - NEARER);
    const int markWidth = props.dispType & SHADED ? int(props.highlightWidth) : 0; // as in drawSelection
    VN_glLighting(0);
    for (const auto &drawn : models) {
        const __VN_GrafNode &node = drawn.node();
        __VN_Model *model = drawn.object;
        // Glyph drawing reads this global: in shaded views vn_setGlyphColour picks one of its two
        // colours by it. So it must be set before the relations and the overlay of each model.
        VN_elementIsSelected = node.selected;
        setLineColour(model, node, props);
        vn_drawRelations(node, model);
        // Set a second time so that the overlay starts with the colour of the model, whatever
        // colour the relations ended with.
        setLineColour(model, node, props);
        if (node.selected && keepsItsLook(model))
            vn_drawTaggedPolygons(model);
        else
            vn_drawOverlay(node, model, markWidth);
    }
    VN_glLighting(1);
    gl::lsetdepth(/*zNear=*/0, gl::Z_FAR);
}

// ---- Lights and cameras

// A spot light has two elements: the light and its interest.
static void drawLight(const __VN_Elem &elem, light *source)
{
    // The colour comes from the node of this element, so a light and its interest show their
    // selection separately.
    VN_glColor4fv(elem.grafNode->selected ? white : lightColour);
    VN_lightDrawWire(source, elem.grafNode->type == VN_GRAF_SPOT_INTEREST);
}

static void drawWave(const __VN_Elem &elem, wave_list_struct *wave)
{
    VN_glColor4fv(elem.grafNode->selected ? white : waveColour);
    vn_drawWave(wave);
}

// The scene's camera, drawn when another camera looks at it
static void drawCamera(VN_Camera *camera)
{
    // The camera and its interest have separate nodes, and each may be missing, hidden or selected
    // without the other.
    for (const VN_GrafType type : {VN_GRAF_CAMERA_INTEREST, VN_GRAF_CAMERA}) {
        const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), camera, type);
        if (!node || node->display == VN_SHOW_HIDDEN)
            continue;
        VN_glColor4fv(node->selected ? white : black);
        vn_drawCamera(camera, *node);
    }
}

static void drawLightsWavesAndCamera(VN_ElemDict *dict, const VN_GraphicProps &props)
{
    VN_glLighting(0);
    for (const auto &[elem, source] : drawnOf<light>(dict, VN_CHAP_LIGHTS))
        drawLight(*elem, source);
    for (const auto &[elem, wave] : drawnOf<wave_list_struct>(dict, VN_CHAP_WAVES))
        drawWave(*elem, wave);
    // The camera that the view looks through is left out.
    if (VN_procData->camera && VN_procData->camera != props.camera)
        drawCamera(VN_procData->camera);
    VN_glLighting(1);
}

// ---- The scene

static void startFog(const VN_GraphicProps &props)
{
    // The end has to lie beyond the start. A start of 100 with an end of 50 is passed on as 100
    // and 100.001, which makes the fog set in almost at once.
    const bool grows = props.fogStart < props.fogEnd;
    VN_fogEnable();
    VN_fogLinear(props.fogStart, grows ? props.fogEnd : props.fogStart * 1.00001f, props.fogColor);
}

namespace
{
// Gives glyphs their colours from the palette until the end of the block.
class ShadedView
{
  public:
    // The member below is initialised before this body runs, so the colours are started with
    // VN_DISPLAY_SHADE already in force. The destructor brings the former display type back.
    explicit ShadedView(const VN_GpropsGbl *shared) { vn_pointColoursStart(shared); }

  private:
    const TemporaryValue<int32_t> display{VN_currentDisplayType, VN_DISPLAY_SHADE};
};
} // namespace

int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props)
{
    return VN_sceneDraw(dict, setCamera, props, /*onlyModels=*/nullptr);
}

int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props, const vn_ModelNodes *onlyModels)
{
    const ShadedView shaded(props->glbVar);
    const __VN_Elem *camera = setCamera ? VN_camGetActive(dict) : nullptr;
    if (camera)
        vn_cameraProject(vn_cameraOf(camera), props);

    props->dispType = typeFromSettings(*props);
    // Returns before depth buffering, fog or lighting are changed here, so there is nothing to put
    // back on this path.
    if (const int failed = VN_initGraphic(dict, props))
        return failed;

    const int depthBefore = VN_glGetZbuffers();
    // Fog is kept to views without icons. A pure wire view needs no depth buffer, and its former
    // state is restored at the end.
    const bool wireOnly = props->dispType == WIRE, hasFog = props->fog && !props->icons;
    if (hasFog)
        startFog(*props);
    VN_zbuffers(!wireOnly);
    VN_glLighting(1);

    if (props->icons && props->showGrid)
        vn_drawSceneGrid(*props);
    Models models = drawnOf<__VN_Model>(dict, VN_CHAP_MODELS);
    // Filtering by node once, before the passes, makes surfaces, mattes, lines and overlays agree
    // on the same models.
    if (onlyModels)
        std::erase_if(models, [=](const auto &drawn) { return !onlyModels->contains(&drawn.node()); });
    int answer = makeSurfaces(models, props);
    const bool hasMattes = !wireOnly && drawMattes(dict, models, props);
    // If the surfaces couldn't be prepared, the models are skipped, but the function still runs to
    // its end to restore fog and depth buffering.
    if (answer == VN_DRAW_DONE)
        answer = drawModels(dict, models, props);
    // Views with surfaces only, such as mattes, get no marks, lights or cameras. The highlight is
    // needed only over shading, since in a wire view the white lines already show the selection.
    if (props->dispType & WIRE) {
        if (!wireOnly && !props->inViewer)
            drawSelection(models, *props);
        if (props->icons && !props->inViewer)
            drawOverlays(models, *props);
        drawLightsWavesAndCamera(dict, *props);
    }
    if (hasMattes)
        VN_glSetOutOfGMatteToFgnd(props);
    if (props->icons && props->showAxis)
        vn_drawSceneAxes(*props);

    if (hasFog)
        VN_fogDisable();
    VN_zbuffers(depthBefore);
    // Leaves no material or texture id recorded as current after this drawing.
    props->glbVar->curMatId = props->glbVar->curTxtId = -1;
    return answer;
}

// A lattice is drawn at the position of the model that it deforms.
static void drawLattice(VN_ElemDict *dict, __VN_Elem *elem)
{
    // The owner is looked up by the branch relation first, and by the node relation only if that
    // finds none. Without an owner there is no position, so nothing is drawn.
    const __VN_Model *model = vn_elemdictOwnerModel(dict, elem, VN_REL_BRANCH_LATTICE);
    if (!model)
        model = vn_elemdictOwnerModel(dict, elem, VN_REL_NODE_LATTICE);
    if (!model || !VN_shwLat)
        return;
    VN_glColor4fv(latticeColour);
    // The matrix of the model applies to the lattice only; the pop keeps it from moving what is
    // drawn next.
    gl::pushmatrix();
    gl::multmatrix(model->gmat);
    VN_latticeDraw(vn_latticeOf(elem));
    gl::popmatrix();
}

static int drawBranch(VN_ElemDict *dict, const __VN_Elem &elem, bool recurse, VN_GraphicProps *props)
{
    __VN_Model *model = vn_modelOf(&elem);
    int answer = drawModel(dict, model, *elem.grafNode, props);
    // Goes down to the sons, never to the brothers of the first model. A hidden or deleted son is
    // skipped with everything below it, and any answer but 0 ends the whole walk.
    for (const __VN_Model *son = recurse ? model->son : nullptr; son && !answer; son = son->brother) {
        const __VN_Elem *below = VN_elemdictGetElem(dict, chapters::models, son->elem);
        if (below && isDrawn(below))
            answer = drawBranch(dict, *below, /*recurse=*/true, props);
    }
    return answer;
}

int VN_elemDraw(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int setCamera, int recurse,
                VN_GraphicProps *props)
{
    // Unlike VN_sceneDraw, this function neither calls VN_initGraphic nor sets depth buffering: it
    // draws with the state that it finds.
    const ShadedView shaded(props->glbVar);
    const __VN_Elem *camera = setCamera ? VN_camGetActive(dict) : nullptr;
    if (camera)
        vn_cameraProject(vn_cameraOf(camera), props);

    props->dispType = typeFromSettings(*props);
    const bool isLattice = chapter == chapters::lattices; // a lattice has no node of its own
    // Null is tested first, so `elem` may be null. A missing, deleted or hidden element counts as
    // done, not as a failure.
    const bool exists = elem && elem->deleteState == VN_ELEM_LIVE && elem->data;
    if (!exists || (!isLattice && !isDrawn(elem)))
        return VN_DRAW_DONE;
    if (chapter == chapters::models)
        return drawBranch(dict, *elem, recurse, props);
    // Lights, waves and lattices consist of lines, so a view without the WIRE bit shows none of
    // them.
    if (!(props->dispType & WIRE))
        return VN_DRAW_DONE;

    VN_glLighting(0);
    if (chapter == chapters::lights)
        drawLight(*elem, vn_lightOf(elem));
    else if (chapter == chapters::waves)
        drawWave(*elem, vn_waveOf(elem));
    else if (isLattice)
        drawLattice(dict, elem);
    VN_glLighting(1);
    return VN_DRAW_DONE;
}

// ---- The speed

void VN_performanceDraw(const char *label)
{
    static constexpr int FRAMES = 7; // in one measurement of the speed
    static char rate[40] = "";
    static int count = 0;
    static double measureStart = -1;

    const double now = irix::now();
    // The first call only starts the clock and prints nothing. The calls after it are counted, so
    // FRAMES calls span as many whole intervals.
    if (measureStart < 0) {
        measureStart = now;
        return;
    }
    if (++count == FRAMES) {
        // Seven frames in half a second print as 14 frames/second; in 14 seconds they give 0.5,
        // which prints as 2 seconds/frame. The lower limit of a millisecond prevents a division by
        // zero.
        const double perSecond = FRAMES / std::max(now - measureStart, 1e-3);
        if (perSecond >= 1)
            snprintf(rate, sizeof rate, "%4.2g frames/second", perSecond);
        else
            snprintf(rate, sizeof rate, "%4.2g seconds/frame", 1 / perSecond);
        count = 0;
        measureStart = now;
    }

    static constexpr float yellow[] = {1, 1, 0};
    // The rate stays on show until the next measurement ends; before the first one it is empty and
    // only the label appears.
    const std::string text = label ? std::string(label) + " " + rate : rate;
    VN_glPrintString(text.c_str(), yellow, 20, 100);
}
