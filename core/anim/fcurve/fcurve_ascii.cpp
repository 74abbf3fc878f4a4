/*
 * Reads and writes curves as text in two forms. In the tagged form, words are followed by values:
 * readCurve takes the words of the curve and at KEYS passes to readKeys, which calls
 * vn_fcvkeyAsciiRead for each key. These share the current word of the token reader: each begins
 * with the word already read and leaves the one after its part for the next. The raw form has a
 * line with key count and interpolation, then a line of four numbers per key; only this form is
 * also written here.
 */
#include "core/anim/fcurve.h"

#include <iterator>
#include <stdlib.h>
#include <string.h>
#include <vector>

#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/finite.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

// The index of a word is the number stored in the key or curve, so LINEAR gives 1. Another order
// would change what existing files mean.
static const char *const interpolations[] = {"CONSTANT", "LINEAR", "SPLINE"};
static const char *const keyTypes[] = {"FREEFORM", "KEYFRAME", "KEYPATH", "RAWDATA"};

// Reads the next word as its index in a table. Other words don't change the value and are reported. Returns false at
// the end of the file.
template <size_t N>
static bool readChoice(FILE *file, const char *const (&words)[N], const char *complaint, int16_t *value)
{
    if (!vn_inToken(file))
        return false;

    for (size_t i = 0; i < N; ++i) {
        if (vn_isToken(words[i])) {
            *value = static_cast<int16_t>(i);
            return true;
        }
    }
    vn_printMessage(VN_SEVERITY_ERROR, complaint, vn_token);
    return true;
}

// Has the order of the words in currentKeyWord, whose index is cast to it. None must stay last:
// after 8 words without a match the index is 8, which is None.
enum class KeyWord { Time, Value, LeftSlope, RightSlope, Interpolation, Flag, SplineIndex, KeyType, None };

static KeyWord currentKeyWord()
{
    static const char *const words[] = {"TIME",          "VALUE", "LEFT_SLOPE",   "RIGHT_SLOPE",
                                        "INTERPOLATION", "FLAG",  "SPLINE_INDEX", "KEYTYPE"};
    size_t i = 0;
    while (i < std::size(words) && !vn_isToken(words[i]))
        ++i;
    return static_cast<KeyWord>(i);
}

int vn_fcvkeyAsciiRead(FILE *file, VN_Fcvkey *key)
{
    VN_Fcvkey dropped = {};
    if (!key)
        key = &dropped;
    VN_fkeyInitialize(key);

    // In files up to this version a key ends with its flag.
    const bool flagIsLast = vn_fileVersion <= 2.02f;

    for (;;) {
        const KeyWord word = currentKeyWord();
        switch (word) {
        case KeyWord::Time:
            vn_inFvalue(file, &key->time);
            break;
        case KeyWord::Value:
            vn_inFvalue(file, &key->value);
            break;
        case KeyWord::LeftSlope:
            vn_inFvalue(file, &key->leftSlope);
            break;
        case KeyWord::RightSlope:
            vn_inFvalue(file, &key->rightSlope);
            break;
        case KeyWord::Interpolation:
            if (!readChoice(file, interpolations, "FcvkeyAsciiRead: error, unknown interp vn_chrToken '%s'.",
                            &key->interp))
                return 0;
            break;
        case KeyWord::Flag:
            if (vn_inSvalueNa(file))
                key->slopeFlags = static_cast<int16_t>(vn_svalue);
            break;
        case KeyWord::SplineIndex:
            if (vn_inSvalueNa(file))
                key->pathPoint = static_cast<int16_t>(vn_svalue);
            break;
        case KeyWord::KeyType:
            if (!readChoice(file, keyTypes, "FcvkeyAsciiRead: error, unknown keytype vn_chrToken '%s'.",
                            &key->keyType))
                return 0;
            break;
        case KeyWord::None:
            return 1;
        }

        // The next word is read before the key is ended, since the caller goes on from it. So a
        // file that ends right after the value of KEYTYPE still gives 1, while one that ends after
        // that of VALUE gives 0.
        const int more = vn_inToken(file);
        // KEYTYPE closes a key, and in older files FLAG does. Without this, the TIME of the second
        // key would overwrite that of the first, as nothing else separates them.
        if (word == KeyWord::KeyType || (word == KeyWord::Flag && flagIsLast))
            return 1;
        if (!more)
            return 0;
    }
}

// Reads up to `count` keys, or fewer if the file has fewer.
static std::vector<VN_Fcvkey> readKeys(FILE *file, int count)
{
    std::vector<VN_Fcvkey> keys;
    while (static_cast<int>(keys.size()) < count && currentKeyWord() != KeyWord::None) {
        // Zeroed because a key without INTERPOLATION keeps this `interp`, and 0 is CONSTANT.
        VN_Fcvkey key = {};
        vn_fcvkeyAsciiRead(file, &key);
        keys.push_back(key);
    }
    if (static_cast<int>(keys.size()) < count)
        vn_printMessage(VN_SEVERITY_ERROR, "FcurveAsciiRead: error, %d keys announced, %d found.", count,
                        static_cast<int>(keys.size()));
    return keys;
}

// Where reading a curve has ended: after its keys, at an unknown word, at the end of the file
enum class CurveEnd { Whole, Unknown, FileEnd };

