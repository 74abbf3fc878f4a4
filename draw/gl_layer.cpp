/*
 * Carries out the drawing layer's calls with IRIS GL: window state, clearing, fog, text, the
 * geometry matte and recorded objects. VN_glStateInit prepares a window by marking everything and
 * then defining lights and materials, while textures stay marked until they are needed. The matte
 * is a sequence: VN_glEnableGMatte, the matte objects, VN_glDisableGMatte, then
 * VN_glSetOutOfGMatteToFgnd for the area around them. Since the state lives in GL, functions that
 * change it briefly either save it first or return to the layer's usual values.
 */
#include "draw/gl_layer.h"

#include <algorithm>
#include <iterator>

#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/display_record.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "draw/gl_definitions.h"
#include "platform/gl/gl.h"

using namespace gl;

// Passed where GL wants an array of parameters although the mode uses none of them.
static const float ONE[] = {1.0f};

// Red goes into the lowest byte and alpha into the highest, as cpack and czclear expect. Red 1,
// green 0.5, blue 0 and alpha 1 give 0xff007fff. Clamping keeps a value above 1 from spilling into
// the next byte.
static uint32_t packed(const VN_RGBA &colour)
{
    const auto byte = [](float fraction) {
        return static_cast<uint32_t>(std::clamp(fraction * 255.0f, 0.0f, 255.0f));
    };
    return byte(colour.red) | byte(colour.green) << 8 | byte(colour.blue) << 16 | byte(colour.alpha) << 24;
}

// ---- The state of a scene ----

int VN_glStateInit(VN_ElemDict *dict, VN_GraphicProps *props)
{
    // Comes first because GL lighting needs the viewing mode, and light positions are transformed
    // by the matrix in force when they are bound.
    VN_glMmodeMviewing();
    VN_lightReset(dict);
    VN_matReset(dict, props);
    VN_txtReset(dict, props);
    return VN_glStateInitLowLevel(dict, props);
}

int VN_glStateInitLowLevel(VN_ElemDict *dict, VN_GraphicProps *props)
{
    zbuffer(1);
    VN_matDefineDefault();
    VN_lightDefineDefault();
    VN_glDefineLighting();

    // If the user stops among the lights, the materials are not tried and keep their marks.
    const int stopped = VN_lightDefineAll(dict, props);
    return stopped ? stopped : VN_matDefineAll(dict, props);
}

void VN_resetGL(VN_ElemDict *dict, VN_GraphicProps *props)
{
    VN_lightReset(dict);
    VN_matReset(dict, props);
    VN_txtReset(dict, props);
    VN_glLighting(0);
}

void VN_glMmodeMviewing()
{
    mmode(MVIEWING);
}

void VN_glDefineLighting()
{
    const VN_RenControl &control = VN_defaultControl;
    // Two-sided lighting is asked for only if the hardware has it and back faces are drawn at all.
    const float twoSided = getgdesc(GD_LIGHTING_TWOSIDE) && !control.dobkcull ? 1 : 0;
    const float model[] = {
        LOCALVIEWER, 1,        AMBIENT, control.ambiencr, control.ambiencg, control.ambiencb,
        TWOSIDE,     twoSided, LMNULL};
    lmdef(DEFLMODEL, 1, std::size(model), model);
    lmbind(LMODEL, 1);
}

void VN_glLighting(int on)
{
    // The number of the lighting model is the switch: 1 binds the one from VN_glDefineLighting,
    // which must have run in this window, and 0 turns lighting off.
    lmbind(LMODEL, on);
}

// ---- Clearing and buffers ----

static uint32_t backgroundColour(const VN_GraphicProps &props)
{
    // Fog fades distant models into its colour, so the background has to match or they would stand
    // out against it.
    if (props.fog)
        return packed(props.fogColor);
    if (!props.icons || !props.glbVar->wireBgOn || props.inViewer)
        return packed(props.clearColor);

    VN_RGBA colour = props.glbVar->wireBg;
    colour.alpha = props.clearColor.alpha;
    return packed(colour);
}

void VN_glClear(VN_GraphicProps *props)
{
    const uint32_t colour = backgroundColour(*props);
    // Clears colour and depth in one call. With multisampling the depth buffer has a range of its
    // own, so its far value is asked for separately. Unshaded views clear only the colour.
    if (props->material.shade)
        return czclear(colour, getgconfig(getmultisample() ? GC_MS_ZMAX : GC_ZMAX));
    cpack(colour);
    clear();
}

// Does nothing, as VN_glClear takes the colour from the props each time.
void VN_glClearColor(float, float, float, float) {}

void VN_zbuffers(int on)
{
    zbuffer(on);
}

int VN_glGetZbuffers()
{
    return getzbuffer();
}

