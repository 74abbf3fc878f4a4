// Names of elements and their objects.

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/model/history.h"
#include "core/model/history/made.h"
#include "core/model/history/state.h"
#include "core/system/text.h"

using namespace history;

namespace
{

std::string textOf(const char *text)
{
    return text ? text : "";
}

class Name : public State
{
  public:
    Name(const __VN_Elem *elem, int ofChapter)
        : chapter(ofChapter), index(elem->index), object(elem->data), prefix(textOf(elem->listNode->prefix)),
          name(textOf(elem->listNode->name))
    {
    }

    bool isIdle() const override
    {
        const __VN_Elem *elem = find();
        return !elem || (textOf(elem->listNode->prefix) == prefix && textOf(elem->listNode->name) == name);
    }

    bool exchange(Changes &changes) override
    {
        __VN_Elem *elem = find();
        if (!elem)
            return true;
        const std::string formerPrefix = textOf(elem->listNode->prefix),
                          former = textOf(elem->listNode->name);
        if (VN_elemdictChangeName(vn_currentDict(), chapter, elem, prefix.c_str(), name.c_str())) {
            vn_edAnimElemChangeName(elem, chapter, former.c_str(), prefix.c_str(), name.c_str());
            VN_edVantElemChangeName(elem, chapter, name.c_str());
            prefix = formerPrefix;
            name = former;
        }
        changes.values = true;
        return true;
    }

  private:
    __VN_Elem *find() const
    {
        __VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), chapter, index);
        return elem && elem->data == object && elem->listNode ? elem : nullptr;
    }

    int chapter, index;
    void *object;
    std::string prefix, name;
};

// A scene that gets another name hands it on to its elements, as what stands before theirs.
class AllNames : public State
{
  public:
    AllNames() : saved(present()) {}

    bool isIdle() const override
    {
        const std::vector<One> now = present();
        return std::equal(now.begin(), now.end(), saved.begin(), saved.end(), [](const One &a, const One &b) {
            return a.object == b.object && a.prefix == b.prefix && a.name == b.name;
        });
    }

    bool exchange(Changes &changes) override
    {
        std::vector<One> now = present();
        for (const One &each : saved)
            if (__VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), each.chapter, each.index);
                elem && elem->data == each.object && elem->listNode) {
                VN_strSet(&elem->listNode->prefix, each.prefix.c_str());
                VN_strSet(&elem->listNode->name, each.name.c_str());
                elem->listNode->fullName = VN_dbFormatFullName(elem->listNode);
                elem->isNew = each.isNew;
            }
        saved = std::move(now);
        changes.values = true;
        return true;
    }

  private:
    struct One {
        int chapter, index;
        void *object;
        std::string prefix, name;
        int isNew;
    };

    static std::vector<One> present()
    {
        std::vector<One> names;
        const VN_ElemDict *dict = vn_currentDict();
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
                if (const __VN_Elem *elem = dict->chapters[chapter].elems[i];
                    elem->deleteState == VN_ELEM_LIVE && elem->listNode)
                    names.push_back({chapter, i, elem->data, textOf(elem->listNode->prefix),
                                     textOf(elem->listNode->name), elem->isNew});
        return names;
    }

    std::vector<One> saved;
};

} // namespace

void vn_sceneSaveHistoryName()
{
    if (commandIsOpen() && records())
        save(std::make_unique<AllNames>());
}

void vn_elementSaveHistoryName(__VN_Elem *elem, int chapter)
{
    if (commandIsOpen() && records() && elem && elem->listNode && !isNoted(elem->data))
        save(std::make_unique<Name>(elem, chapter));
}
