#pragma once

#include <initializer_list>
#include <span>

#include "core/system/binary_file.h"
#include "core/system/fileheader.h"
#include "core/system/tokens.h"

// The records in binary element files. A record consists of fields, each with a 16-bit code. The low byte of the code
// is the field's number, the high byte its size: 1 to 254 bytes; 255: the data begins with a 4-byte length; 0: unknown.
// Records have two forms. If the file's table lists the codes of a kind, its records are only the data in that order.
// Otherwise each field follows its code, and the code 0 ends the record.
//
// One function describes the fields of a kind, both for reading and for writing:
//
//     template <class Io> static bool matterField(Io &io, int code, __VN_DynaMatterInfo *matter)
//     {
//         switch (code) {
//         case 1:
//             return stored<float>(io, matter->density);
//         case 7:
//             return stored<int32_t>(io, matter->contactKind);
//         }
//         return false; // unknown: the reader passes over it
//     }
//
//     eachField(io, RECORD_MATTER, [&](int code) { return matterField(io, code, matter); });

enum RecordKind {
    RECORD_SPLINE = 3,
    RECORD_MODEL = 5,
    RECORD_PATCH,
    RECORD_FACE,
    RECORD_MESH,
    RECORD_EDGE,
    RECORD_POLYGON,
    RECORD_CORNER,
    RECORD_VERTEX,
    RECORD_MATERIAL,
    RECORD_TEXTURE2D,
    RECORD_TEXTURE3D,
    RECORD_SPLINE_KEY = 18,
    RECORD_MATTER,
    RECORD_JOINT_DYNAMICS,
    RECORD_ENVELOPE_JOINT,
    RECORD_ENVELOPE_VERTEX,
    RECORD_CLUSTER,
    RECORD_METABALL,
    RECORD_META_SYSTEM,
    RECORD_META_GROUP,
    RECORD_META_BLEND,
    RECORD_SHADER,
    RECORD_NURBS_CURVE,
    RECORD_NURBS_SURFACE,
    RECORD_COMPOSITE_CURVE
};

// The table of a file: the fields of its records and their order. Created by vn_prototypeAllocate, and read from the
// "PROT" block after the header.
struct vn_Prototypes {
    uint16_t *codes[32]; // by record kind; each list ends with 0. null: the table doesn't have the kind
};

vn_Prototypes *vn_prototypeAllocate(); // empty
// Call it after reading the tag. 0: the file ends within the table
int vn_prototypeBinaryRead(FILE *file, vn_Prototypes *table);
void vn_prototypeDispose(vn_Prototypes **table); // also sets the pointer to null

void VN_prototypeBinaryWrite(FILE *file, float version = VN_versionOutput); // including the tag

// Skips the data of a field, whose size is in its code. 0: the code contains no size, and nothing was read.
int vn_fileSkipField(FILE *file, int code);

struct RecordReader : BinaryReader {
    const vn_Prototypes *table = nullptr; // null: the file has a code before each field

    const uint16_t *codes(int kind) const { return table ? table->codes[kind] : nullptr; }
};

struct RecordWriter : BinaryWriter {
    bool tagged = false;  // writes codes into the file, for files without a table
    bool refused = false; // a number was too large for its field, so the file must not be kept
};

constexpr uint32_t vn_tableTag = 0x50524F54; // "PROT"

// Reads the table if the file has one, and then the tag, which names the kind of record.
uint32_t vn_readRecordTag(BinaryReader &in, vn_Prototypes *table);

// Fields of a kind, in the order in which they are written.
struct FieldGroup {
    double above; // written in versions higher than this
    std::initializer_list<uint16_t> codes;
};

struct RecordLayout {
    int kind;
    std::span<const FieldGroup> groups;
    double above; // tables of older versions don't have the kind
};

const RecordLayout &recordLayout(int kind);
std::vector<uint16_t> recordCodes(const RecordLayout &layout, float version); // as that version writes them

// Calls `field(code)` for each field of the next record; it returns false if it doesn't know the code or the field has
// no data. Returns false if the file ends within the record. A table that gives a record no data at all also counts as
// the end of the file, since a damaged count could otherwise cause millions of empty records.
template <class Field>
bool eachField(RecordReader &in, int kind, Field field)
{
    const uint16_t *list = in.codes(kind);
    bool hasData = !list;

    while (const uint16_t code = list ? *list++ : in.next<uint16_t>())
        hasData |= field(code) || vn_fileSkipField(in.file, code);
    in.ended |= !hasData || feof(in.file);

    return !in.ended;
}

template <class Field>
bool eachField(RecordWriter &out, int kind, Field field)
{
    const RecordLayout &layout = recordLayout(kind);
    const bool tagged = out.tagged || !(out.version > layout.above);

    for (const FieldGroup &group : layout.groups) {
        if (!(out.version > group.above))
            continue;
        for (const uint16_t code : group.codes) {
            if (tagged)
                out.write<uint16_t>(code);
            field(code);
        }
    }
    if (tagged)
        out.write<uint16_t>(0);

    return true;
}

// For codes that patches and composite curves don't know: if they contain no size, the field begins with its length.
inline bool skipWithLength(RecordReader &in, int code)
{
    constexpr int codeWithLength = 0xFFFF;
    return code < 0x100 && vn_fileSkipField(in.file, codeWithLength);
}

