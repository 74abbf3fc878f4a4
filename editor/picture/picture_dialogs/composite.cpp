// The dialogs for composites. They keep their content from one time to the next.

#include "editor/picture/composite.h"

#include <math.h>

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/camera.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/compositer.h"
#include "dialogs/layer.h"
#include "dialogs/picture_aspect.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/picture/picture_dialogs/frame_files.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/text_rows.h"
#include "platform/gl/gl.h"

using Radio = std::initializer_list<int>;

// The format must take a double, also for whole numbers: "%.0f" turns 720 into "720". Text beyond
// 39 characters is cut off.
static void showNumber(__VN_Dialog *dialog, int item, const char *format, double value)
{
    char text[40];
    snprintf(text, sizeof text, format, value);
    VN_setTexed(dialog, item, text);
}

// The format needs exactly one %s, for the name. The result is false so that accept() can report a
// problem and fail in one statement.
static bool refuse(const char *format, const std::string &name)
{
    vn_printMessage(VN_SEVERITY_ERROR, format, name.c_str());
    return false;
}

// ---- Pixel aspect

// Returns the chosen aspect or, if the user cancels, the given one.
static float askForAspect(float aspect)
{
    using enum dialogs::picture_aspect::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return aspect;
    float result = aspect;
    const auto show = [&] {
        char text[40];
        snprintf(text, sizeof text, "%.5f", double(result));
        VN_setItemTitle(dialog, RESULT, text);
    };
    // The items from FIRST_FORMAT to FROM_SIZE have consecutive numbers and act as one radio
    // group.
    const auto choose = [&](int item) {
        for (int i = FIRST_FORMAT; i <= FROM_SIZE; ++i)
            VN_setStateItem(dialog, i, i == item);
    };
    // The loop stops at FROM_SIZE without testing it, so a group with no button on counts as
    // FROM_SIZE.
    const auto chosen = [&] {
        int item = FIRST_FORMAT;
        while (item < FROM_SIZE && !vn_itemIsOn(dialog, item))
            ++item;
        return item;
    };
    // Formats index VN_fmtAspect from 0. FROM_SIZE divides the two fields: 720 by 576 gives 1.25.
    // A height of 0 gives infinity or NaN, which the isfinite() test below rejects.
    const auto valueOf = [&](int item) {
        return item < CUSTOM    ? VN_fmtAspect[item - FIRST_FORMAT]
               : item == CUSTOM ? VN_getTexedFloat(dialog, VALUE)
                                : VN_getTexedFloat(dialog, WIDTH) / VN_getTexedFloat(dialog, HEIGHT);
    };
    show();
    VN_dialogDraw(dialog);
    // The dialog keeps its content, so the button and texts are remembered here for CANCEL to put
    // back.
    const int former = chosen();
    const vn_FormerTexts formerTexts(dialog, {VALUE, WIDTH, HEIGHT});
    // Starting from what the fields already say lets an immediate OK return the given aspect. If
    // 1.5 is passed in while the dialog still holds 1.33333, OK finds the value unchanged and
    // leaves the result at 1.5.
    float lastValue = valueOf(former);
    int item = 0;
    while (item != CANCEL && item != OK) {
        item = VN_dialogGetEvent(dialog);
        if (item >= FIRST_FORMAT && item <= FROM_SIZE)
            choose(item);
        // Includes text that wasn't confirmed with Enter.
        const float value = valueOf(chosen());
        // A click on a format, or on one of the fields up to HEIGHT, applies the value even if it
        // is unchanged. OK applies it only if it differs from the last one, which catches text
        // typed without Enter.
        const bool isClicked = item >= FIRST_FORMAT && item <= HEIGHT;
        if (!isClicked && (item != OK || value == lastValue))
            continue;
        lastValue = value;
        // An invalid value leaves the last valid result in place, and OK then returns that one.
        if (isfinite(value) && value >= 0.00001f)
            result = value;
        else
            displayStatusWarning("Invalid Aspect!");
        show();
    }
    if (item == CANCEL) {
        choose(former);
        formerTexts.putBack();
    }
    VN_dialogClose(dialog);
    return item == OK ? result : aspect;
}

