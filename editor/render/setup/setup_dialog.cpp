// The render setup: what to render, which frames, the size, and the picture files. These settings are stored in
// VN_defaultControl when the user accepts; those in the dialogs behind its buttons, when these are accepted.

#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <utility>

#include "core/anim/always_evaluated.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/present_frame.h"
#include "core/model/view.h"
#include "core/mrTrans/tracer_run.h"
#include "core/picture/picture.h"
#include "core/render/hiddenline.h"
#include "core/render/sequence.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "dialogs/render_setup.h"
#include "draw/over_picture.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"
#include "editor/render/hidden_lines.h"
#include "editor/render/setup.h"
#include "editor/render/setup/parts.h"
#include "editor/render/subregion_tool.h"
#include "editor/render/view_render.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/file_browser.h"
#include "editor/view/draw_over.h"
#include "editor/view/refresh.h"
#include "editor/view/shading_dialog.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{
using enum dialogs::render_setup::Item;

// Sampling of the built-in renderer, kept while anti-aliasing is off or done by the hardware
struct Antialias {
    // Two is the lowest sampling that the anti-aliasing dialog accepts; 1 would mean that
    // anti-aliasing is off.
    int16_t method = VN_ANTIALIAS_FIXED, sampling = 2;
};
// Outlives the dialog. store() saves the method and sampling here before it overwrites them for
// switched-off anti-aliasing, and vn_dialogRender puts them back when the setup is opened again.
Antialias keptAntialias;

// State of one run of the setup. kind, format and the switches are working copies that reach
// VN_defaultControl in store(), while numbers and texts stay in the dialog's items until then.
// handle() passes each click on, and the show functions bring the items into line with the state.
// vn_dialogRender sets only `dialog`; the other members take their initializers, which run in the
// order of declaration. Therefore `control` has to stay before the members that read it, and
// `kind` before smoothsLines.
struct Setup {
    __VN_Dialog *dialog;
    VN_RenControl &control = VN_defaultControl;
    int kind = control.output, format = control.tracer.mrsubtop;
    int dither = control.dither != 0, blur = control.motnblur, fields = control.onfields;
    // Of the built-in renderer
    int32_t antialias = control.antalias == VN_ANTIALIAS_ADAPTIVE || control.sampling != 1;
    // For kinds that the hardware doesn't smooth this starts as on, so that changing to depth cue
    // or ghost proposes smoothing. For those two kinds it follows the stored method.
    int32_t smoothsLines = !isSmoothedByHardware() || control.antalias == VN_ANTIALIAS_HARDWARE;
    // Once set, it stays set until the setup closes. On a cancel it decides whether the method and
    // sampling chosen there survive.
    bool isAntialiasKept = false; // the anti-aliasing dialog was accepted

    // A view that shows only the scene, but has the shape of the background picture while the dialog needs that
    __VN_Grafport *shapedView = nullptr;
    // Has a meaning only while shapedView isn't null.
    float formerAspect = 1;

    bool isTracer() const { return kind == VN_RENDER_TRACER; }
    bool isBuiltIn() const { return kind == VN_RENDER_BUILT_IN; }
    bool isOverPicture() const { return kind == VN_RENDER_ROTO_WIRE || kind == VN_RENDER_ROTO_SHADED; }
    bool isSmoothedByHardware() const { return kind == VN_RENDER_DEPTH_CUE || kind == VN_RENDER_GHOST; }
    // Returns a reference, so that press() can flip the switch or hand its address to the dialog.
    // As there are two switches, turning smoothing off for ghost pictures leaves the built-in
    // renderer's anti-aliasing as it was.
    int32_t &antialiasSwitch() { return isSmoothedByHardware() ? smoothsLines : antialias; }

    void show();
    void showKind();
    void showGroups();
    void showPlace();
    void showSize(int typed);
    void fitFrames(int changed);
    void chooseKind(int chosen);
    bool fitViewToBackground(bool isChosen);
    void restoreViewShape();
    void browse();
    void chooseDatabase();
    void browseScript(int item, const char *prompt);
    void press(int item);
    void handle(int item);
    bool store();
    void start();
};
} // namespace

static void showNumber(__VN_Dialog *dialog, int item, int value)
{
    VN_setTexed(dialog, item, std::to_string(value).c_str());
}

// ---- Showing the settings ----

