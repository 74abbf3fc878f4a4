/*
 * Turns line drawings into PostScript text, one page per drawing, and prints the joined pages with
 * a single lp command. VN_linPrintPostScript checks the job, loads the optional include and reads
 * frame after frame; a Page measures its drawing in the constructor and writes it in make(). The
 * order of steps in make() matters, because a translation or rotation changes the coordinates of
 * what follows. Nothing reaches the spooler until the loop over the frames has ended.
 */
#include "core/render/linefile/lines_to_postscript.h"

#include <errno.h>
#include <math.h>
#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <time.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "core/render/linefile.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/plain_numbers.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/temporary.h"
#include "core/system/text.h"
#include "core/system/user.h"
#include "platform/gl/devices.h"

static constexpr float inch = 72; // in points

// ---- A page

namespace
{
class Page
{
  public:
    // The scale is in points per unit of the drawing: 6 inches for a drawing 864 units wide give
    // 432 / 864 = 0.5. It comes from the drawing's own width, in landscape too.
    Page(const vn_LinePrint &from, const vn_LineDrawing &drawn)
        : job(from), lines(drawn), scale(float(from.width) * inch / (drawn.bounds.xmax - drawn.bounds.xmin))
    {
        const VN_FbndChunk &b = lines.bounds;
        const VN_Fcoor2D corners[] = {{b.xmin, b.ymin}, {b.xmin, b.ymax}, {b.xmax, b.ymax}, {b.xmax, b.ymin}};
        for (const VN_Fcoor2D &corner : corners) {
            // In landscape, a drawing 8 wide and 6 high takes an area 6 wide and 8 high.
            const VN_Fcoor2D turned = job.isLandscape ? VN_Fcoor2D{corner.y, -corner.x} : corner;
            low = {std::min(low.x, turned.x * scale), std::min(low.y, turned.y * scale)};
            high = {std::max(high.x, turned.x * scale), std::max(high.y, turned.y * scale)};
        }
    }

    // Call this once per Page, since the text is appended to a member that isn't cleared.
    std::string make(const std::string &label)
    {
        const PlainNumbers plain;
        writeHeader();
        if (!label.empty())
            writeLabel(label);

        // From here on, the origin is the middle of the page.
        put(" 300 400 translate\n");
        if (job.x != 0 || job.y != 0)
            put("%g %g translate\n", double(float(job.x) * inch), double(float(job.y) * inch));
        // low and high are already turned for landscape, so the box has to be written before the
        // rotation.
        if (job.hasBox) {
            const VN_Fcoor2D corners[] = {low, {low.x, high.y}, high, {high.x, low.y}};
            for (const VN_Fcoor2D &corner : corners)
                put(&corner == corners ? "%g %g m\n" : "%g %g l\n", double(corner.x), double(corner.y));
            // The box stays in the current path, and the first stroke in writeLines paints it.
            put("closepath\n");
        }
        if (job.isLandscape)
            put("%11f rotate\n", 90.0);
        writeLines();
        put("/#copies %d def\nshowpage\n", job.copies);
        return text;
    }

  private:
    // Output beyond 511 characters per call is cut. In the attribute, the hidden this counts as
    // argument 1.
    __attribute__((format(printf, 2, 3))) void put(const char *format, ...)
    {
        char line[512];
        va_list values;
        va_start(values, format);
        vsnprintf(line, sizeof line, format, values);
        va_end(values);
        text += line;
    }

    void writeHeader()
    {
        const time_t now = time(nullptr);
        tm date = {};
        localtime_r(&now, &date);
        static constexpr const char *months[] = {"January",   "February", "March",    "April",
                                                 "May",       "June",     "July",     "August",
                                                 "September", "October",  "November", "December"};
        put("%%!PS-Adobe-2.0 \n%%%%Creator: Vantor r3.7.00.002\n");
        put("%%%%For: %s\n", VN_username ? VN_username : "");
        put("%%%%CreationDate: %s %d, %d   %2d:%02d\n", months[date.tm_mon], date.tm_mday,
            date.tm_year + 1900, date.tm_hour, date.tm_min);
        put("%%%%BoundingBox: %9f %9f %9f %9f\n", double(low.x), double(low.y), double(high.x),
            double(high.y));
        put("%%%%EndComments\n/m {moveto} def\n/l {lineto} def\n/s {stroke} def\n%%%%EndProlog\n");
        // setlinecap takes 0 for flat and 1 for round ends, so the flag serves as the number.
        put("1 setlinejoin\n%d setlinecap\n%g setlinewidth\n", job.isRound, double(job.lineWidth));
    }

    void writeLabel(const std::string &label)
    {
        constexpr int size = 12, pageWidth = 612;
        // A character is taken to be half the font size wide: 20 characters make 120 points, so x
        // is (612 - 120) / 2 = 246.
        const int x = (pageWidth - int(double(label.size()) * size * 0.5)) / 2;
        // Halfway between the page's bottom and the drawing's lower edge, but at least an inch up:
        // low.y = -200 gives (-200 + 400) / 2 = 100. The 400 is the height of the origin that
        // make() sets afterwards.
        const int y = std::max(72, int((low.y + 400) / 2));
        put("\n%%Draw frame number\n\n/Helvetica findfont\n%d scalefont\nsetfont\n%d %d moveto\n(", size, x,
            y);
        for (const char c : label) {
            // These characters delimit or escape PostScript strings, so a(b is written as a\(b.
            if (strchr("()\\", c))
                text += '\\';
            text += c;
        }
        text += ") show\n";
    }

