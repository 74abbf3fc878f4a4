/*
 * Creates shaders from files and lets clients read and change their names, switches, parameters,
 * curves and lists of models or lights through handles. The QLN_mrshader functions all go through
 * withShader(), which refuses null arguments, makes the scene current, turns the handle into the
 * element's record and its instance, and then runs the function's own lambda. The helpers ask for
 * the current dictionary, so they must run while the scene is current. A handle of a curve holds
 * the shader's element number and a number counted from the parameter's place in the list of
 * values, so creating and finding curves depend on the same order of that list.
 */
#include "sceneapi/shader.h"

#include <ctype.h>
#include <strings.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/matter/udf/element_names.h"
#include "sceneapi/accessor.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/database.h"
#include "sceneapi/element_files.h"
#include "sceneapi/types.h"

// For states that a client's arguments alone do not explain. Pass __LINE__ at the place of the
// failure, since that number is what tells one case from another.
static int internalError(int line)
{
    return VN_error(VN_ERR_INTERNAL, "build/shader", line);
}

// ---- Creating a shader from a file

static void cutSuffix(std::string *name, const std::string &suffix)
{
    // Only what follows the last dot is compared, in any mixture of capitals. With the suffix
    // "abc", "wood.ABC" becomes "wood", while "wood.2" stays whole because its ending may be a
    // version.
    const size_t dot = name->rfind('.');
    if (dot != name->npos && strcasecmp(name->c_str() + dot + 1, suffix.c_str()) == 0)
        name->resize(dot);
}

// The file of a shader in a library of shaders or a database of scenes. In the latter a name without version means the
// latest version. `base` is the name that the instance gets
static int findFile(VN_DbInfo *db, int chapter, const char *name, std::string *path, std::string *base)
{
    // The kind of database decides two things: which suffix the files have, and whether a name
    // without version is completed.
    const bool isLibrary = db->type == VN_DB_SHADER_LIBRARY;
    const std::string suffix =
        isLibrary ? VN_getCustomSuffix(chapter) : VN_chapInfoFromChapId(chapter)->suffix;
    // The chapter's name in the current dictionary serves as its directory, both for the search
    // for the latest version and for the path.
    const char *directory = VN_elemdictGetChapName(vn_currentDict(), chapter);

    std::string file = name;
    // The suffix must go before the test for a version, as it stands behind the version in a full
    // file name.
    cutSuffix(&file, suffix);
    if (!isLibrary && !qln_hasVersion(file.c_str())) {
        // The text is allocated by the callee and released here with free(), after it has been
        // copied into the string.
        char *latest = nullptr;
        if (const int status = qln_elementGetLatestVersion(file.c_str(), db, directory, &latest))
            return status;
        file = latest;
        free(latest);
    }
    *base = std::filesystem::path(file).filename();
    // The instance is named after the file without directories and without version: "old/wood.2"
    // gives "wood", if "2" counts as a version.
    if (qln_hasVersion(base->c_str()))
        base->resize(base->rfind('.'));

    // Must come before the path is put together, which reads the directory of the current chapter
    // from the database's record.
    qln_enterChapter(db, directory);
    *path = (db->curChapPath ? db->curChapPath : "") + file + "." + suffix;
    // Tested here so that a missing file is reported with its full path, before an instance is
    // allocated.
    return std::filesystem::exists(*path)
               ? 0
               : VN_error(VN_ERR_READ_ELEMENT, "qln_shaderCreate()", path->c_str());
}

// Makes an instance from the file, but does not yet tie it to an owner. The result is written on
// success alone, and the instance then belongs to the caller.
static int load(const int *shaderDb, int chapter, const char *name, __VN_UDF **result)
{
    VN_DbInfo *db;
    if (const int status = QLN_databaseQLN2VANT(*shaderDb, &db))
        return status;
    std::string path, base;
    if (const int status = findFile(db, chapter, name, &path, &base))
        return status;

    __VN_UDF *instance = VN_udfAllocate();
    if (!instance)
        return VN_error(VN_ERR_MEMORY, "qln_shaderCreate()");
    // The file's name is just a proposal: the dictionary supplies the name that the new element
    // gets, so that several instances can come from one file.
    const std::string freeName = VN_elemdictGetNewName(vn_currentDict(), chapter, base.c_str());
    // Until this succeeds nobody else knows the instance, so it has to be disposed of here.
    if (!VN_udfInitialize(instance, freeName.c_str(), path.c_str(), chapter)) {
        VN_udfDispose(instance);
        return internalError(__LINE__);
    }
    // A new shader starts switched on. QLN_mrshaderSetActive() changes this later.
    VN_udfSetActive(instance, /*active=*/1);
    *result = instance;
    return 0;
}

