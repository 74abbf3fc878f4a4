// The list of icons, their arrangement, and their functions by kind

#include <stdlib.h>

#include <algorithm>

#include "core/system/alloc.h"
#include "editor/ui/icon/environment.h"

// ---- The list: the first icon is on top

static void unlink(__VN_Icon *icon, __VN_IconEnv *env)
{
    (icon->prev ? icon->prev->next : env->head) = icon->next;
    (icon->next ? icon->next->prev : env->tail) = icon->prev;
}

void vn_iconAddToEnvTail(__VN_Icon *icon, __VN_IconEnv *env)
{
    if (!icon || !env)
        return;
    icon->env = env;
    // Both links are overwritten, so an icon that was just unlinked, as in iconPush, can come in
    // with its old ones.
    icon->next = nullptr;
    // In an empty list the tail is null; then the icon gets no predecessor and becomes the head as
    // well.
    icon->prev = env->tail;
    (env->tail ? env->tail->next : env->head) = icon;
    env->tail = icon;
}

void vn_iconToHead(__VN_Icon *icon, __VN_IconEnv *env)
{
    // Needed for more than speed: unlinking the only icon would leave the head null, and it is
    // dereferenced below. Past this test at least one other icon remains. The icon must already be
    // in this list.
    if (icon == env->head)
        return;
    unlink(icon, env);
    icon->prev = nullptr;
    icon->next = env->head;
    env->head->prev = icon;
    env->head = icon;
}

void iconPush(__VN_Icon *icon, __VN_IconEnv *env)
{
    if (icon == env->tail)
        return;
    unlink(icon, env);
    vn_iconAddToEnvTail(icon, env);
}

void vn_iconEnvFreeIcons(__VN_IconEnv *env)
{
    for (__VN_Icon *icon = env->head; icon;) {
        // Read before the icon is freed, since the link is gone afterwards.
        __VN_Icon *next = icon->next;
        icon->freeData(icon);
        free(icon);
        icon = next;
    }
    // Leaves a valid empty list, so that new icons can be added.
    env->head = env->tail = nullptr;
}

// Only the inside of the picture counts, not its frame.
__VN_Icon *vn_iconFindAt(__VN_Icon *head, float x, float y)
{
    const auto isHit = [=](const __VN_Icon *icon) {
        return x > float(icon->x) && x < float(icon->x + icon->width) && y > float(icon->y) &&
               y < float(icon->y + icon->height);
    };
    // Starts at the head, so where icons overlap, the one drawn on top is found.
    while (head && !isHit(head))
        head = head->next;
    return head;
}

void vn_iconListBox(__VN_Icon *head, VN_Box *box)
{
    *box = {};
    for (__VN_Icon *icon = head; icon; icon = icon->next) {
        // The extent includes the texts, so the window with the icons' font must be current.
        const VN_Irect extent = icon->extent(icon);
        const VN_Box iconBox = {float(icon->x + extent.xmin), float(icon->y + extent.ymin), 0,
                                float(icon->x + extent.xmax), float(icon->y + extent.ymax), 0};
        // The first icon sets the box. Otherwise the zeros would count as a point, and the box
        // would always reach to the origin. For an empty list the zeros remain.
        if (icon == head)
            *box = iconBox;
        box->xmin = std::min(box->xmin, iconBox.xmin);
        box->ymin = std::min(box->ymin, iconBox.ymin);
        box->xmax = std::max(box->xmax, iconBox.xmax);
        box->ymax = std::max(box->ymax, iconBox.ymax);
    }
}

// ---- In rows, from the top

static constexpr int GAP = 10, WIDEST = 100; // a row ends where an icon of this width might not fit

void vn_iconEnvInitTidy(__VN_IconEnv *env)
{
    env->scroll = {0, 0};
    env->tidyX = GAP;
    env->tidyRowDepth = 0;
    // With 400 visible, this is 10 + 400 - 100 = 310: an icon of 90 that starts there just fits.
    // The size comes from the last layout.
    env->tidyRight = GAP + int(env->visibleSize.x) - WIDEST;
    env->tidyTop = int(env->visibleSize.y);
}

static void beginRow(__VN_IconEnv *env)
{
    // Heights grow upwards, so the next row lies lower by the tallest icon of this row and a gap.
    env->tidyTop -= env->tidyRowDepth + GAP;
    env->tidyRowDepth = 0;
    env->tidyX = GAP;
}

// An icon whose name would be cut off begins a new row.
void vn_iconEnvTidyIcon(__VN_IconEnv *env, __VN_Icon *icon)
{
    const vn_OnIconWindow measuring(env);
    const VN_Irect extent = icon->extent(icon);
    // The first icon of a row is placed even if it is too wide, since a new row would give it no
    // more space.
    if (env->tidyX > GAP && float(env->tidyX + extent.xmax - extent.xmin) > env->visibleSize.x)
        beginRow(env);
    env->tidyRowDepth = std::max(env->tidyRowDepth, extent.ymax - extent.ymin);
    // Places the left end of the whole extent, not of the picture, at tidyX. With an extent from
    // -15 to 65 and tidyX at 10, x is 25, the icon covers 10 to 90, and the next one starts at
    // 100.
    icon->x = env->tidyX - extent.xmin;
    // Aligns the upper ends of the names in a row, whatever the heights of the pictures.
    icon->y = env->tidyTop - extent.ymax - GAP;
    env->tidyX = icon->x + extent.xmax + GAP;
    if (env->tidyX > env->tidyRight)
        beginRow(env);
}

void iconEnvTidy(__VN_IconEnv *env)
{
    if (!env)
        return;
    vn_iconEnvInitTidy(env);
    for (__VN_Icon *icon = env->head; icon; icon = icon->next)
        vn_iconEnvTidyIcon(env, icon);
    VN_iconEnvDraw(env);
}

// ---- By kind

void VN_iconFnTabAddEntry(VN_IconFnTable *table, VN_IconActionFunc action, VN_IconValueFunc value, int kind)
{
    // Each array is stored as soon as it has grown, so the table's pointers stay valid even if a
    // later array fails. The count rises only when all three have the entry; until then the extra
    // places are ignored.
    const auto add = [count = size_t(table->count)](auto **array, auto entry) {
        void *grown = VN_realloc(*array, (count + 1) * sizeof(entry));
        if (!grown)
            return false;
        *array = static_cast<decltype(entry) *>(grown);
        (*array)[count] = entry;
        return true;
    };
    if (add(&table->actions, action) && add(&table->values, value) && add(&table->kinds, VN_Icontag(kind)))
        ++table->count;
}

static int indexOf(const VN_IconFnTable *table, int kind)
{
    const int count = table ? table->count : 0;
    // Gives the count if the kind isn't found, and 0 for a null or empty table; callers take both
    // as no entry. If a kind was added twice, the first entry is used.
    return count ? int(std::find(table->kinds, table->kinds + count, kind) - table->kinds) : 0;
}

VN_IconActionFunc vn_iconFnTabGetAction(const VN_IconFnTable *table, int kind)
{
    const int index = indexOf(table, kind);
    return table && index < table->count ? table->actions[index] : nullptr;
}

VN_IconValueFunc vn_iconFnTabGetValue(const VN_IconFnTable *table, int kind)
{
    const int index = indexOf(table, kind);
    return table && index < table->count ? table->values[index] : nullptr;
}

void iconFnTabFree(VN_IconFnTable *table)
{
    if (!table)
        return;
    free(table->actions);
    free(table->values);
    free(table->kinds);
    free(table);
}
