// Parameters of shaders that name models or lights of the scene, and the names of elements in general.

#include "core/matter/udf/udf_scene_text.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <charconv>
#include <memory>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/matter/scene_text.h"
#include "core/matter/udf.h"
#include "core/matter/udf/element_names.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/thread.h"

// Turns the value of a model or light parameter into an array for the ray tracer's scene text.
// vn_udfElementArray lets namesOf work out the names, drops hidden lights with withoutInvisible,
// looks the rest up with elementsOf and writes quoted names for lights or a block from modelText
// for each model. Between these steps the names travel as text, with blanks or commas between
// them, and nextWord cuts them up. Names that don't resolve lead to messages, and an empty result
// tells the caller to leave the parameter out.
static constexpr const char *separators = ", ";

// Gets the next word of a list.
static bool nextWord(std::string_view *rest, std::string_view *word)
{
    // A run of blanks and commas counts as one separator, so "a,, b" gives a and b with no empty
    // word between them.
    const size_t start = rest->find_first_not_of(separators);
    if (start == rest->npos)
        return false;

    // The word is a view into the caller's text, which has to outlive it. For the last word
    // find_first_of gives npos, and substr then takes all that is left.
    rest->remove_prefix(start);
    *word = rest->substr(0, rest->find_first_of(separators));
    // The separator behind the word stays in the rest; the next call skips it.
    rest->remove_prefix(word->size());
    return true;
}

// ---- Elements by their names

int VN_verifyDatabaseElementName(const char *name, VN_ElemDict *dict, int chapter)
{
    // Index 0 is a valid element; only a negative one means that the name is unknown.
    return VN_getElemId(name, dict, chapter) >= 0;
}

// Has the parameters of a VN_ElemNameTest, so that it can be handed to VN_filterElemTokens. A name
// that isn't in the dictionary counts as not visible.
static int isVisible(const char *name, VN_ElemDict *dict, int chapter)
{
    const int index = VN_getElemId(name, dict, chapter);
    const __VN_Elem *elem = index < 0 ? nullptr : VN_elemdictGetElem(dict, chapter, index);
    return elem && elem->dispState != VN_SHOW_HIDDEN;
}

// Rewrites the list in place, in its old order and with single blanks between the words. With
// dropWhenTrue set, the words that pass the test go; without it, the words that fail go.
void VN_filterElemTokens(char **names, VN_ElemDict *dict, int chapter, int dropWhenTrue, VN_ElemNameTest test)
{
    if (!names || !*names || !test)
        return;

    // The views below point into the old text, so the result is collected apart and the list is
    // replaced only after the loop.
    std::string kept;
    std::string_view rest = *names, word;
    while (nextWord(&rest, &word)) {
        const std::string name(word);
        // Both sides are reduced to true or false first, since a test may return a number other
        // than 1 for a match.
        if ((test(name.c_str(), dict, chapter) != 0) != (dropWhenTrue != 0))
            kept += (kept.empty() ? "" : " ") + name;
    }
    VN_strSet(names, kept.c_str());
}

// ---- Messages

static std::string shaderName(VN_ElemDict *dict, const __VN_UDF *instance)
{
    // With the prefix "lib" and the name "wood" the messages show "lib-wood"; without a prefix
    // they show just "wood".
    const __VN_Elem *elem = VN_elemdictGetElem(dict, instance->chapterId, instance->elemIndex);
    const char *prefix = elem && elem->listNode ? elem->listNode->prefix : nullptr;
    return (prefix && *prefix ? std::string(prefix) + "-" : "") + (instance->name ? instance->name : "");
}

// Gives one warning for each word, up to the first that begins with '#', as the rest is a comment.
// The kind completes the sentence "is not ...", for example "a model".
static void warnWords(VN_ElemDict *dict, const __VN_UDF *instance, const std::string &symbol,
                      const char *words, const char *kind)
{
    std::string_view rest = words ? words : "", word;
    while (nextWord(&rest, &word) && word[0] != '#') {
        vn_printMessage(VN_SEVERITY_WARNING,
                        "Warning: array <%s> of shader <%s>:\n"
                        "         token <%.*s> is not %s. Token not passed in shader call.",
                        symbol.c_str(), shaderName(dict, instance).c_str(), int(word.size()), word.data(),
                        kind);
    }
}

// ---- The list

using OwnedText = std::unique_ptr<char, decltype(&free)>;

// Works on a copy, as the filter edits its text. With dropExisting the unknown names are left,
// without it the known ones. The pointer gets its owner only after the call, which may change it,
// and it can be null.
static OwnedText filtered(const char *words, VN_ElemDict *dict, int chapter, bool dropExisting)
{
    char *text = stringCopy(words);
    VN_deleteStringElements(&text, dict, chapter, dropExisting);
    return {text, free};
}

