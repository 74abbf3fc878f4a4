// Makes changed copies of picture files: mirrored, resized, rotated

#include <math.h>

#include <initializer_list>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/picture/picture_edit.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/picture_effect.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/picture/screen_picture.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/file_lists.h"
#include "editor/ui/file_view.h"
#include "platform/gl/gl.h"

using enum dialogs::picture_effect::Item;

namespace
{

// What the user asks for
struct Effect {
    bool mirrors, isUpsideDown;
    // Quarter turns, 0 to 3
    int quarters;
    int scaling;        // an item: NO_SCALE, BY_FACTORS or TO_SIZE
    float across, down; // factors, or the new size in pixels
    // Both count only with BY_FACTORS: whether the factors are whole numbers, and whether they
    // divide the size instead of multiplying it.
    bool isWhole, reduces;
    float blur; // radius; below 0.1: no filter
};

// Returns false so that it can end a chain of conditions, as in apply().
bool refuse(const char *reason)
{
    VN_displayStatusError(reason);
    return false;
}

bool scaleByBlocks(const Effect &effect, float across, float down, VN_Picture *picture)
{
    // Fractions are cut off: 2.7 becomes 2, and 0.5 becomes 0, which is refused. The limit comes
    // before the conversion, because a float too large for an int has no defined result.
    const int x = int(fminf(across, INT16_MAX)), y = int(fminf(down, INT16_MAX));
    if (x < 1 || y < 1)
        return refuse("Scaling factors must be integers larger than 0.");
    // Reducing takes the factors themselves, enlarging the final size: 200 pixels by 3 make 600.
    return effect.reduces
               ? vn_pictureReduce(picture, x, y)
               : vn_pictureScale(picture, picture->width * x, picture->height * y, VN_FILTER_BLOCKS);
}

bool scale(const Effect &effect, VN_Picture *picture)
{
    float across = effect.across, down = effect.down;
    // A size becomes a factor, so that the rest works for both kinds of input: 200 pixels for a
    // picture 400 wide give 0.5. A size below 1 counts as not given.
    if (effect.scaling == TO_SIZE) {
        across = across >= 1 ? across / picture->width : 0;
        down = down >= 1 ? down / picture->height : 0;
    }
    // If only one factor is given, the proportions stay.
    if (across < 0.0001f)
        across = down < 0.0001f ? 1 : down;
    if (down < 0.0001f)
        down = across;
    if (effect.scaling == BY_FACTORS && effect.isWhole)
        return scaleByBlocks(effect, across, down, picture);
    // The user gives a divisor here: 4 becomes the factor 0.25.
    if (effect.scaling == BY_FACTORS && effect.reduces) {
        across = 1 / across;
        down = 1 / down;
    }
    // The horizontal factor alone decides. Shrinking takes AREA; otherwise a blur of at least 0.1
    // selects MITCHELL, and less than that LINEAR.
    const vn_PictureFilter filter = across < 1            ? VN_FILTER_AREA
                                    : effect.blur >= 0.1f ? VN_FILTER_MITCHELL
                                                          : VN_FILTER_LINEAR;
    // Rounds to the nearest pixel and keeps the size between 1 and 40000: 333 pixels by 0.5 give
    // 166.5, which becomes 167.
    const auto size = [](float pixels) { return int(fminf(fmaxf(pixels + 0.5f, 1), 40000)); };
    return vn_pictureScale(picture, size(float(picture->width) * across), size(float(picture->height) * down),
                           filter, fmaxf(effect.blur, 1));
}

bool apply(const Effect &effect, const std::string &from, const std::string &to)
{
    VN_Picture picture = {};
    if (!VN_pictureRead(from.c_str(), &picture))
        return refuse("Unable to read input file.");
    const bool isRender = picture.renderMark == VN_PICTURE_COMPLETE; // then the copy is marked, too
    if (effect.mirrors)
        vn_pictureMirror(&picture);
    if (effect.isUpsideDown)
        VN_pictureFlipY(&picture);
    // Scaling comes before turning, so across and down refer to the picture as it is in the file.
    // A picture of 400 by 200, scaled to 200 by 100 and turned by one quarter, ends up 100 by 200.
    // If scaling fails, the turn is skipped.
    bool isDone = (effect.scaling == NO_SCALE || scale(effect, &picture) ||
                   refuse("The picture can't have that size")) &&
                  vn_pictureTurn(&picture, effect.quarters);
    // Nothing is written unless all steps before succeeded. The mark goes on the written file, so
    // it has to come second.
    if (isDone)
        isDone = (VN_pictureWrite(to.c_str(), &picture, "Produced by VANTOR's effect") &&
                  (!isRender || vn_markRendered(vn_withSuffix(to, "pic").c_str()))) ||
                 refuse("Unable to write output file");
    VN_pictureDispose(&picture);
    return isDone;
}

// Owns its copy of the directory's path and the list of files, but not the dialog, which must
// still be open when the destructor runs.
class EffectDialog
{
  public:
    explicit EffectDialog(__VN_Dialog *opened)
        : dialog(opened), directory(stringCopy(vn_currentDirectory().c_str()))
    {
        list();
        VN_setItemTitle(dialog, MESSAGE, "");
        showUsable();
    }
    ~EffectDialog()
    {
        // The program's current directory becomes the one last shown here.
        VN_strSet(&VN_cwd, directory);
        // The view is emptied before the entries it shows are released.
        VN_setTexview(dialog, FILES, /*count=*/0, /*entries=*/nullptr);
        VN_textListDispose(&files);
        free(directory);
    }
    // A copy would release the directory and the list a second time.
    EffectDialog(const EffectDialog &) = delete;

