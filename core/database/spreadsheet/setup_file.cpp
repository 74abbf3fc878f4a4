// Setups as text files: each query is a block that contains the blocks of its subqueries.

#include <algorithm>
#include <ctype.h>
#include <memory>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <utility>

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/spreadsheet.h"
#include "core/database/spreadsheet/query.h"
#include "core/model/view.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/tokens.h"

static constexpr int maxDepth = 32; // depth of nested subqueries; only damaged files have more

VN_SprdSetup *vn_sprdNewSetup()
{
    auto *setup = new VN_SprdSetup;
    setup->root.name = setup->name;
    // Setting the query through this function makes it valid; a default query is invalid and would
    // list no elements.
    vn_sprdSetQuery(&setup->root.query, vn_sprdAllElements);
    return setup;
}

// An element without a setup counts as not predefined.
int VN_spdIsPredefined(__VN_Elem *elem)
{
    const VN_SprdSetup *setup = vn_spreadsheetOf(elem);
    return setup && setup->predefined;
}

// ---- Writing

namespace
{
// Writes a group and, by recursion, its subqueries in the form that Reader accepts. It doesn't
// close the file, which may be the shared pipe.
class Writer
{
  public:
    Writer(FILE *target, VN_AttributeDict *dictionary) : file(target), attributes(dictionary) {}

    void write(const __VN_SprdSetupGroup &group, int level)
    {
        if (level > 0)
            fputc('\n', file);
        writeLine(level, "STARTofQUERY");
        writeLine(level + 1, "QUERY_NAME " + group.name);
        // Without a relation there is no line, and the reader keeps its default of -1.
        if (group.relation >= 0)
            writeLine(level + 1, std::string("QUERY_RELATION ") +
                                     VN_reldictGetRelName(&VN_RD, group.relation) +
                                     (group.forward ? " FORWARD" : " BACKWARD"));
        writeLine(level + 1, "EXPRESSION");
        writeLine(level + 2, group.query.text);
        writeLine(level + 1, "ENDofEXPRESSION");
        writeLine(level + 1, "STARTofFIELDS");
        // An entry is a name, one more word and a separate ";", as readList expects. The blank
        // before the ";" keeps it from becoming part of the width.
        for (const VN_SprdField &field : group.fields)
            writeLine(level + 2, nameOf(field.attribute) + " " + std::to_string(field.width) + " ;");
        writeLine(level + 1, "ENDofFIELDS");
        writeLine(level + 1, "STARTofSORT");
        for (const VN_SprdSortKey &key : group.sortKeys)
            writeLine(level + 2, nameOf(key.attribute) + (key.ascending ? " ASCENDING ;" : " DESCENDING ;"));
        writeLine(level + 1, "ENDofSORT");
        // Two levels deeper, because the block lies inside this one, whose own entries are at
        // level + 1.
        for (const __VN_SprdSetupGroup &sub : group.subs)
            write(sub, level + 2);
        writeLine(level, "ENDofQUERY");
    }

  private:
    void writeLine(int level, const std::string &text)
    {
        // An empty text padded to a width makes the indent: level 2 gives 6 blanks.
        fprintf(file, "%*s%s\n", 3 * level, "", text.c_str());
    }

    // Gives the name of one curve of the attribute, since a column stands for a component. An
    // attribute that the dictionary can't resolve still yields a word, so the entry keeps its
    // shape.
    std::string nameOf(const VN_AttGrpIndex &index) const
    {
        const VN_Attribute *attribute = VN_attdictAttributeGetByIndex(attributes, &index);
        const bool isKnown = attribute && index.component >= 0 && index.component < attribute->nbFcvs &&
                             attribute->fcvNames && attribute->fcvNames[index.component];
        return isKnown ? attribute->fcvNames[index.component] : "unknown";
    }

    FILE *const file;
    VN_AttributeDict *const attributes;
};
} // namespace