// Reads the group from a value: "!2 a b" stands for the elements in the second group of the instance's relations, with
// a and b among them. A group below 1 means that only the listed elements count.
static int readGroup(std::string_view *value)
{
    // Without the limit a value of blanks only would remove npos characters.
    value->remove_prefix(std::min(value->find_first_not_of(' '), value->size()));
    if (!value->starts_with('!'))
        return 1;

    value->remove_prefix(1);
    // The group stays 1 if no number follows, so "! a" means the same as "!1 a".
    int group = 1;
    std::from_chars(value->data(), value->data() + value->size(), group);
    // Skips what is left of the first word: "!2 a b" leaves " a b", and "!2x a" leaves " a".
    value->remove_prefix(std::min(value->find_first_of(separators), value->size()));
    return group;
}

// Joins the listed names that exist with those that the instance's relations hold for the group.
// Unknown names only cause warnings here; they don't make the list fail.
static std::string namesOf(VN_ElemDict *dict, __VN_UDF *instance, int chapter, const char *value,
                           const std::string &symbol, const char *kind)
{
    std::string_view listed = value;
    const int group = readGroup(&listed);
    // readGroup removes characters only from the front, so listed.data() still ends with the
    // terminator of the value and can be used as a C string.
    const OwnedText known = filtered(listed.data(), dict, chapter, /*dropExisting=*/false);
    warnWords(dict, instance, symbol, filtered(listed.data(), dict, chapter, /*dropExisting=*/true).get(),
              kind);
    const char *names = known ? known.get() : "";
    if (group < 1)
        return names;

    // Comes before the group is read back below, so that the listed names can take part in it.
    if (*names)
        VN_processStringRelations(instance, dict, chapter, group, names, VN_RELATE_NAMES);
    // Appending may move the text, so it gets its owner only after that.
    char *related = VN_getRelationList(instance, chapter, group);
    VN_strAppendTokens(&related, names);
    const OwnedText allNames(related, free);
    return allNames ? allNames.get() : "";
}

// Filters two copies of the same list in opposite ways: one keeps the names that fail isVisible,
// for the warnings, the other those that pass, for the result.
static std::string withoutInvisible(VN_ElemDict *dict, __VN_UDF *instance, int chapter,
                                    const std::string &names, const std::string &symbol)
{
    char *hidden = stringCopy(names.c_str()), *shown = stringCopy(names.c_str());
    VN_filterElemTokens(&hidden, dict, chapter, VN_DROP_MATCHES, isVisible);
    VN_filterElemTokens(&shown, dict, chapter, VN_DROP_OTHERS, isVisible);
    warnWords(dict, instance, symbol, hidden, "visible");
    const std::string result = shown ? shown : "";
    free(hidden);
    free(shown);
    return result;
}

// The elements of the list. If a name is unknown it is empty: a shader must not get a list with holes.
static std::vector<__VN_Elem *> elementsOf(VN_ElemDict *dict, int chapter, const std::string &names)
{
    // The loop goes on after an unknown name, so that each one gets its own message before the
    // list is given up.
    std::vector<__VN_Elem *> elements;
    bool complete = true;
    std::string_view rest = names, word;
    while (nextWord(&rest, &word)) {
        const std::string name(word);
        const int index = VN_getElemId(name.c_str(), dict, chapter);
        if (index < 0) {
            vn_printMessage(VN_SEVERITY_ERROR, "Error in array: <%s> not in database", name.c_str());
            complete = false;
        } else {
            elements.push_back(VN_elemdictGetElem(dict, chapter, index));
        }
    }
    return complete ? elements : std::vector<__VN_Elem *>();
}

// ---- The members that are written for a model

static std::string numbers(const VN_Vector &v)
{
    // The leading blank lets the text follow a key directly.
    return " " + vn_sceneNumber(v.x) + " " + vn_sceneNumber(v.y) + " " + vn_sceneNumber(v.z);
}

// Writes the matrix row by row, as i = 6 reads matrix[1][2]. The line breaks come after i = 3, 7
// and 11, not after the last number.
static std::string matrixText(const float matrix[4][4])
{
    std::string text = " ";
    for (int i = 0; i < 16; ++i) {
        text += vn_sceneNumber(matrix[i / 4][i % 4]);
        if (i < 15)
            text += i % 4 == 3 ? " \n\t\t\t" : " ";
    }
    return text;
}

// Gives two entries in one text: fieldText puts the key "bound_min" in front, and the key
// "bound_max" stands in the middle. The corners are computed first and then taken through gmat.
static std::string boundText(__VN_Model *model)
{
    VN_modelComputeBounding(model);
    VN_Vector min, max;
    VN_vectorMultiplyMatrix(&model->bmin, model->gmat, &min, 1);
    VN_vectorMultiplyMatrix(&model->bmax, model->gmat, &max, 1);
    return numbers(min) + ", \"bound_max\"" + numbers(max);
}

// The extent is measured in the model's own space and then scaled: from -1 to 3 with a scaling of
// 2 it is 8. gmat isn't used, so turning the model doesn't change its size.
static std::string sizeText(__VN_Model *model)
{
    VN_modelComputeBounding(model);
    const VN_Vector &min = model->bmin, &max = model->bmax, &scaling = model->scal;
    return numbers({fabsf(max.x - min.x) * scaling.x, fabsf(max.y - min.y) * scaling.y,
                    fabsf(max.z - min.z) * scaling.z});
}

