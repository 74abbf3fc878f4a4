#include <stdio.h>

#include <array>
#include <string>
#include <vector>

#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/status.h"

char vn_dbMLine[1024], vn_dbMText[512];

namespace
{

struct Message {
    int code;
    const char *text; // a format of up to two texts; null: the message buffer
};

constexpr Message messages[] = {
    {2, "Nothing selected..."},
    {3, "Invalid file..."},
    {4, "Select only one..."},
    {5, "Cannot mix databases with shaderlibs..."},
    {11, "No access to delete in this database..."},
    {12, "No access to delete files at this path..."},
    {13, "Selection is locked for delete..."},
    {14, "Not Done! All items are still in use."},
    {15, "Delete canceled."},
    {16, "Delete failed."},
    {17, "Delete performed for selected pictures."},
    {19, "Delete performed for unused items."},
    {22, "Scene file deleted."},
    {23, nullptr},
    {27, "Delete performed for selected files."},
    {34, "Selection is locked for move..."},
    {35, "Improper dest access for move/copy..."},
    {36, "Improper source access for move/delete..."},
    {37, "Improper access in dest chapter..."},
    {38, "Move canceled."},
    {39, "Move/Copy canceled."},
    {41, nullptr},
    {42, "Sorry. One scene at a time only..."},
    {46, nullptr},
    {51, "Requested chapter is invalid..."},
    {52, "Chapter already present in database..."},
    {53, "A Chapter directory couldn't be created..."},
    {61, "Not Created. You cannot create a database "},
    {62, "Database already exist"},
    {63, "Path [%s] already exist"},
    {64, "Path [%s] couldn't be created"},
    {65, "A Chapter directory couldn't be created"},
    {66, "The DatabaseDir.rsrc file couldn't be written"},
    {67, "The new database has been created and an entry added"},
    {72, "See Unused is not supported for this chapter..."},
    {75, "Not used in any Scene file."},
    {77, "Who_Uses is not supported for this chapter..."},
    {81, "Improper access to delete database..."},
    {82, "Remove not done. Database is not empty..."},
    {83, "Database has been deleted..."},
    {84, "Database has been removed from DatabaseDir.rsrc"},
    {85, "Improper access to delete chapter..."},
    {86, "Remove not done. Chapter is not empty..."},
    {87, "Chapter has been deleted..."},
    {91, "The database directory has been saved in [%s]\n"},
    {92, "The database directory couldn't be written/updated in DatabaseDir.rsrc\n"},
    {93, "DatabaseDir.rsrc has been updated"},
    {107, "Missing suffix. Cannot load."},
    {108, "File suffix type not supported. Cannot load."},
    {109, "Invalid selection. Cannot load."},
    {110, "Back inside a database..."},
    {113, "Sorry, No read access to this directory."},
    {117, "Invalid path."},
    {119, "No match."},
    {124, "Database not valid for default"},
    {153, "No write permission in this directory."},
    {156, "Invalid selection. Cannot save."},
};

// Lines are formats of the numbers, in order. A null line is the manager's line buffer.
struct Request {
    int code;
    const char *lines[3];
    const char *buttons[3];
    int harmless; // the answer when nobody can be asked
};

constexpr Request requests[] = {
    {20,
     {"Pictures could be referenced outside this", "database. The operation will be performed without",
      "any further check... Delete anyway?"},
     {"Cancel", "Ok"},
     0},
    {21, {"The selection is about to be deleted.", "Delete anyway?", ""}, {"Cancel", "Ok"}, 0},
    {24,
     {"Not all files referenced by the scene", "can be found or accessed: %d are missing.",
      "Continue the operation?"},
     {"Cancel", "Ok"},
     0},
    {26,
     {"The selected files may be referenced by other", "elements. The operation will be performed without",
      "any further check... Delete anyway?"},
     {"Cancel", "Ok"},
     0},
    {32, {"The selection is about to be moved.", "Move anyway?", ""}, {"Cancel", "Ok"}, 0},
    {43,
     {"There are %d pictures referenced by the scene(s).", "Will we transfer them as well?", ""},
     {"Copy", "Copy All", "Leave"},
     2},
    {47, {"About to move %d files and copy %d files.", "Continue the operation?", ""}, {"Cancel", "Ok"}, 0},
    {48, {"Overwrite ", nullptr, "?"}, {"Cancel", "Ok"}, 0},
    {49,
     {"An entire picture sequence, when moved ", "or copied, cannot be renamed.",
      "Continue the transfer anyway?"},
     {"Cancel", "Ok"},
     0},
    {50, {nullptr, "in the destination database...", "Overwrite anyway?"}, {"Yes", "No"}, 1},
    {82, {"Database is not empty.", "Delete anyway?", ""}, {"Cancel", "Delete"}, 0},
    {90,
     {"The list of databases has been modified.", "Cancel exit ? (then use savedir)", ""},
     {"Yes", "No"},
     0},
    {94,
     {"Do you want the current Read (R) and", "Write (W) databases to be reset to the new",
      "default database?"},
     {"Yes", "No"},
     1},
    {111,
     {"Entering a database not listed in", "your DatabaseDir.rsrc file. Do you want ",
      "it to be added to your database list?"},
     {"Yes", "No"},
     1},
    {140,
     {"The scene contains some QStretched objects. You", "may want to do a Plot Velocity/Accel to ensure",
      "proper deformation at rendering time... Continue?"},
     {"Yes", "No"},
     0},
    {150, {"This database has a lock file.", "'%s'", "Override the lock?"}, {"Yes", "No"}, 1},
    {151, {"File already exists...", "", "Overwrite?"}, {"Yes", "No"}, 1},
    {154,
     {"%s", "..cannot be overwritten in SHARE (Missing", "write permission... Skip?"},
     {"Skip", "Skip All", "Cancel All"},
     0},
    {155,
     {"%s", "..is a shared file, but the SHARE isn't", "writable or couldn't be created... Skip?"},
     {"Skip", "Skip All", "Cancel All"},
     0},
};

constexpr Request notices[] = {
    {18,
     {"There are %d pictures referenced by the scene(s).", "The operation will not be performed on them..",
      ""},
     {},
     0},
    {25,
     {"Not Done! All the scene elements are used", "by some other scene than the selected one", ""},
     {},
     0},
    {31,
     {"Not Done! Move cannot be performed because", "all of the selected elements are still used",
      "in some scenes of the source Database."},
     {},
     0},
    {40, {"File transfer failed for %d element(s).", "Please verify console messages.", ""}, {}, 0},
    {44, {"Picture transfer failed for %d out of %d.", "Please verify console messages.", ""}, {}, 0},
    {45, {"Scene file transfer failed for %d element(s).", "Please verify console messages.", ""}, {}, 0},
    {61,
     {"Not Created. You cannot create a database ", "within an already existing database.",
      "Please verify the Path that was provided."},
     {},
     0},
    {62, {"", "Database already exist", ""}, {}, 0},
    {63, {"Path", "%s", "already exist."}, {}, 0},
    {64, {"Path", "%s", "couldn't be created."}, {}, 0},
    {65, {"", "A Chapter directory couldn't be created.", ""}, {}, 0},
    {66, {"", "The DatabaseDir.rsrc file couldn't be written.", ""}, {}, 0},
    {67, {"The new database has been created", "and an entry added to the file", "%s"}, {}, 0},
    {120, {"Path", "%s", "doesn't point to a database!"}, {}, 0},
    {121, {"", "Database already in list.", ""}, {}, 0},
    {122, {"Invalid Database...", "", "It could not be found from the given path."}, {}, 0},
    {123,
     {"Invalid Write Database...", "You do not have the proper access", "to write in this database..."},
     {},
     0},
    {130, {"", "This file cannot be converted to ascii.", ""}, {}, 0},
    {131,
     {"File is not accessible, or, for a binary file,", "the appropriate binary-to-ascii converter is",
      "not accessible through your 'PATH' variable."},
     {},
     0},
};

template <class Row, size_t count>
const Row *find(const Row (&table)[count], int code)
{
    for (const Row &row : table)
        if (row.code == code)
            return &row;
    return nullptr;
}

// Puts the numbers in the places of "%d" and the texts in those of "%s", in order.
std::string fill(const char *format, std::vector<int> numbers, std::vector<const char *> texts)
{
    std::string filled;
    size_t number = 0, text = 0;
    for (const char *at = format; *at; ++at) {
        if (at[0] == '%' && at[1] == 'd' && number < numbers.size())
            filled += std::to_string(numbers[number++]);
        else if (at[0] == '%' && at[1] == 's' && text < texts.size())
            filled += texts[text] ? texts[text] : "", ++text;
        else {
            filled += *at;
            continue;
        }
        ++at;
    }
    return filled;
}

std::array<std::string, 3> fillLines(const Request &request, int number1, int number2, const char *text)
{
    std::array<std::string, 3> lines;
    for (int i = 0; i < 3; ++i)
        lines[i] = request.lines[i] ? fill(request.lines[i], {number1, number2}, {text}) : vn_dbMLine;
    return lines;
}

} // namespace

