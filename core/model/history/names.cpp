// Undo for the names of elements and their objects.

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/relations.h"
#include "core/model/history/state.h"
#include "core/system/text.h"

using namespace history;

namespace
{

// Puts names back by exchanging copies: a state writes the names it holds into the scene and keeps
// those it found there for the next exchange. ElementName is such a copy, with what is needed to
// find its element again, and restoreNames() writes a list of them back. Name does this for one
// element and its animation, and goes through the dictionary's own renaming first; AllNames does
// it for the live elements of all chapters, with restoreNames() alone. Null texts are copied as
// empty ones, so the copies can be compared and written back without further checks.
std::string textOf(const char *text)
{
    return text ? text : "";
}

struct ElementName {
    ElementName(int ofChapter, const __VN_Elem *elem)
        : chapter(ofChapter), index(elem->index), object(elem->data), prefix(textOf(elem->listNode->prefix)),
          name(textOf(elem->listNode->name)), precision(textOf(elem->listNode->prec)),
          version(textOf(elem->listNode->vers)), minorVersion(elem->minorVersion), isNew(elem->isNew)
    {
    }

    // The index may belong to another element by now, so the data must be the same object too.
    // Null tells callers to leave this name alone.
    __VN_Elem *find() const
    {
        __VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), chapter, index);
        return elem && elem->data == object && elem->listNode ? elem : nullptr;
    }

    // Precision, version and isNew aren't compared: a step that changed nothing else is idle.
    bool isSame(const ElementName &other) const
    {
        return object == other.object && prefix == other.prefix && name == other.name &&
               minorVersion == other.minorVersion;
    }

    int chapter, index;
    void *object;
    std::string prefix, name, precision, version;
    int minorVersion, isNew;
};

// The element may have been saved under the other name, so the file of the wanted name may be out of date: forgets that
// it was saved. New elements are written anyway.
void forgetFile(const ElementName &wanted, const __VN_Elem *elem)
{
    // Without a digest there is nothing to forget. Copying from an empty one is what drops the
    // element's entry.
    std::optional<vn_SceneDigest> &saved = vn_savedState(vn_currentDict()).digest;
    if (saved && elem->isNew != VN_ELEM_MADE && wanted.isNew != VN_ELEM_MADE)
        saved->copyElement({}, wanted.chapter, elem);
}

void restoreNames(const std::vector<ElementName> &names)
{
    for (const ElementName &each : names)
        if (__VN_Elem *elem = each.find()) {
            // A copy, because the calls below overwrite the texts that are still compared further
            // down.
            const ElementName now(each.chapter, elem);
            if (now.name != each.name) // a save may have added a number
                VN_edVantElemChangeName(elem, each.chapter, each.name.c_str());
            const bool hasOtherFile = now.prefix != each.prefix || now.name != each.name;
            if (hasOtherFile)
                forgetFile(each, elem);
            VN_strSet(&elem->listNode->prefix, each.prefix.c_str());
            VN_strSet(&elem->listNode->name, each.name.c_str());
            VN_strSet(&elem->listNode->prec, each.precision.c_str());
            // An element that kept its name and minor version also keeps its present version. If A
            // at version 3 became B and B was then saved as version 1, undo sets A and 3 again.
            if (hasOtherFile || elem->minorVersion != each.minorVersion) // each name has its own versions
                VN_strSet(&elem->listNode->vers, each.version.c_str());
            elem->minorVersion = each.minorVersion;
            // Comes after the four texts, since the full name is formatted from the list node that
            // holds them.
            elem->listNode->fullName = VN_dbFormatFullName(elem->listNode);
            elem->isNew = each.isNew;
        }
}

class Name : public State
{
  public:
    Name(const __VN_Elem *elem, int chapter)
        : element(chapter, elem->index, elem->data), saved(chapter, elem), animation(animationOf(saved))
    {
    }

    bool isIdle() const override
    {
        // An element that is gone counts as idle, as there is no name to put back.
        const __VN_Elem *elem = saved.find();
        return !elem || ElementName(saved.chapter, elem).isSame(saved);
    }

