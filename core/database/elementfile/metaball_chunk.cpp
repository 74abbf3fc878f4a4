/*
 * Stores metaballs, and the systems that group them, as records of numbered fields; ballField and
 * systemField serve both directions. Reading a system adds groups, members and pairs at the front
 * of linked lists, which are reversed at the end to restore the order of the file. Writing
 * validates the groups, then puts a 16-bit count before each list. This count must match the items
 * that follow, or a reader would lose its place.
 */
#include <stdlib.h>

#include <utility>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/deform/metaball.h"
#include "core/model/model.h"

// --- balls

template <class Io>
static bool ballField(Io &io, int code, VN_Metaball *ball)
{
    switch (code) {
    case 4:
        return stored<double>(io, ball->ratio);
    case 5:
        return stored<double>(io, ball->weight);
    case 6:
        return stored<double[3]>(io, ball->exponents);
    case 7:
        return stored<float[4][4]>(io, ball->matrix);
    }
    return false;
}

VN_Metaball *vn_metaballBinaryRead(RecordReader &in, __VN_Model *owner)
{
    VN_Metaball *ball = VN_metaballAllocate(owner);
    if (!ball)
        return nullptr;

    eachField(in, RECORD_METABALL, [&](int code) {
        if (code >= 1 && code <= 3) { // 4 bytes each in old files
            // The values are no longer used, but their bytes must be passed over, or the next
            // field would be read from the wrong position.
            in.skip(4);
            return true;
        }
        return ballField(in, code, ball);
    });
    return ball;
}

int vn_metaballBinaryWrite(RecordWriter &out, VN_Metaball *ball)
{
    eachField(out, RECORD_METABALL, [&](int code) { return ballField(out, code, ball); });
    return 1;
}

void vn_metaballBinaryWrite(FILE *file, VN_Metaball *ball)
{
    RecordWriter out{{file, VN_versionOutput}};
    vn_metaballBinaryWrite(out, ball);
}

// --- systems. The file has the names of groups, members and pairs. VN_metaSystemResolveGroupName replaces them by
// pointers when the whole hierarchy was read.

template <class Item>
static void putFirst(Item *&head, Item *item)
{
    // item->prev isn't set here, so it must already be null, as it is in memory from VN_calloc.
    item->next = head;
    if (head)
        head->prev = item;
    head = item;
}

// Reverses a list, since readers add each item at the front.
template <class Item>
static void reverse(Item *&head)
{
    // After the swap, prev holds the former next, so the loop still moves towards the old end. A,
    // B, C becomes C, B, A, with head on the item visited last; an empty list stays null.
    for (Item *item = head; item; item = item->prev) {
        std::swap(item->prev, item->next);
        head = item;
    }
}

template <class Io>
static bool systemField(Io &io, int code, VN_MetaSystem *system)
{
    switch (code) {
    case 1:
        return stored<float>(io, system->step);
    case 2:
        return stored<float>(io, system->fineStep);
    case 3:
        return stored<int16_t>(io, system->shown);
    }
    return false;
}

static void readMembers(RecordReader &in, metaGroup *group)
{
    const int count = in.next<int16_t>();
    for (int i = 0; i < count && !in.ended; ++i) {
        char *name = nullptr;
        storedText(in, name);
        // Names are read even without a group or memory, to keep the position in the file right. A
        // member takes over its name; otherwise the name is freed.
        auto *member = group ? static_cast<metaMember *>(VN_calloc(1, sizeof(metaMember))) : nullptr;
        if (!member) {
            free(name);
            continue;
        }
        member->modelName = name;
        member->valid = 1;
        putFirst(group->members, member);
    }
}

static bool readGroup(RecordReader &in, VN_MetaSystem *system)
{
    // Stays null until field 1 has delivered a name. Members that come without one are read and
    // dropped.
    metaGroup *group = nullptr;
    return eachField(in, RECORD_META_GROUP, [&](int code) {
        if (code == 1) {
            char *name = nullptr;
            storedText(in, name);
            if (name)
                VN_metaSystemAddGroup(system, name, &group);
            free(name);
        } else if (code == 2) {
            readMembers(in, group);
        } else {
            return false;
        }
        return true;
    });
}

