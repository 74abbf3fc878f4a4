// Shader instances: their table, how they are made and freed, their names and marks.

#include "core/matter/udf.h"
#include "core/system/fileheader.h"

#include <stdlib.h>
#include <string.h>

#include <queue>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader.h"
#include "core/model/history/shaders.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

// Manages shader instances from their creation to their end. Each one is entered in a table when
// it is allocated, is filled from a file or from another instance, and leaves the table when it is
// disposed. An instance holds a shader and its own lists of values. The shader counts its active
// users, so `shader` and `active` must be changed through vn_udfSetShader and VN_udfSetActive,
// which keep that count right. Changes are marked in the instance and, once it has an element in
// the scene, there too.
static constexpr int firstShaderRow = 21;

// Rows follow VN_chapInfo from firstShaderRow on without gaps, since a row is found by its offset
// alone. A new chapter must keep both tables in the same order.
static VN_ShaderChapInfo chapterInfo[] = {
    {&VN_chapInfo[21], "mat", vn_fileTag("SDAT"), VN_SHADERTYPE_MATERIAL},
    {&VN_chapInfo[22], "sha", vn_fileTag("SDAD"), VN_SHADERTYPE_SHADOW},
    {&VN_chapInfo[23], "vol", vn_fileTag("SDVL"), VN_SHADERTYPE_VOLUME},
    {&VN_chapInfo[24], "tex", vn_fileTag("SDT2"), VN_SHADERTYPE_TEXTURE2D},
    {&VN_chapInfo[25], "tx3", vn_fileTag("SDT3"), VN_SHADERTYPE_TEXTURE3D},
    {&VN_chapInfo[26], "lit", vn_fileTag("SDIG"), VN_SHADERTYPE_LIGHT},
    {&VN_chapInfo[27], "len", vn_fileTag("SDAM"), VN_SHADERTYPE_CAMERA},
    {&VN_chapInfo[28], "out", vn_fileTag("SDUT"), VN_SHADERTYPE_OUTPUT},
    {&VN_chapInfo[29], "env", vn_fileTag("SDNV"), VN_SHADERTYPE_ENVIRON},
};

VN_ShaderChapInfo *vn_shdChapInfoFromChapId(int chapter)
{
    // The chapter in row 24 of VN_chapInfo gives 24 - 21 = 3, the entry with "tex". Rows outside
    // 21 to 29 give null.
    const int row = VN_chapInfoOffsetFromChapId(chapter) - firstShaderRow;
    return row >= 0 && row < int(std::size(chapterInfo)) ? &chapterInfo[row] : nullptr;
}

const char *VN_getCustomSuffix(int chapter)
{
    const VN_ShaderChapInfo *info = vn_shdChapInfoFromChapId(chapter);
    return info ? info->suffix : "???";
}

// The table. A disposed instance leaves its place to a new one; the lowest free place is taken first.
static std::vector<__VN_UDF *> instances;
// std::greater turns the queue round, so that top() is the lowest index.
static std::priority_queue<int, std::vector<int>, std::greater<int>> freeIndexes;
// Also tells whether a pointer is still a live instance, without reading the memory behind it.
static std::unordered_map<const __VN_UDF *, int> placeOf;

// Start with *cursor at 0. The cursor has already moved past the instance that is returned, so the
// caller may dispose it and go on.
__VN_UDF *vn_udfNext(int *cursor)
{
    while (*cursor < int(instances.size()))
        if (__VN_UDF *instance = instances[(*cursor)++])
            return instance;

    return nullptr;
}

// Numbers start at 1, so that 0 can mean an instance that isn't in the table: place 0 has number
// 1.
uint32_t vn_udfNumber(const __VN_UDF *instance)
{
    const auto entry = placeOf.find(instance);
    return entry == placeOf.end() ? 0 : entry->second + 1;
}

__VN_UDF *VN_udfAllocate()
{
    auto *instance = static_cast<__VN_UDF *>(VN_calloc(1, sizeof(__VN_UDF)));
    if (!instance)
        return nullptr;
    // 0 would be a valid index; a negative one means that the instance has no element in the
    // scene.
    instance->elemIndex = -1;

    // With five places, of which 1 and 3 are free, the next three instances get 1, 3 and then 5.
    int index = int(instances.size());
    if (freeIndexes.empty()) {
        instances.push_back(instance);
    } else {
        index = freeIndexes.top();
        freeIndexes.pop();
        instances[index] = instance;
    }
    placeOf[instance] = index;

    return instance;
}