    bool exchange(Changes &) override
    {
        __VN_Elem *elem = element.find();
        if (!elem || !elem->listNode)
            return true;
        // From here on `saved` must point to the element as it is now: animationOf() and
        // restoreNames() look it up by index and object and would skip it otherwise.
        saved.index = elem->index; // undoing a deletion makes some objects anew
        saved.object = elem->data;
        const ElementName former(saved.chapter, elem);
        // Collected before the renaming, which changes the animation's names as well.
        std::vector<ElementName> formerAnimation = animationOf(saved);
        // If the dictionary refuses the name, the scene keeps its names and the state keeps its
        // copies.
        if (VN_elemdictChangeName(vn_currentDict(), saved.chapter, elem, saved.prefix.c_str(),
                                  saved.name.c_str())) {
            vn_edAnimElemChangeName(elem, saved.chapter, former.name.c_str(), saved.prefix.c_str(),
                                    saved.name.c_str());
            VN_edVantElemChangeName(elem, saved.chapter, saved.name.c_str());
            // The exact texts are written last, over whatever names the calls above have given,
            // including versions and the numbers of animation names.
            restoreNames({saved});
            restoreNames(animation);
            // After a renaming from A to B `saved` holds A; undo writes A and keeps B, redo writes
            // B and keeps A.
            saved = former;
            animation = std::move(formerAnimation);
        }
        return true;
    }

  private:
    // The element's animation file and curves. They have the name of the element, with a number if that is taken; those
    // of a spot light have the name of its interest.
    static std::vector<ElementName> animationOf(const ElementName &owner)
    {
        __VN_Elem *elem = owner.find();
        if (elem && owner.chapter == chapters::lights)
            elem = vn_elementOf(vn_lightOf(elem));
        const __VN_Elem *file =
            elem ? vn_edFindOrAddAnimFile(elem, owner.chapter, /*onlyIfAnimated=*/1) : nullptr;

        std::vector<ElementName> names;
        const VN_ElemList *list = file ? vn_elemdictChapter(vn_currentDict(), chapters::animation) : nullptr;
        // With the file at index 7, this takes the file itself and the elements whose hierRoot is
        // 7.
        for (const __VN_Elem *each : vn_liveElements(list))
            if (each->listNode && (each == file || each->hierRoot == file->index))
                names.emplace_back(chapters::animation, each);
        return names;
    }

    RelationEnd element;
    // Must stay declared before `animation`, which the constructor fills from it.
    ElementName saved;
    std::vector<ElementName> animation;
};

// The names of all elements, since renaming a scene changes the prefix of its elements.
class AllNames : public State
{
  public:
    AllNames() : saved(present()) {}

    bool isIdle() const override
    {
        const std::vector<ElementName> now = present();
        // Lists of different length are unequal too, so the step isn't idle if an element came or
        // went.
        return std::equal(now.begin(), now.end(), saved.begin(), saved.end(),
                          [](const ElementName &a, const ElementName &b) { return a.isSame(b); });
    }

    bool exchange(Changes &) override
    {
        std::vector<ElementName> now = present();
        // Elements that are gone are skipped, and those that came since aren't in `saved` and keep
        // their names.
        restoreNames(saved);
        saved = std::move(now);
        return true;
    }

  private:
    // Goes by chapter and then by the order of its elements; isIdle() relies on this, since it
    // compares the lists place by place.
    static std::vector<ElementName> present()
    {
        std::vector<ElementName> names;
        const VN_ElemDict *dict = vn_currentDict();
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
                if (elem->listNode)
                    names.emplace_back(chapter, elem);
        return names;
    }

    std::vector<ElementName> saved;
};

} // namespace

void vn_sceneSaveHistoryName()
{
    if (commandIsOpen() && records())
        save(std::make_unique<AllNames>());
}

void vn_elementSaveHistoryName(__VN_Elem *elem, int chapter)
{
    // Undo takes a new object away as a whole, so its former name isn't needed.
    if (commandIsOpen() && records() && elem && elem->listNode && !isNewObject(elem->data))
        save(std::make_unique<Name>(elem, chapter));
}
