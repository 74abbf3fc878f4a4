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
    int c;
    do
        c = getc(file);
    while (c != ',' && c != EOF);
}

static int32_t number(FILE *file)
{
    const int32_t value = nextNumber(file);
    skipComma(file);
    return value;
}

static float lastReal(FILE *file)
{
    char word[64] = "";
    return fscanf(file, " %63[-+.0-9eE]", word) == 1 ? vn_textToFloat(word) : 0;
}

static float readFloat(FILE *file)
{
    const float value = lastReal(file);
    skipComma(file);
    return value;
}

static char *title(FILE *file)
{
    char *text = nullptr;
    VN_agetString(file, &text);
    skipComma(file);
    return text;
}

// A number, or MIN or MAX for no limit
static float limit(FILE *file)
{
    char word[64] = "";
    if (fscanf(file, " %63[^,]", word) != 1)
        word[0] = 0;
    skipComma(file);
    return strncmp(word, "MIN", 3) == 0   ? -2147483648.0f
           : strncmp(word, "MAX", 3) == 0 ? 2147483648.0f
                                          : vn_textToFloat(word);
}

// A number that is 100 higher than usual marks an item that shows an animated parameter; the id of the parameter
// follows.
static int32_t animatedNumber(FILE *file, int32_t least, int32_t *frame)
{
    const int32_t value = nextNumber(file);
    if (value < least)
        return value;
    skipComma(file);
    *frame = nextNumber(file);
    return value - 100;
}

static void rectangle(FILE *file, VN_Scroll *item)
{
    item->x1 = number(file);
    item->y1 = number(file);
    item->x2 = number(file);
    item->y2 = nextNumber(file);
}

template <class Data>
static Data *newData(VN_Scroll *item)
{
    item->data = VN_calloc(1, sizeof(Data));
    return static_cast<Data *>(item->data);
}

// ---- Items

static void readTextEdit(FILE *file, VN_Scroll *item)
{
    auto *edit = newData<VN_TextEdit>(item);
    edit->text = title(file);
    edit->length = int32_t(strlen(edit->text));
    rectangle(file, item);
    skipComma(file);
    const int32_t type = number(file);
    edit->fieldType = VN_FieldType(type > 100 ? type - 100 : type);
    edit->min = limit(file);
    edit->max = limit(file);
    edit->linkedSlider = nextNumber(file);
    if (type > 100) {
        skipComma(file);
        edit->frame = nextNumber(file);
    }
}

static void readSlider(FILE *file, VN_Scroll *item)
{
    skipComma(file); // no title
    auto *slider = newData<VN_SliderData>(item);
    rectangle(file, item);
    skipComma(file);
    slider->textItem = number(file);
    slider->min = limit(file);
    slider->max = limit(file);
    slider->pixelsPerUnit = lastReal(file);
}

static void readArrows(FILE *file, VN_Scroll *item)
{
    skipComma(file);
    auto *arrows = newData<VN_ArrowData>(item);
    rectangle(file, item);
    skipComma(file);
    arrows->textItem = number(file);
    arrows->second = number(file);
    arrows->steps[0] = readFloat(file);
    arrows->steps[1] = readFloat(file);
    arrows->steps[2] = lastReal(file);
}

static void readColour(FILE *file, VN_Scroll *item)
{
    auto *colour = newData<VN_StructColSliders>(item);
    colour->title = title(file);
    rectangle(file, item);
    skipComma(file);
    colour->hasAlpha = number(file);
    number(file);
    number(file);
    colour->showSwatch = number(file);
    number(file);
    colour->colour.red = readFloat(file);
    colour->colour.green = readFloat(file);
    colour->colour.blue = readFloat(file);
    colour->colour.alpha = lastReal(file);
}

// The menu isn't in the table of menus: only its dialog finds it.
static void readPopup(FILE *file, VN_Scroll *item)
{
    newData<VN_PopupData>(item)->menu = vn_popupRead(file);
}

// On a small screen, an item shrinks toward its lower left corner. `lower` is a further factor on its height.
static void fitToScreen(VN_Scroll *item, double lower = 1)
{
    item->x1 = item->defined.xmin;
    item->x2 = item->defined.xmax;
    item->y1 = item->defined.ymin;
    item->y2 = item->defined.ymax;
    if (VN_screenRes != 1)
        return;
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
    item->number = number(file);
    item->type = VN_ScrollType(nextNumber(file));
    if (item->type == VN_ITEM_PLACEHOLDER)
        return;
    skipComma(file);

    switch (item->type) {
    case VN_ITEM_LABEL:
    case VN_ITEM_BUTTON:
    case VN_ITEM_SHADOW_BUTTON:
        newData<VN_TitleData>(item)->title = title(file);
        rectangle(file, item);
        skipComma(file);
        nextNumber(file);
        break;
    case VN_ITEM_CHECKBOX: {
        auto *box = newData<VN_CheckData>(item);
        box->title = title(file);
        rectangle(file, item);
        skipComma(file);
        box->state = animatedNumber(file, 100, &box->frame);
        break;
    }
    case VN_ITEM_RADIO: {
        auto *radio = newData<VN_RadioData>(item);
        radio->title = title(file);
        rectangle(file, item);
        skipComma(file);
        radio->state = nextNumber(file);
        break;
    }
    case VN_ITEM_TEXTEDIT:
        readTextEdit(file, item);
        break;
    case VN_ITEM_AREA:
        free(title(file));
        rectangle(file, item);
        skipComma(file);
        newData<VN_AreaData>(item)->shown = nextNumber(file);
        break;
    case VN_ITEM_TEXTVIEW:
        free(title(file));
        rectangle(file, item);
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
        free(title(file));
        rectangle(file, item);
        readPopup(file, item);
        break;
    case VN_ITEM_COLSLIDERS:
        readColour(file, item);
        break;
    default:
        return;
    }
    item->defined = {item->x1, item->x2, item->y1, item->y2};
    fitToScreen(item);
}