int VN_sprdSetupWrite(const char *path, VN_AttributeDict *attributes, VN_SprdSetup *setup, int skipPredefined)
{
    if (!setup || (skipPredefined && setup->predefined))
        return 0;
    // The pipe is already open and carries other data too, so the path isn't used and nothing is
    // closed.
    if (VN_pipedFiles) {
        Writer(VN_pipe, attributes).write(setup->root, /*level=*/0);
        return 1;
    }
    NewFile file(path);
    if (!file.file())
        return 0;
    Writer(file.file(), attributes).write(setup->root, /*level=*/0);
    // Called after the whole tree is written; its result tells the caller whether there is a file.
    return file.keep();
}

// ---- Reading

namespace
{
// Reads the blocks by recursive descent. The current word is in the global VN_dbInToken, which
// each readWord() overwrites, so is() must be asked before the next word is read.
class Reader
{
  public:
    Reader(FILE *source, VN_AttributeDict *dictionary) : file(source), attributes(dictionary) {}

    // Reads a group after its STARTofQUERY, up to its ENDofQUERY. False: the file is damaged.
    bool read(__VN_SprdSetupGroup *group, int level = 0)
    {
        // The root is level 0, so level 32 is still read and level 33 is refused. This bounds the
        // recursion.
        if (level > maxDepth)
            return false;
        while (readWord()) {
            if (is("ENDofQUERY"))
                return true;
            // When a section's reader succeeds, its condition is false and the later tests run on
            // the word it stopped at, such as FORWARD or ENDofFIELDS. None of them may match that
            // word. Unknown words match nothing and are passed over.
            if (is("QUERY_NAME"))
                group->name = restOfLine();
            else if (is("QUERY_RELATION") && !readRelation(group))
                return false;
            else if (is("EXPRESSION") && !readCondition(group))
                return false;
            else if (is("STARTofFIELDS") && !readList("ENDofFIELDS", [=](auto &attribute, const char *width) {
                         // A width that isn't a number becomes 0.
                         group->fields.push_back({attribute, atoi(width)});
                     }))
                return false;
            else if (is("STARTofSORT") && !readList("ENDofSORT", [=](auto &attribute, const char *order) {
                         // Any word other than ASCENDING means descending.
                         group->sortKeys.push_back({attribute, !strcmp(order, "ASCENDING")});
                     }))
                return false;
            else if (is("STARTofQUERY")) {
                __VN_SprdSetupGroup sub;
                // A block without an expression then lists all the elements that its relation
                // leads to.
                vn_sprdSetQuery(&sub.query, vn_sprdAllElements);
                if (!read(&sub, level + 1))
                    return false;
                // Added once its block is complete, so a damaged subquery never gets into the
                // group.
                group->subs.push_back(std::move(sub));
            }
        }
        // The file ended before this block's ENDofQUERY.
        return false;
    }

    // Also true for the last word of the file.
    bool readWord()
    {
        *VN_dbInToken = '\0';
        // The buffer is emptied first; otherwise the previous word could pass for a new one at the
        // end of the file, and the loops that call this might not stop.
        return VN_fileTokenRead(file) || *VN_dbInToken;
    }
    static bool is(const char *word) { return !strcmp(VN_dbInToken, word); }

  private:
    // Names may consist of several words.
    std::string restOfLine()
    {
        // Reads characters directly, as a word reader would split the name. The rest of
        // "QUERY_NAME  Main Query" gives "Main Query", without the blanks around it or a carriage
        // return.
        std::string text;
        for (int c = getc(file); c != EOF && c != '\n'; c = getc(file))
            text += char(c);
        const size_t first = text.find_first_not_of(" \t\r"), last = text.find_last_not_of(" \t\r");
        return first == text.npos ? "" : text.substr(first, last - first + 1);
    }

    bool readRelation(__VN_SprdSetupGroup *group)
    {
        if (!readWord())
            return false;
        group->relation = VN_reldictGetRelIdByName(&VN_RD, VN_dbInToken);
        if (!readWord())
            return false;
        // BACKWARD leaves 0 here and is accepted below; any other word marks the file as damaged.
        group->forward = is("FORWARD") || is("FOREWARD"); // older files contain this spelling
        return group->forward || is("BACKWARD");
    }