// ---- Editing a layer

namespace
{
// What measure() finds in a layer's file. An alpha of 0 means that there is no alpha channel,
// which accept() refuses for OVER.
struct Size {
    int width = 0, height = 0;
    float ratio = 1;
    int alpha = 0;
};

// Opens just one file for the whole layer: the first frame of a sequence and, with separate
// fields, the first field. A layer "smoke" with first 5 and fields is measured by "smoke.5.1".
// Returns false if that file can't be read.
bool measure(const vn_Layer &layer, Size *size)
{
    std::string name = layer.name;
    if (layer.first >= 0)
        name += "." + std::to_string(layer.first);
    if (layer.files != VN_FRAME_WHOLE)
        name += ".1";
    if (!VN_pictureGetInfo(name.c_str(), /*frame=*/-1, &size->width, &size->height, &size->ratio,
                           &size->alpha))
        return false;
    // A field file has half the rows of the frame: 243 rows stand for a height of 486.
    if (layer.files != VN_FRAME_WHOLE)
        size->height *= 2;
    return true;
}

using enum dialogs::layer::Item;

// Edits a copy of one layer. The constructor fills the items from it, handle() reacts to clicks,
// and accept() reads the items back and checks them. The caller opens and closes the dialog, which
// must stay open as long as this object is used.
class LayerDialog
{
  public:
    LayerDialog(__VN_Dialog *opened, const vn_Layer &shown, int number, bool moves)
        : dialog(opened), layer(shown), isAnimated(moves)
    {
        VN_setTitle(dialog, ("Layer " + std::to_string(number)).c_str());
        VN_setTexed(dialog, NAME, layer.name.c_str());
        VN_setStateItem(dialog, SEQUENCE, layer.first >= 0);
        // A still picture has first -1; the field then proposes 1.
        showNumber(dialog, FIRST, "%.0f", std::max(layer.first, 1));
        // Any mode other than OVER and MIX appears as OVERLAP, which accept() stores as
        // VN_LAYER_COPY.
        vn_chooseRadio(dialog, Radio{OVER, OVERLAP, MIX},
                       layer.mode == VN_LAYER_OVER  ? OVER
                       : layer.mode == VN_LAYER_MIX ? MIX
                                                    : OVERLAP);
        showNumber(dialog, FACTOR, "%g", double(layer.start.factor));
        showNumber(dialog, LAST_FACTOR, "%g", double(layer.end.factor));
        for (const auto &[item, value] :
             {std::pair(X, layer.start.x), {LAST_X, layer.end.x}, {Y, layer.start.y}, {LAST_Y, layer.end.y}})
            showNumber(dialog, item, "%.0f", value);
        VN_setPopMenuSel(dialog, FIELDS, /*menuId=*/1, layer.files != VN_FRAME_WHOLE);
        showUsable();
    }

    // Returns true once accept() agrees, false on CANCEL. A refused OK leaves the dialog open. By
    // then accept() may have changed `layer`, but *edited is written only after success.
    bool run(vn_Layer *edited)
    {
        VN_dialogDraw(dialog);
        for (int item; (item = VN_dialogGetEvent(dialog)) != CANCEL;) {
            if (item == OK && accept()) {
                *edited = layer;
                VN_displayStatus("Layer accepted.");
                return true;
            }
            if (item > 0)
                handle(item);
        }
        return false;
    }

  private:
    // The first frame counts only for a sequence, and the factors only for MIX. The last values
    // need a composite that is itself a sequence, since a single picture has no end state.
    void showUsable() const
    {
        VN_setStateGhost(dialog, FIRST, !vn_itemIsOn(dialog, SEQUENCE));
        VN_setStateGhost(dialog, FACTOR, !vn_itemIsOn(dialog, MIX));
        VN_setStateGhost(dialog, LAST_FACTOR, !isAnimated || !vn_itemIsOn(dialog, MIX));
        for (const int item : {LAST_X, LAST_Y})
            VN_setStateGhost(dialog, item, !isAnimated);
    }

