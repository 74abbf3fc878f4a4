// Names of elements and their objects.

#include <string>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/model/history.h"
#include "core/model/history/made.h"
#include "core/model/history/state.h"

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

} // namespace

void vn_elementSaveHistoryName(__VN_Elem *elem, int chapter)
{
    if (commandIsOpen() && records() && elem && elem->listNode && !isNoted(elem->data))
        save(std::make_unique<Name>(elem, chapter));
}