static std::string methodOf(const Setup &setup)
{
    const VN_RenControl &control = setup.control;
    const VN_MentalRay &tracer = control.tracer;
    if (setup.isTracer()) {
        const char *filter = tracer.mrfiltt == VN_TRACER_NO_FILTER ? "NONE"
                             : tracer.mrfiltt == VN_TRACER_GAUSS   ? "Gauss"
                             : tracer.mrfiltt == VN_TRACER_BOX     ? "Box"
                                                                   : "Tri";
        return std::string(tracer.mradapt ? "Adaptive (" : "Fixed (") + filter + ")";
    }
    if (setup.isSmoothedByHardware())
        return "Hardware";
    // With a maxlevel of 3 this gives "Supersampling-3". A sampling of 1 is shown as "Bartlett-2",
    // since two is the least once anti-aliasing is on.
    return control.antalias == VN_ANTIALIAS_ADAPTIVE
               ? "Supersampling-" + std::to_string(control.maxlevel)
               : "Bartlett-" + std::to_string(std::max<int>(control.sampling, 2));
}

void Setup::showGroups()
{
    const VN_MentalRay &tracer = control.tracer;
    const int isRendered = isBuiltIn() || isTracer();
    // Dithering and fields share one switch between both renderers, but anti-aliasing and blur
    // have separate ones for the tracer, which are read directly from its settings.
    const struct {
        int item, isOffered, on;
        std::string text;
    } groups[] = {{ANTIALIAS, isRendered || isSmoothedByHardware(),
                   isTracer() ? tracer.mrantali : antialiasSwitch(), methodOf(*this)},
                  {DITHER, isRendered, dither, control.noise ? "Active/noise" : "Active/noise off"},
                  {BLUR, isRendered, isTracer() ? tracer.mrmotblr : blur, "Active"},
                  {FIELDS, isRendered, fields, control.firstfld ? "Odd" : "Even"}};
    for (const auto &group : groups) { // a button, its label, and the text behind it
        // A group that the kind doesn't offer shows "Off" although its switch keeps its value, so
        // it shows "ON" again when the user returns to a suitable kind.
        const bool on = group.isOffered && group.on;
        VN_setItemTitle(dialog, group.item, on ? "ON" : "Off");
        // Relies on the numbering of the items: the label is the button's number plus 1, the text
        // plus 2.
        VN_setItemTitle(dialog, group.item + 2, on ? group.text.c_str() : "");
        for (int i = 0; i < 3; ++i)
            VN_setStateGhost(dialog, group.item + i, !group.isOffered);
    }
}

void Setup::showPlace()
{
    const bool saves = vn_itemIsOn(dialog, SAVE);
    for (const int item : {BROWSE, OUTPUT, FORMAT, DATABASE, DATABASE_NAME, CHAPTER_NAME})
        VN_setStateGhost(dialog, item, !saves);

    // "/film/pics/a" gives the folder "/film/pics/". Without a slash, rfind returns npos, adding 1
    // wraps to 0, and the folder is empty.
    const std::string path = vn_typedText(dialog, OUTPUT), folder = path.substr(0, path.rfind('/') + 1);
    // Stays null if there is no folder or no database is found, and both names are then shown
    // empty.
    VN_DbInfo *db = nullptr;
    int count = 0;
    if (!folder.empty())
        VN_dbDirSearchDatabaseFromPath(&VN_dbdir, folder.c_str(), VN_DBTSEARCH_INSIDE, &db, &count);
    VN_setItemTitle(dialog, DATABASE_NAME, db ? db->name : "");
    // The part of the folder below the database: with the database at "/db/film",
    // "/db/film/PICTURES/x/" leaves "/PICTURES/x/". The minimum is needed because substr throws if
    // it starts beyond the end, as it would with a database path longer than the folder.
    const std::string inside = db ? folder.substr(std::min(folder.size(), strlen(db->path))) : "";
    // Skips the slashes in front, so the name runs up to the next slash: "/PICTURES/x/" gives
    // "PICTURES". If only slashes are left, the folder is the database itself and no chapter is
    // shown.
    const size_t from = inside.find_first_not_of('/');
    VN_setItemTitle(dialog, CHAPTER_NAME,
                    from == inside.npos ? "" : inside.substr(from, inside.find('/', from) - from).c_str());
}

// Pictures that are drawn by a view show the highlighted view, whatever the scene's camera is: tells the user.
static void tellView()
{
    __VN_Grafport *view = nullptr;
    VN_windowGetHilite(&view);
    if (view && view->name && vn_showsScene(view))
        vn_printMessage(VN_SEVERITY_MESSAGE, "Pictures of this kind show the view \"%s\".", view->name);
}

