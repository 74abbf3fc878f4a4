/*
 * Walks through folders on the disk and offers the scenes of the database that was picked. Clicks,
 * double clicks and the typed folder end in choose or enter, which change the state and then
 * refill the lists from it. The list widgets hold only text: a selected line is turned into a path
 * or file name by its index, so each list is refilled together with its vector.
 */
#include "plugin/panel/scene_browser.h"

#include <Xm/List.h>
#include <Xm/MessageB.h>

#include <algorithm>
#include <filesystem>

#include "core/database/scene_files.h"
#include "core/system/latin.h"
#include "platform/viewkit/widgets.h"
#include "plugin/panel/number_field.h"

namespace fs = std::filesystem;

// A folder counts as a database if it contains a folder SCENES. An error, such as a missing
// folder, counts as no.
static bool isDatabase(const fs::path &folder)
{
    std::error_code ignored;
    return fs::is_directory(folder / "SCENES", ignored);
}

// Gives an empty string if nothing is selected; enter and takeScene depend on that.
static std::string selectedOf(Widget list, const std::vector<std::string> &values)
{
    const std::vector<size_t> lines = vk::selected(list);
    return lines.empty() ? "" : values.at(lines[0]);
}

void SceneBrowser::create(Widget parent)
{
    setBaseWidget(vk::form(parent, name()));
    const Widget path = vk::form(baseWidget(), "path");
    const Widget label = vk::label(path, "label", "Folder");
    folderName = vk::textField(path, "folderName", 50, "The folder whose contents are listed below", [this] {
        std::error_code ignored;
        const std::string typed = VN_diskPath(vk::text(folderName));
        if (!fs::is_directory(typed, ignored))
            return refuse("There is no folder " + VN_utf8FromLatin(typed));
        // showFolders derives the "Up to" line from the parent path, which a relative path may
        // lack. Normalizing turns /a/b/../c into /a/c.
        enter(fs::absolute(typed).lexically_normal());
        return true;
    });
    vk::layOutRow({label, folderName}, /*grows=*/1);

    const Widget lists = vk::form(baseWidget(), "lists");
    const Widget left = vk::frame(lists, "folders", "Databases and Folders");
    const Widget right = vk::frame(lists, "scenes", "Scenes");
    listFolders =
        vk::list(left, "listFolders", 14, "A click chooses a database, a double click opens a folder");
    listScenes = vk::list(right, "listScenes", 14, "A double click takes the scene at once");
    vk::layOutHalves(left, right);
    vk::stack({path, lists}, /*grows=*/1);

    XtVaSetValues(listFolders, XmNselectionPolicy, XmBROWSE_SELECT, nullptr);
    XtVaSetValues(listScenes, XmNselectionPolicy, XmBROWSE_SELECT, nullptr);
    // Captures only this, so the copy inside the double click callback stays usable after create
    // has returned.
    const auto takeScene = [this] { chosen = selectedOf(listScenes, scenes); };
    vk::on(listFolders, XmNbrowseSelectionCallback, [this] { choose(selectedOf(listFolders, folders)); });
    vk::on(listFolders, XmNdefaultActionCallback, [this] { enter(selectedOf(listFolders, folders)); });
    vk::on(listScenes, XmNbrowseSelectionCallback, takeScene);
    vk::on(listScenes, XmNdefaultActionCallback, [this, takeScene] {
        takeScene();
        XtCallCallbacks(XtParent(baseWidget()), XmNokCallback, nullptr); // closes the dialog
    });
    showFolders();
    showScenes();
}

// Can run before create: then it only sets the state, and create fills the lists from it. The
// scene is looked up by name among the latest files, so the result can be a newer file than the
// one passed in. The folder shown is the database's parent, so that the database itself appears as
// a line that can be selected.
void SceneBrowser::start(const std::string &chosenDatabase, const std::string &chosenScene)
{
    std::error_code ignored;
    const bool isKnown = isDatabase(chosenDatabase);
    const fs::path home = fs::current_path(ignored);
    database = isKnown ? chosenDatabase : "";
    chosen = isKnown ? VN_latestSceneFiles(chosenDatabase)[VN_sceneOfFile(chosenScene)] : "";
    folder = isKnown ? fs::path(chosenDatabase).parent_path() : home;
    if (baseWidget()) {
        showFolders();
        showScenes();
    }
}

// Opens a folder. If it is a database, this also chooses it.
void SceneBrowser::enter(const std::string &entered)
{
    if (entered.empty())
        return;
    folder = entered;
    // Must come before showFolders, which looks for the chosen database among the lines. A plain
    // folder leaves the database as it is here.
    if (isDatabase(entered))
        choose(entered);
    showFolders();
}

// A plain folder clears the database and so empties the scene list. The scene is forgotten in
// either case, since it belonged to the former choice.
void SceneBrowser::choose(const std::string &selected)
{
    database = isDatabase(selected) ? selected : "";
    chosen.clear();
    showScenes();
}

void SceneBrowser::showFolders()
{
    std::vector<fs::path> subfolders;
    std::error_code ignored;
    // If the folder cannot be opened, the loop has no entries and only the line that leads up
    // remains.
    for (const fs::directory_entry &entry : fs::directory_iterator(folder, ignored))
        if (entry.is_directory(ignored) && !entry.path().filename().string().starts_with('.'))
            subfolders.push_back(entry.path());
    std::sort(subfolders.begin(), subfolders.end(), [](const fs::path &a, const fs::path &b) {
        // False sorts before true, so databases come first and each group is ordered by path: a
        // database "zoo" stands above a plain folder "art".
        return std::pair(!isDatabase(a), a) < std::pair(!isDatabase(b), b);
    });

    folders = {fs::path(folder).parent_path()};
    std::vector<std::string> lines = {"Up to " + VN_utf8FromLatin(folders[0])};
    for (const fs::path &path : subfolders) {
        folders.push_back(path);
        lines.push_back(VN_utf8FromLatin(path.filename()) + (isDatabase(path) ? "" : "/"));
    }
    vk::setText(folderName, VN_utf8FromLatin(folder));
    // If the database is not in this folder, find returns the end and the index is the number of
    // lines, which no line has.
    vk::setLines(listFolders, lines, std::find(folders.begin(), folders.end(), database) - folders.begin());
}

void SceneBrowser::showScenes()
{
    scenes.clear();
    std::vector<std::string> names;
    if (!database.empty())
        for (const auto &[name, file] : VN_latestSceneFiles(database)) {
            names.push_back(VN_utf8FromLatin(name));
            scenes.push_back(file);
        }
    vk::setLines(listScenes, names, std::find(scenes.begin(), scenes.end(), chosen) - scenes.begin());
}
