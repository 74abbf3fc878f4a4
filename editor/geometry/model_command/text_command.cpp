// The command that makes 3D text, with the installed fonts.

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <sstream>
#include <string>
#include <system_error>
#include <vector>

#include "core/construction/font.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/model/edited_models.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "dialogs/text_3d.h"
#include "editor/geometry/model_command.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/status.h"

namespace
{
// unique_ptr skips its deleter for a null pointer, so a failed fopen never reaches fclose.
struct CloseFile {
    void operator()(FILE *file) const { fclose(file); }
};
using File = std::unique_ptr<FILE, CloseFile>;

// `name` is what the list shows and sorts by, `file` is what tells duplicates apart, and path()
// joins folder and file whenever the font is opened.
struct Font {
    std::string name, folder, file;
    std::string path() const { return folder + "/" + file; }
};
} // namespace

// Compares the ending exactly, so "a.ttf" and "A.TTF" pass but "a.Ttf" doesn't.
static bool isFont(const std::string &file)
{
    return file.ends_with(".ttf") || file.ends_with(".TTF");
}

// Appends the fonts that lie directly in `folder`, without descending into subfolders. The order
// of the calls matters, because an earlier folder wins when two have a file of the same name.
static void addFonts(const std::string &folder, std::vector<Font> &fonts)
{
    std::error_code error;
    std::filesystem::directory_iterator entry(folder, error);
    if (error)
        return vn_printMessage(VN_SEVERITY_ERROR, "Cannot read font directory: %s", folder.c_str());

    // A failing increment sets `error` and ends the loop without an exception. Fonts found before
    // that stay in the list.
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        const std::string file = entry->path().filename().string();
        // Kept apart from `error`, so that one entry whose type can't be read is skipped instead
        // of ending the whole loop.
        std::error_code unreadable;
        // Fonts in earlier folders replace those with the same file name.
        if (!isFont(file) || !entry->is_regular_file(unreadable) ||
            std::any_of(fonts.begin(), fonts.end(), [&](const Font &font) { return font.file == file; }))
            continue;
        // The file name stands in for the font name, so a file that can't be opened or yields no
        // name is still listed.
        Font font = {file, folder, file};
        const File open(fopen(font.path().c_str(), "rb"));
        if (char *name = open ? vn_getFontNameFromFile(open.get()) : nullptr) {
            font.name = name;
            free(name);
        }
        fonts.push_back(font);
    }
}

// Returns the folders named by VN_FONTS. Without it, returns the program's own folder, or else all font folders of this
// machine.
static std::vector<std::string> fontFolders()
{
    std::vector<std::string> folders;
    // Once the variable is set there is no fallback to the system folders, even if it names none.
    // Empty parts are dropped: "a::b" gives "a" and "b".
    if (const char *path = getenv("VN_FONTS")) {
        std::istringstream names(path);
        for (std::string name; std::getline(names, name, ':');)
            if (!name.empty())
                folders.push_back(name);
        return folders;
    }

    std::error_code error;
    if (std::filesystem::is_directory("/usr/vantor/fonts", error))
        return {"/usr/vantor/fonts"};
    using Walk = std::filesystem::recursive_directory_iterator;
    // Subfolders are collected at all depths, since addFonts looks at a single level. An error
    // ends the walk and keeps the folders found so far.
    for (Walk entry("/usr/share/fonts", error); !error && entry != Walk(); entry.increment(error)) {
        std::error_code unreadable;
        if (entry->is_directory(unreadable))
            folders.push_back(entry->path().string());
    }
    return folders;
}

static std::vector<Font> findFonts()
{
    std::vector<Font> fonts;
    for (const std::string &folder : fontFolders()) {
        const size_t before = fonts.size();
        addFonts(folder, fonts);
        if (fonts.size() == before && getenv("VN_FONTS"))
            vn_printMessage(VN_SEVERITY_ERROR, "No TrueType fonts found in directory: %s", folder.c_str());
    }
    if (fonts.empty() && !getenv("VN_FONTS"))
        VN_displayStatusError("No TrueType fonts found: VN_FONTS names their folders.");
    // Names are compared by character code, so capitals come before small letters. Positions in
    // this order are also the entry numbers of the dialog's list.
    std::sort(fonts.begin(), fonts.end(), [](const Font &a, const Font &b) { return a.name < b.name; });
    return fonts;
}

// ---- The dialog