    void run()
    {
        VN_dialogDraw(dialog);
        for (int item; (item = VN_dialogGetEvent(dialog)) != EXIT;)
            if (item > 0) {
                handle(item);
                VN_dialDraw(dialog, VN_DIALOG_REDRAW);
            }
    }

  private:
    bool isOn(int item) const { return vn_itemIsOn(dialog, item); }

    void choose(std::initializer_list<int> group, int item) const { vn_chooseRadio(dialog, group, item); }

    void showUsable() const
    {
        const bool byFactors = isOn(BY_FACTORS);
        for (const int item : {WHOLE, ANY, REDUCE, ENLARGE})
            VN_setStateGhost(dialog, item, !byFactors);
        // A filter can be chosen for a new size, or for enlarging by any factor. Whole factors
        // work in blocks, and reducing ignores the choice.
        const bool canFilter = isOn(TO_SIZE) || (byFactors && isOn(ANY) && isOn(ENLARGE));
        VN_setStateGhost(dialog, FILTER, !canFilter);
        VN_setStateGhost(dialog, BLUR, !canFilter || !isOn(FILTER));
    }

    // ---- Files

    void list()
    {
        // Also called after a picture was written, so that a new file appears in the list. The old
        // entries go first, because `files` then receives the new ones.
        VN_textListDispose(&files);
        VN_directoryFillScroll(dialog, FILES, directory, ".pic", /*unused=*/0, &files);
        VN_setItemTitle(dialog, DIRECTORY, directory);
    }

    std::string inDirectory(const std::string &name) const
    {
        // The joined path belongs to the caller, hence the copy and the free(). If there is none,
        // the result is empty.
        char *path = VN_strAddDir(directory, name.c_str());
        const std::string result = path ? path : "";
        free(path);
        return result;
    }

    void clickFile()
    {
        const int row = VN_activeDialEvent->x;
        VN_setItemTitle(dialog, MESSAGE, "");
        // The click may have been below the last entry.
        if (!files || row < 0 || row >= files->count)
            return;
        const __VN_Textnode &entry = files->entries[row];
        // Entries with a kind are directories: a single click does nothing, a double-click enters.
        // The directory is passed by address, since its string is replaced on the way.
        if (entry.kind) {
            if (VN_activeDialEvent->type != VN_EVENT_DIALOG_DOUBLE)
                return;
            if (VN_directoryChangeScroll(dialog, FILES, &directory, stringCopy(entry.text), ".pic",
                                         /*unused=*/0, &files))
                VN_setItemTitle(dialog, DIRECTORY, directory);
            else
                VN_setItemTitle(dialog, MESSAGE, "Access refused");
            return;
        }
        selected = inDirectory(entry.text);
        int width = 0, height = 0;
        VN_pictureGetDimensions(selected.c_str(), &width, &height);
        VN_setItemTitle(dialog, SELECTED, entry.text);
        VN_setItemTitle(dialog, WIDTH, std::to_string(width).c_str());
        VN_setItemTitle(dialog, HEIGHT, std::to_string(height).c_str());
    }

