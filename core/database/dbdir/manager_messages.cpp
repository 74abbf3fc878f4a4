/*
 * Turns the numeric codes of the database manager into status messages, questions with two or
 * three buttons, and notices to acknowledge. Each kind has its own table, and a code may stand in
 * more than one with different wording. The entry points look up the code, fill in numbers and
 * texts, and pass the result to the dialog or status functions. Where a table holds null instead
 * of a text, a shared buffer supplies it, so that buffer has to be set before the call. An unknown
 * code leads to empty text rather than to a failure.
 */
#include <stdio.h>

#include <array>
#include <string>
#include <vector>

#include "core/database/dbdir/manager_messages.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"

// vn_dbMText replaces a null text in messages, and vn_dbMLine a null line in requests or notices.
// Both are shared by all callers, so the content must be written shortly before the code is shown.
char vn_dbMLine[1024], vn_dbMText[512];

namespace
{

struct Message {
    VN_DbMessage code;
    const char *text; // a format with up to two texts; null: the message buffer
};

// The order of the rows has no effect as long as each code occurs once, since find returns the
// first match. A text with "%s" needs the caller of VN_dbMMessage to pass first; otherwise the
// place stays empty.
constexpr Message messages[] = {
    {VN_DBM_NOTHING_SELECTED, "Nothing selected..."},
    {VN_DBM_INVALID_FILE, "Invalid file..."},
    {VN_DBM_SELECT_ONE, "Select only one..."},
    {VN_DBM_DATABASE_KINDS_DIFFER, "Cannot mix databases with shaderlibs..."},
    {VN_DBM_DATABASE_NOT_WRITABLE, "No access to delete in this database..."},
    {VN_DBM_PATH_NOT_WRITABLE, "No access to delete files at this path..."},
    {VN_DBM_LOCKED_FOR_DELETE, "Selection is locked for delete..."},
    {VN_DBM_ALL_STILL_USED, "Not Done! All items are still in use."},
    {VN_DBM_DELETE_CANCELLED, "Delete canceled."},
    {VN_DBM_DELETE_FAILED, "Delete failed."},
    {VN_DBM_PICTURES_DELETED, "Delete performed for selected pictures."},
    {VN_DBM_UNUSED_DELETED, "Delete performed for unused items."},
    {VN_DBM_SCENE_FILE_DELETED, "Scene file deleted."},
    {VN_DBM_SCENE_DELETED, nullptr},
    {VN_DBM_FILES_DELETED, "Delete performed for selected files."},
    {VN_DBM_LOCKED_FOR_MOVE, "Selection is locked for move..."},
    {VN_DBM_NO_ACCESS_TO_DESTINATION, "Improper dest access for move/copy..."},
    {VN_DBM_NO_ACCESS_TO_SOURCE, "Improper source access for move/delete..."},
    {VN_DBM_NO_ACCESS_TO_CHAPTER, "Improper access in dest chapter..."},
    {VN_DBM_MOVE_CANCELLED, "Move canceled."},
    {VN_DBM_TRANSFER_CANCELLED, "Move/Copy canceled."},
    {VN_DBM_FILES_TRANSFERRED, nullptr},
    {VN_DBM_ONE_SCENE_AT_A_TIME, "Sorry. One scene at a time only..."},
    {VN_DBM_SCENE_TRANSFERRED, nullptr},
    {VN_DBM_CHAPTER_INVALID, "Requested chapter is invalid..."},
    {VN_DBM_CHAPTER_EXISTS, "Chapter already present in database..."},
    {VN_DBM_CHAPTER_NOT_CREATED, "A Chapter directory couldn't be created..."},
    {VN_DBM_INSIDE_ANOTHER_DATABASE, "Not Created. You cannot create a database "},
    {VN_DBM_DATABASE_EXISTS, "Database already exist"},
    {VN_DBM_PATH_EXISTS, "Path [%s] already exist"},
    {VN_DBM_PATH_NOT_CREATED, "Path [%s] couldn't be created"},
    {VN_DBM_CHAPTERS_NOT_CREATED, "A Chapter directory couldn't be created"},
    {VN_DBM_LIST_NOT_WRITTEN, "The DatabaseDir.rsrc file couldn't be written"},
    {VN_DBM_DATABASE_CREATED, "The new database has been created and an entry added"},
    {VN_DBM_NO_UNUSED_HERE, "See Unused is not supported for this chapter..."},
    {VN_DBM_USED_BY_NO_SCENE, "Not used in any Scene file."},
    {VN_DBM_NO_USERS_HERE, "Who_Uses is not supported for this chapter..."},
    {VN_DBM_NO_ACCESS_TO_DELETE_DATABASE, "Improper access to delete database..."},
    {VN_DBM_DATABASE_NOT_EMPTY, "Remove not done. Database is not empty..."},
    {VN_DBM_DATABASE_DELETED, "Database has been deleted..."},
    {VN_DBM_DATABASE_UNLISTED, "Database has been removed from DatabaseDir.rsrc"},
    {VN_DBM_NO_ACCESS_TO_DELETE_CHAPTER, "Improper access to delete chapter..."},
    {VN_DBM_CHAPTER_NOT_EMPTY, "Remove not done. Chapter is not empty..."},
    {VN_DBM_CHAPTER_DELETED, "Chapter has been deleted..."},
    {VN_DBM_LIST_SAVED, "The database directory has been saved in [%s]\n"},
    {VN_DBM_LIST_NOT_UPDATED, "The database directory couldn't be written/updated in DatabaseDir.rsrc\n"},
    {VN_DBM_LIST_UPDATED, "DatabaseDir.rsrc has been updated"},
    {VN_DBM_SUFFIX_MISSING, "Missing suffix. Cannot load."},
    {VN_DBM_SUFFIX_UNKNOWN, "File suffix type not supported. Cannot load."},
    {VN_DBM_CANNOT_LOAD_SELECTION, "Invalid selection. Cannot load."},
    {VN_DBM_BACK_IN_DATABASE, "Back inside a database..."},
    {VN_DBM_DIRECTORY_NOT_READABLE, "Sorry, No read access to this directory."},
    {VN_DBM_INVALID_PATH, "Invalid path."},
    {VN_DBM_NO_MATCH, "No match."},
    {VN_DBM_NOT_VALID_AS_DEFAULT, "Database not valid for default"},
    {VN_DBM_DIRECTORY_NOT_WRITABLE, "No write permission in this directory."},
    {VN_DBM_CANNOT_SAVE_SELECTION, "Invalid selection. Cannot save."},
};

// Lines are formats, filled with the numbers in order. Null stands for the manager's line buffer.
struct Request {
    VN_DbMessage code;
    const char *lines[3];
    // A null third button selects the two-button dialog. The answer is the position of a button
    // counted from 0, so changing their order changes what callers read from it.
    const char *buttons[3];
    // Used when the dialog returns a negative number.
    int harmless;          // the answer if the user can't be asked
    bool replaces = false; // may replace work of other users, so the Return key gives the harmless answer
};

// The harmless answer depends on the wording, not on a fixed position. It is 0 for "Cancel" in
// most deletions and moves, 1 for "No" when overwriting a file, 2 for "Leave" when pictures could
// be taken along, and 0 for the "Yes" that cancels the exit. Check it again whenever a text or its
// buttons change.
constexpr Request requests[] = {
    {VN_DBM_ASK_DELETE_PICTURES,
     {"Pictures could be referenced outside this", "database. The operation will be performed without",
      "any further check... Delete anyway?"},
     {"Cancel", "Ok"},
     0},
    {VN_DBM_ASK_DELETE, {"The selection is about to be deleted.", "Delete anyway?", ""}, {"Cancel", "Ok"}, 0},
    {VN_DBM_ASK_FILES_MISSING,
     {"Not all files referenced by the scene", "can be found or accessed: %d are missing.",
      "Continue the operation?"},
     {"Cancel", "Ok"},
     0},
    {VN_DBM_ASK_DELETE_FILES,
     {"The selected files may be referenced by other", "elements. The operation will be performed without",
      "any further check... Delete anyway?"},
     {"Cancel", "Ok"},
     0},
    {VN_DBM_ASK_MOVE, {"The selection is about to be moved.", "Move anyway?", ""}, {"Cancel", "Ok"}, 0},
    {VN_DBM_ASK_TAKE_PICTURES,
     {"There are %d pictures referenced by the scene(s).", "Will we transfer them as well?", ""},
     {"Copy", "Copy All", "Leave"},
     2},
    {VN_DBM_ASK_MOVE_SCENE,
     {"About to move %d files and copy %d files.", "Continue the operation?", ""},
     {"Cancel", "Ok"},
     0},
    {VN_DBM_ASK_OVERWRITE_SCENE, {"Overwrite ", nullptr, "?"}, {"Cancel", "Ok"}, 0},
    {VN_DBM_ASK_SEQUENCE_KEEPS_NAME,
     {"An entire picture sequence, when moved ", "or copied, cannot be renamed.",
      "Continue the transfer anyway?"},
     {"Cancel", "Ok"},
     0},
    {VN_DBM_ASK_OVERWRITE_PICTURE,
     {nullptr, "in the destination database...", "Overwrite anyway?"},
     {"Yes", "No"},
     1,
     true},
    {VN_DBM_DATABASE_NOT_EMPTY, {"Database is not empty.", "Delete anyway?", ""}, {"Cancel", "Delete"}, 0},
    {VN_DBM_ASK_LEAVE_LIST_UNSAVED,
     {"The list of databases has been modified.", "Cancel exit ? (then use savedir)", ""},
     {"Yes", "No"},
     0},
    {VN_DBM_ASK_USE_NEW_DEFAULT,
     {"Do you want the current Read (R) and", "Write (W) databases to be reset to the new",
      "default database?"},
     {"Yes", "No"},
     1},
    {VN_DBM_ASK_LIST_DATABASE,
     {"Entering a database not listed in", "your DatabaseDir.rsrc file. Do you want ",
      "it to be added to your database list?"},
     {"Yes", "No"},
     1},
    {VN_DBM_ASK_GO_ON_UNPLOTTED,
     {"The scene contains some QStretched objects. Plot",
      "their \"Velocity and Acceleration...\" (\"Motion\",",
      "\"Plot\") to render them as you see them. Continue?"},
     {"Yes", "No"},
     0},
    {VN_DBM_ASK_OVERRIDE_LOCK,
     {"This database has a lock file.", "'%s'", "Override the lock?"},
     {"Yes", "No"},
     1,
     true},
    {VN_DBM_ASK_OVERWRITE_FILE, {"File already exists...", "", "Overwrite?"}, {"Yes", "No"}, 1, true},
    {VN_DBM_ASK_SKIP_SHARED,
     {"%s", "..cannot be overwritten in SHARE (Missing", "write permission... Skip?"},
     {"Skip", "Skip All", "Cancel All"},
     0},
    {VN_DBM_ASK_SKIP_WITHOUT_SHARE,
     {"%s", "..is a shared file, but the SHARE isn't", "writable or couldn't be created... Skip?"},
     {"Skip", "Skip All", "Cancel All"},
     0},
};

// These have a single "Ok" button supplied by vn_dbMRequest, so their buttons stay empty and the
// harmless answer isn't used. Unused lines are written as "" because a null, which an omitted line
// would become, brings in vn_dbMLine.
constexpr Request notices[] = {
    {VN_DBM_PICTURES_STAY,
     {"There are %d pictures referenced by the scene(s).", "The operation will not be performed on them..",
      ""},
     {},
     0},
    {VN_DBM_SCENE_STILL_USED,
     {"Not Done! All the scene elements are used", "by some other scene than the selected one", ""},
     {},
     0},
    {VN_DBM_MOVE_STILL_USED,
     {"Not Done! Move cannot be performed because", "all of the selected elements are still used",
      "in some scenes of the source Database."},
     {},
     0},
    {VN_DBM_TRANSFER_FAILED,
     {"File transfer failed for %d element(s).", "Please verify console messages.", ""},
     {},
     0},
    {VN_DBM_PICTURES_FAILED,
     {"Picture transfer failed for %d out of %d.", "Please verify console messages.", ""},
     {},
     0},
    {VN_DBM_SCENE_FAILED,
     {"Scene file transfer failed for %d element(s).", "Please verify console messages.", ""},
     {},
     0},
    {VN_DBM_INSIDE_ANOTHER_DATABASE,
     {"Not Created. You cannot create a database ", "within an already existing database.",
      "Please verify the Path that was provided."},
     {},
     0},
    {VN_DBM_DATABASE_EXISTS, {"", "Database already exist", ""}, {}, 0},
    {VN_DBM_PATH_EXISTS, {"Path", "%s", "already exist."}, {}, 0},
    {VN_DBM_PATH_NOT_CREATED, {"Path", "%s", "couldn't be created."}, {}, 0},
    {VN_DBM_CHAPTERS_NOT_CREATED, {"", "A Chapter directory couldn't be created.", ""}, {}, 0},
    {VN_DBM_LIST_NOT_WRITTEN, {"", "The DatabaseDir.rsrc file couldn't be written.", ""}, {}, 0},
    {VN_DBM_DATABASE_CREATED,
     {"The new database has been created", "and an entry added to the file", "%s"},
     {},
     0},
    {VN_DBM_NO_DATABASE_THERE, {"Path", "%s", "doesn't point to a database!"}, {}, 0},
    {VN_DBM_DATABASE_LISTED_ALREADY, {"", "Database already in list.", ""}, {}, 0},
    {VN_DBM_DATABASE_NOT_FOUND,
     {"Invalid Database...", "", "It could not be found from the given path."},
     {},
     0},
    {VN_DBM_NO_ACCESS_TO_WRITE_DATABASE,
     {"Invalid Write Database...", "You do not have the proper access", "to write in this database..."},
     {},
     0},
    {VN_DBM_NOT_CONVERTIBLE, {"", "This file cannot be converted to ascii.", ""}, {}, 0},
    {VN_DBM_NO_CONVERTER,
     {"File is not accessible, or, for a binary file,", "the appropriate binary-to-ascii converter is",
      "not accessible through your 'PATH' variable."},
     {},
     0},
};

// Works for both row types, as each has a code, and deduces the table size from the array. The
// result points into a constant table, so it stays valid; it is null for an unknown code, which
// callers must handle.
template <class Row, size_t count>
const Row *find(const Row (&table)[count], int code)
{
    for (const Row &row : table)
        if (row.code == code)
            return &row;
    return nullptr;
}

// Replaces each "%d" by the next number and each "%s" by the next text.
std::string fill(const char *format, std::vector<int> numbers, std::vector<const char *> texts)
{
    // Inserted texts aren't scanned again, so a "%d" inside a path stays as it is. "/db" turns
    // "Path [%s] already exist" into "Path [/db] already exist".
    std::string filled;
    size_t number = 0, text = 0;
    // Looking at next[1] can't run past the end, since at the last character it is the terminating
    // zero.
    for (const char *next = format; *next; ++next) {
        if (next[0] == '%' && next[1] == 'd' && number < numbers.size())
            filled += std::to_string(numbers[number++]);
        else if (next[0] == '%' && next[1] == 's' && text < texts.size())
            filled += texts[text] ? texts[text] : "", ++text;
        else {
            // Reached for ordinary characters and for a placeholder with no value left, which thus
            // appears literally. "%%" has no special meaning here: both signs are copied.
            filled += *next;
            continue;
        }
        // Steps over the letter of the placeholder; the loop itself steps over the percent sign.
        ++next;
    }
    return filled;
}

// Each line is filled on its own, so every line starts again with number1 and the same text. Two
// numbers are consumed only within one line: 3 and 5 give "About to move 3 files and copy 5
// files."
std::array<std::string, 3> fillLines(const Request &request, int number1, int number2, const char *text)
{
    std::array<std::string, 3> lines;
    // A null line is taken from vn_dbMLine as it stands, so percent signs in it aren't replaced.
    for (int i = 0; i < 3; ++i)
        lines[i] = request.lines[i] ? fill(request.lines[i], {number1, number2}, {text}) : vn_dbMLine;
    return lines;
}

} // namespace