    void writeLines()
    {
        constexpr int maxPoints = 50; // in a path; printers have little memory
        const float across = job.isMirroredX ? -scale : scale;
        const float up = job.isMirroredY && !job.isMirroredX ? -scale : scale;
        int open = 0;
        lines.eachPolyline([&](const VN_Fcoor2D *points, int count) {
            for (int i = 0; i < count; ++i)
                put(i ? "%g %g l\n" : "%g %g m\n", double(points[i].x * across), double(points[i].y * up));
            open += count;
            // Tested only between polylines, so that none is torn apart: two of 30 points each are
            // stroked together, after 60.
            if (open >= maxPoints) {
                put("s\n");
                open = 0;
            }
        });
        if (open > 0)
            put("s\n");
    }

    // Only references are kept, so the job and the drawing must outlive the Page.
    const vn_LinePrint &job;
    const vn_LineDrawing &lines;
    const float scale;
    VN_Fcoor2D low = {INFINITY, INFINITY}, high = {-INFINITY, -INFINITY};
    std::string text;
};
} // namespace

// ---- The spooler

static bool refuse(const char *text)
{
    VN_displayStatusError(text);
    return false;
}

// Passes the pages to the spooler's standard input. Names are arguments of the shell command, so they need no quotes.
static bool print(const vn_LinePrint &job, const std::string &pages)
{
    vn_printMessage(VN_SEVERITY_STATUS, "Printing to %s", job.printer.c_str());

    Temporary file;
    // The flush makes a failed write show in this test. The stream is a temporary, so it is closed
    // before lp reads the file.
    if (!file.makeFile(VN_temporaryDirectory()) || !(std::ofstream(file.path()) << pages << std::flush))
        return refuse("Print: pipe error");
    // The second "sh" becomes $0, which makes the printer $1 and the file $2. An empty printer
    // drops the -d option altogether.
    const char *const arguments[] = {
        "sh",   "-c", "exec lp ${1:+\"-d$1\"} <\"$2\"", "sh", job.printer.c_str(), file.path().c_str(),
        nullptr};
    return VN_runProgram(arguments) == 0 || refuse("Print: pipe error");
}

// ---- All pages

static std::string labelOf(const vn_LinePrint &job, const std::string &name, int frame)
{
    std::string label = job.showsName ? VN_shortName(name.c_str()) : "";
    // Frame 12 of "walk" gives "walk (frame #12)". A single picture gets no number.
    if (job.showsFrame && job.start < job.end) {
        const std::string number = "frame #" + std::to_string(frame);
        label += job.showsName ? " (" + number + ")" : " " + number;
    }
    return label;
}

static bool readInclude(const vn_LinePrint &job, std::string *text)
{
    if (job.include.empty())
        return true;
    const std::string name = job.include.ends_with(".ps") ? job.include : job.include + ".ps";
    std::ifstream file(name);
    std::ostringstream contents;
    contents << file.rdbuf();
    *text = contents.str();
    // The test asks file, not contents: inserting an empty file sets the fail bit of contents
    // only, so an empty include is accepted.
    if (!file)
        vn_printMessage(VN_SEVERITY_ERROR, " File %s not found or illegal.\n", name.c_str());
    return bool(file);
}

int VN_linPrintPostScript(const vn_LinePrint &job)
{
    if (job.end < job.start)
        return refuse("Start frame number bigger than end frame number.");
    std::string include, name = job.file;
    if (!readInclude(job, &include))
        return 0;
    if (name.ends_with(".lin"))
        name.resize(name.size() - 4);
    const bool isSequence = job.start < job.end;
    if (isSequence)
        name = std::string(VN_strStripDigit(name.data()));

    std::string pages;
    bool goesOn = true;
    // A step below 1 counts as 1, else the loop might not end. goesOn becomes false only if the
    // user stops before a frame that was still due.
    for (int frame = job.start; frame <= job.end && (goesOn = !vn_user().wantsToStop({gl::LEFTMOUSE}));
         frame += std::max(job.step, 1)) {
        const std::string file = isSequence ? name + "." + std::to_string(frame) : name;
        vn_LineDrawing lines;
        // A frame that can't be read is skipped in a sequence, but ends the job if it is the only
        // one.
        if (vn_linRead(file.c_str(), &lines)) {
            vn_statusWork(("Printing " + file + "...").c_str());
            pages += include + Page(job, lines).make(labelOf(job, name, frame));
        } else if (!isSequence) {
            return 0;
        }
    }
    // Pages finished before a stop are still printed. Without pages, a stop by the user counts as
    // success, and a sequence with no readable frame as failure.
    return pages.empty() ? !goesOn : print(job, pages);
}