// ---- Dialogs

static bool isCancelButton(const VN_Scroll &item)
{
    const char *text = item.type == VN_ITEM_BUTTON ? static_cast<VN_TitleData *>(item.data)->title : nullptr;
    return text && (strcasecmp(text, "cancel") == 0 || strcasecmp(text, "exit") == 0);
}

static void skipCommaThatFollows(FILE *file)
{
    int c;
    do
        c = getc(file);
    while (isspace(c));
    if (c != ',')
        ungetc(c, file);
}

static constexpr int TITLE_HEIGHT = 20; // above the dialog

// On a small screen, dialogs and the distances between their items shrink by this fraction: 0.2, or more for a dialog
// that wouldn't fit otherwise.
static double closer(int size, int room)
{
    return std::max(0.2, 1 - double(room) / std::max(size, 1));
}

// Every dialog opens in the middle of the screen, so only the size of its defined rectangle counts.
void vn_dialogFit(__VN_Dialog *dialog)
{
    const VN_Irect &own = dialog->defined;
    const int32_t width = own.xmax - own.xmin, height = own.ymax - own.ymin;
    const bool isSmall = VN_screenRes == 1;
    const double closerX = isSmall ? closer(width, VN_xmaxscreen) : 0,
                 closerY = isSmall ? closer(height, VN_ymaxscreen - TITLE_HEIGHT) : 0;
    dialog->x1 = own.xmin;
    dialog->y1 = own.ymin;
    dialog->x2 = dialog->x1 + int32_t(width * (1 - closerX));
    dialog->y2 = dialog->y1 + int32_t(height * (1 - closerY));
    const int32_t dx = int32_t((VN_xmaxscreen - (dialog->x2 - dialog->x1)) * 0.5 - dialog->x1);
    const int32_t dy = std::min(int32_t((VN_ymaxscreen - (dialog->y2 - dialog->y1)) * 0.5 - dialog->y1),
                                std::max(VN_ymaxscreen - TITLE_HEIGHT - dialog->y2, -dialog->y1));
    dialog->x1 += dx;
    dialog->x2 += dx;
    dialog->y1 += dy;
    dialog->y2 += dy;

    for (int i = 0; i < dialog->nitems; ++i) {
        VN_Scroll &item = dialog->items[i];
        fitToScreen(&item, (1 - closerY) / 0.8);
        const int32_t left = dx - int32_t((item.x1 + dx - dialog->x1) * closerX + 0.5);
        const int32_t down = dy - int32_t((item.y1 + dy - dialog->y1) * closerY + 0.5);
        item.x1 += left;
        item.x2 += left;
        item.y1 += down;
        item.y2 += down;
        if (item.type == VN_ITEM_COLSLIDERS && item.data)
            if (__VN_Dialog *parts = static_cast<VN_StructColSliders *>(item.data)->subDialog)
                vn_dialogFit(parts); // its position is set when the item is drawn
    }
}

void vn_dialogRead(FILE *file, __VN_Dialog *dialog)
{
    *dialog = {};
    dialog->number = number(file);
    dialog->title = title(file);
    const int32_t count = std::clamp(number(file), 0, 32767);
    dialog->defaultItem = number(file);
    dialog->active = number(file) - 1;
    dialog->defined.xmin = number(file);
    dialog->defined.ymin = number(file);
    dialog->defined.xmax = number(file);
    dialog->defined.ymax = nextNumber(file);
    skipCommaThatFollows(file); // some definitions have a comma here
    dialog->window = dialog->mode = dialog->cancelItem = -1;

    dialog->items = static_cast<VN_Scroll *>(VN_calloc(unsigned(count), sizeof(VN_Scroll)));
    for (int i = 0; dialog->items && i < count && !feof(file); ++i) {
        VN_scrollRead(file, &dialog->items[i]);
        dialog->nitems = i + 1;
        if (isCancelButton(dialog->items[i]))
            dialog->cancelItem = i;
    }
    vn_dialogFit(dialog);
}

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
        if (item.type == VN_ITEM_RADIO && item.data)
            free(static_cast<VN_RadioData *>(item.data)->group);
        free(item.data);
        free(item.symbol);
    }
    free(dialog->items);
    free(dialog->title);
    *dialog = {};
}