// The old list is disposed before the new one is copied, so `by` must not be that same list or a
// part of it.
static void replaceList(custom_value_struct **list, custom_value_struct *by)
{
    if (*list)
        vn_customValueListDispose(*list);
    *list = by ? vn_customValueListCopy(by) : nullptr;
}

void vn_udfDropValues(__VN_UDF *instance)
{
    replaceList(&instance->values, /*by=*/nullptr);
    replaceList(&instance->dataValues, /*by=*/nullptr);
}

static void disposeContents(__VN_UDF *instance)
{
    // While `active` still has its value, so that the shader's count of active users goes down
    // with it.
    vn_udfSetShader(instance, /*shader=*/nullptr);
    for (char **text : {&instance->name, &instance->database, &instance->description, &instance->headerText,
                        &instance->valuesText})
        VN_strSet(text, nullptr);
    vn_udfDropValues(instance);
}

int VN_udfDispose(__VN_UDF *instance)
{
    // Null counts as done and returns 1; a pointer that isn't in the table returns 0.
    if (!instance)
        return 1;
    const auto entry = placeOf.find(instance); // it may have been freed already: don't read it before this
    if (entry == placeOf.end())
        return 0;

    instances[entry->second] = nullptr;
    freeIndexes.push(entry->second);
    placeOf.erase(entry);

    disposeContents(instance);
    free(instance);
    return 1;
}

void VN_udfDisposeAll()
{
    // Disposing only empties the places, so the table keeps its length during the loop.
    int cursor = 0;
    while (__VN_UDF *instance = vn_udfNext(&cursor))
        VN_udfDispose(instance);

    instances.clear();
    // The free indexes must go with the table. If they stayed, the next VN_udfAllocate would write
    // to a place beyond the end of the empty vector.
    freeIndexes = {};
}

int VN_udfInitializeUdf(__VN_UDF *destination, const __VN_UDF *source)
{
    // An instance can't be its own source: the lists would be disposed before they were copied.
    if (!destination || !source || source->internal || destination == source)
        return 0;

    if (source->name) // an instance that was just read has no name: it gets one from its scene
        VN_strSet(&destination->name, source->name);
    VN_strSet(&destination->database, source->database);
    VN_strSet(&destination->description, source->description);
    VN_strSet(&destination->headerText, source->headerText);
    VN_strSet(&destination->valuesText, source->valuesText);
    replaceList(&destination->values, source->values);
    replaceList(&destination->dataValues, source->dataValues);

    vn_udfSetShader(destination, source->shader ? VN_shaderCopy(source->shader) : nullptr);
    // After the shader is set. If the destination was active and the source isn't, vn_udfSetShader
    // counts the new shader as active and this call takes it back; in the opposite case only this
    // call counts it.
    VN_udfSetActive(destination, source->active);
    destination->shaderType = source->shaderType;
    destination->order = source->order;
    // The copy refers to the same scene element as its source, until it is given another index.
    destination->elemIndex = source->elemIndex;
    destination->dirty = source->dirty;
    destination->chapterId = source->chapterId;
    return 1;
}

__VN_UDF *VN_udfCopy(__VN_UDF *instance)
{
    if (!instance || instance->internal)
        return nullptr;

    __VN_UDF *copy = VN_udfAllocate();
    if (copy)
        VN_udfInitializeUdf(copy, instance);

    return copy;
}

void vn_udfReplace(void *owner, int ownerChapter, __VN_UDF *former, __VN_UDF *edited)
{
    // Without this test the instance would be disposed below while its owner still uses it.
    if (former == edited)
        return;
    // Before the scene changes, and while the former instance still exists.
    vn_shaderSaveHistory(owner, ownerChapter, former, edited);
    // With the same shader the scene's entry is exchanged in one step; otherwise the old one is
    // removed and the new one added. A null `former` only adds, a null `edited` only removes.
    if (former && edited && former->shader == edited->shader) {
        VN_edReplaceUDF(former, edited, former->chapterId);
    } else {
        if (former)
            VN_edDisposeUDF(former, former->chapterId);
        if (edited)
            VN_edAddUDF(owner, ownerChapter, edited);
    }
    // Last, since the calls above still read the former instance and its chapter.
    VN_udfDispose(former);
}

void vn_udfHandOver(void *owner, int ownerChapter, __VN_UDF **field, __VN_UDF **edited)
{
    // This disposes the instance in *field, so the pointer is replaced right after it. The owner
    // then has the edited instance, and the editor goes on with a fresh copy, which is null if
    // there was nothing to copy.
    vn_udfReplace(owner, ownerChapter, *field, *edited);
    *field = *edited;
    *edited = VN_udfCopy(*field);
}