static CurveEnd readCurve(FILE *file, fcurve *curve)
{
    static const struct {
        const char *word;
        int16_t fcurve::*field;
    } numbers[] = {{"PRE_EXTRAPOLATION", &fcurve::preExtrap},
                   {"POST_EXTRAPOLATION", &fcurve::postExtrap},
                   {"FLAGS", &fcurve::flags}};

    for (bool first = true;; first = false) {
        bool known = false;
        for (const auto &number : numbers) {
            if (!vn_isToken(number.word))
                continue;
            known = true;
            if (vn_inSvalueNa(file))
                curve->*number.field = static_cast<int16_t>(vn_svalue);
        }

        if (known) {
        } else if (vn_isToken("CURVE_TYPE")) {
            if (!vn_inToken(file))
                return CurveEnd::FileEnd;
        } else if (vn_isToken("INTERPOLATION")) {
            if (!readChoice(file, interpolations, "FcurveAsciiRead: error, unknown interp vn_chrToken '%s'.",
                            &curve->interp))
                return CurveEnd::FileEnd;
        } else if (vn_isToken("KEYS")) {
            int32_t count = 0;
            vn_inIvalue(file, &count);
            if (!vn_inToken(file))
                return CurveEnd::FileEnd;
            const std::vector<VN_Fcvkey> keys = readKeys(file, count);
            if (!vn_fcurveSetKeys(curve, keys.data(), int(keys.size())))
                VN_statusDisplayMessage("Cannot allocate fcurve keys", VN_SEVERITY_ERROR);
            return CurveEnd::Whole;
        } else {
            // Passes a word with which no curve can begin, so that a repeated call gets on. A
            // later unknown word stays current, as it may belong to what follows the curve.
            if (first)
                vn_inToken(file);
            return CurveEnd::Unknown;
        }

        if (!vn_inToken(file))
            return CurveEnd::FileEnd;
    }
}

int vn_fcurveAsciiRead(FILE *file, fcurve **slot, void *owner)
{
    // Takes the contents if there is no memory for the curve, so that the file is still read to
    // the same place.
    fcurve dropped = {};
    fcurve *curve = VN_fcurveAllocate(/*type=*/0, owner);
    const CurveEnd end = readCurve(file, curve ? curve : &dropped);
    free(dropped.keys);

    const bool isUsable =
        curve && (end == CurveEnd::Whole || (end == CurveEnd::Unknown && curve->nbKeys > 0));
    // The former curve is removed only once the new one can take its place, so a file that breaks
    // off leaves *slot as it was.
    if (isUsable && slot) {
        if (*slot)
            VN_fcurveRemove(slot);
        *slot = curve;
    } else if (curve) {
        VN_fcurveDispose(&curve); // it was never in the curve editor
    }
    return end != CurveEnd::FileEnd;
}

// Reads a line of a raw curve, and cuts off what is too long.
static bool readLine(FILE *file, char line[99])
{
    line[0] = 0;
    if (!fgets(line, 99, file))
        return false;

    // fgets stores at most 98 characters. If no newline is among them, the rest of the line is
    // dropped, or it would be taken for the next key. A last line without a newline ends at EOF.
    if (!strchr(line, '\n')) {
        int c;
        do
            c = getc(file);
        while (c != EOF && c != '\n');
    }
    return true;
}

// Unlike vn_fcurveAsciiRead, it needs a `slot` and removes the former curve first, even if reading
// fails afterwards.
int vn_rawfcurveAsciiRead(FILE *file, fcurve **slot, void *owner)
{
    if (*slot)
        VN_fcurveRemove(slot);
    *slot = VN_fcurveAllocate(/*type=*/0, owner);
    fcurve *curve = *slot;
    if (!curve) {
        VN_statusDisplayMessage("Cannot allocate raw fcurve", VN_SEVERITY_ERROR);
        return 0;
    }

    char line[99];
    int count = 0;
    if (readLine(file, line)) {
        // An int because %d writes one, while the field has 16 bits. If the line has only a count,
        // the curve's default stays.
        int interp = curve->interp;
        sscanf(line, "%d %d", &count, &interp);
        curve->interp = static_cast<int16_t>(interp);
    }

    std::vector<VN_Fcvkey> keys;
    while (static_cast<int>(keys.size()) < count && readLine(file, line)) {
        VN_Fcvkey key = {};
        VN_fkeyInitialize(&key);
        const char *rest = line;
        for (float *value : {&key.time, &key.value, &key.leftSlope, &key.rightSlope}) {
            const char *end;
            const float read = vn_textToFloat(rest, &end);
            // No number is left: the other fields keep their initial values. "0.5 3" sets only
            // time and value.
            if (end == rest)
                break;
            *value = vn_finite(read);
            rest = end;
        }
        key.interp = curve->interp;
        keys.push_back(key);
    }

    if (!vn_fcurveSetKeys(curve, keys.data(), int(keys.size()))) {
        VN_statusDisplayMessage("Cannot allocate raw fcurve keys", VN_SEVERITY_ERROR);
        return 0;
    }
    return 1;
}

int vn_rawfcurveWriteKeys(FILE *file, fcurve *curve)
{
    if (!curve)
        return 1;

    fprintf(file, "%d     %d ", curve->nbKeys, curve->interp);
    for (int i = 0; i < curve->nbKeys; ++i) {
        const VN_Fcvkey &key = curve->keys[i];
        // The line break comes before each key, so the text ends without one. The four numbers
        // have the order in which vn_rawfcurveAsciiRead takes them; flags, key types and path
        // points are not written.
        const char *gap = "\n";
        for (float value : {key.time, key.value, key.leftSlope, key.rightSlope}) {
            fputs(gap, file);
            vn_writeFloat(file, value);
            gap = "    ";
        }
    }
    return 1;
}
