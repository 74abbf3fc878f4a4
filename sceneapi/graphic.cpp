// Draws scenes into the client's window

#include "sceneapi/graphic.h"

#include <stdlib.h>

#include <iterator>

#include "core/database/elemdict.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/thread.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "sceneapi/accessor.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/scene_table.h"

// ---- How it is drawn

int QLN_gpropsAlloc(VN_GraphicProps **props)
{
    if (const int status = qln_refuseNull("QLN_gpropsAlloc():", {{props, "gprops:"}}))
        return status;

    *props = static_cast<VN_GraphicProps *>(calloc(1, sizeof(VN_GraphicProps)));
    // On failure the caller's pointer has already been set to null, so there is nothing to dispose
    // of.
    if (!*props)
        return VN_error(VN_ERR_MEMORY, "QLN_gpropsAlloc(): Can't allocate a graphic properties structure");
    // calloc has only zeroed the record; the reset fills in the defaults. Its status is passed on.
    return QLN_gpropsReset(*props);
}

int QLN_gpropsDispose(VN_GraphicProps **props)
{
    if (const int status = qln_refuseNull("QLN_gpropsDispose():", {{props, "gprops:"}}))
        return status;

    // Pairs with the calloc in QLN_gpropsAlloc. Because the pointer is cleared afterwards and free
    // accepts null, disposing twice through the same variable does nothing the second time.
    free(*props);
    *props = nullptr;
    return 0;
}

int QLN_gpropsReset(VN_GraphicProps *props)
{
    if (const int status = qln_refuseNull("QLN_gpropsReset():", {{props, "gprops:"}}))
        return status;

    // The initialisation comes first, so that whatever it puts into stopFct is cleared by the next
    // line.
    VN_GpropsInit(props);
    props->stopFct = nullptr; // clients have no keys that stop the drawing
    return 0;
}

int QLN_gpropsSetDisplayMode(VN_GraphicProps *props, int mode)
{
    if (const int status = qln_refuseNull("QLN_gpropsSetDisplayMode():", {{props, "gprops:"}}))
        return status;

    // Indexed by QLN_DRAW_
    static constexpr int modes[] = {VN_DRAW_WIRE, VN_DRAW_SHADED, VN_DRAW_TEXTURED,
                                    VN_DRAW_SHADED | VN_DRAW_MATTE};
    // The range is tested before the table is read. Mode 3 gives VN_DRAW_SHADED together with
    // VN_DRAW_MATTE, while -1 and 4 lie outside and pass 0 on, leaving it to
    // VN_gpropsSetDisplayMode to answer.
    const bool isKnown = mode >= 0 && mode < int(std::size(modes));
    const int status = VN_gpropsSetDisplayMode(props, isKnown ? modes[mode] : 0);
    // The message is added for the client, but the status returned is the one from the call above.
    if (status)
        VN_error(VN_ERR_ERROR, "QLN_gpropsSetDisplayMode(): can't set the display mode properly");
    return status;
}

// Shared by the setters whose field is an int32_t directly in the record. The value is stored as
// given, without a range test, and takes effect when the properties are next used.
static int store(const char *function, VN_GraphicProps *props, int32_t VN_GraphicProps::*field, int value)
{
    if (const int status = qln_refuseNull(function, {{props, "gprops:"}}))
        return status;
    props->*field = value;
    return 0;
}

int QLN_gpropsSetAntialias(VN_GraphicProps *props, int on)
{
    return store("QLN_gpropsSetAntialias():", props, &VN_GraphicProps::antialias, on);
}

int QLN_gpropsSetAntialiasLevel(VN_GraphicProps *props, int level)
{
    return store("QLN_gpropsSetAntialiasLevel():", props, &VN_GraphicProps::anti_lev, level);
}

int QLN_gpropsSetShowIcon(VN_GraphicProps *props, int on)
{
    return store("QLN_gpropsSetShowIcon():", props, &VN_GraphicProps::icons, on);
}

int QLN_gpropsSetShowGmatte(VN_GraphicProps *props, int on)
{
    return store("QLN_gpropsSetShowGmatte():", props, &VN_GraphicProps::showGmatte, on);
}

int QLN_gpropsSetTextureModel(VN_GraphicProps *props, int selected)
{
    if (const int status = qln_refuseNull("QLN_gpropsSetTextureModel():", {{props, "gprops:"}}))
        return status;
    // Lies in a nested record, which the member pointer of store can't name, so this setter does
    // its own check and assignment.
    props->texture.selected = selected;
    return 0;
}

int QLN_gpropsSetTextureBlending(VN_GraphicProps *props, int type)
{
    if (const int status = qln_refuseNull("QLN_gpropsSetTextureBlending():", {{props, "gprops:"}}))
        return status;
    // Written through the glbVar pointer and not into the record itself, so the properties must
    // have been initialised before.
    props->glbVar->blending = type;
    return 0;
}

