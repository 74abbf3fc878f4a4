// Reads the definition of a dialog: a line for the dialog, and a line for each item, with fields separated by commas.
// The last field of an item has no comma behind it.

#include <ctype.h>
#include <stdlib.h>
#include <string.h>
#include <strings.h>

#include <algorithm>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/dialog/resource_text.h"
#include "core/system/alloc.h"
#include "core/system/hardware.h"
#include "core/system/tokens.h"

// ---- Fields

static void skipComma(FILE *file)
{
    // Whatever stands before the comma is dropped, so extra characters in a field do no harm. The
    // end of the file stops the loop too.
    int c;
    do
        c = getc(file);
    while (c != ',' && c != EOF);
}

// Only for fields with a comma behind them. After the last field of an item, skipComma would run
// on to the first comma of the next item and swallow its number, so last fields use nextNumber
// directly.
static int32_t readNumber(FILE *file)
{
    const int32_t value = nextNumber(file);
    skipComma(file);
    return value;
}

static float readLastFloat(FILE *file)
{
    char word[64] = "";
    // Takes only characters that can be part of a number and leaves what follows in the file. If
    // there are none, the result is 0.
    return fscanf(file, " %63[-+.0-9eE]", word) == 1 ? vn_textToFloat(word) : 0;
}

static float readFloat(FILE *file)
{
    const float value = readLastFloat(file);
    skipComma(file);
    return value;
}

// The result is a new string. Items that have a title keep it until VN_dialogDispose; for other
// types it is freed at once.
static char *readTitle(FILE *file)
{
    char *text = nullptr;
    VN_agetString(file, &text);
    skipComma(file);
    return text;
}

// A number, or MIN or MAX for no limit
static float readLimit(FILE *file)
{
    char word[64] = "";
    // An empty field matches nothing and leaves the word empty. Of a longer field, 63 characters
    // are kept and skipComma drops the rest.
    if (fscanf(file, " %63[^,]", word) != 1)
        word[0] = 0;
    skipComma(file);
    // Only the first three letters are compared. Both limits are powers of two, which a float
    // holds exactly; 2147483647 would be rounded to the same upper limit.
    return strncmp(word, "MIN", 3) == 0   ? -2147483648.0f
           : strncmp(word, "MAX", 3) == 0 ? 2147483648.0f
                                          : vn_textToFloat(word);
}

// Added to the last number of an item that shows an animated parameter. The id of the parameter follows.
static constexpr int32_t ANIMATED = 100;

static int32_t readAnimatedNumber(FILE *file, int32_t leastAnimated, int32_t *parameterId)
{
    // With 100 as the least value, "101,7" stores 7 as the parameter's id and returns 1. A smaller
    // number is returned as it is: no comma is read, and the id keeps the 0 from newData.
    const int32_t value = nextNumber(file);
    if (value < leastAnimated)
        return value;
    skipComma(file);
    *parameterId = nextNumber(file);
    return value - ANIMATED;
}

static void readRectangle(FILE *file, VN_Scroll *item)
{
    item->x1 = readNumber(file);
    item->y1 = readNumber(file);
    item->x2 = readNumber(file);
    // No comma is skipped here, because what follows depends on the type: most callers skip it
    // themselves, but a popup's menu is read straight away.
    item->y2 = nextNumber(file);
}

template <class Data>
static Data *newData(VN_Scroll *item)
{
    // Zeroed memory, so members that the definition doesn't mention are 0 or null.
    // VN_dialogDispose frees it.
    item->data = VN_calloc(1, sizeof(Data));
    return static_cast<Data *>(item->data);
}

// ---- Items

static void readTextEdit(FILE *file, VN_Scroll *item)
{
    auto *edit = newData<VN_TextEdit>(item);
    edit->text = readTitle(file);
    edit->length = int32_t(strlen(edit->text));
    readRectangle(file, item);
    skipComma(file);
    // The number is kept as it was read, since it also tells whether another field follows: 104
    // means field type 4, with the id of an animated parameter at the end of the line.
    const int32_t type = readNumber(file);
    edit->fieldType = VN_FieldType(type > ANIMATED ? type - ANIMATED : type);
    edit->min = readLimit(file);
    edit->max = readLimit(file);
    // Normally the last field, so its comma is left for the branch below.
    edit->linkedSlider = nextNumber(file);
    if (type > ANIMATED) {
        skipComma(file);
        edit->frame = nextNumber(file);
    }
}

