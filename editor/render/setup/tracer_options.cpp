// Options of the external ray tracer, its output shaders, and the libraries to link

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/text.h"
#include "dialogs/edit_selected_line.h"
#include "dialogs/link_string.h"
#include "dialogs/ray_classification.h"
#include "dialogs/ray_tracer_options.h"
#include "dialogs/space_subdivision.h"
#include "dialogs/tracer_contours.h"
#include "editor/matter/udf/edited_shaders.h"
#include "editor/render/setup/parts.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/text_rows.h"

// Shows the dialog of the ray tracer's settings and writes the result into the global render
// settings through this reference. Tables of fields tie dialog items to members of tracer; the
// main table is shown on opening and stored on OK. The link string is edited as a local copy, and
// the output shaders go through a vn_ShaderList that is accepted or dropped at the end. The
// smaller dialogs have tables of their own that point straight into tracer, so what they store
// doesn't wait for OK in the main dialog.
static VN_MentalRay &tracer = VN_defaultControl.tracer;

// ---- The link string ----

// Returns "" if the user cancels or enters nothing.
static std::string askForLine(const char *title, const std::string &line)
{
    using enum dialogs::edit_selected_line::Item;
    // Filled by the last callback, which reads the field while the dialog still exists; it stays
    // empty if that callback doesn't run.
    std::string typed;
    vn_runDialog(
        DIALOG,
        [&](__VN_Dialog *dialog) {
            VN_setTitle(dialog, title);
            VN_setTexed(dialog, LINE, line.c_str());
        },
        [](__VN_Dialog *, int) {}, [&](__VN_Dialog *dialog) { typed = vn_typedText(dialog, LINE); });
    return typed;
}

// Splits the text at newlines, edits the lines as a list and joins them again. Cancelling, or a
// dialog that can't be opened, gives back the text exactly as it came. OK also drops empty lines:
// "a\n\nb\n" becomes "a\nb".
std::string vn_linkStringEdit(const std::string &text)
{
    using enum dialogs::link_string::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return text;

    std::vector<std::string> lines;
    std::istringstream parts(text);
    for (std::string line; std::getline(parts, line);)
        if (!line.empty())
            lines.push_back(line);

    int item = 0;
    {
        // Index into lines of the selected row; negative means that no row is selected. EDIT and
        // DELETE need a selection, ADD works without one.
        int current = -1;
        // Lives in an inner block so that it is destroyed before the dialog is closed.
        vn_TextRows rows(dialog, LINES);
        const auto show = [&] {
            rows.set(lines);
            rows.mark([&](int row) { return row == current; });
        };
        show();
        VN_dialogDraw(dialog);
        while (item != OK && item != CANCEL) {
            item = VN_dialogGetEvent(dialog);
            if (item == LINES) {
                current = rows.clicked();
            } else if (item == EDIT && current >= 0) {
                if (const std::string typed = askForLine("Edit Selected Line", lines[current]);
                    !typed.empty())
                    lines[current] = typed;
            } else if (item == ADD) {
                // Without a selection the new line goes to the end, otherwise above the selected
                // one. current keeps its value, so the new line is then the marked one: with a, b,
                // c and current 1, adding x gives a, x, b, c with x marked.
                const std::string typed =
                    askForLine(current < 0 ? "Append New Line" : "Insert New Line Above Current", "#");
                if (!typed.empty())
                    lines.insert(current < 0 ? lines.end() : lines.begin() + current, typed);
            } else if (item == DELETE && current >= 0) {
                lines.erase(lines.begin() + current);
                // The index would now mean the next line, or lie past the end if the last line was
                // deleted, so the selection is cleared.
                current = -1;
            } else {
                // Nothing changed, so the rows aren't shown again. OK and CANCEL come through here
                // too, and the loop condition then ends the loop.
                continue;
            }
            show();
        }
    }
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return text;
    // An empty result marks the first line, which gets no newline before it. This relies on lines
    // holding no empty strings, which the splitting and the checks on typed text ensure.
    std::string joined;
    for (const std::string &line : lines)
        joined += (joined.empty() ? "" : "\n") + line;
    return joined;
}

// ---- The options ----

namespace
{
using enum dialogs::ray_tracer_options::Item;
// Matched by position to the members of vn_ShaderListItems, so the order matters.
constexpr vn_ShaderListItems shaderItems = {SHADERS, ADD, EDIT, ACTIVATE, MOVE_UP, DELETE, NAME, SET_NAME};
} // namespace

// The result can be ignored by the caller, because updateItems reads mrcont again afterwards.
static bool contoursDialog()
{
    using enum dialogs::tracer_contours::Item;
    const vn_RecordField fields[] = {
        {ACTIVE, &tracer.mrcont}, {LINE_WIDTH, &tracer.mrlinwid}, {DEPTH, &tracer.mrcontdp}};
    return vn_runRecordDialog(DIALOG, fields);
}

