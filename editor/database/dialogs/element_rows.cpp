// Lists elements and files as rows of text.

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <time.h>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir/manager.h"
#include "core/database/elemdict.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/database/saved_state.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/rows.h"
#include "editor/ui/dialog/draw.h"

using std::string;

// This is octal 0400, the owner's read bit in a file mode.
static constexpr int OWNER_READS = 0x100;
static constexpr int LINE = 57; // characters of a row

// Turns null into an empty text, so that optional fields can be compared and joined without
// further tests.
static string textOf(const char *text)
{
    return text ? text : "";
}

// ---- Marks before a row

static void setMarkColour(const __VN_Textnode *entries, int index, bool isInside)
{
    // The comparison works as an exclusive or: a mark is light on a selected row and dark on
    // others, and its inside is the reverse. Without entries the current colour stays.
    if (entries)
        vn_dialogColour((entries[index].selected != 0) != isInside ? VN_dialogLight : VN_dialogDark);
}

// Fills a small box left of the text at x. The entries may be null, in which case the caller
// chooses the colour.
void vn_dbDrawDirty(__VN_Textnode *entries, int index, int x, int y)
{
    setMarkColour(entries, index, /*isInside=*/false);
    VN_sboxfi(x - 10, y, x - 3, y + 9);
}

// Unlike vn_dbDrawDirty this reads the entry at once, so the entries must not be null. Whether the
// mark appears is decided at each drawing.
static void drawDone(__VN_Textnode *entries, int index, int x, int y)
{
    if (entries[index].isDone)
        vn_dbDrawDirty(entries, index, x, y);
}

// Draws a padlock: shackle, body and keyhole.
void vn_dbDrawLock(__VN_Textnode *entries, int index, int x, int y)
{
    const int left = x - 14;
    setMarkColour(entries, index, /*isInside=*/false);
    VN_sboxfi(left + 2, y + 8, left + 2, y + 10);
    VN_sboxfi(left + 7, y + 8, left + 7, y + 10);
    VN_sboxfi(left + 2, y + 10, left + 7, y + 10);
    VN_sboxfi(left, y + 2, left + 10, y + 8);
    // The keyhole takes the opposite colour and comes after the body, which would otherwise cover
    // it.
    setMarkColour(entries, index, /*isInside=*/true);
    VN_sboxfi(left + 4, y + 3, left + 5, y + 5);
}

bool vn_dbIsPictureChapter(int chapter)
{
    return chapter == chapters::pictures || chapter == chapters::renderPictures;
}

// Pictures have settings of their own, except in a scene's dictionary, where they share the common
// ones.
VN_ListSettings *vn_dbListSettings(VN_ElemDict *dict, int chapter)
{
    return !dict->isSceneDictionary && vn_dbIsPictureChapter(chapter) ? &dict->pictureLists : &dict->list;
}

// Replaces the list. The new one is built from the texts alone, then the other properties are
// copied by position, as entry i belongs to row i.
void vn_dbSetRows(VN_Textlist **list, const std::vector<VN_DbRowText> &rows)
{
    std::vector<string> texts;
    for (const VN_DbRowText &row : rows)
        texts.push_back(row.text);
    VN_textListDispose(list);
    *list = vn_textListOf(texts);
    for (size_t i = 0; i < rows.size(); ++i) {
        __VN_Textnode &entry = (*list)->entries[i];
        entry.selected = rows[i].isSelected;
        entry.kind = rows[i].isGreyed;
        entry.value = rows[i].value;
        entry.drawMark = rows[i].drawMark;
    }
}

// ---- Sequences and versions

// Returns the name of a picture without ".pic": "car.12" for "car.12.pic".
static string pictureName(const __VN_Elem *elem)
{
    string name = textOf(elem->listNode->fullName);
    if (name.ends_with(".pic"))
        name.resize(name.size() - 4);
    return name;
}

// A missing folder and an empty one count as the same, so elements at the top match a list without
// a current folder.
static bool isInFolder(const VN_ElemList *list, const __VN_Elem *elem)
{
    return textOf(elem->listNode->subdir) == textOf(list->outsideDir);
}

// Visits in sorted order if the list has one, otherwise as stored. Deleted elements and those
// without a node are left out, so visitors may use listNode unchecked. The order must not be
// changed during the visit.
template <class Visit>
static void forEachLive(const VN_ElemList *list, Visit visit)
{
    for (int i = 0; i < list->nbElems; ++i) {
        __VN_Elem *elem = list->elems[list->order ? list->order[i] : i];
        if (elem->deleteState == VN_ELEM_LIVE && elem->listNode)
            visit(elem);
    }
}