// Line renders write line files, and drawn pictures have only one format.
void Setup::showKind()
{
    // Depends on the order of the kinds: everything up to VN_RENDER_HIDDEN2 counts as a line
    // render.
    const bool isRendered = isBuiltIn() || isTracer(), isLines = kind <= VN_RENDER_HIDDEN2;
    // Saving can't be turned off for the tracer, so the switch is set and then greyed. When the
    // user goes on to another kind, the switch can be used again but stays on.
    if (isTracer())
        VN_setStateItem(dialog, SAVE, 1);
    VN_setStateGhost(dialog, SAVE, isTracer());
    VN_setStateGhost(dialog, INCRUSTATION, isTracer());
    for (const int item : {ALL_ON, ALL_OFF, CUSTOM})
        VN_setStateGhost(dialog, item, !isRendered);
    VN_setStateGhost(dialog, SWITCHES, !isRendered || !vn_itemIsOn(dialog, CUSTOM));
    for (const int item : {REGION, REGION_FIRST})
        VN_setStateGhost(dialog, item, !isRendered);
    VN_setStateGhost(dialog, REGION_VALUES, !isRendered || !vn_itemIsOn(dialog, REGION));

    // The tracer keeps the format that was chosen for it, unless the line format is left over from
    // a line render: going from wire frame to the tracer changes it to VN_IMGFORMAT_PIC.
    if (isLines)
        format = VN_IMGFORMAT_LIN;
    else if (!isTracer() || format == VN_IMGFORMAT_LIN)
        format = VN_IMGFORMAT_PIC;
    // Entry i + 1 of the menu stands for format i. The tracer offers everything except the line
    // format; the other kinds leave only their own format usable.
    for (int i = VN_IMGFORMAT_PIC; i <= VN_IMGFORMAT_LIN; ++i)
        VN_setPopMenuGhost(dialog, FORMAT, i + 1, isTracer() ? i == VN_IMGFORMAT_LIN : i != format);
    VN_setPopMenuSel(dialog, FORMAT, /*menuId=*/1, format);
    VN_setPopMenuSel(dialog, KIND, /*menuId=*/1, kind);
    showGroups();
    showPlace();
    if (!isRendered)
        tellView();
}

// Shows the aspect of the camera's picture, which the height follows; with fields, it is even. typed: the item that the
// user changed
void Setup::showSize(int typed)
{
    float ratio = VN_getTexedFloat(dialog, RATIO);
    // Also catches zero and negative numbers. The automatic height is multiplied by the ratio, so
    // a ratio of 0 would always end at the smallest height.
    if (ratio < 0.0001f) {
        VN_statusDisplayMessage("Value of the ratio unit has been changed to 1", VN_SEVERITY_WARNING);
        VN_setTexed(dialog, RATIO, "1.000000");
        ratio = 1;
    }
    constexpr int maxSide = 32766; // limit of picture files, for each side
    const int width = std::clamp(VN_getTexedLong(dialog, WIDTH), 1, maxSide);
    // The text is replaced only if its number was out of range, so a valid entry isn't touched
    // while the user works on it.
    if (width != VN_getTexedLong(dialog, WIDTH))
        showNumber(dialog, WIDTH, width);
    int height = VN_getTexedLong(dialog, HEIGHT);
    // Without a camera there is no aspect to follow, and the typed height is used.
    if (const VN_Camera *camera = VN_procData->camera) {
        // Limited because it indexes the tables of names and aspects.
        const int shape = std::clamp(camera->pictureFormat, 0, int{VN_FORMAT_CUSTOM_SIZE});
        char text[64];
        snprintf(text, sizeof text, "%s (%1.3f)", VN_fmtName[shape], double(VN_fmtAspect[shape]));
        VN_setItemTitle(dialog, CAMERA_FORMAT, text);
        // A width of 721 with aspect 1.5 and ratio 1 gives 480.67, and adding 0.5 before the cut
        // rounds it to 481. A height that the user has just typed is left alone, even in automatic
        // mode.
        if (typed != HEIGHT && vn_itemIsOn(dialog, AUTOMATIC_HEIGHT))
            height = int(float(width) / VN_fmtAspect[shape] * ratio + 0.5f);
    }
    // Clearing the lowest bit makes the height even for fields: 481 becomes 480. A height of 1
    // would become 0, hence the lower limit of 2; the upper limit is even already.
    height = std::clamp(fields ? height & ~1 : height, fields ? 2 : 1, maxSide);
    if (height != VN_getTexedLong(dialog, HEIGHT))
        showNumber(dialog, HEIGHT, height);
}

// If first and last frame are reversed, the one that the user didn't change is set to the other.
void Setup::fitFrames(int changed)
{
    // A scene of a single frame would give a greatest step of 0, so at least 1 is allowed.
    const int first = VN_getTexedLong(dialog, FIRST_FRAME), last = VN_getTexedLong(dialog, LAST_FRAME),
              maxStep = std::max(VN_frameEnd - VN_frameStart, 1);
    // Item numbers tell the fields apart: those below LAST_FRAME belong to the first frame, those
    // from STEP on to the step. A step below 1 passes here and is raised by store().
    if (changed >= STEP) {
        if (VN_getTexedLong(dialog, STEP) <= maxStep)
            return;
        showNumber(dialog, STEP, maxStep);
        VN_statusDisplayMessage(("Value of the step has been changed to " + std::to_string(maxStep)).c_str(),
                                VN_SEVERITY_WARNING);
    } else if (first > last) {
        // With 50 as first and 30 as last frame, the last becomes 50 if the user changed the
        // first, and the first becomes 30 if the user changed the last.
        const bool isFirst = changed < LAST_FRAME;
        const int typed = isFirst ? first : last;
        showNumber(dialog, isFirst ? LAST_FRAME : FIRST_FRAME, typed);
        vn_printMessage(VN_SEVERITY_MESSAGE, "The %s frame is now %d, too", isFirst ? "last" : "first",
                        typed);
    }
}

