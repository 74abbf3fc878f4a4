/*
 * Reads and writes the text form of scenes: words between blanks, numbers, vectors and texts in
 * single quotes. The readers share one static buffer, visible through vn_token, and the number
 * readers convert what vn_inToken left there, so a token lasts only until the next read. The
 * writers end each item with a space, which keeps it apart from the next word. Buffer and
 * indentation belong to the whole program, not to a file, so calls must not overlap between
 * threads.
 */
#include "core/system/tokens.h"

#include <charconv>
#include <locale.h>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/finite.h"
#include "core/system/status.h"

// Texts in quotes are kept here with both quotes.
static char currentToken[240];
// Leaves room for two quotes and the final zero: 240 - 3 = 237 characters.
static const size_t textLimit = sizeof currentToken - 3;

char *vn_token = currentToken;
int32_t vn_ivalue = 0;
int32_t vn_svalue = 0;
float vn_fvalue = 0.0f;
float vn_fileVersion = 0.0f;

static inline bool isBlank(int c)
{
    return c == ' ' || c == '\n' || c == '\t';
}

// The first character that isn't blank, or EOF.
static int skipBlanks(FILE *file)
{
    int c;
    do
        c = getc_unlocked(file);
    while (isBlank(c));
    return c;
}

// Not inlined, since it is rarely called.
static void complainOfLength(const char *what, size_t kept)
{
    char message[160];
    snprintf(message, sizeof message, "%s of a text file is longer than %d characters: %.40s...", what,
             static_cast<int>(kept), currentToken);
    VN_statusDisplayMessage(message, VN_SEVERITY_ERROR);
}

// Returns 0 only at the end of the file. The blank behind the word is consumed as well.
int vn_inToken(FILE *file)
{
    currentToken[0] = 0;
    int c = skipBlanks(file);
    if (c == EOF)
        return 0;

    size_t length = 0;
    bool cut = false;
    do {
        // The rest of a long word is read but dropped, so the next call starts at the next word
        // and not in the middle of this one.
        if (length < sizeof currentToken - 1)
            currentToken[length++] = static_cast<char>(c);
        else
            cut = true;
        c = getc_unlocked(file);
    } while (c != EOF && !isBlank(c));
    currentToken[length] = 0;

    if (cut)
        complainOfLength("A word", length);
    return 1;
}

bool vn_isToken(const char *word)
{
    return !strcmp(currentToken, word);
}

// The caller owns the returned copy, which has no quotes. Null can mean the end of the file or an
// empty text; vn_token tells them apart, as it is empty in the first case and holds two quotes in
// the second.
char *vn_stringAsciiRead(FILE *file)
{
    currentToken[0] = 0;
    int c = skipBlanks(file);
    if (c == EOF)
        return nullptr;

    size_t length = 0;
    currentToken[length++] = static_cast<char>(c);
    bool cut = false;
    while ((c = getc_unlocked(file)) != EOF && c != '\'') {
        // `length` counts the opening quote, so it stops at 238, which leaves the last two bytes
        // for the closing quote and the zero.
        if (length <= textLimit)
            currentToken[length++] = static_cast<char>(c);
        else
            cut = true;
    }
    // Ends the text without its closing quote, so that the copy below takes the zero along: 'abc'
    // has length 4 here, and "abc" is copied as 3 + 1 bytes.
    currentToken[length] = 0;
    if (cut)
        complainOfLength("A text in quotes", textLimit);

    const size_t size = length - 1;
    char *text = size > 0 ? static_cast<char *>(VN_malloc(size + 1)) : nullptr;
    if (text)
        memcpy(text, currentToken + 1, size + 1);

    currentToken[length] = '\'';
    currentToken[length + 1] = 0;
    return text;
}

static int tokenToInt()
{
    return static_cast<int>(strtol(currentToken, nullptr, 10));
}

float vn_textToFloat(const char *text, const char **end)
{
    // Made once and independent of the program's locale, which might expect a decimal comma.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);

    char *stop = nullptr;
    const double value = strtod_l(text, &stop, plain);
    if (end)
        *end = stop;
    return static_cast<float>(value);
}

