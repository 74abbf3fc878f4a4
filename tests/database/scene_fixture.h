/*
 * Gives tests a scene dictionary and relation rules of their own, and swaps the process-wide
 * dictionaries for empty ones while a test runs. SetUp fills in the chapters first, because the
 * helpers look up chapter indices through VN_cid. Elements are then added and reached by the index
 * that add returns, and relation types go into the local rules, not into VN_RD. TearDown disposes
 * of everything and puts the former dictionaries back.
 */
#pragma once

#include <gtest/gtest.h>
#include <string.h>

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"

// An empty scene dictionary with its chapters, and a few relation types for tests. The relations and attributes of the
// process are set aside meanwhile.
class SceneTest : public testing::Test
{
  protected:
    void SetUp() override
    {
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &VN_cid, /*isScene=*/1);
        VN_reldictInit(&rules);

        VN_reldictInit(&VN_RD);
        VN_attdictInit(&VN_ATD);
        VN_enmdictInit(&VN_EVD);
    }

    void TearDown() override
    {
        VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0);
        VN_reldictDispose(&rules);

        VN_reldictDispose(&VN_RD);
        VN_attdictDispose(&VN_ATD);
        VN_enmdictDispose(&VN_EVD);
        // Restored after the disposal above, which must hit the dictionaries of the test and not
        // those of the process.
        VN_RD = formerRelations;
        VN_ATD = formerAttributes;
        VN_EVD = formerEnumerations;
    }

    static int chapter(VN_ChapKind kind) { return VN_cid.id[kind]; }

    // Returns the index of the new element in its chapter, which elem and free take. The strings
    // are copied to the heap because the node keeps them beyond this call, and the full name is
    // formatted last because it is built from the node's other fields.
    int add(VN_ChapKind kind, const char *name, void *data = nullptr, const char *prefix = nullptr)
    {
        VN_DbListNode *node = VN_dbListNodeAllocate();
        node->name = strdup(name);
        node->prefix = prefix ? strdup(prefix) : nullptr;
        node->fullName = VN_dbFormatFullName(node);
        return VN_elemdictAddElem(&dict, chapter(kind), node, data, nullptr, 0, -1);
    }

    int addModel(const char *name, void *data = nullptr) { return add(VN_CHAP_MODELS, name, data); }

    __VN_Elem *elem(VN_ChapKind kind, int index) { return dict.chapters[chapter(kind)].elems[index]; }
    __VN_Elem *model(int index) { return elem(VN_CHAP_MODELS, index); }

    // Adds a relation type from models to models, in group `group` at both ends.
    void addRule(int id, int rank, int fanout, int group = VN_RELGR_TRANSFO)
    {
        const int models = chapter(VN_CHAP_MODELS);
        addRule(id, models, models, group, group, rank, fanout);
    }

    void addRule(int id, int srcChapter, int dstChapter, int srcGroup, int dstGroup, int rank, int fanout)
    {
        char name[] = "type";
        VN_reldictAddRelation(&rules, name, id, srcChapter, dstChapter, srcGroup, dstGroup, rank, fanout, 0,
                              0, 0, 1, nullptr, 0);
    }

    // Inside this class the unqualified name free means this method and hides the C library's
    // function.
    void free(VN_ChapKind kind, int index)
    {
        VN_elemdictSetDeleteElem(&dict, chapter(kind), elem(kind, index), index, -1, /*keepIfShared=*/0,
                                 /*freeSlot=*/1);
    }

    VN_ElemDict dict;
    VN_RelDict rules;

  private:
    // These copies are made when the test object is constructed, before SetUp clears the globals.
    // They are plain struct copies, so what they point to must stay untouched during the test.
    const VN_RelDict formerRelations = VN_RD;
    const VN_AttributeDict formerAttributes = VN_ATD;
    const VN_EnumValDict formerEnumerations = VN_EVD;
};
