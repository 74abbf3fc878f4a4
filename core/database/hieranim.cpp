/*
 * Keeps a hierarchy of animated elements, addressed by index, whose items lie in parallel arrays
 * and hold curves or static values. An element is appended with the index of its father, and items
 * are then added to it by its own index. Disposing frees the arrays and the static values, but not
 * the curves. The file functions carry the chapter, names and fathers and leave the items out;
 * reading rebuilds the list through the same function that appends elements.
 */
#include "core/database/hieranim.h"

#include <stdlib.h>
#include <string.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"
#include "core/system/binary_file.h"
#include "core/system/tokens.h"

void VN_hieranimInit(VN_HierAnim *anim, int chapter)
{
    *anim = {0, nullptr, chapter};
}

VN_HierAnim *VN_hieranimAllocate(int chapter)
{
    // The caller must also free this record, as VN_hieranimDispose releases just its contents.
    auto *anim = static_cast<VN_HierAnim *>(VN_malloc(sizeof(VN_HierAnim)));
    if (anim)
        VN_hieranimInit(anim, chapter);
    return anim;
}

void VN_hieranimDispose(VN_HierAnim *anim)
{
    for (int i = 0; i < anim->nbElems; ++i) {
        VN_HierAnimElem &elem = anim->elems[i];
        for (int item = 0; item < elem.nbItems; ++item)
            if (elem.kind[item] == VN_HIERITEM_STATIC_VALUE)
                free(elem.data[item]);

        for (void *array : {(void *)elem.kind, (void *)elem.relid, (void *)elem.occid, (void *)elem.data,
                            (void *)elem.sel, (void *)elem.act, (void *)elem.name})
            free(array);
    }
    free(anim->elems);
    // Leaves an empty record with its chapter, so a second call finds nothing to free.
    VN_hieranimInit(anim, anim->chapid);
}

// Makes room for one more entry, which is zeroed.
template <class T>
static bool grow(T *&items, int count)
{
    // count is both the present number of items and the index of the new one; the caller raises
    // its own counter afterwards.
    if (!growArray(items, count))
        return false;
    items[count] = {};
    return true;
}

int VN_hieranimAddElem(VN_HierAnim *anim, const char *name, int father)
{
    // The name is copied before the array grows, so a failure of either leaves nbElems unchanged.
    char *copy = strdup(name ? name : "");
    if (!copy || !grow(anim->elems, anim->nbElems)) {
        free(copy);
        return -1;
    }
    anim->elems[anim->nbElems].name = copy;
    anim->elems[anim->nbElems].fth = father;
    return anim->nbElems++;
}

int VN_hieranimFindElemIndex(VN_HierAnim *anim, const char *name)
{
    // With duplicate names the first one wins.
    for (int i = 0; i < anim->nbElems; ++i)
        if (strcmp(anim->elems[i].name, name) == 0)
            return i;
    return -1;
}

const char *VN_hieranimGetName(VN_HierAnim *anim, int elem)
{
    return elem >= 0 && elem < anim->nbElems ? anim->elems[elem].name : nullptr;
}

int VN_hieranimGetType(VN_HierAnimElem *elem, int item)
{
    // Curves and static values both begin with their type.
    const void *data = item >= 0 && item < elem->nbItems ? elem->data[item] : nullptr;
    // -1 stands for an index out of range or an item without data.
    return data ? *static_cast<const int32_t *>(data) : -1;
}

void VN_hieranimAddItem(VN_HierAnim *anim, int index, int kind, int relid, int occid, int active, void *data)
{
    if (index < 0 || index >= anim->nbElems)
        return;

    VN_HierAnimElem &elem = anim->elems[index];
    const int item = elem.nbItems;
    // nbItems rises after all six arrays have room. If one of them fails, those before it may have
    // a spare entry, which isn't counted.
    if (!grow(elem.kind, item) || !grow(elem.relid, item) || !grow(elem.occid, item) ||
        !grow(elem.data, item) || !grow(elem.sel, item) || !grow(elem.act, item))
        return;

    elem.kind[item] = kind;
    elem.relid[item] = relid;
    elem.occid[item] = occid;
    // The pointer is stored, not copied. A static value must come from malloc, since disposing
    // frees it.
    elem.data[item] = data;
    elem.sel[item] = 1;
    elem.act[item] = active;
    ++elem.nbItems;
}

