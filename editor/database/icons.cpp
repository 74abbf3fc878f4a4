// Draws database lists with icons. These are in rows as wide as the list, with their names above, or one in each row,
// with the text beside it.

#include "editor/database/icons.h"
#include "core/database/dbdir/manager.h"

#include <stdlib.h>
#include <sys/stat.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/dialog/items.h"
#include "core/picture/file_icon.h"
#include "core/system/alloc.h"
#include "core/system/textlist.h"
#include "draw/interface_colours.h"
#include "editor/database/dialogs/rows.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

using std::string;

// in pixels: between icons, height of a line of text, width of the scroll bar
static constexpr int GAP = 10, LINE = 15, BAR = 20;

// ---- The pictures

static VN_DbIcon *newIcon(VN_PictureRGBA *picture)
{
    // Takes over the pixels and disposes of the rest of the picture. A null picture gives an icon
    // with null pixels, and the result is null if memory runs out.
    auto *icon = static_cast<VN_DbIcon *>(VN_calloc(1, sizeof(VN_DbIcon)));
    if (icon)
        icon->width = icon->height = 48; // size of the empty frame that is drawn if there is no picture
    if (icon && picture) {
        icon->width = picture->width;
        icon->height = picture->height;
        // The picture gives up its pixels here, otherwise the disposal below would free them while
        // the icon still points to them.
        icon->pixels = std::exchange(picture->pixels, nullptr);
    }
    VN_pictureDisposeRGBA(&picture);
    return icon;
}

static const char *pictureOfChapter(int chapter)
{
    // The numbers of the chapters are looked up in VN_cid when the program runs, so the rows are
    // searched rather than indexed. A chapter without a row gets "noIcon".
    static constexpr struct {
        VN_ChapKind kind;
        const char *picture;
    } pictures[] = {{VN_CHAP_SCENES, "scnIcon"},
                    {VN_CHAP_ANIMATION, "aniIcon"},
                    {VN_CHAP_CAMERAS, "camIcon"},
                    {VN_CHAP_CLUSTERS, "clsIcon"},
                    {VN_CHAP_LATTICES, "latIcon"},
                    {VN_CHAP_LIGHTS, "ligIcon"},
                    {VN_CHAP_MATERIALS, "mtrIcon"},
                    {VN_CHAP_MODELS, "hrcIcon"},
                    {VN_CHAP_PALETTES, "palIcon"},
                    {VN_CHAP_SETUP_FLOCK, "sfkIcon"},
                    {VN_CHAP_STRUCT_KEYS, "skyIcon"},
                    {VN_CHAP_SETUP_VANT, "stsIcon"},
                    {VN_CHAP_SETUP_CHANNELS, "stcIcon"},
                    {VN_CHAP_SHAPES, "shpIcon"},
                    {VN_CHAP_TEXTURES2D, "txtIcon"},
                    {VN_CHAP_TEXTURES3D, "t3DIcon"},
                    {VN_CHAP_WAVES, "wavIcon"},
                    {VN_CHAP_EXPRESSIONS, "expIcon"},
                    {VN_CHAP_SPREADSHEET_SETUP, "spdIcon"}};
    for (const auto &row : pictures)
        if (VN_cid.id[row.kind] == chapter)
            return row.picture;
    return "noIcon";
}

// Returns the icon of folders, which is kept until the program ends.
static const VN_DbIcon *folderIcon()
{
    static const VN_DbIcon *icon = newIcon(VN_dbChapterIconGet("dirIcon"));
    return icon;
}

// Loaded at the first call and shared by all cells that have nothing better. If this picture is
// missing as well, the cell shows an empty frame.
static const VN_DbIcon *noIcon()
{
    static const VN_DbIcon *icon = newIcon(VN_dbChapterIconGet("noIcon"));
    return icon;
}

void VN_dbListPrepareChapterIcons(VN_ElemDict *dict)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (!dict->chapters[chapter].icon)
            dict->chapters[chapter].icon = newIcon(VN_dbChapterIconGet(pictureOfChapter(chapter)));
}

