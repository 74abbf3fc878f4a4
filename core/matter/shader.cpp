// The shader descriptions in use in the whole process.

#include "core/matter/shader.h"

#include <ctype.h>
#include <stdlib.h>
#include <string.h>
#include <strings.h>

#include <algorithm>
#include <memory>
#include <utility>

#include "core/anim/custom_value.h"
#include "core/dialog/dialog.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader/shader_files.h"
#include "core/matter/udf.h"
#include "core/system/text.h"

// In the order in which they were made. Instances store the addresses.
static std::vector<std::unique_ptr<VN_CustomShader>> shaders;

// Gathers the records in the order of their creation, and the statements of the scene text follow
// this order. The list is a snapshot: its pointers are borrowed and end when VN_shaderDispose
// frees the shader.
std::vector<VN_CustomShader *> vn_activeShaders()
{
    std::vector<VN_CustomShader *> active;
    for (const auto &shader : shaders)
        if (shader->activeCount > 0)
            active.push_back(shader.get());
    return active;
}

// ---- Life

VN_CustomShader *VN_shaderAllocate()
{
    // The record is value-initialized, so its pointers start as null and its counts and flags as
    // 0. The list holds it through a unique_ptr, so its address stays the same when the vector
    // grows.
    shaders.push_back(std::make_unique<VN_CustomShader>());
    shaders.back()->refCount = 1;
    return shaders.back().get();
}

// Doesn't look for a record with the same name and library, so a caller that wants to share one
// has to try VN_shaderFind first.
int VN_shaderInitialize(VN_CustomShader *shader, const char *name, const char *library,
                        VN_ShaderChapInfo *info)
{
    if (!shader || !name || !info)
        return 0;

    VN_strSet(&shader->name, name);
    VN_strSet(&shader->library, library);
    shader->chapterInfo = info;
    shader->dialog.kind = VN_SHADER_DIALOG;
    return 1;
}

VN_CustomShader *VN_shaderFind(const char *name, const char *library, int)
{
    if (!name)
        return nullptr;

    // A null library matches only shaders that have none, not the same name in some library. The
    // caller gets a reference of its own and gives it back with VN_shaderDispose.
    for (const auto &shader : shaders)
        if (vn_textsEqual(shader->name, name) &&
            (library ? vn_textsEqual(shader->library, library) : !shader->library))
            return VN_shaderCopy(shader.get());
    return nullptr;
}

VN_CustomShader *VN_shaderCopy(VN_CustomShader *shader)
{
    if (shader)
        ++shader->refCount;
    return shader;
}

void vn_shaderDropDialog(VN_CustomShader *shader)
{
    // Each pointer is cleared as its list is handed over, so a second call finds nothing to
    // release. That matters because a description file can be read again, and readDialog calls
    // this before it fills the dialog.
    for (custom_value_struct **values : {&shader->dialog.values.next, &shader->defaultValues})
        if (*values)
            vn_customValueListDispose(std::exchange(*values, nullptr));
    VN_dialogDispose(shader->dialog.dialog);
    free(std::exchange(shader->dialog.dialog, nullptr));
}

int VN_shaderDispose(VN_CustomShader *shader)
{
    if (!shader)
        return 1;
    // Only addresses are compared and nothing is read through the pointer, so a shader that has
    // left the list gives 0.
    const auto match =
        std::find_if(shaders.begin(), shaders.end(), [=](const auto &one) { return one.get() == shader; });
    if (match == shaders.end())
        return 0;
    if (--shader->refCount > 0)
        return 1;

    vn_shaderDropDialog(shader);
    // These texts are plain C strings that the destructor of the record wouldn't release. The
    // erase has to come last, since it destroys the record itself.
    for (char **text : {&shader->name, &shader->library, &shader->description, &shader->previewer})
        VN_strSet(text, nullptr);
    shaders.erase(match);
    return 1;
}

bool vn_isInsideLibrary(std::string_view name)
{
    if (name.empty() || name[0] == '/')
        return false;

    // The added slashes let one search find ".." at the start, in the middle and at the end:
    // "a/.." becomes "/a/../" and is refused, while "a..b" becomes "/a..b/" and passes.
    return ("/" + std::string(name) + "/").find("/../") == std::string::npos;
}

// ---- Contents of a description

VN_CustomDialog *VN_shaderGetDialog(VN_CustomShader *shader)
{
    // After a failed read `loaded` is still 0, so the next call tries the file again.
    if (!shader || (!shader->loaded && !vn_shaderReadFile(shader)))
        return nullptr;

    return &shader->dialog;
}

