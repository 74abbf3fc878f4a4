/*
 * Turns the text of a formula into tokens, one for each call of next(). It skips blanks, measures
 * the longest token that can start at `rest`, has its kind and values filled in, and lets accept()
 * move `rest` behind it. The order of the tests matters, because "ball.x" also starts like a word
 * and "1.5" like a whole number. Tokens are views into the formula, so its memory must outlive
 * them, and cut() uses this to find where a token began.
 */
#include "core/anim/expression/expression_lexer.h"

#include <float.h>
#include <limits.h>

#include <algorithm>
#include <charconv>
#include <string>

#include "core/anim/expression.h"
#include "core/anim/expression/expression_words.h"
#include "core/database/attdict.h"
#include "core/database/reldict.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

// accept() lets a token of 199 characters through and refuses one of 200.
static constexpr size_t longestToken = 199;

static bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

static bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool vn_expIsWordCharacter(char c)
{
    return isLetter(c) || isDigit(c) || c == '_';
}

// Names of elements may contain letters of any language in UTF-8.
static bool isNameCharacter(char c)
{
    return vn_expIsWordCharacter(c) || (c & 0x80);
}

// Counts the characters at the start that `accept` agrees to: 0 if it refuses the first,
// text.size() if it refuses none.
template <class Accept>
static size_t lengthOf(std::string_view text, Accept accept)
{
    return std::find_if_not(text.begin(), text.end(), accept) - text.begin();
}

bool vn_expIsWord(std::string_view text)
{
    return !text.empty() && isLetter(text[0]) && lengthOf(text, vn_expIsWordCharacter) == text.size();
}

// "1.5", "1.", ".5", "1.5e3"
static bool isReal(std::string_view text)
{
    const size_t digits = lengthOf(text, isDigit);
    if (digits == text.size() || text[digits] != '.')
        return false;
    text.remove_prefix(digits + 1);
    const size_t fraction = lengthOf(text, isDigit);
    text.remove_prefix(fraction);
    // An exponent needs digits and takes no sign: "1.5e3" leaves "e3" here, while the lone "e" of
    // "1.5e" isn't enough.
    const bool exponent = text.size() > 1 && (text[0] == 'e' || text[0] == 'E') &&
                          lengthOf(text.substr(1), isDigit) == text.size() - 1;
    // At least one digit must stand beside the dot, and nothing but an exponent may follow.
    // "1.5.2" leaves ".2" and is therefore a parameter.
    return digits + fraction > 0 && (text.empty() || exponent);
}