int QLN_gpropsSetSurfacePrecision(VN_GraphicProps *props, int precision)
{
    if (const int status = qln_refuseNull("QLN_gpropsSetSurfacePrecision():", {{props, "gprops:"}}))
        return status;
    // Goes through a function instead of a plain assignment; the matching getter reads patch_lod
    // from the same glbVar.
    VN_setPatchLod(precision, props->glbVar);
    return 0;
}

int QLN_gpropsDump(VN_GraphicProps *props)
{
    if (const int status = qln_refuseNull("QLN_gpropsDump():", {{props, "gprops:"}}))
        return status;
    VN_gpropsDump(props);
    return 0;
}

// Calls read(props) if neither pointer is null.
template <class Read>
static int fetch(const char *function, VN_GraphicProps *props, int *value, const char *name, const Read &read)
{
    // The name is only the label for a null value pointer in the message. On refusal nothing is
    // read or written.
    if (const int status = qln_refuseNull(function, {{props, "gprops:"}, {value, name}}))
        return status;
    *value = read(*props);
    return 0;
}

// Makes one getter. The literals next to each other are joined by the compiler, so "state" gives
// the label "state:". The field may be a path such as texture.selected, since it is pasted behind
// the dot, and its value is converted to int.
#define GETTER(Property, name, field)                                                                        \
    int QLN_gpropsGet##Property(VN_GraphicProps *props, int *value)                                          \
    {                                                                                                        \
        return fetch("QLN_gpropsGet" #Property "():", props, value, name ":",                                \
                     [](const VN_GraphicProps &from) { return int(from.field); });                           \
    }

// Each row has to name the field that the setter of the same property writes, or a client would
// read back something other than what it set.
GETTER(Antialias, "state", antialias)
GETTER(AntialiasLevel, "level", anti_lev)
GETTER(ShowIcon, "state", icons)
GETTER(ShowGmatte, "state", showGmatte)
GETTER(TextureModel, "selected", texture.selected)
GETTER(TextureBlending, "type", glbVar->blending)
GETTER(SurfacePrecision, "precision", glbVar->patch_lod)

// ---- Drawing

// Calls work(dictionary) with the scene made current. Without `complaint` there is no message, only the status
template <class Work>
static int inDictionary(const char *function, const QLN_Scene *scene, VN_GraphicProps *props,
                        const char *complaint, const Work &work)
{
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {props, "gprops:"}}))
        return status;

    return qln_inScene(scene, [&] {
        // The dictionary is looked up only now, inside qln_inScene, because VN_procData->dictIndex
        // tells the current one, and that has just become the scene's.
        const int status = work(VN_elemDicts[VN_procData->dictIndex]);
        // The complaint is an additional message; the client still gets the status that work
        // returned.
        if (status && complaint)
            VN_error(VN_ERR_ERROR, complaint);
        return status;
    });
}

int QLN_grStateInit(const QLN_Scene *scene, VN_GraphicProps *props)
{
    return inDictionary("QLN_grStateInit():", scene, props,
                        "QLN_grStateInit(): can't init the graphics state properly",
                        [&](VN_ElemDict *dict) { return VN_glStateInit(dict, props); });
}

int QLN_glStateInitLowLevel(const QLN_Scene *scene, VN_GraphicProps *props)
{
    return inDictionary("QLN_glStateInitLowLevel():", scene, props,
                        "QLN_glStateInitLowLevel(): can't init low-level graphics state properly",
                        [&](VN_ElemDict *dict) { return VN_glStateInitLowLevel(dict, props); });
}

int QLN_initGraphic(const QLN_Scene *scene, VN_GraphicProps *props)
{
    return inDictionary("QLN_initGraphic():", scene, props, "QLN_initGraphic: can't init graphic",
                        [&](VN_ElemDict *dict) { return VN_initGraphic(dict, props); });
}

int QLN_grStateReset(const QLN_Scene *scene, VN_GraphicProps *props)
{
    // The call gives no status to pass on, so the lambda reports success itself. The same goes for
    // QLN_preprocessALL below.
    return inDictionary("QLN_grStateReset():", scene, props, nullptr, [&](VN_ElemDict *dict) {
        VN_resetGL(dict, props);
        return 0;
    });
}

int QLN_grClear(VN_GraphicProps *props)
{
    if (const int status = qln_refuseNull("QLN_grClear():", {{props, "gprops:"}}))
        return status;
    VN_glClear(props);
    return 0;
}

// Gives 0 if drawing goes through GL and 1 if it doesn't.
int QLN_grGetDrawingMethod(int *method)
{
    if (const int status = qln_refuseNull("QLN_grGetDrawingMethod():", {{method, "method:"}}))
        return status;
    *method = VN_glIsGL() ? 0 : 1;
    return 0;
}

int QLN_preprocessALL(const QLN_Scene *scene, VN_GraphicProps *props)
{
    return inDictionary("QLN_preprocessALL():", scene, props, nullptr, [&](VN_ElemDict *dict) {
        VN_preprocessALL(dict, props);
        return 0;
    });
}