// Clears what an earlier folding or version filter left behind. Those steps mostly hide rows, so
// without this a row once hidden would stay hidden.
static void showAll(const VN_ElemList *list)
{
    forEachLive(list, [](__VN_Elem *elem) {
        elem->listNode->shown = 1;
        elem->nextInSequence = elem->seqGap = elem->firstFrame = elem->lastFrame = 0;
    });
}

void vn_dbFoldSequences(VN_ElemDict *dict, VN_ElemList *list, int chapter)
{
    const bool isDirectory = list->kind == VN_STORED_OUTSIDE;
    showAll(list);
    // Links follow the order of the visit, so the list is sorted by sequence first. This replaces
    // any earlier order, and the caller must sort again for display.
    VN_elemlistSortChapterElements(list, chapter, VN_ELM_SEQUENCE, /*ascending=*/1, /*hierarchical=*/0);
    struct Sequence {
        __VN_Elem *first = nullptr, *last = nullptr;
    };
    // The suffix is part of the key, so files of different types don't merge under one name.
    std::map<std::pair<string, string>, Sequence> sequences; // by name and suffix
    forEachLive(list, [&](__VN_Elem *elem) {
        const string name = pictureName(elem), sequenceName = vn_dbSequenceOf(name);
        if (sequenceName.empty() ||
            (isDirectory ? !vn_dbNameIsPicture(elem->listNode->fullName) : !isInFolder(list, elem)))
            return;
        const int frame = VN_strGetSeqNum(name.c_str());
        // Set before the test for grouping, so single frames have their number even when sequences
        // aren't folded.
        elem->firstFrame = elem->lastFrame = frame;
        if (!vn_dbListSettings(dict, chapter)->listGroupSequences)
            return;
        // Both names refer into the map, so the assignments below last until the next picture of
        // the sequence.
        auto &[first, last] = sequences[{sequenceName, textOf(elem->extension)}];
        if (!first) {
            first = last = elem;
            return;
        }
        // One is added to the index so that 0, set by showAll, can mean that nothing follows.
        last->nextInSequence = elem->index + 1;
        last = elem;
        elem->listNode->shown = 0;
        // Only the lowest and highest numbers are kept: frames 1, 2 and 5 give the range 1 to 5.
        first->firstFrame = std::min(first->firstFrame, frame);
        first->lastFrame = std::max(first->lastFrame, frame);
    });
}

// Hides all but the highest version of each element. Versions compare as numbers, so 10 is above
// 9, and a missing one counts as 0. For 2, 10 and 3 in turn, 10 replaces and hides 2, then 3 is
// hidden.
static void showLastVersions(const VN_ElemList *list)
{
    std::map<string, __VN_Elem *> latest;
    const auto version = [](const __VN_Elem *elem) {
        return strtol(textOf(elem->listNode->vers).c_str(), nullptr, 10);
    };
    forEachLive(list, [&](__VN_Elem *elem) {
        const VN_DbListNode *node = elem->listNode;
        // The line breaks keep the parts apart, so that "ab" with "c" and "a" with "bc" give
        // different keys.
        __VN_Elem *&best = latest[textOf(node->subdir) + "\n" + textOf(node->prefix) + "\n" +
                                  textOf(node->name) + "\n" + textOf(elem->extension)];
        // Picks the one to hide. It is null for the first of its kind, and with equal versions the
        // one visited earlier stays.
        __VN_Elem *older = best && version(best) >= version(elem) ? elem : best;
        if (older)
            older->listNode->shown = 0;
        if (older != elem)
            best = elem;
    });
}

// ---- The text of a row

// Cuts the text to `limit` characters and pads it to `width`; width below 0: right-aligned
static string column(const string &text, int width, int limit)
{
    // A limit above the width lets a long text push the rest to the right instead of losing its
    // end. Width 8 and limit 10 keep nine characters whole.
    const string cut = text.substr(0, size_t(limit)),
                 blanks(size_t(std::max(0, abs(width) - int(cut.size()))), ' ');
    return width < 0 ? blanks + cut : cut + blanks;
}
// The result has exactly this width. It must not be negative, since it serves as the limit too.
static string column(const string &text, int width)
{
    return column(text, width, width);
}

// Gives the date or the size. Any other setting yields an empty text, which the caller pads to a
// blank column.
static string information(const VN_DbListNode *node, int wanted)
{
    char text[64] = "";
    const time_t seconds = node->time;
    if (tm local; wanted == VN_LIST_DATE && localtime_r(&seconds, &local))
        strftime(text, sizeof text, "%y/%m/%d %H:%M", &local);
    if (wanted == VN_LIST_SIZE)
        snprintf(text, sizeof text, "%g K", double(node->size) * 0.001);
    return text;
}