// If the user hasn't chosen a part of the scene, proposes all of it, even if its length has changed.
static vn_RenderedFrames proposedFrames(const VN_RenControl &control)
{
    const vn_RenderedFrames chosen = {control.rstrtfrm, control.rendfrm};
    // store() notes the scene's range at that time as wholeFilm. If 1 to 100 was stored for a
    // scene of 1 to 100 that now ends at 150, the two are equal and 1 to 150 is proposed. A stored
    // 20 to 40 differs and is kept within the scene.
    if (chosen == vn_savedState(vn_currentDict()).wholeFilm)
        return {VN_frameStart, VN_frameEnd};
    return {std::max(chosen.first, VN_frameStart), std::min(chosen.last, VN_frameEnd)};
}

void Setup::show()
{
    VN_setSliderMinMaxi(dialog, STEP, 1, std::max(VN_frameEnd - VN_frameStart, 1));
    const vn_RenderedFrames frames = proposedFrames(control);
    showNumber(dialog, FIRST_FRAME, frames.first);
    showNumber(dialog, LAST_FRAME, frames.last);
    showNumber(dialog, STEP, control.rfrminc);
    VN_setStateItem(dialog, SAVE, control.outtofil);
    VN_setTexed(dialog, OUTPUT, control.rleprefx ? control.rleprefx : "");
    VN_setTexed(dialog, RATIO, std::to_string(control.ratio).c_str());
    VN_setStateItem(dialog, AUTOMATIC_HEIGHT, control.resautoy);
    VN_setStateItem(dialog, OWN_HEIGHT, !control.resautoy);
    showNumber(dialog, WIDTH, control.xres);
    showNumber(dialog, HEIGHT, control.yres);
    // Reads the items filled above, so it has to come after them. With 0 as the typed item, an
    // automatic height is worked out anew.
    showSize(/*typed=*/0);

    // Counts the switches, which works as long as each holds 0 or 1: five means all on, none all
    // off, and one to four a custom choice.
    const int on = control.do2dtxt + control.do3dtxt + control.doreflct + control.dorefrct + control.doshadow;
    VN_setStateItem(dialog, ALL_ON, on == 5);
    VN_setStateItem(dialog, ALL_OFF, on == 0);
    VN_setStateItem(dialog, CUSTOM, on > 0 && on < 5);
    VN_setTexed(dialog, PRE_SCRIPT, control.prescrpt ? control.prescrpt : "");
    VN_setTexed(dialog, POST_SCRIPT, control.pstscrpt ? control.pstscrpt : "");
    VN_setStateItem(dialog, REGION, control.rndsbfrm);
    VN_setStateItem(dialog, REGION_FIRST, control.rnddwsub);
    // Comes last because it greys items according to the states of SAVE, CUSTOM and REGION and
    // reads the output path, which have all been set above.
    showKind();
}

// ---- Choices of the user ----

// Gives the view the shape of its background picture, for renders over a picture. When the user chooses such a render,
// the picture is asked for if there is none, and determines the size.
bool Setup::fitViewToBackground(bool isChosen)
{
    __VN_Grafport *view = nullptr;
    VN_windowViewGetHilite(&view);
    if (!view)
        view = VN_mdlPers;
    VN_Picture header;
    // A valid picture is enough. Otherwise the user is asked only after choosing this kind, and
    // the picture is checked again, since the dialog may be accepted without a usable one. Either
    // check fills `header` for the size below.
    if (!view || (!VN_dovPictValid(view, &header) &&
                  !(isChosen && VN_dialogDrawOver(view) && VN_dovPictValid(view, &header))))
        return false;
    // A view that is already shown over its picture has the right shape and must not be changed
    // back later. For others, the aspect has to be read before the calls below fit the view to the
    // picture.
    if (!vn_isOverPicture(*view)) {
        shapedView = view;
        formerAspect = view->camera->aspect;
    }
    VN_dovPictSetPos(view);
    VN_dovSetViewport(view);
    VN_doSaveCamPos(view);
    // When the setup merely opens with such a kind, the stored size is kept.
    if (isChosen) {
        showNumber(dialog, WIDTH, header.width);
        showNumber(dialog, HEIGHT, header.height);
        // Passing HEIGHT keeps the automatic height from replacing the picture's own height.
        showSize(HEIGHT);
    }
    return true;
}