static void readSlider(FILE *file, VN_Scroll *item)
{
    skipComma(file); // no title
    auto *slider = newData<VN_SliderData>(item);
    readRectangle(file, item);
    skipComma(file);
    // The text edit that gets the same limits when setRange changes those of the slider.
    slider->textItem = readNumber(file);
    slider->min = readLimit(file);
    slider->max = readLimit(file);
    slider->pixelsPerUnit = readLastFloat(file);
}

static void readArrows(FILE *file, VN_Scroll *item)
{
    skipComma(file);
    auto *arrows = newData<VN_ArrowData>(item);
    readRectangle(file, item);
    skipComma(file);
    arrows->textItem = readNumber(file);
    arrows->second = readNumber(file);
    arrows->steps[0] = readFloat(file);
    arrows->steps[1] = readFloat(file);
    arrows->steps[2] = readLastFloat(file);
}

static void readColour(FILE *file, VN_Scroll *item)
{
    // The sub-dialog isn't made here. It stays null, and until there is one, VN_getColor returns
    // the colour read below.
    auto *colour = newData<VN_StructColSliders>(item);
    colour->title = readTitle(file);
    readRectangle(file, item);
    skipComma(file);
    // Of these five numbers, only the first and the fourth are used.
    colour->hasAlpha = readNumber(file);
    readNumber(file);
    readNumber(file);
    colour->showSwatch = readNumber(file);
    readNumber(file);
    colour->colour.red = readFloat(file);
    colour->colour.green = readFloat(file);
    colour->colour.blue = readFloat(file);
    colour->colour.alpha = readLastFloat(file);
}

// The menu isn't in the table of menus: only its dialog finds it.
static void readPopup(FILE *file, VN_Scroll *item)
{
    newData<VN_PopupData>(item)->menu = vn_popupRead(file);
}

// On a small screen, an item shrinks toward its lower left corner. `lower` is a further factor on its height.
static void fitToScreen(VN_Scroll *item, double lower = 1)
{
    // Starts from the defined rectangle and not from the present one, so that repeated calls don't
    // shrink the item further.
    item->x1 = item->defined.xmin;
    item->x2 = item->defined.xmax;
    item->y1 = item->defined.ymin;
    item->y2 = item->defined.ymax;
    if (VN_screenRes != VN_SCREEN_SMALL)
        return;
    // Heights depend on the type. A button 100 wide and 40 high becomes 80 wide and 30 high, while
    // an area of that size becomes 32 high.
    const double across = 0.8, up = item->type == VN_ITEM_AREA    ? 0.8
                                    : item->type == VN_ITEM_POPUP ? 0.9
                                                                  : 0.75;
    item->x2 = item->x1 + int32_t((item->x2 - item->x1) * across);
    item->y2 = item->y1 + int32_t((item->y2 - item->y1) * up * lower);
}

void VN_scrollRead(FILE *file, VN_Scroll *item)
{
    *item = {};
    item->visible = 1;
    item->number = readNumber(file);
    item->type = VN_ScrollType(nextNumber(file));
    // The definition of a placeholder ends with its type, so there is no comma to skip. The item
    // has no data, but it still takes up an item number.
    if (item->type == VN_ITEM_PLACEHOLDER)
        return;
    skipComma(file);

    switch (item->type) {
    case VN_ITEM_LABEL:
    case VN_ITEM_BUTTON:
    case VN_ITEM_SHADOW_BUTTON:
        newData<VN_TitleData>(item)->title = readTitle(file);
        readRectangle(file, item);
        skipComma(file);
        // Not used, but it must be read, or the next item would start with it.
        nextNumber(file);
        break;
    case VN_ITEM_CHECKBOX: {
        auto *box = newData<VN_CheckData>(item);
        box->title = readTitle(file);
        readRectangle(file, item);
        skipComma(file);
        // An animated check box that is off has exactly 100, so 100 itself counts as animated
        // here; for text edits only larger numbers do.
        box->state = readAnimatedNumber(file, ANIMATED, &box->frame);
        break;
    }
    case VN_ITEM_RADIO: {
        auto *radio = newData<VN_RadioData>(item);
        radio->title = readTitle(file);
        readRectangle(file, item);
        skipComma(file);
        radio->state = nextNumber(file);
        break;
    }
    case VN_ITEM_TEXTEDIT:
        readTextEdit(file, item);
        break;
    case VN_ITEM_AREA:
        // This type doesn't keep its title, but the field has to be passed.
        free(readTitle(file));
        readRectangle(file, item);
        skipComma(file);
        newData<VN_AreaData>(item)->shown = nextNumber(file);
        break;
    case VN_ITEM_TEXTVIEW:
        free(readTitle(file));
        readRectangle(file, item);
        skipComma(file);
        newData<VN_TextView>(item)->scrollable = nextNumber(file);
        break;
    case VN_ITEM_HSLIDER:
    case VN_ITEM_VSLIDER:
        readSlider(file, item);
        break;
    case VN_ITEM_ARROWS:
        readArrows(file, item);
        break;
    case VN_ITEM_POPUP:
        free(readTitle(file));
        readRectangle(file, item);
        readPopup(file, item);
        break;
    case VN_ITEM_COLSLIDERS:
        readColour(file, item);
        break;
    default:
        return;
    }
    // Mind the order: both x values, then both y values, unlike in the file. This rectangle keeps
    // the full size, from which fitToScreen and vn_dialogFit start again each time.
    item->defined = {item->x1, item->x2, item->y1, item->y2};
    fitToScreen(item);
}