// The tracer uses its own camera, so models are turned for views from the top or the right.
static std::string rotationText(__VN_Model *model)
{
    static constexpr float quarterTurn = 1.57079632679f;
    const VN_Camera *camera = VN_procData->camera;
    float turn[4][4], rotation[4][4];
    // Without a camera, or in other views, the turn stays the identity.
    VN_matrixCopy(VN_identite, turn);
    if (camera && camera->viewType == VN_VIEW_TOP)
        VN_matrixXRotation(quarterTurn, turn);
    else if (camera && camera->viewType == VN_VIEW_RIGHT)
        VN_matrixYRotation(quarterTurn, turn);

    // The order of the factors matters, since turns about different axes can't be swapped.
    VN_matrixMultiply(turn, model->mrot, rotation);
    return matrixText(rotation);
}

static std::string inverseText(__VN_Model *model)
{
    float inverse[4][4];
    vn_worldToPlacement(model->gmat, inverse);
    return matrixText(inverse);
}

// Maps a field of the shader's declaration to the key in the scene text and to the function that
// writes its value. The two names differ only for "bound", which begins with "bound_min". Each
// text has to start with a blank, as it follows the closing quote of the key. The tag counts from
// 1: elem 0 is written as 1.
static const struct {
    std::string_view field;
    const char *key;
    std::string (*text)(__VN_Model *model);
} modelFields[] = {
    {"name", "name", [](__VN_Model *model) { return " " + vn_sceneQuoted(model->name ? model->name : ""); }},
    {"pos", "pos",
     [](__VN_Model *model) {
         // The last row of gmat holds the position.
         return numbers({model->gmat[3][0], model->gmat[3][1], model->gmat[3][2]});
     }},
    {"bound", "bound_min", boundText},
    {"size", "size", sizeText},
    {"rot", "rot", rotationText},
    {"transform", "transform", [](__VN_Model *model) { return matrixText(model->gmat); }},
    {"inv_transform", "inv_transform", inverseText},
    {"tag", "tag", [](__VN_Model *model) { return " " + std::to_string(model->elem + 1); }},
};

// An unknown field gives a warning and an empty text, which modelText leaves out together with its
// comma.
static std::string fieldText(std::string_view field, const std::string &symbol, __VN_Model *model)
{
    for (const auto &known : modelFields)
        if (known.field == field)
            return std::string(" \"") + known.key + "\"" + known.text(model);

    vn_printMessage(VN_SEVERITY_WARNING, "Unknown model format type <%.*s> specified for token <%s>",
                    int(field.size()), field.data(), symbol.c_str());
    return "";
}

// Without fields a model is just its name in braces, or NULL if it has none. With "name.pos" the
// braces hold both entries, in the order of the fields.
static std::string modelText(__VN_Model *model, const std::string &symbol, std::string_view fields)
{
    if (fields.empty())
        return "{ " + (model && model->name ? vn_sceneWord(model->name) : "NULL") + " }";

    std::string text;
    while (model && !fields.empty()) {
        const std::string_view field = fields.substr(0, fields.find('.'));
        // Removes the field and its dot: "name.pos" becomes "pos". The last field has no dot
        // behind it, so the length is limited.
        fields.remove_prefix(std::min(field.size() + 1, fields.size()));
        const std::string value = fieldText(field, symbol, model);
        if (!value.empty())
            text += (text.empty() ? "" : ",\n\t\t") + value;
    }
    return " { " + text + " }";
}

std::string vn_udfElementArray(VN_ElemDict *dict, __VN_UDF *instance, int chapter, const char *value,
                               const std::string &symbol, const std::string &fields)
{
    const bool areModels = chapter == chapters::models;
    // Chapters other than models and lights have no array form.
    if (!dict || !instance || !value || (!areModels && chapter != chapters::lights))
        return "";

    std::string names = namesOf(dict, instance, chapter, value, symbol, areModels ? "a model" : "a light");
    // Only lights are filtered by visibility; a hidden model stays in the array.
    if (!areModels)
        names = withoutInvisible(dict, instance, chapter, names, symbol);

    std::string text;
    const char *separator = areModels && !fields.empty() ? ",\n\t\t" : ", ";
    if (areModels) {
        for (const __VN_Elem *elem : elementsOf(dict, chapter, names))
            text += (text.empty() ? "" : separator) + modelText(vn_modelOf(elem), symbol, fields);
    } else if (!elementsOf(dict, chapter, names).empty()) {
        // For lights the elements serve only as a check that every name is known; the names
        // themselves are written.
        std::string_view rest = names, word;
        while (nextWord(&rest, &word))
            text += (text.empty() ? "" : separator) + vn_sceneQuoted(word);
    }
    // Reached if no names were given, if all lights are hidden, or if elementsOf met an unknown
    // name.
    if (text.empty()) {
        vn_printMessage(VN_SEVERITY_WARNING, "Warning: array <%s> of shader <%s> is empty.", symbol.c_str(),
                        shaderName(dict, instance).c_str());
        return "";
    }

    // There is no comma or line end behind the bracket, since ParameterList puts them between
    // parameters.
    return "\t" + vn_sceneQuoted(symbol) + " [" + text + "]";
}
