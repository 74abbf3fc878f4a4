/*
 * Keeps copies of the animation files that vn_looseAnimFiles() reports for the scene, and brings
 * the scene back to such a set. A file is recognized by a digest of its name and contents, not by
 * its address or index. ofScene() takes the set and shares unchanged records with a former one.
 * removeOthers() deletes files whose digest isn't wanted, and addMissing() adds files whose digest
 * isn't present. Each added file gets its own copy of the record, so a kept set can be used
 * repeatedly.
 */
#include "core/model/history/loose_animations.h"

#include <stdlib.h>

#include <algorithm>
#include <map>
#include <string_view>

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/scenefile/load_elements.h"
#include "core/geometry/digest.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history/kept_curves.h"
#include "core/system/alloc.h"

using namespace history;

static std::vector<__VN_Elem *> looseFiles()
{
    return vn_looseAnimFiles(vn_currentDict());
}

// Calls visit(element of the record, index)
template <class Record, class Visit>
static void eachItem(Record &anim, const Visit &visit)
{
    for (int i = 0; i < anim.nbElems; ++i)
        for (int item = 0; item < anim.elems[i].nbItems; ++item)
            visit(anim.elems[i], item);
}

// Covers the name, the hierarchy and the items. The look of the icon, the prefix and `isNew` are
// left out, so ofScene() has to refresh them separately.
static uint64_t digestOfFile(const __VN_Elem *file)
{
    const VN_HierAnim &anim = *vn_animationOf(file);
    vn_Digest digest;
    const auto addText = [&](const char *text) {
        const std::string_view all = text ? text : "";
        // The length goes first, so that neighbouring texts can't run together: "ab", "c" and "a",
        // "bc" have the same letters but different digests.
        digest.add(all.size());
        digest.add(all.data(), all.size());
    };
    addText(file->listNode->name);
    digest.add(anim.chapid);
    for (int i = 0; i < anim.nbElems; ++i) {
        addText(anim.elems[i].name);
        digest.add(anim.elems[i].fth);
    }
    eachItem(anim, [&](const VN_HierAnimElem &elem, int item) {
        const void *data = elem.data[item];
        for (const int value : {elem.kind[item], elem.relid[item], elem.occid[item], elem.act[item]})
            digest.add(value);
        // Items of other kinds count only with the four numbers above, and copyOf() gives them no
        // data either.
        if (data && elem.kind[item] == VN_HIERITEM_CURVE)
            digest.add(digestOf(static_cast<const fcurve *>(data), /*sum=*/0));
        else if (data && elem.kind[item] == VN_HIERITEM_STATIC_VALUE)
            digest.add(data, sizeof(VN_HaStaticVal));
    });
    return digest.value();
}

// The caller owns the result. Null for missing data and for kinds other than curves and static
// values.
static void *copyOf(int kind, const void *data)
{
    if (data && kind == VN_HIERITEM_CURVE)
        return CurveCopy(static_cast<const fcurve *>(data)).release(nullptr);
    auto *value = data && kind == VN_HIERITEM_STATIC_VALUE
                      ? static_cast<VN_HaStaticVal *>(VN_malloc(sizeof(VN_HaStaticVal)))
                      : nullptr;
    if (value)
        *value = *static_cast<const VN_HaStaticVal *>(data);
    return value;
}

static VN_HierAnim *copyOf(const VN_HierAnim &anim)
{
    VN_HierAnim *copy = VN_hieranimAllocate(anim.chapid);
    for (int i = 0; copy && i < anim.nbElems; ++i) {
        const VN_HierAnimElem &elem = anim.elems[i];
        VN_hieranimAddElem(copy, elem.name, elem.fth);
        // The index `i` also fits the copy, because its elements are added in the same order as in
        // the source.
        for (int item = 0; item < elem.nbItems; ++item)
            VN_hieranimAddItem(copy, i, elem.kind[item], elem.relid[item], elem.occid[item], elem.act[item],
                               copyOf(elem.kind[item], elem.data[item]));
    }
    return copy;
}

// Accepts null, which add() passes when no copy could be made. The curves go first, while the
// arrays that lead to them still exist.
static void disposeCopy(VN_HierAnim *anim)
{
    if (!anim)
        return;
    eachItem(*anim, [](VN_HierAnimElem &elem, int item) {
        auto *curve = elem.kind[item] == VN_HIERITEM_CURVE ? static_cast<fcurve *>(elem.data[item]) : nullptr;
        VN_fcurveDispose(&curve);
    });
    VN_hieranimDispose(anim);
    free(anim);
}