// Reads the icon of an element: of pictures their own, of others for example "car-wheel.icn" beside
// "car-wheel.3-0.hrc".
static VN_DbIcon *readIcon(VN_DbInfo *db, VN_ElemList *chapter, int chapterId, __VN_Elem *elem)
{
    char path[sizeof VN_dBWorkFname], file[sizeof VN_dBWorkFname];
    vn_dbMElemBuildName(db, chapter, chapterId, elem, path, file);
    // A file that isn't a picture, or whose picture can't be read, falls through to the ".icn"
    // file, except in chapters that are stored outside the database.
    VN_PictureRGBA *picture = vn_dbNameIsPicture(file) ? VN_dbFileIconGet(file) : nullptr;
    if (!picture && chapter->kind != VN_STORED_OUTSIDE) {
        // "/db/car.hrc" gives "/db/". Without a slash, rfind returns npos, and adding 1 wraps to
        // 0, which gives an empty folder.
        const string folder = string(path).substr(0, string(path).rfind('/') + 1);
        char name[2048];
        VN_dbFormatPrefixName(name, elem->listNode->prefix, elem->listNode->name);
        picture = VN_dbFileIconGet((folder + name + ".icn").c_str());
    }
    // Even without a picture this makes an icon, so cellOf finds it the next time and doesn't
    // search the disk again.
    return newIcon(picture);
}

// ---- The grid

namespace
{
struct Cell {
    const VN_DbIcon *icon;
    std::vector<string> lines; // the last line is next to the icon
    bool isLocked;
    int x = 0, y = 0, width = 0; // of the icon: from the left, and of its lower edge from the top of the grid
};
} // namespace

// Belongs to the attachment of the scroll item, and vn_dbListTurnOffIcons deletes it. The entries
// are only borrowed, so they must outlive the layout. Cell i shows entry i, so the list mustn't be
// reordered or resized meanwhile.
struct VN_DbIconLayout {
    VN_Textlist *entries;
    std::vector<Cell> cells;
    bool isList;
    int height = 0; // 0: not arranged yet, as this needs the font of the dialog
    int offset = 0; // scroll position, from the top

    void arrange(int width);
    int heightOf(const Cell &cell) const // in a list, the text is beside the icon
    {
        return isList ? std::max(int(cell.icon->height), LINE) : int(cell.icon->height);
    }
    bool isHit(const Cell &cell, int right, int down) const; // position from the upper left corner
    // This is also the largest scroll offset: a grid of 500 pixels in a list of 300 gives 200. It
    // is 0 if everything fits.
    int hiddenHeight(const VN_Scroll &item) const { return std::max(0, height - (item.y2 - item.y1)); }
};

static VN_DbIconLayout *layoutOf(const __VN_Dialog *dialog, int item)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    return scroll ? static_cast<VN_DbIconLayout *>(scroll->attachment) : nullptr;
}

void vn_dbListTurnOffIcons(__VN_Dialog *dialog, int item)
{
    if (VN_Scroll *scroll = vn_dialogItem(dialog, item)) {
        delete static_cast<VN_DbIconLayout *>(scroll->attachment);
        // Without an attachment, layoutOf returns null, and drawing and mouse handling do nothing
        // for this item.
        scroll->attachment = nullptr;
    }
}

