// Reads the description of an effect, NAME.cus: keywords that become commands, and sections with readers of their own.

#include <ctype.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <sstream>
#include <string>
#include <utility>

#include "core/anim/custom_value.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/reldict/relation_words.h"
#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/line_reader.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

namespace
{

// The arguments of a keyword: words, or the rest of the line
enum Takes {
    NOTHING,
    ONE_WORD,
    SECOND_WORD,
    TWO_WORDS,
    TEXT,
    WORD_AND_TEXT,
    WORD_AND_SWITCHES,
    WORDS_AND_SWITCHES
};

const struct Keyword {
    const char *word;
    int command;
    Takes takes;
} keywords[] = {
    {"Icon", VN_CUS_ICON, TWO_WORDS},
    {"IconRead", VN_CUS_ICON, TWO_WORDS},
    {"IconHybrid", VN_CUS_ICON, TWO_WORDS},
    {"Data", VN_CUS_DATA, ONE_WORD},
    {"DataWrite", VN_CUS_DATA, ONE_WORD},
    {"Frame", VN_CUS_FRAME, ONE_WORD},
    {"Time", VN_CUS_TIME, ONE_WORD},
    {"Mouse", VN_CUS_MOUSE, TEXT},
    {"Message", VN_CUS_MESSAGE, TEXT},
    {"Write", VN_CUS_WRITE, WORDS_AND_SWITCHES},
    {"SceneWrite", VN_CUS_WRITE_SCENE, SECOND_WORD},
    {"ReadScene", VN_CUS_READ_SCENE, SECOND_WORD},
    {"ReadAnimatedModel", VN_CUS_READ_ANIMATED_SCENE, SECOND_WORD},
    {"WriteAnimatedModel", VN_CUS_WRITE_ANIMATED_SCENE, SECOND_WORD},
    {"Read", VN_CUS_READ, TWO_WORDS},
    {"Replace", VN_CUS_REPLACE, WORDS_AND_SWITCHES},
    {"Savekey", VN_CUS_KEY_SHAPE, WORDS_AND_SWITCHES},
    {"Refresh", VN_CUS_REFRESH, NOTHING},
    {"Shell", VN_CUS_SHELL, TEXT},
    {"NT_Shell", VN_CUS_SHELL_ELSEWHERE, TEXT},
    {"Process", VN_CUS_PROCESS, WORD_AND_TEXT},
    {"Resolution", VN_CUS_RESOLUTION, ONE_WORD},
    {"Image", VN_CUS_IMAGE, WORD_AND_SWITCHES},
    {"CameraData", VN_CUS_CAMERA, ONE_WORD},
    {"Composite", VN_CUS_COMPOSITE, WORD_AND_SWITCHES},
    {"Channels", VN_CUS_CHANNELS, SECOND_WORD},
    {"Quit", VN_CUS_QUIT, NOTHING},
};

const struct {
    const char *word;
    int command;
} kinds[] = {{"spline", VN_CUS_SELECT_SPLINE},
             {"mesh", VN_CUS_SELECT_MESH},
             {"patch", VN_CUS_SELECT_PATCH},
             {"face", VN_CUS_SELECT_FACE},
             {"model", VN_CUS_SELECT_MODEL},
             {"branch", VN_CUS_SELECT_BRANCH},
             {"hrc", VN_CUS_SELECT_HIERARCHY},
             {"nurbsCurve", VN_CUS_SELECT_NURBS_CURVE},
             {"nurbsSurface", VN_CUS_SELECT_NURBS_SURFACE}};

// Options behind a command's words. If `further` is set, the second word is tested too, and may be an option of a later
// row.
const struct Switch {
    int command;
    const char *word;
    int becomes;
    const char *further = nullptr;
    int becomesFurther = 0;
} switches[] = {
    {VN_CUS_WRITE, "-srt", VN_CUS_WRITE_SRT, "-g", VN_CUS_WRITE_SRT_GLOBAL},
    {VN_CUS_WRITE, "-matrix", VN_CUS_WRITE_MATRIX, "-g", VN_CUS_WRITE_MATRIX_GLOBAL},
    {VN_CUS_WRITE, "-user_data", VN_CUS_WRITE_USER_DATA},
    {VN_CUS_WRITE, "-hrc_srt", VN_CUS_WRITE_ALL_SRT},
    {VN_CUS_WRITE, "-tag", VN_CUS_WRITE_TAGS},
    {VN_CUS_WRITE, "-original", VN_CUS_WRITE_ORIGINAL},
    {VN_CUS_REPLACE, "-srt", VN_CUS_REPLACE_SRT, "-g", VN_CUS_REPLACE_SRT_GLOBAL},
    {VN_CUS_REPLACE, "-matrix", VN_CUS_REPLACE_MATRIX, "-g", VN_CUS_REPLACE_MATRIX_GLOBAL},
    {VN_CUS_REPLACE, "-normal", VN_CUS_REPLACE_KEEP_NORMALS},
    {VN_CUS_REPLACE, "-tag", VN_CUS_REPLACE_TAGS},
    {VN_CUS_REPLACE, "-user_data", VN_CUS_REPLACE_USER_DATA},
    {VN_CUS_REPLACE, "-hrc_srt", VN_CUS_REPLACE_ALL_SRT},
    {VN_CUS_REPLACE, "-material", VN_CUS_REPLACE_MATERIAL},
    {VN_CUS_REPLACE, "-all", VN_CUS_REPLACE_ALL, "-n", VN_CUS_REPLACE_ALL_NORMALS},
    {VN_CUS_REPLACE, "-geometry", VN_CUS_REPLACE_GEOMETRY, "-n", VN_CUS_REPLACE_GEOMETRY_NORMALS},
    {VN_CUS_REPLACE, "-original", VN_CUS_REPLACE_ORIGINAL},
    {VN_CUS_KEY_SHAPE, "-s", VN_CUS_KEY_SCALING},
    {VN_CUS_KEY_SHAPE, "-r", VN_CUS_KEY_ROTATION},
    {VN_CUS_KEY_SHAPE, "-t", VN_CUS_KEY_TRANSLATION},
    {VN_CUS_KEY_SHAPE, "-hrc_s", VN_CUS_KEY_ALL_SCALING},
    {VN_CUS_KEY_SHAPE, "-hrc_r", VN_CUS_KEY_ALL_ROTATION},
    {VN_CUS_KEY_SHAPE, "-hrc_t", VN_CUS_KEY_ALL_TRANSLATION},
    {VN_CUS_KEY_SHAPE, "-hrc", VN_CUS_KEY_ALL_SHAPES},
    {VN_CUS_IMAGE, "-z", VN_CUS_IMAGE_Z},
    {VN_CUS_IMAGE, "-rgbz", VN_CUS_IMAGE_RGBZ},
    {VN_CUS_COMPOSITE, "-under", VN_CUS_COMPOSITE_UNDER},
    {VN_CUS_COMPOSITE, "-z", VN_CUS_COMPOSITE_Z},
};

int afterSwitches(int command, const std::string &text)
{
    std::string word, second;
    std::istringstream(text) >> word >> second;
    int result = command;
    for (const Switch &row : switches)
        if (row.command == command && word == row.word) {
            result = row.further && second == row.further ? row.becomesFurther : row.becomes;
            if (!row.further)
                break;
            word = second;
        }
    return result;
}

bool readWord(FILE *file, std::string *word)
{
    int c = getc(file);
    while (c != EOF && isspace(c))
        c = getc(file);
    for (word->clear(); c != EOF && !isspace(c); c = getc(file))
        *word += char(c);
    if (c != EOF)
        ungetc(c, file);
    return !word->empty();
}

std::string readRest(FILE *file)
{
    std::string text;
    for (int c = getc(file); c != EOF && c != '\n'; c = getc(file))
        if (c != '\r')
            text += char(c);
    return text;
}

// Reports an error both in the error log and to the user.
bool refuse(const char *reason)
{
    VN_error(VN_ERR_ERROR, reason);
    if (!VN_standaloneRenderer)
        VN_statusDisplayMessage(reason, VN_SEVERITY_ERROR);
    return false;
}

class Description
{
  public:
    Description(__VN_CustomStatus *status, custom_effect_list_struct *target, FILE *from)
        : module(status), effect(target), file(from)
    {
    }

