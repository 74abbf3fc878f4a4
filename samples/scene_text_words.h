/*
 * Turns a byte stream into words, one at a time and on demand. peek() has advance() fill the
 * single shared word and next() hands it out, while position and end bound the unread part of the
 * buffer that peekByte() refills. Bytes are looked at before they are taken, so the byte that ends
 * a name or number stays for the following word. Broken texts and vectors raise an exception that
 * names the line. The descriptor is not closed here.
 */
#pragma once

#include <ctype.h>
#include <string.h>
#include <unistd.h>

#include <charconv>
#include <stdexcept>
#include <string>
#include <vector>

#include "core/system/vector.h"

// Splits a scene for the external ray tracer into words. Reads from a file or pipe, and skips comments.

struct Word {
    enum Kind { END, NAME, TEXT, INTEGER, REAL, MARK, VECTOR } kind = END; // TEXT: without its quotes

    std::string text;
    // Valid only if isNumber() holds; otherwise it may be left from an earlier word, since
    // advance() clears just the text.
    double number = 0;
    VN_Vector vector = {};

    bool is(const char *expected) const { return (kind == NAME || kind == MARK) && text == expected; }
    bool isNumber() const { return kind == INTEGER || kind == REAL; }
};

class SceneWords
{
  public:
    SceneWords(int readFrom, std::string fileName)
        : descriptor(readFrom), file(std::move(fileName)), buffer(1 << 16)
    {
    }

    const Word &peek()
    {
        if (!isRead)
            advance();
        isRead = true;
        return word;
    }

    // Doesn't read beyond this word: the writer of the text may wait until the word has taken effect.
    Word next()
    {
        peek();
        isRead = false;
        return std::move(word);
    }

    [[noreturn]] void refuse(const std::string &why) const
    {
        throw std::runtime_error(file + ", line " + std::to_string(line) + ": " + why);
    }

  private:
    int peekByte()
    {
        if (position == end) {
            // A pipe may deliver less than the buffer holds, which is enough to go on. An error
            // counts as the end, like 0 bytes.
            const ssize_t got = TEMP_FAILURE_RETRY(read(descriptor, buffer.data(), buffer.size()));
            position = 0;
            end = got > 0 ? size_t(got) : 0;
        }
        return end ? static_cast<unsigned char>(buffer[position]) : -1;
    }

    int takeByte()
    {
        const int c = peekByte();
        if (c >= 0)
            ++position;
        line += c == '\n';
        return c;
    }

    void advance()
    {
        word.text.clear();
        int c = peekByte();
        while (c == '#' || (c >= 0 && isspace(c))) {
            // A comment is consumed up to its line end, which the takeByte() after this loop takes
            // and counts. For a space the loop does not run.
            for (const bool isComment = c == '#'; isComment && peekByte() >= 0 && peekByte() != '\n';)
                takeByte();
            takeByte();
            c = peekByte();
        }

        if (c < 0) {
            word.kind = Word::END;
        } else if (c == '"') {
            readText();
        } else if (c == '`') {
            readVector();
        } else if (strchr("[](){},", c)) {
            word.kind = Word::MARK;
            word.text = char(takeByte());
        } else {
            while (c >= 0 && !isspace(c) && !strchr("[](){},\"`#", c)) {
                word.text += char(takeByte());
                c = peekByte();
            }
            classifyWord();
        }
    }

    void readText()
    {
        word.kind = Word::TEXT;
        for (takeByte(); peekByte() != '"'; word.text += char(takeByte()))
            if (peekByte() < 0 || peekByte() == '\n')
                refuse("a text without an end");
        takeByte();
    }

    // Reads three 4-byte numbers, the highest byte first.
    void readVector()
    {
        word.kind = Word::VECTOR;
        takeByte();
        // The length is counted, not searched for, because a byte of a number may equal the
        // closing mark. The bytes 3F 80 00 00 give 1.0 on hosts of either byte order.
        for (float *component : {&word.vector.x, &word.vector.y, &word.vector.z}) {
            uint32_t bits = 0;
            for (int i = 0; i < 4; ++i) {
                const int c = peekByte();
                if (c < 0)
                    refuse("a vector without an end");
                bits = bits << 8 | uint32_t(c);
                ++position; // a byte of a number never counts as a new line
            }
            memcpy(component, &bits, sizeof bits);
        }
        if (takeByte() != '`')
            refuse("a vector of another length");
    }

    void classifyWord()
    {
        const char *first = word.text.data(), *last = first + word.text.size();
        const auto [stop, error] = std::from_chars(first, last, word.number);
        // The whole word must be a number: 12 is an INTEGER and 1.5 a REAL, while 12a, +5 and
        // 1e999 become names. from_chars also accepts inf and nan, which the letter check turns
        // into names.
        if (stop != last || error != std::errc() || isalpha(static_cast<unsigned char>(*first)))
            word.kind = Word::NAME;
        else
            word.kind = word.text.find_first_of(".en") == std::string::npos ? Word::INTEGER : Word::REAL;
    }

    int descriptor;
    std::string file;
    std::vector<char> buffer;
    size_t position = 0, end = 0;
    int line = 1;
    Word word;
    bool isRead = false; // peek() has read the word
};
