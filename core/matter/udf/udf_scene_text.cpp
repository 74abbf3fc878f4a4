// Shader instances in the ray tracer's scene text: their parameters, and the pictures that parameters name.

#include "core/matter/udf/udf_scene_text.h"

#include <ctype.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/shown_moment.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/scene_text.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/system/errors.h"
#include "core/system/frame_file.h"
#include "core/system/status.h"

// Writes the parameters and pictures of instances to the ray tracer's scene text through
// VN_mrpipeFPRINTF. VN_udfOutputToMI walks the parsed values, and writeItem chooses the form of
// each by the type that the shader declares for it, while ParameterList keeps the commas right.
// VN_udfGenerateTextureDefs defines the pictures under the names from pictureName, which the
// parameters use as well, so both sides have to call it with the same instance and symbol.
// Animated numbers are read at the given frame. The last functions pass on to the shaders' own
// generators.
static std::string oneLine(std::string text)
{
    std::replace(text.begin(), text.end(), '\n', ' ');
    std::replace(text.begin(), text.end(), '\r', ' ');
    return text;
}

// ---- Values

static float valueAt(const fcurve *curve, float stored, int frame)
{
    // A curve without keys has no value to give, so the stored one is used then.
    return curve && curve->nbKeys > 0
               ? VN_fcurveValue(const_cast<fcurve *>(curve), vn_shownTime(frame), VN_READ_ANY_TIME)
               : stored;
}

static float floatAt(const custom_value_struct *item, int frame)
{
    // Only items stored as floats are animated here; for others fvalue is taken as it is.
    return item->type == VN_CUSTOM_FLOAT ? valueAt(item->fcv[0], item->fvalue, frame) : item->fvalue;
}

// Returns false if there is nothing to write.
static bool valueText(const custom_value_struct *item, int frame, std::string *text)
{
    switch (item->type) {
    case VN_CUSTOM_TEXT:
        *text = item->text ? item->text : "";
        // An empty text counts as a value, a null one doesn't.
        return item->text != nullptr;
    case VN_CUSTOM_FLOAT:
        *text = vn_sceneNumber(floatAt(item, frame));
        return true;
    case VN_CUSTOM_INTEGER:
        *text = std::to_string(item->ivalue);
        return true;
    case VN_CUSTOM_STATE:
        *text = item->state ? "on" : "off";
        return true;
    }
    // A colour returns true but leaves the text untouched; colourText makes it later. Other types
    // give false.
    return item->type == VN_CUSTOM_COLOUR; // the parts of a colour are written separately
}

static std::string trimmed(const std::string &text)
{
    const size_t first = text.find_first_not_of(" \t\r\n");
    // For " a b " the first is 1 and the last is 3, so three characters are taken and the blank
    // inside stays.
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(" \t\r\n") + 1 - first);
}

static std::string symbolOf(const custom_value_struct *item)
{
    // The part behind the dot is cut off: "axis.x" and "axis.y" both give "axis". A name without a
    // dot is taken whole.
    return item->name ? std::string(item->name, strcspn(item->name, ".")) : "";
}

// Gives the type that the shader declares, not the type in which the item is stored; 0 means that
// it isn't declared. The full name is looked up, as its part decides the component.
static int typeOf(const __VN_UDF *instance, const custom_value_struct *item, int *component = nullptr)
{
    int unused = 0;
    return VN_shaderGetSymbolType(instance->shader, item->name ? item->name : "",
                                  component ? component : &unused, nullptr);
}

// The name of a picture in the scene text, both where it is defined and where it is used.
static std::string pictureName(const __VN_UDF *instance, const std::string &symbol)
{
    char number[16];
    // The instance's number keeps pictures apart if two instances use the same symbol. The number
    // 26 gives "_user_map_0000001A_" before the symbol.
    snprintf(number, sizeof number, "%08X", vn_udfNumber(instance));
    return "_user_map_" + std::string(number) + "_" + vn_sceneWord(symbol);
}

// The list of parameters. Commas stand between them, not behind a comment and not behind the last one.
class ParameterList
{
  public:
    // The separator is written in front of a parameter, since only then is it known that another
    // one follows. After a comment the comma goes to the start of the new line, because behind the
    // '#' it would be part of the comment.
    void add(const std::string &parameter)
    {
        const char *separator = !written ? "" : afterComment ? "," : ",\n";
        write((afterComment ? "\n" : "") + std::string(separator) + parameter);
        written = true;
        afterComment = false;
    }

    // Leaves "written" as it is: a comment alone doesn't call for a comma before the first
    // parameter.
    void addComment(const std::string &comment)
    {
        write((written || afterComment ? "\n" : "") + comment);
        afterComment = true;
    }

    void end() { write("\n"); }

  private:
    static void write(const std::string &text) { VN_mrpipeFPRINTF("%s", text.c_str()); }

    bool written = false, afterComment = false;
};

