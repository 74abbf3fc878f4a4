#include "tests/editor/transcript.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <regex>
#include <sstream>
#include <unistd.h>
#include <utility>
#include <vector>

#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/picture/png.h"
#include "core/system/latin.h"
#include "core/system/textlist.h"
#include "editor/database/icons.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl_test.h"
#include "tests/accepted.h"

namespace
{

// All that a user sees of an item: its text, its mark, and whether it can be used
using Looks = std::array<std::string, 3>;
using DialogLooks = std::vector<Looks>;

// The first rows of a list, and all selected ones
std::string rowsOf(const __VN_Textnode *entries, int count)
{
    constexpr int MOST = 8;
    std::string rows;
    for (int i = 0; i < count; ++i) {
        const __VN_Textnode &row = entries[i];
        if (i < MOST || row.selected)
            rows += (row.selected ? " *" : row.kind ? " -" : " ") + quotedText(row.text);
    }
    return std::to_string(count) + " rows" + rows;
}

Looks looksOf(const VN_Scroll &item)
{
    const char *const states[] = {"usable", "grey", "half"};
    Looks looks = {"", "", item.visible ? states[item.state] : "hidden"};
    if (const auto *title = vn_dataOf<VN_TitleData>(&item))
        looks[0] = quotedText(title->title ? title->title : "");
    if (const auto *box = vn_dataOf<VN_CheckData>(&item))
        looks[1] = box->state ? "on" : "off";
    if (const auto *radio = vn_dataOf<VN_RadioData>(&item))
        looks[1] = radio->state ? "on" : "off";
    if (const auto *edit = vn_dataOf<VN_TextEdit>(&item))
        looks[0] = quotedText(edit->text);
    if (const auto *list = vn_dataOf<VN_TextView>(&item))
        looks[0] = rowsOf(list->entries, list->count);
    int nbIcons = 0;
    if (const __VN_Textnode *icons = VN_dbGetIconList(item.attachment, &nbIcons))
        looks[0] = "with icons " + rowsOf(icons, nbIcons);
    if (const auto *popup = vn_dataOf<VN_PopupData>(&item)) {
        looks[0] = quotedText(vn_dialogPopupLabel(&item));
        for (int i = 0; popup->menu && i < popup->menu->count; ++i)
            if (const VN_MenuEntry &entry = popup->menu->entries[i]; entry.ghost && entry.label)
                looks[0] += " -" + quotedText(entry.label);
    }
    if (const auto *sliders = vn_dataOf<VN_StructColSliders>(&item)) {
        std::ostringstream colour;
        const auto &[red, green, blue, alpha] = sliders->colour;
        colour << "(" << red << " " << green << " " << blue << ")";
        looks[0] = colour.str();
    }
    return looks;
}

DialogLooks looksOf(const __VN_Dialog &dialog)
{
    DialogLooks looks;
    for (int i = 0; i < dialog.nitems; ++i)
        looks.push_back(looksOf(dialog.items[i]));
    return looks;
}

// The names of dialogs and their items, by their numbers; 0: the dialog itself
std::map<std::pair<int, int>, std::string> readNames()
{
    std::map<std::pair<int, int>, std::string> names;
    for (const char *table :
         {"animation", "databases", "interface", "matter", "modelling", "pictures", "render"}) {
        std::ifstream file(std::string("rsrc/ui/dialogs/") + table + ".txt");
        int dialog = 0;
        for (std::string line; std::getline(file, line);) {
            std::istringstream words(line);
            std::string name;
            int item = 0;
            if (line.starts_with("dialog ") && words >> name >> dialog >> name && name[0] != '"')
                names[{dialog, 0}] = name;
            else if (words >> item >> name && isupper(name[0]))
                names[{dialog, item}] = name;
        }
    }
    return names;
}

const std::string project = std::filesystem::current_path(); // before any test goes to another folder

// These two are never freed: each test ends in a process of its own, which would have to copy them first.
const auto &names = *new auto(readNames()); // before any test goes to another folder

struct Shown {
    bool isKnown; // false: as the dialog is defined
    DialogLooks looks;
    std::map<int, uint32_t> pictures; // by item: checksums of what code draws there, such as a graph
    std::string title;
};
auto &shown = *new std::map<const __VN_Dialog *, Shown>; // as the user saw them last
std::string action;                                      // whose results aren't known yet

// Adds a line such as `OK: NAME "a", KEY grey`.
void tell(const std::string &what, const std::string &changes)
{
    if (!what.empty())
        addToAccepted(what + (changes.empty() ? "" : ": " + changes) + "\n");
}

} // namespace