void Setup::restoreViewShape()
{
    // Clears the member, so that a second call does nothing: both chooseKind() and the end of the
    // dialog call this.
    __VN_Grafport *view = std::exchange(shapedView, nullptr);
    if (!view)
        return;
    if (view->camera->viewType == VN_VIEW_PERSPECTIVE)
        vn_doRestoreFormat(view);
    // Set after the format has been restored, so that the remembered aspect has the last word, and
    // before the viewport is worked out again.
    view->camera->aspect = formerAspect;
    VN_getWindowViewport(view);
}

void Setup::chooseKind(int chosen)
{
    // Done before the new kind is set, even when changing between two kinds over a picture; the
    // view is then shaped afresh below.
    if (shapedView) {
        restoreViewShape();
        showSize(/*typed=*/0);
    }
    kind = chosen;
    // Without a picture the kind falls back to the built-in renderer before showKind() runs, so
    // the menu shows what will really be used.
    if (isOverPicture() && !fitViewToBackground(/*isChosen=*/true)) {
        VN_statusDisplayMessage("No background picture: back to the built-in renderer.", VN_SEVERITY_WARNING);
        kind = VN_RENDER_BUILT_IN;
    }
    showKind();
}

void Setup::browse()
{
    char *suffix = VN_getRenderImgSuffix(format);
    const char *const suffixes[] = {suffix};
    const TemporaryValue output(VN_pDbiout), library(VN_pDbLib);
    char *name = nullptr, *folder = nullptr, *chosen = nullptr;
    int level = VN_DBLEVEL_DATABASES;
    if (VN_dbSaveFile(chapters::renderPictures, /*nbSuffixes=*/1, suffixes, &level, /*keepDb=*/0,
                      VN_DBMODE_SAVE, &name, &folder, &chosen) == 1 &&
        name) {
        const std::string file = VN_strStripDigit(name);
        // An absolute name is taken as it is; "pic" with the folder "/film" becomes "/film/pic".
        VN_setTexed(dialog, OUTPUT,
                    file.starts_with('/') || !folder ? file.c_str()
                                                     : (std::string(folder) + "/" + file).c_str());
    }
    // These strings belong to this function. After a cancel some can still be null, which free
    // accepts.
    for (char *text : {name, folder, chosen, suffix})
        free(text);
    showPlace();
}

// Pictures are saved in the database's RENDER_PICTURES or, in old databases, in PICTURES.
static bool ensurePictureChapter(VN_DbInfo *db)
{
    // Besides checking, this makes the chapter the database's current one and builds its path.
    // After a success, curChapPath therefore leads to the chapter that was found, and
    // chooseDatabase() relies on that.
    const auto isWritable = [db](VN_ChapKind chapter) {
        VN_dbSetChapter(db, VN_dbed.chapters[VN_dbcid.id[chapter]].name);
        VN_dbfilepathBuild(db);
        // Creating files in a directory takes permission both to write to it and to search it.
        return VN_dbChapterCheckAccess(db, W_OK | X_OK) != 0;
    };
    if (isWritable(VN_CHAP_RENDER_PICTURES))
        return true;
    if (VN_dialogRequest2("Impossible to save in Chapter: RENDER_PICTURES",
                          "It cannot be found or write access is denied", "Ok to try to create the chapter?",
                          "Ok", "Cancel") == 0) {
        VN_dbDatabaseCreateAChapter(&VN_dbed, db, VN_dbcid.id[VN_CHAP_RENDER_PICTURES], /*noRecord=*/0);
        // Checked again, because creating the chapter can fail. In that case, as after "Cancel",
        // PICTURES is tried.
        if (isWritable(VN_CHAP_RENDER_PICTURES))
            return true;
    }
    return isWritable(VN_CHAP_PICTURES);
}

void Setup::chooseDatabase()
{
    const TemporaryValue output(VN_pDbiout); // the dialog sets it
    int chapter = -1;
    const int isChosen = VN_dialogDatabases(VN_pDbiout, &VN_dbed, &chapter, VN_DBMODE_PLACE,
                                            VN_DBLEVEL_DATABASES, /*nbSuffixes=*/0, /*suffixes=*/nullptr,
                                            /*multiple=*/0, /*canBeViewed=*/0, /*lastLevel=*/nullptr,
                                            /*directory=*/nullptr, /*suffix=*/nullptr);
    VN_DbInfo *const chosen = VN_pDbiout;
    if (!isChosen || !chosen)
        return;
    if (!ensurePictureChapter(chosen))
        return VN_statusDisplayMessage("The rendering database has no chapter for pictures.",
                                       VN_SEVERITY_WARNING);
    const std::string path = vn_typedText(dialog, OUTPUT);
    // Only the folder changes; the name after the last slash is kept. No slash is added between
    // the two, so curChapPath has to end in one.
    VN_setTexed(dialog, OUTPUT, (chosen->curChapPath + path.substr(path.rfind('/') + 1)).c_str());
    showPlace();
}

