// The dialog for the picture behind a view: one file, or a numbered sequence

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <string>
#include <tuple>

#include "core/database/chapters.h"
#include "core/dialog/typed_text.h"
#include "core/matter/own_picture.h"
#include "core/matter/picture_path.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/rotoscopy.h"
#include "editor/database/chosen_file.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/draw_over.h"

using enum dialogs::rotoscopy::Item;

// Lets the user choose the picture behind a view and stores the choice in view->rotoSettings.
// VN_dialogDrawOver runs the dialog: fill() copies the settings into it, browse() and chooseKind()
// react to its items, and accept() reads everything back. Only accept() changes the settings, and
// it drops the pictures in memory if something differs. After a change the picture is placed and
// the camera starts again without zoom and pan.
static constexpr int onlySequences[] = {FIRST,        LAST,         STEP,          FIRST_LABEL,   LAST_LABEL,
                                        STEP_LABEL,   START,        START_LABEL,   FULL_LABEL,    NB_FULL,
                                        FULL_UNIT,    MEMORY_LABEL, NUMBERS_LABEL, REDUCED_LABEL, NB_REDUCED,
                                        REDUCED_UNIT, SCENE_LABEL};

// The fields for sequences are only ghosted and keep their numbers, which accept() reads for a
// single picture as well.
static void chooseKind(__VN_Dialog *dialog, int item)
{
    vn_chooseRadio(dialog, std::initializer_list<int>{SINGLE, SEQUENCE}, item);
    for (const int ghosted : onlySequences)
        VN_setStateGhost(dialog, ghosted, item == SINGLE);
}

static void setNumber(__VN_Dialog *dialog, int item, int value)
{
    VN_setTexed(dialog, item, std::to_string(value).c_str());
}

static void fill(__VN_Dialog *dialog, const __VN_Grafport *view)
{
    const VN_RotoSettings &settings = view->rotoSettings;
    // The mask keeps the index within the four letters: position 0 gives C, 1 gives A, 2 gives D
    // and 3 gives B.
    const std::string title =
        std::string("Rotoscopy : ") + "CADB"[view->position & 3]; // the letter of the view
    VN_setTitle(dialog, title.c_str());
    VN_setTexed(dialog, NAME, settings.dovName ? settings.dovName : "");
    setNumber(dialog, FIRST, settings.dovFirst);
    setNumber(dialog, LAST, settings.dovLast);
    setNumber(dialog, STEP, settings.dovStep);
    setNumber(dialog, START, settings.dovStart);
    setNumber(dialog, NB_FULL, settings.dovFull.count);
    setNumber(dialog, NB_REDUCED, settings.dovReduced.count);
    VN_setStateItem(dialog, RATIO, settings.dovRatio);
    // As long as no picture has been chosen, dovSequence says nothing yet, and the button that is
    // already on in the dialog stays on.
    const bool wasSequence = settings.dovName ? settings.dovSequence : vn_itemIsOn(dialog, SEQUENCE);
    chooseKind(dialog, wasSequence ? SEQUENCE : SINGLE);
}

static void browse(__VN_Dialog *dialog)
{
    if (const auto chosen = vn_chooseElementFile(chapters::pictures, "pic"))
        VN_setTexed(dialog, NAME, (chosen->file.ends_with(".pic") ? chosen->path : chosen->file).c_str());
}

// Replaces the name of another program's picture by that of a converted copy, as for textures. Returns false if that
// fails; the user has been told.
static bool convertPicture(std::string *name, bool isSequence)
{
    // With an error code, absolute() reports a failure without throwing an exception.
    std::error_code none;
    const std::string path = std::filesystem::absolute(*name, none),
                      own = vn_pictureInOwnFormat(path, isSequence);
    // A picture that needs no conversion comes back under its own path, and the name then stays as
    // it was typed.
    if (!own.empty() && own != path)
        *name = vn_picturePath(own);
    return !own.empty();
}