static bool rayClassificationDialog()
{
    using enum dialogs::ray_classification::Item;
    const vn_RecordField fields[] = {{PRIMARY_RAYS, &tracer.mrprimrc},
                                     {SECONDARY_RAYS, &tracer.mrsecrc},
                                     {MEMORY_LIMIT, &tracer.mrmlimrc}};
    return vn_runRecordDialog(DIALOG, fields);
}

static bool spaceSubdivisionDialog()
{
    using enum dialogs::space_subdivision::Item;
    const vn_RecordField fields[] = {{TREE_DEPTH, &tracer.mrbspdep}, {LEAF_SIZE, &tracer.mrbspsiz}};
    return vn_runRecordDialog(DIALOG, fields);
}

// The contour title comes from tracer, where the contour dialog stores its value. The ghosting
// comes from the button in the open dialog, because mroutfil keeps its old value until OK.
static void updateItems(__VN_Dialog *dialog)
{
    VN_setItemTitle(dialog, CONTOURS, tracer.mrcont ? "ON" : "Off");
    for (const int item : {SCENE_PER_FRAME, SCENE_FILE})
        VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, WRITES_SCENE));
}

// Returns 1 after OK, and 0 after a cancel or if the dialog can't be opened.
int vn_dialogTracerOptions()
{
    // The VN_CHOICE rows share a member and differ in the value they stand for: FRONT, BACK and
    // BOTH are 1, 2 and 3 of mrface.
    const vn_RecordField fields[] = {{VERBOSE, &tracer.mrverbos},
                                     {DESATURATE, &tracer.mrdesat},
                                     {TRACE, &tracer.mrtrace},
                                     {SHADOWS, &tracer.mrshadow},
                                     {DEPTH_PICTURE, &tracer.mrzpic},
                                     {NORMAL_PICTURE, &tracer.mrnormal},
                                     {FRONT, &tracer.mrface, VN_CHOICE, 1},
                                     {BACK, &tracer.mrface, VN_CHOICE, 2},
                                     {BOTH, &tracer.mrface, VN_CHOICE, 3},
                                     {WRITES_SCENE, &tracer.mroutfil},
                                     {SCENE_PER_FRAME, &tracer.mroutfrm},
                                     {GAMMA, &tracer.mrgamma},
                                     {REFLECTED_DEPTH, &tracer.mrtrcdpr},
                                     {REFRACTED_DEPTH, &tracer.mrtrcdpt},
                                     {SHADE_DEPTH, &tracer.mrshddep},
                                     {RAY_CLASSIFICATION, &tracer.mrameth, VN_CHOICE, 0},
                                     {SUBDIVISION, &tracer.mrameth, VN_CHOICE, 1}};
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    std::string links = tracer.mrlnkstr ? tracer.mrlnkstr : "";
    vn_recordShow(dialog, fields);
    // A null or empty name is shown as "out.mi". OK stores the field's text, so an untouched
    // default becomes the setting.
    VN_setTexed(dialog, SCENE_FILE, tracer.mroutnam && *tracer.mroutnam ? tracer.mroutnam : "out.mi");
    // Has to follow vn_recordShow, since it reads the state of WRITES_SCENE from the dialog.
    updateItems(dialog);
    int item = 0;
    {
        // Must be gone before VN_dialogClose, hence the block around it.
        vn_ShaderList shaders(dialog, shaderItems, &tracer.mroutshd, &tracer.mrnotshd,
                              VN_CHAP_OUTPUT_SHADERS);
        VN_dialogDraw(dialog);
        while (item != OK && item != CANCEL) {
            item = VN_dialogGetEvent(dialog);
            // Events that the shader list has dealt with need no further work here.
            if (item <= 0 || shaders.handle(item))
                continue;
            // Comes before updateItems, which needs the button states as this click leaves them.
            vn_recordClick(dialog, fields, item);
            if (item == CONTOURS)
                contoursDialog();
            else if (item == ACCELERATION)
                vn_itemIsOn(dialog, SUBDIVISION) ? spaceSubdivisionDialog() : rayClassificationDialog();
            else if (item == LINK_STRING)
                links = vn_linkStringEdit(links);
            updateItems(dialog);
        }
        if (item == OK)
            shaders.accept();
        else
            shaders.drop();
    }
    if (item == OK) {
        // Reads the values from the dialog's items, so it has to happen before the dialog is
        // closed.
        vn_recordStore(dialog, fields);
        VN_strSet(&tracer.mrlnkstr, links.c_str());
        VN_strSet(&tracer.mroutnam, vn_typedText(dialog, SCENE_FILE).c_str());
    }
    VN_dialogClose(dialog);
    return item == OK;
}
