#include <string.h>

#include <algorithm>
#include <string>

#include "core/system/alloc.h"
#include "core/system/finite.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

char VN_dbInToken[1024];

// Old files may end with a byte 255. Anywhere else it is a letter.
static bool atEnd(int character, FILE *file)
{
    if (character != 255)
        return character == EOF;
    const int next = getc_unlocked(file);
    ungetc(next, file);
    return next == EOF;
}

int VN_fileSkipBlanks(FILE *file)
{
    int character;
    do
        character = getc_unlocked(file);
    while (character == ' ' || character == '\t' || character == '\r' || character == '\n');

    return character == EOF ? 255 : character;
}

// Characters that don't fit into the buffer are read and dropped.
static bool readToken(FILE *file, int stop)
{
    constexpr size_t longest = sizeof VN_dbInToken - 1;

    VN_dbInToken[0] = 0;
    int character = VN_fileSkipBlanks(file);
    if (atEnd(character, file))
        return false;

    // The first character is taken even if it is the stop character: that character ended the token before, and begins
    // this one.
    size_t length = 0;
    do {
        if (length < longest)
            VN_dbInToken[length++] = char(character);
        character = getc_unlocked(file);
    } while (character != ' ' && character != '\t' && character != '\n' && character != stop &&
             character != 0 && !atEnd(character, file));

    if (character == stop)
        ungetc(stop, file);
    if (character == '\n' && VN_dbInToken[length - 1] == '\r')
        --length;
    VN_dbInToken[length] = 0;

    return !atEnd(character, file);
}

int VN_fileTokenRead(FILE *file)
{
    return readToken(file, ';');
}

int VN_fileTokenReach(FILE *file, const char *keyword, int stop)
{
    while (readToken(file, stop))
        if (strcmp(VN_dbInToken, keyword) == 0)
            return 1;

    return 0;
}

char *VN_stringBinaryRead(FILE *file)
{
    char text[256];
    size_t length = 0;
    for (int character; (character = getc_unlocked(file)) != EOF && character != 0;)
        if (length < sizeof text - 1)
            text[length++] = char(character);
    text[length] = 0;

    char *copy = static_cast<char *>(VN_malloc(length + 1));

    return copy ? static_cast<char *>(memcpy(copy, text, length + 1)) : nullptr;
}

int VN_stringBinaryWrite(FILE *file, const char *text)
{
    if (text)
        fputs(text, file);
    fputc(0, file);

    return text != nullptr;
}

int VN_agetStringc(FILE *file, char **text)
{
    *text = nullptr;
    int c;
    while ((c = getc(file)) != ',')
        if (c == EOF)
            return 0;
    while ((c = getc(file)) == ' ')
        ;

    // The first character belongs to the field even if it is a comma. Characters that don't fit are read and dropped.
    char field[256];
    size_t size = 0;
    for (; c != EOF && (c != ',' || size == 0); c = getc(file))
        if (size < sizeof field - 1)
            field[size++] = static_cast<char>(c);
    if (c == ',')
        ungetc(c, file);

    field[size] = '\0';
    *text = stringCopy(field);
    return *text != nullptr;
}

// The format has no escape character, so texts can't contain quotes. They may have several lines.
void VN_agetString(FILE *file, char **text)
{
    int c;
    do
        c = getc(file);
    while (c != '"' && c != EOF);

    std::string result;
    while (c != EOF && (c = getc(file)) != '"' && c != EOF)
        result += char(c);
    *text = stringCopy(result.c_str());
}

char *vn_stringReading(FILE *stream)
{
    char line[80] = "";
    if (fgets(line, sizeof line, stream) && line[0] == '\n' && !fgets(line, sizeof line, stream))
        line[0] = '\0';
    line[strcspn(line, "\n")] = '\0';
    return stringCopy(line);
}

int VN_floatRead(FILE *file, float *value)
{
    const auto isIn = [](int c, const char *set) { return c > 0 && strchr(set, c); };
    int c;
    do
        c = getc(file);
    while (c != EOF && !isIn(c, "0123456789+-."));
    if (c == EOF)
        return 0;

    std::string number;
    do {
        number += char(c);
        c = getc(file);
    } while (isIn(c, "0123456789.eE") || (isIn(c, "+-") && isIn(number.back(), "eE")));
    if (c != EOF)
        ungetc(c, file);

    const char *end;
    const float read = vn_textToFloat(number.c_str(), &end);
    if (end != number.c_str())
        *value = vn_finite(read);
    return 1;
}

int VN_emptyString(const char *text)
{
    return !text || text[strspn(text, " \n\b\t")] == 0;
}
