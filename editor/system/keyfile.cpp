/*
 * Loads and saves the user's keyboard shortcuts as a text file of keyword blocks, one for each
 * direct key and one for each held-key mode. VN_supraKeysLoadFromServer finds the file or sets the
 * defaults; loading then passes through vn_loadAsciiFile to VN_loadUserPref, which hands each
 * block to its reader. Saving goes through writeKeys, to a pipe or a new file. Both directions
 * share the keywords, the quickNumbers table and the limits on keys and sequences, so a change of
 * the format concerns both.
 */
#include "editor/database/setupfile.h"

#include <algorithm>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>
#include <string>

#include "core/database/scenefile.h"
#include "core/database/setupfile/setup_sections.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/new_file.h"
#include "core/system/status.h"
#include "core/system/tokens.h"
#include "editor/ui/keymode.h"

const char *const VN_userPrefKeysRsrc = "VNKeys.sks";
// Optional hook, called with the path of the key file after it was loaded. It may stay null.
void (*VN_loadZadozOvuzuDSO)(const char *path) = nullptr;

static const int keyTag = 0x534B4559; // "SKEY"
static const int nbSequences = 4;     // of a held-key mode
static const int nbKeys = 4;          // of a sequence

// ---- Reading ----

// Reads the next quoted key name of the line. Returns false at anything else, which stays in the file.
static bool readKeyName(FILE *file, std::string *name)
{
    int c = getc(file);
    while (c == ' ' || c == '\t')
        c = getc(file);
    if (c != '\'') {
        if (c != EOF)
            ungetc(c, file);
        return false;
    }

    name->clear();
    // A name without its closing quote ends at the end of the line or file, so it can't swallow
    // the lines below.
    while ((c = getc(file)) != EOF && c != '\'' && c != '\n')
        *name += static_cast<char>(c);
    return true;
}

static int32_t readNumber(FILE *file)
{
    // A missing number counts as 0.
    return vn_inSvalueNa(file) ? vn_svalue : 0;
}

static void readText(FILE *file, int key, void (*set)(int key, const char *text))
{
    // The text belongs to the caller of vn_stringAsciiRead, so it is freed once the setter has
    // used it.
    if (char *text = vn_stringAsciiRead(file)) {
        set(key, text);
        free(text);
    }
}

// Used for both reading and writing, so a row added here extends both. The reader accepts the
// words in any order.
static const struct {
    const char *word;
    void (*set)(int key, int value);
    int (*get)(int key);
} quickNumbers[] = {
    {"MODULE", VN_setQuickModule, VN_getQuickModule},
    {"GROUP", VN_setQuickGroup, VN_getQuickGroupId},
    {"MENU_ID", VN_setQuickMenuId, VN_getQuickMenuId},
    {"MENU_SELECTION", VN_setQuickMenuSelection, VN_getQuickMenuSelection},
    {"TYPE", VN_setQuickType, VN_getQuickType},
};

static void vn_directKeyRead(FILE *file, int key)
{
    // Stays -1 if the block has no GROUP.
    int group = -1; // set at the end, as it depends on module and kind

    while (vn_inToken(file) && !vn_isToken("DIRECT_KEY_END")) {
        if (vn_isToken("DESCRIPTION")) {
            readText(file, key, VN_setQuickDescription);
        } else if (vn_isToken("KEY_DESCRIPTION")) {
            readText(file, key, VN_setKeyDescription);
        } else if (vn_isToken("KEY_SEQUENCE")) {
            std::string name;
            for (int index = 0; index < nbKeys && readKeyName(file, &name); ++index)
                VN_setQuickSequence(key, index, VN_supraString2supraKey(name.c_str()));
        } else if (vn_isToken("POSITION")) {
            VN_setX(key, readNumber(file));
            VN_setY(key, readNumber(file));
        } else if (vn_isToken("CUSTOM")) {
            VN_setCustom(key, 1);
        } else {
            for (const auto &number : quickNumbers) {
                if (!vn_isToken(number.word))
                    continue;
                const int value = readNumber(file);
                // GROUP is recognised by its setter and only remembered, while the other numbers
                // are set at once.
                if (number.set == VN_setQuickGroup)
                    group = value;
                else
                    number.set(key, value);
                break;
            }
        }
    }
    VN_setQuickGroup(key, group);
}