// ---- Dialogs

static bool isCancelButton(const VN_Scroll &item)
{
    // Only plain buttons count, and the whole title must match, in capitals or not: "EXIT" does,
    // "Cancel all" doesn't.
    const char *text = item.type == VN_ITEM_BUTTON ? static_cast<VN_TitleData *>(item.data)->title : nullptr;
    return text && (strcasecmp(text, "cancel") == 0 || strcasecmp(text, "exit") == 0);
}

static void skipCommaThatFollows(FILE *file)
{
    int c;
    do
        c = getc(file);
    while (isspace(c));
    // The character belongs to the next item, so it goes back into the file. At the end of the
    // file, ungetc does nothing.
    if (c != ',')
        ungetc(c, file);
}

// On a small screen, dialogs and the distances between their items shrink by this fraction: 0.2, or more for a dialog
// that wouldn't fit otherwise.
static double shrinkage(int size, int room)
{
    // A size of 1000 in a room of 600 gives 0.4. A size of 700 would need only 0.14 and gets 0.2.
    // The lower limit of 1 avoids a division by zero.
    return std::max(0.2, 1 - double(room) / std::max(size, 1));
}

// Every dialog opens in the middle of the screen, so only the size of its defined rectangle counts.
void vn_dialogFit(__VN_Dialog *dialog)
{
    // Everything is derived from the defined rectangles, so the dialog can be fitted again, for
    // example after the screen has changed.
    const VN_Irect &defined = dialog->defined;
    const int32_t width = defined.xmax - defined.xmin, height = defined.ymax - defined.ymin;
    const bool isSmall = VN_screenRes == VN_SCREEN_SMALL;
    // The title bar lies above the dialog and takes its share of the height.
    const double shrinkageX = isSmall ? shrinkage(width, VN_xmaxscreen) : 0,
                 shrinkageY = isSmall ? shrinkage(height, VN_ymaxscreen - TITLE_HEIGHT) : 0;
    dialog->x1 = defined.xmin;
    dialog->y1 = defined.ymin;
    dialog->x2 = dialog->x1 + int32_t(width * (1 - shrinkageX));
    dialog->y2 = dialog->y1 + int32_t(height * (1 - shrinkageY));
    // The distance to the centre: on a screen 1280 wide, a dialog 400 wide with x1 100 moves by
    // 440 - 100 = 340.
    const int32_t dx = int32_t((VN_xmaxscreen - (dialog->x2 - dialog->x1)) * 0.5 - dialog->x1);
    // Centred too, but the title bar must stay on the screen. With a screen height of 1000, a
    // title of 20 and a dialog from 0 to 980, the centre would be 10 higher, but the limit is 0.
    // For a dialog taller than the room, the limit puts its lower edge at 0.
    const int32_t dy = std::min(int32_t((VN_ymaxscreen - (dialog->y2 - dialog->y1)) * 0.5 - dialog->y1),
                                std::max(VN_ymaxscreen - TITLE_HEIGHT - dialog->y2, -dialog->y1));
    dialog->x1 += dx;
    dialog->x2 += dx;
    dialog->y1 += dy;
    dialog->y2 += dy;

    for (int i = 0; i < dialog->nitems; ++i) {
        VN_Scroll &item = dialog->items[i];
        // With a shrinkage of 0.4 the factor is 0.75, so an area gets 0.8 * 0.75 = 0.6 of its
        // height. On other screens the factor is 1.25, but fitToScreen returns before using it.
        fitToScreen(&item, (1 - shrinkageY) / 0.8); // it shrinks heights by the usual 0.8 already
        // The item moves with the dialog, and its distance from the dialog's left edge shrinks: at
        // 0.2, a distance of 100 becomes 80. The edge has been moved already, so `dx` is added to
        // the item's position before comparing. Both sides get the same offset, which keeps the
        // width from fitToScreen.
        const int32_t offsetX = dx - int32_t((item.x1 + dx - dialog->x1) * shrinkageX + 0.5);
        const int32_t offsetY = dy - int32_t((item.y1 + dy - dialog->y1) * shrinkageY + 0.5);
        item.x1 += offsetX;
        item.x2 += offsetX;
        item.y1 += offsetY;
        item.y2 += offsetY;
        if (item.type == VN_ITEM_COLSLIDERS && item.data)
            if (__VN_Dialog *parts = static_cast<VN_StructColSliders *>(item.data)->subDialog)
                vn_dialogFit(parts); // its position is set when the item is drawn
    }
}

