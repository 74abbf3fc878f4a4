// Renames elements together with their objects.

#include "core/database/sceneelem.h"

#include <stdio.h>
#include <string.h>

#include <string>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/deform/wave.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Keeps the name of an element equal in three places: its list node in the dictionary, the
// animation that refers to it, and the object behind it. Both general renaming functions save the
// former name for undo, then change the dictionary, which may refuse, and then read the accepted
// name back from the node. Only that accepted name goes on to the animation and the object.
// VN_edElementChangeName refuses a taken name with a dialog and a proposal, while vn_edNameElement
// quietly takes a free one.
const char *VN_edModelGetNewName(const char *base)
{
    return VN_elemdictGetNewName(vn_currentDict(), chapters::models, base);
}

// Starts from the model and finds its element by the data pointer. The dictionary decides first:
// if it refuses the name, or the model has no element, the model keeps its old name too.
void VN_edModelChangeName(__VN_Model *model, const char *name)
{
    VN_ElemDict *dict = vn_currentDict();
    const int index = dict && model && name ? VN_elemdictFindElemByData(dict, chapters::models, model) : -1;
    __VN_Elem *elem = index >= 0 ? VN_elemdictGetElem(dict, chapters::models, index) : nullptr;
    if (elem && VN_elemdictChangeName(dict, chapters::models, elem, /*prefix=*/nullptr, name))
        VN_modelChangeName(model, name);
}

// Changes only the object's own copy of the name, so callers must have updated the dictionary and
// saved the history before. The chapter decides the type that elem->data is taken for, so it must
// be the element's own chapter. In a chapter that matches no branch nothing happens.
void VN_edVantElemChangeName(__VN_Elem *elem, int chapter, const char *name)
{
    if (!elem || !elem->data || !name)
        return;

    auto is = [=](VN_ChapKind kind) { return chapter == VN_cid.id[kind]; };
    if (is(VN_CHAP_MODELS))
        VN_modelChangeName(vn_modelOf(elem), name);
    else if (is(VN_CHAP_WAVES))
        VN_strSet(&vn_waveOf(elem)->name, name);
    else if (is(VN_CHAP_NSELECTIONS))
        VN_strSet(&vn_selectionOf(elem)->name, name);
    else if (is(VN_CHAP_LIGHTS)) {
        // An interest doesn't change the name of its light.
        light *lig = vn_lightOf(elem);
        // The name is an array inside the light, so a longer name is cut to fit and always ends
        // with a zero. Materials work the same way.
        if (!elem->grafNode || elem->grafNode->type != VN_GRAF_SPOT_INTEREST)
            snprintf(lig->name, sizeof lig->name, "%s", name);
    } else if (is(VN_CHAP_MATERIALS)) {
        __VN_Material *material = vn_materialOf(elem);
        snprintf(material->name, sizeof material->name, "%s", name);
    } else if (is(VN_CHAP_TEXTURES2D))
        VN_strSet(&vn_texture2DOf(elem)->name, name);
    else if (is(VN_CHAP_TEXTURES3D))
        VN_strSet(&vn_texture3DOf(elem)->name, name);
    else if (vn_shdChapInfoFromChapId(chapter))
        VN_udfSetName(vn_shaderOf(elem), name);
}

// Null and "" count as the same text, so strcmp is reached only when both have characters.
static bool isSame(const char *a, const char *b)
{
    return vn_textIsEmpty(a) ? vn_textIsEmpty(b) : !vn_textIsEmpty(b) && strcmp(a, b) == 0;
}

// Tells the user the reason, and gives the caller a name that would be possible.
static bool refuse(char **name, const char *proposal, const std::string &line1, const std::string &line2,
                   const char *line3)
{
    // The texts are complete strings by now, so replacing *name below can't change what the dialog
    // shows.
    VN_dialogNotice(VN_SEVERITY_ERROR, line1.c_str(), line2.c_str(), line3);
    VN_strSet(name, proposal);
    return false;
}

// Renaming a scene also renames its elements.
static void saveHistoryName(__VN_Elem *elem, int chapter)
{
    if (chapter == chapters::scenes)
        vn_sceneSaveHistoryName();
    else
        vn_elementSaveHistoryName(elem, chapter);
}

// Names an element without asking the user. True means that it was renamed, but not necessarily to
// `wanted`: if that is taken, a free name derived from it is used, so callers that need the result
// must read it from the list node.
bool vn_edNameElement(__VN_Elem *elem, int chapter, const char *wanted)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !elem || !elem->listNode || vn_isNamedByUnreadFile(dict, chapter, elem))
        return false;
    saveHistoryName(elem, chapter);
    const VN_DbListNode *names = elem->listNode;
    // A copy, since the change below replaces the node's text while the animation still needs the
    // former name.
    const std::string former = names->name ? names->name : "";
    if (!VN_elemdictChangeName(dict, chapter, elem, names->prefix, wanted)) {
        const std::string other = VN_elemdictGetNewName(dict, chapter, wanted);
        if (!VN_elemdictChangeName(dict, chapter, elem, names->prefix, other.c_str()))
            return false;
    }

    // Characters that file names can't have were replaced.
    const std::string name = names->name;
    vn_edAnimElemChangeName(elem, chapter, former.c_str(), names->prefix, name.c_str());
    VN_edVantElemChangeName(elem, chapter, name.c_str());
    return true;
}

// `name` is both input and output: after success it holds the name as stored, after a refusal a
// name that can be offered instead. Returns 1 if the element has the requested name, even if
// nothing had to change, and 0 otherwise.
int VN_edElementChangeName(__VN_Elem *elem, int chapter, const char *prefix, char **name)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !elem || !elem->listNode || !name || !*name)
        return 0;

    const VN_DbListNode *node = elem->listNode;
    // Comes before the refusals, so confirming the present name of a shared element succeeds
    // without a dialog or a history entry.
    if (isSame(prefix, node->prefix) && isSame(*name, node->name))
        return 1;
    if (elem->shared)
        return refuse(name, node->name, "This element is flagged as SHARED... ",
                      "You cannot rename it unless you explicitely make",
                      "it distinct. Use Info:Elements (Set Share).");
    if (vn_isNamedByUnreadFile(dict, chapter, elem))
        return refuse(name, node->name, std::string("The file of ") + node->name + " can't be read here.",
                      "Under another name it wouldn't be found.", "Change not made.");
    if (vn_textIsEmpty(*name))
        return refuse(name, VN_elemdictGetNewName(dict, chapter, "obj"), "An empty name is invalid.",
                      "Change not made.", "");

    saveHistoryName(elem, chapter);
    const std::string formerName = node->name ? node->name : "";
    if (!VN_elemdictChangeName(dict, chapter, elem, prefix, *name)) {
        const char *chapterName = VN_elemdictGetChapName(dict, chapter);
        // Prefix "car" and name "door" are shown as "car-door", and without a prefix just "door".
        const std::string full = vn_textIsEmpty(prefix) ? *name : std::string(prefix) + "-" + *name;
        return refuse(name, VN_elemdictGetNewName(dict, chapter, *name),
                      std::string("In <") + (chapterName ? chapterName : "") + ">: The requested name",
                      "\"" + full + "\" is already used by", "another element. Please use a different name.");
    }

    VN_strSet(name, node->name); // characters that file names can't have were replaced
    vn_edAnimElemChangeName(elem, chapter, formerName.c_str(),
                            vn_textIsEmpty(node->prefix) ? nullptr : node->prefix, *name);
    VN_edVantElemChangeName(elem, chapter, *name);
    return 1;
}
