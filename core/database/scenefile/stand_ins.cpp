#include "core/database/scenefile/stand_ins.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/updlist/update_node.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_elements.h"
#include "core/model/model.h"

// The changes of default models, apart from geometry that others deform or create
static uint32_t editsOf(VN_ElemDict *dict, __VN_Elem *root)
{
    uint32_t edits = 0;
    for (const VN_TreeElem &node : vn_elemdictTree(dict, root)) {
        __VN_Model *model = vn_modelOf(node.elem);
        if (!model)
            continue;
        bool isShapedByOthers = VN_isModelDeformed(model) && vn_isDefaultCube(model);
        for (const VN_ARelation &relation : vn_relations(node.elem->forward))
            isShapedByOthers |= std::ranges::count(vn_madeFromOthers, relation.id) > 0;
        // Only the geometry mark is dropped. A model shaped by others with marks for geometry and
        // rotation yields just rotation, which untouchedOf ignores in turn. For other models the
        // mask is ~0 and keeps every mark.
        edits |= model->changed & ~(isShapedByOthers ? uint32_t(VN_CHANGED_GEOMETRY) : 0);
    }
    return edits;
}

static void clearMarks(VN_ElemDict *dict, __VN_Elem *root)
{
    for (const VN_TreeElem &node : vn_elemdictTree(dict, root))
        if (__VN_Model *model = vn_modelOf(node.elem))
            model->changed = 0;
}

// The digests of stand-ins other than models. Models have marks for their changes, so that moving them doesn't count as
// an edit. Others are compared, since curves mark them as changed, too
static std::vector<int32_t> statesOf(VN_ElemDict *dict, const std::vector<vn_ElemOfChapter> &standIns)
{
    std::vector<int32_t> states;
    // Keeps the low 32 bits and sets bit 1, so a digest of 0 becomes 2 and 1 becomes 3. The order
    // is that of `standIns`, on which the callers' indexes rely.
    for (const uint64_t digest : vn_elementDigests(dict, standIns))
        states.push_back(int32_t(digest) | 2); // must differ from 0 and VN_NEW_STAND_IN
    return states;
}

template <class Choice>
static std::vector<vn_ElemOfChapter> standInsOf(const VN_ElemDict *dict, Choice isMeant)
{
    std::vector<vn_ElemOfChapter> result;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (elem->standIn && isMeant(chapter, elem))
                result.emplace_back(chapter, elem);
    return result;
}

void vn_noteStandIns(VN_ElemDict *dict)
{
    const std::vector<vn_ElemOfChapter> made =
        standInsOf(dict, [](int, const __VN_Elem *elem) { return elem->standIn == VN_NEW_STAND_IN; });
    if (made.empty())
        return;

    if (vn_KnownValues &values = vn_savedState(dict).values; !values.isInUse()) { // without an editor
        const vn_WithUsersValues users(dict);
        values.noteSaved(*dict);
    }
    const std::vector<int32_t> states = statesOf(dict, made);
    for (size_t i = 0; i < made.size(); ++i) {
        made[i].second->standIn = states[i];
        if (made[i].first == chapters::models)
            clearMarks(dict, made[i].second);
    }
}

static std::unordered_set<const __VN_Elem *> untouchedOf(VN_ElemDict *dict,
                                                         const std::vector<vn_ElemOfChapter> &standIns)
{
    std::unordered_set<const __VN_Elem *> untouched;
    std::vector<vn_ElemOfChapter> compared;
    for (const auto &[chapter, elem] : standIns)
        if (chapter != chapters::expressions && chapter != chapters::models)
            compared.emplace_back(chapter, elem);
        else if (chapter == chapters::expressions ||
                 !(editsOf(dict, elem) & ~VN_ONLY_MOVED)) // new expressions are saved in a file of their own
            untouched.insert(elem);

    const std::vector<int32_t> states = statesOf(dict, compared);
    for (size_t i = 0; i < compared.size(); ++i)
        if (compared[i].second->standIn == states[i])
            untouched.insert(compared[i].second);
    return untouched;
}

std::unordered_set<const __VN_Elem *> vn_untouchedStandIns(VN_ElemDict *dict, const VN_DbInfo *db)
{
    if (VN_pipedFiles) // the reader of a stream has no other files
        return {};
    return untouchedOf(dict, standInsOf(dict, [=](int chapter, const __VN_Elem *elem) {
                           // The order of the tests matters: vn_mayNameUnreadFile reads the path
                           // of `db`, so null must be handled before it.
                           return !vn_isFileOfScene(chapter) || !db ||
                                  vn_mayNameUnreadFile(dict, chapter, elem->listNode, elem->listNode->origin,
                                                       db);
                       }));
}

bool vn_isNamedByUnreadFile(VN_ElemDict *dict, int chapter, const __VN_Elem *elem)
{
    if (chapter == chapters::expressions && elem->hierLevel > 0)
        return !elem->data;
    // An element below a root is judged by its root, because `standIn` is looked up there and the
    // whole tree shares one file.
    __VN_Elem *file = VN_elemdictGetElem(dict, chapter, elem->hierLevel > 0 ? elem->hierRoot : elem->index);
    return file && file->standIn && !untouchedOf(dict, {{chapter, file}}).empty();
}

bool vn_isStandIn(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model),
                    *file = elem ? VN_elemdictGetElem(dict, chapters::models, elem->hierRoot) : nullptr;
    // Only the shape of this model is tested, not the change marks, so a default cube that was
    // moved still counts.
    return file && file->standIn && vn_isDefaultCube(model);
}