void Setup::browseScript(int item, const char *prompt)
{
    // A copy of the text rather than the pointer, since VN_cwd is set again below, whether or not
    // a script was chosen.
    const std::string former = VN_cwd ? VN_cwd : "";
    // Null leaves the item's text unchanged. Otherwise the string belongs to this function and is
    // freed once the item has been set from it.
    if (char *script = VN_dialogGetIconFileNamePath("", nullptr, prompt, VN_cwd)) {
        VN_setTexed(dialog, item, script);
        free(script);
    }
    VN_strSet(&VN_cwd, former.c_str());
    VN_dialDraw(dialog, VN_DIALOG_REDRAW);
}

// Buttons open their dialogs; the middle mouse button only switches the option on or off.
void Setup::press(int item)
{
    VN_MentalRay &tracer = control.tracer;
    const bool switches = VN_activeDialEvent->value == gl::MIDDLEMOUSE;
    if (item == ANTIALIAS && isTracer()) {
        // The tracer's switches have no working copy: they change in VN_defaultControl at once and
        // stay changed if the setup is cancelled.
        if (switches)
            tracer.mrantali = !tracer.mrantali;
        else
            vn_tracerAntialiasDialog();
    } else if (item == ANTIALIAS && switches) {
        antialiasSwitch() = !antialiasSwitch();
    } else if (item == ANTIALIAS) {
        // The dialog edits the switch in this struct, but the method and sampling in
        // VN_defaultControl. An accepted dialog is remembered even if a later one is cancelled.
        isAntialiasKept |= vn_antialiasDialog(&antialiasSwitch()) != 0;
    } else if (item == DITHER) {
        if (switches)
            dither = !dither;
        else if (vn_ditherDialog())
            dither = control.dither != 0;
    } else if (item == BLUR && isTracer()) {
        if (switches)
            tracer.mrmotblr = !tracer.mrmotblr;
        else
            vn_tracerBlurDialog();
    } else if (item == BLUR) {
        if (switches)
            blur = !blur;
        else if (vn_blurDialog())
            blur = control.motnblur;
    } else if (item == FIELDS) {
        if (switches)
            fields = !fields;
        else if (vn_fieldsDialog())
            fields = control.onfields;
        // Turning fields on may require an even height. With HEIGHT as the typed item the present
        // height is only rounded, 481 to 480, and not derived from the camera again.
        showSize(HEIGHT);
    }
    showGroups();
}

void Setup::handle(int item)
{
    // The items for first frame, last frame and step are numbered from FIRST_FRAME up to, but not
    // including, SAVE.
    if (item >= FIRST_FRAME && item < SAVE)
        return fitFrames(item);
    switch (item) {
    case KIND:
        chooseKind(VN_popupGetSelItem(dialog, KIND));
        break;
    case FORMAT:
        format = VN_popupGetSelItem(dialog, FORMAT);
        break;
    case SAVE:
        vn_flipItem(dialog, SAVE);
        showPlace();
        break;
    case OUTPUT:
        showPlace();
        break;
    case BROWSE:
        browse();
        break;
    case DATABASE:
        chooseDatabase();
        break;
    case WIDTH:
    case HEIGHT:
    case RATIO:
        showSize(item);
        break;
    case AUTOMATIC_HEIGHT:
    case OWN_HEIGHT:
        vn_chooseRadio(dialog, std::initializer_list<int>{AUTOMATIC_HEIGHT, OWN_HEIGHT}, item);
        showSize(/*typed=*/0);
        break;
    case OPTIONS:
        if (isTracer())
            vn_dialogTracerOptions();
        else if (kind == VN_RENDER_HARDWARE)
            VN_dialogHardShade(vn_glRenderProps());
        else
            vn_renderOptionsDialog(kind);
        break;
    case ALL_ON:
    case ALL_OFF:
    case CUSTOM:
        vn_chooseRadio(dialog, std::initializer_list<int>{ALL_ON, ALL_OFF, CUSTOM}, item);
        // The single switches can be edited only for a custom choice; store() sets them together
        // for the other two.
        VN_setStateGhost(dialog, SWITCHES, item != CUSTOM);
        break;
    case SWITCHES:
        vn_renderSwitchesDialog();
        break;
    case INCRUSTATION:
        vn_dialogIncrustation();
        break;
    case PRE_SCRIPT_BROWSE:
        browseScript(PRE_SCRIPT, "Pre-frame Script:");
        break;
    case POST_SCRIPT_BROWSE:
        browseScript(POST_SCRIPT, "Post-frame Script:");
        break;
    case REGION:
        // Uses the state after the flip: the values can be edited as soon as the region is on.
        VN_setStateGhost(dialog, REGION_VALUES, !vn_flipItem(dialog, REGION));
        break;
    case REGION_FIRST:
        vn_flipItem(dialog, REGION_FIRST);
        break;
    case REGION_VALUES:
        // Passes the size shown in the dialog, which may not have been stored yet, so that pixels
        // and percentages fit the picture to come.
        vn_dialogSubregion(VN_getTexedLong(dialog, WIDTH), VN_getTexedLong(dialog, HEIGHT));
        break;
    case ANTIALIAS:
    case DITHER:
    case BLUR:
    case FIELDS:
        press(item);
        break;
    default:
        break;
    }
}