void VN_dbMMessage(int code, int item, __VN_Dialog *dialog, const char *first, const char *second)
{
    if (code == 1)
        return;

    const Message *message = find(messages, code);
    const std::string text = !message ? "" : message->text ? fill(message->text, {}, {first}) : vn_dbMText;
    if (code == 67)
        snprintf(vn_dbMLine, sizeof vn_dbMLine, "%s",
                 fill("to the file [%s%s]", {}, {first, second}).c_str());

    if (dialog)
        VN_setItemTitle(dialog, item, text.c_str());
    else
        VN_statusDisplayMessage(text.c_str(), VN_SEVERITY_MESSAGE);
}

int VN_dbMRequest2(int code, int number1, int number2, int)
{
    static constexpr Request empty = {0, {"", "", ""}, {"Cancel", "Ok"}, 0};
    const Request *request = find(requests, code);
    if (!request)
        request = &empty;

    const char *text = code == 150 ? VN_dBWorkFnameExt : VN_dBWorkFname;
    const std::array<std::string, 3> lines = fillLines(*request, number1, number2, text);
    const char *const *buttons = request->buttons;
    const int answer = buttons[2] ? VN_dialogRequest3(lines[0].c_str(), lines[1].c_str(), lines[2].c_str(),
                                                      buttons[0], buttons[1], buttons[2])
                                  : VN_dialogRequest2(lines[0].c_str(), lines[1].c_str(), lines[2].c_str(),
                                                      buttons[0], buttons[1]);
    return answer < 0 ? request->harmless : answer;
}

void vn_dbMRequest(int code, int number1, int number2, const char *text)
{
    static constexpr Request empty = {0, {"", "", ""}, {}, 0};
    const Request *notice = find(notices, code);
    const std::array<std::string, 3> lines = fillLines(notice ? *notice : empty, number1, number2, text);
    VN_dialogRequest(lines[0].c_str(), lines[1].c_str(), lines[2].c_str(), "Ok");
}

void VN_dbMGetInputLine(char *line, int capacity)
{
    int length = 0;
    for (int character = getchar(); character != EOF && character != '\n'; character = getchar())
        if (length < capacity - 1)
            line[length++] = char(character);
    if (capacity > 0)
        line[length] = 0;
}