static int copyText(const char *text, char *buffer, int size)
{
    if (!text || !buffer || size < 1)
        return 0;

    // Leaves room for the final 0: "glow" with size 4 is cut to "glo" and gives 3. Without text or
    // room the buffer isn't touched.
    const size_t length = strnlen(text, size_t(size) - 1);
    memcpy(buffer, text, length);
    buffer[length] = 0;
    return int(length);
}

int VN_shaderGetName(VN_CustomShader *shader, char *buffer, int size)
{
    return shader ? copyText(shader->name, buffer, size) : 0;
}

int VN_shaderGetFuncName(VN_CustomShader *shader, char *buffer, int size)
{
    VN_shaderGetDialog(shader); // reads the file, which has the name

    if (shader)
        for (const vn_ShaderDecl &line : shader->declarations)
            if (line.kind == VN_SHTOKEN_DECLARE)
                return copyText(line.name.c_str(), buffer, size);
    return 0;
}

int VN_shaderGetType(const VN_CustomShader *shader)
{
    return shader && shader->chapterInfo ? shader->chapterInfo->type : 0;
}

int VN_shaderUseDefault(VN_CustomShader *shader)
{
    // Doesn't read the file. The value comes from its header, so it is 0 until VN_shaderGetDialog
    // has loaded the description.
    return shader ? shader->useDefault : 0;
}

// ---- Parameters

static bool beginsWith(const char *symbol, const std::string &name)
{
    // Ignores case. An empty name would fit every symbol, which is why findParameter leaves such
    // lines out first.
    return strncasecmp(symbol, name.c_str(), name.size()) == 0;
}

// Finds the declaration with exactly that name, else the first one whose name the symbol begins with. Declarations
// inside blocks aren't parameters of their own.
static const vn_ShaderDecl *findParameter(const VN_CustomShader *shader, const char *symbol)
{
    const vn_ShaderDecl *result = nullptr;
    bool inDefaults = false, inAbstract = false;
    for (const vn_ShaderDecl &line : shader->declarations) {
        // The line that begins an abstract structure can be found by its name, but the lines
        // inside it can't. They need these flags because only STRUCT_BEGIN raises the level.
        const bool isAbstract = line.kind == VN_SHTOKEN_ABSSTR_BEGIN;
        inAbstract = isAbstract || (inAbstract && line.kind != VN_SHTOKEN_ABSSTR_END);
        inDefaults =
            line.kind == VN_SHTOKEN_DEFAULT_BEGIN || (inDefaults && line.kind != VN_SHTOKEN_DEFAULT_END);
        if (inDefaults || (inAbstract && !isAbstract) || line.level > 0 || line.name.empty() ||
            line.kind == VN_SHTOKEN_DECLARE || !beginsWith(symbol, line.name))
            continue;

        // The index is within the symbol, as its beginning equals the whole name. With "tint"
        // declared, "tint.R" ends the search here, while "tint2" is only remembered in case no
        // later line fits better.
        const char next = symbol[line.name.size()];
        if (next == 0 || next == '.')
            return &line;
        if (!result)
            result = &line;
    }
    return result;
}

static int componentOf(const char *symbol)
{
    const char *dot = strchr(symbol, '.');
    if (!dot || !dot[1])
        return 0;

    static constexpr std::string_view letters = "RXGYBZA"; // two for each component
    // Only the letter after the first dot counts. In "pos.z" it is at index 5, and 5 / 2 + 1 gives
    // component 3; "A" at index 6 gives 4.
    const size_t index = letters.find(char(toupper(static_cast<unsigned char>(dot[1]))));
    return index == letters.npos ? 0 : int(index) / 2 + 1;
}

int VN_shaderGetSymbolType(VN_CustomShader *shader, const char *symbol, int *component, char **value)
{
    // Cleared before anything can fail, so the caller may free the value on every path. The
    // component is written only if the parameter is found.
    if (value)
        *value = nullptr;
    const vn_ShaderDecl *parameter = shader && symbol ? findParameter(shader, symbol) : nullptr;
    if (!parameter)
        return 0;

    if (value && !parameter->second.empty())
        *value = stringCopy(parameter->second.c_str());
    *component = componentOf(symbol);
    return parameter->kind;
}

// ---- Users

int VN_shaderIsActive(VN_CustomShader *shader)
{
    return shader && shader->activeCount > 0;
}

int VN_shaderSetActive(VN_CustomShader *shader, int active)
{
    if (!shader || !shader->chapterInfo || !VN_shaderGetDialog(shader))
        return 0;

    // The count stops at 0, because VN_shaderResetActive may have cleared it while instances were
    // still in use.
    if (active)
        ++shader->activeCount;
    else if (shader->activeCount > 0)
        --shader->activeCount;
    return 1;
}

void VN_shaderResetActive()
{
    for (const auto &shader : shaders)
        shader->activeCount = 0;
}