int QLN_sceneDraw(const QLN_Scene *scene, const QLN_Elem *camera, VN_GraphicProps *props)
{
    return inDictionary("QLN_sceneDraw():", scene, props, nullptr, [&](VN_ElemDict *dict) {
        // A null camera is allowed, unlike a null scene or null properties: the scene is then
        // drawn without setting a camera, as with QLN_sceneDrawDirect and project 0.
        if (!camera)
            return VN_sceneDraw(dict, /*setCamera=*/0, props);
        __VN_Elem *elem;
        // Elements of other kinds are refused here, because vn_cameraOf below takes the element to
        // be a camera.
        const int status = qln_elementOfKind(scene, camera, VN_CHAP_CAMERAS,
                                             "QLN_sceneDraw(): Element is not a Camera", &elem);
        return status ? status : VN_sceneDrawAntialias(dict, vn_cameraOf(elem), props);
    });
}

// The value of project is handed on in the place of setCamera, so the client decides here what
// QLN_sceneDraw fixes at 0.
int QLN_sceneDrawDirect(const QLN_Scene *scene, int project, VN_GraphicProps *props)
{
    return inDictionary("QLN_sceneDrawDirect():", scene, props, nullptr,
                        [&](VN_ElemDict *dict) { return VN_sceneDraw(dict, project, props); });
}

int QLN_elementDraw(const QLN_Scene *scene, const QLN_Elem *elem, int option, VN_GraphicProps *props)
{
    if (const int status =
            qln_refuseNull("QLN_elementDraw():", {{scene, "scene:"}, {elem, "elem:"}, {props, "gprops:"}}))
        return status;

    // The element is needed besides the scene, so this goes through qln_withElement instead of
    // inDictionary, and the properties are checked above.
    return qln_withElement(scene, elem, [=](__VN_Elem *drawnElem) {
        // Only models can be drawn alone; another kind of element returns its status without the
        // drawing message.
        if (const int status = qln_modelVerify(scene, elem))
            return status;
        // The dictionary comes from the scene's own index, and the chapter from the handle. The
        // camera isn't set, so the element appears in the view that is already in place.
        const int status = VN_elemDraw(VN_elemDicts[scene->dictIndex], drawnElem, elem->chapid,
                                       /*setCamera=*/0, option, props);
        if (status)
            VN_error(VN_ERR_ERROR, "QLN_elementDraw: Can't draw the element");
        return status;
    });
}

int QLN_modelTouch(const QLN_Elem *el)
{
    if (const int status = qln_refuseNull("QLN_modelTouch():", {{el, "elem:"}}))
        return status;

    // The client passes no scene, so the handle's dictionary number has to lead to one. It must be
    // known to exist before a scene is made from it.
    if (!VN_elemdictExists(el->ed))
        return VN_error(QLN_ERR_SCENE, "QLN_modelTouch(): Element of no Scene");
    // A local record that lives until the end of this call, which is as long as qln_withModel
    // needs it.
    const QLN_Scene scene = qln_sceneOfDict(el->ed);
    return qln_withModel(&scene, el, [](__VN_Elem *, __VN_Model *model) {
        // Drops the triangles kept for this model, so that they are made anew from its present
        // shape. VN_MODEL_ALONE limits this to the model itself.
        VN_removeTriangle(model, VN_MODEL_ALONE);
        return 0;
    });
}

// ---- What a client draws itself

int QLN_grStringDraw(const char *text, const float *colour, int x, int y)
{
    if (const int status = qln_refuseNull("QLN_grStringDraw():", {{text, "str:"}, {colour, "color:"}}))
        return status;
    // This and the following functions pass the client's own drawing on as it is. They take no
    // scene and make none current, so they work on whatever graphics state is in place.
    VN_glPrintString(text, colour, x, y);
    return 0;
}

int QLN_grViewport(int x, int y, int width, int height)
{
    // There is no pointer to check and no status to pass on, so this returns 0 in every case, as
    // do the other functions here that take only numbers.
    VN_glViewport(x, y, width, height);
    return 0;
}

int QLN_glLighting(int on)
{
    VN_glLighting(on);
    return 0;
}

int QLN_glColor4fv(const float *colour)
{
    if (const int status = qln_refuseNull("QLN_glColor4fv():", {{colour, "color:"}}))
        return status;
    // Reads four floats, so the client's array must have that many; only null is tested.
    VN_glColor4fv(colour);
    return 0;
}

int QLN_glLineStipple(int factor, int pattern, int on)
{
    VN_glLineStipple(factor, pattern, on);
    return 0;
}

int QLN_zbuffer(int on)
{
    VN_zbuffers(on);
    return 0;
}

int QLN_glMmodeMviewing()
{
    VN_glMmodeMviewing();
    return 0;
}

int QLN_performanceDraw(const char *label)
{
    if (const int status = qln_refuseNull("QLN_performanceDraw():", {{label, "msg:"}}))
        return status;
    VN_performanceDraw(label);
    return 0;
}