void VN_udfInitializeFromDummy(__VN_UDF *instance, __VN_UDF *placeholder)
{
    if (!instance || !placeholder)
        return;

    // Before VN_udfSetActive, which leaves the shader's count alone for internal instances.
    instance->internal = placeholder->internal;
    instance->order = placeholder->order;
    VN_udfSetActive(instance, placeholder->active);
}

// ---- Names and marks

const char *VN_udfGetName(__VN_UDF *instance)
{
    return instance ? instance->name : nullptr;
}

int VN_udfSetName(__VN_UDF *instance, const char *name)
{
    if (instance) {
        // A caller may pass the pointer it got from VN_udfGetName; the string then stays as it is,
        // and only the mark is set.
        if (name != instance->name)
            VN_strSet(&instance->name, name);
        instance->dirty = 1;
    }
    return 1;
}

const char *VN_udfGetDatabase(__VN_UDF *instance)
{
    return instance ? instance->database : nullptr;
}

int VN_udfGetOrder(__VN_UDF *instance)
{
    return instance ? instance->order : 1;
}

static bool isUsable(const __VN_UDF *instance)
{
    return instance && !instance->internal && instance->shader;
}

int VN_udfGetShaderName(__VN_UDF *instance, char *buffer, int size)
{
    return isUsable(instance) ? VN_shaderGetFuncName(instance->shader, buffer, size) : 0;
}

int VN_udfGetDescName(__VN_UDF *instance, char *buffer, int size)
{
    if (!isUsable(instance) || !buffer || size < 1)
        return 0;

    // Called for its effect on the shader, before the name is read; the result isn't needed.
    VN_shaderGetDialog(instance->shader);
    return VN_shaderGetName(instance->shader, buffer, size);
}

int VN_udfIsActive(__VN_UDF *instance)
{
    return instance ? instance->active : 0;
}

void VN_udfSetActive(__VN_UDF *instance, int active)
{
    if (!instance)
        return;

    // Only a change between zero and nonzero reaches the shader. Going from 1 to 2 stores the 2
    // but doesn't count the instance twice.
    const bool changes = (active != 0) != (instance->active != 0);
    if (changes && isUsable(instance))
        VN_shaderSetActive(instance->shader, active != 0);
    instance->active = int16_t(active);
}

// The instance takes over `shader` and disposes it later. The shader it held is disposed first, so
// don't pass that one again without a reference of its own. Null just removes it.
void vn_udfSetShader(__VN_UDF *instance, VN_CustomShader *shader)
{
    const bool counts = instance->active && !instance->internal;
    if (instance->shader) {
        // Before the shader is disposed, since it may not exist afterwards.
        if (counts)
            VN_shaderSetActive(instance->shader, /*active=*/0);
        VN_shaderDispose(instance->shader);
    }

    instance->shader = shader;
    if (shader && counts)
        VN_shaderSetActive(shader, /*active=*/1);
}

int VN_udfIsInternal(__VN_UDF *instance)
{
    return instance ? instance->internal : 0;
}

int VN_udfIsEnabled(__VN_UDF *instance)
{
    // Stricter than VN_udfIsActive: there must be a shader, and it has to be active as well as the
    // instance.
    return instance && instance->shader && instance->active && VN_shaderIsActive(instance->shader);
}

int VN_udfUseDefault(__VN_UDF *instance)
{
    if (!isUsable(instance))
        return 0;

    // A shader without a dialog counts as using its defaults.
    return VN_shaderGetDialog(instance->shader) ? VN_shaderUseDefault(instance->shader) : 1;
}

void VN_udfResetActive()
{
    VN_shaderResetActive();
}

// Tells only the shader; the instance's own `active` keeps its value.
void VN_udfSetAsSelected(__VN_UDF *instance)
{
    if (instance && instance->shader)
        VN_shaderSetActive(instance->shader, /*active=*/1);
}

void vn_udfSetDirty(__VN_UDF *instance, int dirty)
{
    if (!instance)
        return;

    instance->dirty = dirty;
    VN_ElemDict *dict = vn_currentDict();
    // An instance without a place in the scene keeps the mark just for itself.
    if (!dict || instance->elemIndex < 0)
        return;
    if (__VN_Elem *elem = VN_elemdictGetElem(dict, instance->chapterId, instance->elemIndex))
        VN_elemdictSetDirty(elem, dirty);
}

void vn_udfCurveChanged(const fcurve *curve)
{
    int cursor = 0;
    // Ends at the first instance in table order whose `values` contain the curve. Curves in
    // `dataValues` aren't looked for.
    while (__VN_UDF *instance = vn_udfNext(&cursor))
        if (vn_customValueWithCurve(instance->values, curve))
            return vn_udfSetDirty(instance, /*dirty=*/1);
}