// Loads a shader and hangs it on its owner, either in a single slot or at the end of a list. The
// scene, the handle and the database number are used without a test for null, so the calling
// function has to check them first.
int qln_shaderCreate(const QLN_Scene *scene, void *owner, int ownerChapter, const int *shaderDb, int chapter,
                     const char *name, __VN_UDF **slot, int *count, __VN_UDF ***list, QLN_Elem *shader)
{
    // The handle is filled before anything can fail. After an error it names the right chapter but
    // no element, with -1 as its number.
    QLN_elemInit(shader, scene->dictIndex, chapter, /*elemid=*/-1, /*groupid=*/-1);
    // The owner has either a slot, or a list with its count.
    if (!qln_isShaderChapter(chapter) || (slot ? count || list : !count || !list))
        return internalError(__LINE__);
    // A slot holds one shader and is not overwritten. The test comes before loading, so a refusal
    // leaves nothing to clean up.
    if (slot && *slot)
        return VN_error(VN_ERR_SHADER_EXISTS, "qln_shaderCreate():");

    // Loading asks for the current dictionary, for the chapter's directory as well as for a free
    // name, so it belongs inside.
    return qln_inScene(scene, [&] {
        __VN_UDF *instance = nullptr;
        if (const int status = load(shaderDb, chapter, name, &instance))
            return status;
        // The owner is given with its chapter, because the record's address is untyped and does
        // not tell what kind of element it is.
        VN_edAddUDF(owner, ownerChapter, instance);
        if (slot)
            *slot = instance;
        else if (!VN_udflistAdd(list, count, instance) || !VN_udflistReorder(*list, *count))
            return internalError(__LINE__);
        // The handle becomes valid as the last step, when the shader is in its slot or list.
        shader->elemid = instance->elemIndex;
        return 0;
    });
}

// ---- Names and switches

int qln_shaderGet(const QLN_Scene *scene, const QLN_Elem *shader, __VN_Elem **elem, __VN_UDF **instance)
{
    // The checks build on each other: the handle must fit the scene, then its chapter must be one
    // of shaders, and only then is its data looked up.
    if (const int status = qln_elementCheck(scene, shader))
        return status;
    if (!qln_isShaderChapter(shader->chapid))
        return VN_error(QLN_ERR_ELEMENT_KIND, "shaderVerify(): Element is not a Shader");
    if (const int status = shaderGetData(shader, elem, instance))
        return status;
    // A deleted element can still have its data, so finding the record is not enough. Both
    // pointers are already written at this point, and callers must look at the status before they
    // use them.
    return (*elem)->deleteState == VN_ELEM_LIVE ? 0 : VN_error(VN_ERR_ELEMENT, "shaderGetData():");
}

// Calls work(element's record, instance) for a handle, with the scene made current.
template <class Work>
static int withShader(const char *function, const QLN_Scene *scene, const QLN_Elem *shader,
                      std::initializer_list<qln_Argument> others, Work work)
{
    // The scene and the shader are tested before the function's own arguments, and all of them
    // before the scene is made current. The order decides which name a client reads when several
    // pointers are null.
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {shader, "shader:"}}))
        return status;
    if (const int status = qln_refuseNull(function, others))
        return status;

    // The status of the work becomes that of the public function. Elem and instance are without
    // value after a failure, which is why the work is skipped then.
    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        __VN_UDF *instance;
        const int status = qln_shaderGet(scene, shader, &elem, &instance);
        return status ? status : work(elem, instance);
    });
}

// Gives the number of characters without the terminating zero, and 0 for an instance without a
// name.
int QLN_mrshaderGetNameLength(const QLN_Scene *scene, const QLN_Elem *shader, int *length)
{
    return withShader("QLN_mrshaderGetNameLength():", scene, shader, {{length, "length:"}},
                      [=](__VN_Elem *, __VN_UDF *instance) {
                          const char *name = VN_udfGetName(instance);
                          *length = name ? int(strlen(name)) : 0;
                          return 0;
                      });
}

int QLN_mrshaderGetName(const QLN_Scene *scene, const QLN_Elem *shader, int size, char *buffer)
{
    return withShader("QLN_mrshaderGetName():", scene, shader, {{buffer, "buffer:"}},
                      [=](__VN_Elem *, __VN_UDF *instance) {
                          // The message is passed along for the case that the name does not fit
                          // into the given size.
                          return qln_copyText(VN_udfGetName(instance), size, buffer,
                                              "QLN_mrshaderGetName(): Output buffer size is too small");
                      });
}