// Gives "[12]" for the single picture car.12 and "[1-24]" for a folded sequence. Equal frames may
// both be 0 when nothing set them, so the number then comes from the name.
static string framesText(const __VN_Elem *elem)
{
    const int frame = VN_strGetSeqNum(pictureName(elem).c_str());
    if (frame < 0)
        return "";
    if (elem->firstFrame == elem->lastFrame)
        return "[" + std::to_string(frame) + "]";
    return "[" + std::to_string(elem->firstFrame) + "-" + std::to_string(elem->lastFrame) + "]";
}

static string fileLine(const VN_ListSettings &settings, const VN_DbListNode *node, const string &shownFrames)
{
    const string name = textOf(node->fullName);
    // Shorter layouts have no column for frames. A range, recognized by its hyphen, still follows
    // the name, but a single number is left out, as the name contains it.
    if (settings.listLayout != VN_LIST_FULL)
        return column(" " + name.substr(0, 50) +
                          (shownFrames.find('-') != string::npos ? " " + shownFrames : ""),
                      LINE);
    // The blank and the columns take 1 + 33 + 8 + 14 = 56 characters, which fits into LINE.
    return column(" " + column(name, 33) + column(shownFrames, 8, 10) +
                      column(information(node, settings.listInfoColumn), 14),
                  LINE);
}

// In lists of several folders, files can have the same name. The folder tells them apart, so it is shown before the
// name. If the text is too long, its end is kept.
static string nameWithFolder(const VN_DbListNode *node, int width)
{
    const string prefix = textOf(node->prefix),
                 name = textOf(node->subdir) + prefix + (prefix.empty() ? "" : "-") + textOf(node->name);
    // The smaller of both lengths keeps the start from going below 0 for short names. With width
    // 8, "old/shop-car" becomes "shop-car".
    return column(name.substr(name.size() - std::min(name.size(), size_t(width))), width);
}

string vn_dbLine(const VN_ListSettings &settings, bool isScene, const __VN_Elem *elem, bool isPicture,
                 VN_DbLine kind)
{
    const VN_DbListNode *node = elem->listNode;
    if (kind == VN_DbLine::file)
        return fileLine(settings, node, isPicture ? framesText(elem) : " ");

    // The layout is an index into the width tables below, so a setting out of range is moved to
    // the nearest valid one.
    const int layout = std::clamp(settings.listLayout, int(VN_LIST_FULL), int(VN_LIST_NARROW));
    const bool hasTree = (isScene || kind == VN_DbLine::flat) && elem->hierLevel == 0;
    // A plus marks a collapsed element and a minus an open one. Members and rows without a tree
    // get a blank, which keeps the columns aligned.
    const char branch = !hasTree ? ' ' : node->collapsed ? '+' : '-';
    const string suffix = elem->extension ? "(." + string(elem->extension) + ")" : "";
    string end = isPicture ? framesText(elem) : " " + textOf(node->vers) + "-" + textOf(node->prec) + " ";
    // Long version numbers take room from the name, so that the time behind them is complete.
    constexpr int usualSize = 6;
    // For version 12 and precision text 10, " 12-10 " has 7 characters, so the name gives up one.
    const int excess = layout == VN_LIST_FULL && !isPicture ? std::max(0, int(end.size()) - usualSize) : 0;
    if (layout == VN_LIST_FULL)
        end = column(end, isPicture && !isScene ? 7 : usualSize, isScene && isPicture ? 8 : 10) +
              column(information(node, settings.listInfoColumn), 14);

    // Widths of prefix and name, for each layout
    static constexpr int scene[][2] = {{15, 19}, {22, 24}, {12, 16}},
                         withSuffix[][2] = {{12, 15}, {19, 21}, {9, 13}},
                         withoutSuffix[][2] = {{15, 18}, {22, 24}, {12, 16}}, picture[] = {26, 38, 20};
    // A picture outside a scene shows its full name in one column instead of prefix and name.
    if (isPicture && !isScene)
        return column(branch + column(textOf(node->fullName), picture[layout]) + column(suffix, -8, 10) + end,
                      LINE);

    // A suffix needs 6 characters, which the second table takes from prefix and name: in the first
    // layout 12 + 15 + 6 equals 15 + 18. Rows with and without a suffix therefore line up.
    const int *widths = isScene ? scene[layout] : suffix.empty() ? withoutSuffix[layout] : withSuffix[layout];
    // The folder text fills the room of the prefix, the blank and the name together, so the
    // columns after it don't move.
    const bool hasFolder = kind == VN_DbLine::flat && !isPicture && !textOf(node->subdir).empty();
    return column(
        string(1, elem->shared ? 'S' : ' ') + branch +
            (hasFolder ? nameWithFolder(node, widths[0] + 1 + widths[1] - excess)
                       : column(isPicture ? " " : textOf(node->prefix), widths[0]) + " " +
                             column(textOf(isPicture ? node->fullName : node->name), widths[1] - excess)) +
            (isScene || suffix.empty() ? suffix : column(suffix, -6, 10)) + end,
        LINE);
}