// Shows the text in the given item if there is a dialog, and in the status line otherwise. An
// unknown code shows an empty text, whereas VN_DBM_NOTHING_TO_TELL leaves the display untouched.
void VN_dbMMessage(int code, int item, __VN_Dialog *dialog, const char *first, const char *second)
{
    if (code == VN_DBM_NOTHING_TO_TELL)
        return;

    const Message *message = find(messages, code);
    const std::string text = !message ? "" : message->text ? fill(message->text, {}, {first}) : vn_dbMText;
    // Besides its message, this code leaves a second line in vn_dbMLine, replacing what was there.
    // The two texts are joined without a separator, so "/home/" and "list" give "to the file
    // [/home/list]".
    if (code == VN_DBM_DATABASE_CREATED)
        snprintf(vn_dbMLine, sizeof vn_dbMLine, "%s",
                 fill("to the file [%s%s]", {}, {first, second}).c_str());

    if (dialog)
        VN_setItemTitle(dialog, item, text.c_str());
    else
        VN_statusDisplayMessage(text.c_str(), VN_SEVERITY_MESSAGE);
}

// Returns the position of the chosen button. The last parameter is ignored.
int VN_dbMRequest2(int code, int number1, int number2, int)
{
    // Stands in for an unknown code: a blank question whose harmless answer is "Cancel".
    static constexpr Request empty = {VN_DBM_NOTHING_TO_TELL, {"", "", ""}, {"Cancel", "Ok"}, 0};
    const Request *request = find(requests, code);
    if (!request)
        request = &empty;

    // Texts for "%s" come from the global work names, not from a parameter, so the caller has to
    // set the right one first. The lock question reads VN_dBWorkFnameExt, the others
    // VN_dBWorkFname.
    const char *text = code == VN_DBM_ASK_OVERRIDE_LOCK ? VN_dBWorkFnameExt : VN_dBWorkFname;
    // The strings have to outlive the dialog call, which gets pointers into them.
    const std::array<std::string, 3> lines = fillLines(*request, number1, number2, text);
    const char *const *buttons = request->buttons;
    // The number of buttons is decided first, so replaces has an effect only in requests with two
    // buttons.
    const int answer =
        buttons[2] ? VN_dialogRequest3(lines[0].c_str(), lines[1].c_str(), lines[2].c_str(), buttons[0],
                                       buttons[1], buttons[2])
        : request->replaces
            ? vn_dialogAskLoss(lines[0].c_str(), lines[1].c_str(), lines[2].c_str(), buttons[0], buttons[1])
            : VN_dialogRequest2(lines[0].c_str(), lines[1].c_str(), lines[2].c_str(), buttons[0], buttons[1]);
    // Zero is a real answer, the first button; just negative values mean that no answer was
    // obtained.
    return answer < 0 ? request->harmless : answer;
}

