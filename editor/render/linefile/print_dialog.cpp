// The dialog that prints line files

#include <ctype.h>
#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <iterator>
#include <sstream>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/render/linefile/lines_to_postscript.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "dialogs/print_line_file.h"
#include "editor/render/linefile.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_lists.h"

// ---- Printers

// Returns this word of each line, if it can be the name of a printer.
static std::vector<std::string> namesIn(const std::string &answer, int word)
{
    constexpr size_t maxNames = 20;
    std::vector<std::string> names;
    std::istringstream lines(answer);
    for (std::string line; names.size() < maxNames && std::getline(lines, line);) {
        std::istringstream words(line);
        std::string name;
        // Words count from 0, so word 3 takes four reads. On a shorter line a read fails, `words`
        // turns false and the line is skipped.
        for (int i = 0; i <= word && words; ++i)
            words >> name;
        // After a successful read the name has at least one character, so name[0] exists. The cast
        // matters because isalnum is undefined for negative values, which a plain char can have.
        if (words && isalnum(uint8_t(name[0])))
            names.push_back(name);
    }
    return names;
}

// Returns an empty list both when the pipe can't be opened and when the command prints nothing, as
// happens if the shell can't find it.
static std::vector<std::string> askSpooler(const char *command, int word)
{
    FILE *pipe = popen(command, "r");
    if (!pipe) {
        VN_displayStatusError("Cannot lpstat.");
        return {};
    }
    std::string answer;
    // `c` has to be an int: as a char, the byte 255 could be taken for EOF and end the answer
    // early.
    for (int c = getc(pipe); c != EOF; c = getc(pipe))
        answer += char(c);
    pclose(pipe);
    return namesIn(answer, word);
}

namespace
{
// The list of printers for the dialog
struct Printers {
    std::vector<std::string> names = askSpooler("lpstat -a 2>/dev/null", /*word=*/0);
    std::vector<__VN_Textnode> entries;

    Printers()
    {
        const char *preferred = getenv("VN_PRINTER");
        // The C locale fixes the wording, and with it the position of the name: in "system default
        // destination: office", word 3 is "office".
        std::vector<std::string> wanted = askSpooler("LC_ALL=C lpstat -d 2>/dev/null", /*word=*/3);
        if (preferred)
            wanted.insert(wanted.begin(), preferred);
        size_t chosen = 0;
        // Goes from the least to the most wanted name, so the last match wins: VN_PRINTER if it is
        // in the list, else the spooler's default, else the first printer.
        for (auto name = wanted.rbegin(); name != wanted.rend(); ++name)
            if (const auto match = std::find(names.begin(), names.end(), *name); match != names.end())
                chosen = size_t(match - names.begin());

        entries.resize(names.size() + 1); // the last entry marks the end of the list
        for (size_t i = 0; i < names.size(); ++i) {
            // The entries point into the strings of `names`, so that vector mustn't change
            // afterwards. Moving a Printers object keeps the pointers valid, because the vector
            // hands over its storage; a copy would still point into the original.
            entries[i].text = names[i].data();
            entries[i].selected = i == chosen;
        }
    }
};
} // namespace

// ---- The dialog

namespace
{
using enum dialogs::print_line_file::Item;

// Works on a dialog that the caller opens and closes, unlike the one for playback. The printers
// must outlive it too.
class PrintDialog
{
  public:
    PrintDialog(__VN_Dialog *opened, Printers *offered) : dialog(opened), printers(offered) {}

    // Returns false if the user cancels.
    bool ask(vn_LinePrint *job)
    {
        VN_setStateGhost(dialog, COLOUR, /*ghost=*/1);
        // The count leaves out the entry that marks the end.
        VN_setTexview(dialog, PRINTER, int(printers->names.size()), printers->entries.data());
        VN_dialogDraw(dialog);
        int item;
        while ((item = VN_dialogGetEvent(dialog)) != PRINT && item != CANCEL)
            handle(item);
        if (item == PRINT)
            read(job);
        return item == PRINT;
    }

  private:
    bool isOn(int item) const
    {
        int state = 0;
        VN_getStateItem(dialog, item, &state);
        return state != 0;
    }

    void handle(int item)
    {
        static constexpr int switches[] = {MIRROR_Y, MIRROR_X, LANDSCAPE, SHOW_FRAME, SHOW_NAME, BOX};
        if (item == CHOOSE_FILE) {
            char *name = VN_getFilename(".lin", "Default");
            VN_dialogStart();
            // Without a chosen name the field keeps its text; free accepts null.
            if (name)
                VN_setTexed(dialog, NAME, name);
            free(name);
            VN_dialogDraw(dialog);
        } else if (item == BUTT || item == ROUND) {
            // The two items act as a pair: choosing one turns the other off, and choosing it again
            // leaves it on. read therefore needs to look at BUTT only.
            VN_setStateItem(dialog, BUTT, item == BUTT);
            VN_setStateItem(dialog, ROUND, item == ROUND);
        } else if (std::find(std::begin(switches), std::end(switches), item) != std::end(switches)) {
            VN_setStateItem(dialog, item, !isOn(item));
        }
    }

    std::string text(int item) const { return vn_typedText(dialog, item); }

    int atLeast1(int item, const char *message) const
    {
        // A typed 0 or -3 gives 1, and the field is changed to match the value used.
        const int value = VN_getTexedLong(dialog, item);
        if (value >= 1)
            return value;
        VN_setTexed(dialog, item, "1");
        VN_displayStatusMessage(message);
        return 1;
    }

    void read(vn_LinePrint *job) const
    {
        job->file = text(NAME);
        job->include = text(INCLUDE);
        job->start = VN_getTexedLong(dialog, START);
        job->end = VN_getTexedLong(dialog, END);
        job->step = atLeast1(STEP, "Step reset to 1 !");
        job->copies = atLeast1(COPIES, "Repeat reset to 1 !");
        job->lineWidth = VN_getTexedFloat(dialog, LINE_WIDTH);
        job->width = VN_getTexedLong(dialog, WIDTH);
        job->x = VN_getTexedLong(dialog, OFFSET_X);
        job->y = VN_getTexedLong(dialog, OFFSET_Y);
        job->isMirroredX = isOn(MIRROR_X);
        job->isMirroredY = isOn(MIRROR_Y);
        job->isLandscape = isOn(LANDSCAPE);
        job->showsFrame = isOn(SHOW_FRAME);
        job->showsName = isOn(SHOW_NAME);
        job->hasBox = isOn(BOX);
        job->isRound = !isOn(BUTT);
        // The selection is an index into `entries`, which has the same order as `names`. If it is
        // negative, job->printer keeps its default.
        const int printer = VN_getTexviewSel(dialog, PRINTER);
        if (printer >= 0)
            job->printer = printers->names[size_t(printer)];
    }

    __VN_Dialog *const dialog;
    Printers *const printers;
};
} // namespace

void vn_dialogLaserWriter()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    // Being static, the list survives between calls: once it has a printer, the spooler isn't
    // asked again while the program runs.
    static Printers printers; // looked up again as long as there are none
    if (printers.names.empty())
        printers = Printers();
    if (printers.names.empty())
        VN_displayStatusError("No printer available.");

    vn_LinePrint job;
    // Without printers, ask isn't called, so the dialog is closed without having been drawn. `job`
    // is complete before the dialog closes, and printing needs nothing more from it.
    const bool prints = !printers.names.empty() && PrintDialog(dialog, &printers).ask(&job);
    VN_dialogClose(dialog);
    if (prints && VN_linPrintPostScript(job))
        VN_displayStatus("Done.");
}