int QLN_mrshaderGetActive(const QLN_Scene *scene, const QLN_Elem *shader, short *active)
{
    return withShader("QLN_mrshaderGetActive():", scene, shader, {{active, "active:"}},
                      [=](__VN_Elem *, __VN_UDF *instance) {
                          *active = short(VN_udfIsActive(instance));
                          return 0;
                      });
}

int QLN_mrshaderSetActive(const QLN_Scene *scene, const QLN_Elem *shader, short active)
{
    return withShader("QLN_mrshaderSetActive():", scene, shader, {},
                      [=](__VN_Elem *elem, __VN_UDF *instance) {
                          // Any number but 0 switches the shader on, so 2 is stored as 1.
                          VN_udfSetActive(instance, active != 0);
                          int chapter;
                          // A shader without owner is possible, and then there is no file to mark.
                          // The chapter is a by-product of the call that is not needed here.
                          if (__VN_Elem *owner = qln_shaderOwner(elem, &chapter))
                              owner->dirty = 1; // the owner's file tells whether the shader is active
                          return 0;
                      });
}

// ---- Parameters

static custom_value_struct *valuesOf(__VN_UDF *instance)
{
    if (!instance->values)
        vn_udfParseValues(instance); // the values are kept as text until they are needed
    // Runs on each call, also when the values have been parsed before. Callers that need the
    // parameters should come through here and not read the field directly.
    VN_udfAttachArrayElements(instance);
    return instance->values;
}

// Hands out the instance's own list and not a copy. It stays the property of the shader, and
// changes made through the pointer change the shader's values.
int QLN_mrshaderGetCustomValueList(const QLN_Scene *scene, const QLN_Elem *shader,
                                   custom_value_struct **cusvals)
{
    return withShader("QLN_mrshaderGetCustomValueList():", scene, shader, {{cusvals, "cusvals:"}},
                      [=](__VN_Elem *, __VN_UDF *instance) {
                          *cusvals = valuesOf(instance);
                          return 0;
                      });
}

// The number of the component, which is cut off: 1 for "colour.g". -1: the name has no component
static int cutComponent(std::string *name)
{
    // The shortest name with a component is one letter, a dot and the component, such as "a.g". A
    // bare ".g" would leave an empty name and counts as having none.
    const size_t size = name->size();
    if (size < 3 || (*name)[size - 2] != '.')
        return -1;
    // The place in "rgba" is the number: r is 0, g 1, b 2 and a 3. Capitals are accepted, so
    // "colour.A" gives 3.
    const size_t component = std::string("rgba").find(char(tolower((*name)[size - 1])));
    if (component == std::string::npos)
        return -1;
    name->resize(size - 2);
    return int(component);
}

// The parameter, and the number by which handles of its curves name it (fcurve.h)
static int findValue(__VN_UDF *instance, const char *name, custom_value_struct **result, int *index)
{
    // Both forms of the name are kept, since the ending means a component for colours alone. A
    // float parameter may really be called "size.b" and is compared with the uncut name.
    std::string colour = name;
    const int component = cutComponent(&colour);

    *index = 0;
    // Each parameter takes up qln_curvesOfValue numbers, whatever its type. The component g of the
    // third parameter therefore has the number 2 * qln_curvesOfValue + 1, from which the remainder
    // gives back the component.
    for (custom_value_struct *value = valuesOf(instance); value;
         value = value->next, *index += qln_curvesOfValue) {
        const std::string valueName = value->name ? value->name : "";
        const bool isColour = value->type == VN_CUSTOM_COLOUR;
        if (valueName != (isColour ? colour : name))
            continue;
        // The bare name of a colour could mean any of its curves, so it is refused: "colour" needs
        // an ending such as ".r".
        if (isColour && component < 0)
            return VN_error(VN_ERR_ERROR, "shaderFcurveGetByName(): RGBA symbol names require extension");
        *index += isColour ? component : 0;
        *result = value;
        return 0;
    }
    return VN_error(VN_ERR_SYMBOL_NOT_FOUND, "shaderFcurveGetByName():", name);
}