// ---- Loading

VN_CustomShader *vn_udfFindShader(const char *name, const char *library, VN_ShaderChapInfo *info)
{
    if (!vn_isInsideLibrary(name))
        return nullptr;
    // A shader that is already known is used again; only a new one is initialized from its
    // library.
    if (VN_CustomShader *shader = VN_shaderFind(name, library, info->type))
        return shader;

    VN_CustomShader *shader = VN_shaderAllocate();
    if (shader && !VN_shaderInitialize(shader, name, library, info)) {
        VN_shaderDispose(shader);
        return nullptr;
    }
    return shader;
}

// Finds the library of a description file, and the directory that the file's name is relative to. Without a database it
// is the library from the environment.
static bool findLibrary(const char *fileName, std::string *prefix, const char **library)
{
    vn_cusTrace("\t   Trying to find loaded database or environment variable.\n");

    VN_DbInfo *db = nullptr;
    int count = 0;
    const int result = VN_dbDirSearchDatabaseFromPath(&VN_dbdir, fileName, VN_DBTSEARCH_INSIDE, &db, &count);
    // A database that is found but isn't a complete shader library is an error. The environment is
    // tried only when the search finds none.
    if (result == VN_DBT_FOUND) {
        if (!db || db->type != VN_DB_SHADER_LIBRARY || !db->path || !db->name) {
            vn_cusTrace("\tError: Cannot find a valid shader library and/or the\n");
            vn_cusTrace("\t       environment variable 'VN_CUSTOM_SHADER' is not set!\n");
            return false;
        }
        *prefix = std::string(db->path) + "/";
        *library = db->name;
        vn_cusTrace("\t   Found database [%s]\n", db->name);
        return true;
    }

    // `library` isn't set on this path and stays null, as the caller initialized it.
    if (!VN_cusShaderDbRoot)
        return false;
    *prefix = std::string(VN_cusShaderDbRoot) + "/";
    vn_cusTrace("\t   Database not found [%d].\n", result);
    vn_cusTrace("\t   Assuming correct environment variable set.\n");
    return true;
}

static bool loadDescription(__VN_UDF *instance, const char *fileName, VN_ShaderChapInfo *info)
{
    std::string prefix;
    const char *library = nullptr;
    if (!findLibrary(fileName, &prefix, &library))
        return false;

    size_t common = 0;
    // Counts the characters that both have in common. "/lib/wood.tx3" with the prefix "/lib/" has
    // 5, which leaves "wood.tx3". The loop can't run past the prefix, whose end reads as 0.
    while (fileName[common] && fileName[common] == prefix[common])
        ++common;
    // If nothing is left after the common part, the full file name is used.
    const char *name = fileName[common] ? fileName + common : fileName;
    vn_cusTrace("\tDatabase [%s]\n", library ? library : "<NULL>");

    VN_strSet(&instance->database, library);
    vn_udfSetShader(instance, vn_udfFindShader(name, library, info));
    VN_CustomDialog *dialog = instance->shader ? VN_shaderGetDialog(instance->shader) : nullptr;
    if (!dialog)
        return false;

    // The first value is the one after the list's head. Both lists are copied, so that a change in
    // this instance doesn't reach the shader's defaults or other instances.
    replaceList(&instance->values, dialog->values.next);
    replaceList(&instance->dataValues, instance->shader->defaultValues);
    VN_strSet(&instance->headerText, nullptr);
    VN_strSet(&instance->valuesText, nullptr);
    return true;
}

static bool loadParameters(__VN_UDF *instance, const char *fileName, VN_ShaderChapInfo *info)
{
    vn_cusTrace("\tLoading shader instance...\n");

    // The file is read into a temporary instance, so a failed read leaves this one's values and
    // texts as they were.
    __VN_UDF *fromFile = VN_udfAllocate();
    const bool isDone =
        fromFile && vn_udfReadFile(fromFile, fileName, info) && VN_udfInitializeUdf(instance, fromFile);
    VN_udfDispose(fromFile);

    return isDone;
}