// The parts of a vector or colour are consecutive items, "axis.x", "axis.y" ..., in any order.
static std::string gatherParts(const __VN_UDF *instance, const custom_value_struct **item, int type,
                               int frame)
{
    // The item is moved on to the last part that was taken, so that the caller's loop goes on
    // behind it and no part is written twice.
    const std::string symbol = symbolOf(*item);
    // Components count from 1, so parts[0] stays unused. A part that isn't in the list is written
    // as 0.
    float parts[5] = {};
    for (const custom_value_struct *next = *item; next && symbolOf(next) == symbol; next = next->next) {
        int component = 0;
        if (typeOf(instance, next, &component) != type)
            break;
        if (component >= 1 && component <= 4)
            parts[component] = floatAt(next, frame);
        *item = next;
    }

    std::string text;
    // The fourth part of a colour is written only if it isn't 0: the parts 1, 0.5, 0, 0 give three
    // numbers. A vector has three in every case.
    const int count = type == VN_SHTOKEN_COLOR && parts[4] != 0 ? 4 : 3;
    for (int i = 1; i <= count; ++i)
        text += " " + vn_sceneNumber(parts[i]);
    return text;
}

static std::string colourText(const custom_value_struct *item, int frame)
{
    std::string text;
    // Each channel has its own curve, so one may be animated while the others keep their stored
    // values.
    for (int i = 0; i < 4; ++i)
        text += (i ? " " : "") + vn_sceneNumber(valueAt(item->fcv[i], item->color[i], frame));
    return text;
}

static std::string elementArray(VN_ElemDict *dict, __VN_UDF *instance, const custom_value_struct *item,
                                VN_ChapKind kind, const std::string &value)
{
    int component = 0;
    char *fields = nullptr;
    // Is asked again for the fields that a model array shall show. They come back in memory that
    // is freed below, and for lights they aren't used.
    VN_shaderGetSymbolType(instance->shader, item->name, &component, &fields);
    const std::string text =
        vn_udfElementArray(dict, instance, VN_cid.id[kind], value.c_str(), symbolOf(item),
                           fields && kind == VN_CHAP_MODELS ? fields : "");
    free(fields);
    return text;
}

// Returns nothing, so writeItem can end a case with it in one return statement.
static void trace(const char *kind)
{
    vn_cusTrace("\t... %s ... Done.\n", kind);
}

// Writes one parameter, and skips further items that belong to it.
static void writeItem(ParameterList &list, VN_ElemDict *dict, __VN_UDF *instance,
                      const custom_value_struct **item, int frame)
{
    vn_cusTrace("Output to MI: Symbol:[%s] Type:%d\n", (*item)->name ? (*item)->name : "<null>",
                (*item)->type);
    std::string value;
    if ((*item)->type < VN_CUSTOM_TEXT || (*item)->type > VN_CUSTOM_COLOUR)
        return;
    if (!valueText(*item, frame, &value)) {
        vn_cusTrace(" ... Failed !\n");
        return;
    }
    const std::string symbol = symbolOf(*item);
    if (symbol == "AUTOREFRESH")
        return;

    const std::string start = "\t" + vn_sceneQuoted(symbol);
    // From here on the declared type decides, not the stored one: a stored text may be declared as
    // a number, a picture or a list of models.
    const int type = typeOf(instance, *item);
    switch (type) {
    case 0: // the shader doesn't declare it
        vn_printMessage(VN_SEVERITY_WARNING, "VN_MI_TOKEN_UNKNOWN %s", symbol.c_str());
        // The value has to stay on one line, as a line break would end the comment and the rest
        // would be read as statements.
        list.addComment("#" + start + "\t" + oneLine(value));
        return;
    case VN_SHTOKEN_BOOLEAN:
    case VN_SHTOKEN_INTEGER:
    case VN_SHTOKEN_SCALAR:
    case VN_SHTOKEN_COLOR_TEXTURE:
        value = trimmed(value);
        // These values are written without quotes, so anything but a single word would break the
        // syntax; the parameter is left out then.
        if (!vn_isSceneWord(value)) {
            vn_cusTrace(" ... Failed !\n");
            return;
        }
        list.add(start + "\t" + value);
        return trace(type == VN_SHTOKEN_COLOR_TEXTURE ? "Color texture" : "Variable");
    case VN_SHTOKEN_STRING:
        list.add(start + "\t" + vn_sceneQuoted(value));
        return trace("Variable");
    case VN_SHTOKEN_VECTOR:
    case VN_SHTOKEN_COLOR:
        list.add(start + "\t" + gatherParts(instance, item, type, frame));
        return trace("Vector/Color");
    // Unlike a vector, an RGBA colour is one item with all four channels, so nothing has to be
    // gathered.
    case VN_SHTOKEN_RGBA:
        list.add(start + "\t" + colourText(*item, frame));
        return trace("RGBA");
    case VN_SHTOKEN_IMAGE_MAP:
    case VN_SHTOKEN_IMAGE_SEQ:
        // definePictures defines nothing for a blank path, so a parameter would name a picture
        // that doesn't exist.
        if (trimmed(value).empty())
            return;
        list.add(start + "  " + pictureName(instance, symbol));
        return trace("Image");
    case VN_SHTOKEN_MODEL:
    case VN_SHTOKEN_LIGHT: {
        const bool areModels = type == VN_SHTOKEN_MODEL;
        const std::string array =
            elementArray(dict, instance, *item, areModels ? VN_CHAP_MODELS : VN_CHAP_LIGHTS, value);
        // vn_udfElementArray has given its warning already. Adding the empty text would leave a
        // stray comma.
        if (array.empty())
            return;
        list.add(array);
        return trace(areModels ? "Model array" : "Light array");
    }
    case VN_SHTOKEN_ABSSTR_BEGIN: // statements that the shader's author writes, so they aren't quoted
        list.add("\t" + value + "\n");
        return trace("Variable");
    }
    vn_cusTrace("\t... Unknown token type !!\n");
}

