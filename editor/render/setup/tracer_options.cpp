// How the external ray tracer works, which shaders look at its pictures, and what it is linked with

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/text.h"
#include "editor/matter/udf/edited_shaders.h"
#include "editor/render/setup/parts.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/text_rows.h"

static VN_MentalRay &tracer = VN_defaultControl.tracer;

// ---- The link string ----

// "" when the user cancels, or leaves it empty
static std::string askForLine(const char *title, const std::string &line)
{
    enum { LINE_DIALOG = 9275, LINE = 3 };
    std::string typed;
    vn_runDialog(
        LINE_DIALOG,
        [&](__VN_Dialog *dialog) {
            VN_setTitle(dialog, title);
            VN_setTexed(dialog, LINE, line.c_str());
        },
        [](__VN_Dialog *, int) {}, [&](__VN_Dialog *dialog) { typed = vn_typedText(dialog, LINE); });
    return typed;
}

std::string vn_linkStringEdit(const std::string &text)
{
    enum { OK = 1, CANCEL, LINES, EDIT, ADD, DELETE, LINKS_DIALOG = 9274 };
    __VN_Dialog *dialog = VN_dialogOpen(LINKS_DIALOG);
    if (!dialog)
        return text;

    std::vector<std::string> lines;
    std::istringstream parts(text);
    for (std::string line; std::getline(parts, line);)
        if (!line.empty())
            lines.push_back(line);

    int item = 0;
    {
        int current = -1;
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
                const std::string typed =
                    askForLine(current < 0 ? "Append New Line" : "Insert New Line Above Current", "#");
                if (!typed.empty())
                    lines.insert(current < 0 ? lines.end() : lines.begin() + current, typed);
            } else if (item == DELETE && current >= 0) {
                lines.erase(lines.begin() + current);
                current = -1;
            } else {
                continue;
            }
            show();
        }
    }
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return text;
    std::string joined;
    for (const std::string &line : lines)
        joined += (joined.empty() ? "" : "\n") + line;
    return joined;
}

// ---- The options ----

namespace
{
enum Item {
    OK = 1,
    CANCEL,
    CONTOURS = 8,
    WRITES_SCENE = 15,
    SCENE_PER_FRAME,
    SCENE_FILE,
    SUBDIVISION = 28,
    ACCELERATION,
    LINK_STRING = 39
};
constexpr vn_ShaderListItems shaderItems = {31, 32, 33, 34, 35, 36, 38, 37};
} // namespace

static int contours()
{
    const vn_RecordField fields[] = {{3, &tracer.mrcont}, {5, &tracer.mrlinwid}, {7, &tracer.mrcontdp}};
    return vn_runRecordDialog(9271, fields);
}

static int rayClassification()
{
    const vn_RecordField fields[] = {{4, &tracer.mrprimrc}, {6, &tracer.mrsecrc}, {8, &tracer.mrmlimrc}};
    return vn_runRecordDialog(9272, fields);
}

static int spaceSubdivision()
{
    const vn_RecordField fields[] = {{4, &tracer.mrbspdep}, {6, &tracer.mrbspsiz}};
    return vn_runRecordDialog(9273, fields);
}

static void follow(__VN_Dialog *dialog)
{
    VN_setItemTitle(dialog, CONTOURS, tracer.mrcont ? "ON" : "Off");
    for (const int item : {SCENE_PER_FRAME, SCENE_FILE})
        VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, WRITES_SCENE));
}

int vn_dialogTracerOptions()
{
    const vn_RecordField fields[] = {{3, &tracer.mrverbos},
                                     {4, &tracer.mrdesat},
                                     {5, &tracer.mrtrace},
                                     {6, &tracer.mrshadow},
                                     {9, &tracer.mrzpic},
                                     {10, &tracer.mrnormal},
                                     {12, &tracer.mrface, VN_CHOICE, 1},
                                     {13, &tracer.mrface, VN_CHOICE, 2},
                                     {14, &tracer.mrface, VN_CHOICE, 3},
                                     {WRITES_SCENE, &tracer.mroutfil},
                                     {SCENE_PER_FRAME, &tracer.mroutfrm},
                                     {19, &tracer.mrgamma},
                                     {21, &tracer.mrtrcdpr},
                                     {23, &tracer.mrtrcdpt},
                                     {25, &tracer.mrshddep},
                                     {27, &tracer.mrameth, VN_CHOICE, 0},
                                     {SUBDIVISION, &tracer.mrameth, VN_CHOICE, 1}};
    __VN_Dialog *dialog = VN_dialogOpen(9270);
    if (!dialog)
        return 0;

    std::string links = tracer.mrlnkstr ? tracer.mrlnkstr : "";
    vn_recordShow(dialog, fields);
    VN_setTexed(dialog, SCENE_FILE, tracer.mroutnam && *tracer.mroutnam ? tracer.mroutnam : "out.mi");
    follow(dialog);
    int item = 0;
    {
        vn_ShaderList shaders(dialog, shaderItems, &tracer.mroutshd, &tracer.mrnotshd,
                              VN_CHAP_OUTPUT_SHADERS);
        VN_dialogDraw(dialog);
        while (item != OK && item != CANCEL) {
            item = VN_dialogGetEvent(dialog);
            if (item <= 0 || shaders.handle(item))
                continue;
            vn_recordClick(dialog, fields, item);
            if (item == CONTOURS)
                contours();
            else if (item == ACCELERATION)
                vn_itemIsOn(dialog, SUBDIVISION) ? spaceSubdivision() : rayClassification();
            else if (item == LINK_STRING)
                links = vn_linkStringEdit(links);
            follow(dialog);
        }
        if (item == OK)
            shaders.accept();
        else
            shaders.drop();
    }
    if (item == OK) {
        vn_recordStore(dialog, fields);
        VN_strSet(&tracer.mrlnkstr, links.c_str());
        VN_strSet(&tracer.mroutnam, vn_typedText(dialog, SCENE_FILE).c_str());
    }
    VN_dialogClose(dialog);
    return item == OK;
}