void VN_glClearAccum()
{
    acbuf(SUM_CLEAR, /*value=*/0);
}

void VN_glAccumLoad(float value, int)
{
    acbuf(SUM_LOAD, value);
}

void VN_glAccum(float value, int)
{
    acbuf(SUM_ADD, value);
}

void VN_glAccumReturn(float value, int n)
{
    // Averages n accumulated passes: value 1 and n 8 scale the sum by 0.125. An n of 0 counts as
    // 1, which avoids a division by zero.
    acbuf(SUM_RETURN, value / static_cast<float>(std::max(n, 1)));
}

// ---- Views ----

void VN_glViewport(int x, int y, int width, int height)
{
    // GL wants the last pixel, not the size: x 0 and width 640 cover columns 0 to 639.
    viewport(x, x + width - 1, y, y + height - 1);
}

void VN_pushViewport()
{
    pushviewport();
}

void VN_popViewport()
{
    popviewport();
}

void VN_glGetCurrentMatrix(float matrix[4][4])
{
    getmatrix(matrix);
}

// Switches to flat window coordinates until the end of the block, then restores the view and its projection.
class FlatView
{
  public:
    FlatView(float width, float height) : mode(getmmode())
    {
        // The matrix has to be read before the switch, since the single mode keeps one matrix for
        // both view and projection.
        getmatrix(matrix);
        mmode(MSINGLE);
        pushmatrix();
        ortho(0, width, 0, height, /*zNear=*/0, /*zFar=*/1);
    }
    ~FlatView()
    {
        // Pops while the single mode is still on, where the push was made. The saved matrix is
        // loaded last, because loadmatrix acts on the mode in force.
        popmatrix();
        mmode(mode);
        loadmatrix(matrix);
    }
    FlatView(const FlatView &) = delete;

  private:
    const int mode;
    float matrix[4][4];
};

// ---- Looks ----

void VN_glColor4fv(const float colour[4])
{
    c4f(colour);
}

void VN_glLineStipple(int, int pattern, int on)
{
    constexpr int OWN = 4; // a number of its own: wire views draw ghosts with the styles of graphic_start.cpp
    if (on)
        deflinestyle(OWN, pattern);
    setlinestyle(on ? OWN : 0);
}

void VN_fogEnable()
{
    fogvertex(FOG_ON, ONE);
}

void VN_fogDisable()
{
    fogvertex(FOG_OFF, ONE);
}

void VN_fogLinear(float start, float end, VN_RGBA colour)
{
    // Only describes the fog; VN_fogEnable turns it on. The alpha of the colour is not used.
    const float properties[] = {start, end, colour.red, colour.green, colour.blue};
    fogvertex(FOG_DEFINE, properties);
}

void VN_txtEnvEnable()
{
    // The sphere map is chosen for both coordinates before their generation is switched on.
    for (int mode : {TEXGEN_SPHERE_MAP, TEXGEN_ON}) {
        texgen(/*coordinate=*/0, mode, ONE);
        texgen(/*coordinate=*/1, mode, ONE);
    }
}

void VN_txtEnvDisable()
{
    texgen(/*coordinate=*/0, TEXGEN_OFF, ONE);
    texgen(/*coordinate=*/1, TEXGEN_OFF, ONE);
}

void VN_glPrintString(const char *text, const float colour[3], int x, int y)
{
    // x and y count on a grid of 1000 by 1000 whatever the window's size, so x 500 is the middle.
    const FlatView flat(1000, 1000);
    zfunction(PASS_ALWAYS);
    cmovi(x, y, 0);
    c3f(colour);
    charstr(text);
    zfunction(PASS_LESS_OR_EQUAL);
}

// ---- Geometry matte ----

static int zbufferBefore; // from VN_glEnableGMatte to VN_glDisableGMatte

static void stencilOff()
{
    stencil(/*on=*/0, /*ref=*/0, /*function=*/0, /*mask=*/0, /*fail=*/0, /*zFail=*/0, /*pass=*/0);
}

static bool drawsMatte(const VN_GraphicProps &props)
{
    return props.showGmatte || props.material.matte;
}

