// The elements that an effect reads and changes. They are stored in lines, one for each parameter of its operator. A
// line without elements has one empty element.

#include <string.h>

#include <algorithm>
#include <utility>

#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/system/alloc.h"
#include "core/system/check.h"

static constexpr VN_CustomElem emptyElement = {-1, -1, -1, -1, 0};

int vn_cusLineStart(const int32_t *occurrences, int line)
{
    int start = 0;
    for (int i = 0; i < line; ++i)
        start += std::max(occurrences[i], 1);
    return start;
}

int VN_cusParamAdd(const VN_CustomElem *elem, int line, int, int *occurrences, int *count,
                   VN_CustomElem **elems)
{
    if (!elem || !occurrences || !count || !elems || line < 0)
        return 0;

    const int end = vn_cusLineStart(occurrences, line + 1);
    if (occurrences[line] > 0) {
        auto *grown =
            static_cast<VN_CustomElem *>(VN_realloc(*elems, size_t(*count + 1) * sizeof(VN_CustomElem)));
        if (!grown)
            return 0;
        *elems = grown;
        memmove(grown + end + 1, grown + end, size_t(*count - end) * sizeof(VN_CustomElem));
        grown[end] = *elem;
        ++*count;
    } else {
        VN_CHECK(end <= *count);
        (*elems)[end - 1] = *elem;
    }
    ++occurrences[line];
    return 1;
}

static bool makeLines(int lines, int32_t **occurrences, int32_t *count, VN_CustomElem **elems)
{
    free(std::exchange(*occurrences, nullptr));
    free(std::exchange(*elems, nullptr));
    *count = lines;
    if (lines == 0)
        return true;
    *occurrences = static_cast<int32_t *>(VN_calloc(size_t(lines), sizeof(int32_t)));
    *elems = static_cast<VN_CustomElem *>(VN_calloc(size_t(lines), sizeof(VN_CustomElem)));
    if (!*occurrences || !*elems)
        return false;
    std::fill_n(*elems, lines, emptyElement);
    return true;
}

bool vn_cusMakeLines(VN_CustomDsoData *data, int nbArguments, int nbResults)
{
    data->nbArgLines = nbArguments;
    data->nbResLines = nbResults;
    data->instanceData = nullptr;
    if (makeLines(nbArguments, &data->argOccurrences, &data->nbArgs, &data->args) &&
        makeLines(nbResults, &data->resOccurrences, &data->nbResults, &data->results))
        return true;
    vn_cusFreeLines(data);
    return false;
}

void vn_cusFreeLines(VN_CustomDsoData *data)
{
    free(std::exchange(data->argOccurrences, nullptr));
    free(std::exchange(data->args, nullptr));
    free(std::exchange(data->resOccurrences, nullptr));
    free(std::exchange(data->results, nullptr));
    data->nbArgLines = data->nbArgs = data->nbResLines = data->nbResults = 0;
    data->instanceData = nullptr;
}

// ---- The record of an effect

VN_CustomDsoData *vn_cusDsoDataCreate()
{
    auto *data = static_cast<VN_CustomDsoData *>(VN_calloc(1, sizeof(VN_CustomDsoData)));
    if (data) {
        data->picksAfterDialog = 1;
        data->rank = VN_CUS_RANK_DEFAULT;
    }
    return data;
}

template <class Item>
static Item *copyOf(const Item *items, int count, bool *isComplete)
{
    auto *copy = static_cast<Item *>(VN_malloc(size_t(count) * sizeof(Item)));
    if (copy)
        std::copy_n(items, count, copy);
    *isComplete &= copy || count == 0;
    return copy;
}

int vn_cusDsoDataCopy(const VN_CustomDsoData *from, VN_CustomDsoData *to)
{
    if (!from || !to)
        return 0;

    bool isWhole = true;
    *to = *from;
    to->argOccurrences = copyOf(from->argOccurrences, from->nbArgLines, &isWhole);
    to->args = copyOf(from->args, from->nbArgs, &isWhole);
    to->resOccurrences = copyOf(from->resOccurrences, from->nbResLines, &isWhole);
    to->results = copyOf(from->results, from->nbResults, &isWhole);
    if (!isWhole)
        vn_cusFreeLines(to);
    return isWhole;
}

void vn_cusDsoDataDelete(VN_CustomDsoData *data)
{
    if (data)
        vn_cusFreeLines(data);
    free(data);
}
