/*
 * Writes the state of a tool to a text file and brings it back. Apart from the class and the
 * inputs' lines, the tool itself writes and reads the text, so settings are looked up here in what
 * it has written, as lines of a name, a space and a value. Loading checks the start and the end of
 * the text first, then swaps a scene version that is gone for the latest one, and then lets the
 * tool read the settings. The scene's place and the inputs are taken from the text afterwards.
 */
#include "host/project.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>
#include <new>
#include <sstream>
#include <utility>
#include <vector>

#include "core/database/scene_files.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "host/places.h"
#include "platform/hostkit/tool.h"

static const std::string inputKey = "input ";

// A render rounds the part of the frame that the user has chosen to its own pixels, which are large in a small picture.
static void restorePart(DK_Tool &tool)
{
    const DK_Tool::Part part = tool.wantedPart;
    if (part == DK_Tool::Part())
        return;
    for (const auto &[setting, number] :
         {std::pair("_sfoLeft", part.left), std::pair("_sfoRight", part.right),
          std::pair("_sfoBottom", part.bottom), std::pair("_sfoTop", part.top),
          std::pair("_subregionActive", 1.0f)}) {
        char text[64];
        // to_chars() writes the shortest text that gives the same float again, whatever the
        // locale: 0.1f becomes "0.1", 1.0f becomes "1".
        tool.set(setting, std::string(text, std::to_chars(text, text + sizeof text, number).ptr).c_str());
    }
}

void saveProject(DK_Tool &tool, const Job::Pairs &inputs, const std::string &path)
{
    restorePart(tool);
    NewFile target(path.c_str());
    if (target.file()) {
        fprintf(target.file(), "%s\n", tool.classID());
        // Written before the settings, whose last line shows that a file is complete.
        for (const auto &[texture, picture] : inputs)
            fprintf(target.file(), "%s%s=%s\n", inputKey.c_str(), texture.c_str(), picture.c_str());
        tool.write(target.file());
    }
    // Also reached if the file couldn't be opened, so that both failures end in one message.
    if (!target.keep())
        throw Failure("The project " + path + " can't be written: " + strerror(errno) + ".");
}

// Returns where the value starts and its length. The text needs a "\n" before the setting's line
// and one at its end: in "\n_a 12\n", "_a" gives 4 and 2. For a missing setting, the start is the
// text's end and the length 0, so that substr() returns an empty string instead of throwing.
static std::pair<size_t, size_t> valueIn(const std::string &text, const std::string &setting)
{
    const size_t line = text.find("\n" + setting + " "), start = line + setting.size() + 2;
    return line == std::string::npos ? std::pair(text.size(), size_t(0))
                                     : std::pair(start, text.find('\n', start) - start);
}

// Returns a line for each setting with its value, after an initial "\n".
static std::string settingsOf(DK_Tool &tool)
{
    char *written = nullptr;
    size_t length = 0;
    FILE *const file = open_memstream(&written, &length);
    if (!file)
        throw std::bad_alloc();
    tool.write(file);
    fclose(file);
    const std::string text = "\n" + std::string(written, length);
    free(written);
    return text;
}

std::string settingOf(DK_Tool &tool, const std::string &name)
{
    const std::string text = settingsOf(tool);
    const auto [start, size] = valueIn(text, name);
    return text.substr(start, size);
}

// A project also contains lines that aren't settings of the tool. All settings accept 1, these lines don't.
static bool canBeSet(DK_Tool &tool, const std::string &name)
{
    return name.starts_with('_') && tool.set(name.c_str(), "1");
}

// The whole text has to be a number: "3 " and "" are refused. One that is too large for a double
// still counts, so that whyRefused() can call it out of range. With isWhole, "3.0" and "3e2" are
// refused, too.
static bool isNumber(const std::string &text, bool isWhole)
{
    const char *const end = text.data() + text.size();
    double number;
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    return error != std::errc::invalid_argument && rest == end &&
           (!isWhole || text.find_first_of(".eE") == text.npos);
}