    void handle(int item) const
    {
        if (item == BROWSE) {
            const std::string path = vn_askForPicture("layer", "Layer Name");
            if (!path.empty())
                VN_setTexed(dialog, NAME, path.c_str());
        } else if (item == SEQUENCE) {
            vn_flipItem(dialog, item);
        } else if (item >= OVER && item <= MIX) {
            vn_chooseRadio(dialog, Radio{OVER, OVERLAP, MIX}, item);
        }
        showUsable();
    }

    bool accept()
    {
        const bool isSequence = vn_itemIsOn(dialog, SEQUENCE);
        const std::string typed = vn_pictureName(vn_typedText(dialog, NAME));
        layer.files = VN_popupGetSelItem(dialog, FIELDS) == 1 ? VN_FRAME_2_FIRST : VN_FRAME_WHOLE;
        layer.name = typed;
        // measure() appends ".1" to the name of a layer with fields, so a typed field suffix has
        // to go: "title.2" becomes "title", which is then opened as "title.1".
        if (isSequence)
            layer.name = vn_sequenceName(typed);
        else if (layer.files != VN_FRAME_WHOLE && (typed.ends_with(".1") || typed.ends_with(".2")))
            layer.name.resize(typed.size() - 2);
        // Negative input becomes 0, because a negative first frame marks a still picture.
        layer.first = isSequence ? std::max(VN_getTexedLong(dialog, FIRST), 0) : -1;
        layer.mode = vn_itemIsOn(dialog, OVER)  ? VN_LAYER_OVER
                     : vn_itemIsOn(dialog, MIX) ? VN_LAYER_MIX
                                                : VN_LAYER_COPY;
        // Measuring also proves that the first file can be opened, before the layer gets into the
        // list.
        Size size;
        if (!measure(layer, &size))
            return refuse("Cannot open %s !", layer.name);
        if (layer.mode == VN_LAYER_OVER && !size.alpha)
            return refuse("Layer %s has no alpha channel for compositing! Choose \"Overlap\".", layer.name);

        layer.start = {VN_getTexedFloat(dialog, FACTOR), VN_getTexedLong(dialog, X),
                       VN_getTexedLong(dialog, Y)};
        // Without animation, the end repeats the start, whatever the ghosted fields still contain.
        layer.end = !isAnimated
                        ? layer.start
                        : vn_Layer::State{VN_getTexedFloat(dialog, LAST_FACTOR),
                                          VN_getTexedLong(dialog, LAST_X), VN_getTexedLong(dialog, LAST_Y)};
        return true;
    }

    __VN_Dialog *dialog;
    vn_Layer layer;
    const bool isAnimated;
};

// ---- The composite

std::vector<vn_Layer> layers;

// Works directly on the global `layers`, so changes to the list stay even if the user cancels, and
// show up the next time. The job gets a copy of them in read(), after OK. `selected`, the rows and
// `layers` use the same index, and showLayers() brings them back in line after each change.
class CompositeDialog
{
  public:
    explicit CompositeDialog(__VN_Dialog *opened) : dialog(opened), rows(opened, LAYERS) { showLayers(-1); }

    // Returns false if the user cancels.
    bool run(vn_Composite *job)
    {
        showUsable();
        VN_dialogDraw(dialog);
        for (int item; (item = VN_dialogGetEvent(dialog)) != CANCEL;) {
            if (item <= 0)
                continue;
            handle(item);
            // Runs before read(), so that on OK the job gets sizes that match the latest input,
            // including text that wasn't confirmed with Enter.
            fitSize();
            if (item == OK) {
                read(job);
                // If the job can't be done, or existing files may not be replaced, the dialog
                // stays open for corrections.
                if (vn_canComposite(*job) && vn_mayReplace(vn_compositeFiles(*job)))
                    return true;
            }
            showUsable();
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
        }
        return false;
    }