// "walk.12" and "walk.12.pic" mean the sequence "walk".
static std::string nameOfSequence(std::string name)
{
    if (name.ends_with(".pic"))
        name.resize(name.size() - 4);
    const size_t dot = name.rfind('.');
    // Only digits after the last dot count as a number: "walk.12" becomes "walk", while "walk.new"
    // and "walk12" stay whole. In "shots.3/walk" the slash follows the last dot, so nothing is cut
    // off there either.
    const bool isNumbered = dot != name.npos && name.find_first_not_of("0123456789", dot + 1) == name.npos;
    return isNumbered ? name.substr(0, dot) : name;
}

// The settings that the user can change in the dialog
static auto choiceOf(VN_RotoSettings &settings)
{
    // The tuple holds references, so accept() can use this one list both to compare two settings
    // and to copy them. A new setting of the dialog has to be added here, or its changes go
    // unnoticed.
    return std::tie(settings.dovSequence, settings.dovFirst, settings.dovLast, settings.dovStep,
                    settings.dovStart, settings.dovFull.count, settings.dovReduced.count, settings.dovRatio);
}

// Returns false if nothing has changed, so that the pictures stay in memory, or if the new one can't be converted.
static bool accept(__VN_Dialog *dialog, __VN_Grafport *view)
{
    // Only settings is a reference; typed is a separate object that collects the input, so the
    // view is untouched until the comparison is done.
    VN_RotoSettings &settings = view->rotoSettings, typed = {};
    typed.dovSequence = !vn_itemIsOn(dialog, SINGLE);
    typed.dovFirst = VN_getTexedLong(dialog, FIRST);
    typed.dovLast = VN_getTexedLong(dialog, LAST);
    // Numbers out of range are corrected silently: a step of 0 becomes 1, and a count of 20000
    // becomes 10000.
    typed.dovStep = std::max(VN_getTexedLong(dialog, STEP), 1);
    typed.dovStart = VN_getTexedLong(dialog, START);
    typed.dovFull.count = std::clamp(VN_getTexedLong(dialog, NB_FULL), 1, 10000);
    typed.dovReduced.count = std::clamp(VN_getTexedLong(dialog, NB_REDUCED), 1, 10000);
    typed.dovRatio = vn_itemIsOn(dialog, RATIO);
    std::string name = vn_typedText(dialog, NAME);
    // An empty name is accepted, as it removes the picture. The conversion gets the name with its
    // number; only afterwards is it cut down to that of the sequence.
    const bool isConverted = name.empty() || convertPicture(&name, typed.dovSequence);
    if (typed.dovSequence)
        name = nameOfSequence(name);
    if (choiceOf(typed) == choiceOf(settings) && name == (settings.dovName ? settings.dovName : ""))
        return false;

    // Has to come before the new counts are stored, because the slots that are freed here were
    // made for the old ones.
    vn_dropDrawOverSlots(view); // the new settings need other pictures
    choiceOf(settings) = choiceOf(typed);
    free(settings.dovName);
    // The name belongs to the settings and is released with free(), so it has to come from strdup.
    // Null stands for no picture.
    settings.dovName = name.empty() ? nullptr : strdup(name.c_str());
    // The settings are kept even when the conversion failed, so the dialog shows the typed name
    // again next time.
    return isConverted;
}

int VN_dialogDrawOver(__VN_Grafport *view)
{
    bool isChanged = false;
    // isChanged is captured by reference and stays false unless accept() runs and returns true.
    vn_runDialog(
        DIALOG, [=](__VN_Dialog *dialog) { fill(dialog, view); },
        [](__VN_Dialog *dialog, int item) {
            if (item == BROWSE)
                browse(dialog);
            else if (item == SINGLE || item == SEQUENCE)
                chooseKind(dialog, item);
            else if (item == RATIO)
                vn_flipItem(dialog, RATIO);
        },
        [&](__VN_Dialog *dialog) { isChanged = accept(dialog, view); });
    if (!isChanged)
        return 0;

    VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
    // Without a valid picture the result is 0, though the new settings remain stored.
    if (!VN_dovPictSetPos(view))
        return 0;
    // Zoom and pan belonged to the former picture. They are reset first, so that the camera is
    // saved without them.
    vn_dovCamReset(view->camera);
    VN_doSaveCamPos(view);
    return 1;
}