    // ---- The dialog

    void handle(int item)
    {
        switch (item) {
        case FILES:
            return clickFile();
        case NO_SCALE:
        case BY_FACTORS:
        case TO_SIZE:
            choose({NO_SCALE, BY_FACTORS, TO_SIZE}, item);
            return showUsable();
        case WHOLE:
        case ANY:
            choose({WHOLE, ANY}, item);
            return showUsable();
        case REDUCE:
        case ENLARGE:
            choose({REDUCE, ENLARGE}, item);
            return showUsable();
        case SHOW:
        case MIRROR:
        case UPSIDE_DOWN:
        case FILTER:
            VN_setStateItem(dialog, item, !isOn(item));
            return showUsable();
        case APPLY:
            return applyEffect();
        default:
            // The four turn items have consecutive numbers. Their distance from FIRST_TURN is the
            // number of quarter turns, as read() expects.
            if (item >= FIRST_TURN && item < FIRST_TURN + 4)
                choose({FIRST_TURN, FIRST_TURN + 1, FIRST_TURN + 2, FIRST_TURN + 3}, item);
        }
    }

    Effect read() const
    {
        Effect effect = {};
        effect.mirrors = isOn(MIRROR);
        effect.isUpsideDown = isOn(UPSIDE_DOWN);
        for (int i = 0; i < 4; ++i)
            if (isOn(FIRST_TURN + i))
                effect.quarters = i;
        effect.scaling = isOn(BY_FACTORS) ? BY_FACTORS : isOn(TO_SIZE) ? TO_SIZE : NO_SCALE;
        effect.across = VN_getTexedFloat(dialog, ACROSS);
        effect.down = VN_getTexedFloat(dialog, DOWN);
        effect.isWhole = isOn(WHOLE);
        effect.reduces = isOn(REDUCE);
        // With the filter off, 0 stays below the limit of 0.1 in scale(), whatever the field
        // contains.
        effect.blur = isOn(FILTER) ? VN_getTexedFloat(dialog, BLUR) : 0;
        return effect;
    }

    void applyEffect()
    {
        const std::string name = vn_typedText(dialog, NEW_NAME);
        if (selected.empty() || name.empty())
            return VN_setItemTitle(dialog, MESSAGE, "Choose a picture, and name the new one");
        VN_setItemTitle(dialog, MESSAGE, "");
        // A name with a slash is taken as a path of its own; any other goes into the directory
        // shown.
        const std::string path = name.find('/') == name.npos ? inDirectory(name) : name;
        // Asks with the suffix added, as the question is about the file on disk.
        if (!vn_mayReplace({vn_withSuffix(path, "pic")}))
            return;
        vn_statusWork("Changing the picture, please wait...");
        const bool isDone = apply(read(), selected, path);
        list();
        // The message from refuse() stays in the status line instead of "Done".
        if (!isDone)
            return;
        VN_displayStatus("Done");
        if (isOn(SHOW)) {
            VN_dialogClosedTmp();
            vn_fileShow(path.c_str(), /*pixelRatio=*/0);
            VN_dialogOpenTmp();
        }
    }

    __VN_Dialog *dialog;
    char *directory;
    VN_Textlist *files = nullptr;
    // Path of the selected file, kept from one time to the next: the user can change the directory meanwhile.
    static inline std::string selected;
};
} // namespace

int vn_pictureEffectDialog()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 1;
    try {
        // The temporary object is destroyed at the end of this statement, also when NoInput is
        // thrown. Its destructor still uses the dialog, so VN_dialogClose() has to come
        // afterwards.
        EffectDialog(dialog).run();
    } catch (const gl::NoInput &) { // no further input can come
    }
    VN_dialogClose(dialog);
    return 1;
}