static bool readPair(RecordReader &in, VN_MetaSystem *system)
{
    auto *pair = static_cast<metaUnblend *>(VN_calloc(1, sizeof(metaUnblend)));
    if (!pair)
        return false;
    // The pair joins the system before its names are read, so the system has it even if the record
    // breaks off. Names that weren't read stay null.
    putFirst(system->unblends, pair);
    return eachField(in, RECORD_META_BLEND, [&](int code) {
        return code == 1 && storedText(in, pair->nameA) && storedText(in, pair->nameB);
    });
}

static constexpr int groupsField = 4, pairsField = 5;

VN_MetaSystem *vn_metaSystemBinaryRead(RecordReader &in, __VN_Model *owner)
{
    VN_MetaSystem *system = VN_metaSystemAllocate();
    if (!system)
        return nullptr;
    system->owner = owner;

    eachField(in, RECORD_META_SYSTEM, [&](int code) {
        if (code != groupsField && code != pairsField)
            return systemField(in, code, system);

        const int count = in.next<int16_t>();
        // The first record that fails ends the list, and what was read before it is kept.
        for (int i = 0; i < count; ++i)
            if (!(code == groupsField ? readGroup(in, system) : readPair(in, system)))
                break;
        return true;
    });
    reverse(system->groups);
    reverse(system->unblends);
    for (metaGroup *group = system->groups; group; group = group->next)
        reverse(group->members);
    return system;
}

template <class Item, class Counts>
static int countItems(const Item *item, Counts counts)
{
    int count = 0;
    for (; item; item = item->next)
        count += counts(item) ? 1 : 0;
    return count;
}

static void writeGroup(RecordWriter &out, const metaGroup *group)
{
    // Used for the count and for the loop, so that both agree. A member just read has a model name
    // but no ball, so it is left out until its name has been resolved.
    const auto isSaved = [](const metaMember *member) { return member->valid && member->ball; };

    eachField(out, RECORD_META_GROUP, [&](int code) {
        if (code == 1) {
            storedText(out, group->name);
            return;
        }
        stored<int16_t>(out, countItems(group->members, isSaved));
        // The name comes from the ball's owner and not from modelName, so a model renamed since
        // reading is saved under its present name.
        for (const metaMember *member = group->members; member; member = member->next)
            if (isSaved(member))
                storedText(out, member->ball->owner->name);
    });
}

int vn_metaSystemBinaryWrite(RecordWriter &out, VN_MetaSystem *system)
{
    // Has to come before the counting, since it may change which members are valid.
    VN_metaSystemValidateGroups(system);

    const auto isAnyItem = [](const auto *) { return true; };
    eachField(out, RECORD_META_SYSTEM, [&](int code) {
        if (code == groupsField) {
            stored<int16_t>(out, countItems(system->groups, isAnyItem));
            for (const metaGroup *group = system->groups; group; group = group->next)
                writeGroup(out, group);
        } else if (code == pairsField) {
            stored<int16_t>(out, countItems(system->unblends, isAnyItem));
            for (const metaUnblend *pair = system->unblends; pair; pair = pair->next)
                eachField(out, RECORD_META_BLEND, [&](int) {
                    // A pair whose groups haven't been resolved has no pointers, and keeps the
                    // names from the file.
                    storedText(out, pair->a ? pair->a->name : pair->nameA);
                    storedText(out, pair->b ? pair->b->name : pair->nameB);
                });
        } else {
            systemField(out, code, system);
        }
    });
    return 1;
}

void vn_metaSystemBinaryWrite(FILE *file, VN_MetaSystem *system)
{
    RecordWriter out{{file, VN_versionOutput}};
    vn_metaSystemBinaryWrite(out, system);
}
