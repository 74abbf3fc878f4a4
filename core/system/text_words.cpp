/*
 * Takes texts apart into words and puts them together again. The loops hand takeWord a view that
 * shrinks from the front until it is empty, and pass over the empty words that repeated separators
 * leave.
 */
#include <cstdlib>
#include <stddef.h>
#include <string>
#include <string_view>

#include "core/system/text.h"

using std::string_view;

// Removes the next word from the text and returns it. It ends at the next separator, which is removed, too. Between two
// separators there is an empty word.
static string_view takeWord(string_view &text, const char *separators)
{
    const size_t end = text.find_first_of(separators);
    const string_view word = text.substr(0, end);
    text.remove_prefix(end == text.npos ? text.size() : end + 1);
    return word;
}

char *VN_collapseSpaceSeparatedString(const char *text)
{
    if (!text || !*text)
        return nullptr;

    std::string collapsed;
    for (string_view rest = text; !rest.empty();) {
        // This must be known before takeWord removes the blank. A blank is added only where one
        // followed the word, so "  a  b " becomes "a b ".
        const bool last = rest.find(' ') == rest.npos;
        const string_view word = takeWord(rest, " ");
        if (word.empty())
            continue;
        collapsed += word;
        if (!last)
            collapsed += ' ';
    }
    return stringCopy(collapsed.c_str());
}

const char *VN_strSearchStringToken(const char *words, const char *word)
{
    if (!words || !word || !*word)
        return nullptr;

    for (string_view rest = words; !rest.empty();) {
        // Kept because takeWord moves the view past the word. Whole words are compared, so "a" is
        // found in "ab a" only at the second word.
        const char *const start = rest.data();
        if (takeWord(rest, " ,") == word)
            return start;
    }
    return nullptr;
}

void VN_strAppendTokens(char **words, const char *text)
{
    if (!words || !text)
        return;
    if (!*words) {
        *words = stringCopy(text);
        return;
    }

    for (string_view rest = text; !rest.empty();) {
        const std::string word(takeWord(rest, " ,"));
        // Searching the growing list also drops words that the text repeats: "a b" and "b,c,c"
        // give "a b c". Appending may move *words, so the text must not be part of it.
        if (!word.empty() && !VN_strSearchStringToken(*words, word.c_str()))
            VN_strAppend(words, (" " + word).c_str());
    }
}