    // Joins words by single blanks, but copies quoted texts unchanged. A quoted text ends with its line at the latest.
    bool readCondition(__VN_SprdSetupGroup *group)
    {
        std::string text, word;
        bool isQuoted = false;
        for (int c = getc(file); c != EOF; c = getc(file)) {
            // A quote flips the state and a line end clears it. The closing quote clears it too,
            // but isn't a blank, so it still joins the word. Thus this.name, two blanks, == and "a
            // b" become this.name == "a  b", with both blanks kept inside the quotes.
            isQuoted = c == '"' ? !isQuoted : isQuoted && c != '\n';
            if (isQuoted || !isspace(c)) {
                word += char(c);
                continue;
            }
            // Compared with a whole word, so the marker inside a quoted text doesn't end the
            // condition.
            if (word == "ENDofEXPRESSION")
                break;
            if (!word.empty())
                text += (text.empty() ? "" : " ") + std::exchange(word, "");
        }
        // The word is still held both after the break and when the file ends right behind the
        // marker, so this one test covers both.
        if (word != "ENDofEXPRESSION")
            return false;
        // An empty condition keeps the query that the group already has.
        if (!text.empty())
            vn_sprdSetQuery(&group->query, text);
        return true;
    }

    // Reads names with one word each. Unknown names are skipped.
    template <class Add>
    bool readList(const char *end, const Add &add)
    {
        while (readWord() && !is(end)) {
            if (is(";"))
                continue;
            VN_AttGrpIndex attribute;
            const int type = VN_attdictGetFcurveFromName(attributes, VN_dbInToken);
            const bool isKnown = type >= 0 && VN_attdictGetGrpIndexFromFcurve(attributes, type, &attribute);
            // The second word is read even if the name is unknown, to stay in step with the
            // entries that follow.
            if (!readWord())
                return false;
            // The list ended in the middle of an entry; the lone name is dropped.
            if (is(end))
                return true;
            if (isKnown)
                add(attribute, VN_dbInToken);
        }
        // At the end of the file the word is empty, so an unfinished list gives false.
        return is(end);
    }

    FILE *const file;
    VN_AttributeDict *const attributes;
};
} // namespace

int VN_sprdSetupRead(const char *path, VN_AttributeDict *attributes, VN_SprdSetup **setup)
{
    *setup = nullptr;
    FILE *file = VN_pipedFiles ? VN_pipe : vn_openToRead(path);
    if (!file)
        return 0;

    // Owned here until the file proves whole, so a failure deletes the partly read setup and the
    // caller keeps null.
    std::unique_ptr<VN_SprdSetup> created(vn_sprdNewSetup());
    Reader reader(file, attributes);
    const bool isWhole = reader.readWord() && Reader::is("STARTofQUERY") && reader.read(&created->root);
    // The pipe stays open for whoever reads from it next.
    if (!VN_pipedFiles)
        fclose(file);
    // Can set the flag but never clears it, so a cut noticed earlier isn't forgotten.
    vn_fileWasCut |= !isWhole;
    if (!isWhole)
        return 0;
    *setup = created.release();
    return 1;
}

// Runs no query itself; it marks the setups, and each query runs before its view is next drawn.
void VN_sprdAllContentDispose()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
        if (view->sprdSetup)
            view->sprdSetup->dirty = 1;
}

void VN_sprdRemoveExtraSetups(VN_ElemDict *dict)
{
    const VN_ElemList *list = vn_elemdictChapter(dict, chapters::spreadsheets);
    for (__VN_Elem *elem : vn_liveElements(list)) {
        VN_SprdSetup *setup = vn_spreadsheetOf(elem);
        if (!setup)
            continue;
        bool isShown = false;
        // Views refer to the setup by address, so all of them are checked before it may be
        // deleted.
        for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
            isShown |= view->sprdSetup == setup;
        if (isShown) {
            setup->dirty = 1;
            continue;
        }
        // The element gives up the setup before it is deleted itself, so that the setup is freed
        // once, by the delete below.
        elem->data = nullptr;
        VN_elemdictSetDeleteElem(dict, chapters::spreadsheets, elem, elem->index);
        delete setup;
    }
}