// Numbers that are too large become the largest number.
static int wholeNumber(std::string_view text)
{
    // from_chars() leaves the number as it is if the digits don't fit into an int, so this start
    // value is then the result.
    int number = INT_MAX;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

static float realNumber(std::string_view text)
{
    // The view isn't terminated, so a terminated copy is converted. An infinite result becomes
    // FLT_MAX.
    return std::min(vn_textToFloat(std::string(text).c_str()), FLT_MAX);
}

// The length of an element with its parameter: everything up to the last dot, and the word behind it.
static size_t parameterLength(std::string_view text)
{
    // A leading "-" has to become an operator. After "T" is cut from "T-1.0", the rest is then
    // read as a minus and 1.0.
    if (text.empty() || text[0] == '-')
        return 0;
    const size_t length = lengthOf(text, [](char c) { return isNameCharacter(c) || c == '-' || c == '.'; });
    // In "T-1.0+2" the run is "T-1.0" with its last dot at 3, which gives 3 + 1 + 1 = 5. In
    // "2.5-x" the dot is at 1 and the word behind it ends before the "-", which gives 3.
    const size_t dot = text.substr(0, length).rfind('.');
    return dot == text.npos ? 0 : dot + 1 + lengthOf(text.substr(dot + 1), isNameCharacter);
}

// The text contains a dot, since parameterLength() found one. A lone dot and numbers are tested
// first, because ".5" would otherwise be the parameter "5" of an element without a name.
static void readParameter(vn_ExpToken *token)
{
    if (token->text == ".") {
        token->kind = VN_EXPTOKEN_SYMBOL;
        token->number = '.';
        return;
    }
    if (isReal(token->text)) {
        token->kind = VN_EXPTOKEN_REAL;
        token->real = realNumber(token->text);
        return;
    }

    token->kind = VN_EXPTOKEN_PARAMETER;
    const size_t dot = token->text.rfind('.');
    token->element = token->text.substr(0, dot);
    token->name = token->text.substr(dot + 1);

    // "ball.G.etrnx"
    const size_t length = token->element.size();
    // "ball.G" has 6 characters and a dot at 4, so "G" is the scope and "ball" remains. Without a
    // known letter there, the element keeps its full name.
    if (length < 2 || token->element[length - 2] != '.')
        return;
    const char scope = token->element[length - 1];
    if (scope == 'G' || scope == 'g')
        token->scope = vn_ExpScope::Global;
    else if (scope == 'L' || scope == 'l')
        token->scope = vn_ExpScope::Local;
    if (token->scope != vn_ExpScope::None)
        token->element.remove_suffix(2);
}

// Names of values and relations in the resource files come before those of the user.
static void readName(vn_ExpToken *token)
{
    const std::string name(token->text);
    token->name = token->text;
    if (name == "ALL") {
        token->kind = VN_EXPTOKEN_ENUM;
        token->pair[0] = token->pair[1] = -1;
        return;
    }
    if (name == "LIKE") {
        token->kind = VN_EXPTOKEN_OPERATOR;
        token->number = VN_EXPNODE_LIKE;
        return;
    }

    token->number = vn_expFindWord(name);
    if (token->number >= 0) {
        token->kind = VN_EXPTOKEN_WORD;
        return;
    }
    int type = -1;
    if (const VN_EnumVal *value = VN_enmdictEnumValGetByAnyCode(&VN_EVD, &type, name.c_str())) {
        token->kind = VN_EXPTOKEN_ENUM;
        token->pair[0] = type;
        token->pair[1] = value->id;
        return;
    }
    // A name that is unknown here too stays a plain name; the parser decides whether it is a
    // variable or a function.
    token->number = VN_reldictGetRelIdByName(&VN_RD, name.c_str());
    token->kind = token->number == -1 ? VN_EXPTOKEN_NAME : VN_EXPTOKEN_RELATION;
}

// The length includes both quotes, so two letters give 4. It is 0 if nothing stands between the
// quotes, if a character such as a blank does, or if the closing quote is missing. The caller has
// checked the opening one.
static size_t quotedLength(std::string_view text)
{
    const size_t length =
        lengthOf(text.substr(1), [](char c) { return isNameCharacter(c) || c == '-' || c == '.'; });
    return length > 0 && length + 1 < text.size() && text[length + 1] == '"' ? length + 2 : 0;
}

static void readSymbol(vn_ExpToken *token, std::string_view rest)
{
    token->kind = VN_EXPTOKEN_SYMBOL;
    token->number = rest[0];
    size_t length = 0;
    // Keeps the longest operator that fits, so the order of the table doesn't matter and an
    // operator can't hide a longer one that begins with it. If none fits, one character becomes a
    // symbol.
    for (int type = VN_EXPNODE_ASSIGN; type <= VN_EXPNODE_OR; ++type) {
        const std::string_view name = type == VN_EXPNODE_NOT ? "!" : vn_expOperators[type].text;
        if (name.size() > length && rest.starts_with(name)) {
            token->kind = VN_EXPTOKEN_OPERATOR;
            token->number = type;
            length = name.size();
        }
    }
    token->text = rest.substr(0, std::max<size_t>(length, 1));
}

vn_ExpToken vn_ExpLexer::next()
{
    rest.remove_prefix(lengthOf(rest, [](char c) { return c == ' ' || c == '\t'; }));
    vn_ExpToken token = {};
    if (rest.empty()) {
        // The end token points at the last character that isn't blank, so that a message has a
        // place to show. For a blank formula it is an empty view at the start rather than a
        // default one, whose null pointer would mean "no fault" to the callers of the parser.
        const size_t last = text.find_last_not_of(" \t");
        token.text = last == text.npos ? text.substr(0, 0) : text.substr(last, 1);
        return token;
    }

    if (const size_t length = parameterLength(rest)) {
        token.text = rest.substr(0, length);
        readParameter(&token);
    } else if (isLetter(rest[0])) {
        token.text = rest.substr(0, lengthOf(rest, vn_expIsWordCharacter));
        readName(&token);
    } else if (isDigit(rest[0])) {
        token.kind = VN_EXPTOKEN_INT;
        token.text = rest.substr(0, lengthOf(rest, isDigit));
        token.number = wholeNumber(token.text);
    } else if (const size_t length = rest[0] == '"' ? quotedLength(rest) : 0) {
        token.kind = VN_EXPTOKEN_TEXT;
        token.text = rest.substr(0, length);
        token.name = rest.substr(1, length - 2);
    } else {
        readSymbol(&token, rest);
    }

    return accept(token);
}

vn_ExpToken vn_ExpLexer::cut(const vn_ExpToken &token, size_t length)
{
    // A lexer of its own reads the shortened text, so this one is unchanged if a single token
    // doesn't use up all of it.
    vn_ExpLexer lexer(token.text.substr(0, length));
    const vn_ExpToken shorter = lexer.next();
    if (!lexer.rest.empty())
        return {};
    // Goes back to the start of the old token, because accept() moves on from there by the length
    // of the shorter one.
    rest = text.substr(size_t(token.text.data() - text.data()));
    return accept(shorter);
}

vn_ExpToken vn_ExpLexer::accept(vn_ExpToken token)
{
    // Formulas may come from damaged files.
    if (token.text.size() > longestToken) {
        vn_printMessage(VN_SEVERITY_WARNING, "Input string too long, limit %d", int(longestToken) + 1);
        token.kind = VN_EXPTOKEN_SYMBOL;
        token.number = 0; // no formula may contain it
    }
    // `rest` must begin with the token's text here. A refused token is skipped as well.
    rest.remove_prefix(token.text.size());
    return token;
}