std::string quotedText(const std::string &text)
{
    // The project's folder, temporary folders, times, the size of the disk, and the owner of a database
    static const std::regex changing(
        "[^ |]*(lumacast_tests\\.|/test_|/lines|/\\.lumacast-)\\w{6}|by [\\w ]+ at \\d\\d:\\d\\d"
        "|\\d\\d/\\d\\d/\\d\\d \\d\\d:\\d\\d|[\\d.]+ Meg|loc:\\S+ *");
    std::string plain = VN_utf8FromLatin(text);
    if (const size_t start = plain.find(project); start != plain.npos)
        plain.replace(start, project.size(), "...");
    if (plain.find_first_of("/:M") != plain.npos) // the search takes long
        plain = std::regex_replace(plain, changing, "...");
    std::ranges::replace(plain, '\n', '|');
    return '"' + plain + '"';
}

std::string itemName(const __VN_Dialog &dialog, int item)
{
    const auto found = names.find({dialog.number, item});
    return found == names.end() ? std::to_string(item ? item : dialog.number) : found->second;
}

void transcriptBegin()
{
    for (const __VN_Dialog &dialog : VN_systemDialog)
        shown[&dialog] = {false, looksOf(dialog), {}, dialog.title ? dialog.title : ""};
}

void transcriptShow(const __VN_Dialog &dialog, bool isNew)
{
    const DialogLooks now = looksOf(dialog);
    auto &[isKnown, before, pictures, formerTitle] = shown[&dialog];
    if (!isKnown || isNew) {
        const std::string title = dialog.title ? dialog.title : "";
        transcriptDo("dialog " + itemName(dialog, 0) + (isKnown ? " again" : "") +
                     (std::exchange(formerTitle, title) == title ? "" : " " + quotedText(title)));
    }
    isKnown = true;
    before.resize(now.size());
    std::string changes;
    for (size_t i = 0; i < now.size(); ++i)
        if (now[i] != before[i]) {
            changes += (changes.empty() ? "" : ", ") + itemName(dialog, int(i) + 1);
            for (size_t part = 0; part < now[i].size(); ++part)
                if (now[i][part] != before[i][part])
                    changes += " " + now[i][part];
        }
    tell(action.empty() && !changes.empty() ? "later" : action, changes);
    action.clear();
    before = now;

    std::ostringstream drawn;
    for (int i = 0; i < dialog.nitems; ++i) {
        const VN_Scroll &item = dialog.items[i];
        const std::string name = itemName(dialog, i + 1);
        if (item.type != VN_ITEM_AREA || !item.visible || name == "ICONS") // icons appear one after the other
            continue;
        const uint32_t sum = gl::checksumOfPart(item.x1, item.y1, item.x2, item.y2);
        if (std::exchange(pictures[i], sum) != sum)
            drawn << " " << name << " " << std::hex << sum;
    }
    if (!drawn.str().empty())
        addToAccepted("drawn" + drawn.str() + "\n");
}

void transcriptDo(const std::string &next)
{
    tell(action, "");
    action = next;
}

void transcriptTell(const std::string &message)
{
    static std::string last;
    static const testing::TestInfo *test;
    const testing::TestInfo *now = testing::UnitTest::GetInstance()->current_test_info();
    if (std::exchange(test, now) != now)
        last.clear(); // or what the test before has told would be left out
    const bool isBlank = message.find_first_not_of(' ') == message.npos;
    if (gettid() != getpid() || isBlank || message == last)
        return; // other threads tell at any moment
    last = message;
    const std::string told = "told " + quotedText(message);
    if (action.empty())
        addToAccepted(told + "\n");
    else
        action += ", " + told;
}

void transcriptEnd()
{
    transcriptDo("");
}

void transcriptScreen()
{
    std::ostringstream line;
    line << "screen " << std::hex << gl::checksum(gl::displayed()) << "\n";
    addToAccepted(line.str());
    const testing::TestInfo &test = *testing::UnitTest::GetInstance()->current_test_info();
    keepScreen(std::string(test.test_suite_name()) + "." + test.name());
}

void keepScreen(std::string name)
{
    const char *folder = getenv("LUMACAST_PICTURES");
    if (!folder)
        return;
    std::ranges::replace(name, '/', ' ');
    const gl::Image screen = gl::displayed();
    writePng((std::string(folder) + "/" + name + ".png").c_str(), screen.width, screen.height,
             screen.pixels.data());
}