  private:
    using enum dialogs::compositer::Item;

    int number(int item) const { return VN_getTexedLong(dialog, item); }

    void showUsable() const
    {
        for (const int item : {FIRST, LAST, STEP})
            VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, SEQUENCE));
        const bool asLayer = vn_itemIsOn(dialog, AS_LAYER);
        // Whichever value is computed by fitSize() can't be typed. AS_LAYER takes width, height
        // and pixel ratio from a file, so it locks all four fields.
        VN_setStateGhost(dialog, WIDTH, asLayer || vn_itemIsOn(dialog, WIDTH_FITS));
        VN_setStateGhost(dialog, HEIGHT, asLayer || vn_itemIsOn(dialog, HEIGHT_FITS));
        VN_setStateGhost(dialog, ASPECT, asLayer || vn_itemIsOn(dialog, ASPECT_FITS));
        VN_setStateGhost(dialog, RATIO, asLayer);
    }

    // Computes what isn't given from the other values.
    void fitSize() const
    {
        // The values keep aspect = width * ratio / height. With a width of 720, an aspect of
        // 1.33333 and a ratio of 1, HEIGHT_FITS gives 540; with 720 by 576, ASPECT_FITS gives
        // 1.25. Adding 0.5 before floor() rounds to the nearest pixel. If a divisor isn't above 0,
        // the field keeps its text.
        const float aspect = VN_getTexedFloat(dialog, ASPECT), ratio = VN_getTexedFloat(dialog, RATIO);
        const int width = number(WIDTH), height = number(HEIGHT);
        Size size;
        // The first layer in the list sets the size. If there is none, or its file can't be read,
        // the other branches don't apply either, and the fields stay as they are.
        if (vn_itemIsOn(dialog, AS_LAYER) && !layers.empty() && measure(layers[0], &size)) {
            showNumber(dialog, WIDTH, "%.0f", size.width);
            showNumber(dialog, HEIGHT, "%.0f", size.height);
            showNumber(dialog, RATIO, "%g", double(size.ratio > 0 ? size.ratio : 1));
        } else if (vn_itemIsOn(dialog, HEIGHT_FITS) && aspect > 0) {
            showNumber(dialog, HEIGHT, "%.0f", floor(double(width) / aspect * ratio + 0.5));
        } else if (vn_itemIsOn(dialog, WIDTH_FITS) && ratio > 0) {
            showNumber(dialog, WIDTH, "%.0f", floor(double(height) * aspect / ratio + 0.5));
        } else if (vn_itemIsOn(dialog, ASPECT_FITS) && height > 0) {
            showNumber(dialog, ASPECT, "%.5f", double(width) * ratio / height);
        }
    }

    void handle(int item)
    {
        switch (item) {
        case BROWSE:
            if (const std::string path = vn_askForPicture("default", "Picture Name"); !path.empty())
                VN_setTexed(dialog, NAME, vn_sequenceName(path).c_str());
            break;
        case SEQUENCE:
        case ALPHA:
        case DISPLAY:
        case DEPTHS:
            vn_flipItem(dialog, item);
            break;
        case HEIGHT_FITS:
        case WIDTH_FITS:
        case AS_LAYER:
        case ASPECT_FITS:
            vn_chooseRadio(dialog, Radio{HEIGHT_FITS, WIDTH_FITS, AS_LAYER, ASPECT_FITS}, item);
            break;
        case ASPECT_DIALOG:
            showNumber(dialog, ASPECT, "%.5f", double(askForAspect(VN_getTexedFloat(dialog, ASPECT))));
            break;
        // An index just past the end tells edit() that the layer is new.
        case ADD:
            edit(int(layers.size()), vn_Layer());
            break;
        case LAYERS:
            // A single click only selects the row; a double-click also opens its layer.
            selected = rows.clicked();
            if (selected >= 0 && VN_activeDialEvent->type == VN_EVENT_DIALOG_DOUBLE)
                edit(selected, layers[size_t(selected)]);
            break;
        case DELETE:
            if (selected < 0)
                return displayStatusWarning("No layer is selected!");
            // The selection is cleared right after, because the layers behind the erased one move
            // down: the old index would mean another layer, or none at all.
            layers.erase(layers.begin() + selected);
            showLayers(-1);
            break;
        case DELETE_ALL:
            layers.clear();
            showLayers(-1);
            break;
        default:
            break;
        }
    }

    // A new layer is added above the selected one.
    void edit(int index, const vn_Layer &layer)
    {
        __VN_Dialog *opened = VN_dialogOpen(dialogs::layer::DIALOG);
        // Decided before the index changes below. The index also tells LayerDialog which number to
        // show in its title, counted from 0.
        const bool isNew = index == int(layers.size());
        vn_Layer edited;
        // The layer can have different values at its start and end only if the composite is a
        // sequence at this moment.
        const bool isAccepted =
            opened && LayerDialog(opened, layer, index, vn_itemIsOn(dialog, SEQUENCE)).run(&edited);
        if (opened)
            VN_dialogClose(opened);
        if (!isAccepted)
            return;
        if (isNew) {
            // With three layers and the first one selected, the new layer gets index 1; with none
            // selected, it gets 3, the end.
            index = selected < 0 ? index : selected + 1;
            layers.insert(layers.begin() + index, edited);
        } else {
            layers[size_t(index)] = edited;
        }
        showLayers(index);
    }

    // Rebuilds the rows and marks the chosen one; -1 marks none. Needed after each change of
    // `layers`, as the rows hold copies of the names.
    void showLayers(int chosen)
    {
        std::vector<std::string> names;
        for (const vn_Layer &layer : layers)
            names.emplace_back(VN_shortName(layer.name.c_str()));
        rows.set(std::move(names));
        selected = chosen;
        rows.mark([=](int row) { return row == chosen; });
    }

    void read(vn_Composite *job) const
    {
        job->name = vn_pictureName(vn_typedText(dialog, NAME));
        job->isSequence = vn_itemIsOn(dialog, SEQUENCE);
        job->first = number(FIRST);
        job->last = number(LAST);
        job->step = number(STEP);
        job->repeat = number(REPEAT);
        job->width = number(WIDTH);
        job->height = number(HEIGHT);
        job->ratio = VN_getTexedFloat(dialog, RATIO);
        // The items of the three channels are two numbers apart. Input is limited to 0 to 1 and
        // then cut to a whole byte: 0.5 becomes 127, and 1 becomes 255.
        for (int i = 0; i < 3; ++i)
            job->background[i] =
                uint8_t(255 * std::clamp(VN_getTexedFloat(dialog, BACKGROUND + 2 * i), 0.0f, 1.0f));
        job->keepsAlpha = vn_itemIsOn(dialog, ALPHA);
        job->hasDepths = vn_itemIsOn(dialog, DEPTHS);
        job->isShown = vn_itemIsOn(dialog, DISPLAY);
        job->files = vn_frameFilesChosen(dialog, FILES);
        job->layers = layers;
    }

    __VN_Dialog *dialog;
    vn_TextRows rows;
    // Index into `layers`, or -1 if no layer is selected.
    int selected = -1;
};
} // namespace

void vn_dialogComposite()
{
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::compositer::DIALOG);
    if (!dialog)
        return VN_displayStatusError("Cannot open Compositer dialog !");
    // Filled only when the user accepts. After CANCEL or NoInput, isAccepted is false and nothing
    // is composited.
    vn_Composite job;
    bool isAccepted = false;
    try {
        isAccepted = CompositeDialog(dialog).run(&job);
    } catch (const gl::NoInput &) { // no further input can come
    }
    // Closed before the work starts, so the job must not depend on any item of the dialog.
    VN_dialogClose(dialog);
    if (isAccepted)
        vn_compositePictures(job);
}
