#pragma once

#include "core/database/elementfile/element_stream.h"
#include "core/database/elementfile/records.h"

// Opens a file of records and reads its header.
struct OpenRecordFile {
    float version;   // -1: there is no header
    const int magic; // -1: there is no header
    vn_Prototypes *table = vn_prototypeAllocate();
    RecordReader in; // starts at the table, which vn_readRecordTag reads

    explicit OpenRecordFile(FILE *file)
        : magic(VN_dbfileReadBinHeader(file, &version, nullptr)), in{{file, version}, table}
    {
    }
    ~OpenRecordFile() { vn_prototypeDispose(&table); }
    OpenRecordFile(const OpenRecordFile &) = delete;
    OpenRecordFile &operator=(const OpenRecordFile &) = delete;
};

// Files with the record of one object: header, table, tag, record.
struct RecordFile {
    const char *suffix;
    int magic;
    uint32_t tag;
};

// Null: no such file, or a file of another kind.
template <class Record>
Record *vn_recordFileRead(const char *name, const RecordFile &kind, Record *(*read)(RecordReader &))
{
    const ElementInput source(name, kind.suffix);
    if (!source.file())
        return nullptr;

    OpenRecordFile file(source.file());
    return vn_readRecordTag(file.in, file.table) == kind.tag ? read(file.in) : nullptr;
}

// True: the file is complete, and has replaced an older one.
template <class Write>
bool vn_recordFileWrite(const char *name, const RecordFile &kind, float version, Write write)
{
    ElementOutput target(name, kind.suffix);
    if (!target.file())
        return false;

    RecordWriter out{{target.file(), version}};
    VN_dbfileWriteBinHeader(out.file, version, kind.magic);
    VN_prototypeBinaryWrite(out.file, version);
    out.write<uint32_t>(kind.tag);
    write(out);
    return target.keep(out.refused);
}