    bool read()
    {
        std::string word;
        while (readWord(file, &word))
            if (!readCommand(word))
                return false;
        return finish();
    }

  private:
    bool readCommand(const std::string &word)
    {
        if (word[0] == '#')
            readRest(file);
        else if (word == "Menu")
            readWord(file, &first);
        else if (word == "Dialog")
            return readDialog();
        else if (word == "Select")
            readSelect();
        else if (word == "_DYNAMIC_LINK")
            return readDynamicLink();
        else if (word == "OPERATOR" || word == "_OPERATOR")
            return readOperator();
        else if (word == "_DESCRIPTION")
            return vn_cusReadDescription(file, &effect->description) ||
                   refuse("Error reading the _DESCRIPTION section in the .cus file");
        else
            readKeyword(word);
        return true;
    }

    void readKeyword(const std::string &word)
    {
        const auto keyword = std::find_if(std::begin(keywords), std::end(keywords),
                                          [&](const Keyword &one) { return word == one.word; });
        const bool isKnown =
            keyword != std::end(keywords) && !(keyword->command == VN_CUS_ICON && module == &VN_cusChns);
        if (!isKnown) {
            fprintf(stderr, "Invalid custom command: %s\n", word.c_str());
            return;
        }

        first.clear();
        second.clear();
        text.clear();
        const Takes takes = keyword->takes;
        if (takes != NOTHING && takes != TEXT)
            readWord(file, &first);
        if (takes == TWO_WORDS || takes == WORDS_AND_SWITCHES)
            readWord(file, &second);
        if (takes == TEXT || takes == WORD_AND_TEXT || takes == WORD_AND_SWITCHES ||
            takes == WORDS_AND_SWITCHES)
            text = readRest(file);
        if (takes == ONE_WORD || takes == WORD_AND_SWITCHES)
            second = first;
        if (takes == SECOND_WORD)
            second = std::exchange(first, "");

        add(afterSwitches(keyword->command, text));
        if (keyword->command == VN_CUS_ICON)
            kind = word == "IconHybrid" ? VN_CUS_HYBRID : VN_CUS_WITH_ICON;
        isCompositing |= keyword->command == VN_CUS_COMPOSITE;
    }

