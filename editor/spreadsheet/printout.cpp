// Writes the content of a view as a text table to the temporary directory

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/spreadsheet/sheet.h"

// Also cuts: with 5 letters "abc" gets two spaces, with 2 it becomes "ab". A negative width counts
// as 0.
static std::string padded(std::string text, int letters)
{
    text.resize(size_t(std::max(letters, 0)), ' ');
    return text;
}

static std::string textOf(const vn_SheetCell &cell, vn_CellKind kind)
{
    char number[64];
    if (!cell.valid)
        return "";
    if (kind == vn_CellKind::TEXT)
        return cell.text;
    if (kind == vn_CellKind::CHECK)
        return cell.number ? " X" : "";
    // Only FLOAT keeps three decimals. Other numbers are rounded to whole ones, so 2.7 is written
    // as "3".
    snprintf(number, sizeof number, kind == vn_CellKind::FLOAT ? "%.3f" : "%.0f", cell.number);
    return number;
}

void vn_sprdWriteResultContent(__VN_Grafport *view)
{
    // Keeps counting while the program runs, so each printout gets another name. A new run starts
    // at 0 again and may reuse names of the user's own older files.
    static int count = 0;
    __VN_StructSpdsheet *sheet = view->sheet;
    if (!sheet || !sheet->nbRows || sheet->columns.empty())
        return;
    std::string path;
    struct stat former;
    do { // all users share the directory, so existing files of others are left alone
        // The number goes up with every attempt, so the loop moves on after a name that belongs to
        // someone else. It stops at a name that is free or the user's own.
        path = VN_temporaryDirectory() + ("sprd_printout" + std::to_string(count++));
    } while (lstat(path.c_str(), &former) == 0 && former.st_uid != geteuid());
    NewFile target(path.c_str());
    FILE *file = target.file();
    if (!file)
        return VN_statusDisplayMessage(("SPREADSHEET : Cannot open file " + path).c_str(), VN_SEVERITY_ERROR);

    fprintf(file, "SPREADSHEET : Main Query found %d elements.\n", sheet->nbFound);
    size_t nbLines = 0;
    for (const vn_SheetColumn &column : sheet->columns)
        nbLines = std::max(nbLines, column.heading.size());
    // Headings and contents both go through here, so colour columns are left out of either and the
    // bars stay aligned. `text` is called with the column's number in the sheet, not its place in
    // the printout.
    const auto writeRow = [&](const std::string &start, const auto &text) {
        fputs(start.c_str(), file);
        for (size_t c = 0; c < sheet->columns.size(); ++c)
            if (sheet->columns[c].kind != vn_CellKind::COLOUR)
                fprintf(file, "|%s", padded(text(c), sheet->columns[c].letters).c_str());
        fputs("|\n", file);
    };
    // The tallest heading sets the number of lines; columns with fewer get blank cells below
    // theirs.
    for (size_t line = 0; line < nbLines; ++line)
        writeRow("|     ", [&](size_t c) {
            const std::vector<std::string> &heading = sheet->columns[c].heading;
            return line < heading.size() ? heading[line] : "";
        });
    fputc('\n', file);
    for (int row = 0; row < sheet->nbRows; ++row) {
        char number[16];
        // A bar and five places make six characters, as wide as the start of the heading lines, so
        // the columns line up until row 99999.
        snprintf(number, sizeof number, "|%5d", row + 1);
        writeRow(number, [&](size_t c) {
            return textOf(sheet->cell({row, int(c)}), sheet->columns[c].kind);
        });
    }
    // Whether the printout was written is known only from this result, so the message has to wait
    // for it.
    const bool written = target.keep();
    VN_statusDisplayMessage(
        ("SPREADSHEET : " + (written ? "Written to " + path : path + " can't be written")).c_str(),
        written ? VN_SEVERITY_MESSAGE : VN_SEVERITY_ERROR);
}