// Reads the text even if there is no field for it, since otherwise it would be taken for the next
// token. Longer texts are cut to 39 characters and the final null.
static void readInto(FILE *file, char (*field)[40])
{
    char *text = vn_stringAsciiRead(file);
    if (text && field)
        snprintf(*field, sizeof *field, "%s", text);
    free(text);
}

static VN_HeldMode *findMode(VN_HeldMode *modes, const char *token)
{
    for (int mode = 0; modes && token && mode < VN_KEYMODE_COUNT; ++mode) {
        const char *known = VN_getSupraModeToken(mode);
        if (known && !strcmp(token, known))
            return &modes[mode];
    }
    return nullptr;
}

static void readSequence(FILE *file, _VN_supraKeysequence *sequence)
{
    std::string name;
    for (int index = 0; index < nbKeys && readKeyName(file, &name); ++index) {
        const int key = VN_supraString2supraKey(name.c_str());
        // An unknown name leaves its place as it was, and later names keep theirs: if the second
        // of three is unknown, places 0 and 2 are set.
        if (key < 0)
            vn_printMessage(VN_SEVERITY_WARNING, "Unknown token <'%s'> in file %s", name.c_str(),
                            VN_userPrefKeysRsrc);
        else if (sequence)
            sequence->keys[index] = key;
    }
}

// Items before the block's mode is known are ignored. Each description belongs to the sequence with the same number; a
// fifth one ends the block.
static void vn_supraKeyRead(FILE *file, VN_HeldMode *modes)
{
    VN_HeldMode *mode = nullptr;
    int texts = 0, sequences = 0;

    while (vn_inToken(file) && !vn_isToken("SUPRA_KEY_END")) {
        if (vn_isToken("MODE")) {
            char *token = vn_stringAsciiRead(file);
            // The first known mode applies to the whole block. After an unknown one, another MODE
            // may still set it.
            if (!mode)
                mode = findMode(modes, token);
            free(token);
        } else if (vn_isToken("DESCRIPTION")) {
            readInto(file, mode ? &mode->description : nullptr);
        } else if (vn_isToken("KEY_DESCRIPTION")) {
            if (texts == nbSequences)
                return;
            readInto(file, mode ? &mode->keyTexts[texts] : nullptr);
            // Counts only what was stored, so texts that come before the mode don't use up one of
            // the four places.
            texts += mode != nullptr;
        } else if (vn_isToken("KEY_SEQUENCE")) {
            if (sequences == nbSequences)
                return;
            readSequence(file, mode ? &mode->sequences[sequences] : nullptr);
            sequences += mode != nullptr;
        } else if (vn_isToken("IDKEY") || vn_isToken("SIDE")) {
            const bool isId = vn_isToken("IDKEY");
            const int32_t value = readNumber(file);
            if (mode)
                (isId ? mode->litGroup : mode->side) = value;
        }
    }
}

void VN_loadUserPref(FILE *file, float)
{
    while (vn_inToken(file) && !vn_isToken("EOF")) {
        if (vn_token[0] == '#')
            return;
        // Each direct block creates a new key, whereas the held-key blocks fill the existing table
        // of modes.
        if (vn_isToken("DIRECT_KEY_START"))
            vn_directKeyRead(file, VN_CreateNewUserQkey());
        else if (vn_isToken("SUPRA_KEY_START"))
            vn_supraKeyRead(file, VN_getSupraKeyStruct());
    }

    // Done once after all blocks, when the modes are complete.
    VN_ValidateSupraKeys();
    if (!VN_pipedFiles)
        VN_statusDisplayMessage(" ", VN_SEVERITY_STATUS);
}

int VN_userPrefFileLoadPath(const char *path)
{
    return vn_loadAsciiFile(path, "SupraKey", VN_loadUserPref);
}

int VN_supraKeysLoadFromServer(const char *directory, const char *name)
{
    // The file only exists if the user has changed keys.
    const std::string expectedPath = std::string(directory ? directory : ".") + "/" + name;
    // Checks the name as given and in the directory first, so that VN_findFile isn't called for a
    // file that was never written.
    const bool isThere = access(name, F_OK) == 0 || access(expectedPath.c_str(), F_OK) == 0;
    char *path = isThere ? VN_findFile(directory, name) : nullptr;
    if (!path) {
        VN_defaultSupraKeys();
        return 0;
    }

    const int loaded = VN_userPrefFileLoadPath(path);
    if (loaded) {
        if (VN_loadZadozOvuzuDSO)
            VN_loadZadozOvuzuDSO(path);
        VN_setKbShortcuts(nullptr, 0);
    }
    // The path from VN_findFile is owned here, and the hook has finished with it by now.
    free(path);
    return loaded;
}

