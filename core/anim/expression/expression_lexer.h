#pragma once

#include <stdint.h>

#include <string_view>

// Splits a formula into tokens by longest match: "T-1.0" is the parameter "0" of an element "T-1", while "T - 1.0" is a
// difference. If there is no such element, the parser can cut the token.

enum vn_ExpTokenKind {
    VN_EXPTOKEN_END,
    VN_EXPTOKEN_SYMBOL,    // number: a character that isn't an operator
    VN_EXPTOKEN_OPERATOR,  // number: VN_ExpNodeTypes; SUB and NOT may also stand before their operand
    VN_EXPTOKEN_INT,       // number
    VN_EXPTOKEN_REAL,      // real
    VN_EXPTOKEN_TEXT,      // name: without its quotes
    VN_EXPTOKEN_NAME,      // name
    VN_EXPTOKEN_PARAMETER, // element, name and scope
    VN_EXPTOKEN_ENUM,      // pair: enumerated type and value; -1, -1 for ALL
    VN_EXPTOKEN_RELATION,  // number: VN_RelationType
    VN_EXPTOKEN_WORD       // number: row of vn_expWords
};

// The coordinates in which a parameter is given: "ball.G.etrnx" is global, "ball.L.etrnx" local
enum class vn_ExpScope : uint8_t { None, Local, Global };

struct vn_ExpToken {
    vn_ExpTokenKind kind;
    std::string_view text; // as written; VN_EXPTOKEN_END: the formula's last character
    int32_t number;
    float real;
    int32_t pair[2];
    std::string_view element, name;
    vn_ExpScope scope;
};

class vn_ExpLexer
{
  public:
    explicit vn_ExpLexer(std::string_view formula) : rest(formula), text(formula) {}
    vn_ExpToken next();

    // Returns the first `length` characters of the last token as a token of its own, and continues with the rest.
    // VN_EXPTOKEN_END: they aren't a token, and nothing has changed
    vn_ExpToken cut(const vn_ExpToken &token, size_t length);

  private:
    vn_ExpToken accept(vn_ExpToken token);

    std::string_view rest, text;
};

bool vn_expIsWordCharacter(char c);       // a letter, digit or "_"
bool vn_expIsWord(std::string_view text); // made of such characters, with a letter before the others