LooseAnimations::File::File(const __VN_Elem *elem)
    : digest(digestOfFile(elem)), names(elem->listNode), isNew(elem->isNew),
      record(copyOf(*vn_animationOf(elem)), disposeCopy)
{
    copyLook(elem->grafNode);
}

void LooseAnimations::File::copyLook(const __VN_GrafNode *icon)
{
    // A file without an icon gets colour 0 and counts as visible.
    colour = icon ? icon->colour : 0;
    display = icon ? icon->display : int(VN_SHOW_VISIBLE);
}

std::shared_ptr<const LooseAnimations> LooseAnimations::ofScene(const LooseAnimations *former)
{
    const std::vector<__VN_Elem *> files = looseFiles();
    if (files.empty())
        return nullptr;
    auto kept = std::make_shared<LooseAnimations>();
    for (const __VN_Elem *file : files) {
        const size_t index = kept->files.size();
        // Compares by position, so a file that has moved up in the list is copied anew even if it
        // is unchanged. A shared entry avoids copying the keys again.
        const bool isSame =
            former && index < former->files.size() && former->files[index].digest == digestOfFile(file);
        kept->files.push_back(isSame ? former->files[index] : File(file));
        kept->files.back().names = vn_FileName(file->listNode); // a save may have changed the version
        kept->files.back().isNew = file->isNew;
        kept->files.back().copyLook(file->grafNode);
    }
    return kept;
}

// The order of the files counts. Differences in `display`, `isNew` or the prefix alone don't make
// two sets unequal.
bool LooseAnimations::operator==(const LooseAnimations &other) const
{
    return std::ranges::equal(files, other.files, [](const File &a, const File &b) {
        return a.digest == b.digest && a.colour == b.colour;
    });
}

bool LooseAnimations::has(const LooseAnimations *animations, uint64_t digest)
{
    return animations &&
           std::ranges::find(animations->files, digest, &File::digest) != animations->files.end();
}

void LooseAnimations::removeOthers(const LooseAnimations *wanted)
{
    VN_GrafList *list = vn_currentGrafList();
    // Works on the list that looseFiles() returned before the first deletion, and deletes a file
    // through its icon in the graph list.
    for (const __VN_Elem *file : looseFiles())
        if (!has(wanted, digestOfFile(file)))
            VN_graflistDeleteGrafnode(list, VN_findGlData(list, file->data.object, VN_GRAF_ANIMATION));
}

void LooseAnimations::File::add() const
{
    VN_ElemDict *dict = vn_currentDict();
    // The scene takes over this copy, and `record` stays with the kept set for the next time.
    VN_HierAnim *anim = record ? copyOf(*record) : nullptr;
    VN_DbListNode *node = anim ? vn_dbListNodeNamed(names.prefix.c_str(), names.name.c_str()) : nullptr;
    // A failure in an earlier step leads to index -1 here, so the steps share the one test of
    // `elem` below.
    const int index = node ? VN_elemdictAddElem(dict, chapters::animation, node, anim) : -1;
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::animation, index);
    if (!elem)
        return disposeCopy(anim);

    // The node was made from prefix and name only; the rest of the kept file name is given back
    // here.
    names.giveBack(elem->listNode);
    elem->isNew = isNew;
    vn_expandAnimation(dict, index);
    elem->grafNode = VN_graflistAddData(vn_currentGrafList(), anim, VN_GRAF_ANIMATION, VN_ADD_UNSELECTED);
    if (elem->grafNode) {
        elem->grafNode->colour = colour;
        elem->grafNode->display = display;
    }
    vn_elemlistHierChanged(&dict->chapters[chapters::animation]);
}

void LooseAnimations::addMissing(const LooseAnimations *wanted)
{
    // Taken once before files are added. If several present files have the same digest, emplace()
    // keeps the first, and only its icon gets the kept colour.
    std::map<uint64_t, __VN_GrafNode *> present;
    for (const __VN_Elem *file : looseFiles())
        present.emplace(digestOfFile(file), file->grafNode);
    for (size_t i = 0; wanted && i < wanted->files.size(); ++i) {
        const File &file = wanted->files[i];
        // A present file has the wanted contents already, so only the colour, which the digest
        // lacks, is set. Without an icon there is nothing to do.
        if (const auto entry = present.find(file.digest); entry == present.end())
            file.add();
        else if (entry->second)
            entry->second->colour = file.colour;
    }
}