// ---- Storing the settings ----

// Returns false if the pictures can't be written there; the user has been told.
bool Setup::store()
{
    // The checks come before anything is written, so after a failure the stored path and frames
    // are unchanged and the dialog goes on.
    std::string output = vn_typedText(dialog, OUTPUT);
    if (vn_itemIsOn(dialog, SAVE) && (output.empty() || output.ends_with('/'))) {
        VN_displayStatusError("Name the pictures.");
        return false;
    }
    // Only a bare name is moved to the picture folder: "pic" gets VN_picturePath in front, while
    // "sub/pic" stays relative to the working directory.
    if (!output.starts_with('/') && output.find('/') == output.npos && VN_picturePath)
        output = std::string(VN_picturePath) + "/" + output;
    const std::string folder = output.substr(0, output.rfind('/') + 1);
    // An empty folder means the working directory, which access needs as ".".
    if (vn_itemIsOn(dialog, SAVE) && access(folder.empty() ? "." : folder.c_str(), W_OK) != 0) {
        VN_displayStatusError((folder + ": " + strerror(errno)).c_str());
        return false;
    }
    VN_strSet(&control.rleprefx, output.c_str());
    VN_strSet(&control.prescrpt, vn_typedText(dialog, PRE_SCRIPT).c_str());
    VN_strSet(&control.pstscrpt, vn_typedText(dialog, POST_SCRIPT).c_str());

    // The settings have 16 bits, so numbers are limited before the conversion: 40000 becomes 32767
    // instead of wrapping to a negative number.
    const auto typed = [this](int item, int min) {
        return int16_t(std::clamp(VN_getTexedLong(dialog, item), min, 32767));
    };
    control.resmline = control.yres - 1;
    control.rstrtfrm = typed(FIRST_FRAME, -32768);
    control.rendfrm = typed(LAST_FRAME, -32768);
    // A reversed range becomes the single first frame: 50 to 30 is stored as 50 to 50.
    if (control.rendfrm < control.rstrtfrm)
        control.rendfrm = control.rstrtfrm;
    // Remembered for proposedFrames(), which compares it with the stored frames at the next
    // opening.
    vn_savedState(vn_currentDict()).wholeFilm = {VN_frameStart, VN_frameEnd};
    control.rfrminc = typed(STEP, 1);
    // Corrects width, height and ratio in the items, so it has to run before they are read.
    showSize(/*typed=*/0);
    control.xres = typed(WIDTH, 1);
    control.yres = typed(HEIGHT, 1);
    control.ratio = VN_getTexedFloat(dialog, RATIO);
    control.resautoy = int16_t(vn_itemIsOn(dialog, AUTOMATIC_HEIGHT));
    control.outtofil = int16_t(vn_itemIsOn(dialog, SAVE));
    control.rndsbfrm = int16_t(vn_itemIsOn(dialog, REGION));
    control.rnddwsub = int16_t(vn_itemIsOn(dialog, REGION_FIRST));
    // For a custom choice the switches dialog has already stored the values. Otherwise all six,
    // including the common texture switch, are set from ALL_ON.
    if (!vn_itemIsOn(dialog, CUSTOM))
        for (int16_t *setting : {&control.dotxt, &control.do2dtxt, &control.do3dtxt, &control.doreflct,
                                 &control.dorefrct, &control.doshadow})
            *setting = int16_t(vn_itemIsOn(dialog, ALL_ON));

    control.dither = dither;
    control.motnblur = int16_t(blur);
    control.onfields = int16_t(fields);
    // Has to be saved before the lines below replace the values with those for switched-off
    // anti-aliasing.
    keptAntialias = {control.antalias, control.sampling};
    if (!antialias)
        control.sampling = 1;
    VN_validRenControlOutput(&control, kind); // also sets the hardware's method
    // Has to follow the validation, which would otherwise bring the hardware's method back. A
    // fixed method with a sampling of 1 is what Setup reads as "off" at the next opening.
    if (!antialiasSwitch()) {                 // one sample for each pixel
        control.antalias = VN_ANTIALIAS_FIXED;
        control.sampling = 1;
    }
    control.dispfb = 1;
    // The other kinds need no stored format, because showKind() derives it from the kind.
    if (isTracer())
        control.tracer.mrsubtop = format;
    return true;
}