// Each pass of the outer loop places one row. The inner loop takes cells until the width is used
// up and notes the tallest icon and the most lines of text; only then is the height of the row
// known, and the lower edges can be set. Text is measured in the current font, so the dialog's
// font must be active.
void VN_DbIconLayout::arrange(int width)
{
    int x = GAP, top = GAP;
    for (size_t first = 0, last; first < cells.size(); first = last) {
        size_t lines = 0;
        int tallest = 0;
        x = GAP;
        for (last = first; last < cells.size(); ++last) {
            Cell &cell = cells[last];
            cell.width = cell.icon->width;
            for (const string &line : cell.lines)
                cell.width = isList ? cell.width : std::max(cell.width, gl::strwidth(line.c_str()));
            // The first cell of a row is accepted even if it is too wide, otherwise the outer loop
            // would never advance. In a list 200 wide, cells of 48 start at 10, 68 and 126; a
            // fourth would need 184 + 48 + 10 = 242, so it begins the next row.
            if (last > first && (isList || x + cell.width + GAP > width))
                break;
            // Centres the icon under wider text: in a cell 80 wide at 10, an icon of 48 starts at
            // 26.
            cell.x = x + (cell.width - cell.icon->width) / 2;
            x += cell.width + GAP;
            lines = std::max(lines, cell.lines.size());
            tallest = std::max(tallest, heightOf(cell));
        }
        // Names stand above the icons, so they add to the height: a first row with icons of 48 and
        // two lines ends at 10 + 48 + 30 = 88.
        top += tallest + (isList ? 0 : int(lines) * LINE);
        // In the grid this is just the bottom of the row. In a list, an icon lower than a line of
        // text is centred: one of 9 pixels in a row of 15 ends 3 above the bottom.
        for (size_t i = first; i < last; ++i)
            cells[i].y = top - (heightOf(cells[i]) - cells[i].icon->height) / 2;
        top += GAP;
    }
    // At least GAP even without cells, so 0 can stand for "not arranged yet".
    height = top;
}

static Cell cellOf(VN_DbInfo *db, VN_ElemList *chapter, int chapterId, const __VN_Textnode &entry)
{
    // Negative values mark folders; other values are indices into the elements of the chapter.
    if (entry.value < 0)
        return {folderIcon(), {entry.text}, /*isLocked=*/false};

    __VN_Elem *elem = chapter->elems[entry.value];
    const VN_DbListNode *node = elem->listNode;
    const bool isFile = chapter->kind == VN_STORED_OUTSIDE;
    // The icon is kept in the element, so its file is read only once. With neither a database nor
    // an outside file there is nothing to read, and an icon without pixels takes its place.
    if (!elem->icon)
        elem->icon = db || isFile ? readIcon(db, chapter, chapterId, elem) : newIcon(nullptr);
    // The first that applies is used: the element's own picture, the folder, the icon of the
    // chapter, the general icon. An own icon without pixels counts as missing.
    const VN_DbIcon *icon = elem->icon && elem->icon->pixels         ? elem->icon
                            : vn_dbIsDirectory(chapter, elem->index) ? folderIcon()
                            : !isFile && chapter->icon               ? chapter->icon
                                                                     : noIcon();
    // Locked means that the owner of the file has no permission to write.
    Cell cell = {icon, {}, !(node->mode & S_IWUSR) && (db || isFile)};
    const string name = node->fullName ? node->fullName : "???";
    const bool isPicture = vn_dbIsPictureChapter(chapterId) || vn_dbNameIsPicture(name.c_str());
    if (isFile || isPicture) {
        // A sequence also shows its last frame: "sea.rgb" with frames 1 to 24 becomes "sea.rgb -
        // 24".
        cell.lines = {elem->lastFrame > elem->firstFrame ? name + " - " + std::to_string(elem->lastFrame)
                                                         : name};
    } else {
        if (node->prefix && *node->prefix)
            cell.lines.push_back(node->prefix);
        // Prefix "car", name "wheel", version 3 and 0 and extension "hrc" give the lines "car",
        // "wheel.3-0" and ".hrc".
        cell.lines.push_back(string(node->name ? node->name : "") + "." + node->vers + "-" + node->prec);
    }
    if (!isFile && elem->extension)
        cell.lines.push_back("." + string(elem->extension));
    return cell;
}

void VN_dbListPrepareIcons(VN_DbInfo *db, VN_ElemList *chapter, int chapterId, VN_Textlist *list,
                           __VN_Dialog *dialog, int item, int mode)
{
    // This comes before the check below, so a null list leaves the item without a layout rather
    // than with an old one.
    vn_dbListTurnOffIcons(dialog, item);
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    if (!scroll || !list)
        return;
    auto *layout = new VN_DbIconLayout{list, {}, mode == VN_ICONS_OF_CLIPS};
    for (int i = 0; i < list->count; ++i) {
        const __VN_Textnode &entry = list->entries[i];
        // The entries of clips are used directly, because db and chapter are null for them and
        // cellOf would follow chapter.
        layout->cells.push_back(
            layout->isList ? Cell{entry.icon ? entry.icon : noIcon(), {entry.text}, /*isLocked=*/false}
                           : cellOf(db, chapter, chapterId, entry));
    }
    scroll->attachment = layout;
    if (vn_isOpen(dialog))
        VN_dbListIconsDraw(dialog, item, /*clear=*/1);
}

