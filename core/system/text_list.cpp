/*
 * Grows, splits, joins and frees arrays of texts that are held as a pointer and a count. Splitting
 * and merging add their entries through VN_strListAppend, so each text is a copy that
 * VN_strListDestroy can free. An append changes the caller's pointer and count only after both
 * allocations have succeeded.
 */
#include <cstdlib>
#include <string>

#include "core/system/alloc.h"
#include "core/system/text.h"

int VN_strListAppend(const char *text, char ***list, int *count)
{
    if (!list || !count || *count < 0)
        return 0;

    char *const copy = stringCopy(text);
    // A null text becomes a null entry; only a failed copy of a real text is an error.
    if (text && !copy)
        return 0;

    const size_t size = (static_cast<size_t>(*count) + 1) * sizeof(char *);
    char **const longer = static_cast<char **>(VN_realloc(*list, size));
    if (!longer) {
        free(copy);
        return 0;
    }

    longer[(*count)++] = copy;
    *list = longer;
    return 1;
}

int VN_strStripString(const char *text, const char *separators, char ***list, int *count)
{
    if (!text || !separators || !list || !count)
        return 0;

    *list = nullptr;
    *count = 0;
    const std::string joined = text;
    for (size_t start = joined.find_first_not_of(separators); start != joined.npos;) {
        // The last word ends at npos: substr then takes what is left, and the next search finds
        // nothing, which ends the loop. Repeated separators give no empty texts: "a,,b" becomes
        // "a" and "b".
        const size_t end = joined.find_first_of(separators, start);
        if (!VN_strListAppend(joined.substr(start, end - start).c_str(), list, count)) {
            VN_strListDestroy(*list, *count);
            *list = nullptr;
            *count = 0;
            return 0;
        }
        start = joined.find_first_not_of(separators, end);
    }
    return 1;
}

int VN_strListMerge(char ***list, int *count, char **other, int otherCount)
{
    if (!list || !count || !other || *count < 0 || otherCount < 0)
        return 0;

    // The other array must not be *list itself, since appending may move that. If memory runs out,
    // the copies added so far stay in the list.
    for (int i = 0; i < otherCount; ++i)
        if (other[i] && !VN_strListAppend(other[i], list, count))
            return 0;
    return 1;
}

char *VN_strListToString(char **list, int count, const char *separator)
{
    if (!list || !separator || count < 1)
        return nullptr;

    std::string joined = list[0] ? list[0] : "";
    for (int i = 1; i < count; ++i)
        if (list[i])
            joined.append(separator).append(list[i]);
    return stringCopy(joined.c_str());
}

int VN_strListDestroy(char **list, int count)
{
    if (!list || count < 0)
        return 0;

    for (int i = 0; i < count; ++i)
        free(list[i]);
    free(list);
    return 1;
}
