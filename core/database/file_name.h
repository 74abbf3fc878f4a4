#pragma once

#include <string>

struct VN_DbListNode;

// The folder of an element below its chapter, as it is in any database: "" or ends in "/". What comes from outside of the
// databases lies at the top of the chapter once it is written there
std::string vn_folderInChapter(const VN_DbListNode *node);

// The names by which an element finds its file, kept aside while it has others
struct vn_FileName {
    explicit vn_FileName(const VN_DbListNode *node); // null: all are empty
    bool hasName(const VN_DbListNode *node) const;   // the same between prefix and version
    void giveBack(VN_DbListNode *node) const;        // the rest

    std::string prefix, name, version, precision, directory;
};