// ---- Drawing

namespace
{
// Clips to the list. Clipping and pictures use coordinates of the window.
class ListWindow
{
  public:
    explicit ListWindow(const VN_Scroll &item)
    {
        // The former clipping is fetched before it is changed, so that the destructor can restore
        // it. The new one leaves out the border of the list.
        gl::getorigin(&left, &low);
        gl::getscrmask(&former[0], &former[1], &former[2], &former[3]);
        gl::scrmask(item.x1 + 1 - left, item.x2 - 1 - left, item.y1 + 1 - low, item.y2 - 1 - low);
    }
    ~ListWindow() { gl::scrmask(former[0], former[1], former[2], former[3]); }
    // A copy would restore the clipping when it is destroyed, while the first object still draws.
    ListWindow(const ListWindow &) = delete;

    void picture(const VN_DbIcon *icon, int x, int y) const
    {
        // Both corners belong to the rectangle, hence the - 1: 48 pixels from 10 end at 57.
        if (icon->pixels)
            gl::lrectwrite(x - left, y - low, x - left + icon->width - 1, y - low + icon->height - 1,
                           icon->pixels);
    }

  private:
    int left, low;
    short former[4];
};
} // namespace

static void drawText(const string &text, int x, int y, bool isSelected)
{
    // The background reaches from y - 3 to y + 11. The line above starts at y + 12, so the
    // backgrounds of neighbouring lines don't cover each other's text.
    if (isSelected)
        vn_dialogFill(VN_dialogDark, x - 2, y - 3, x + gl::strwidth(text.c_str()) + 1, y + LINE - 4);
    vn_dialogColour(isSelected ? VN_dialogLight : VN_dialogDark);
    gl::cmov2i(x, y);
    gl::charstr(text.c_str());
}

static void drawCell(const ListWindow &window, const VN_Scroll &item, const VN_DbIconLayout &layout,
                     size_t index)
{
    const Cell &cell = layout.cells[index];
    const bool isSelected = layout.entries->entries[index].selected;
    // The layout counts down from the top, the screen counts up. With y2 = 400 and a cell at 88,
    // the icon starts at 312, and scrolling by 15 moves it up to 327.
    const int x = item.x1 + cell.x, y = item.y2 - cell.y + layout.offset, top = y + cell.icon->height;
    // Cells that are wholly above or below the list are skipped, with their text taken into
    // account.
    if (top + int(cell.lines.size()) * LINE < item.y1 || y > item.y2)
        return;
    window.picture(cell.icon, x, y);
    vn_dialogColour(VN_dialogDark);
    // The frames lie around the picture, each one pixel further out. A selected icon has three,
    // which look like one thick frame.
    for (int frame = 1; frame <= (isSelected ? 3 : 1); ++frame)
        gl::sboxi(x - frame, y - frame, x + cell.icon->width - 1 + frame, top - 1 + frame);
    if (cell.isLocked)
        vn_dbDrawLock(/*entries=*/nullptr, /*index=*/0, x + 16, y + 2);

    if (layout.isList) {
        drawText(cell.lines[0], x + cell.icon->width + GAP, (y + top) / 2 - 5, isSelected);
        return;
    }
    // Lines are drawn from the last to the first, going up from the icon. Text wider than the icon
    // starts to the left of it, in the room that arrange reserved.
    int base = top + 5;
    for (auto line = cell.lines.rbegin(); line != cell.lines.rend(); ++line, base += LINE)
        drawText(*line, x + (cell.icon->width - gl::strwidth(line->c_str())) / 2, base, isSelected);
}