// Shows a notice and returns nothing, as there is no choice to report. The text replaces "%s" and
// may be null, which leaves that place empty.
void vn_dbMRequest(int code, int number1, int number2, const char *text)
{
    // An unknown code still opens a dialog, with three empty lines.
    static constexpr Request empty = {VN_DBM_NOTHING_TO_TELL, {"", "", ""}, {}, 0};
    const Request *notice = find(notices, code);
    const std::array<std::string, 3> lines = fillLines(notice ? *notice : empty, number1, number2, text);
    VN_dialogRequest(lines[0].c_str(), lines[1].c_str(), lines[2].c_str(), "Ok");
}

// Reads standard input up to the end of the line and drops the newline. End of input yields an
// empty string, just like an empty line, so callers can't tell the two apart.
void VN_dbMGetInputLine(char *line, int capacity)
{
    int length = 0;
    // The character is kept as an int so that EOF differs from each valid byte. Characters that
    // don't fit are still read, so the next call starts on a new line: with capacity 4, "abcdef"
    // gives "abc" and "def" is discarded.
    for (int character = getchar(); character != EOF && character != '\n'; character = getchar())
        if (length < capacity - 1)
            line[length++] = char(character);
    // With a capacity of 0 or less the line is consumed but nothing is written. Otherwise length
    // is at most capacity - 1, which leaves room for the final zero.
    if (capacity > 0)
        line[length] = 0;
}