int QLN_mrshaderFcurveCreate(const QLN_Scene *scene, const QLN_Elem *shader, const char *name,
                             QLN_Elem *fcurve)
{
    const char *function = "QLN_mrshaderFcurveCreate():";
    return withShader(function, scene, shader, {{name, "name:"}, {fcurve, "fcurve:"}},
                      [&](__VN_Elem *, __VN_UDF *instance) {
                          custom_value_struct *value;
                          int index;
                          if (const int status = findValue(instance, name, &value, &index))
                              return status;

                          // From here a failure leaves a handle that names the place of the curve
                          // but no element. An unknown parameter returns earlier and leaves the
                          // handle untouched.
                          QLN_elemInit(fcurve, scene->dictIndex, shader->chapid + qln_curveChapterOffset,
                                       /*elemid=*/-1, index);
                          // The other types of parameters have no curves that can be created.
                          if (value->type != VN_CUSTOM_FLOAT && value->type != VN_CUSTOM_COLOUR)
                              return VN_error(VN_ERR_SYMBOL_TYPE, function, name);
                          ::fcurve *&slot = value->fcv[index % qln_curvesOfValue];
                          // The slot is a reference into the parameter, chosen by the component: 2
                          // for "colour.b", 0 for a float. An existing curve is kept and reported,
                          // not replaced.
                          if (slot)
                              return VN_error(VN_ERR_FCURVE_EXISTS, function);
                          slot = VN_fcurveAllocate(/*type=*/0, value);
                          if (!slot)
                              return VN_error(VN_ERR_MEMORY, "QLN_mrshaderFcurveCreate");
                          slot->interp = VN_INTERP_SPLINE;
                          // The new curve is part of the instance, which must be marked as changed
                          // along with it.
                          vn_udfSetDirty(instance, /*dirty=*/1);
                          // A curve has no element number of its own in its handle. It borrows the
                          // shader's, and the index tells which curve is meant.
                          fcurve->elemid = shader->elemid;
                          return 0;
                      });
}

// A parameter without a curve is no error here: the status is 0 and the handle has -1 as element
// number. Clients can thus ask whether QLN_mrshaderFcurveCreate() is needed.
int QLN_mrshaderFcurveGet(const QLN_Scene *scene, const QLN_Elem *shader, const char *name, QLN_Elem *fcurve)
{
    return withShader("QLN_mrshaderFcurveGet():", scene, shader, {{name, "name:"}, {fcurve, "fcurve:"}},
                      [&](__VN_Elem *, __VN_UDF *instance) {
                          custom_value_struct *value;
                          int index;
                          if (const int status = findValue(instance, name, &value, &index))
                              return status;
                          QLN_elemInit(fcurve, scene->dictIndex, shader->chapid + qln_curveChapterOffset,
                                       value->fcv[index % qln_curvesOfValue] ? shader->elemid : -1, index);
                          return 0;
                      });
}

// ---- Parameters that are lists of models or lights

static bool hasArray(const __VN_UDF *instance, int chapter, int arrayId)
{
    // The lists a shader takes are described by its dialog. An instance without shader,
    // description or dialog has none, and the loop below does not run.
    const VN_CustomDialog *description = instance->shader ? VN_shaderGetDialog(instance->shader) : nullptr;
    const __VN_Dialog *dialog = description ? description->dialog : nullptr;
    for (int i = 0; dialog && i < dialog->nitems; ++i) {
        const VN_Scroll &item = dialog->items[i];
        // A list shows in the dialog as a button whose symbol holds the chapter and the number of
        // the list. Both must match, so the same number may serve once for models and once for
        // lights.
        if (item.type == VN_ITEM_BUTTON && VN_cusGetSelectArrayChapter(item.symbol) == chapter &&
            VN_cusReadSelectArrayId(item.symbol) == arrayId)
            return true;
    }
    return false;
}

static int listArray(__VN_Elem *shader, __VN_UDF *instance, int chapter, int arrayId,
                     std::vector<int> *indexes)
{
    // Keeps an unknown list apart from an empty one: the first is an error, the second gives no
    // indexes and status 0.
    if (!hasArray(instance, chapter, arrayId))
        return VN_error(VN_ERR_BAD_ARGUMENT, "shaderGetArrayElements(): arrayid:");
    // The members are not stored as a list but as relations from the shader to the elements, with
    // the list's number as serial. The result has the order of these relations.
    for (const VN_ARelation &relation : vn_relations(shader->forward)) {
        if (relation.id == VN_REL_SHADER_REFERENCE && relation.serial == arrayId &&
            relation.chapter == chapter)
            indexes->push_back(relation.elem);
    }
    return 0;
}