    void add(int command)
    {
        custom_command_list_struct *added = vn_cusNewCmd(effect);
        if (!added)
            return;
        added->type = command;
        added->first = first.empty() ? nullptr : stringCopy(first.c_str());
        added->second = second.empty() ? nullptr : stringCopy(second.c_str());
        added->text = text.empty() ? nullptr : stringCopy(text.c_str());
    }

    void readSelect()
    {
        std::string word;
        readWord(file, &word);
        first.clear();
        second.clear();
        text.clear();
        for (const auto &kind : kinds)
            if (word == kind.word) {
                readWord(file, &first);
                return add(kind.command);
            }
        fprintf(stderr, "Invalid custom command: Select %s\n", word.c_str());
    }

    bool readDialog()
    {
        first.clear();
        second.clear();
        text.clear();
        add(VN_CUS_DIALOG);
        vn_cusDialogRead(file, &effect->dialog);
        return true;
    }

    bool readOperator()
    {
        hasOperator =
            VN_reldictReadOneOperator(vn_currentDict(), &VN_RD, &VN_ATD, file, /*custom=*/1, effect);
        return hasOperator || refuse("Error reading the OPERATOR section in the .cus file");
    }

    bool readDynamicLink()
    {
        if (vn_cusIsDso(effect))
            return refuse("_DYNAMIC_LINK section defined more than once in .cus file");
        if (!effect->dsoData)
            effect->dsoData = vn_cusDsoDataCreate();
        if (effect->dsoData)
            effect->dsoData->link = VN_dynamicLinkCreate();
        if (!vn_cusIsDso(effect)) {
            VN_error(VN_ERR_MEMORY, "the _DYNAMIC_LINK section of a .cus file");
            return false;
        }

        LineReader lines(file);
        std::string_view line;
        while (lines.next(&line)) {
            if (line.starts_with("_END"))
                return checkEntries();
            std::string plain(line);
            std::replace(plain.begin(), plain.end(), ',', ' ');
            std::istringstream words(plain);
            std::string key, name;
            words >> key >> name;
            if (key == "LINKNAME" ? !setLinkName(name) : !addSymbol(key, name))
                return refuse("Error parsing _DYNAMIC_LINK section in the .cus file");
        }
        VN_error(VN_ERR_ERROR, "In reading _DYNAMIC_LINK section of .cus file: EOF reached without _END");
        return refuse("Error parsing _DYNAMIC_LINK section in the .cus file");
    }

    bool setLinkName(std::string name)
    {
        dynamic_link *link = effect->dsoData->link;
        const char *reason = link->path                    ? "Second LINKNAME encountered in .cus file"
                             : name.empty()                ? "No argument for LINKNAME in .cus file"
                             : name.find('/') != name.npos ? "Pathname given for LINKNAME in .cus file"
                                                           : nullptr;
        if (reason) {
            VN_error(VN_ERR_ERROR, reason);
            return false;
        }
        if (name.find('.') == name.npos)
            name += ".so";
        else if (name.find('.') == name.size() - 1)
            name += "so";
        VN_strSet(&link->path, name.c_str());
        return true;
    }