int VN_udfOutputToMI(VN_ElemDict *dict, __VN_UDF *instance, int frame)
{
    if (!instance)
        return 0;

    // One list serves both chains of values, so that a comma also stands between the last of the
    // first and the first of the second.
    ParameterList list;
    if (vn_udfParseValues(instance))
        for (const custom_value_struct *first : {instance->values, instance->dataValues})
            for (const custom_value_struct *item = first; item; item = item->next)
                writeItem(list, dict, instance, &item, frame);
    list.end();
    return 0;
}

// ---- Pictures

static std::string picturePath(const custom_value_struct *item, int type, int frame, bool convert)
{
    std::string path = item->text;
    if (convert) {
        char converted[4096];
        VN_mrfileConvertToUnix(path.c_str(), converted, sizeof converted);
        // A path that might not fit into the buffer stays unconverted, so that it is never cut.
        if (path.size() < sizeof converted)
            path = converted;
    }
    // A sequence has one file per frame: "sky" at frame 12 becomes "sky.12", and then
    // "sky.12.pic".
    if (type == VN_SHTOKEN_IMAGE_SEQ)
        path += "." + std::to_string(frame);
    return vn_frameFile(path + ".pic");
}

static void definePictures(__VN_UDF *instance, int frame, bool convert)
{
    // The values may still exist only as text, so they are parsed before the lists are walked.
    if (!VN_udfIsEnabled(instance) || !vn_udfParseValues(instance))
        return;

    for (const custom_value_struct *first : {instance->values, instance->dataValues})
        for (const custom_value_struct *item = first; item; item = item->next) {
            const int type = typeOf(instance, item);
            if ((type != VN_SHTOKEN_IMAGE_MAP && type != VN_SHTOKEN_IMAGE_SEQ) ||
                item->type != VN_CUSTOM_TEXT || !item->text || trimmed(item->text).empty())
                continue;
            const std::string name = pictureName(instance, symbolOf(item));
            const std::string path = vn_sceneQuoted(picturePath(item, type, frame, convert));
            VN_mrpipeFPRINTF("color texture %s %s\n", name.c_str(), path.c_str());
        }
}

int VN_udfGenerateTextureDefs(int frame, __VN_UDF *instance)
{
    // A null instance stands for all instances, and only then are the paths converted.
    if (instance) {
        definePictures(instance, frame, /*convert=*/false);
    } else {
        int cursor = 0;
        while (__VN_UDF *next = vn_udfNext(&cursor))
            definePictures(next, frame, /*convert=*/true);
    }
    VN_mrpipeFPRINTF("\n\n");
    return 1;
}

int VN_udfGetOutputBufferFlags(__VN_UDF *instance)
{
    // The chapter and the shader are looked at only if the instance is enabled. In chapters other
    // than the output shaders the result is 0.
    const bool isOutput = VN_udfIsEnabled(instance) && instance->chapterId == chapters::outputShaders;
    return isOutput ? instance->shader->outputFlags : 0;
}

// ---- Statements for all shaders in use

int VN_udfGenerateCodes()
{
    return VN_shaderGenerateCodes(nullptr);
}
int VN_udfGenerateLinks()
{
    return VN_shaderGenerateLinks(nullptr);
}
int VN_udfGenerateDeclares()
{
    return VN_shaderGenerateDeclares();
}
int VN_udfGenerateIncludes(FILE *stream)
{
    return VN_shaderGenerateIncludes(stream);
}
// As in the two functions below, the caller's array and count are handed on as they are, and the
// result is that of the shader's function.
int VN_udfGenerateCcomp(char ***words, int *count)
{
    return VN_shaderGenerateCcomp(words, count);
}
int VN_udfGenerateCflags(char ***words, int *count)
{
    return VN_shaderGenerateCflags(words, count);
}
int VN_udfGenerateLDflags(char ***words, int *count)
{
    return VN_shaderGenerateLDflags(words, count);
}
