// A model file contains a whole hierarchy, and each of its nodes has an element in the scene. Nodes and elements are
// matched by name.

#include <string.h>

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/load_steps.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Whether no element from the current load has this model.
static bool isUnbound(VN_ElemDict *dict, const __VN_Model *model)
{
    const __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::models, model->elem);
    return !elem || elem->isNew != VN_ELEM_LOADING || !elem->data;
}

__VN_Model *vn_modelNextWithSiblings(const __VN_Model *start, __VN_Model *model)
{
    if (model->son)
        return model->son;
    while (!model->brother && model->father != start->father)
        model = model->father;
    return model->brother;
}

// Calls visit() for each node that has a name, until it returns true.
template <class Visit>
static __VN_Model *eachNode(__VN_Model *start, Visit visit)
{
    for (__VN_Model *node = start; node; node = vn_modelNextWithSiblings(start, node)) {
        if (!node->name)
            vn_printMessage(VN_SEVERITY_WARNING, "A model node has a NULL name!\n");
        else if (visit(node))
            return node;
    }
    return nullptr;
}

__VN_Model *vn_modelFindNodeByName(VN_ElemDict *dict, __VN_Model *start, const char *name)
{
    return eachNode(start, [=](const __VN_Model *node) {
        return name && strcmp(node->name, name) == 0 && isUnbound(dict, node);
    });
}

namespace
{

// Like vn_modelFindNodeByName, but for all elements of a hierarchy, in one traversal.
class NodesByName
{
  public:
    NodesByName(VN_ElemDict *dict, __VN_Model *start) : dict(dict)
    {
        eachNode(start, [this](__VN_Model *node) {
            byName[node->name].nodes.push_back(node);
            return false;
        });
    }

    __VN_Model *find(const char *name)
    {
        const auto entry = byName.find(name ? name : "");
        if (entry == byName.end())
            return nullptr;
        Namesakes &namesakes = entry->second;
        while (namesakes.next < namesakes.nodes.size() && !isUnbound(dict, namesakes.nodes[namesakes.next]))
            ++namesakes.next;
        return namesakes.next < namesakes.nodes.size() ? namesakes.nodes[namesakes.next] : nullptr;
    }

  private:
    struct Namesakes {
        std::vector<__VN_Model *> nodes;
        size_t next = 0; // all nodes before it have an element
    };

    VN_ElemDict *dict;
    std::unordered_map<std::string_view, Namesakes> byName;
};

} // namespace

void vn_elemdictBindModelElems(VN_ElemDict *dict, __VN_Elem *root)
{
    __VN_Model *top = vn_modelOf(root);
    top->elem = root->index;
    VN_strSet(&top->name, root->listNode->name); // the reader has used the name of the file

    const auto children = [&](const __VN_Elem *elem) {
        return vn_relationSources(dict, elem, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, chapters::models);
    };
    std::vector<__VN_Elem *> first = children(root);
    if (first.empty())
        return;

    // Depth first. Each element is visited only once, since a damaged description may contain a cycle of parents.
    NodesByName nodes(dict, top);
    std::unordered_set<const __VN_Elem *> bound = {root};
    std::vector<__VN_Elem *> waiting(first.rbegin(), first.rend());
    while (!waiting.empty()) {
        __VN_Elem *elem = waiting.back();
        waiting.pop_back();
        if (!bound.insert(elem).second)
            continue;

        __VN_Model *node = nodes.find(elem->listNode->name);
        if (node)
            node->elem = elem->index;
        else
            vn_printMessage(VN_SEVERITY_ERROR,
                            "A model node named [%s] was expected under root [%s]: it couldn't be found",
                            elem->listNode->name, top->name);
        elem->data = node;
        elem->shared = root->shared;

        const std::vector<__VN_Elem *> below = children(elem);
        waiting.insert(waiting.end(), below.rbegin(), below.rend());
    }
}

// Both the model files and the description contain the hierarchy. The description may be wrong if it was damaged or
// edited by hand, and may even contain cycles, so the model files decide.
void vn_elemdictFollowModels(VN_ElemDict *dict)
{
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
        const __VN_Model *model = vn_modelOf(elem);
        if (!model || elem->isNew != VN_ELEM_LOADING)
            continue;

        bool isLinked = !model->father;
        for (const __VN_Elem *parent :
             vn_relationTargets(dict, elem, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, chapters::models))
            if (parent->data.object == model->father && !isLinked)
                isLinked = true;
            else
                VN_elemdictRemoveRelationPair(dict, &VN_RD, elem->index, parent->index, VN_REL_PARENT_LINK);
        if (!isLinked && model->father->elem >= 0)
            VN_elemdictAddRelation(dict, &VN_RD, elem->index, model->father->elem, VN_REL_PARENT_LINK);
    }
}

// Reads the highest version that has the element's present precision. Null: there is none that can be read.
static __VN_Model *readPrecision(VN_DbInfo *db, __VN_Elem *elem)
{
    const int version = vn_dbfileFindSubstitutionFile(db, elem);
    if (version < 0)
        return nullptr;

    VN_DbListNode *node = elem->listNode;
    VN_strSet(&node->vers, std::to_string(version).c_str());
    node->fullName = VN_dbFormatFullName(node);
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s%s%s", db->curChapPath, node->subdir, node->fullName);
    __VN_Model *model = VN_elemdictReadModel(VN_dBWorkFname);
    if (model)
        VN_strSet(&model->name, node->name); // the reader has used the name of the file
    return model;
}

__VN_Model *VN_elemdictReplacePrecision(VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *elem, int chapter, int,
                                        int down)
{
    VN_dbSetChapter(db, dict->chapters[chapter].name);
    VN_dbfilepathBuild(db);
    if (chapter != chapters::models)
        return nullptr;

    const std::string version = elem->listNode->vers;
    if (!VN_dbfilenameChangePrecision(elem, down))
        return nullptr;
    if (__VN_Model *model = readPrecision(db, elem)) {
        dict->updList.dirty = 1;
        return model;
    }

    // The element must keep the name of its file.
    VN_strSet(&elem->listNode->vers, version.c_str());
    VN_dbfilenameChangePrecision(elem, !down);
    return nullptr;
}