// The thumb of the scroll bar, in pixels from the top of the bar. Its length shows which part of the grid is visible.
struct Thumb {
    int start, length, room;
};
static Thumb thumbOf(const VN_Scroll &item, const VN_DbIconLayout &layout)
{
    // What remains of the bar between the two arrows. If a list is 300 high and its grid 600, room
    // is 256 and the thumb 128 long. At offset 150 of 300 it starts at 64, and at 300 it starts at
    // 128 and ends exactly at 256.
    const int room = item.y2 - item.y1 - 2 * BAR - 4;
    // A very long grid still gets a thumb of 10 pixels that can be grabbed. The inner max prevents
    // a division by zero before the grid is arranged.
    const int length = std::max(10, room * (item.y2 - item.y1) / std::max(1, layout.height));
    const int hiddenHeight = layout.hiddenHeight(item);
    return {hiddenHeight ? (room - length) * layout.offset / hiddenHeight : 0, length, room};
}

static void drawThumb(const VN_Scroll &item, const VN_DbIconLayout &layout)
{
    vn_dialogFill(VN_dialogLight, item.x2 + 1, item.y1 + BAR + 1, item.x2 + BAR - 1, item.y2 - BAR - 1);
    // The bar has been cleared already, so a list that fits shows no thumb.
    if (!layout.hiddenHeight(item))
        return;
    const Thumb thumb = thumbOf(item, layout);
    const int top = item.y2 - BAR - 2 - thumb.start;
    vn_dialogFill(VN_dialogGray, item.x2 + 3, top - thumb.length, item.x2 + BAR - 3, top);
}

void VN_dbListIconsDraw(__VN_Dialog *dialog, int item, int clear)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    VN_DbIconLayout *layout = layoutOf(dialog, item);
    if (!layout || !scroll->visible)
        return;
    // Must be set up before arrange, which measures the names.
    const vn_DialogDrawing drawing(scroll);
    if (!layout->height)
        layout->arrange(scroll->x2 - scroll->x1);
    if (clear)
        vn_dialogFill(VN_dialogLight, scroll->x1 + 1, scroll->y1 + 1, scroll->x2 - 1, scroll->y2 - 1);
    {
        // The clipping ends with this block, because the scroll bar lies to the right of the list
        // and would be cut off.
        const ListWindow window(*scroll);
        for (size_t i = 0; i < layout->cells.size(); ++i)
            drawCell(window, *scroll, *layout, i);
    }
    drawThumb(*scroll, *layout);
}

int vn_dbListIconsRefresh(__VN_Dialog *dialog)
{
    // Items are numbered from 1. Text views without icons are passed over by the call itself.
    for (int item = 1; item <= dialog->nitems; ++item)
        if (dialog->item(item).type == VN_ITEM_TEXTVIEW)
            VN_dbListIconsDraw(dialog, item, /*clear=*/0);
    return 1;
}

// ---- The mouse

static void scrollTo(__VN_Dialog *dialog, int item, int offset)
{
    // Callers must have made sure that the item has a layout.
    VN_DbIconLayout *layout = layoutOf(dialog, item);
    offset = std::clamp(offset, 0, layout->hiddenHeight(*vn_dialogItem(dialog, item)));
    // Avoids a redraw, and so flicker, while the button is held at either end.
    if (offset == layout->offset)
        return;
    layout->offset = offset;
    VN_dbListIconsDraw(dialog, item, /*clear=*/1);
}

