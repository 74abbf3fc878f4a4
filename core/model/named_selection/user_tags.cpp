// The numbers of the user tags that contain each model, for renderers that write them for each pixel.

#include <stdlib.h>

#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/system/alloc.h"

// Pointer and count are reset together, so calling it again does no harm.
static void forget(__VN_Model *model)
{
    free(std::exchange(model->tagData, nullptr));
    model->tags = 0;
}

void VN_tagMdlRm()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node))
            forget(model);
}

// Numbers the user tags from 0 without gaps, in the order of their elements, then lists for each
// model the numbers of the tags that contain it. The numbers hold only until the next call, since
// a deleted tag moves up those after it.
int VN_tagMdlUpdate()
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return 0;

    const VN_ElemList &selections = dict->chapters[chapters::selections],
                      &models = dict->chapters[chapters::models];
    int count = 0;
    // Indexed by element. If elements 1 and 3 are the only user tags among four, it holds -1, 0,
    // -1, 1 and the count is 2.
    std::vector<int> numbers(selections.nbElems, -1);
    for (__VN_Elem *elem : vn_liveElements(selections)) {
        const VN_NamedSelection *selection = vn_selectionOf(elem);
        if (selection && selection->type == VN_NSEL_USERTAG)
            numbers[elem->index] = count++;
    }

    for (const __VN_Elem *elem : vn_liveElements(models)) {
        __VN_Model *model = vn_modelOf(elem);
        if (!model)
            continue;

        std::vector<int32_t> tags;
        for (const VN_ARelation &rel : vn_relations(elem->backward)) {
            if (rel.id == VN_REL_USER_TAG_MEMBER && numbers.at(rel.elem) >= 0)
                tags.push_back(numbers[rel.elem]);
        }
        // Done before the test for tags, so a model that has left its last tag loses its old
        // table.
        forget(model);
        if (tags.empty())
            continue;
        model->tagData = static_cast<int32_t *>(VN_malloc(tags.size() * sizeof(int32_t)));
        // If memory runs out, the model is left without a table and with a count of 0.
        if (model->tagData) {
            std::copy(tags.begin(), tags.end(), model->tagData);
            model->tags = int32_t(tags.size());
        }
    }
    return count;
}