// Tells how many handles QLN_mrshaderGetArrayElements() expects, as that function wants the exact
// number. After an error the client's count is unchanged.
int QLN_mrshaderGetArrayNbElements(const QLN_Scene *scene, const QLN_Elem *shader, int chapter, int arrayid,
                                   int *nb)
{
    return withShader("QLN_mrshaderGetArrayNbElements():", scene, shader, {{nb, "nb:"}},
                      [=](__VN_Elem *elem, __VN_UDF *instance) {
                          std::vector<int> indexes;
                          const int status = listArray(elem, instance, chapter, arrayid, &indexes);
                          if (status == 0)
                              *nb = int(indexes.size());
                          return status;
                      });
}

int QLN_mrshaderGetArrayElements(const QLN_Scene *scene, const QLN_Elem *shader, int chapter, int arrayid,
                                 int nb, QLN_Elem *elements)
{
    return withShader(
        "QLN_mrshaderGetArrayElements():", scene, shader, {{elements, "elements:"}},
        [=](__VN_Elem *elem, __VN_UDF *instance) {
            // An empty list cannot be fetched with success: 0 is refused here, and a larger count
            // differs from the size. Clients should ask for the number first and skip the call
            // when it is 0.
            if (nb < 1)
                return VN_error(QLN_ERR_COUNT, "QLN_mrshaderGetArrayElements(): Invalid element count given");
            std::vector<int> indexes;
            if (const int status = listArray(elem, instance, chapter, arrayid, &indexes))
                return status;
            // Every handle gets contents, even if the count is wrong. With five members, a count
            // of 7 gives five handles and two with -1, and a count of 3 gives the first three;
            // both then end in QLN_ERR_COUNT.
            for (int i = 0; i < nb; ++i)
                QLN_elemInit(&elements[i], scene->dictIndex, chapter,
                             i < int(indexes.size()) ? indexes[size_t(i)] : -1, /*groupid=*/-1);
            return nb == int(indexes.size())
                       ? 0
                       : VN_error(QLN_ERR_COUNT, "shaderGetArrayElements(): Incorrect element count given");
        });
}

using ChangeArray = void (*)(__VN_UDF *, VN_ElemDict *, __VN_Elem *, int chapter, int arrayId);

// Shared by adding and removing, which differ in the function given as the last argument. The
// chapter is taken from each element, so one call may mix models and lights. A count of 0 or less
// changes nothing and returns 0.
static int changeArray(const char *function, const QLN_Scene *scene, const QLN_Elem *shader, int arrayId,
                       int nb, const QLN_Elem *elements, ChangeArray change)
{
    return withShader(
        function, scene, shader, {{elements, "elements:"}}, [=](__VN_Elem *, __VN_UDF *instance) {
            // The records are collected in a first pass and used in a second. A bad handle
            // anywhere among the elements thus returns before the first relation is changed.
            std::vector<__VN_Elem *> records;
            for (int i = 0; i < nb; ++i) {
                if (const int status = qln_elementCheck(scene, &elements[i]))
                    return status;
                // The kind is that of the chapter in the handle. Elements other than models and
                // lights are refused with the same error as missing ones.
                const VN_ChapKind kind = vn_chapterKind(elements[i].chapid);
                __VN_Elem *record =
                    vn_elemdictLiveElem(vn_currentDict(), elements[i].chapid, elements[i].elemid);
                if (!record || (kind != VN_CHAP_MODELS && kind != VN_CHAP_LIGHTS))
                    return VN_error(VN_ERR_ELEMENT, "shaderAddRemoveArrayElements():");
                records.push_back(record);
            }
            // The records stand in the order of the handles, so one index serves for both.
            for (int i = 0; i < nb; ++i)
                change(instance, vn_currentDict(), records[size_t(i)], elements[i].chapid, arrayId);
            return 0;
        });
}

int QLN_mrshaderAddArrayElements(const QLN_Scene *scene, const QLN_Elem *shader, int arrayid, int nb,
                                 const QLN_Elem *elements)
{
    return changeArray("QLN_mrshaderAddArrayElements():", scene, shader, arrayid, nb, elements,
                       VN_elemdictAddUDFElemRelation);
}

int QLN_mrshaderRemoveArrayElements(const QLN_Scene *scene, const QLN_Elem *shader, int arrayid, int nb,
                                    const QLN_Elem *elements)
{
    return changeArray("QLN_mrshaderRemoveArrayElements():", scene, shader, arrayid, nb, elements,
                       VN_elemdictRemoveUDFElemRelation);
}