namespace
{
using enum dialogs::text_3d::Item;
enum : int { GAP = 12 }; // this item and the next one are empty

// The choices, which are kept for the next time
struct TextChoices {
    vn_Choice kind = {FACES, 2};
    int all = 0;
    std::string font;

    // Brings the items in line with the choices. The text field is ghosted while all characters
    // are wanted, and the title shows the list's selected entry, or `font` if there is none.
    void show(__VN_Dialog *dialog) const
    {
        kind.show(dialog);
        VN_setStateItem(dialog, ALL, all);
        VN_setStateGhost(dialog, TEXT, all);
        char *chosen = nullptr;
        VN_getTexviewEntry(dialog, LIST, &chosen);
        VN_setItemTitle(dialog, CHOSEN, chosen ? chosen : font.c_str());
        free(chosen);
    }
    // Gets the choices through `data`, as vn_askDialog calls it without an object. State is
    // changed first and shown afterwards, for clicks on the list too, so that the title follows
    // the selection.
    static void click(__VN_Dialog *dialog, int item, void *data)
    {
        auto *choices = static_cast<TextChoices *>(data);
        choices->kind.handleClick(dialog, item);
        if (item == ALL)
            choices->all = !choices->all;
        choices->show(dialog);
    }
};
} // namespace

// Returns all printable characters. A backslash must be doubled for the function that makes the letters.
static std::string allCharacters()
{
    // Runs from code 33 to 126, without the space: 94 characters, which take 95 places because the
    // backslash is doubled.
    std::string text;
    for (char c = '!'; c <= '~'; ++c)
        text += c == '\\' ? "\\\\" : std::string(1, c);
    return text;
}

void VN_dialogGetText()
{
    // Searched for once and then kept. An empty result isn't remembered as final: the next call
    // searches again.
    static std::vector<Font> fonts;
    if (fonts.empty())
        fonts = findFonts();
    static TextChoices choices;
    __VN_Dialog *dialog = fonts.empty() ? nullptr : VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    // An index into `fonts`. It stays valid because the list isn't changed once it has entries.
    static size_t usual = 0; // the font that is used until the user chooses another one
    choices.font = fonts[usual].name;
    std::vector<std::string> names;
    for (const Font &font : fonts)
        names.push_back(font.name);
    VN_Textlist *list = vn_textListOf(names);
    for (int i = 0; i < list->count; ++i)
        list->entries[i].selected = size_t(i) == usual;
    for (const int gap : {int(GAP), GAP + 1})
        VN_scrollSetVisible(dialog, gap, /*visible=*/0);
    VN_setTexview(dialog, LIST, list->count, list->entries);
    choices.show(dialog);
    const bool isAccepted = vn_askDialog(dialog, OK, CANCEL, TextChoices::click, &choices);
    // The selection has to be read before the list is emptied, and the list is emptied before its
    // entries are disposed of.
    const int chosen = VN_getTexviewSel(dialog, LIST);
    VN_setTexview(dialog, LIST, /*count=*/0, nullptr);
    VN_textListDispose(&list);
    if (!isAccepted)
        return;
    // Without a valid selection the previous font stays in use. A cancelled dialog has returned
    // already, so it doesn't change the usual font.
    if (chosen >= 0 && size_t(chosen) < fonts.size())
        usual = size_t(chosen);

    const Font &font = fonts[usual];
    // The file was only open for a moment while its name was read, so it's opened anew and may be
    // gone by now.
    const File file(fopen(font.path().c_str(), "rb"));
    if (!file)
        return vn_printMessage(VN_SEVERITY_ERROR, "Cannot open font: %s.", font.path().c_str());
    const std::string text = choices.all ? allCharacters() : vn_typedText(dialog, TEXT);
    if (text.empty())
        return displayStatusWarning("The text is empty.");

    VN_statusDisplayMouse("", "Cancel processing", "");
    // Degrees become radians: 45 gives about 0.785.
    const float slant = float(double(VN_getTexedFloat(dialog, SLANT)) * 0.0174532925);
    __VN_Model *model = vn_string2modelFile(file.get(), text.c_str(), slant, int16_t(choices.kind.chosen));
    // Clears the mouse hint before the null check, so that it also disappears when no model was
    // made.
    VN_statusDisplayMouse("", "", "");
    if (!model)
        return;
    VN_modelUpdateSonState(nullptr, model, VN_WITH_SUBTREE);
    vn_addNewModel(model);
    vn_checkScene();
}