void vn_dialogRead(FILE *file, __VN_Dialog *dialog)
{
    *dialog = {};
    dialog->number = readNumber(file);
    dialog->title = readTitle(file);
    // A negative count becomes 0, and a huge one is limited before memory is allocated for it.
    const int32_t count = std::clamp(readNumber(file), 0, 32767);
    dialog->defaultItem = readNumber(file);
    // The file counts from 1 and `active` from 0, so 0 in the file becomes -1, no active item.
    dialog->active = readNumber(file) - 1;
    dialog->defined.xmin = readNumber(file);
    dialog->defined.ymin = readNumber(file);
    dialog->defined.xmax = readNumber(file);
    dialog->defined.ymax = nextNumber(file);
    skipCommaThatFollows(file); // some definitions have a comma here
    // Here -1 means none: vn_isOpen takes such a dialog as closed, and `cancelItem` is an index
    // from 0.
    dialog->window = dialog->mode = dialog->cancelItem = -1;

    dialog->items = static_cast<VN_Scroll *>(VN_calloc(unsigned(count), sizeof(VN_Scroll)));
    // Stops early if there is no memory or the file ends before the promised number of items.
    for (int i = 0; dialog->items && i < count && !feof(file); ++i) {
        VN_scrollRead(file, &dialog->items[i]);
        // Grows with the items, so that vn_dialogFit and VN_dialogDispose see only those that were
        // read.
        dialog->nitems = i + 1;
        // If several buttons match, the last one counts.
        if (isCancelButton(dialog->items[i]))
            dialog->cancelItem = i;
    }
    // Has to follow the loop, because it moves the items together with the dialog.
    vn_dialogFit(dialog);
}

// Frees what the dialog owns but not the record itself, which belongs to the caller, as with the
// sub-dialog below.
void VN_dialogDispose(__VN_Dialog *dialog)
{
    if (!dialog)
        return;

    for (int i = 0; i < dialog->nitems; ++i) {
        VN_Scroll &item = dialog->items[i];
        switch (item.type) {
        case VN_ITEM_LABEL:
        case VN_ITEM_BUTTON:
        case VN_ITEM_SHADOW_BUTTON:
        case VN_ITEM_CHECKBOX:
        case VN_ITEM_RADIO:
        case VN_ITEM_TEXTEDIT: // the data of all these types begins with the title or text
            // Needs the title or text to stay the first member of each of these types; a member
            // put before it would be freed instead.
            if (item.data)
                free(static_cast<VN_TitleData *>(item.data)->title);
            break;
        case VN_ITEM_POPUP:
            if (item.data)
                vn_popupFreeMenu(static_cast<VN_PopupData *>(item.data)->menu);
            break;
        case VN_ITEM_COLSLIDERS:
            if (auto *colour = static_cast<VN_StructColSliders *>(item.data)) {
                VN_dialogDispose(colour->subDialog);
                free(colour->subDialog);
                free(colour->title);
            }
            break;
        default:
            break;
        }
        // A radio button owns a second block besides its title. It must go before the data that
        // points to it.
        if (item.type == VN_ITEM_RADIO && item.data)
            free(static_cast<VN_RadioData *>(item.data)->group);
        free(item.data);
        free(item.symbol);
    }
    free(dialog->items);
    free(dialog->title);
    *dialog = {};
}