// A word that isn't a number counts as read and gives 0. At the end of the file `value` stays
// unchanged.
int vn_inIvalue(FILE *file, int32_t *value)
{
    if (!vn_inToken(file))
        return 0;
    *value = tokenToInt();
    return 1;
}

// Keeps the low 16 bits with their sign, though the target is wider: 40000 becomes -25536.
int vn_inSvalue(FILE *file, int32_t *value)
{
    if (!vn_inToken(file))
        return 0;
    *value = static_cast<int16_t>(tokenToInt());
    return 1;
}

int vn_inFvalue(FILE *file, float *value)
{
    if (!vn_inToken(file))
        return 0;
    *value = vn_finite(vn_textToFloat(currentToken));
    return 1;
}

int vn_inIvalueNa(FILE *file)
{
    return vn_inIvalue(file, &vn_ivalue);
}

int vn_inSvalueNa(FILE *file)
{
    return vn_inSvalue(file, &vn_svalue);
}

int vn_inFvalueNa(FILE *file)
{
    return vn_inFvalue(file, &vn_fvalue);
}

int vn_vectorAsciiRead(FILE *file, VN_Vector *vector)
{
    VN_Vector read;
    // `vector` is tested last, so a null pointer still skips three numbers. Reading into a local
    // leaves the target untouched if the file ends halfway.
    if (!vn_inFvalue(file, &read.x) || !vn_inFvalue(file, &read.y) || !vn_inFvalue(file, &read.z) || !vector)
        return 0;

    *vector = read;
    return 1;
}

char *VN_indentString = nullptr;

void VN_setIndent(int change)
{
    static int level = 0;
    static std::string indent;

    // The level never falls below 0, so surplus negative changes are lost. Level 2 gives a line
    // break and six spaces.
    level = level + change < 1 ? 0 : level + change;
    indent.assign(1, '\n').append(3 * static_cast<size_t>(level), ' ');
    // Set on every call, since the string may move when it grows.
    VN_indentString = indent.data();
}

void vn_writeKeyword(FILE *file, const char *keyword)
{
    if (!VN_indentString)
        VN_setIndent(/*change=*/0);
    fputs(VN_indentString, file);
    fputs(keyword, file);
    fputc(' ', file);
}

void vn_writeInt(FILE *file, int value)
{
    fprintf(file, "%d ", value);
}

void vn_writeFloat(FILE *file, float value)
{
    // Seven digits, or more if seven would read back as another number: a scene must not change by being loaded and
    // saved.
    char text[32];
    auto written =
        std::to_chars(text, text + sizeof text, static_cast<double>(value), std::chars_format::general, 7);
    float read = 0;
    std::from_chars(text, written.ptr, read);
    // 16777216 is such a case: seven digits give 1.677722e+07, which reads back as 16777220.
    // Without a precision, to_chars writes the shortest text that reads back exactly.
    if (read != value)
        written = std::to_chars(text, text + sizeof text, value);
    *written.ptr = ' ';
    // The space replaces a final zero, so the length is passed explicitly.
    fwrite(text, 1, static_cast<size_t>(written.ptr + 1 - text), file);
}

bool vn_writeText(FILE *file, const char *keyword, const char *text)
{
    if (!text)
        text = "";

    // The format has no escape character: a quote would end the text, and the rest would be read as keywords.
    if (strchr(text, '\'') || strlen(text) > textLimit) {
        const std::string message = std::string(keyword) +
                                    " can't be stored, because its text holds a quote or more than " +
                                    std::to_string(textLimit) + " characters: " + text;
        VN_statusDisplayMessage(message.c_str(), VN_SEVERITY_ERROR);
        // Nothing has been written at this point, not even the keyword.
        return false;
    }

    vn_writeKeyword(file, keyword);
    fprintf(file, "'%s' ", text);
    return true;
}

int VN_vectorAsciiWrite(FILE *file, const VN_Vector *vector)
{
    if (!vector)
        return 0;

    VN_setIndent(/*change=*/1);
    fputs(VN_indentString, file);
    vn_writeFloat(file, vector->x);
    vn_writeFloat(file, vector->y);
    vn_writeFloat(file, vector->z);
    // Takes back the step above, so that the next keyword is indented as before the vector.
    VN_setIndent(/*change=*/-1);
    return 1;
}