// ---- The list

// Shows only folders directly inside the current one; without a current one, those at the top.
static bool isFolderShown(const VN_ElemList *list, const string &folder)
{
    const string current = textOf(list->outsideDir);
    // With "a/" as the current folder, "a/b/" is shown, since its next slash is its last
    // character. "a/b/c/" has an earlier one and is left out, as is "a/" itself.
    return folder.size() > current.size() && folder.starts_with(current) &&
           folder.find('/', current.size()) >= folder.size() - 1;
}

// Returns a function that tells whether a save would write the element.
static std::function<bool(__VN_Elem *)> unsavedIn(VN_ElemDict *dict, int chapter)
{
    const std::optional<vn_SceneDigest> &saved = vn_savedState(dict).digest;
    // Without a saved digest, or for a dictionary other than the current one, there is nothing to
    // compare with. The dirty flags decide then, apart from those in vn_dirtySinceLoad.
    if (!saved || dict != vn_currentDict())
        return [](const __VN_Elem *elem) {
            return (elem->dirty & ~vn_dirtySinceLoad) || elem->isNew == VN_ELEM_MADE;
        };
    // The current digest is computed once here and not for each element. The function holds copies
    // of both digests, so it describes the state at this moment.
    return [=, current = vn_sceneDigest(dict)](__VN_Elem *elem) {
        return elem->isNew == VN_ELEM_MADE || vn_elementDiffers(dict, chapter, elem, current, *saved);
    };
}

void vn_dbListPrepareElementsList(VN_ElemDict *dict, VN_ElemList *chapter, int chapterId, int withParent,
                                  VN_Textlist **list, int flat)
{
    // Flat lists and scene dictionaries have no folder rows, no folding and no version filter.
    const bool isPicture = vn_dbIsPictureChapter(chapterId), isListing = !flat && !dict->isSceneDictionary;
    const VN_ListSettings &settings = *vn_dbListSettings(dict, chapterId);
    // Must come before the two filters, which start from a list with all rows shown.
    showAll(chapter);
    if (isListing && isPicture)
        vn_dbFoldSequences(dict, chapter, chapterId);
    else if (isListing && settings.listLastVersionsOnly)
        showLastVersions(chapter);

    std::vector<VN_DbRowText> rows;
    if (withParent)
        rows.push_back({"..", VN_DBROW_PARENT});
    // The value encodes the position in subDirs, counting folders that aren't shown: the third one
    // gets VN_DBROW_FOLDER - 2.
    for (int i = 0; isListing && i < chapter->nbSubDirs; ++i)
        if (isFolderShown(chapter, chapter->subDirs[i]))
            rows.push_back({chapter->subDirs[i], VN_DBROW_FOLDER - i, /*isGreyed=*/true});

    // Has to follow the folding, which leaves its own order. A flat list keeps the order it has.
    if (!flat)
        VN_elemlistSortChapterElements(chapter, chapterId, settings.listSortKey, settings.listSortAscending,
                                       /*hierarchical=*/1);
    // Made once for the whole list. It is empty for other dictionaries and must not be called
    // there, which the branch below ensures.
    const auto isUnsaved = dict->isSceneDictionary ? unsavedIn(dict, chapterId) : nullptr;
    forEachLive(chapter, [&](__VN_Elem *elem) {
        const VN_DbListNode *node = elem->listNode;
        const bool isMember = elem->hierLevel > 0;
        // Leaves out rows hidden by the filters, members of a collapsed element or in a flat list,
        // and elements of other folders.
        if (!node->shown || (isMember && (flat || node->collapsed)) ||
            (isListing && !isInFolder(chapter, elem)))
            return;
        // The index as the value lets the dialogs find the element of a row again, however the
        // rows are sorted.
        VN_DbRowText row = {vn_dbLine(settings, dict->isSceneDictionary, elem, isPicture,
                                      flat ? VN_DbLine::flat : VN_DbLine::element),
                            elem->index};
        row.isSelected = elem->selected;
        if (!dict->isSceneDictionary) {
            // An element whose file its owner can't read is greyed.
            row.isGreyed = !(node->mode & OWNER_READS);
            // There is room for one mark, and the lock takes precedence over the done mark.
            row.drawMark = vn_dbIsLocked(chapter, elem) ? vn_dbDrawLock : drawDone;
        } else if (isUnsaved(elem))
            row.drawMark = vn_dbDrawDirty;
        rows.push_back(row);
    });
    vn_dbSetRows(list, rows);
}