// A value that the file stores as `Stored`. If the file ends before it, reading doesn't change the value.
template <class Stored, class Value>
bool stored(RecordReader &in, Value &value)
{
    if constexpr (std::is_same_v<Stored, Value>) {
        in.read(&value);
    } else {
        Stored stored;
        if (in.read(&stored))
            value = static_cast<Value>(stored);
    }
    return true;
}

template <class Stored, class Value>
bool stored(RecordWriter &out, const Value &value)
{
    if constexpr (std::is_same_v<Stored, Value>) {
        out.write<Stored>(value);
    } else {
        const Stored cut = static_cast<Stored>(value);
        out.refused |= static_cast<Value>(cut) != value;
        out.write<Stored>(cut);
    }
    return true;
}

// The same for settings that have a larger type in memory than in the file, which gets the low bits.
template <class Stored, class Value>
bool storedLow(RecordReader &in, Value &value)
{
    return stored<Stored>(in, value);
}

template <class Stored, class Value>
bool storedLow(RecordWriter &out, const Value &value)
{
    out.write<Stored>(static_cast<Stored>(value));
    return true;
}

// A text that the record owns.
inline bool storedText(RecordReader &in, char *&text)
{
    free(text);
    text = VN_stringBinaryRead(in.file);
    in.ended |= feof(in.file) != 0;
    return true;
}

inline bool storedText(RecordWriter &out, const char *text)
{
    VN_stringBinaryWrite(out.file, text);
    return true;
}

// --- long sequences of small records

// An array that grows as the data is read, since a damaged file may contain any count. The result is a block that its
// owner frees by free().
template <class T>
struct GrowingRow {
    int64_t wanted;       // the count in the file
    int64_t multiple = 1; // the final size is rounded up to a multiple of this
    T *items = nullptr;
    int64_t count = 0, room = 0;

    T *next() // a new zeroed entry at the end; null: out of memory
    {
        if (count == room && !grow())
            return nullptr;
        return &items[count++];
    }

    void dropLast() { items[--count] = {}; }

    bool add(const T &item)
    {
        T *slot = next();
        if (slot)
            *slot = item;
        return slot != nullptr;
    }

  private:
    bool grow()
    {
        constexpr int64_t least = std::max<int64_t>(65536 / int64_t(sizeof(T)), 1); // allocated for any count
        const int64_t needed = std::min(wanted, std::max(2 * room, least));
        const int64_t larger = (needed + multiple - 1) / multiple * multiple;
        T *moved = larger > room ? static_cast<T *>(VN_realloc(items, larger * sizeof(T))) : nullptr;
        if (!moved)
            return false;
        memset(static_cast<void *>(moved + room), 0, (larger - room) * sizeof(T));
        items = moved;
        room = larger;
        return true;
    }
};

// Converts to or from the byte order of the file.
inline uint16_t inFileOrder(uint16_t bits)
{
    return std::endian::native == std::endian::big ? bits : __builtin_bswap16(bits);
}
inline uint32_t inFileOrder(uint32_t bits)
{
    return std::endian::native == std::endian::big ? bits : __builtin_bswap32(bits);
}
inline uint64_t inFileOrder(uint64_t bits)
{
    return std::endian::native == std::endian::big ? bits : __builtin_bswap64(bits);
}

template <class T>
using NumberBits =
    std::conditional_t<sizeof(T) == 8, uint64_t, std::conditional_t<sizeof(T) == 4, uint32_t, uint16_t>>;

// Reads a number at the cursor, and moves the cursor behind it.
template <class T>
T readNumber(const unsigned char *&cursor)
{
    NumberBits<T> bits;
    memcpy(&bits, cursor, sizeof(T));
    cursor += sizeof(T);
    if constexpr (std::is_floating_point_v<T>)
        return vn_finite(std::bit_cast<T>(inFileOrder(bits)));
    else
        return std::bit_cast<T>(inFileOrder(bits));
}

template <class T>
void writeNumber(unsigned char *&cursor, std::type_identity_t<T> value)
{
    const NumberBits<T> bits = inFileOrder(std::bit_cast<NumberBits<T>>(value));
    memcpy(cursor, &bits, sizeof(T));
    cursor += sizeof(T);
}

constexpr size_t rowBuffer = 1 << 15;

// Calls read(bytes, i) for each of `count` records of `size` bytes. Returns how many records the file had.
template <class Read>
int64_t eachRow(BinaryReader &in, int64_t count, size_t size, Read read)
{
    unsigned char buffer[rowBuffer];
    const int64_t room = sizeof(buffer) / size;

    int64_t nbRead = 0;
    while (nbRead < count && !in.ended) {
        const size_t wanted = std::min(room, count - nbRead);
        const size_t inBuffer = fread(buffer, size, wanted, in.file);
        for (size_t i = 0; i < inBuffer; ++i)
            read(static_cast<const unsigned char *>(buffer + i * size), nbRead + int64_t(i));
        nbRead += inBuffer;
        in.ended = inBuffer < wanted;
    }
    return nbRead;
}

// Writes records: fill(bytes, i) fills each one.
template <class Fill>
void eachRow(BinaryWriter &out, int64_t count, size_t size, Fill fill)
{
    unsigned char buffer[rowBuffer];
    const int64_t room = sizeof(buffer) / size;

    for (int64_t nbWritten = 0; nbWritten < count;) {
        const int64_t inBuffer = std::min(room, count - nbWritten);
        for (int64_t i = 0; i < inBuffer; ++i)
            fill(buffer + i * size, nbWritten + i);
        fwrite(buffer, size, inBuffer, out.file);
        nbWritten += inBuffer;
    }
}
