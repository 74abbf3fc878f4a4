// Undo for named selections and user tags: whether one exists, and its content.

#include "core/model/named_selection.h"

#include <string.h>

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/file_name.h"
#include "core/database/relation.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/relations.h"
#include "core/model/history/state.h"

using namespace history;

namespace
{

// Restores a named selection by swapping its content with what the scene holds. The state knows
// the selection only by its serial, and find() looks the node up anew each time, since an exchange
// deletes the node and builds another. read() copies the content out of the scene and make()
// builds a selection from such a copy. A selection that a command changes is saved with its
// content; one that came with the command is saved without, so that undo just deletes it.
class Selection : public State
{
  public:
    explicit Selection(const VN_NamedSelection &one) : serial(one.serial) {}
    void saveContent() { saved = read(); }

    bool isIdle() const override { return read() == saved; }

    bool isNew() const // a new selection is saved by saveNewSelection
    {
        const __VN_GrafNode *node = find();
        return node && isNewObject(node->data);
    }

    bool exchange(Changes &) override
    {
        // Read before the node goes, as read() finds nothing afterwards. For a new selection
        // `saved` is empty: undo deletes the node and keeps its content, redo finds no node, makes
        // it from that content and is left with an empty `saved` again.
        std::optional<Content> now = read();
        if (__VN_GrafNode *node = find())
            VN_graflistDeleteGrafnode(vn_currentGrafList(), node);
        if (saved)
            make(*saved);
        saved = std::move(now);
        return true;
    }

  private:
    struct Member {
        RelationEnd end;
        int relation;
        bool operator==(const Member &other) const
        {
            return relation == other.relation && end.isSame(other.end);
        }
    };
    struct Content {
        int type;
        std::string name;
        std::vector<Member> members;
        vn_FileName names{nullptr}; // of the element
        // The order of the members counts, the name doesn't: a step after which only the name
        // differs is idle.
        bool operator==(const Content &other) const { return type == other.type && members == other.members; }
    };

    __VN_GrafNode *find() const
    {
        for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
            if (node->type == VN_GRAF_SELECTION && node->data && vn_selectionOf(node)->serial == serial)
                return node;
        return nullptr;
    }

    std::optional<Content> read() const
    {
        const __VN_GrafNode *node = find();
        if (!node)
            return std::nullopt;
        VN_NamedSelection *selection = vn_selectionOf(node);
        Content content = {selection->type, selection->name, {}, vn_FileName(nullptr)};
        const __VN_Elem *elem = vn_elementOf(selection);
        if (elem)
            content.names = vn_FileName(elem->listNode);
        // A relation whose element can't be found is left out, so the copy holds only members that
        // were there.
        if (elem)
            for (const VN_ARelation &rel : vn_relations(elem->forward)) {
                if (const __VN_Elem *member = vn_elementAt(vn_currentDict(), rel))
                    content.members.push_back({{rel.chapter, rel.elem, member->data}, rel.id});
            }
        return content;
    }

    void make(const Content &content) const
    {
        __VN_GrafNode *node = vn_nselectionCreate(strdup(content.name.c_str()), VN_NselType(content.type));
        if (!node)
            return;
        VN_NamedSelection *selection = vn_selectionOf(node);
        // Without the old serial, find() would miss the new node at the next exchange, and so
        // would other steps that hold this selection.
        selection->serial = serial;
        const __VN_Elem *elem = vn_elementOf(selection);
        if (!elem)
            return;
        if (content.names.hasName(elem->listNode))
            content.names.giveBack(elem->listNode);
        // Members that can't be found now are skipped, so the selection may come back with fewer.
        for (const Member &member : content.members)
            if (const __VN_Elem *foundElem = member.end.find())
                VN_elemdictAddUnCompleteRelation(vn_currentDict(), &VN_RD, chapters::selections,
                                                 member.end.chapter, elem->index, foundElem->index,
                                                 member.relation);
    }

    int32_t serial;               // merged scenes may bring several selections of one name
    std::optional<Content> saved; // none: the selection didn't exist
};

} // namespace

void vn_nselectionSaveHistory(const VN_NamedSelection *selection)
{
    if (!selection->name || !records() || !commandIsOpen())
        return;
    auto state = std::make_unique<Selection>(*selection);
    state->saveContent();
    // Undo of a new selection has to remove it. Saved content would make it again instead.
    if (!state->isNew())
        save(std::move(state));
}

// For new selections, also those that a loaded scene brought
void history::saveNewSelection(__VN_GrafNode *node)
{
    // saveContent() is left out on purpose: an empty `saved` means that the selection didn't exist
    // before.
    if (const VN_NamedSelection *selection = vn_selectionOf(node); selection->name)
        save(std::make_unique<Selection>(*selection));
}