// --- the list of elements in animation files: names and parents, with codes that contain no sizes

enum BlockField : uint16_t { FIELD_NAME = 1, FIELD_FATHER, FIELD_CHAPTER };

void vn_hieranimBinaryWrite(const char *chapterName, VN_HierAnim *anim, FILE *file)
{
    BinaryWriter out{file};
    out.write<uint16_t>(FIELD_CHAPTER);
    VN_stringBinaryWrite(file, chapterName);
    for (int i = 0; i < anim->nbElems; ++i) {
        out.write<uint16_t>(FIELD_NAME);
        VN_stringBinaryWrite(file, anim->elems[i].name);
        // The father must follow the name, since the reader adds the element when it meets this
        // field.
        out.write<uint16_t>(FIELD_FATHER);
        out.write<int16_t>(int16_t(anim->elems[i].fth));
    }
    out.write<uint16_t>(0);
}

void vn_hieranimBinaryRead(VN_ElemDict *dict, VN_HierAnim *anim, FILE *file)
{
    BinaryReader in{file};
    // Holds for files that begin without a chapter field.
    int chapter = chapters::models;
    uint16_t code = in.next<uint16_t>();
    if (code == FIELD_CHAPTER) {
        char *name = VN_stringBinaryRead(file);
        chapter = VN_elemdictFindListByName(dict, name);
        free(name);
        code = in.next<uint16_t>();
    }

    // Overwrites the record without freeing anything, so it must not hold elements yet.
    VN_hieranimInit(anim, chapter);
    char *name = nullptr;
    for (; code != 0; code = in.next<uint16_t>()) {
        if (code == FIELD_NAME) {
            free(name);
            name = VN_stringBinaryRead(file);
        } else if (code == FIELD_FATHER) {
            // Parents come before their children.
            const int father = in.next<int16_t>();
            // nbElems is the index that the new element will get. The one with index 2 can have
            // father 0 or 1; 2 or more becomes -1, so no element is its own ancestor.
            if (name)
                VN_hieranimAddElem(anim, name, father >= 0 && father < anim->nbElems ? father : -1);
            free(name);
            name = nullptr;
        }
    }
    free(name);
}

void VN_hieranimDump(VN_HierAnim *anim)
{
    // Cuts the address to the size of an int, so the printed number isn't a usable pointer.
    const auto address = [](const void *record) { return int(reinterpret_cast<intptr_t>(record)); };

    printf(" HIER ANIM DUMP: pha(%d) chapid(%d)\n", address(anim), anim->chapid);
    for (int i = 0; i < anim->nbElems; ++i) {
        VN_HierAnimElem &elem = anim->elems[i];
        printf(" %d) %s (fth %d) \n", i, elem.name, elem.fth);
        for (int item = 0; item < elem.nbItems; ++item) {
            const void *data = elem.data[item];
            const int type = VN_hieranimGetType(&elem, item);
            if (elem.kind[item] == VN_HIERITEM_CURVE)
                printf("   sel[%d] act[%d] fcv %d %d (relid %d)(occid %d)\n", elem.sel[item], elem.act[item],
                       address(data), type, elem.relid[item], elem.occid[item]);
            else if (elem.kind[item] == VN_HIERITEM_STATIC_VALUE && data)
                printf("   sel[%d] val type(%d) value(%f)\n", elem.sel[item], type,
                       double(static_cast<const VN_HaStaticVal *>(data)->value));
        }
    }
}
