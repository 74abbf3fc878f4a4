// Shows the system the program runs on, prints the information, or sends it to the user's support by mail

#include "editor/system/system_info.h"
#include "core/system/hardware.h"

#include <errno.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/sysinfo.h>
#include <sys/utsname.h>
#include <unistd.h>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/model/view.h"
#include "core/system/child_process.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/system_information.h"
#include "dialogs/technical_support.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "platform/gl/gl.h"

static constexpr char applicationVersion[] = "r3.7.00.002";
static const std::string rule(70, '=');

// ---- Facts ----

namespace
{

// One line of information. The dialog shows just `text`, in the item `item`; `title` is used for
// the written report.
struct Fact {
    int item; // of the dialog
    const char *title;
    std::string text;
};

} // namespace

// Returns the name of the first processor, or `otherwise`.
static std::string processorName(const char *otherwise)
{
    std::string name = otherwise;
    FILE *file = fopen("/proc/cpuinfo", "re");
    char line[256];
    while (file && fgets(line, sizeof line, file)) {
        // The value starts after the first colon and blank, so "model name : X" gives "X". Lines
        // without that separator are passed over.
        const char *colon = strstr(line, ": ");
        if (strncmp(line, "model name", 10) || !colon)
            continue;
        name = colon + 2;
        // Cuts the line break and trailing blanks. If nothing else is left, find_last_not_of
        // returns npos, npos + 1 is 0, and the name becomes empty.
        name.erase(name.find_last_not_of(" \n") + 1);
        break;
    }
    if (file)
        fclose(file);
    return name;
}

static std::string blocks(const struct sysinfo &info, unsigned long count)
{
    // sysinfo counts in units of mem_unit bytes, and the result is in blocks of 512 bytes: 1000
    // units of 4096 bytes make 8000 blocks. The count is widened first so that the product is
    // formed in 64 bits.
    return std::to_string(static_cast<uint64_t>(count) * info.mem_unit / 512) + " [blk]";
}

static std::vector<Fact> gatherFacts()
{
    using enum dialogs::system_information::Item;
    utsname system = {};
    uname(&system);
    struct sysinfo memory = {};
    sysinfo(&memory);
    char graphics[64] = "";
    gl::gversion(graphics);
    const std::string version = graphics;
    // The text before the first dash names the graphics system, and the text after it the library:
    // "A-B" gives "A" and "B". Without a dash, substr(0, npos) keeps the whole text for the
    // system, and the library is "not available".
    const size_t dash = version.find('-');

    return {
        {APPLICATION, "VANT Version number", applicationVersion},
        {SYSTEM_NAME, "Sysname", system.sysname},
        {NODE, "Nodename", system.nodename},
        {RELEASE, "Release", system.release},
        {VERSION, "Version", system.version},
        {MACHINE, "Machine",
         system.machine + std::string(" [") + std::to_string(get_nprocs_conf()) + " CPU]"},
        {MEMORY, "Memory", std::to_string(VN_getphysmem() >> 20) + " MB"},
        {FREE_SWAP, "Free swap", blocks(memory, memory.freeswap)},
        {MAXIMUM_SWAP, "Max swap", blocks(memory, memory.totalswap)},
        {ARCHITECTURE, "Architecture", processorName(system.machine)},
        {GRAPHICS_SYSTEM, "Graphics system", version.substr(0, dash)},
        {GRAPHICS_LIBRARY, "Graphics library",
         dash == version.npos ? "not available" : version.substr(dash + 1)},
    };
}