// ---- Writing ----

template <typename KeyAt>
static void writeSequence(FILE *file, KeyAt keyAt)
{
    vn_writeKeyword(file, "KEY_SEQUENCE");
    // Writes each name in the quotes that readKeyName expects. Places whose key has no name are
    // left out.
    for (int index = 0; index < nbKeys; ++index)
        if (const char *name = VN_supraKey2SupraString(keyAt(index)))
            fprintf(file, "'%s' ", name);
}

// The format can't store quotes.
static void writeText(FILE *file, const char *word, const char *text)
{
    std::string written = text ? text : "";
    std::replace(written.begin(), written.end(), '\'', '`');
    vn_writeText(file, word, written.c_str());
}

static void writeNumber(FILE *file, const char *word, int value)
{
    vn_writeKeyword(file, word);
    vn_writeInt(file, value);
}

static void vn_directKeysWrite(FILE *file, int count)
{
    for (int key = 0; key < count; ++key) {
        vn_writeKeyword(file, "DIRECT_KEY_START");
        VN_setIndent(/*change=*/1);
        writeText(file, "DESCRIPTION", VN_getQuickDescription(key));
        writeText(file, "KEY_DESCRIPTION", VN_getKeyDescription(key));
        writeSequence(file, [key](int index) { return VN_getQuickKeySequence(key, index); });
        for (const auto &number : quickNumbers)
            writeNumber(file, number.word, number.get(key));
        // POSITION takes two numbers, x and then y, in the order in which vn_directKeyRead reads
        // them.
        writeNumber(file, "POSITION", VN_getX(key));
        vn_writeInt(file, VN_getY(key));
        // A bare word without a value: its presence sets the flag.
        if (VN_getCustom(key))
            vn_writeKeyword(file, "CUSTOM");
        VN_setIndent(/*change=*/-1);
        vn_writeKeyword(file, "DIRECT_KEY_END");
        fputc('\n', file);
    }
}

static void vn_supraKeysWrite(FILE *file)
{
    if (!VN_getSupraKeyStruct())
        return;

    for (int mode = 0; mode < VN_KEYMODE_COUNT; ++mode) {
        // -1 means no key. A mode whose first sequence has no first key is treated as unused and
        // gets no block.
        if (VN_getSupraKey(mode, /*sequence=*/0, /*index=*/0) == -1)
            continue;

        vn_writeKeyword(file, "SUPRA_KEY_START");
        VN_setIndent(/*change=*/1);
        vn_writeText(file, "MODE", VN_getSupraModeToken(mode));
        writeText(file, "DESCRIPTION", VN_getSupraDescription(mode));
        for (int sequence = 0; sequence < nbSequences; ++sequence) {
            // Skips the description together with its sequence, because the reader pairs them by
            // counting and a lone description would shift the later pairs.
            if (VN_getSupraKey(mode, sequence, /*index=*/0) == -1)
                continue;
            writeText(file, "KEY_DESCRIPTION", VN_getSupraKeyDescription(mode, sequence));
            writeSequence(file, [=](int index) { return VN_getSupraKey(mode, sequence, index); });
        }
        writeNumber(file, "IDKEY", VN_getSupraIdKey(mode));
        writeNumber(file, "SIDE", VN_getSupraSide(mode));
        VN_setIndent(/*change=*/-1);
        vn_writeKeyword(file, "SUPRA_KEY_END");
        fputc('\n', file);
    }
}

static void writeKeys(FILE *file, int directKeys)
{
    VN_dbfileWriteAscHeader(file, VN_versionOutput, keyTag);
    vn_directKeysWrite(file, directKeys);
    vn_supraKeysWrite(file);
    // Ends the loop in VN_loadUserPref, so anything that follows in a pipe isn't read as keys.
    vn_writeKeyword(file, "EOF");
}

int VN_userPrefFileSavePath(const char *path, int directKeys)
{
    // With piped files the path is ignored and the keys go into the open pipe, which is left open
    // for its owner.
    if (VN_pipedFiles) {
        if (!VN_pipe)
            return 0;
        writeKeys(VN_pipe, directKeys);
        return !ferror(VN_pipe);
    }

    NewFile target(path);
    if (!target.file())
        return 0;
    writeKeys(target.file(), directKeys);
    // Reached only after everything is written; its result tells the caller whether the file was
    // saved.
    return target.keep();
}