// Lets the user drag the part of the picture to be rendered, if the settings want that. False: cancelled
static bool askForRegion()
{
    const VN_RenControl &control = VN_defaultControl;
    // Both switches have to be on before the user is asked; in all other cases the render goes
    // ahead at once.
    return !control.rndsbfrm || !control.rnddwsub || VN_doSubregion(control.xres, control.yres);
}

void Setup::start()
{
    // "/film/pics/a" gives "/film/pics". store() has set the path before this runs.
    const std::string folder = std::filesystem::path(control.rleprefx).parent_path();
    // The length test leaves out an empty folder and the root directory.
    if (folder.size() > 1 && std::filesystem::is_directory(folder))
        VN_strSet(&VN_flipbookPath, folder.c_str());

    // Both objects live until the end of this function, so they cover whichever render the switch
    // starts.
    const vn_AlwaysEvaluated evaluated;
    const vn_BackToPresentFrame present;
    switch (kind) {
    case VN_RENDER_WIRE:
        VN_sequenceWireFrame();
        break;
    case VN_RENDER_HIDDEN1:
    case VN_RENDER_HIDDEN2:
        vn_drawHiddenLineSequence(kind == VN_RENDER_HIDDEN1);
        VN_sceneStepFrame(/*next=*/0, /*previous=*/0, /*first=*/0, /*last=*/0);
        break;
    case VN_RENDER_DEPTH_CUE:
        VN_renderSgi(VN_DISPLAY_DEPTH, vn_glRenderProps());
        break;
    case VN_RENDER_HARDWARE:
        VN_renderSgi(VN_DISPLAY_SHADE, vn_glRenderProps());
        break;
    case VN_RENDER_GHOST:
        VN_renderSgi(VN_DISPLAY_GHOST, vn_glRenderProps());
        break;
    case VN_RENDER_ROTO_WIRE:
        VN_renderSgi(VN_DISPLAY_ROTO_W, vn_glRenderProps());
        break;
    case VN_RENDER_ROTO_SHADED:
        VN_renderSgi(VN_DISPLAY_ROTO_SH, vn_glRenderProps());
        break;
    case VN_RENDER_TRACER:
        // The region is asked for only if the window check succeeds, and a cancelled region starts
        // no render.
        if (VN_checkHighlightedWindow() && askForRegion())
            VN_sequenceRenderMental(/*batch=*/0);
        break;
    default:
        if (askForRegion())
            VN_sequenceRender();
    }
    gl::qreset(); // what was pressed during the render
}

void vn_dialogRender()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_RenControl &control = VN_defaultControl;
    // Has to be created before the kept values are put into `control`: its initializers read from
    // there whether anti-aliasing is on, and a kept sampling of 2 would look like "on".
    Setup setup{dialog};
    const Antialias former = {control.antalias, control.sampling};
    // With a stored sampling of 1, for example, `control` gets the kept method and sampling, so
    // the group shows a usable choice once the user switches it on.
    if (!setup.antialias || former.method == VN_ANTIALIAS_HARDWARE) // used when anti-aliasing is switched on
        control.antalias = keptAntialias.method;
    if (!setup.antialias)
        control.sampling = keptAntialias.sampling;
    if (setup.isOverPicture())
        setup.fitViewToBackground(/*isChosen=*/false);
    setup.show();
    VN_dialogDraw(dialog);

    int item = 0;
    // A failed store() keeps the dialog open for OK and START alike; CANCEL leaves without
    // storing.
    while (item != CANCEL && !((item == OK || item == START) && setup.store())) {
        item = vn_dialogGetItem(dialog);
        // OK, CANCEL and START are handled by the loop itself, which relies on their numbers being
        // no higher than START.
        if (item > START)
            setup.handle(item);
    }
    // A cancel has to undo the kept values that were put into `control` above. An accepted
    // anti-aliasing dialog counts all the same, but only while the switch is on, since "off" is
    // stored as a sampling of 1. A former hardware method returns in any case.
    const bool keepsAntialias = setup.antialias && setup.isAntialiasKept;
    if (item == CANCEL && (!keepsAntialias || former.method == VN_ANTIALIAS_HARDWARE))
        control.antalias = former.method;
    if (item == CANCEL && !keepsAntialias)
        control.sampling = former.sampling;
    // Done for every way out, so a render also starts with the view in its own shape.
    setup.restoreViewShape();
    VN_dialogClose(dialog);
    // Runs after the dialog has closed, so start() must use only the state in the struct and in
    // VN_defaultControl, not the dialog's items.
    if (item == START)
        setup.start();
}