int VN_glEnableGMatte(VN_GraphicProps *props)
{
    zbufferBefore = getzbuffer();
    if (getgconfig(GC_BITS_STENCIL)) {
        stencil(/*on=*/1, /*ref=*/1, PASS_ALWAYS, /*mask=*/1, STENCIL_REPLACE, STENCIL_REPLACE,
                STENCIL_REPLACE); // every pixel of a matte object is marked
        // Blocks colour and depth, so the matte objects leave nothing but their stencil marks.
        // VN_glDisableGMatte undoes both.
        wmpack(0);
        zbuffer(0);
        return 1;
    }
    if (!drawsMatte(*props))
        return 0;

    // Without a stencil the depth buffer holds the matte: it is at the near plane except where matte objects lie.
    const bool multisampled = getmultisample();
    const int far = getgconfig(multisampled ? GC_MS_ZMAX : GC_ZMAX);
    czclear(props->material.matte ? 0xffffffff : 0xff0000ff, getgconfig(multisampled ? GC_MS_ZMIN : GC_ZMIN));
    // Gives each pixel of a matte object the far depth. Later drawing passes the depth test there
    // and fails elsewhere, where the buffer holds the near value.
    lsetdepth(far, far);
    zfunction(PASS_ALWAYS);
    return 1;
}

void VN_glDisableGMatte(VN_GraphicProps *props)
{
    // Takes the same branch as VN_glEnableGMatte, so the matte settings in props must not change
    // between the two calls.
    if (getgconfig(GC_BITS_STENCIL)) {
        stencilOff();
        wmpack(0xffffffff);
        zbuffer(zbufferBefore);
    } else if (drawsMatte(*props)) {
        const bool multisampled = getmultisample();
        lsetdepth(getgconfig(multisampled ? GC_MS_ZMIN : GC_ZMIN),
                  getgconfig(multisampled ? GC_MS_ZMAX : GC_ZMAX));
        zfunction(PASS_LESS_OR_EQUAL);
    }
}

static void fillOutside()
{
    const FlatView flat(1, 1);
    // Lighting and texture would change the colour, which has to reach the pixels as the caller
    // set it.
    VN_glLighting(0);
    texbind(/*unused=*/0, /*number=*/0);
    bgnpolygon();
    const float corners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (const float *corner : corners)
        v2f(corner);
    endpolygon();
}

void VN_glSetOutOfGMatteToFgnd(VN_GraphicProps *props)
{
    if (!getgconfig(GC_BITS_STENCIL) || !props->material.shade)
        return;

    const int depthTested = getzbuffer();
    stencil(/*on=*/1, /*ref=*/0, PASS_EQUAL, /*mask=*/1, STENCIL_KEEP, STENCIL_KEEP,
            STENCIL_KEEP); // only outside the matte objects
    zbuffer(0);
    cpack(0xffffffff);
    // A plain matte is filled with white. The shown matte is tinted if GL can blend with a
    // constant colour, and otherwise gets solid red.
    const bool tinted = !props->material.matte && props->showGmatte && getgdesc(GD_BLENDCOLOR) == 1;
    if (tinted) {
        // Only red and alpha are written, each mixed by the constant colour: a red of 0.2 becomes
        // 0.5 + 0.5 * 0.2 = 0.6, while green and blue stay.
        wmpack(0xff0000ff);
        blendcolor(0.5f, 0.5f, 0.5f, 1);
        blendfunction(BF_C, BF_MC);
    } else if (!props->material.matte && props->showGmatte) {
        cpack(0xff0000ff);
    } else if (!props->material.matte) {
        // Leaves the picture as it is and sets only alpha outside the matte objects.
        wmpack(0xff000000);
    }

    fillOutside();

    stencilOff();
    wmpack(0xffffffff);
    if (tinted)
        blendfunction(BF_ONE, BF_ZERO);
    zbuffer(depthTested);
    VN_glLighting(1);
    // Wipes the marks, or the next matte would include the objects of this one.
    sclear(/*value=*/0);
}

// ---- Recorded drawing ----

static int32_t objectOf(const __VN_Model *model)
{
    return model && model->tmesh && model->tmesh->drawing ? *model->tmesh->drawing : -1;
}

void VN_glMakeDispList(__VN_Model *model)
{
    // An existing recording is kept. To record a changed mesh, call VN_glDeleteDispList first.
    if (!model || !model->tmesh || model->tmesh->drawing)
        return;
    // The deleter frees the GL object together with its number, so dropping the pointer is enough
    // to release both.
    model->tmesh->drawing = {new int32_t(genobj()), [](const int32_t *object) {
                                 delobj(*object);
                                 delete object;
                             }};
    // From here on GL records the calls instead of drawing them, until VN_glCloseDispList.
    makeobj(*model->tmesh->drawing);
}

void VN_glCloseDispList(__VN_Model *model)
{
    if (objectOf(model) != -1)
        closeobj();
}

void VN_glCallDispList(__VN_Model *model)
{
    if (const int32_t object = objectOf(model); object != -1)
        callobj(object);
}

void VN_glDeleteDispList(__VN_Model *model)
{
    if (model && model->tmesh)
        model->tmesh->drawing = nullptr;
}

int VN_glIsGL()
{
    return 1;
}

int VN_glIsOpenGL()
{
    return 0;
}