void VN_dbHandleIconSlider(__VN_Dialog *dialog, int index)
{
    const int item = index + 1;
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const VN_DbIconLayout *layout = layoutOf(dialog, item);
    if (!layout || !layout->hiddenHeight(*scroll))
        return;

    int x, start;
    VN_getMouse(&x, &start);
    const Thumb thumb = thumbOf(*scroll, *layout);
    const int page = scroll->y2 - scroll->y1, from = layout->offset, top = scroll->y2 - BAR - 2 - thumb.start;
    const bool isUp = start >= scroll->y2 - BAR, isDown = start <= scroll->y1 + BAR;
    // A press beside the thumb moves by one page and returns without following the mouse. Above
    // the thumb means towards the start.
    if (!isUp && !isDown && (start > top || start < top - thumb.length))
        return scrollTo(dialog, item, from + (start > top ? -page : page));
    while (vn_buttonHeld()) {
        int y;
        VN_getMouse(&x, &y);
        if (isUp || isDown)
            scrollTo(dialog, item, layout->offset + (isUp ? -LINE : LINE));
        else
            scrollTo(dialog, item,
                     from + (start - y) * layout->hiddenHeight(*scroll) /
                                std::max(1, thumb.room - thumb.length));
        vn_waitToRepeat();
    }
}

// In lists, small icons can be hit in the whole height of their row.
bool VN_DbIconLayout::isHit(const Cell &cell, int right, int down) const
{
    // Undoes the centring of arrange to find the bottom of the row. In the grid, room equals the
    // height of the icon, so only the icon itself can be hit, not its name; in a list, everything
    // to its right counts too.
    const int room = heightOf(cell), low = cell.y + (room - cell.icon->height) / 2;
    return right >= cell.x && (isList || right < cell.x + cell.icon->width) && down <= low &&
           down >= low - room;
}

int VN_dbListHandleIconEvent(__VN_Dialog *dialog, VN_ElemDict *dict, VN_ElemList *, VN_Textlist *list,
                             int item)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const VN_DbIconLayout *layout = layoutOf(dialog, item);
    if (!layout || !list || (!layout->isList && dict && !dict->list.listShowIcons))
        return 0;

    int x, y;
    VN_getMouse(&x, &y);
    // Without shift, a press on empty space therefore clears the selection, although the function
    // returns 0.
    if (!vn_shiftHeld())
        for (int i = 0; i < list->count; ++i)
            list->entries[i].selected = 0;
    // Reverses the conversion in drawCell, so positions can be compared with those of the cells.
    const int right = x - scroll->x1, down = scroll->y2 - y + layout->offset;
    // The list comes from the caller and may differ in length from the layout, so the shorter one
    // sets the limit.
    for (int i = 0; i < std::min(list->count, int(layout->cells.size())); ++i) {
        if (!layout->isHit(layout->cells[size_t(i)], right, down))
            continue;
        list->entries[i].selected = 1;
        return 1;
    }
    return 0;
}

void vn_dbListShowSelectedIcon(__VN_Dialog *dialog, int item)
{
    const VN_DbIconLayout *layout = layoutOf(dialog, item);
    const int selected = VN_dbListIconGetSel(dialog, item);
    if (selected < 0)
        return;
    const Cell &cell = layout->cells[size_t(selected)];
    // Puts the top of the text GAP below the edge of the list: a cell at 88 with an icon of 48 and
    // two lines gives 88 - 48 - 30 - 10 = 0. scrollTo corrects values beyond either end.
    scrollTo(dialog, item, cell.y - cell.icon->height - int(cell.lines.size()) * LINE - GAP);
}

// ---- The selection

int VN_dbListIconGetSel(__VN_Dialog *dialog, int item)
{
    const VN_DbIconLayout *layout = layoutOf(dialog, item);
    for (int i = 0; layout && i < layout->entries->count; ++i)
        if (layout->entries->entries[i].selected)
            return i;
    return -1;
}

int VN_dbListIconSetSel(__VN_Dialog *dialog, int item, int entry, int value)
{
    const VN_DbIconLayout *layout = layoutOf(dialog, item);
    if (!layout || entry < 0 || entry >= layout->entries->count)
        return -1;
    // Value 0 clears the whole selection. Nothing is redrawn here.
    for (int i = 0; i < layout->entries->count; ++i)
        layout->entries->entries[i].selected = i == entry ? value : 0;
    return 0;
}

__VN_Textnode *VN_dbGetIconList(void *attachment, int *count)
{
    const auto *layout = static_cast<const VN_DbIconLayout *>(attachment);
    if (!layout)
        return nullptr;
    *count = layout->entries->count;
    return layout->entries->entries;
}