    bool addSymbol(const std::string &key, const std::string &name)
    {
        static const std::pair<const char *, int> entries[] = {
            {"CUSTOM_INIT_FUNCTION", VN_CUS_ENTRY_OLD_INIT},
            {"CUSTOM_UPDATE_FUNCTION", VN_CUS_ENTRY_OLD_UPDATE},
            {"CUSTOM_CLEANUP_FUNCTION", VN_CUS_ENTRY_OLD_CLEANUP},
            {"DIALOG_SETUP_FUNCTION", VN_CUS_ENTRY_DIALOG_SETUP},
            {"DIALOG_EDIT_FUNCTION", VN_CUS_ENTRY_DIALOG_EDIT},
            {"INIT_FUNCTION", VN_CUS_ENTRY_INIT},
            {"UPDATE_FUNCTION", VN_CUS_ENTRY_UPDATE},
            {"CLEANUP_FUNCTION", VN_CUS_ENTRY_CLEANUP},
            {"SAVE_FUNCTION", VN_CUS_ENTRY_SAVE}};
        const auto entry = std::find_if(std::begin(entries), std::end(entries),
                                        [&](const auto &one) { return key == one.first; });
        if (entry == std::end(entries))
            return true;
        if (hasSymbol(entry->second))
            VN_error(VN_ERR_SYMBOL_TWICE, key.c_str());
        else if (name.empty())
            VN_error(VN_ERR_SYMBOL_NO_NAME);
        else
            return VN_dynamicLinkAddSymbol(effect->dsoData->link, name.c_str(), entry->second) != nullptr;
        return true;
    }

    bool hasSymbol(int entry) const
    {
        const dynamic_symbol *symbol = effect->dsoData->link->symbols.first;
        while (symbol && symbol->type != entry)
            symbol = symbol->next;
        return symbol != nullptr;
    }

    // The init, update and cleanup functions have either the form with a context or the older one, but not both.
    bool checkEntries()
    {
        for (const auto &[old, current] : {std::pair{VN_CUS_ENTRY_OLD_INIT, VN_CUS_ENTRY_INIT},
                                           {VN_CUS_ENTRY_OLD_UPDATE, VN_CUS_ENTRY_UPDATE},
                                           {VN_CUS_ENTRY_OLD_CLEANUP, VN_CUS_ENTRY_CLEANUP}})
            if (hasSymbol(old) && hasSymbol(current))
                return refuse("Error parsing .cus file: Conflicting DYNAMIC_LINK symbols declared");
        return effect->dsoData->link->path || refuse("Error parsing .cus file: no LINKNAME");
    }

    bool finish()
    {
        const bool hasProgramCommands = [this] {
            for (const auto *command = effect->commands.next; command; command = command->next)
                if (command->type != VN_CUS_ICON && command->type != VN_CUS_DIALOG)
                    return true;
            return false;
        }();
        if ((vn_cusIsDso(effect) || hasOperator) && hasProgramCommands)
            return refuse("Illegal custom command for DSO-based effect");
        if (kind == VN_CUS_WITH_ICON && hasOperator && !relateIcon())
            return refuse(
                "Cannot establish relations between the icon and the operator results in the .cus file");

        if (vn_cusIsDso(effect)) {
            dropUnsupportedValues();
            vn_cusMakeItemCallbacks(&effect->dialog);
        }
        effect->dialog.defaults.next = vn_customValueListCopy(effect->dialog.values.next);
        vn_cusResolveNameLinks(effect, /*tell=*/true);
        effect->kind = module == &VN_cusChns ? VN_CUS_DRIVER : isCompositing ? VN_CUS_COMPOSITING : kind;
        effect->loaded = 1;
        return true;
    }

    // Makes the icon the last argument of the operator, so that the results depend on the icon's values.
    bool relateIcon()
    {
        const int operation = VN_reldictGetRelIndexFromName(&VN_RD, module->name, effect->name);
        const int count = operation < 0 ? 0 : VN_reldictGetNbRes(&VN_RD, operation);
        for (int i = operation; i < operation + count; ++i) {
            const VN_RelRule result = VN_RD.rules[i]; // a copy, because the array may move
            VN_cusRelInfo info = result.cus;
            info.argCond = nullptr;
            info.argName = iconName();
            info.argMessage = nullptr;
            info.argFanout = 1;
            info.argScope = VN_SCOPE_NODE;
            VN_reldictAddRelation(&VN_RD, effect->name, VN_REL_CUSTOM_EFFECT, result.srcChapter,
                                  chapters::models, result.srcGroup, VN_RELGR_OTHER, result.rank,
                                  /*fanout=*/32767,
                                  /*dope=*/0, /*noNode=*/0,
                                  /*transfoFirst=*/0, /*copy=*/1, &info, /*render=*/0);
        }
        return count > 0;
    }