std::string whyRefused(DK_Tool &tool, const std::string &name, const std::string &value)
{
    // Read before the trials below, which set the value to 1 and 2.
    std::string example = settingOf(tool, name);
    if (canBeSet(tool, name)) {
        if (!tool.set(name.c_str(), "2"))
            return name + " takes 0 or 1, not \"" + value + "\".";
        const bool isWhole = example.find('.') == std::string::npos;
        if (isNumber(value, isWhole))
            return name + " can't be " + value + ", which is out of its range.";
        // Drops zeros at the end but keeps one digit after the point: "0.500000" becomes "0.5",
        // "2.000000" becomes "2.0".
        if (!isWhole)
            example.resize(std::max(example.find_last_not_of('0') + 1, example.find('.') + 2));
        return name + " takes a " + (isWhole ? "whole " : "") + "number like " + example + ", not \"" +
               value + "\".";
    }

    std::string similar;
    std::istringstream lines(settingsOf(tool));
    for (std::string line; std::getline(lines, line);)
        if (const std::string other = line.substr(0, line.find(' '));
            resemble(name, other) && canBeSet(tool, other))
            similar += (similar.empty() ? ", but " : ", ") + other;
    return "There is no setting " + name +
           (similar.empty() ? ". A project that --save writes has all of them." : similar + ".");
}

bool showsTextures(DK_Tool &tool)
{
    return tool.whyUseless("_texture2d").empty() && settingOf(tool, "_texture2d") != "0";
}

static void checkDatabase(const std::string &database, const std::string &project)
{
    std::error_code hidden; // another reason than a missing folder
    if (!std::filesystem::exists(VN_diskPath(database + "/SCENES"), hidden) && !hidden)
        throw Failure("There is no scene database in " + database +
                      ". If it was moved, change the line _dbPath of " + project + ".");
}

// Saving a scene can remove old versions. If the project's version is gone, the latest one is used, and true returned.
static bool findVersion(std::string *text, const std::string &project)
{
    const auto valueOf = [text](const char *setting) {
        const auto [start, length] = valueIn(*text, setting);
        return text->substr(start, length);
    };
    const std::string database = valueOf("_dbPath"), file = valueOf("_fullScnName");
    checkDatabase(database, project);
    if (file.empty() || std::filesystem::exists(VN_diskPath(database + "/SCENES/" + file)))
        return false;
    const std::string latest = findScene(database, VN_sceneOfFile(file));
    fprintf(
        stderr,
        "lumahost: %s was made for %s, which is gone: %s takes its place. The frames stay as they were.\n",
        project.c_str(), VN_utf8FromLatin(file).c_str(), latest.c_str());
    for (const auto &[setting, value] :
         {std::pair("_fullScnName", latest),
          std::pair("_scnName", std::filesystem::path(latest).stem().string())}) {
        // Looked up anew for each setting, as a replacement moves what follows it. A missing
        // setting has length 0 and is skipped; otherwise the value would be added at the end of
        // the text.
        const auto [start, length] = valueIn(*text, setting);
        if (length > 0)
            text->replace(start, length, value);
    }
    return true;
}

Project loadProject(DK_Tool &tool, const std::string &path)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path.c_str(), "re"), fclose);
    if (!file)
        throw Failure("The project " + path + " can't be read: " + strerror(errno) + ".");
    std::string text;
    for (int c = getc(file.get()); c != EOF; c = getc(file.get()))
        text += static_cast<char>(c);

    // With the line's end, so that a class whose name merely starts with this one is refused.
    const std::string first = std::string(tool.classID()) + "\n";
    if (!text.starts_with(first))
        throw Failure(path + " is no project.");
    // The final "\n" also matters to the searches below, which take for granted that each line has
    // an end.
    if (!text.ends_with('\n') ||
        text.find("\n_imgCaching ") == std::string::npos) // last setting of the oldest projects
        throw Failure("The project " + path + " is damaged: its end is missing.");
    const bool isNewer = findVersion(&text, path);
    size_t start = first.size(); // in older projects, the inputs are at the end
    while (text.compare(start, inputKey.size(), inputKey) == 0)
        start = text.find('\n', start) + 1;
    // Without inputs after the settings, find() returns npos, the largest size_t, so the text's
    // size is chosen.
    const size_t end = std::min(text.find("\n" + inputKey, start), text.size());
    // The stream reads from the text itself, not from a copy, so the text must stay as it is until
    // the tool has read it.
    const std::unique_ptr<FILE, int (*)(FILE *)> settings(fmemopen(&text[start], end - start, "r"), fclose);
    tool.read(settings.get());
    if (isNewer)
        tool.followContent();

    Project chosen;
    // Runs over the whole text, so it finds inputs before and after the settings. The first "="
    // ends the texture's name: "input wood=a=b.png" gives "wood" and "a=b.png".
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("_dbPath "))
            chosen.database = line.substr(8);
        else if (line.starts_with("_fullScnName "))
            chosen.scene = line.substr(13);
        else if (const size_t sign = line.find('='); line.starts_with(inputKey) && sign != std::string::npos)
            chosen.inputs.push_back(
                {line.substr(inputKey.size(), sign - inputKey.size()), line.substr(sign + 1)});
    }

    return chosen;
}