static std::string writeReport(const std::vector<Fact> &facts)
{
    static const struct {
        const char *title;
        int question;
        bool isCount; // false: shown as yes or no
    } capabilities[] = {
        {"Screen height in pixels", gl::GD_YPMAX, true},
        {"Z-buffer depth", gl::GD_ZMAX, true},
        {"Colour-index bitplanes", gl::GD_BITS_NORM_SNG_CMODE, true},
        {"Z-buffer bitplanes", gl::GD_BITS_NORM_ZBUFFER, true},
        {"Overlay bitplanes", gl::GD_BITS_OVER_SNG_CMODE, true},
        {"Accumulation buffer bitplanes", gl::GD_BITS_ACBUF, true},
        {"Two-sided lighting", gl::GD_LIGHTING_TWOSIDE, false},
        {"Multisampling", gl::GD_MULTISAMPLE, false},
        {"Blend colour", gl::GD_BLENDCOLOR, false},
        {"Antialiased lines", gl::GD_LINESMOOTH_RGB, false},
    };

    std::string report = "SYSTEM INFO\n" + rule + "\n";
    for (const Fact &fact : facts)
        report += std::string(fact.title) + ":\t" + fact.text + "\n";
    report += "\nGL INFO\n" + rule + "\n";
    for (const auto &capability : capabilities) {
        // A negative answer is written as "Not supported" for both kinds of questions. Zero is a
        // valid answer: "0" for a count, "No" otherwise.
        const int value = gl::getgdesc(capability.question);
        report += std::string(capability.title) + ":\t" +
                  (value < 0            ? "Not supported"
                   : capability.isCount ? std::to_string(value)
                   : value              ? "Yes"
                                        : "No") +
                  "\n";
    }
    return report;
}

// ---- Printing and mailing ----

// Passes the text to a program as its input. An anonymous file is used, so that other users can't read it.
static void pipeTo(const char *const *program, const std::string &text)
{
    FILE *file = tmpfile();
    ChildProcess process;
    // The flush belongs to the test: the program reads through the file descriptor and would miss
    // whatever is still in the stdio buffer, and a full disk may show up only here.
    const bool written =
        file && fwrite(text.data(), 1, text.size(), file) == text.size() && fflush(file) == 0;
    // The program shares the file offset with this descriptor. After writing, it stands at the
    // end, so without going back the program would find no input.
    if (written)
        rewind(file);
    // If writing failed, the right side is not evaluated, so fileno() never gets a null file. Once
    // the program has started, this function waits for it and reports an exit status other than 0.
    if (!written || !process.start(program, {{fileno(file), STDIN_FILENO}}))
        vn_printMessage(VN_SEVERITY_WARNING, "%s : (%s)", program[0], strerror(errno));
    else if (const int status = process.wait())
        vn_printMessage(VN_SEVERITY_WARNING, "%s : (exit status %d)", program[0], status);
    if (file)
        fclose(file);
}

namespace
{

// Kept while the dialog is closed
struct SupportForm {
    __VN_Dialog *dialog;
    // Not owned: it points to the string in VN_infoIrix, and openForm sets it again each time
    // before the form is shown.
    std::string *report;
    // fields[i] belongs to formFields[i], so both need the same length and order. showForm also
    // relies on index 1 being the user name.
    std::string fields[7];
};

} // namespace

namespace support = dialogs::technical_support;
static const struct {
    int item;
    const char *title;
} formFields[] = {{support::CALL_NUMBER, "Call Number"},
                  {support::USER_NAME, "User Name"},
                  {support::COMPANY, "Company Name"},
                  {support::PHONE, "Phone"},
                  {support::FAX, "Fax"},
                  {support::EMAIL, "Email"},
                  {support::TECHNICIAN, "Technician Name"}};
static SupportForm form;

static void showForm(__VN_Dialog *dialog, void *)
{
    // Remembered because the handler of the send button gets no dialog, yet has to read the texts
    // from it.
    form.dialog = dialog;
    // An empty name is filled in at each opening; a name the user has typed stays.
    if (form.fields[1].empty())
        form.fields[1] = VN_username;
    for (size_t i = 0; i < std::size(formFields); ++i)
        VN_setTexed(dialog, formFields[i].item, form.fields[i].c_str());
}

static void readForm(__VN_Dialog *dialog, void *)
{
    for (size_t i = 0; i < std::size(formFields); ++i) {
        char *text = nullptr;
        VN_getTexed(dialog, formFields[i].item, &text);
        // A missing text is stored as an empty one. The string makes its own copy, so the text can
        // be freed right after.
        form.fields[i] = text ? text : "";
        free(text);
    }
}