    // The relation dictionary uses the name until the process ends.
    char *iconName() const
    {
        static auto *names = new std::vector<std::unique_ptr<char, void (*)(void *)>>;
        const char *name = vn_cusGetIconName(effect);
        names->emplace_back(stringCopy(name ? name : ""), free);
        return names->back().get();
    }

    // Removes the values of buttons and similar items, which have a symbol but nothing that an effect could read.
    void dropUnsupportedValues()
    {
        bool isTold = false;
        for (custom_value_struct **value = &effect->dialog.values.next; *value;) {
            if ((*value)->type != VN_CUSTOM_NONE) {
                value = &(*value)->next;
                continue;
            }
            custom_value_struct *dropped = std::exchange(*value, (*value)->next);
            isTold |= strncmp(dropped->name, "BROWSER", 7) != 0;
            dropped->next = nullptr;
            vn_customValueListDispose(dropped);
        }
        if (isTold)
            VN_statusDisplayMessage(
                "Ignoring custom dialog symbols which refer to unsupported types.  Check the "
                "_SYMBOLS section of your cus file.",
                VN_SEVERITY_WARNING);
    }

    __VN_CustomStatus *module;
    custom_effect_list_struct *effect;
    FILE *file;
    std::string first, second, text; // of the current command
    int kind = VN_CUS_PLAIN;
    bool isCompositing = false, hasOperator = false;
};

} // namespace

int VN_cusLoadEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect)
{
    if (effect->loaded)
        return 1;

    const std::string path = std::string(effect->folder) + "/" + effect->fileName + ".cus";
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path.c_str()), fclose);
    if (!file)
        return -1;
    if (Description(module, effect, file.get()).read())
        return 1;

    vn_cusUnload(effect); // the file may be corrected and read again
    return -1;
}

// ---- The options of an operator section

// Reads a line such as "PICK_TIME = POST_POP RANK = POST_DEF".
static void readOptions(std::string line, VN_CustomDsoData *data, int *rank)
{
    static const std::pair<const char *, int> ranks[] = {
        {"FIRST", VN_CUS_RANK_FIRST},           {"PRE_EXP", VN_CUS_RANK_PRE_EXP},
        {"POST_EXP", VN_CUS_RANK_POST_EXP},     {"POST_IK", VN_CUS_RANK_POST_IK},
        {"POST_SHAPE", VN_CUS_RANK_POST_SHAPE}, {"POST_DEF", VN_CUS_RANK_POST_DEF}};
    const auto complain = [](const char *text) { VN_statusDisplayMessage(text, VN_SEVERITY_ERROR); };

    for (size_t at = 0; (at = line.find('=', at)) != line.npos; at += 3)
        line.replace(at, 1, " = ");
    std::istringstream words(line);
    std::string option, sign, value;
    while (words >> option) {
        if (!(words >> sign >> value) || sign != "=")
            return complain("Incorrect syntax on OPTIONS line in .cus file.");
        if (option == "PICK_TIME") {
            if (value == "PRE_POP" || value == "POST_POP")
                data->picksAfterDialog = value == "POST_POP";
            else
                complain("Error parsing OPTIONS line in .cus file. Unrecognized option value.");
        } else if (option == "RANK") {
            const auto match = std::find_if(std::begin(ranks), std::end(ranks),
                                            [&](const auto &one) { return value == one.first; });
            if (match != std::end(ranks))
                *rank = data->rank = match->second;
            else
                complain("Error parsing OPTIONS line in .cus file. Unrecognized value for RANK option.");
        } else {
            complain("Error parsing OPTIONS line in .cus file. Unrecognized option.");
        }
    }
}

int VN_cusParseOperatorOptions(FILE *file, custom_effect_list_struct *effect, int *rank)
{
    if (!file || !rank || !vn_cusIsDso(effect) || !VN_fileTokenRead(file))
        return 0;
    if (vn_wordIs("OPTIONS:"))
        readOptions(readRest(file), effect->dsoData, rank);
    return 1;
}