int VN_udfInitialize(__VN_UDF *instance, const char *name, const char *fileName, int chapter)
{
    if (!fileName || !instance || instance->internal)
        return 0;

    if (name != instance->name)
        VN_strSet(&instance->name, name);
    instance->elemIndex = -1;
    // The old shader is gone from here on: if loading fails, the instance has its new name but no
    // shader.
    vn_udfSetShader(instance, /*shader=*/nullptr);

    const VN_ChapInfo *files = VN_chapInfoFromChapId(chapter);
    VN_ShaderChapInfo *info = vn_shdChapInfoFromChapId(chapter);
    // The last dot counts: "oak.old.tx3" has the suffix "tx3". A name without a dot is refused.
    const char *dot = strrchr(fileName, '.');
    if (!files || !info || !dot)
        return 0;

    bool isLoaded = false;
    // The suffix decides what the file is: the chapter's own suffix means the saved parameters of
    // an instance, the one in chapterInfo the description of a shader. Upper and lower case
    // differ.
    if (strcmp(dot + 1, files->suffix) == 0)
        isLoaded = loadParameters(instance, fileName, info);
    else if (strcmp(dot + 1, info->suffix) == 0)
        isLoaded = loadDescription(instance, fileName, info);
    if (!isLoaded)
        return 0;

    if (instance->shader && instance->shader->chapterInfo)
        instance->shaderType = instance->shader->chapterInfo->type;
    // After loading, since loadParameters copies the chapter of its temporary instance over this
    // field.
    instance->chapterId = chapter;
    vn_udfSetDirty(instance, /*dirty=*/1);
    return 1;
}

// ---- Diagnostics

static const char *shown(const char *text)
{
    // Printing a null pointer with %s is undefined, so a text takes its place.
    return text ? text : "<NULL>";
}

static uint32_t identity(const void *record)
{
    // Keeps the low 32 bits, which fit %08X. They serve to match records within a dump, not as
    // full addresses.
    return uint32_t(reinterpret_cast<uintptr_t>(record));
}

static void dumpShader(const VN_CustomShader *shader, FILE *file)
{
    fprintf(file, "\t\t Name: [%s]\n", shown(shader->name));
    fprintf(file, "\t\t Database: [%s]\n", shown(shader->library));
    fprintf(file, "\t\t Active count: %d\n", shader->activeCount);
    fprintf(file, "\t\t Reference count: %d\n", shader->refCount);
    fprintf(file, "\t\t Loaded: %d\n", shader->loaded);
    fprintf(file, "\t\t Use defaults: %d\n", shader->useDefault);
    const VN_ShaderChapInfo *info = shader->chapterInfo;
    fprintf(file, "\t\t CustomShader Chapter info: %08X\n", identity(info));
    // Its identity has been printed as 00000000 by then; there is nothing more to follow.
    if (!info)
        return;

    fprintf(file, "\t\t\t Type: %d\n", info->type);
    fprintf(file, "\t\t\t Magic number: %08X\n", info->tag);
    fprintf(file, "\t\t\t Suffix: [%s]\n", info->suffix);
    fprintf(file, "\t\t\t Chapter info: %08X\n", identity(info->chapter));
    fprintf(file, "\t\t\t\t Name: [%s]\n", info->chapter->name);
    fprintf(file, "\t\t\t\t Suffix: [%s]\n", info->chapter->suffix);
    fprintf(file, "\t\t\t\t Magic number: %08X\n", info->chapter->tag);
}

void VN_udfDump(__VN_UDF *instance, FILE *file)
{
    if (!instance || !file || ferror(file))
        return;

    fprintf(file, "\t Name: %s\n", shown(instance->name));
    fprintf(file, "\t Database: %s\n", shown(instance->database));
    fprintf(file, "\t Address: %08X\n", identity(instance));
    fprintf(file, "\t Chapter ID: %d\n", instance->chapterId);
    fprintf(file, "\t Shader type: %d\n", instance->shaderType);
    fprintf(file, "\t Active: %d\n", instance->active);
    fprintf(file, "\t Dirty: %d\n", instance->dirty);
    fprintf(file, "\t Internal: %d\n", instance->internal);
    fprintf(file, "\t Order: %d\n", instance->order);
    fprintf(file, "\t Description: [%s]\n", shown(instance->description));
    fprintf(file, "\t CustomShader info: %08X\n", identity(instance->shader));
    if (instance->shader)
        dumpShader(instance->shader, file);
}

void VN_udfDumpAll(FILE *file)
{
    if (!file || ferror(file))
        return;

    // The number in the heading is that of the places in the table, free ones included.
    fprintf(file, "==== VN_udfDumpAll (%d) ====\n", int(instances.size()));
    for (int index = 0; index < int(instances.size()); ++index) {
        fprintf(file, "==== VN_udfDump: %d\n", index);
        // A free place is null and prints nothing, so just its heading appears. The index is one
        // less than vn_udfNumber.
        VN_udfDump(instances[index], file);
    }
}