static void sendReport(int16_t *done, VN_Event *, void *)
{
    *done = 1;
    // `done` is already set, so the form is finished even if there is no recipient and nothing is
    // sent.
    const char *recipient = getenv("VN_SUPPORT");
    if (!recipient || !*recipient) {
        VN_statusDisplayMessage("VN_SUPPORT names no address for the report", VN_SEVERITY_WARNING);
        return;
    }
    // Fetches what has been typed so far, as the letter below is built from form.fields and not
    // from the dialog.
    readForm(form.dialog, nullptr);
    std::string letter = "TECH SUPPORT INFORMATION\n" + rule + "\n";
    for (size_t i = 0; i < std::size(formFields); ++i)
        letter += std::string(formFields[i].title) + ":\t" + form.fields[i] + "\n";
    // The "--" ends the options, so a recipient that begins with a dash is still taken as an
    // address. The arguments go to the program as a list and need no quoting.
    const char *const program[] = {"mail", "-s", "Problem Report", "--", recipient, nullptr};
    pipeTo(program, letter + "\n" + *form.report);
}

static void endDialog(int16_t *done, VN_Event *, void *)
{
    *done = 1;
}

// ---- The dialog ----

static void printReport(int16_t *, VN_Event *, void *report)
{
    static const char *const program[] = {"lp", nullptr};
    pipeTo(program, *static_cast<std::string *>(report));
}

static void openForm(int16_t *, VN_Event *, void *report)
{
    using enum dialogs::technical_support::Item;
    VN_DialogEventStruct rows[] = {{SEND, sendReport, nullptr}, {EXIT, endDialog, nullptr}, {}};
    form.report = static_cast<std::string *>(report);
    VN_manageDialog(DIALOG, rows, showForm, nullptr, readForm, nullptr, nullptr);
}

static int drawLogo(__VN_Dialog *dialog)
{
    const VN_Scroll &area = dialog->item(dialogs::system_information::LOGO);
    char glyphs[13]; // the characters 1 to 12 of the logo font make up the picture
    for (int i = 0; i < 12; ++i)
        glyphs[i] = static_cast<char>(i + 1);
    glyphs[12] = 0;

    // The logo font must be set before the text is measured below, and the former font is put back
    // so that later drawing isn't affected.
    const int former = gl::getfont();
    gl::font(VN_logof);
    gl::color(VN_serverTextHilite);
    // Centres the text in the area: from x 100 to 300 with a width of 80, it starts at (400 - 80)
    // / 2 = 160, which leaves 60 on both sides.
    gl::cmov2i((area.x1 + area.x2 - gl::strwidth(glyphs)) / 2, (area.y1 + area.y2 - gl::getheight()) / 2);
    gl::charstr(glyphs);
    gl::font(former);
    return 1;
}

static void showFacts(__VN_Dialog *dialog, void *data)
{
    for (const Fact &fact : *static_cast<std::vector<Fact> *>(data))
        VN_setItemTitle(dialog, fact.item, fact.text.c_str());
    // The logo is drawn from this hook; forgetHook removes it again.
    dialog->changeHook = drawLogo;
}

static void forgetHook(__VN_Dialog *dialog, void *)
{
    dialog->changeHook = nullptr;
}

void VN_infoIrix()
{
    using enum dialogs::system_information::Item;
    // The rows and the dialog's callbacks get pointers to these two locals. That works because
    // VN_manageDialog runs the dialog before this function returns.
    std::vector<Fact> facts = gatherFacts();
    std::string report = writeReport(facts);
    VN_DialogEventStruct rows[] = {
        {EXIT, endDialog, nullptr}, {PRINT, printReport, &report}, {SUPPORT, openForm, &report}, {}};

    gl::winset(VN_sysid);
    gl::qdevice(gl::REDRAW);
    const TemporaryValue rgbActive(VN_rgbActive), rgbMode(VN_rgbmode);
    VN_manageDialog(DIALOG, rows, showFacts, nullptr, forgetHook, nullptr, &facts);
}
